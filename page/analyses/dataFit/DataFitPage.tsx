/*
 * Shows whether a chosen network could have produced its data, and lets the user run or refresh
 * that check. The page first settles which network is meant and what kind of values it has;
 * without a usable one it offers a chooser, whose pick goes into the analysis settings in the
 * model store and so brings the page back with the network set. A run then reads the fit and
 * stores it with the analysis, and rendering takes it from there along with a remark on its
 * standing. The run hands nothing back to the page directly: the store is the link between them.
 */
import { Dropdown, Option } from '@fluentui/react-components';
import { useMemo } from 'react';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { FitCheckReport } from '../../../common/routes/learningRouteTypes';
import { useSavedSetPickup } from '../../calculation/particleSets/savedSetPickup';
import { dataFitConstruct, dataFitNetworks, isDynamicFitNetwork } from '../../engine/figures/dataFitNetworks';
import { AnalysisRunBar } from '../../kit/blocks/AnalysisRunBar';
import { MutedText, WarningText } from '../../kit/text/MutedText';
import { compareWithAlternatives } from '../../learning/compare/compareAlternatives';
import { PairwiseDataView } from '../../learning/pairwise/PairwiseDataView';
import type { RowFlags } from '../../learning/pairwise/scatterPanels';
import { networkById } from '../../model/document/modelLookUps';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { fitPValueText } from '../../widgets/charts/figureFormats';
import { ChooserRow, PageColumn } from '../blocks/Choosers';
import { FitVerdict } from '../blocks/FitVerdict';
import { analysisDefinition } from '../catalogue/analysisKinds';
import { useParticleRead } from '../particles/useParticleRead';
import {
  type AnalysisRunStatus,
  assessAnalysisStatus,
  describeParticleRecalc,
} from '../run/analysisRunStatus';
import { RunOutcome } from '../run/RunOutcome';
import { type DataFitData, readDataFit } from './dataFitRead';
import type { ValueOwner } from './FarTailSection';
import { FitCheckSections } from './FitCheckSections';

type DataFitAnalysis = AnalysisOf<'dataFit'>;

/** Whether a network that was fitted to data could have made them. */
export function DataFitPage({ analysis }: { analysis: DataFitAnalysis }) {
  // Subscribes to the model, so an edit to the network is picked up here and the kind of its
  // values is settled anew.
  const model = useModelStore((state) => state.model);
  // The chooser writes to the settings, so a pick made there wins over the network of the scope,
  // which serves while the setting is null or undefined.
  const networkId = analysis.settings.networkId ?? analysis.scope.networkId;
  const of = valueOwner(model, networkId);
  // Keying by network remounts the view when another one is chosen, so local hook state doesn't
  // carry over from one network to the next.
  return of ? (
    <NetworkFit key={networkId} analysis={analysis} networkId={networkId} of={of} />
  ) : (
    <NetworkChoice analysis={analysis} />
  );
}

/** Nothing for a network that can't be checked. */
function valueOwner(model: Model, networkId: string): ValueOwner | undefined {
  // Dynamic networks are decided before any construct is looked up, so one that also has a
  // construct still counts as dynamic.
  if (isDynamicFitNetwork(model, networkId)) return 'dynamic';
  // The empty object stands in when nothing is found, so the destructuring doesn't throw and
  // `construct` is simply undefined.
  const { construct } = dataFitConstruct(model, networkId) ?? {};
  if (!construct) return undefined;
  // 'glm' gives 'regression', 'dirichletMultinomial' gives 'counts' and any other construct falls
  // to 'groups', so a construct added later lands there unless it gets a line of its own.
  if (construct === 'glm') return 'regression';
  return construct === 'dirichletMultinomial' ? 'counts' : 'groups';
}

/**
 * Also reached when a network is set but valueOwner finds no kind for it, so the user can pick
 * another instead of being stuck on one that can't be checked.
 */
