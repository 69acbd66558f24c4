/*
 * Shows the result of a sensitivity analysis: notes on how to read it, tabs, and the chart or
 * table of the chosen tab. The page state first goes through `asReported`, so that names and
 * percentiles belong to the result even if the user has picked another target since. From there
 * the state and the report are handed down together. The notes read the full report, while the
 * views get the narrowed one that the page wants shown. What the user does here, such as picking a
 * tab or a graph, goes back through the setters of that state.
 */
import { Button, Dropdown, makeStyles, Option, Tab, TabList, ToggleButton } from '@fluentui/react-components';
import { useMemo, useState } from 'react';
import { Banner } from '../../kit/blocks/Banner';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { MutedText } from '../../kit/text/MutedText';
import { networkById } from '../../model/document/modelLookUps';
import { useModelStore } from '../../model/store/modelStore';
import { ddFallbackNote } from '../blocks/ddFallback';
import { HelpText } from '../blocks/HelpText';
import { sampledLabel } from '../particles/sampledLabel';
import { describeLeftOutNodes } from '../pickers/leftOutNodes';
import { coarseStatesNotes } from './coarseStates';
import { withDistinctInputs } from './distinctInputs';
import { MutualInformationChart } from './MutualInformationChart';
import { SensitivityCurveGrid } from './SensitivityCurveChart';
import { isNumericTarget } from './SensitivityOptions';
import { SensitivityTables } from './SensitivityTables';
import { reportOfCase } from './sensitivityRuns';
import { graphTitle, parsePercentiles, SENSITIVITY_VIEW_HINTS } from './sensitivityTexts';
import type { CaseReport, SensitivityView } from './sensitivityTypes';
import { TornadoChart } from './TornadoChart';
import type { SensitivityState } from './useSensitivityState';

const useStyles = makeStyles({
  tabs: { marginLeft: '-11px', borderBottom: '1px solid var(--colorNeutralStroke2)' },
  line: { display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: '8px' },
  statistic: { minWidth: '130px' },
  compared: { display: 'flex', flexDirection: 'column', gap: '16px' },
});

interface StateProps {
  state: SensitivityState;
}

interface ReportProps extends StateProps {
  /** As the views show it. */
  report: CaseReport;
}

/** The names under which the report is shown. */
function useNames({ model, choices, candidates }: SensitivityState) {
  // Falls back to the id if the network or the node is gone or the name is empty, so there is
  // always something to print.
  const nameIn = (networkId: string, nodeId: string) =>
    networkById(model, networkId)?.nodes.find(({ id }) => id === nodeId)?.name || nodeId;
  const netName = (id: string) => networkById(model, id)?.name || id;
  // `netName` is set only when the whole model is in scope. Its presence doubles as a signal: the
  // code below tests it to decide whether inputs must be made distinct across networks.
  return {
    targetName: nameIn(choices.targetNetwork, choices.target),
    // Looks in the network of the target only; an id that is not found there comes back unchanged.
    nameOf: (nodeId: string) => nameIn(choices.targetNetwork, nodeId),
    netName: candidates.scope.wholeModel ? netName : undefined,
  };
}

/** The page with the target and percentiles that the result was made for: others may be chosen since. */
function asReported(state: SensitivityState): SensitivityState {
  const { choices, analysis } = state;
  // These defaults apply when the setting is undefined. A missing network falls back to the chosen
  // one, but a missing target does not: it is left blank, so the result is not labelled with a
  // node it may not belong to.
  const { targetNetwork = choices.targetNetwork, targetNode = '', reportSettings } = analysis.settings;
  // The choices hold percentiles as text, so the list of the report is joined back: 5, 50 and 95
  // become "5, 50, 95", which the curves view parses again.
  const percentiles = reportSettings?.percentiles?.join(', ') ?? choices.percentiles;
  // A copy for display; the user's own choices stay as they are.
  return { ...state, choices: { ...choices, targetNetwork, target: targetNode, percentiles } };
}

