import type { Network } from '../../common/document/documentTypes';
import type { Solved } from '../calculation/solveInStages';
import { record, records } from '../document/foreignRecords';
import type { ModelNetwork } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { type Contrast, contrastsOf } from './contrasts';
import type { OutcomeLaw } from './outcomeLaw';

/** What a generated network says of its worlds: the outcome's node in the reference, and under each other policy. */
export interface ContrastedWorlds {
  reference: string;
  policies: { policyIndex: number; node: string }[];
}

/** How the outcome differs between the worlds of a generated network; nothing for other networks. */
export function networkContrasts(
  { derivedFrom }: Pick<Network, 'derivedFrom'>,
  network: ModelNetwork,
  { task: { group }, answer }: Solved,
): { policyIndex: number; contrasts: Contrast[] }[] | undefined {
  const worlds = record((derivedFrom as { contrasts?: ContrastedWorlds } | undefined)?.contrasts);
  const lawOf = (id: string | undefined): OutcomeLaw | undefined => {
    const node = network.nodes[network.positions.get(String(id)) ?? -1];
    const variable = node && group.variables[group.positions.get(nodeKey(node)) ?? -1];
    return variable && { variable: { ...variable, node }, answer };
  };
  const reference = lawOf(worlds.reference);
  if (!reference || !answer.variables.length) return undefined;
  return records(worlds.policies).flatMap(({ policyIndex, node }) => {
    const law = lawOf(node);
    return law ? [{ policyIndex, contrasts: contrastsOf(reference, law) }] : [];
  });
}
