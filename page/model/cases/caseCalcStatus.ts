import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import type { NodeResult } from '../../../common/document/resultTypes';
import { caseAppliesToNetwork, isForOtherCases } from '../networks/ownedNetworks';
import { entryIndex } from './observationIndex';

export type CaseCalcStatus = 'failed' | 'needs' | 'calculated';

type MaybeCase = Case | null | undefined;

/** Views ask this of many cases, some at every change of the store. */
const known = new WeakMap<NodeResult[], WeakMap<Network, boolean>>();

/** Every node of the network has a result. */
export function networkHasResults(network: Network, each: MaybeCase): boolean {
  if (!network.nodes.length) return true;
  if (!each?.results?.length) return false;
  let ofResults = known.get(each.results);
  if (!ofResults) known.set(each.results, (ofResults = new WeakMap()));
  let isWhole = ofResults.get(network);
  if (isWhole === undefined) ofResults.set(network, (isWhole = isInResults(network, each.results)));
  return isWhole;
}

function isInResults({ id: networkId, nodes }: Network, results: NodeResult[]) {
  const { tagged, untagged } = entryIndex(results);
  const own = tagged.get(networkId);
  return nodes.every(({ id }) => own?.has(id) || untagged.has(id));
}

/** Dynamic networks are answered by runs of their own and never count. */
export function networkNeedsCalc(network: Network, each: MaybeCase): boolean {
  if (isDynamicNetwork(network)) return false;
  if (each?.derivedFor && each.derivedFor.network !== network.id) return false;
  if (each && isForOtherCases(network, each)) return false;
  return network.nodes.length > 0 && !networkHasResults(network, each);
}

export function caseNeedsCalc(model: Model, each: Case): boolean {
  return model.networks.some(
    (network) => caseAppliesToNetwork(model, network, each) && networkNeedsCalc(network, each),
  );
}

/** `failures` is the error of each case whose last calculation failed, by case id. */
export function caseCalcStatus(
  model: Model,
  each: MaybeCase,
  failures: Record<string, string>,
): CaseCalcStatus {
  if (!each) return 'needs';
  if (Object.hasOwn(failures, each.id)) return 'failed';
  return caseNeedsCalc(model, each) ? 'needs' : 'calculated';
}
