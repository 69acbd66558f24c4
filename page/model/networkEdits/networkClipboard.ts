import type {
  Model,
  Network,
  NetworkGroup,
  NetworkLink,
  Position,
} from '../../../common/document/documentTypes';
import type { NetworkClipboard } from '../clipboard/clipboardTypes';
import { withNeededPictures } from '../clipboard/copiedPictures';
import { withNeededTables } from '../clipboard/copiedTables';
import {
  addNetworkExtras,
  type MapPositions,
  networkClipboardPayload,
  placeNetworkCopies,
} from '../clipboard/networkCopies';
import { ensureNodePositions } from '../layout/nodePositions';
import { validateNetworkLink } from '../links/networkLinkRules';
import { releaseOrphanGeneratedNetworks } from '../networks/generatedMigrations';
import { nextNetworkGroupId } from '../networks/groups';
import { readStoredNetworkClipboard, storeNetworkClipboard } from '../storage/keyValueStore';
import type { StoreTools } from '../store/storeActions';
import { movedBy } from './movedItems';

/** What the text of copied networks on the system's clipboard begins with. */
const NETWORKS_TEXT_PREFIX = 'zorvik-modeller:networks:';

/** `positions` are those that the model map shows now, by network id. */
export interface NetworkClipboardActions {
  /** Answers the text for the system's clipboard, null when no id names a network. */
  copyNetwork(networkId: string): string | null;
  copyNetworks(networkIds: string[], positions?: MapPositions): string | null;
  cutNetwork(networkId: string): void;
  cutNetworks(networkIds: string[], positions?: MapPositions): void;
  /** Copies the groups with their networks, and further networks. */
  copyGroup(groupId: string, positions?: MapPositions): string | null;
  copyGroups(groupIds: string[], networkIds?: string[], positions?: MapPositions): string | null;
  cutGroup(groupId: string, positions?: MapPositions): void;
  cutGroups(groupIds: string[], networkIds?: string[], positions?: MapPositions): void;
  /** Answers the new networks' ids, as do the next two; none when the text holds no copied networks. */
  pasteNetworkText(text: string, at?: Position): string[];
  /** Pastes what was copied last, also in another model or before a restart. */
  pasteNetworkStored(at?: Position): Promise<string[]>;
  /** `at` is where the top left corner goes on the model map. */
  pasteNetwork(at?: Position): string[];
  /** Moves the network in the model's order. */
  moveNetwork(networkId: string, step: number): void;
}

