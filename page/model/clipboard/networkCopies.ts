/*
 * Gathers networks of a model into a clipboard payload, and puts copies of networks into a model.
 * Putting them in takes two steps: placeNetworkCopies picks ids, names and places and returns a
 * map from copied to new ids, then addNetworkExtras follows that map to bring node groups,
 * constructs and the cases' entries along. duplicateNetworks runs both steps within one model,
 * while networkClipboardPayload collects the same extras to be kept apart from it. The models
 * passed in stay unchanged; results are new objects that may share parts with them.
 */
import type {
  Case,
  Intervention,
  Model,
  Network,
  NetworkLink,
  NodeGroup,
  Observation,
  Position,
} from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { changePlaces } from '../document/changePlaces';
import { nextNodeGroupId } from '../networks/groups';
import type { NetworkClipboard } from './clipboardTypes';
import { picturesShownBy } from './copiedPictures';
import { tablesReadBy } from './copiedTables';
import { besideOthers, COPY_OFFSET } from './copyOffset';

export type MapPositions = Readonly<Record<string, Position | undefined>>;
type IdMap = ReadonlyMap<string, string>;

interface PlacedCopies {
  networks: Network[];
  links: NetworkLink[];
  newIds: string[];
  /** Copied id → new id. */
  idMap: Map<string, string>;
}

/**
 * Copies of the networks with the links into them and all that belongs to them; when they are cut, also the
 * links that lead out of them. `positions` are those that the model map shows now.
 */
export function networkClipboardPayload(
  model: Model,
  networkIds: string[],
  positions: MapPositions = {},
  cut = false,
): NetworkClipboard | null {
  const copied = new Set(networkIds);
  const networks = model.networks
    .filter(({ id }) => copied.has(id))
    .map((network) => {
      // The place on the map now goes before the stored one and travels inside the network, so the
      // payload needs no positions beside it.
      const mapPosition = entryOf(positions, network.id) ?? network.mapPosition;
      return mapPosition ? { ...network, mapPosition } : network;
    });
  if (!networks.length) return null;
  // With links A → B → C, copying B takes A → B; cutting B takes B → C too, as that link would
  // otherwise be lost with it.
  const links = (model.links ?? []).filter(
    ({ sourceNetwork, targetNetwork }) => copied.has(targetNetwork) || (cut && copied.has(sourceNetwork)),
  );
  // Tagging has to come first: extrasOf leaves out findings that name no network.
  const extras = extrasOf(withTaggedFindings(model, networks), networks);
  const dataTables = tablesReadBy(model, networks, extras.constructs);
  const images = picturesShownBy(networks, model.images);
  // The deep clone keeps later edits of the model out of the payload.
  return structuredClone({
    networks,
    links,
    ...extras,
    ...(dataTables.length && { dataTables }),
    ...(Object.keys(images).length && { images }),
  });
}

/**
 * Copies networks of the model, with what feeds them and what the cases hold on them. Who has copied the
 * content of a large network already gives it as `prepared`.
 */
export function duplicateNetworks(
  model: Model,
  networkIds: string[],
  positions: MapPositions = {},
  prepared: Network[] = [],
): { model: Model; newIds: string[] } {
  // These follow the model's order, not that of the ids given; unknown ids drop out.
  const originals = model.networks.filter(({ id }) => networkIds.includes(id));
  if (!originals.length) return { model, newIds: [] };
  const feeding = (model.links ?? []).filter(({ targetNetwork }) => networkIds.includes(targetNetwork));
  // Prepared content is matched by id, so it must keep the id of its original.
  const contents = originals.map((network) => prepared.find(({ id }) => id === network.id) ?? network);
  const { networks, links, newIds, idMap } = placeNetworkCopies(model, contents, feeding, { positions });
  // The copies go in after the last original: duplicating A and B in A, B, C gives A, B, their two
  // copies, then C.
  const placed: Model = {
    ...model,
    networks: model.networks.toSpliced(model.networks.indexOf(originals.at(-1)!) + 1, 0, ...networks),
    ...(links.length && { links: [...(model.links ?? []), ...links] }),
  };
  // The extras are read from the originals, whose ids are the keys of the id map.
  return { model: addNetworkExtras(placed, extrasOf(model, originals), idMap), newIds };
}

