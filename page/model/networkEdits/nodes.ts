/*
 * Carries out the edits on nodes: adding, copying, cutting, pasting, deleting, renaming and
 * marking them. An action reads the state with get(), builds a changed model without touching the
 * old one, and hands it to an update function of the store, which may refuse it. Helpers give back
 * the very object they got when nothing changes, and callers compare by identity to skip empty
 * updates. Copied nodes travel through the store's nodeClipboard, which clipboardOf fills and
 * paste reads. The reason and the sameFigures flag passed along with an update tell the store what
 * the edit means for results already calculated.
 */
import type { Case, Model, Network, Node, Position } from '../../../common/document/documentTypes';
import type { NodeClipboard } from '../clipboard/clipboardTypes';
import { picturesShownBy, withNeededPictures } from '../clipboard/copiedPictures';
import { tablesReadBy, withNeededTables } from '../clipboard/copiedTables';
import { besideOthers, COPY_OFFSET } from '../clipboard/copyOffset';
import {
  caseDataOfNodes,
  nodeClipboardPayload,
  nodeGroupsOfNodes,
  pasteNodeClipboard,
} from '../clipboard/nodeCopies';
import { conformTables } from '../document/childTables';
import { networkById, withNetwork } from '../document/modelLookUps';
import { newNodePlacement } from '../document/nodePlacement';
import { NODE_TYPES } from '../document/nodeTypes';
import { isGeneratedOrLearningNetwork } from '../document/ownedNetworkView';
import { readsSameColumns, timeTableColumns, timeTableOf, withColumnsKept } from '../document/timeTable';
import { archiveDeletedElicitations } from '../elicitation/elicitationArchive';
import { ensureNodePositions } from '../layout/nodePositions';
import { renameDynamicNamesAfterSourceChange } from '../links/linkedNameRepairs';
import { memberNodeId } from '../networks/constructLookups';
import { renameNodeId } from '../networks/nodeIdRenames';
import { setsSameUnits, withUnitColumns } from '../networks/unitColumns';
import type { StoreTools } from '../store/storeActions';
import { SIMULATION_NODE_EXPRESSION } from '../store/storeModelHelpers';
import { nextNonce } from '../store/storeRecords';
import type { StoreState } from '../store/storeState';
import { takenWithNodes, withTakenBack } from './cutNodes';
import { nodeOf, nodeTitle, withConfiguration, withMembers, withNode } from './editedNodes';
import { tellOfKeptGrids } from './keptGridsNotice';

/** What the text of copied nodes on the system's clipboard begins with. */
const NODES_TEXT_PREFIX = 'zorvik-modeller:nodes:';

interface NewNodeOptions {
  position?: Position;
  name?: string;
}

/**
 * Without either, the nodes are pasted at COPY_OFFSET; when both are given, the place wins.
 */
interface PasteOptions {
  offset?: Position;
  /** Where the top left corner of the pasted nodes goes, in place of an offset. */
  at?: Position;
}

/** Networks that an analysis generated or learned refuse new nodes and lose none. */
export interface NodeActions {
  /** Answers the new node's id, "" when it was refused. */
  addNode(options?: NewNodeOptions): string;
  addSimulationNode(options?: NewNodeOptions): string;
  /** Answers the text for the system's clipboard, null when no id names a node. */
  copyNodes(nodeIds: string[]): string | null;
  cutNodes(nodeIds: string[]): void;
  /** Answers the new nodes' ids, as do the next two; none when the text holds no copied nodes. */
  pasteText(text: string, options?: PasteOptions): string[];
  pasteNodes(options?: PasteOptions): string[];
  duplicateNodes(nodeIds: string[]): string[];
  deleteNodes(nodeIds: string[]): void;
  renameNode(nodeId: string, name: string, networkId?: string): void;
  setNodeNotes(networkId: string, nodeId: string, text: string): void;
  /** A node is an input or an output, never both; links between networks that no longer fit go. */
  setNodeIO(networkId: string, nodeId: string, flags: { input?: boolean; output?: boolean }): void;
  /** Without a number the node follows its network's setting. */
  setNodeSimulationConvergence(nodeId: string, value?: number | null, networkId?: string): void;
}

/**
 * The update functions differ in use: guardedUpdate for ordinary edits, textUpdate for a text
 * being typed, mergingUpdate for a run of changes under one key.
 */