export function networkClipboardActions({ get, guardedUpdate }: StoreTools): NetworkClipboardActions {
  /** Copies the networks, and keeps the copy for a paste here or in another model. */
  function take(
    networkIds: string[],
    groupIds: string[],
    positions: MapPositions | undefined,
    cut: boolean,
  ): string | null {
    const { model } = get();
    const groups = (model.groups ?? []).filter(({ id }) => groupIds.includes(id));
    const members = [...networkIds, ...groups.flatMap((group) => group.members)];
    const payload = networkClipboardPayload(model, members, positions, cut);
    if (!payload) return null;
    const copied = new Set(payload.networks.map(({ id }) => id));
    const networkClipboard: NetworkClipboard = {
      at: Date.now(),
      ...payload,
      ...(groups.length && {
        groups: groups.map(({ label, color, collapsed, members }) => ({
          label,
          color,
          collapsed,
          members: members.filter((id) => copied.has(id)),
        })),
      }),
    };
    guardedUpdate({ networkClipboard });
    const text = NETWORKS_TEXT_PREFIX + JSON.stringify(networkClipboard);
    void storeNetworkClipboard(text);
    // The store's own clipboard serves where the system's is closed to the page.
    if (cut) globalThis.navigator?.clipboard?.writeText(text).catch(() => {});
    return text;
  }
  const copyGroups: NetworkClipboardActions['copyGroups'] = (groupIds, networkIds = [], positions) =>
    take(networkIds, groupIds, positions, false);
  const cutGroups: NetworkClipboardActions['cutGroups'] = (groupIds, networkIds = [], positions) => {
    if (take(networkIds, groupIds, positions, true) === null) return;
    const members = (get().model.groups ?? []).flatMap((group) =>
      groupIds.includes(group.id) ? group.members : [],
    );
    get().deleteNetworks([...networkIds, ...members]);
    for (const id of groupIds) get().deleteGroup(id);
  };
  const pasteNetwork: NetworkClipboardActions['pasteNetwork'] = (at) => {
    const { model, networkClipboard, activeNetworkId } = get();
    if (!networkClipboard?.networks.length) return [];
    const { model: pasted, newIds } = withPastedNetworks(model, networkClipboard, at);
    const added = guardedUpdate({
      model: pasted,
      activeNetworkId: newIds.at(-1) ?? activeNetworkId,
      selectedNodeId: null,
      selectedNodeIds: [],
      selectedGroupId: null,
      selectedCards: newIds,
      modelSelected: false,
    });
    return added ? newIds : [];
  };
  const pasteNetworkText: NetworkClipboardActions['pasteNetworkText'] = (text, at) => {
    const networkClipboard = clipboardOfText(text);
    if (!networkClipboard) return [];
    guardedUpdate({ networkClipboard });
    return pasteNetwork(at);
  };

  return {
    copyNetwork: (networkId) => take([networkId], [], undefined, false),
    copyNetworks: (networkIds, positions) => take(networkIds, [], positions, false),
    cutNetwork: (networkId) => cutGroups([], [networkId]),
    cutNetworks: (networkIds, positions) => cutGroups([], networkIds, positions),
    copyGroup: (groupId, positions) => copyGroups([groupId], [], positions),
    copyGroups,
    cutGroup: (groupId, positions) => cutGroups([groupId], [], positions),
    cutGroups,
    pasteNetworkText,
    async pasteNetworkStored(at) {
      const text = await readStoredNetworkClipboard();
      return text ? pasteNetworkText(text, at) : [];
    },
    pasteNetwork,
    moveNetwork(networkId, step) {
      const { model } = get();
      const networks = movedBy(model.networks, (each) => each.id === networkId, step);
      if (networks !== model.networks) guardedUpdate({ model: { ...model, networks } });
    },
  };
}

/** The text may come from anywhere: only what is built as copied networks counts. */
function clipboardOfText(text: string): NetworkClipboard | null {
  if (!text.startsWith(NETWORKS_TEXT_PREFIX)) return null;
  try {
    const { networks, links, ...clipboard } = JSON.parse(
      text.slice(NETWORKS_TEXT_PREFIX.length),
    ) as NetworkClipboard;
    const isNetwork = ({ id, nodes, links: inside }: Network) =>
      typeof id === 'string' && Array.isArray(nodes) && Array.isArray(inside);
    if (!Array.isArray(networks) || !networks.length || !networks.every(isNetwork)) return null;
    return { ...clipboard, networks, links: Array.isArray(links) ? links : [] };
  } catch {
    return null;
  }
}

function withPastedNetworks(
  model: Model,
  copied: NetworkClipboard,
  dropPoint: Position | undefined,
): { model: Model; newIds: string[] } {
  const { clipboard, dataTables } = withNeededTables(model, copied);
  const { items, images } = withNeededPictures(model, clipboard.networks, clipboard.images);
  const { networks, links, newIds, idMap } = placeNetworkCopies(
    model,
    items,
    linksForModel(model, clipboard),
    { dropPoint },
  );
  const placed: Model = {
    ...model,
    networks: [...model.networks, ...networks],
    ...(dataTables.length && { dataTables: [...(model.dataTables ?? []), ...dataTables] }),
    ...(images && { images }),
  };
  const linked = withFittingLinks(placed, links, new Set(newIds));
  const extended = addNetworkExtras(linked, clipboard, idMap);
  const complete = releaseOrphanGeneratedNetworks(extended).model;
  const groups = withCopiedGroups(complete, clipboard, idMap);
  const settled = newIds.reduce(ensureNodePositions, groups.length ? { ...complete, groups } : complete);
  return { model: settled, newIds };
}

/** In another model, what has the id of an outer network is another network. */
function linksForModel(model: Model, { model: from, networks, links }: NetworkClipboard): NetworkLink[] {
  if (!from || from === model.id) return links;
  const copied = new Set(networks.map(({ id }) => id));
  return links.filter(
    ({ sourceNetwork, targetNetwork }) => copied.has(sourceNetwork) && copied.has(targetNetwork),
  );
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

function withCopiedGroups(
  { groups = [] }: Model,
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