interface Placing {
  dropPoint?: Position;
  positions?: MapPositions;
  /** Networks whose names are taken are numbered, in place of being called copies. */
  numbered?: boolean;
}

/**
 * Gives copied networks ids and names that are free, and a place on the model map. A copy of a view stands for
 * itself: a view is made again from its network, and would be left out of the model file.
 */
export function placeNetworkCopies(
  model: Model,
  networks: Network[],
  links: NetworkLink[],
  { dropPoint, positions = {}, numbered = false }: Placing = {},
): PlacedCopies {
  // The network's own place goes first here; the map's positions only fill in for a network
  // without one.
  const positionOf = ({ id, mapPosition }: Network) => mapPosition ?? entryOf(positions, id);
  // One offset serves all copies, so they keep their arrangement. Without a drop point the first
  // known place decides: from (100, 100), with another network at (140, 140), the offset grows
  // from 40 to 80 both ways.
  const offset = dropPoint
    ? offsetTo(
        dropPoint,
        networks.flatMap((each) => positionOf(each) ?? []),
      )
    : besideOthers(COPY_OFFSET, networks.map(positionOf).find(Boolean), model.networks.map(positionOf));
  // Ids and names are compared in lower case, so "Rain" and "rain" count as the same. Each copy
  // adds its own to these sets, which keeps copies made together from clashing.
  const ids = new Set(model.networks.map(({ id }) => id.toLowerCase()));
  const names = new Set(model.networks.map(({ name }) => name.toLowerCase()));
  const copies = networks.map((network): Network => {
    // These three fields are taken out so that a copied view loses its tie to its source; ownedBy
    // is put back only for a network that isn't a series view.
    const { seriesViewOf, unrolledFrom, ownedBy, ...content } = network;
    const position = positionOf(network);
    // A network without a known place lands on the drop point itself, or gets no place when there
    // is none.
    const mapPosition = position ? { x: position.x + offset.x, y: position.y + offset.y } : dropPoint;
    return {
      ...content,
      ...(ownedBy && !seriesViewOf && { ownedBy }),
      id: freeCopyText(network.id, numbered ? '' : '_copy', (n) => `_${n}`, ids),
      name: freeCopyText(network.name, numbered ? '' : ' (copy)', (n) => ` (${n})`, names),
      ...(mapPosition && { mapPosition }),
    };
  });
  const idMap = new Map(networks.map(({ id }, i) => [id, copies[i].id]));
  // Unlike the set above, this one keeps the case of the ids, because links name networks exactly.
  const present = new Set(model.networks.map(({ id }) => id));
  return {
    networks: copies,
    idMap,
    newIds: copies.map(({ id }) => id),
    links: links.flatMap((link): NetworkLink[] => {
      const { sourceNetwork, targetNetwork } = link;
      // Both ends must exist after the paste, either as a copy or as a network of this model; a
      // link to anything else is dropped.
      const joins = [sourceNetwork, targetNetwork].every((id) => idMap.has(id) || present.has(id));
      // A link between two networks that were not copied is left out too, since nothing about it
      // is new. Where an end was copied, the link goes to the copy, even if the original is also
      // present.
      if (!joins || (!idMap.has(sourceNetwork) && !idMap.has(targetNetwork))) return [];
      return [
        {
          ...link,
          sourceNetwork: idMap.get(sourceNetwork) ?? sourceNetwork,
          targetNetwork: idMap.get(targetNetwork) ?? targetNetwork,
        },
      ];
    }),
  };
}

