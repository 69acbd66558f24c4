import type { Model, Network } from '../../../common/document/documentTypes';

/** The networks (those listed, when a list is given) with sources before the networks they feed. */
export function networksInLinkOrder(model: Model, networkIds?: Iterable<string>): Network[] {
  const listed = networkIds && new Set(networkIds);
  const networks = model.networks.filter(({ id }) => !listed || listed.has(id));
  const sources = neighbours(model, 'upstream');
  const open = new Set(networks.map(({ id }) => id));
  const ordered: Network[] = [];
  for (let before = -1; open.size && before !== ordered.length; ) {
    before = ordered.length;
    for (const network of networks) {
      if (!open.has(network.id) || sources.get(network.id)?.some((id) => open.has(id))) continue;
      open.delete(network.id);
      ordered.push(network);
    }
  }
  // What is left feeds itself.
  return [...ordered, ...networks.filter(({ id }) => open.has(id))];
}

/** The networks from which links lead to this one, directly or through others. */
export function upstreamNetworks(model: Model, networkId: string): string[] {
  return reached(neighbours(model, 'upstream'), networkId);
}

export function downstreamNetworks(model: Model, networkId: string): string[] {
  return reached(neighbours(model, 'downstream'), networkId);
}

type Neighbours = Map<string, string[]>;

/** The links of a model seldom change, and every edit asks for its downstream networks. */
const known = { upstream: new WeakMap<object, Neighbours>(), downstream: new WeakMap<object, Neighbours>() };

function neighbours({ links = [] }: Model, direction: keyof typeof known): Neighbours {
  let found = known[direction].get(links);
  if (found) return found;
  known[direction].set(links, (found = new Map()));
  for (const { sourceNetwork, targetNetwork } of links) {
    if (sourceNetwork === targetNetwork) continue;
    const [from, to] =
      direction === 'upstream' ? [targetNetwork, sourceNetwork] : [sourceNetwork, targetNetwork];
    const next = found.get(from) ?? [];
    if (!next.includes(to)) found.set(from, [...next, to]);
  }
  return found;
}

function reached(next: Neighbours, networkId: string): string[] {
  const found = new Set<string>();
  const open = [...(next.get(networkId) ?? [])];
  while (open.length) {
    const id = open.pop()!;
    if (found.has(id)) continue;
    found.add(id);
    open.push(...(next.get(id) ?? []));
  }
  return [...found];
}
