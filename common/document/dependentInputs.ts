import { isStatisticLink, networksOnParticles, planCrossNetworkCalculation } from './crossNetworkPlan';
import type { Model } from './documentTypes';
import { networkOfKey } from './ids';

interface Place {
  network: string;
  node: string;
}

/** A network that takes as independent two of the nodes that it reads from others, though they have a cause in common. */
interface DependentInputs {
  network: string;
  sources: [Place, Place];
}

/**
 * Dynamic discretisation takes and passes each distribution between networks by itself, so whoever reads several takes
 * them as independent of each other.
 */
export function findDependentInputs(model: Model, particle: boolean): DependentInputs[] {
  const onParticles = networksOnParticles(model, particle);
  if (onParticles.size === model.networks.length) return [];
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

  const plan = planCrossNetworkCalculation(model, particle);
  const groupOf = new Map(plan.groups.flatMap(({ networkIds }, i) => networkIds.map((id) => [id, i])));
  /** Particles of one calculation, or of what it reads, keep what their values have to do with each other. */
  const isCarried = (reader: string, one: Place, other: Place, origin: string) =>
    [reader, one.network, other.network].every((id) => onParticles.has(id)) &&
    (onParticles.has(origin) || groupOf.get(one.network) === groupOf.get(other.network));

  return plan.groups.flatMap((_, group) => {
    const read = plan.passes.filter(({ targetGroup, oneWay }) => oneWay && targetGroup === group);
    if (read.length < 2) return [];
    const readFrom = new Map<string, Place>();
    for (const { link } of read) {
      const { targetNetwork: network } = link;
      const source = { network: link.sourceNetwork, node: link.sourceNode };
      for (const key of originsOf(source)) {
        const other = readFrom.get(key) ?? source;
        // Of one node there is one distribution, however many read it.
        if (keyOf(other) !== keyOf(source) && !isCarried(network, other, source, networkOfKey(key)))
          return [{ network, sources: [other, source] }];
        readFrom.set(key, source);
      }
    }
    return [];
  });
}

function keyOf({ network, node }: Place) {
  return `${network}\0${node}`;
}