/** The text when it is free, else as a copy, else with a number; it joins the taken ones. */
function freeCopyText(text: string, copy: string, numbered: (n: number) => string, taken: Set<string>) {
  // With "rain" taken, copies try "rain_copy", then "rain_copy_2". When numbered, the first round
  // tries "rain" once more, as the suffix is empty, and the next gives "rain_2".
  let candidate = text;
  for (let n = 1; taken.has(candidate.toLowerCase()); n++)
    candidate = text + copy + (n > 1 ? numbered(n) : '');
  taken.add(candidate.toLowerCase());
  return candidate;
}

/**
 * Moves the top left corner of all places to the point. For (100, 50) and (60, 90) that corner is
 * (60, 50), so the point (200, 200) gives the offset (140, 150). Without places the least is 0, as
 * Math.min of nothing would be Infinity.
 */
function offsetTo(point: Position, positions: Position[]): Position {
  const least = (values: number[]) => (values.length ? Math.min(...values) : 0);
  return { x: point.x - least(positions.map(({ x }) => x)), y: point.y - least(positions.map(({ y }) => y)) };
}

type Extras = Pick<
  NetworkClipboard,
  'data' | 'interventions' | 'results' | 'bases' | 'diagnostics' | 'nodeGroups' | 'constructs'
>;

/** Adds what belongs to copied networks that are in the model: groups, constructs, and what the cases hold. */
export function addNetworkExtras(model: Model, extras: Extras, idMap: IdMap): Model {
  // Groups come before constructs, which need the new group ids.
  const { nodeGroups, groupIds } = copiedGroups(model, extras, idMap);
  const constructs = copiedConstructs(model, extras, idMap, groupIds);
  // Cases are matched by id with those of this model; entries for a case it doesn't have are not
  // added.
  return {
    ...model,
    ...(nodeGroups.length && { nodeGroups: [...(model.nodeGroups ?? []), ...nodeGroups] }),
    ...(constructs.length && { constructs: [...(model.constructs ?? []), ...constructs] }),
    dataSets: model.dataSets.map((each) => withCopiedData(each, extras, idMap)),
  };
}

function copiedGroups(model: Model, { nodeGroups = [] }: Extras, idMap: IdMap) {
  const groupIds = new Map<string, string>();
  const copies: NodeGroup[] = [];
  for (const group of nodeGroups) {
    const network = idMap.get(group.network);
    if (!network) continue;
    // Groups made in this run are counted as well, else two of them could get the same id.
    const id = nextNodeGroupId([...(model.nodeGroups ?? []), ...copies]);
    groupIds.set(group.id, id);
    copies.push({ ...group, id, network });
  }
  return { nodeGroups: copies, groupIds };
}

/** Where a construct names networks beside its own. */
const NETWORKS_NAMED = ['data.*.network', 'spec.elicitedFrom.network', 'next.elicitedFrom.network'];

function copiedConstructs(model: Model, { constructs = [] }: Extras, idMap: IdMap, groupIds: IdMap) {
  const taken = new Set(model.constructs?.map(({ id }) => id));
  return constructs.flatMap((construct): LearningConstruct[] => {
    // A construct that names a network is copied only with that network; one that names none
    // passes and is placed by its group.
    const network = idMap.get(construct.network ?? '');
    if (construct.network && !network) return [];
    // Takes the first free number: with construct1 and construct3 taken, two copies become
    // construct2 and construct4.
    let n = 1;
    while (taken.has(`construct${n}`)) n++;
    taken.add(`construct${n}`);
    const copy: LearningConstruct = {
      ...construct,
      id: `construct${n}`,
      group: groupIds.get(construct.group) ?? construct.group,
      ...(network && { network }),
    };
    // Networks named inside the construct are changed to their copies; those not copied keep their
    // ids.
    return [changePlaces(copy, NETWORKS_NAMED, (id) => idMap.get(id as string) ?? id)];
  });
}

