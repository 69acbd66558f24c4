/*
 * Provides the store actions that add, rename, show, delete and copy networks, edit the confounder
 * marks of a network and repair dangling references. An action reads the state with `get`, builds
 * a new model without touching the old one, and hands it to `guardedUpdate` together with the
 * matching selection and view, so that both change in one step. `guardedUpdate` can refuse, which
 * is why actions that answer an id or a count look at its result first. An unchanged model is
 * recognised by identity, so helpers must return the same object when they change nothing.
 * Deletion takes the longest path: the ids are widened to whole generations, the model is cleaned
 * of all that hung on them, and then the network to show is chosen.
 */
import type { Case, Model, Network, NetworkKind, Position } from '../../../common/document/documentTypes';
import { networkIdentifierProblem, uniqueIdentifier } from '../../../common/document/identifiers';
import { duplicateNetworks } from '../clipboard/networkCopies';
import { tableReaders } from '../dataTables/tableReaders';
import { networkById, withNetwork } from '../document/modelLookUps';
import { ensureTimeTable } from '../document/timeTable';
import { uniqueName } from '../document/uniqueNames';
import { withoutNetworksInModel } from '../dynamic/derivedViews';
import { constructsOfNetwork } from '../networks/constructLookups';
import {
  dropDanglingReferences,
  findDanglingReferences,
  repairSanitizedNetworkIds,
} from '../networks/danglingReferences';
import { generatingAnalysisId, generationSiblings } from '../networks/generatedNetworks';
import { renameNetworkId } from '../networks/idRenames';
import { userNetworks } from '../networks/ownedNetworks';
import type { StoreTools } from '../store/storeActions';
import { renamedNetworkState } from '../store/storeIdRenames';
import { nextNonce } from '../store/storeRecords';
import type { StoreState } from '../store/storeState';

export interface NetworkActions {
  /** Answers the new network's id, "" when it was refused. Without a name the kind gives one. */
  addNetwork(name?: string, kind?: NetworkKind | 'standard'): string;
  /**
   * A blank name is ignored, and one that another network has is numbered.
   */
  renameNetwork(networkId: string, name: string): void;
  /** Everything that refers to the network follows; an id that may not be used changes nothing. */
  changeNetworkId(oldId: string, newId: string): void;
  setActiveNetwork(networkId: string): void;
  setModelSelected(selected: boolean): void;
  deleteNetwork(networkId: string): void;
  /** What was generated together goes together. A model always keeps a network. */
  deleteNetworks(networkIds: string[]): void;
  /** Answers the copy's id, "" without one. */
  duplicateNetwork(networkId: string): string;
  /**
   * Answers the ids of the copies, or an empty list when nothing was copied or the update was
   * refused.
   */
  duplicateNetworks(networkIds: string[], positions?: Record<string, Position>): string[];
  /** An unmeasured common cause of two nodes of a causal network; a pair is the same in either order. */
  addConfounder(networkId: string, a: string, b: string, note?: string): void;
  removeConfounder(networkId: string, a: string, b: string): void;
  /** Answers how many references were repaired or dropped; none when another model is open meanwhile. */
  fixDanglingRefs(modelId?: string): number;
}

/**
 * `standard` has no entry, so a nameless standard network falls through to a numbered name.
 */
const KIND_NAMES: Partial<Record<string, string>> = {
  decision: 'Decision',
  causal: 'Causal',
  dynamic: 'Dynamic network',
};