export function nodeActions({ get, guardedUpdate, mergingUpdate, textUpdate }: StoreTools): NodeActions {
  /** The active network, when nodes may be added to it and taken from it. */
  function openNetwork(): Network | undefined {
    // Undefined both for an unknown network and for one that an analysis generated or learned.
    // Callers treat the two alike and do nothing.
    const { model, activeNetworkId } = get();
    const network = networkById(model, activeNetworkId);
    return network && !isGeneratedOrLearningNetwork(model, network.id) ? network : undefined;
  }
  // Shared by both kinds of new node. The function "more" gets the new id, which is not known
  // before, and adds further state to the same update.
  function add(
    { position, name = '' }: NewNodeOptions,
    defaultName: string,
    configuration: Node['configuration'],
    more: (id: string) => Partial<StoreState> = () => ({}),
  ): string {
    const state = get();
    const network = openNetwork();
    if (!network) return '';
    const id = newNodeId(state.model, network);
    // A position given by the caller counts as in view, so the focus request then leaves the zoom
    // alone. A place chosen by newNodePlacement may lie out of view, and the request then carries
    // a minimum zoom.
    const place = position ? { position, inView: true } : newNodePlacement(state, network);
    const node: Node = {
      id,
      name: name.trim() ? name : `${defaultName} ${network.nodes.length + 1}`,
      configuration,
      graphics: { graph: { position: place.position } },
    };
    const model = withNetwork(state.model, network.id, (each) => ({ ...each, nodes: [...each.nodes, node] }));
    // Model, selection and focus go in one update, so a refusal leaves no selection of a node that
    // does not exist. The nonce makes a repeated request for the same id a new one.
    const added = guardedUpdate({
      model,
      why: [[network.id, `Node added: ${node.name}`]],
      selectedNodeId: id,
      selectedNodeIds: [id],
      focusRequest: {
        id,
        nonce: nextNonce(state.focusRequest),
        ...(!place.inView && { minZoom: 0.8 }),
      },
      ...more(id),
    });
    return added ? id : '';
  }
  // Collects the nodes with what they need elsewhere: case data, groups, data tables and pictures.
  // A cut also takes what the rest of the model will lose, so this has to run while the nodes are
  // still there. Optional parts are left out when empty.
  function clipboardOf(nodeIds: string[], cut: boolean): NodeClipboard | null {
    const { model, activeNetworkId, opening } = get();
    const network = networkById(model, activeNetworkId);
    const payload = network && nodeClipboardPayload(network, nodeIds, cut);
    // No active network, or no payload for these ids, ends here.
    if (!payload) return null;
    const nodeGroups = nodeGroupsOfNodes(model, network.id, nodeIds);
    const dataTables = tablesReadBy(model, [{ nodes: payload.nodes }]);
    const images = picturesShownBy(payload.nodes, model.images);
    const ids = new Set(nodeIds);
    return {
      at: Date.now(),
      opening: opening.id,
      ...payload,
      data: caseDataOfNodes(model, network.id, ids),
      ...(cut && { taken: takenWithNodes(model, network, ids) }),
      ...(nodeGroups && { nodeGroups }),
      ...(dataTables.length && { dataTables }),
      ...(Object.keys(images).length && { images }),
    };
  }
  // Shared by pasting and duplicating. The "settle" step is a last change to the model before it
  // is stored, so it falls within the same update.
  function paste(
    clipboard: NodeClipboard | null,
    offset: Position,
    settle = (model: Model) => model,
  ): string[] {
    // The selected node is read here because it stays selected if the paste yields no new ids.
    const { model, selectedNodeId, selectRequest, opening } = get();
    const network = openNetwork();
    if (!network || !clipboard?.nodes.length) return [];
    // Another model may have a network and nodes of the same ids, which have nothing to do with these.
    const isHere = clipboard.opening === opening.id;
    // Links to neighbours and other ties to the network make sense just in the network the nodes
    // came from, in the same opening of the model.
    const isOwn = isHere && clipboard.network === network.id;
    // The copied nodes are dressed up as a network, since withNeededTables works on networks that
    // read tables. It gives back copies of the nodes to be used from here on, and
    // withNeededPictures does the same for pictures.
    const readers = { networks: [{ ...network, nodes: clipboard.nodes }], dataTables: clipboard.dataTables };
    const { copies, dataTables } = withNeededTables(model, readers, isHere);
    const { items: nodes, images } = withNeededPictures(model, copies.networks[0].nodes, clipboard.images);
    // The tables and pictures are put into the model before the nodes that refer to them. The
    // offset is worked out from the first node and the places already occupied.
    const { model: pasted, newIds } = pasteNodeClipboard(
      { ...model, ...(dataTables && { dataTables }), ...(images && { images }) },
      network.id,
      { ...clipboard, nodes },
      besideOthers(offset, placeOf(nodes[0]), network.nodes.map(placeOf)),
      isOwn,
    );
    // Nodes that all got their old ids in their own network have come back, not been copied. Then
    // what the cut took from the rest of the model is restored. If one id had to change, as in a
    // second paste, they are new nodes and nothing is restored.
    const isReturn = isOwn && newIds.every((id, i) => id === clipboard.nodes[i].id);
    const added = guardedUpdate({
      model: settle(isReturn ? withTakenBack(pasted, clipboard) : pasted),
      selectedNodeId: newIds.at(-1) ?? selectedNodeId,
      selectedNodeIds: newIds,
      selectRequest: { ids: newIds, nonce: nextNonce(selectRequest) },
    });
    if (!added) return [];
    // The nodes as they were copied, under their new ids. Set beside the pasted network they show
    // which tables could not stay as they were.
    const copied = clipboard.nodes.map((node, i) => ({ ...node, id: newIds[i] }));
    tellOfKeptGrids({ ...network, nodes: [...network.nodes, ...copied] }, networkById(pasted, network.id));
    return newIds;
  }
  // The place is turned into an offset from the clipboard's own nodes. With an empty clipboard the
  // offset does not matter, as paste then answers an empty list.
  const pasteNodes: NodeActions['pasteNodes'] = ({ offset = COPY_OFFSET, at } = {}) => {
    const { nodeClipboard, activeNetworkId } = get();
    const moved = at && nodeClipboard ? offsetTo(at, nodeClipboard.nodes) : offset;
    // Nodes from a clipboard may lack positions, so these are filled in before the model is
    // stored.
    return paste(nodeClipboard, moved, (model) => ensureNodePositions(model, activeNetworkId));
  };

  return {
    // Starts as an even Boolean: one column with 0.5 for each of the two states.
    addNode(options = {}) {
      return add(options, 'New node', {
        type: 'Boolean',
        states: NODE_TYPES.Boolean.defaultStates(),
        table: { type: 'Manual', probabilities: [[0.5], [0.5]] },
      });
    },
    // The new id is also remembered as having an untouched expression, in the same update that
    // adds the node.
    addSimulationNode(options = {}) {
      return add(
        options,
        'Simulation',
        {
          type: 'ContinuousInterval',
          simulated: true,
          states: [],
          table: { type: 'Expression', expressions: [SIMULATION_NODE_EXPRESSION] },
        },
        (id) => ({ pristineExprNodeIds: [...get().pristineExprNodeIds, id] }),
      );
    },
    // Copying does not ask for an open network, so nodes of a generated or learned network can be
    // copied too, though not cut.
    copyNodes(nodeIds) {
      const clipboard = clipboardOf(nodeIds, false);
      if (!clipboard) return null;
      guardedUpdate({ nodeClipboard: clipboard });
      return clipboardText(clipboard);
    },
    // The order counts. The clipboard is built first, while the nodes and their links exist; then
    // they are deleted; then the children's refitted tables are read from the new state. These go
    // along as "left" beside the tables from before the cut.
    cutNodes(nodeIds) {
      const cut = openNetwork() && clipboardOf(nodeIds, true);
      if (!cut) return;
      get().deleteNodes(nodeIds);
      // The state must be read again here, because the deletion has put a new network in the place
      // of the old one.
      const network = networkById(get().model, cut.network);
      const tableLeft = (id: string) => nodeOf(network, id)?.configuration.table;
      const clipboard: NodeClipboard = {
        ...cut,
        childTables: cut.childTables?.map((each) => ({ ...each, left: tableLeft(each.id) })),
      };
      guardedUpdate({ nodeClipboard: clipboard });
      // The store's own clipboard serves where the system's is closed to the page.
      globalThis.navigator?.clipboard?.writeText(clipboardText(clipboard)).catch(() => {});
    },
    // The text becomes the store's clipboard first, as pasteNodes reads it from there. A later
    // plain paste then repeats the same nodes.
    pasteText(text, options) {
      const clipboard = clipboardOfText(text);
      if (!clipboard) return [];
      guardedUpdate({ nodeClipboard: clipboard });
      return pasteNodes(options);
    },
    pasteNodes,
    // Goes past the store's clipboard, so what was copied before remains ready to paste.
    duplicateNodes: (nodeIds) => paste(clipboardOf(nodeIds, false), COPY_OFFSET),
    deleteNodes(nodeIds) {
      const state = get();
      const network = openNetwork();
      // Ids that name no node of the network are dropped and duplicates merge, so the count in the
      // log text is right. If none is left, nothing happens.
      const deleted = new Set(nodeIds.filter((id) => nodeOf(network, id)));
      if (!network || !deleted.size) return;
      const model = withoutNodes(state.model, network, deleted);
      const text =
        deleted.size === 1
          ? `Node deleted: ${nodeTitle(network, [...deleted][0])}`
          : `${deleted.size} nodes deleted`;
      // Three cases, widest first. If a link between networks went, the reason names no single
      // network. If others were calculated with the nodes, it names this one. Otherwise the
      // remaining figures still hold, and sameFigures spares their results. The number of links is
      // compared because filtering makes a new list even when it drops nothing.
      const done = guardedUpdate({
        selectedNodeId: deleted.has(state.selectedNodeId ?? '') ? null : state.selectedNodeId,
        selectedNodeIds: state.selectedNodeIds.filter((id) => !deleted.has(id)),
        caseCalcErrors: {},
        ...(model.links?.length !== state.model.links?.length
          ? { model, why: [[null, text]] }
          : wereReadByOthers(state.model, network, deleted)
            ? { model, why: [[network.id, text]] }
            : { model, sameFigures: true }),
      });
      // Told after the update has gone through, with the network before and after, so a refused
      // deletion gives no notice.
      if (done) tellOfKeptGrids(network, networkById(model, network.id));
    },
    // A name can matter beyond its label: time table columns, unit columns and expressions in
    // linked networks may go by it. These are brought in line in the same update as the name
    // itself.
    renameNode(nodeId, name, networkId) {
      const { model, activeNetworkId } = get();
      const id = networkId ?? activeNetworkId;
      const named = withNode(model, id, nodeId, (node) => (node.name === name ? node : { ...node, name }));
      if (named === model) return;
      const renamed = withUnitColumns(model, withColumnsKept(model, named, id));
      // Figures count as the same when the renamed model still reads the same columns and sets the
      // same units.
      guardedUpdate({
        model: renameDynamicNamesAfterSourceChange(model, renamed, id, nodeId),
        sameFigures: readsSameColumns(model, renamed, id) && setsSameUnits(model, renamed),
      });
    },
    // A missing description equals an empty text, so clearing empty notes changes nothing. The key
    // names network and node, which keeps the writing of one note apart from another.
    setNodeNotes(networkId, nodeId, text) {
      const { model } = get();
      const noted = withNode(model, networkId, nodeId, (node) =>
        (node.description ?? '') === text ? node : { ...node, description: text },
      );
      if (noted !== model) textUpdate(`notes of ${networkId} ${nodeId}`, { model: noted });
    },
    setNodeIO(networkId, nodeId, flags) {
      const { model } = get();
      const node = nodeOf(networkById(model, networkId), nodeId);
      if (!node) return;
      // Flags left out of the call keep their stored value; withFlags settles the case in which
      // both would be set.
      const { input = false, output = false } = withFlags(node.configuration, flags);
      const isSame = input === !!node.configuration.input && output === !!node.configuration.output;
      // With unchanged flags the node stays the same object. The links are still checked, so one
      // that does not fit the stored flags goes even then.
      const marked = withNode(model, networkId, nodeId, () =>
        isSame ? node : withConfiguration(node, { input: input || undefined, output: output || undefined }),
      );
      // A link needs an input at its target and an output at its source. When wet in road turns
      // from input to output, the link from weather that targets it is dropped, while links that
      // start at it may stay.
      const removed = (model.links ?? []).filter(
        (link) =>
          (!input && link.targetNetwork === networkId && link.targetNode === nodeId) ||
          (!output && link.sourceNetwork === networkId && link.sourceNode === nodeId),
      );
      // Without a lost link the marks alone are stored, with no reason for the log.
      if (!removed.length) {
        if (!isSame) guardedUpdate({ model: marked });
        return;
      }
      const links = model.links!.filter((link) => !removed.includes(link));
      // The log text names the target network of the first removed link, by its id if it has no
      // name.
      const [{ targetNetwork }] = removed;
      const target = networkById(model, targetNetwork)?.name || targetNetwork;
      const what = removed.length === 1 ? 'Link' : `${removed.length} links`;
      guardedUpdate({ model: { ...marked, links }, why: [[null, `${what} removed into ${target}`]] });
    },
    setNodeSimulationConvergence(nodeId, value, networkId) {
      const { model, activeNetworkId } = get();
      const id = networkId ?? activeNetworkId;
      // Null, undefined and NaN all mean no setting of its own; zero is a number and is kept.
      const simulationConvergence = value == null || Number.isNaN(value) ? undefined : value;
      const changed = withNode(model, id, nodeId, (node) =>
        node.configuration.simulationConvergence === simulationConvergence
          ? node
          : withConfiguration(node, { simulationConvergence }),
      );
      if (changed === model) return;
      const title = nodeTitle(networkById(model, id), nodeId);
      // A slider goes through all values up to the one chosen.
      mergingUpdate(`${id} ${nodeId} convergence`, {
        model: changed,
        why: [[id, `Simulation convergence: ${title}`]],
      });
    },
  };
}