function withCopiedData(each: Case, extras: Extras, idMap: IdMap): Case {
  // Entries without a network are dropped here, as the empty id stands for them in the lookup.
  const copied = <T extends { network?: string }>(entries: T[] = []) =>
    entries.filter(({ network }) => idMap.has(network ?? '')).map((entry) => withNewNetwork(entry, idMap));
  const observations = copied<Observation>(entryOf(extras.data, each.id));
  const interventions = copied<Intervention>(entryOf(extras.interventions, each.id));
  // A result is taken over only if its network has a basis in the same case, and bases are added
  // only along with results.
  const given = entryOf(extras.bases, each.id) ?? {};
  const results = copied(
    entryOf(extras.results, each.id)?.filter(({ network }) => entryOf(given, network ?? '')),
  );
  const renamed = <T>(byNetwork: Record<string, T> = {}) =>
    Object.entries(byNetwork).flatMap(([id, value]) =>
      idMap.has(id) ? [[idMap.get(id)!, value] as const] : [],
    );
  const diagnosed = renamed(entryOf(extras.diagnostics, each.id));
  // A case that gains nothing is returned as the same object.
  if (![observations, interventions, results, diagnosed].some(({ length }) => length)) return each;
  return {
    ...each,
    observations: [...each.observations, ...observations],
    ...(interventions.length && { interventions: [...(each.interventions ?? []), ...interventions] }),
    results: [...(each.results ?? []), ...results],
    ...(results.length && { bases: { ...each.bases, ...Object.fromEntries(renamed(given)) } }),
    ...(diagnosed.length && { diagnostics: { ...each.diagnostics, ...Object.fromEntries(diagnosed) } }),
  };
}

function withNewNetwork<T extends { network?: string }>(entry: T, idMap: IdMap): T {
  return { ...entry, network: idMap.get(entry.network ?? '') ?? entry.network };
}

/** What belongs to networks of the open model. Findings without a network hold in the copies as they are. */
function extrasOf(model: Model, networks: Network[]): Extras {
  const ids = new Set(networks.map(({ id }) => id));
  const nodeGroups = model.nodeGroups?.filter(({ network }) => ids.has(network)) ?? [];
  const groupIds = new Set(nodeGroups.map(({ id }) => id));
  // A construct without a network belongs to the copied ones through its group, which is why the
  // groups are collected first.
  const constructs = model.constructs?.filter(({ network, group }) =>
    network ? ids.has(network) : groupIds.has(group),
  );
  const own = <T extends { network?: string }>(entries: T[] = []) =>
    entries.filter(({ network }) => ids.has(network ?? ''));
  const ofNetworks = <T>(byNetwork: Record<string, T> = {}) =>
    Object.fromEntries(Object.entries(byNetwork).filter(([id]) => ids.has(id)));
  // Every case gets an entry under its id, even when its list is empty.
  const byCase = <T>(read: (each: Case) => T) =>
    Object.fromEntries(model.dataSets.map((each) => [each.id, read(each)]));
  return {
    ...(nodeGroups.length && { nodeGroups }),
    ...(constructs?.length && { constructs }),
    data: byCase(({ observations }) => own(observations)),
    interventions: byCase(({ interventions }) => own(interventions)),
    results: byCase(({ results }) => own(results)),
    bases: byCase(({ bases }) => ofNetworks(bases)),
    diagnostics: byCase(({ diagnostics }) => ofNetworks(diagnostics)),
  };
}

/** In another model, findings of older files would land on whatever has a node of that id. */
function withTaggedFindings(model: Model, networks: Network[]): Model {
  // A finding on "wet" without a network gets the id of the first copied network that has a node
  // "wet". With no such network it stays untagged, and extrasOf then passes over it.
  const tagged = (observation: Observation): Observation => {
    if (observation.network) return observation;
    const network = networks.find(({ nodes }) => nodes.some(({ id }) => id === observation.node));
    return network ? { ...observation, network: network.id } : observation;
  };
  return {
    ...model,
    dataSets: model.dataSets.map((each) => ({ ...each, observations: each.observations.map(tagged) })),
  };
}