export function SensitivityReportViews({ state: chosen }: StateProps) {
  // Everything below must use this state and not `chosen`, or a heading could name a target that
  // the figures were not made for.
  const state = asReported(chosen);
  const { netName } = useNames(state);
  const { report, view, read } = state;
  // Done once here, so that the views work on the same inputs. A result within one network is
  // passed on as it is.
  const shown = state.shown && netName ? withDistinctInputs(state.shown, state.model) : state.shown;
  if (report && shown)
    return (
      <>
        <CompareCases state={state} />
        <ReportNotes state={state} report={report} />
        <ViewTabs state={state} />
        <ReportView state={state} report={shown} />
      </>
    );
  // While a result is being read, or after that failed, neither tabs nor hint appear, as an
  // invitation to calculate would mislead.
  if (read.running || read.error) return null;
  return (
    <>
      <ViewTabs state={state} />
      <MutedText>{SENSITIVITY_VIEW_HINTS[view]} Choose a case and target above, then Calculate.</MutedText>
    </>
  );
}

/**
 * Without a report the four tabs are all there, so the user can read what each would show. With
 * one, the tornado and table tabs go away if they have no content. The other two stay, because
 * their views explain in a banner why they are empty.
 */
function ViewTabs({ state: { report, view, setView } }: StateProps) {
  const styles = useStyles();
  return (
    <TabList
      size="small"
      className={styles.tabs}
      selectedValue={view}
      onTabSelect={(_, { value }) => setView(value as SensitivityView)}
    >
      <Tab value="mi">Mutual information chart</Tab>
      {(!report || !!report.tornadoGraphs?.length) && <Tab value="tornado">Tornado chart</Tab>}
      <Tab value="curves">Sensitivity charts</Tab>
      {(!report || !!report.tables?.length) && <Tab value="table">Tables</Tab>}
    </TabList>
  );
}

/** What the reader has to know of the figures. */
function ReportNotes({ state, report }: ReportProps) {
  const styles = useStyles();
  // Both parts may be absent from a report; the defaults let the code below read them without
  // further checks.
  const { noExactJoint = [], reportSummary: summary = {} } = report;
  const fallback = ddFallbackNote(report);
  const leftOut = describeLeftOutNodes(summary.driversNotCovered, summary.driversNotCoveredDetail);
  const outside = summary.networksOutOfScope ?? [];
  const { model, choices } = state;
  // Depends on the parts it reads and not on `state`, which `asReported` builds anew on each
  // render: with that as a dependency the notes would be worked out every time.
  const coarse = useMemo(
    () => coarseStatesNotes(model, choices.targetNetwork, report),
    [model, choices.targetNetwork, report],
  );
  // The notes run from warnings about the figures to remarks on what was left out. Inputs without
  // an exact joint are joined into one paragraph, followed by a single button if at least one of
  // them offers sampling. That button starts a new run, so it is disabled while the state is
  // fixed.
  return (
    <>
      {coarse.map((note) => (
        <Banner key={note} intent="warning">
          {note}
        </Banner>
      ))}
      {fallback && <Banner intent="info">{fallback}</Banner>}
      {noExactJoint.length > 0 && (
        <div className={styles.line}>
          <MutedText>
            {noExactJoint
              .map(
                ({ sensitivityName, sensitivityNode, message }) =>
                  `${sensitivityName || sensitivityNode}: ${message}`,
              )
              .join(' ')}
          </MutedText>
          {noExactJoint.some(({ offer }) => offer === 'sampled') && (
            <Button size="small" disabled={state.fixed} onClick={() => state.runNow(true)}>
              Draw particles from the exact laws
            </Button>
          )}
        </div>
      )}
      {(report.label || report.sampled) && (
        <MutedText>{sampledLabel(report)}: read from the recorded exact-law draws.</MutedText>
      )}
      {leftOut && <MutedText>{leftOut}</MutedText>}
      {outside.length > 0 && (
        <MutedText>
          {outside.length === 1 ? 'Network' : 'Networks'} outside this target’s shared-particle scope:{' '}
          <strong>{outside.map(({ id, name }) => name || id).join(', ')}</strong> —{' '}
          {outside.length === 1 ? 'its' : 'their'} nodes are in a separate calculation (across a forward-pass
          boundary), so they can’t be ranked against this target.
        </MutedText>
      )}
    </>
  );
}