/**
 * "node_<n>", counted on from the number of nodes; free in any letter case, as identifiers must be. What still names a
 * deleted node (data of a dynamic network, a note, an analysis) waits for that one to come back, and is not the new one's.
 */
function newNodeId(model: Model, network: Network): string {
  // The search starts one above the number of nodes and goes up, so a gap further down is not
  // filled: node_1 and node_3 lead to node_4.
  const { id: networkId, nodes } = network;
  const columns = timeTableOf(model, network)?.columns ?? [];
  // Column names of the time table count as taken, or a new node would pick up the data of a
  // column that happens to bear its id.
  const taken = new Set([...nodes.map(({ id }) => id), ...columns].map((id) => id.toLowerCase()));
  // The results of a deleted node went with it, and a large model has many thousands.
  const kept = { ...model, dataSets: model.dataSets.map((each) => ({ ...each, results: [] })) };
  // A trial renaming, whose result is thrown away. If the model comes back as the same object,
  // nothing in it names the id; a new object means that something does. The added underscore just
  // makes the target differ.
  const isNamed = (id: string) => renameNodeId(kept, networkId, id, `${id}_`) !== kept;
  let n = nodes.length + 1;
  while (taken.has(`node_${n}`) || isNamed(`node_${n}`)) n++;
  return `node_${n}`;
}

