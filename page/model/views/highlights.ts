/*
 * Works out what to light on the canvas and the model map, and leaves it in the store as
 * `highlight`. Links of nodes and links of networks are both turned into arrows, so that
 * `relatives` can walk either. Two highlights can be recomputed: the d-connection while `dcFocus`
 * is set, and the networks that need calculating while `needsCalcHighlight` is set. `setHighlight`
 * switches the second off but leaves `dcFocus` and `dcReach` alone, which lets the recomputation
 * use it without losing its own focus.
 */
import { activeTrails, crossNetworkActiveTrails } from '../../../common/document/activeTrails';
import type { Network } from '../../../common/document/documentTypes';
import { networkLinkKey, nodeKey } from '../../../common/document/ids';
import { networkNeedsCalc } from '../cases/caseCalcStatus';
import { knownInCase } from '../cases/knownInCase';
import { caseById, networkById } from '../document/modelLookUps';
import type { StoreTools } from '../store/storeActions';
import { nextNonce } from '../store/storeRecords';
import type { StoreState } from '../store/storeState';
import { groupRef } from './mapCards';

export type NodeRelation = 'parents' | 'children' | 'neighbours' | 'blanket' | 'ancestors' | 'descendants';
/**
 * Between networks there is no blanket, though `relatives` itself would accept one.
 */
export type NetworkRelation = Exclude<NodeRelation, 'blanket'>;

/** None of these changes the model, so they also work while a calculation runs. */
export interface HighlightActions {
  /** Nodes and links as in `HighlightRequest`. */
  setHighlight(nodes: string[], edges: string[], focus: string | null, options?: { red?: boolean }): void;
  clearHighlight(): void;
  setMapTrace(trace: StoreState['mapTrace']): void;
  highlightRelatives(nodeId: string, relation: NodeRelation): void;
  highlightIo(role: 'input' | 'output'): void;
  /** Keeps the node's d-connection lit; the canvas asks again when findings or the network change. */
  highlightDConnected(nodeId: string): void;
  recomputeDConnected(): void;
  highlightNetworkRelatives(networkId: string, relation: NetworkRelation): void;
  highlightNetworksNeedingCalc(): void;
  recomputeNeedsCalcHighlight(): void;
}

