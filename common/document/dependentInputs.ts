import { isStatisticLink } from './crossNetworkPlan';
import type { Model } from './documentTypes';
import { resolvedNetworkEngine } from './engineChoice';

interface Place {
  network: string;
  node: string;
}

/** A network on dynamic discretisation, with two of the nodes that it reads from others and that have a cause in common. */
export interface DependentInputs {
  network: string;
  sources: [Place, Place];
}

/**
 * Dynamic discretisation passes each distribution between networks by itself, so whoever reads several takes them as
 * independent of each other.
 */
export function findDependentInputs(model: Model, particle: boolean): DependentInputs[] {
  const passes = (model.links ?? []).filter((link) => !isStatisticLink(link));
  const above = new Map<string, Place[]>();
  const put = (child: Place, parent: Place) => {
    above.set(keyOf(child), [...(above.get(keyOf(child)) ?? []), parent]);
  };
  for (const { id: network, links } of model.networks)
    for (const { parent, child } of links) put({ network, node: child }, { network, node: parent });
  for (const { sourceNetwork, sourceNode, targetNetwork, targetNode } of passes)
    put({ network: targetNetwork, node: targetNode }, { network: sourceNetwork, node: sourceNode });

  const origins = new Map<string, ReadonlySet<string>>();
  /** The node itself and all that it depends on. */
  const originsOf = (place: Place) => {
    const known = origins.get(keyOf(place));
    if (known) return known;
    const found = new Map([[keyOf(place), place]]);
    // A map also goes through what is added to it on the way.
    for (const key of found.keys())
      for (const parent of above.get(key) ?? []) found.set(keyOf(parent), parent);
    const keys = new Set(found.keys());
    origins.set(keyOf(place), keys);
    return keys;
  };

  return model.networks.flatMap((network) => {
    const read = passes.filter(({ targetNetwork }) => targetNetwork === network.id);
    if (read.length < 2 || resolvedNetworkEngine(model, network, particle) !== 'dd') return [];
    const readFrom = new Map<string, Place>();
    for (const { sourceNetwork, sourceNode } of read) {
      const source = { network: sourceNetwork, node: sourceNode };
      for (const key of originsOf(source)) {
        const other = readFrom.get(key) ?? source;
        // Of one node there is one distribution, however many read it.
        if (keyOf(other) !== keyOf(source)) return [{ network: network.id, sources: [other, source] }];
        readFrom.set(key, source);
      }
    }
    return [];
  });
}

function keyOf({ network, node }: Place) {
  return `${network}\0${node}`;
}