function clipboardText(clipboard: NodeClipboard) {
  return NODES_TEXT_PREFIX + JSON.stringify(clipboard);
}

/** The text may come from anywhere: only what is built as copied nodes counts. */
function clipboardOfText(text: string): NodeClipboard | null {
  // Ordinary text is turned away here before any parsing.
  if (!text.startsWith(NODES_TEXT_PREFIX)) return null;
  try {
    const { nodes, links, ...clipboard } = JSON.parse(text.slice(NODES_TEXT_PREFIX.length)) as NodeClipboard;
    // A null among the nodes makes this destructuring throw, and the catch below turns that into
    // null like any other unusable text.
    const isNode = ({ id, configuration }: Node) =>
      typeof id === 'string' && typeof configuration === 'object';
    if (!Array.isArray(nodes) || !nodes.length || !nodes.every(isNode)) return null;
    // Nodes are required, but links that are no list become an empty one.
    return { ...clipboard, nodes, links: Array.isArray(links) ? links : [] };
  } catch {
    return null;
  }
}

/**
 * Undefined for a node that has not been laid out yet.
 */
const placeOf = ({ graphics }: Node) => graphics?.graph?.position;

/** The offset that moves the nodes' top left corner to a place. */
function offsetTo(at: Position, nodes: Node[]): Position {
  // The corner is the least x and the least y, which may belong to different nodes. Nodes at (100,
  // 40) and (350, 20) have their corner at (100, 20); a place of (500, 300) gives the offset (400,
  // 280). A node without a position counts as lying at (0, 0).
  const positions = nodes.map((node) => placeOf(node) ?? { x: 0, y: 0 });
  return {
    x: at.x - Math.min(...positions.map(({ x }) => x)),
    y: at.y - Math.min(...positions.map(({ y }) => y)),
  };
}