function NetworkChoice({ analysis }: { analysis: DataFitAnalysis }) {
  const model = useModelStore((state) => state.model);
  const networks = dataFitNetworks(model);
  return (
    <PageColumn>
      <div>
        Data and fit plots show a network’s data and whether the calculated network could have produced them.
        Choose the network: a Distribution fit, Lifetimes, a regression or a dynamic network.
      </div>
      {networks.length ? (
        <Dropdown
          size="small"
          aria-label="Network"
          placeholder="Network"
          disabled={analysis.locked}
          style={{ alignSelf: 'flex-start', minWidth: 320 }}
          onOptionSelect={(_, { optionValue }) =>
            useModelStore.getState().updateAnalysisSettings(analysis.id, { networkId: optionValue })
          }
        >
          {networks.map(({ id, name }) => (
            <Option key={id} value={id}>
              {name || id}
            </Option>
          ))}
        </Dropdown>
      ) : (
        <MutedText>
          This model has no such network yet: add one from Add network → Fit a distribution, or a regression.
        </MutedText>
      )}
    </PageColumn>
  );
}

interface NetworkFitProps {
  analysis: DataFitAnalysis;
  networkId: string;
  of: ValueOwner;
}

function NetworkFit({ analysis, networkId, of }: NetworkFitProps) {
  const model = useModelStore((state) => state.model);
  const { settings, scope } = analysis;
  // The setting comes first, then the scope, then the model's first data set; the empty string
  // keeps this a string when the model has no data sets.
  const caseId = settings.dataSetId ?? scope.dataSetId ?? model.dataSets[0]?.id ?? '';
  // The check of a dynamic network doesn't ask for particles, while the other kinds need them, so
  // a run may have to calculate those first.
  const read = useParticleRead({ caseId, source: 'Data and fit', needsParticles: of !== 'dynamic' });
  // A hook can't be called conditionally, so the condition is passed as the last argument: not
  // dynamic, the case ready and `calcedDD` still falsy.
  useSavedSetPickup(model, [caseId], of !== 'dynamic' && read.caseReady && !read.calcedDD);
  const data: DataFitData = analysis.data ?? {};
  // Either part is enough to count as a result, so pairwise plots still show when there is no fit
  // beside them.
  const hasReport = !!(data.fit || data.pairwise);
  const locked = !!analysis.locked;
  // Staleness is asked about only once there is a report, so an analysis that never ran isn't
  // called out of date.
  const stale = hasReport && isAnalysisStale(model, analysis);
  const status = assessAnalysisStatus({ ...read, hasReport, stale, locked });
  const name = networkById(model, networkId)?.name;
  // The promise is dropped on purpose: progress, cancelling and errors are shown from the fields
  // of `read`, not from what this returns.
  const run = () =>
    void read.run(
      async (reading) => {
        // The result on show goes in as `before`, in the state it had when this render made the
        // callback.
        const found = await readDataFit(reading, { networkId, caseId, before: data });
        // One object serves as both settings and scope, so the two are handed over naming the same
        // network and case, even when the case was merely the first data set by default.
        const place = { networkId, dataSetId: caseId };
        await reading.store(analysis.id, found, 'tpx', { settings: place, scope: place });
      },
      [networkId],
    );
  return (
    <PageColumn>
      <ChooserRow>
        <span style={{ lineHeight: '24px' }}>
          Network <b>{name || networkId}</b>
          {model.dataSets.length > 1 && ` · case ${caseId}`}
        </span>
        <AnalysisRunBar
          hasResult={hasReport}
          running={read.running}
          cancelling={read.cancelling}
          disabled={locked}
          emphasis={status.needsAction}
          onRun={run}
          onCancel={read.cancel}
        />
      </ChooserRow>
      <RunOutcome error={read.error} cancelled={read.cancelled && !read.running} />
      {!read.running && (
        <>
          <ResultState {...{ hasReport, locked, stale, status }} mustCalculate={read.mustCalc} />
          {read.mustCalc && !locked && <MutedText>{describeParticleRecalc(model)}</MutedText>}
        </>
      )}
      {hasReport && (
        <Result
          analysis={analysis}
          data={data}
          of={of}
          networkId={networkId}
          fileBase={`${name || 'network'}-data-and-fit`}
        />
      )}
    </PageColumn>
  );
}

