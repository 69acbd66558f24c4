/*
 * Sets the outcome in a generated network's reference world against the outcome under each listed
 * policy, all read from one solved answer. Node ids come from `derivedFrom.contrasts`, lead
 * through the model network to a variable of the solved group, and each pair of laws goes to
 * `contrastsOf`.
 */
import type { Network } from '../../common/document/documentTypes';
import type { NetworkDiagnostics } from '../../common/document/resultTypes';
import type { Solved } from '../calculation/solveInStages';
import { record, records } from '../document/foreignRecords';
import type { ModelNetwork } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { contrastsOf } from './contrasts';
import { isDrawn, type OutcomeLaw, variableAs } from './outcomeLaw';

/** How the outcome differs between the worlds of a generated network; nothing for other networks. */
export function networkContrasts(
  { derivedFrom }: Pick<Network, 'derivedFrom'>,
  network: ModelNetwork,
  { task: { group }, answer }: Solved,
): NetworkDiagnostics['contrasts'] {
  const worlds = record(derivedFrom?.contrasts);
  const lawOf = (id: string | undefined): OutcomeLaw | undefined => {
    const node = network.nodes[network.positions.get(String(id)) ?? -1];
    const variable = node && group.variables[group.positions.get(nodeKey(node)) ?? -1];
    return variable && { variable: variableAs(variable, node), answer };
  };
  const reference = lawOf(worlds.reference);
  if (!reference || !answer.variables.length) return undefined;
  return records(worlds.policies).flatMap(({ policyIndex, node }) => {
    const law = lawOf(node);
    // One sampled side is enough to mark the pair as drawn; between two exact laws the key is
    // absent. A policy whose node has no variable in the group gives no entry.
    const drawn = [reference, law].some((each) => each && isDrawn(each));
    return law ? [{ policyIndex, contrasts: contrastsOf(reference, law), ...(drawn && { drawn }) }] : [];
  });
}