/**
 * Chooses the view, with the tables as the fallback for a tornado that has no graphs. This matters
 * because the stored view can still be "tornado" when its tab has gone. It also guarantees
 * `TornadoView` at least one graph.
 */
function ReportView({ state, report }: ReportProps) {
  const { nameOf } = useNames(state);
  const { view, analysis } = state;
  if (view === 'mi') return <InformationView state={state} report={report} />;
  if (view === 'curves') return <CurvesView state={state} report={report} />;
  if (view === 'table' || !report.tornadoGraphs?.length) {
    return (
      <SensitivityTables tables={report.tables ?? []} rs={analysis.settings.reportSettings} nameOf={nameOf} />
    );
  }
  return <TornadoView state={state} report={report} />;
}

function TornadoView({ state, report }: ReportProps) {
  const styles = useStyles();
  const names = useNames(state);
  const colorUp = useModelStore((store) => store.tornadoColorUp);
  const colorDown = useModelStore((store) => store.tornadoColorDown);
  const accuracy = useModelStore((store) => store.accuracyDisplay);
  // `ReportView` comes here only if there are graphs, which is what the assertion relies on.
  const graphs = report.tornadoGraphs!;
  // The index lives in the page state and can outlast the report it was chosen for: with index 5
  // and three graphs, the last one, 2, is shown.
  const index = Math.min(state.graphIndex, graphs.length - 1);
  // For a numeric target the graphs differ by statistic, for a discrete one by target state, so
  // the label of the dropdown changes too.
  const numeric = isNumericTarget(state);
  const label = numeric ? 'Statistic' : 'Target state';
  // A title serves as the text of an option, as its key and as the label of the chart, so the
  // titles of one report should differ from each other. The dropdown itself works with the index
  // as a string, which is turned back into a number on selection.
  const titles = graphs.map(graphTitle);
  return (
    <>
      {!numeric && (
        <MutedText>
          Discrete target — the tornado shows the swing in P(state) for each target state (choose the state
          below).
        </MutedText>
      )}
      <ChartImageMenu
        baseName={`tornado-${names.targetName}`}
        maxWidth={920}
        before={
          <HelpText>
            Each input’s bar is the target statistic recomputed with the input pinned to one state after the
            other, everything else held at the case’s observations: it runs from the lowest to the highest
            value found, across the dashed baseline. The full width is the swing. Bars are ranked by swing,
            widest first, and each half is coloured by its direction. Top N keeps the N widest bars.
          </HelpText>
        }
        actions={
          graphs.length > 1 && (
            <>
              {label}
              <Dropdown
                size="small"
                className={styles.statistic}
                aria-label={label}
                value={titles[index]}
                selectedOptions={[String(index)]}
                onOptionSelect={(_, { optionValue }) => state.setGraphIndex(Number(optionValue))}
              >
                {titles.map((title, i) => (
                  <Option key={title} value={String(i)}>
                    {title}
                  </Option>
                ))}
              </Dropdown>
            </>
          )
        }
      >
        <TornadoChart
          graph={graphs[index]}
          label={titles[index]}
          colorUp={colorUp}
          colorDown={colorDown}
          accuracy={accuracy}
          {...names}
        />
      </ChartImageMenu>
    </>
  );
}

/**
 * Draws the curves if there are any from the particle engine, and otherwise gives the most fitting
 * reason for their absence. The order of the checks matters: a discrete target is explained first,
 * since such a chart needs a numeric one whatever the engine. After that the message depends on
 * whether this engine produces curves at all.
 */
