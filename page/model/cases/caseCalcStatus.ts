import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { caseAppliesToNetwork, isForOtherCases } from '../networks/ownedNetworks';
import { entryIndex } from './observationIndex';

export type CaseCalcStatus = 'failed' | 'needs' | 'calculated';

type MaybeCase = Case | null | undefined;

/** Every node of the network has a result. */
export function networkHasResults(network: Network, each: MaybeCase): boolean {
  if (!network.nodes.length) return true;
  if (!each?.results?.length) return false;
  const { tagged, untagged } = entryIndex(each.results);
  const own = tagged.get(network.id);
  return network.nodes.every(({ id }) => own?.has(id) || untagged.has(id));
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
