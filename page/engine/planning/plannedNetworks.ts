import type { Case, Model, Network } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';

/** The networks that a plan covers, each after those it reads. */
export interface PlannedNetworks {
  order: readonly string[];
  /** The networks that this one reads directly. */
  parents(networkId: string): readonly string[];
  isDynamic(networkId: string): boolean;
  networkById: ReadonlyMap<string, Network>;
  ordinaryCases: readonly Case[];
  /** The cases that belong to one generated network, by its id. */
  derivedCases: ReadonlyMap<string, readonly Case[]>;
}

/** With `targets` only those and what they read, else every network that has nodes. */
export function plannedNetworks(model: Model, targets: readonly string[] = []): PlannedNetworks {
  const networkById = new Map(
    model.networks.filter(({ nodes }) => nodes.length).map((network) => [network.id, network]),
  );
  const parentsOf = new Map([...networkById.keys()].map((id) => [id, new Set<string>()]));
  for (const { sourceNetwork, targetNetwork } of model.links ?? [])
    if (sourceNetwork !== targetNetwork && networkById.has(sourceNetwork))
      parentsOf.get(targetNetwork)?.add(sourceNetwork);
  const parents = (id: string) => [...(parentsOf.get(id) ?? [])];

  // A set also goes through what is added to it on the way.
  const scope = new Set(targets.length ? targets : networkById.keys());
  for (const id of scope) for (const parent of parents(id)) scope.add(parent);

  return {
    order: inLayers(
      [...networkById.keys()].filter((id) => scope.has(id)),
      parents,
    ),
    parents,
    isDynamic: (id) => isSteppedNetwork(networkById.get(id)),
    networkById,
    ordinaryCases: model.dataSets.filter(({ derivedFor }) => !derivedFor),
    derivedCases: derivedCasesOf(model),
  };
}

function derivedCasesOf({ dataSets }: Model) {
  const derived = new Map<string, Case[]>();
  for (const each of dataSets) {
    if (!each.derivedFor) continue;
    const { network } = each.derivedFor;
    derived.set(network, [...(derived.get(network) ?? []), each]);
  }
  return derived;
}

/** A dynamic network that is calculated as such, not one that was written out step by step. */
export function isSteppedNetwork(network: Network | undefined): boolean {
  return isDynamicNetwork(network) && !network!.unrolledFrom;
}

function inLayers(ids: string[], parents: PlannedNetworks['parents']): string[] {
  const placed = new Set<string>();
  for (let open = ids; open.length; open = open.filter((id) => !placed.has(id))) {
    const ready = open.filter((id) => parents(id).every((parent) => placed.has(parent)));
    // Networks that read each other in a circle have no first one.
    for (const id of ready.length ? ready : open.slice(0, 1)) placed.add(id);
  }
  return [...placed];
}