interface ResultStateProps {
  hasReport: boolean;
  locked: boolean;
  stale: boolean;
  status: AnalysisRunStatus;
  mustCalculate: boolean;
}

/** How it stands with what the page shows. */
function ResultState({ hasReport, locked, stale, status, mustCalculate }: ResultStateProps) {
  // The order of these tests matters. A missing report comes before everything else, and locked
  // comes before stale, so a locked analysis whose inputs have changed is described as preserved
  // and the user isn't urged to recalculate it.
  if (!hasReport)
    return (
      <MutedText>
        {mustCalculate
          ? 'The fit check reads the particle engine’s results: Calculate calculates the network first, then plots.'
          : 'Calculate to see the data and the fit.'}
      </MutedText>
    );
  if (locked) return <MutedText>Locked — showing the preserved result.</MutedText>;
  if (stale)
    return (
      <WarningText>
        The network or its data have changed since these plots were made — Recalculate to update them.
      </WarningText>
    );
  // Reached when there is a report that is neither locked nor stale; null means there is nothing
  // to remark on.
  return status.swarmOnly ? (
    <MutedText>
      Showing saved results — Recalculate to bring them up to date (particles aren’t saved with the model).
    </MutedText>
  ) : null;
}

interface ResultProps extends NetworkFitProps {
  data: DataFitData;
  fileBase: string;
}

function Result({ analysis, networkId, of, data: { fit, pairwise, fitError }, fileBase }: ResultProps) {
  // The actions are fetched with getState, which doesn't subscribe this component to the store.
  const { updateAnalysisSettings, showNotice } = useModelStore.getState();
  const { coefficient = 'pearson', classicalDiagnostics = false } = analysis.settings;
  // Memoised so that the pairwise view gets the same map object for as long as the fit itself is
  // unchanged.
  const marked = useMemo(() => oddRows(fit), [fit]);
  // Asks for a single alternative: a regressor `age` gives the id `with:age`. Nothing awaits the
  // promise, so a rejection is caught here and turned into a notice.
  const compareWith = (regressor: string) =>
    void compareWithAlternatives(networkId, { ids: [`with:${regressor}`] }).catch((error: Error) =>
      showNotice('Compare with it', error.message),
    );
  return (
    <>
      {fit?.verdict && <FitVerdict verdict={fit.verdict} />}
      {fitError && <div>{fitError}</div>}
      {pairwise && (
        <PairwiseDataView
          report={pairwise}
          coefficient={coefficient}
          onCoefficient={(chosen) => updateAnalysisSettings(analysis.id, { coefficient: chosen })}
          fileBase={fileBase}
          marked={marked}
          showClassical={classicalDiagnostics}
          onShowClassical={(show) => updateAnalysisSettings(analysis.id, { classicalDiagnostics: show })}
        />
      )}
      {fit && (
        <FitCheckSections
          fit={fit}
          of={of}
          fileBase={fileBase}
          onCompareWith={analysisDefinition('modelComparison') && compareWith}
        />
      )}
    </>
  );
}

/** What is said of the rows of a regression that the network would hardly have made. */
function oddRows(fit: FitCheckReport | undefined): RowFlags {
  // A missing fit or missing values give an empty map, which marks no rows. The keys are the
  // report's own row numbers, without the one that placeText adds for display; if two entries
  // shared a row, the later text would win.
  const odd = fit?.values?.filter(({ outlier }) => outlier) ?? [];
  return new Map(
    odd.map(({ row, tail }) => [
      row,
      `in the calculated network’s far tail (tail probability ${fitPValueText(tail)})`,
    ]),
  );
}
