/*
 * Repairs the ids of a model's networks, nodes and cases, and fills in missing names. Repeated ids
 * are separated first, then networks with invalid ids are renamed together with their references.
 * Node and constant names that expressions can't use are only reported. Where nothing needs a
 * change, the given model object itself comes back, so callers can test for a change by identity.
 */
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isReservedName, isValidIdentifier, uniqueIdentifier } from '../../../common/document/identifiers';
import { numberedUntilFree } from '../dataTables/dataTables';
import { renameNetworkId } from './idRenames';

export interface NetworkIdRepair {
  model: Model;
  renames: { scope: 'network'; from: string; to: string }[];
  /** Ids that stood twice: what came later has a new one, and what refers to the id means the first. */
  repeated: { scope: 'network' | 'node' | 'case'; from: string; to: string }[];
  /** Names that expressions read. They stay as they are, for the user to change. */
  unfixable: { scope: 'node' | 'constant'; network: string; id: string }[];
}

/** Gives every network a valid id of its own and moves all that refers to it. */
export function repairNetworkIds(given: Model): NetworkIdRepair {
  // This must come first: renaming goes by id, and could not tell apart two networks that share an
  // invalid one.
  const { model, repeated } = withDistinctIds(given);
  const unfixable = model.networks.flatMap(unusableNames);
  // Invalid ids are left out, since their networks give them up.
  const taken = new Set(model.networks.map(({ id }) => id).filter(isValidIdentifier));
  const ids = model.networks.map(({ id }) =>
    isValidIdentifier(id) ? id : uniqueIdentifier(id, taken, 'net_'),
  );
  const renames = model.networks.flatMap(({ id: from }, i) =>
    ids[i] === from ? [] : { scope: 'network' as const, from, to: ids[i] },
  );
  if (!renames.length) return { model, renames, repeated, unfixable };
  const networks = model.networks.map((network, i) => ({ ...network, id: ids[i] }));
  // Each pass works on the result of the last. A `from` is always an invalid id, so a pass can't
  // catch the valid id that an earlier one put in.
  const repaired = renames.reduce((changed, { from, to }) => renameNetworkId(changed, from, to), {
    ...model,
    networks,
  });
  return { model: repaired, renames, repeated, unfixable };
}

function withDistinctIds(model: Model): Pick<NetworkIdRepair, 'model' | 'repeated'> {
  const repeated: NetworkIdRepair['repeated'] = [];
  const distinct = <T extends { id: string }>(
    scope: NetworkIdRepair['repeated'][number]['scope'],
    items: T[],
    freeId: (id: string, taken: Set<string>) => string,
  ): T[] => {
    // Holds all ids from the start, so that a new id can't collide with one further down the list.
    const taken = new Set(items.map(({ id }) => id));
    // Handing back the same array tells the caller below that these nodes need no copy of their
    // network.
    if (taken.size === items.length) return items;
    const seen = new Set<string>();
    return items.map((item) => {
      if (!seen.has(item.id)) {
        seen.add(item.id);
        return item;
      }
      const to = freeId(item.id, taken);
      taken.add(to);
      repeated.push({ scope, from: item.id, to });
      return { ...item, id: to };
    });
  };
  const freeIdentifier = (id: string, taken: Set<string>) => uniqueIdentifier(id, taken, 'n_');
  const networks = distinct('network', model.networks, freeIdentifier).map((network) => {
    const nodes = distinct('node', network.nodes, freeIdentifier);
    return nodes === network.nodes ? network : { ...network, nodes };
  });
  const dataSets = distinct('case', model.dataSets, numberedUntilFree);
  // `networks` is a new array even when nothing changed, so the list of repeats decides whether
  // the model is copied.
  return { model: repeated.length ? { ...model, networks, dataSets } : model, repeated };
}

/** Networks and nodes without a name take their id; the same model when none lacks one. */
export function fillMissingNames(model: Model): Model {
  // The type check catches null, which loaded data can hold despite the declared type.
  const named = (item: Network | Node) => typeof item.name === 'string' && item.name !== '';
  if (model.networks.every((network) => named(network) && network.nodes.every(named))) return model;
  const withName = <T extends Network | Node>(item: T): T =>
    named(item) ? item : { ...item, name: item.id };
  return {
    ...model,
    networks: model.networks.map((network) => withName({ ...network, nodes: network.nodes.map(withName) })),
  };
}

function unusableNames({ id: network, nodes }: Network): NetworkIdRepair['unfixable'] {
  // A name can be well formed and still be reserved, so both are asked.
  const unusable = (name: string) => !isValidIdentifier(name) || isReservedName(name);
  return nodes.flatMap(({ id, configuration }) => [
    ...(unusable(id) ? [{ scope: 'node' as const, network, id }] : []),
    ...(configuration.variables ?? [])
      .filter(({ name }) => unusable(name))
      .map(({ name }) => ({ scope: 'constant' as const, network, id: name })),
  ]);
}