export function networkActions({ get, guardedUpdate }: StoreTools): NetworkActions {
  const deleteNetworks: NetworkActions['deleteNetworks'] = (networkIds) => {
    const state = get();
    const { model } = state;
    // Widened before anything else, so that the model, the log text and the view all work with the
    // same set.
    const deleted = new Set(networkIds.flatMap((id) => generationSiblings(model, id)));
    const networks = model.networks.filter(({ id }) => deleted.has(id));
    // Without a match there is no update at all.
    if (!networks.length) return;
    // Needed before the view is chosen, since cleaning may put in an empty first network or drop
    // the active data set.
    const changed = withoutDeletedNetworks(model, deleted);
    const text =
      networks.length === 1
        ? `Network deleted: ${networks[0].name || networks[0].id}`
        : `${networks.length} networks deleted`;
    guardedUpdate({
      model: changed,
      why: [[null, text]],
      ...shownAfterDeletion(state, changed, deleted),
      selectedNodeId: null,
      selectedNodeIds: [],
      // The one that shows now is not chosen: the key that deleted its neighbour may be pressed again.
      ...(deleted.has(state.activeNetworkId) && { modelSelected: true }),
    });
  };
  // Shared by the single and the plural action. The last copy becomes the active network, while
  // all copies are selected as cards.
  const duplicate: NetworkActions['duplicateNetworks'] = (networkIds, positions) => {
    const { model, newIds } = duplicateNetworks(get().model, networkIds, positions);
    if (!newIds.length) return [];
    const added = guardedUpdate({
      model,
      activeNetworkId: newIds.at(-1)!,
      selectedNodeId: null,
      selectedNodeIds: [],
      selectedGroupId: null,
      selectedCards: newIds,
      modelSelected: false,
    });
    // After a refusal the new ids exist nowhere in the store, so they must not be handed out.
    return added ? newIds : [];
  };
  /** The change gets the marks other than the pair's, and the pair's own. */
  function editConfounders(
    networkId: string,
    a: string,
    b: string,
    change: (others: Marks, own: Marks[number] | undefined) => Marks | undefined,
  ) {
    const { model } = get();
    const changed = withNetwork(model, networkId, (network) => {
      const { confounders = [], ...rest } = network;
      // A mark has no direction: one stored as a, b is also found when asked for as b, a.
      const own = confounders.find(
        (mark) => (mark.a === a && mark.b === b) || (mark.a === b && mark.b === a),
      );
      const marks = change(confounders, own);
      // `undefined` means no change. Returning the same network lets the model keep its identity,
      // which the check below relies on.
      if (!marks) return network;
      // An empty list is not stored; the member goes with its last mark.
      return marks.length ? { ...rest, confounders: marks } : rest;
    });
    if (changed !== model) guardedUpdate({ model: changed });
  }

  return {
    addNetwork(name = '', kind = 'standard') {
      const { model, focusNetworkRequest } = get();
      // With two networks present, a blank name and the kind `standard` give `Network 3`; the kind
      // `decision` gives `Decision`.
      const base = name.trim() || KIND_NAMES[kind] || `Network ${model.networks.length + 1}`;
      // Id and name are made unique separately from the same base: a second `Decision` has the id
      // `Decision_2` and the name `Decision (2)`.
      const id = newNetworkId(model, base);
      const network: Network = {
        id,
        name: uniqueName(base, networkNames(model)),
        nodes: [],
        links: [],
        entryValidation: { enabled: false },
        ...(kind !== 'standard' && { kind }),
      };
      // The network has to be in the model before `ensureTimeTable` is called, which gets only the
      // model and the id.
      const extended = { ...model, networks: [...model.networks, network] };
      const added = guardedUpdate({
        model: kind === 'dynamic' ? ensureTimeTable(extended, id) : extended,
        activeNetworkId: id,
        selectedNodeId: null,
        selectedNodeIds: [],
        selectedGroupId: null,
        modelSelected: false,
        workspace: 'model',
        focusNetworkRequest: { id, nonce: nextNonce(focusNetworkRequest), place: true },
      });
      return added ? id : '';
    },
    renameNetwork(networkId, name) {
      const { model } = get();
      const wanted = name.trim();
      const network = networkById(model, networkId);
      if (!network || !wanted) return;
      // The network's own name is left out, or renaming it to what it is called already would
      // number it.
      const unique = uniqueName(wanted, networkNames(model, networkId));
      if (unique === network.name) return;
      guardedUpdate({ model: withNetwork(model, networkId, (each) => ({ ...each, name: unique })) });
    },
    changeNetworkId(oldId, newId) {
      const state = get();
      const id = newId.trim();
      const ids = state.model.networks.map((network) => network.id);
      if (id === oldId || !ids.includes(oldId) || networkIdentifierProblem(id, ids, oldId)) return;
      // `model` stands after the spread so that the renamed model wins. Changing it together with
      // the view state keeps the active id from pointing to a network that no longer exists.
      guardedUpdate({
        ...renamedNetworkState(state, oldId, id),
        model: renameNetworkId(state.model, oldId, id),
      });
    },
    setActiveNetwork(networkId) {
      // An unknown id is ignored. Otherwise the selection of nodes, groups and cards is cleared,
      // as it belongs to what was shown before.
      if (networkById(get().model, networkId))
        guardedUpdate({
          activeNetworkId: networkId,
          selectedNodeId: null,
          selectedNodeIds: [],
          selectedGroupId: null,
          selectedCards: [],
          modelSelected: false,
        });
    },
    setModelSelected(modelSelected) {
      guardedUpdate({ modelSelected });
    },
    deleteNetwork: (networkId) => deleteNetworks([networkId]),
    deleteNetworks,
    duplicateNetwork: (networkId) => duplicate([networkId])[0] ?? '',
    duplicateNetworks: duplicate,
    addConfounder(networkId, a, b, note) {
      // An unknown network gives an empty list, so the next line turns it away like an unknown
      // node.
      const nodes = networkById(get().model, networkId)?.nodes.map(({ id }) => id) ?? [];
      if (a === b || !nodes.includes(a) || !nodes.includes(b)) return;
      editConfounders(networkId, a, b, (marks, own) =>
        own ? undefined : [...marks, { a, b, ...(note?.trim() && { note }) }],
      );
    },
    removeConfounder(networkId, a, b) {
      // Without a mark `own` is `undefined`, which `editConfounders` takes as no change.
      editConfounders(networkId, a, b, (marks, own) => own && marks.filter((mark) => mark !== own));
    },
    fixDanglingRefs(modelId) {
      const { model } = get();
      if (modelId && modelId !== model.id) return 0;
      // Repair comes first: dropping first would remove references that could still be led back to
      // their network.
      const repaired = dropDanglingReferences(repairSanitizedNetworkIds(model));
      // Counted as the difference between before and after, so a reference that still dangles
      // afterwards is not reported as fixed.
      const fixed = findDanglingReferences(model).length - findDanglingReferences(repaired).length;
      return fixed > 0 && guardedUpdate({ model: repaired }) ? fixed : 0;
    },
  };
}

