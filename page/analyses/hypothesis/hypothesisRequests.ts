/*
 * Builds the requests for hypothesis tests from a model and an analysis, without calling the
 * engine. `hypothesisTestRequest` prefers a set of chosen nodes and otherwise takes the construct
 * that the network learned; `timeSeriesTestRequest` takes the static nodes of a dynamic network
 * and needs a planned step. Both lay the overrides over the settings, fall back to the scope for
 * the network and the data, and share `testOptions`. Both return undefined for a network they do
 * not apply to.
 */
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { engineConstructKind } from '../../../common/learning/learningKinds';
import type { HypothesisConfig } from '../../../common/routes/analysisRouteTypes';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { plannedStepIn } from '../../engine/dynamicRun/dynamicStepKeys';
import {
  continuousNodesOf,
  dbnHasStaticNodes,
  HYPOTHESIS_KINDS,
} from '../../engine/figures/hypothesisNetworks';
import { networkById } from '../../model/document/modelLookUps';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import type { HypothesisSettings } from './hypothesisSettings';

/** The request of a learning network, or of a set of nodes; nothing when the network takes no tests. */
export function hypothesisTestRequest(
  model: Model,
  { scope, settings }: Pick<Analysis, 'scope' | 'settings'>,
  overrides: HypothesisSettings = {},
): HypothesisConfig | undefined {
  // An override that is present but undefined still hides the setting, because spreading copies
  // the key; `networkId` then falls back to the scope.
  const {
    networkId = scope.networkId,
    set,
    dataSetId,
    interceptTest,
    ...chosen
  }: HypothesisSettings = { ...settings, ...overrides };
  const place = { networkId, dataSet: dataSetId ?? scope.dataSetId };
  const continuous = continuousNodesOf(model, networkId);
  // Both counts matter: the set needs two entries and the network two continuous nodes. If either
  // falls short, the set is ignored and the learned construct is tried.
  if (set && set.nodes.length >= 2 && continuous.length >= 2) {
    const network = networkById(model, networkId)!;
    const labels = set.nodes.map((id) => network.nodes.find((node) => node.id === id)?.name || id);
    const scale = parameterScale(model, networkId, set.nodes);
    // `parameterSet` is cleared because the nodes themselves say what is compared; `testOptions`
    // then leaves the key out.
    return {
      ...place,
      set: { nodes: set.nodes, labels, scale },
      ...testOptions({ ...chosen, parameterSet: undefined }),
      classical: { on: false },
    };
  }
  const construct = constructOfNetwork(model, networkId);
  // `readHypothesis` turns this undefined into a message that asks for another network.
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
  // The level and the thresholds are always sent, with 0.95 and an empty list as defaults. The
  // other two keys are left out when empty, so a null `equivalence` never reaches the request.
  return {
    ...(parameterSet && { parameterSet }),
    credibleLevel,
    thresholds,
    ...(equivalence && { equivalence }),
  };
}

/** "probability" when all nodes lie between 0 and 1 by their own law. */
export function parameterScale(model: Model, networkId: string, nodeIds: string[]): 'probability' | 'real' {
  // In an unknown network no id is found, so any id makes the scale 'real'. An empty list of ids
  // would give 'probability', since `every` holds for nothing; `hypothesisTestRequest` passes at
  // least two.
  const nodes = networkById(model, networkId)?.nodes ?? [];
  const isShare = (nodeId: string) => {
    const node = nodes.find(({ id }) => id === nodeId);
    const call = parseExpressionCall(node?.configuration.table?.expressions?.[0]);
    const [, , lower, upper] = call?.args ?? [];
    // Beta(2, 3) and Beta(1, 1, 0, 1) count as shares, while Beta(1, 1, 0, 2) and a call with
    // three arguments do not.
    return (
      call?.token === 'Beta' &&
      (call.args.length === 2 || (call.args.length === 4 && isNumber(lower, 0) && isNumber(upper, 1)))
    );
  };
  return nodeIds.every(isShare) ? 'probability' : 'real';
}

/**
 * `Number` reads blank text as 0, which would pass for a lower bound of 0 without the first check.
 * '1.0' equals 1, but a formula such as '2 - 1' is NaN and matches nothing.
 */
function isNumber(text: string, value: number) {
  return text.trim() !== '' && Number(text) === value;
}

/** The tests of a dynamic network's fixed nodes, or why its plan cannot be made. */
export function timeSeriesTestRequest(
  model: Model,
  { scope, settings }: Pick<Analysis, 'scope' | 'settings'>,
  overrides: HypothesisSettings = {},
): { step: DbnStepPlan; config: HypothesisConfig } | { problems: string[] } | undefined {
  const {
    networkId = scope.networkId,
    dataSetId,
    ...chosen
  }: HypothesisSettings = { ...settings, ...overrides };
  if (!dbnHasStaticNodes(model, networkId)) return undefined;
  const { step, problems } = plannedStepIn(model, networkId, dataSetId ?? scope.dataSetId);
  // `chosen` may still hold settings such as `set` or `interceptTest`, but `testOptions` picks out
  // only its own four fields, so they do not get into the config.
  return step ? { step, config: testOptions(chosen) } : { problems };
}
