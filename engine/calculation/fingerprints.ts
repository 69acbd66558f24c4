import { createHash } from 'node:crypto';
import type { Case, Model, Network } from '../../common/document/documentTypes';

const known = new WeakMap<Network, string>();

/**
 * Changes with the network, the links into it and what the case sets on it: results held for it are good as long as
 * the text is the same.
 */
export function networkFingerprint(model: Model, network: Network, data: Partial<Case>): string {
  let own = known.get(network);
  if (own === undefined) {
    const nodes = network.nodes.map(({ id, configuration }) => [id, configuration]);
    const links = network.links.map(({ parent, child, lag }) => [parent, child, lag]);
    const incoming = (model.links ?? []).filter(({ targetNetwork }) => targetNetwork === network.id);
    const text = JSON.stringify([nodes, links, network.settings, incoming]);
    own = createHash('sha256').update(text).digest('hex');
    known.set(network, own);
  }
  const ids = new Set(network.nodes.map(({ id }) => id));
  const here = (item: { network?: string; node: string }) =>
    item.network ? item.network === network.id : ids.has(item.node);
  const set = [(data.observations ?? []).filter(here), (data.interventions ?? []).filter(here)];
  return `${own} ${JSON.stringify(set)}`;
}