export function highlightActions({ get, guardedUpdate }: StoreTools): HighlightActions {
  // Falls back to the first network when the active id finds none; undefined only if the model has
  // no networks.
  const activeNetwork = (): Network | undefined => {
    const { model, activeNetworkId } = get();
    return networkById(model, activeNetworkId) ?? model.networks[0];
  };
  // Writes only if there is something to forget, so that no needless update goes out.
  const forgetConnection = () => {
    const { dcFocus, dcReach } = get();
    if (dcFocus !== null || dcReach !== null) guardedUpdate({ dcFocus: null, dcReach: null });
  };

  return {
    setHighlight(nodes, edges, focus, { red } = {}) {
      // The nonce follows on from the highlight before, so lighting the same nodes again still
      // makes a new request.
      const nonce = nextNonce(get().highlight);
      guardedUpdate({ highlight: { nodes, edges, focus, red, nonce }, needsCalcHighlight: false });
    },
    clearHighlight() {
      const { highlight, dcFocus, dcReach, needsCalcHighlight } = get();
      if (highlight || dcFocus !== null || dcReach || needsCalcHighlight)
        guardedUpdate({ highlight: null, dcFocus: null, dcReach: null, needsCalcHighlight: false });
    },
    setMapTrace(trace) {
      const { mapTrace } = get();
      // Null and undefined both mean no trace, and going from one to the other is not written.
      if (trace !== mapTrace && (trace || mapTrace)) guardedUpdate({ mapTrace: trace });
    },
    highlightRelatives(nodeId, relation) {
      const links = (activeNetwork()?.links ?? []).map(({ parent, child }) => ({
        from: parent,
        to: child,
        key: `${parent}->${child}`,
      }));
      const { reached, keys } = relatives(links, nodeId, relation);
      get().setHighlight(reached, keys, nodeId);
      forgetConnection();
    },
    highlightIo(role) {
      const nodes = activeNetwork()?.nodes.filter(({ configuration }) => configuration[role]) ?? [];
      get().setHighlight(
        nodes.map(({ id }) => id),
        [],
        null,
        { red: true },
      );
      // `setHighlight` doesn't end a d-connection. If `dcFocus` stayed set, the next recomputation
      // would overwrite these nodes.
      forgetConnection();
    },
    highlightDConnected(nodeId) {
      // The focus has to be stored first, because the recomputation reads it from the store and
      // does nothing without it.
      guardedUpdate({ dcFocus: nodeId });
      get().recomputeDConnected();
    },
    recomputeDConnected() {
      const { dcFocus, dcReach, model, activeCaseId } = get();
      if (dcFocus === null) return;
      const network = activeNetwork();
      // Also true when there is no network at all. A focus that the active network doesn't hold,
      // for example after deleting the node or changing the network, ends the d-connection.
      if (!network?.nodes.some(({ id }) => id === dcFocus)) {
        guardedUpdate({ dcFocus: null, dcReach: null, highlight: null });
        return;
      }
      const { certain, evidence, forced } = knownInCase(model, caseById(model, activeCaseId));
      // Trails can leave the network only if there are links and a second network. In that case
      // the keys of the whole model are passed on, and `dcReach` records the networks and links
      // that were reached.
      if (model.links?.length && model.networks.length > 1) {
        const found = crossNetworkActiveTrails(model, network.id, dcFocus, certain, evidence, forced);
        get().setHighlight(found.activeNodes, found.activeEdges, dcFocus);
        guardedUpdate({
          dcReach: { networks: found.networks, links: found.crossLinks, focus: network.id },
        });
        return;
      }
      // The known nodes come as keys made of network and node. `activeTrails` gets a single
      // network, so the keys are cut down to the plain ids of its own nodes.
      const inNetwork = (keys: Set<string>) =>
        new Set(network.nodes.flatMap(({ id }) => (keys.has(nodeKey(network.id, id)) ? [id] : [])));
      const { nodes, edges } = activeTrails(
        network,
        dcFocus,
        inNetwork(certain),
        inNetwork(evidence),
        inNetwork(forced),
      );
      get().setHighlight(nodes, edges, dcFocus);
      // A reach left from an earlier recomputation across networks would no longer fit.
      if (dcReach) guardedUpdate({ dcReach: null });
    },
    highlightNetworkRelatives(networkId, relation) {
      const links = (get().model.links ?? []).map((link) => ({
        from: link.sourceNetwork,
        to: link.targetNetwork,
        key: networkLinkKey(link),
      }));
      const { reached, keys } = relatives(links, networkId, relation);
      get().setHighlight(reached, keys, networkId);
    },
    highlightNetworksNeedingCalc() {
      // The flag comes first, since the recomputation returns at once while it is off.
      guardedUpdate({ needsCalcHighlight: true, dcFocus: null, dcReach: null });
      get().recomputeNeedsCalcHighlight();
    },
    recomputeNeedsCalcHighlight() {
      const { needsCalcHighlight, model, activeCaseId, highlight } = get();
      if (!needsCalcHighlight) return;
      const shown = caseById(model, activeCaseId);
      const networks = model.networks
        .filter((network) => networkNeedsCalc(network, shown))
        .map(({ id }) => id);
      // A group is lit as soon as one member needs calculating, so the need also shows where the
      // group stands for its networks.
      const groups = (model.groups ?? []).filter(({ members }) =>
        members.some((id) => networks.includes(id)),
      );
      // Written directly and not through `setHighlight`, which would switch `needsCalcHighlight`
      // off and so stop later recomputations.
      guardedUpdate({
        highlight: {
          nodes: [...networks, ...groups.map(({ id }) => groupRef(id))],
          edges: [],
          focus: null,
          red: true,
          nonce: nextNonce(highlight),
        },
      });
    },
  };
}

/** A link between nodes, or between networks. */
interface Arrow {
  from: string;
  to: string;
  key: string;
}

/** What stands in the relation to the start, with the links that show it. */
export function relatives(arrows: Arrow[], start: string, relation: NodeRelation) {
  const reached = new Set([start]);
  const keys = new Set<string>();
  const follow = (arrow: Arrow, end: 'from' | 'to') => {
    keys.add(arrow.key);
    reached.add(arrow[end]);
  };
  const into = arrowsBy(arrows, 'to');
  const outOf = arrowsBy(arrows, 'from');

  if (relation === 'ancestors' || relation === 'descendants') {
    // Ancestors follow arrows backwards to their 'from' end, descendants forwards to their 'to'
    // end. A set visits entries added during the loop and takes each id once, so the walk covers
    // all levels and also ends on a cycle: from d with a → c ← b and c → d it reaches c, then a
    // and b.
    const [next, end] = relation === 'ancestors' ? ([into, 'from'] as const) : ([outOf, 'to'] as const);
    // Grows while it is gone through.
    for (const id of reached) for (const arrow of next.get(id) ?? []) follow(arrow, end);
    return { reached: [...reached], keys: [...keys] };
  }
  if (relation !== 'children') for (const arrow of into.get(start) ?? []) follow(arrow, 'from');
  if (relation !== 'parents')
    for (const arrow of outOf.get(start) ?? []) {
      follow(arrow, 'to');
      // The arrows into the child include the one just followed, which the sets absorb. For a in a
      // → c ← b this adds b.
      if (relation === 'blanket') for (const other of into.get(arrow.to) ?? []) follow(other, 'from');
    }
  return { reached: [...reached], keys: [...keys] };
}

/**
 * Groups the arrows by the id at one end, so that each step of a walk is a look-up instead of a
 * pass through all arrows.
 */
function arrowsBy(arrows: Arrow[], end: 'from' | 'to') {
  const byEnd = new Map<string, Arrow[]>();
  for (const arrow of arrows) {
    const known = byEnd.get(arrow[end]);
    if (known) known.push(arrow);
    else byEnd.set(arrow[end], [arrow]);
  }
  return byEnd;
}
