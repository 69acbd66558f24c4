import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import {
  continuousNodesOf,
  dbnHasStaticNodes,
  HYPOTHESIS_KINDS,
} from '../../engine/figures/hypothesisNetworks';
import { dbnStepPlan } from '../../model/dynamic/stepPlan';
import { constructOfNetwork } from '../../model/networks/constructLookups';

/** What a hypothesis analysis is set to. */
export interface HypothesisSettings {
  /** Of a dynamic network. */
  networkId?: string;
  dataSetId?: string;
  /** The nodes to compare. */
  set?: { nodes: string[] } | null;
  /** The group of parameters to test, where a kind has several. */
  parameterSet?: string;
  credibleLevel?: number;
  thresholds?: HypothesisThreshold[];
  /** Differences below `delta` count as none. */
  equivalence?: { delta: number } | null;
  interceptTest?: boolean;
}

export interface HypothesisThreshold {
  node: string;
  op: '>' | '<';
  value: number;
}

/** The request of a learning network, or of a set of nodes; nothing when the network takes no tests. */
export function hypothesisTestRequest(
  model: Model,
  { scope, settings }: Pick<Analysis, 'scope' | 'settings'>,
  overrides: HypothesisSettings = {},
): Record<string, unknown> | undefined {
  const { set, dataSetId, interceptTest, ...chosen }: HypothesisSettings = { ...settings, ...overrides };
  const { networkId } = scope;
  const place = { networkId, dataSet: dataSetId ?? scope.dataSetId };
  const continuous = continuousNodesOf(model, networkId);
  if (set && set.nodes.length >= 2 && continuous.length >= 2) {
    const network = model.networks.find(({ id }) => id === networkId)!;
    const labels = set.nodes.map((id) => network.nodes.find((node) => node.id === id)?.name || id);
    const scale = parameterScale(model, networkId, set.nodes);
    return {
      ...place,
      set: { nodes: set.nodes, labels, scale },
      ...testOptions({ ...chosen, parameterSet: undefined }),
      classical: { on: false },
    };
  }
  const construct = constructOfNetwork(model, networkId);
  if (!construct || !HYPOTHESIS_KINDS.includes(construct.kind)) return undefined;
  return {
    ...place,
    construct: engineConstructKind(construct.kind),
    spec: construct.spec,
    ...testOptions(chosen),
    classical: { on: true },
    ...(interceptTest && { interceptTest }),
  };
}

function testOptions({
  parameterSet,
  credibleLevel = 0.95,
  thresholds = [],
  equivalence,
}: HypothesisSettings) {
  return {
    ...(parameterSet && { parameterSet }),
    credibleLevel,
    thresholds,
    ...(equivalence && { equivalence }),
  };
}

/** "probability" when all nodes lie between 0 and 1 by their own law. */
export function parameterScale(model: Model, networkId: string, nodeIds: string[]): 'probability' | 'real' {
  const nodes = model.networks.find(({ id }) => id === networkId)?.nodes ?? [];
  const isShare = (nodeId: string) => {
    const node = nodes.find(({ id }) => id === nodeId);
    const call = parseExpressionCall(node?.configuration.table?.expressions?.[0]);
    const [, , lower, upper] = call?.args ?? [];
    return (
      call?.token === 'Beta' &&
      (call.args.length === 2 || (call.args.length === 4 && isNumber(lower, 0) && isNumber(upper, 1)))
    );
  };
  return nodeIds.every(isShare) ? 'probability' : 'real';
}

function isNumber(text: string, value: number) {
  return text.trim() !== '' && Number(text) === value;
}

/** The tests of a dynamic network's fixed nodes, or why its plan cannot be made. */
export function timeSeriesTestRequest(
  model: Model,
  { scope, settings }: Pick<Analysis, 'scope' | 'settings'>,
  overrides: HypothesisSettings,
  resultFor: Parameters<typeof dbnStepPlan>[2],
): { step: DbnStepPlan; config: object } | { problems: string[] } | undefined {
  const { networkId = scope.networkId, ...chosen }: HypothesisSettings = { ...settings, ...overrides };
  if (!dbnHasStaticNodes(model, networkId)) return undefined;
  const { step, problems } = dbnStepPlan(model, networkId, resultFor, 'preview');
  return step ? { step, config: testOptions(chosen) } : { problems };
}
