import type { Case, Model, Network, Observation } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { keptFor } from '../../../common/lists/keptFor';
import { hasCurrentAnswer } from '../../model/basis/resultBases';
import { networkHasResults } from '../../model/cases/caseCalcStatus';
import { caseAppliesToNetwork } from '../../model/networks/ownedNetworks';

type MaybeCase = Case | null | undefined;

/** "empty": the network has no nodes; "apart": it is calculated in other cases only. */
export type NetworkCalcState = 'empty' | 'apart' | 'calculated' | 'needs';

export interface NetworkCaseStatus {
  calc: NetworkCalcState;
  dataCount: number;
}

/** How many of the network's nodes are observed in the case. */
export function networkDataCount(network: Network, each: MaybeCase): number {
  if (!each?.observations?.length) return 0;
  const { taggedByNet, untagged } = observedNodesIndex(each.observations);
  const own = taggedByNet.get(network.id);
  if (!own && !untagged.size) return 0;
  return network.nodes.filter(({ id }) => own?.has(id) || untagged.has(id)).length;
}

interface ObservedNodes {
  /** Network id → node ids. */
  taggedByNet: Map<string, Set<string>>;
  /** Nodes of observations that name no network: they hold in every network with such a node. */
  untagged: Set<string>;
}

/** Made once for each list. Values of constants and empty entries are no observations. */
const observedNodesIndex = keptFor((observations: readonly Observation[]): ObservedNodes => {
  const index: ObservedNodes = { taggedByNet: new Map(), untagged: new Set() };
  for (const { network, node, entries, constantName } of observations) {
    if (constantName || !entries?.length) continue;
    let nodes = network ? index.taggedByNet.get(network) : index.untagged;
    if (!nodes) index.taggedByNet.set(network!, (nodes = new Set()));
    nodes.add(node);
  }
  return index;
});

export function networkCalcState(model: Model, network: Network, each: MaybeCase): NetworkCalcState {
  if (!network.nodes.length) return 'empty';
  if (each && !caseAppliesToNetwork(model, network, each)) return 'apart';
  const isCalculated = isDynamicNetwork(network)
    ? !!each && hasCurrentAnswer(model, network, each)
    : networkHasResults(network, each);
  return isCalculated ? 'calculated' : 'needs';
}

function networkCaseStatus(model: Model, network: Network, each: MaybeCase): NetworkCaseStatus {
  return { calc: networkCalcState(model, network, each), dataCount: networkDataCount(network, each) };
}

/** Counts over the networks that have nodes and are calculated in the case. */
export function modelCaseSummary(model: Model, each: MaybeCase) {
  const statuses = model.networks
    .map((network) => networkCaseStatus(model, network, each))
    .filter(({ calc }) => calc !== 'empty' && calc !== 'apart');
  return {
    total: statuses.length,
    calculated: statuses.filter(({ calc }) => calc === 'calculated').length,
    needsCalc: statuses.filter(({ calc }) => calc === 'needs').length,
    withData: statuses.filter(({ dataCount }) => dataCount > 0).length,
  };
}