/** The later flag wins when both are set. */
function withFlags(stored: Node['configuration'], { input, output }: { input?: boolean; output?: boolean }) {
  // Output is handled second and so wins. With both set, the first step gives input without
  // output, and the second turns it round. Switching one flag off leaves the other alone.
  let flags = { input: !!stored.input, output: !!stored.output };
  if (input !== undefined) flags = { input, output: flags.output && !input };
  if (output !== undefined) flags = { input: flags.input && !output, output };
  return flags;
}

/** Whether anything else was calculated with the nodes: from them, or from what was found of them. */
function wereReadByOthers(model: Model, network: Network, deleted: ReadonlySet<string>) {
  const { id, links } = network;
  // A child's table has a dimension for each parent, so the child's figures depended on the
  // deleted node.
  if (links.some(({ parent }) => deleted.has(parent))) return true;
  // A node without children still matters if it has a parent and something was found or measured
  // of it, since evidence on a child changes what is believed of its parents. A node without
  // links, or a child without evidence, passes on nothing.
  const linked = new Set(links.map(({ child }) => child).filter((child) => deleted.has(child)));
  const measured = timeTableColumns(network, timeTableOf(model, network));
  return (
    [...linked].some((node) => measured.has(node)) ||
    model.dataSets.some(({ observations }) =>
      observations.some((found) => linked.has(found.node) && (!found.network || found.network === id)),
    )
  );
}

