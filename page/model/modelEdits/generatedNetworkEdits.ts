/*
 * Builds the store actions that add, replace and drop networks which come from analyses, series,
 * write-outs and fits. Each action reads the current state through `get`, works out a complete
 * next model and hands it over in one update, so that a network and what hangs on it change
 * together. Evidence goes through `findingsUpdate` and everything else through `generatedUpdate`.
 * Actions that answer ids do so only when that update was accepted, and give an empty answer
 * otherwise.
 */
import type {
  Intervention,
  Model,
  Network,
  NetworkLink,
  NodeGroup,
  Observation,
  UnrolledFrom,
} from '../../../common/document/documentTypes';
import type { ConstructSubgraph } from '../../../common/document/learningTypes';
import { pasteNodeClipboard } from '../clipboard/nodeCopies';
import { caseById, networkById } from '../document/modelLookUps';
import type { SeriesTableBinding } from '../dynamic/derivedViews';
import { unrolledViewsOf } from '../dynamic/writeOutNetworks';
import { ensureNodePositions } from '../layout/nodePositions';
import { isGeneratedNetwork } from '../networks/generatedNetworks';
import { nextNodeGroupId } from '../networks/groups';
import { visibleNetworkFor } from '../networks/ownedNetworks';
import type { StoreTools } from '../store/storeActions';
import { activeOrFirstCaseId } from '../store/storeModelHelpers';
import { nextNonce } from '../store/storeRecords';
import {
  type BuiltSeriesView,
  newFittedNetwork,
  type UnrolledNetworks,
  withSeriesView,
  withUnrolledNetworks,
} from './builtNetworks';
import { withoutNetworksAndTheirs } from './removedNetworks';

/** What an analysis observes or sets on a node of the network that it generated. */
interface DerivedFinding {
  node: string;
  /**
   * Takes precedence over `value` when both are given, for observations and interventions alike.
   */
  state?: string;
  value?: number | string;
}

/** Networks that the user did not draw. */
export interface GeneratedNetworkActions {
  /** Adds the network or puts it in the place of its earlier version, with its node groups and incoming links. */
  putDerivedNetwork(
    network: Network,
    nodeGroups?: Pick<NodeGroup, 'label' | 'color' | 'members'>[] | null,
    links?: NetworkLink[] | null,
  ): void;
  /** Only networks that an analysis generated go. */
  dropDerivedNetworks(networkIds: string[]): void;
  /** Everything that a case knows of the network; also works while a calculation runs. */
  setDerivedEvidence(
    caseId: string,
    networkId: string,
    observations: DerivedFinding[],
    interventions: DerivedFinding[],
  ): void;
  /** Answers the new network's id, "" when it was refused. With a shared table it reads that one. */
  addSeriesView(seriesId: string, built: BuiltSeriesView, shared?: SeriesTableBinding | null): string;
  /** Takes the place of what was written out from the same network before. Answers the new ids. */
  addUnrolledNetworks(built: UnrolledNetworks, unrolledFrom?: UnrolledFrom): string[];
  /** Puts a fitted model into a network, or without one into a new network, and answers its id. */
  addFittedForm(
    sourceId: string,
    fitted: ConstructSubgraph,
    targetId: string | null,
    key: string,
    description?: string,
  ): string;
}

