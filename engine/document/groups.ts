import { jointNetworks } from '../../common/document/crossNetworkPlan';
import type { Model } from '../../common/document/documentTypes';
import type { ModelGroup, ModelLink, ModelNetwork } from './networkModel';

/**
 * What is calculated together, in the order in which links pass values on; marks the links that lie inside a group.
 * Only networks on the particle engine are joined.
 */
export function groupsOf(model: Model, networks: ModelNetwork[], links: ModelLink[]): ModelGroup[] {
  const onParticles = new Set(networks.filter(({ engine }) => engine === 'particle').map(({ id }) => id));
  const positions = new Map(networks.map(({ id, index }) => [id, index]));
  const sets = jointNetworks(model, onParticles)
    .map((ids) => ids.map((id) => positions.get(id)!))
    .sort((a, b) => a[0] - b[0]);
  const setOf = new Map(sets.flatMap((set, i) => set.map((network) => [network, i])));

  const sources = sets.map(() => new Set<number>());
  for (const link of links) {
    const [from, to] = [setOf.get(link.sourceNetwork)!, setOf.get(link.targetNetwork)!];
    link.inside = from === to;
    if (from !== to) sources[to].add(from);
  }
  const order = sourcesFirst(sources);
  const placeOf = new Map(order.map((set, place) => [set, place]));
  return order.map((set) => ({
    networks: sets[set],
    engine: networks[sets[set][0]].engine,
    after: [...sources[set]].map((source) => placeOf.get(source)!).sort((a, b) => a - b),
  }));
}

/** Positions ordered so that each comes after its sources; those in a circle come last, in their own order. */
function sourcesFirst(sources: ReadonlyArray<ReadonlySet<number>>): number[] {
  const placed = new Set<number>();
  for (let before = -1; placed.size > before; ) {
    before = placed.size;
    sources.forEach((needed, i) => {
      if (!placed.has(i) && [...needed].every((source) => placed.has(source))) placed.add(i);
    });
  }
  return [...new Set([...placed, ...sources.keys()])];
}