function CurvesView({ state, report }: ReportProps) {
  const { targetName, nameOf } = useNames(state);
  const color = useModelStore((store) => store.tornadoColorUp);
  // The report names its engine by this code; curves under another engine are not drawn.
  const isFromParticles = report.engine === 'tpx';
  if (isFromParticles && report.sensitivityCurves?.length)
    return (
      <>
        <HelpText>
          Each small chart shows how the target’s distribution shifts as one input is swept across its range:
          nested percentile pairs as shaded bands, the median as the line. It is produced by the TRAVEX
          engine. A steep line means the input drives the target’s central value, widening bands its
          uncertainty.
        </HelpText>
        <SensitivityCurveGrid
          curves={report.sensitivityCurves}
          percentiles={parsePercentiles(state.choices.percentiles)}
          nameOf={nameOf}
          color={color}
          baseName={`sensitivity-${targetName}`}
        />
      </>
    );
  if (!isNumericTarget(state))
    return (
      <Banner intent="info">
        Sensitivity charts show how a numeric target’s distribution shifts as an input varies, so they need a
        numeric (continuous or integer) target. <strong>{targetName}</strong> is discrete — use the Tornado,
        Mutual information or Table tabs for it instead.
      </Banner>
    );
  return (
    <Banner intent="info">
      {isFromParticles
        ? 'No sensitivity charts to show for this analysis.'
        : 'Sensitivity charts are produced by the TRAVEX engine, which gives smooth distribution bands. Set the model’s engine to TRAVEX (Model settings → Engine) and recompute to see them.'}
    </Banner>
  );
}

/**
 * Treats a missing list and an empty one alike and shows a banner instead of an empty chart. The
 * bars use the same stored colour as the curves and the upper half of the tornado, so one setting
 * changes them together.
 */
function InformationView({ state, report }: ReportProps) {
  const { targetName, netName } = useNames(state);
  const color = useModelStore((store) => store.tornadoColorUp);
  if (!report.mutualInformation?.length)
    return (
      <Banner intent="info">
        Mutual information couldn’t be computed for this analysis. Try recomputing, or select some input
        nodes.
      </Banner>
    );
  return (
    <ChartImageMenu
      baseName={`mutual-information-${targetName}`}
      maxWidth={820}
      before={
        <HelpText>
          Mutual information measures in bits how much knowing an input tells about the target; 0 means
          nothing. It is computed from the joint distribution of input and target under the case’s
          observations, by I(input; target) = Σ P(x,y)·log₂[ P(x,y) ⁄ (P(x)·P(y)) ], from an exact pair’s
          joint where it has one, else from the particles of the TRAVEX calculation. The tornado measures how
          far the target moves, mutual information how much uncertainty is reduced, so they can rank
          differently.
        </HelpText>
      }
    >
      <MutualInformationChart
        rows={report.mutualInformation}
        targetName={targetName}
        netName={netName}
        color={color}
      />
    </ChartImageMenu>
  );
}

/** The tornado charts of all cases of the analysis, one below the other. */
function CompareCases({ state }: StateProps) {
  const styles = useStyles();
  // Local to this component, so opening the comparison does not alter the analysis or the page
  // state.
  const [comparing, setComparing] = useState(false);
  const { nameOf, targetName, netName } = useNames(state);
  const accuracy = useModelStore((store) => store.accuracyDisplay);
  // Collects one graph for each selected case, with the same graph index as the main chart but
  // limited to what that case has. A case without a report or without graphs is left out. The
  // reports are read from the analysis here and not from `state.shown`, so inputs have to be made
  // distinct again.
  const compared = state.choices.selCases.flatMap((id) => {
    const report = reportOfCase(state.analysis, id);
    const graphs = (report && netName ? withDistinctInputs(report, state.model) : report)?.tornadoGraphs;
    const graph = graphs?.[Math.min(state.graphIndex, graphs.length - 1)];
    return graph ? { id, graph } : [];
  });
  // A comparison needs two cases, so with fewer not even the button appears. The test stands after
  // the hooks, which must run on every render. Once open, each chart also receives the graphs of
  // the other cases along with its own.
  if (compared.length < 2) return null;
  return (
    <>
      <div>
        <ToggleButton size="small" checked={comparing} onClick={() => setComparing(!comparing)}>
          Compare cases
        </ToggleButton>
      </div>
      {comparing && (
        <div className={styles.compared}>
          {compared.map(({ id, graph }) => (
            <div key={id}>
              <strong>{id}</strong>
              <ChartImageMenu baseName={`tornado-${id}`} maxWidth={620}>
                <TornadoChart
                  graph={graph}
                  compared={compared.map((each) => each.graph)}
                  label={graphTitle(graph)}
                  targetName={targetName}
                  nameOf={nameOf}
                  accuracy={accuracy}
                />
              </ChartImageMenu>
            </div>
          ))}
        </div>
      )}
    </>
  );
}