export function generatedNetworkActions({
  get,
  findingsUpdate,
  generatedUpdate,
}: StoreTools): GeneratedNetworkActions {
  return {
    putDerivedNetwork(network, nodeGroups, links) {
      generatedUpdate({ model: withDerivedNetwork(get().model, network, nodeGroups, links) });
    },
    dropDerivedNetworks(networkIds) {
      const { model, activeNetworkId, activeCaseId } = get();
      // Callers may pass a mixed list, since ids of networks that are not generated are filtered
      // out here.
      const dropped = new Set(
        networkIds.filter((networkId) => isGeneratedNetwork(networkById(model, networkId))),
      );
      if (!dropped.size) return;
      const without = withoutNetworksAndTheirs(model, dropped);
      // The case and the network to show are picked from the reduced model, so neither can point
      // at something just dropped. Unless the active network itself went, the user's place and
      // selection stay as they are.
      generatedUpdate({
        model: without,
        activeCaseId: activeOrFirstCaseId(without, activeCaseId),
        ...(dropped.has(activeNetworkId) && {
          activeNetworkId: visibleNetworkFor(without, without.networks[0]?.id ?? ''),
          selectedNodeId: null,
          selectedNodeIds: [],
        }),
      });
    },
    // Replaces what the case held on this network instead of merging with it, so two empty lists
    // clear it. An unknown case changes nothing.
    setDerivedEvidence(caseId, networkId, observations, interventions) {
      const { model } = get();
      if (!caseById(model, caseId)) return;
      // Entries of other networks keep their order and come first. One that names no network also
      // counts as another's and stays.
      const others = <T extends { network?: string }>(entries: T[] = []) =>
        entries.filter(({ network }) => network !== networkId);
      // `??` lets a value of 0 through; only a missing state and a missing value together give the
      // empty string.
      const observed = observations.map(
        ({ node, state, value }): Observation => ({
          node,
          network: networkId,
          entries: [{ value: state ?? value ?? '', weight: 1 }],
        }),
      );
      // Just one of the two is stored: with state "No" and value 2, the intervention keeps "No"
      // and drops the 2.
      const set = interventions.map(
        ({ node, state, value }): Intervention => ({
          node,
          network: networkId,
          ...(state !== undefined ? { state } : { value }),
        }),
      );
      const dataSets = model.dataSets.map((each) =>
        each.id === caseId
          ? {
              ...each,
              observations: [...others(each.observations), ...observed],
              interventions: [...others(each.interventions), ...set],
            }
          : each,
      );
      findingsUpdate({ model: { ...model, dataSets } });
    },
    addSeriesView(seriesId, built, shared) {
      const { model } = get();
      const series = networkById(model, seriesId);
      if (!series) return '';
      const { model: extended, id } = withSeriesView(model, series, built, shared);
      const added = generatedUpdate({ model: extended, ...shownAlone(id) });
      return added ? id : '';
    },
    addUnrolledNetworks(built, unrolledFrom) {
      const { model, activeCaseId } = get();
      // Without `unrolledFrom` nothing counts as earlier, so repeated calls add up instead of
      // replacing one another.
      const earlier = unrolledFrom ? unrolledViewsOf(model, unrolledFrom.network) : [];
      // Removal comes before building so that the ids of the earlier networks are free again and
      // the case is chosen from what remains.
      const without = withoutNetworksAndTheirs(model, new Set(earlier.map(({ id }) => id)));
      const caseId = activeOrFirstCaseId(without, activeCaseId);
      const { model: extended, ids } = withUnrolledNetworks(without, built, caseId, unrolledFrom);
      // Leaving before the update also keeps the earlier networks, because their removal exists
      // only in `without`.
      if (!ids.length) return [];
      return generatedUpdate({ model: extended, ...shownAlone(ids[0]) }) ? ids : [];
    },
    addFittedForm(sourceId, { nodes, links, nodeGroups }, targetId, key, description) {
      const { model, selectRequest } = get();
      // A source that cannot be found is no reason to refuse: only its name is read, for naming a
      // new network.
      const source = networkById(model, sourceId);
      const target = targetId === null ? undefined : networkById(model, targetId);
      // Null asks for a new network, while an id that leads nowhere is an error and must not
      // create one.
      if (targetId !== null && !target) return '';
      const receiving = target ?? newFittedNetwork(model, sourceId, source?.name, key, description);
      // Pasting finds its target by id, so a new network has to be in the model's list before the
      // nodes go in.
      const { model: pasted, newIds } = pasteNodeClipboard(
        target ? model : { ...model, networks: [...model.networks, receiving] },
        receiving.id,
        { network: '', nodes, links, nodeGroups },
        { x: 40, y: 40 },
      );
      // The selection is cleared first and then requested with the pasted ids, which can differ
      // from the fitted ones, as `slip` becomes `slip_1`.
      const update = {
        model: ensureNodePositions(pasted, receiving.id),
        ...shownAlone(receiving.id),
        dialog: null,
        selectRequest: { ids: newIds, nonce: nextNonce(selectRequest) },
      };
      return generatedUpdate(update) ? receiving.id : '';
    },
  };
}

/** The fields that make a network the active one, with nothing selected in it. */
export function shownAlone(activeNetworkId: string) {
  // The single selection and the list describe the same thing and have to be cleared together.
  return { activeNetworkId, selectedNodeId: null, selectedNodeIds: [] };
}

/**
 * Missing groups or links leave the model's own untouched, while an empty list removes them. A
 * known network keeps its position in the list. Only links that end at the network are replaced;
 * those that start from it stay.
 */
function withDerivedNetwork(
  model: Model,
  network: Network,
  nodeGroups?: Pick<NodeGroup, 'label' | 'color' | 'members'>[] | null,
  links?: NetworkLink[] | null,
): Model {
  const before = networkById(model, network.id);
  const into = links?.map((link) => ({ ...link, targetNetwork: network.id }));
  return {
    ...model,
    networks: before
      ? model.networks.map((each) => (each === before ? network : each))
      : [...model.networks, network],
    ...(nodeGroups && { nodeGroups: withGroupsOf(model, network.id, nodeGroups) }),
    ...(into && {
      links: [...(model.links ?? []).filter((link) => link.targetNetwork !== network.id), ...into],
    }),
  };
}

function withGroupsOf(
  { nodeGroups = [] }: Model,
  network: string,
  added: Pick<NodeGroup, 'label' | 'color' | 'members'>[],
): NodeGroup[] {
  // `filter` gives a new array, so the pushes below do not reach the model's own list.
  const groups = nodeGroups.filter((group) => group.network !== network);
  // Each id is worked out from the list as it has grown so far, so groups added together do not
  // get the same one.
  for (const group of added) groups.push({ ...group, id: nextNodeGroupId(groups), network });
  return groups;
}