/** The model without some nodes of a network, and without what names them. */
export function withoutNodes(model: Model, network: Network, deleted: ReadonlySet<string>): Model {
  // An entry without a network is matched by node id alone; one that names another network stays,
  // even if its node has the same id.
  const isGone = ({ network: of, node }: { network?: string; node: string }) =>
    deleted.has(node) && (!of || of === network.id);
  const links = network.links.filter(({ parent, child }) => !deleted.has(parent) && !deleted.has(child));
  // Children that lose a parent, whose tables need one dimension less. Deleting rain makes wet an
  // orphan, and conformTables refits its table with the help of the network as it was.
  const orphans = new Set(
    network.links.filter(({ parent }) => deleted.has(parent)).map(({ child }) => child),
  );
  const kept = { ...network, links, nodes: network.nodes.filter(({ id }) => !deleted.has(id)) };
  // The network is found by identity, so the caller must pass the very object that the model
  // holds. A copy with the same id would leave the nodes in place.
  const without: Model = {
    ...model,
    networks: model.networks.map((each) =>
      each === network ? withoutMarksOf(conformTables(kept, orphans, network), deleted) : each,
    ),
    dataSets: model.dataSets.map((each) => withoutEntries(each, isGone)),
  };
  const stays = (networkId: string, node: string) => !isGone({ network: networkId, node });
  // One end on a deleted node is enough for a link between networks to go. A model without links
  // keeps undefined here.
  const linked = model.links?.filter(
    (link) => stays(link.sourceNetwork, link.sourceNode) && stays(link.targetNetwork, link.targetNode),
  );
  const nodeGroups = model.nodeGroups?.map((group) => {
    // Member keys are not plain node ids, so the id is taken out of each before the check. A group
    // that loses nobody remains the same object, and one that loses everybody stays with an empty
    // list.
    const members = group.members.filter((key) => stays(group.network, memberNodeId(key)));
    return members.length === group.members.length ? group : { ...group, members };
  });
  // The archive gets the network from before the deletion, because the answers sat on nodes that
  // the new model no longer has.
  return archiveDeletedElicitations(withMembers(without, { links: linked, nodeGroups }), network, deleted);
}

/** A later node with the same id must not find itself marked. */
function withoutMarksOf(network: Network, deleted: ReadonlySet<string>): Network {
  // A confounder joins two nodes and goes when either of them does. If none went, the network is
  // returned unchanged, also when it had no list.
  const confounders = network.confounders?.filter(({ a, b }) => !deleted.has(a) && !deleted.has(b));
  if (confounders?.length === network.confounders?.length) return network;
  return withMembers(network, { confounders: confounders?.length ? confounders : undefined });
}

/** The case without its findings, do() settings and results on some nodes. */
export function withoutEntries(
  each: Case,
  isGone: (entry: { network?: string; node: string }) => boolean,
): Case {
  const { observations, interventions, results = [] } = each;
  // A case with nothing to remove is returned as the same object, so it does not look edited.
  if (![observations, interventions ?? [], results].some((list) => list.some(isGone))) return each;
  return {
    ...each,
    observations: observations.filter((entry) => !isGone(entry)),
    ...(interventions && { interventions: interventions.filter((entry) => !isGone(entry)) }),
    results: results.filter((entry) => !isGone(entry)),
  };
}
