/*
 * Shows the steps of a learned time series above its drawing and lets the user change the forecast
 * length, insert missing steps or see the series over time. Changes take one of two paths: a new
 * spec is built by the engine and then put in place of the old one, or, when the series reads a
 * data set, blank rows are saved there and the series is rebuilt from it. Both end in a
 * notification, and while such work runs the panel counts as busy. The helpers read the store
 * again instead of relying on what was last drawn, since the model can change while they wait.
 */
import { Button, makeStyles, Spinner } from '@fluentui/react-components';
import { BranchRegular, DataLineRegular } from '@fluentui/react-icons';
import { useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import type { LearningConstruct, SeriesSpec } from '../../../common/document/learningTypes';
import { counted } from '../../../common/text/countTexts';
import { MissingStepsButton } from '../../data/timeTable/MissingStepsButton';
import { StepsAheadInput } from '../../data/timeTable/StepsAheadInput';
import { networksBuilt } from '../../engine/constructs/networksBuilt';
import { specWithPredictionInputs } from '../../engine/constructs/predictionInputs';
import { saveDataTableAndRebuild } from '../../engine/constructs/rebuildFromTables';
import { buildConstructSubgraph } from '../../engine/routes/constructRoutes';
import { PanelBox } from '../../kit/blocks/PanelBox';
import { AppTooltip } from '../../kit/controls/Tooltips';
import { dataTableOfConstruct } from '../../model/dataTables/constructTables';
import { seriesViewNetworkOf } from '../../model/dynamic/derivedViews';
import { missingStepsText, specWithHorizon, specWithMissingSteps } from '../../model/dynamic/forecastTable';
import { missingSteps, type TimeGaps, withMissingSteps } from '../../model/dynamic/timeTableGaps';
import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { notify } from '../../model/notices/notifications';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { hasAnalysisPage, openAnalysisOfNetwork } from '../../model/views/analysisOpeners';
import { showSeriesAsDynamicNetwork } from './showSeriesAsDynamicNetwork';

/**
 * Shown when the spec has no horizon of its own; the spec is not changed until the user enters a
 * number.
 */
const DEFAULT_SERIES_HORIZON = 5;

const useStyles = makeStyles({
  row: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', justifyContent: 'center', gap: '2px 6px' },
});

/** The steps of a learned series, and the ways to see it over time; over its drawing. */
export function SeriesOverTimePanel({ networkId }: { networkId: string }) {
  const model = useModelStore((state) => state.model);
  const construct = constructOfNetwork(model, networkId);
  // This test is what makes the casts to a series spec further down valid, as the panel is drawn
  // for this kind alone.
  if (construct?.kind !== 'timeSeries') return null;
  return <Panel model={model} construct={construct} networkId={networkId} />;
}

interface PanelProps {
  model: Model;
  construct: LearningConstruct;
  networkId: string;
}

function Panel({ model, construct, networkId }: PanelProps) {
  const styles = useStyles();
  // Outside build mode the forecast length is locked and no missing steps are offered, but both
  // ways to look at the series over time stay.
  const isBuilding = useModelStore((state) => isBuildMode(state.usageMode));
  const [busy, setBusy] = useState(false);
  const spec = construct.spec as SeriesSpec;
  const view = seriesViewNetworkOf(model, networkId);
  // Takes work that has already been started and keeps the controls locked until it is done. The
  // controls share the one flag, so a rebuild also blocks the button for the dynamic network.
  const during = async (work: Promise<void>) => {
    setBusy(true);
    await work;
    setBusy(false);
  };
  return (
    <PanelBox>
      <div className={styles.row}>
        <StepsAheadInput
          fromData={spec.series?.length}
          ahead={spec.horizon ?? DEFAULT_SERIES_HORIZON}
          onAhead={(steps) =>
            void during(
              changeSeries(
                construct,
                (own) => specWithHorizon(own, steps),
                `Forecasting ${counted(steps, 'step')} ahead`,
              ),
            )
          }
          dataWord="data"
          tip="The time steps of the series: one per value in its data, then the steps forecast after it."
          disabled={!isBuilding || busy}
        />
        {busy && <Spinner size="extra-tiny" />}
        {isBuilding && <MissingSteps model={model} construct={construct} during={during} />}
        {hasAnalysisPage('timeSeries') && (
          <AppTooltip
            content="The series over time: its values, the level the model sees under them, how well each was forecast a step before, and the forecasts with their bands - in the Analyses section, for the current case."
            relationship="description"
          >
            <Button
              size="small"
              appearance="subtle"
              icon={<DataLineRegular />}
              onClick={() => openAnalysisOfNetwork('timeSeries', networkId)}
            >
              Over time
            </Button>
          </AppTooltip>
        )}
        <AppTooltip
          content={
            view
              ? `Open ${view.name}: this series as its dynamic network.`
              : 'The series as its dynamic network: one time step - its nodes and how each step follows the one before - run over the series’ values. While its nodes and links are the series’ own it calculates as the series; edit it like any dynamic network.'
          }
          relationship="description"
        >
          <Button
            size="small"
            appearance="subtle"
            icon={<BranchRegular />}
            disabledFocusable={busy}
            onClick={() => void during(showSeriesAsDynamicNetwork(networkId))}
          >
            {view ? 'Show the dynamic network' : 'Show as a dynamic network'}
          </Button>
        </AppTooltip>
      </div>
    </PanelBox>
  );
}

/** Has the engine build the series anew; nothing changes when it refuses. */
async function changeSeries(
  { id }: LearningConstruct,
  change: (spec: SeriesSpec) => SeriesSpec,
  title: string,
): Promise<void> {
  if (refusedWhileCalculating()) return;
  // Builds that are still pending may replace the construct, so they are awaited before it is
  // looked up.
  await networksBuilt();
  // Looked up by id, because the object from the last render may be out of date after the wait. If
  // the series was deleted meanwhile, nothing is done and nothing is reported.
  const construct = useModelStore.getState().model.constructs?.find((each) => each.id === id);
  if (!construct) return;
  try {
    // What was typed on the drawing for later steps stays.
    const typed = specWithPredictionInputs(useModelStore.getState().model, construct);
    // The change is a function, so that it works on the current spec, with the typed inputs merged
    // in, and not on the one the panel was drawn with.
    const spec = change(typed as SeriesSpec);
    // The engine builds before the store is touched; if it refuses, the error goes to the
    // notification below and the old series stays whole.
    const subgraph = await buildConstructSubgraph({ construct: 'timeSeries', spec });
    // A calculation can have begun while the engine was building, so its end is awaited before the
    // model is changed.
    await calculationEnded();
    const { model, updateConstruct } = useModelStore.getState();
    // Compares object identity, not the id: if the construct was replaced by another edit during
    // the waits, the subgraph rests on an old spec and would overwrite that edit. The error thrown
    // here is caught below and shown as the reason.
    if (!model.constructs?.includes(construct))
      throw new Error('It was changed in another way meanwhile. Try again.');
    updateConstruct(construct.id, subgraph, spec);
    notify({ intent: 'success', timeout: 5000, title });
  } catch (error) {
    const { message } = error as Error;
    notify({ intent: 'error', timeout: 0, title: 'The series was not changed', body: message });
  }
}

interface MissingStepsProps {
  model: Model;
  construct: LearningConstruct;
  during(work: Promise<void>): void;
}

/** Offers rows for the times that the series skips. */
function MissingSteps({ model, construct, during }: MissingStepsProps) {
  const spec = construct.spec as SeriesSpec;
  const { times = [], series = [], timeName } = spec;
  // Gaps can be told only if each value has its time. Ten values with no times give 0 against 10,
  // hence null and no button.
  const gaps =
    times.length === series.length ? missingSteps(times, timeName ? `${timeName} column` : 'times') : null;
  if (!gaps) return null;
  const title = `${counted(gaps.missing.length, 'missing step')} inserted (${missingStepsText(gaps)}): recalculate to infer them`;
  // A series with a data set gets its rows there, since it is rebuilt from that table; one that
  // carries its own values gets them in its spec.
  const fill = () =>
    construct.dataTable
      ? fillTable(construct, gaps, title)
      : changeSeries(construct, (own) => specWithMissingSteps(own, gaps), title);
  return (
    <MissingStepsButton
      gaps={gaps}
      where="series"
      lockedReason={whyNoSteps(model, construct)}
      onFill={() => during(fill())}
    />
  );
}

/**
 * Gives the first reason that applies, or undefined if the steps can be inserted. The first two
 * tests concern series that read a data set; one with its own values goes straight to the
 * regressors.
 */
function whyNoSteps(model: Model, construct: LearningConstruct): string | undefined {
  const { dataTable, spec } = construct;
  const table = dataTableOfConstruct(model, construct);
  // A data set that cannot be found is treated like a linked one: there is no table here to write
  // to.
  if (dataTable && (!table || table.link))
    return 'The values come from a data set linked to a file: add the missing rows there (blank values are inferred).';
  if (dataTable && !dataTable.map?.time)
    return 'The data set has no time column chosen for the series: add the missing rows there (blank values are inferred).';
  // A single step with a regressor value is enough to lock the button, because an inserted step
  // would have none.
  if ((spec as SeriesSpec).series.some(({ x }) => x?.length))
    return 'The series has regressors, whose values a missing step would need: add the rows in the series dialog.';
  return undefined;
}

/** The rows go into the data set that the series reads. */
async function fillTable(construct: LearningConstruct, gaps: TimeGaps, title: string): Promise<void> {
  const table = dataTableOfConstruct(useModelStore.getState().model, construct);
  const column = construct.dataTable?.map?.time;
  // The table is looked up at the click, so it may be gone or have lost its time column since the
  // button was drawn; the function then ends without a message.
  if (!table || !column || refusedWhileCalculating()) return;
  try {
    // The gaps were found in the times of the spec, so the data set's own time column is put in
    // before the rows are inserted.
    await saveDataTableAndRebuild(withMissingSteps(table, { ...gaps, column }));
    notify({
      intent: 'success',
      timeout: 5000,
      title,
      body: `Blank rows in the data set “${table.name}”.`,
    });
  } catch (error) {
    const { message } = error as Error;
    notify({ intent: 'error', timeout: 0, title: 'The series was not changed', body: message });
  }
}
