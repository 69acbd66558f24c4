import type { Observation } from '../../../common/document/documentTypes';

/** What an entry says of its place: older files leave the network out, and it then holds in any that has the node. */
interface Placed {
  network?: string;
  node: string;
}

interface Found<T> {
  entry: T;
  position: number;
}

/** The first entry of each node. */
interface EntryIndex<T> {
  /** Network id → node id → entry. */
  tagged: Map<string, Map<string, Found<T>>>;
  untagged: Map<string, Found<T>>;
}

type MaybeList<T> = readonly T[] | null | undefined;

/**
 * The observation (or result) of a node. An entry that names the network goes before one that names none;
 * with `earlier`, the one that comes first in the list.
 */
export function findObservationEntry<T extends Placed>(
  entries: MaybeList<T>,
  networkId: string | null | undefined,
  nodeId: string,
  earlier = false,
): T | undefined {
  return entries?.length ? lookUp(entryIndex(entries), networkId, nodeId, earlier) : undefined;
}

/** The node's finding, passing over values for its constants. */
export function findFindingEntry(
  observations: MaybeList<Observation>,
  networkId: string | null | undefined,
  nodeId: string,
): Observation | undefined {
  return observations?.length ? lookUp(findingIndex(observations), networkId, nodeId, false) : undefined;
}

const allEntries = new WeakMap<object, EntryIndex<unknown>>();
const findings = new WeakMap<object, EntryIndex<Observation>>();

/** Made once for each list. */
export function entryIndex<T extends Placed>(entries: readonly T[]): EntryIndex<T> {
  let index = allEntries.get(entries) as EntryIndex<T> | undefined;
  if (!index) allEntries.set(entries, (index = indexOf(entries, () => true)));
  return index;
}

function findingIndex(observations: readonly Observation[]) {
  let index = findings.get(observations);
  if (!index) findings.set(observations, (index = indexOf(observations, (each) => !each.constantName)));
  return index;
}

function indexOf<T extends Placed>(entries: readonly T[], counts: (entry: T) => boolean): EntryIndex<T> {
  const index: EntryIndex<T> = { tagged: new Map(), untagged: new Map() };
  entries.forEach((entry, position) => {
    if (!counts(entry)) return;
    let nodes = index.untagged;
    if (entry.network) {
      nodes = index.tagged.get(entry.network) ?? new Map();
      index.tagged.set(entry.network, nodes);
    }
    if (!nodes.has(entry.node)) nodes.set(entry.node, { entry, position });
  });
  return index;
}

function lookUp<T>(
  { tagged, untagged }: EntryIndex<T>,
  networkId: string | null | undefined,
  nodeId: string,
  earlier: boolean,
): T | undefined {
  const own = networkId ? tagged.get(networkId)?.get(nodeId) : undefined;
  const any = untagged.get(nodeId);
  const anyFirst = earlier && own && any && any.position < own.position;
  return (anyFirst ? any : (own ?? any))?.entry;
}