type Marks = NonNullable<Network['confounders']>;

/** What still names a deleted network, such as a note or an analysis, is not about the new one. */
function newNetworkId(model: Model, name: string): string {
  // `uniqueIdentifier` must add each id it gives to this set. Without that the loop below would
  // get the same id again and not end.
  const taken = new Set(model.networks.map(({ id }) => id));
  let id: string;
  // Renaming serves as a probe here: if it changes the model, something still names the id. After
  // `road` is deleted while an analysis refers to it, `road` fails the probe and `road_2` is
  // taken.
  do id = uniqueIdentifier(name, taken, 'net_');
  while (renameNetworkId(model, id, `${id}_`) !== model);
  return id;
}

function networkNames({ networks }: Model, exceptId?: string) {
  return networks.filter(({ id }) => id !== exceptId).map(({ name }) => name);
}

function withoutDeletedNetworks(model: Model, deleted: ReadonlySet<string>): Model {
  // Read from the networks while they are still in the model, as they carry the reference to the
  // analysis that generated them.
  const analyses = new Set(
    model.networks.flatMap((network) =>
      deleted.has(network.id) ? (generatingAnalysisId(network) ?? []) : [],
    ),
  );
  // Constructs go first, while their networks can still be looked up. Data sets derived for a
  // deleted network and its node groups follow, and `withoutNetworksInModel` takes out the
  // networks themselves.
  const without = withoutConstructsOf(model, deleted);
  const remaining = withoutNetworksInModel(
    {
      ...without,
      dataSets: without.dataSets.filter(({ derivedFor }) => !derivedFor || !deleted.has(derivedFor.network)),
      ...(without.nodeGroups && {
        nodeGroups: without.nodeGroups.filter(({ network }) => !deleted.has(network)),
      }),
      ...(analyses.size && {
        analyses: without.analyses?.map((analysis) =>
          analyses.has(analysis.id)
            ? { ...analysis, generatedRemoved: { at: new Date().toISOString() } }
            : analysis,
        ),
      }),
    },
    deleted,
  );
  // Later code counts on at least one network being there.
  return remaining.networks.length ? remaining : withFirstNetwork(remaining);
}

