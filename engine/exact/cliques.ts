import { eliminationOrder, type OrderOptions } from './order';

export interface Clique {
  members: number[];
  cells: number;
}

/** The cliques of the tree that a network would be calculated in, largest first. */
export function cliquesOf(
  sizes: ArrayLike<number>,
  domains: readonly (readonly number[])[],
  options: OrderOptions = {},
): Clique[] {
  const links = new Map<number, Set<number>>();
  for (const domain of domains) {
    for (const a of domain) {
      if (!links.has(a)) links.set(a, new Set());
      for (const b of domain) if (a !== b) links.get(a)!.add(b);
    }
  }
  const cliques: Clique[] = [];
  /** For each variable the size of the largest set that was left to it as the next to go. */
  const inherited = new Map<number, number>();
  const { order } = eliminationOrder(sizes, domains, options);
  const place = new Map(order.map((variable, i) => [variable, i]));
  for (const variable of order) {
    options.stop?.check();
    const others = [...links.get(variable)!];
    for (const a of others) {
      const linked = links.get(a)!;
      for (const b of others) if (a !== b) linked.add(b);
      linked.delete(variable);
    }
    const members = [variable, ...others];
    if ((inherited.get(variable) ?? 0) < members.length) {
      cliques.push({ members, cells: members.reduce((product, member) => product * sizes[member], 1) });
    }
    if (others.length === 0) continue;
    const next = others.reduce((first, other) => (place.get(other)! < place.get(first)! ? other : first));
    inherited.set(next, Math.max(inherited.get(next) ?? 0, others.length));
  }
  return cliques.sort((a, b) => b.cells - a.cells);
}
