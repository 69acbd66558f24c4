import type { Model, Network, Position } from '../../../common/document/documentTypes';
import type { NetworkClipboard } from '../clipboard/clipboardTypes';
import { type MapPositions, networkClipboardPayload } from '../clipboard/networkCopies';
import { withPastedNetworks } from '../clipboard/pastedNetworks';
import { storeNetworkClipboard } from '../storage/keyValueStore';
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
  /** Answers the new networks' ids, as does the next; none when the text holds no copied networks. */
  pasteNetworkText(text: string, at?: Position): string[];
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
    const { model, opening } = get();
    const groups = (model.groups ?? []).filter(({ id }) => groupIds.includes(id));
    const members = [...networkIds, ...groups.flatMap((group) => group.members)];
    const payload = networkClipboardPayload(model, members, positions, cut);
    if (!payload) return null;
    const copied = new Set(payload.networks.map(({ id }) => id));
    const networkClipboard: NetworkClipboard = {
      at: Date.now(),
      opening: opening.id,
      ...payload,
      ...(groups.length && {
        groups: groups.map(({ label, color, collapsed, members }) => ({
          label,
          color,
          collapsed,
          members: members.filter((id) => copied.has(id)),
        })),
      }),
      ...(cut && { taken: placesOf(model, copied, groupIds) }),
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
    const { model, networkClipboard, activeNetworkId, opening } = get();
    if (!networkClipboard?.networks.length) return [];
    const { model: pasted, newIds } = withPastedNetworks(model, networkClipboard, {
      isHere: networkClipboard.opening === opening.id,
      dropPoint: at,
    });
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

  return {
    copyNetwork: (networkId) => take([networkId], [], undefined, false),
    copyNetworks: (networkIds, positions) => take(networkIds, [], positions, false),
    cutNetwork: (networkId) => cutGroups([], [networkId]),
    cutNetworks: (networkIds, positions) => cutGroups([], networkIds, positions),
    copyGroup: (groupId, positions) => copyGroups([groupId], [], positions),
    copyGroups,
    cutGroup: (groupId, positions) => cutGroups([groupId], [], positions),
    cutGroups,
    pasteNetworkText(text, at) {
      const networkClipboard = clipboardOfText(text);
      if (!networkClipboard) return [];
      guardedUpdate({ networkClipboard });
      return pasteNetwork(at);
    },
    pasteNetwork,
    moveNetwork(networkId, step) {
      const { model } = get();
      const networks = movedBy(model.networks, (each) => each.id === networkId, step);
      if (networks !== model.networks) guardedUpdate({ model: { ...model, networks } });
    },
  };
}

function placesOf(
  { networks, groups = [] }: Model,
  cut: ReadonlySet<string>,
  cutGroups: readonly string[],
): NetworkClipboard['taken'] {
  return {
    places: Object.fromEntries(networks.flatMap(({ id }, place) => (cut.has(id) ? [[id, place]] : []))),
    groups: groups.flatMap((group) => {
      const members = group.members.filter((id) => cut.has(id));
      return members.length && !cutGroups.includes(group.id) ? [{ ...group, members }] : [];
    }),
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