/** Learning constructs go with their networks, and with them the data tables that were made for them alone. */
function withoutConstructsOf(model: Model, deleted: ReadonlySet<string>): Model {
  // A construct can belong to a network in two ways, by the lookup or by its own `network` member.
  // The set keeps one found both ways from counting twice.
  const gone = new Set(
    [...deleted].flatMap((id) => [
      ...constructsOfNetwork(model, id),
      ...(model.constructs ?? []).filter(({ network }) => network === id),
    ]),
  );
  if (!gone.size) return model;
  const without = { ...model, constructs: model.constructs!.filter((construct) => !gone.has(construct)) };
  // Readers are searched in a model without the deleted networks and constructs, or their own use
  // of a table would keep it alive.
  const left = { ...without, networks: model.networks.filter(({ id }) => !deleted.has(id)) };
  const theirs = new Set([...gone].map(({ dataTable }) => dataTable?.id));
  // A table stays if no removed construct was bound to it, if it is linked, if its origin is
  // neither `dialog` nor `copy`, or if something left still reads it.
  const dataTables = model.dataTables?.filter(
    ({ id, link, origin }) =>
      !theirs.has(id) ||
      link ||
      (origin?.kind !== 'dialog' && origin?.kind !== 'copy') ||
      tableReaders(left, id).length,
  );
  // `filter` gives a new array in any case, so the lengths tell whether a table went. If none did,
  // the old list is kept.
  return dataTables?.length === model.dataTables?.length ? without : { ...without, dataTables };
}

/** A findings list without networks says nothing, and a new network must not inherit it. */
function withFirstNetwork(model: Model): Model {
  // Groups and node groups are left out, as their members are gone. The data sets themselves stay,
  // emptied of observations, results and interventions.
  const { groups, nodeGroups, ...rest } = model;
  return {
    ...rest,
    networks: [{ id: 'net', name: 'New network', nodes: [], links: [] }],
    links: [],
    dataSets: model.dataSets.map(
      ({ interventions, ...each }): Case => ({ ...each, observations: [], results: [] }),
    ),
  };
}

/** The nearest of the user's own networks before the deleted ones, else the first behind them. */
function shownAfterDeletion(
  { model: before, activeNetworkId, activeCaseId }: StoreState,
  model: Model,
  deleted: ReadonlySet<string>,
): Partial<StoreState> {
  // The active data set may have been derived for a deleted network and be gone too; then the
  // first one is shown.
  const isKept = model.dataSets.some(({ id }) => id === activeCaseId);
  const shownCase = isKept ? {} : { activeCaseId: model.dataSets[0]?.id ?? '' };
  if (!deleted.has(activeNetworkId)) return shownCase;
  // Positions refer to the order before the deletion, the only one that still has the deleted
  // networks in it.
  const first = before.networks.findIndex(({ id }) => deleted.has(id));
  const own = userNetworks(model);
  const isBefore = ({ id }: Network) => before.networks.findIndex((each) => each.id === id) < first;
  // From weather, road, one, two with the last two deleted, `first` is 2 and `road` is chosen.
  // With `weather` deleted nothing lies before it, so the first remaining one is taken.
  const next = own.findLast((network) => isBefore(network)) ?? own[0];
  if (next) return { ...shownCase, activeNetworkId: next.id };
  // None of the user's own networks is left, so the view moves to the analyses with none of them
  // open. `!` holds because the cleaned model has at least one network.
  const other = model.networks[first] ?? model.networks.at(-1)!;
  return { ...shownCase, activeNetworkId: other.id, workspace: 'analyses', openAnalysisId: null };
}
