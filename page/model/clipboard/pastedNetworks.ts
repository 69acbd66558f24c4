import type {
  Model,
  Network,
  NetworkGroup,
  NetworkLink,
  Position,
} from '../../../common/document/documentTypes';
import { changePlaces } from '../document/changePlaces';
import { ensureNodePositions } from '../layout/nodePositions';
import { validateNetworkLink } from '../links/networkLinkRules';
import { releaseOrphanGeneratedNetworks } from '../networks/generatedMigrations';
import { nextNetworkGroupId } from '../networks/groups';
import type { NetworkClipboard } from './clipboardTypes';
import { withNeededPictures } from './copiedPictures';
import { withNeededTables } from './copiedTables';
import { addNetworkExtras, placeNetworkCopies } from './networkCopies';

interface PasteOptions {
  /** The copies come from the open model, where ids say the same. */
  isHere: boolean;
  /** Where their top left corner goes on the model map. */
  dropPoint?: Position;
  /** Networks whose names are taken are numbered, in place of being called copies. */
  numbered?: boolean;
}

/** The way in for networks: with their links, groups, data, pictures and all that the cases of the same names hold. */
export function withPastedNetworks(
  model: Model,
  copied: NetworkClipboard,
  { isHere, ...placing }: PasteOptions,
): { model: Model; newIds: string[] } {
  const own = isHere ? copied : withoutStrangers(copied);
  const { copies, dataTables } = withNeededTables(model, own, isHere);
  const { items, images } = withNeededPictures(model, copies.networks, copies.images);
  const { networks, links, newIds, idMap } = placeNetworkCopies(model, items, copies.links, placing);
  const placed: Model = {
    ...model,
    networks: withCopiesInPlace(
      model.networks,
      networks.map((network) => withNewSources(network, idMap)),
      isHere ? copied.taken?.places : undefined,
    ),
    ...(dataTables && { dataTables }),
    ...(images && { images }),
  };
  const linked = withFittingLinks(placed, links, new Set(newIds));
  const extended = addNetworkExtras(linked, copies, idMap);
  const complete = releaseOrphanGeneratedNetworks(extended).model;
  const returning = isHere ? groupsWithReturned(complete, copied, newIds) : complete.groups;
  const groups = withCopiedGroups(returning, copies, idMap);
  const settled = newIds.reduce(ensureNodePositions, groups.length ? { ...complete, groups } : complete);
  return { model: settled, newIds };
}

/** Where a network says which one it was made of. */
const SOURCES = ['fittedFrom.network', 'fromSeries.network'];

/** What has the id of a network or an analysis outside the copies is another one in another model. */
function withoutStrangers({ networks, links, ...copied }: NetworkClipboard): NetworkClipboard {
  const ids = new Set(networks.map(({ id }) => id));
  return {
    ...copied,
    networks: networks.map(({ derivedFrom, ...network }) =>
      changePlaces(network, SOURCES, (id) => (ids.has(id as string) ? id : undefined)),
    ),
    links: links.filter(
      ({ sourceNetwork, targetNetwork }) => ids.has(sourceNetwork) && ids.has(targetNetwork),
    ),
  };
}

function withNewSources(network: Network, idMap: ReadonlyMap<string, string>): Network {
  return changePlaces(network, SOURCES, (id) => idMap.get(id as string) ?? id);
}

/** Adds the links. The ends that are not copies may have changed since, or have got another link. */
function withFittingLinks(model: Model, links: NetworkLink[], copies: ReadonlySet<string>): Model {
  const isInner = ({ sourceNetwork, targetNetwork }: NetworkLink) =>
    copies.has(sourceNetwork) && copies.has(targetNetwork);
  let linked: Model = { ...model, links: [...(model.links ?? []), ...links.filter(isInner)] };
  for (const link of links.filter((each) => !isInner(each))) {
    const { sourceNetwork, sourceNode, targetNetwork, targetNode, step } = link;
    if (validateNetworkLink(linked, sourceNetwork, sourceNode, targetNetwork, targetNode, step).ok)
      linked = { ...linked, links: [...linked.links!, link] };
  }
  return linked;
}

/** What was cut comes back to where it stood; copies come last. */
function withCopiesInPlace(
  networks: Network[],
  copies: Network[],
  places: Record<string, number> = {},
): Network[] {
  const all = [...networks];
  for (const copy of copies) all.splice(places[copy.id] ?? all.length, 0, copy);
  return all;
}

/** What was cut out of a group comes back into it. */
function groupsWithReturned({ groups = [] }: Model, { taken }: NetworkClipboard, newIds: string[]) {
  const known = [...groups];
  for (const { members, ...group } of taken?.groups ?? []) {
    const returned = members.filter((id) => newIds.includes(id));
    if (!returned.length) continue;
    // The id may be that of a newer group.
    const place = known.findIndex(({ id, label }) => id === group.id && label === group.label);
    if (place < 0) known.push({ ...group, id: nextNetworkGroupId(known), members: returned });
    else known[place] = { ...known[place], members: [...known[place].members, ...returned] };
  }
  return known;
}

function withCopiedGroups(
  groups: NetworkGroup[] = [],
  { groups: copied, group: ofAll, networks }: NetworkClipboard,
  idMap: ReadonlyMap<string, string>,
): NetworkGroup[] {
  const known = [...groups];
  const older = ofAll ? [{ ...ofAll, members: networks.map(({ id }) => id) }] : [];
  for (const { label, color, collapsed, members } of copied ?? older) {
    const newMembers = members.flatMap((id) => idMap.get(id) ?? []);
    if (!newMembers.length) continue;
    known.push({
      id: nextNetworkGroupId(known),
      label: label || 'Group',
      ...(color && { color }),
      ...(collapsed !== undefined && { collapsed }),
      members: newMembers,
    });
  }
  return known;
}
