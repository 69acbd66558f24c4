import { makeStyles } from '@fluentui/react-components';
import { useEffect, useMemo } from 'react';
import type { Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import type { NodeResult } from '../../../common/document/resultTypes';
import { noValueText } from '../../../common/results/resultTexts';
import { findObservationEntry } from '../../model/cases/observationIndex';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { type DbnView, isGivenAtStep, nodeResultAtStep } from '../../model/dynamic/dbnNodeResults';
import { shownStep } from '../../model/dynamic/shownStep';
import { useModelStore } from '../../model/store/modelStore';
import { useCurrentNetworkId } from '../NetworkContext';
import { useFollowed } from '../useFollowed';
import { DistributionChartView } from './DistributionChartView';
import {
  type ChartView,
  isDrawn,
  type ListedCase,
  listedCases,
  listedStep,
  storedChartView,
} from './nodeChartView';
import { StateChartView } from './StateChartView';

/** What both kinds of chart are drawn from. */
export interface ChartViewProps {
  network: Network;
  node: Node;
  /** Every case that has something to draw. */
  listed: readonly ListedCase[];
  /** Those that are chosen, in the model's order. */
  chosen: readonly ListedCase[];
  /** The case that figures are read of. */
  focus: ListedCase;
  view: ChartView;
  onChange(changes: Partial<ChartView>): void;
}

const useStyles = makeStyles({
  empty: { fontSize: '12px', lineHeight: '16px', color: 'var(--colorNeutralForeground3)' },
});

/** The calculated distribution of a node, for one or several cases. */
export function NodeChartPanel({ nodeId }: { nodeId: string }) {
  const networkId = useCurrentNetworkId();
  const network = useModelStore(({ model }) => networkById(model, networkId));
  const modelId = useModelStore(({ model }) => model.id);
  const node = network?.nodes.find(({ id }) => id === nodeId);
  // The saved view is read once for each node; what the user changes then stays until it is saved.
  const key = `${modelId} ${networkId} ${nodeId}`;
  return network && node ? <NodeChart key={key} {...{ network, node }} shown={key} /> : null;
}

/** What is on the screen: a chart that gets a window of its own, or goes back to its pane, goes on with its view. */
const onScreen: { shown?: string; view?: ChartView } = {};

interface NodeChartProps {
  network: Network;
  node: Node;
  /** Tells it from every other node's. */
  shown: string;
}

/** Of a dynamic network the step that is shown, null without an answer; undefined for any other network. */
function useStepResult(network: Network, { id }: Node): NodeResult | null | undefined {
  const run = useModelStore(({ dbnResults }) => entryOf(dbnResults, network.id));
  const step = useModelStore((state) => shownStep(state, network.id));
  const view = useModelStore(({ dbnView }) => entryOf(dbnView, network.id)) ?? 'smoothed';
  const isStepped = isDynamicNetwork(network) && !network.unrolledFrom;
  return useMemo(
    () => (isStepped ? (run ? nodeResultAtStep(run.result, id, step, view as DbnView) : null) : undefined),
    [isStepped, run, id, step, view],
  );
}

function NodeChart({ network, node, shown }: NodeChartProps) {
  const styles = useStyles();
  const model = useModelStore((state) => state.model);
  const active = useModelStore((state) => state.activeCaseId);
  const [view, setView] = useFollowed(
    () => {
      // The other place closes in the step that opens this one, and clears this only then.
      if (onScreen.shown === shown) return onScreen.view!;
      const cases = model.dataSets.map(({ id }) => id);
      return storedChartView(node.chart, cases, active);
    },
    (before, { caseId }) => ({ ...before, cases: before.cases.map(caseId) }),
  );
  useEffect(() => {
    Object.assign(onScreen, { shown, view });
    return () => void Object.assign(onScreen, { shown: undefined, view: undefined });
  }, [shown, view]);
  const atStep = useStepResult(network, node);
  const isGiven = useModelStore((state) => {
    const run = entryOf(state.dbnResults, network.id);
    return !!run && isGivenAtStep(network, node.id, run.result, shownStep(state, network.id));
  });
  const listed = useMemo(() => {
    if (atStep === undefined) return listedCases(model, network, node);
    const dataSet = caseById(model, active);
    return atStep && dataSet ? listedStep(dataSet, network, node, atStep) : [];
  }, [model, network, node, active, atStep]);
  // One alone can't be chosen: nothing offers it.
  const isAlone = ({ id }: ListedCase) => listed.length === 1 && id === active;
  const chosen = listed.filter((each) => view.cases.includes(each.id) || isAlone(each));
  const focus = chosen.find(({ id }) => id === active) ?? chosen[0] ?? listed.find(({ id }) => id === active);
  const continuous = isContinuousNode(node);
  if (!focus || (continuous && !isDrawn(focus))) {
    const result = findObservationEntry(caseById(model, active)?.results, network.id, node.id);
    const why =
      atStep === null && isGiven
        ? 'Nothing to draw at this step: the node is observed there.'
        : noValueText(result?.summaryStatistics);
    return (
      <div className={styles.empty}>
        {why ?? `Calculate to see this node’s ${continuous ? 'distribution' : 'probabilities'}.`}
      </div>
    );
  }
  const props = {
    ...{ network, node, listed, chosen, view },
    onChange: (changes: Partial<ChartView>) => setView({ ...view, ...changes }),
  };
  return isDrawn(focus) ? (
    <DistributionChartView {...props} focus={focus} />
  ) : (
    <StateChartView {...props} focus={focus} />
  );
}
