/*
 * Offers the store's actions for editing one node: its id, type, states, time role, first step,
 * position and visibility. An action finds its network and node in the current state, derives a
 * whole new model from them and hands it to one guarded update; where the node is missing, nothing
 * happens. Edits that bear on results give a reason with the update, whereas those of looks go
 * through a separate path without one. Changes of type and states also bring child tables,
 * findings and experts' answers into line, and tell of kept grids once the update has gone
 * through.
 */
import { booleanStatesOrder } from '../../../common/document/booleanStates';
import type {
  Model,
  Network,
  Node,
  NodeType,
  Position,
  TimeRole,
} from '../../../common/document/documentTypes';
import { isSimulationNode } from '../../../common/document/nodePredicates';
import type { NodeTable } from '../../../common/document/tableTypes';
import { parseExpressionCall, wrapArithmetic } from '../../../common/expressions/expressionCall';
import { functionsMeta } from '../bridge/functionsCatalogue';
import { conformChildTables } from '../document/childTables';
import { networkById, withNetwork } from '../document/modelLookUps';
import { NODE_TYPES } from '../document/nodeTypes';
import { isGeneratedOrLearningNetwork } from '../document/ownedNetworkView';
import { stateKey } from '../document/stateNames';
import { readsSameColumns, withColumnsKept } from '../document/timeTable';
import { archiveElicitations } from '../elicitation/elicitationArchive';
import { withPosition } from '../layout/nodePositions';
import { renameDynamicNamesAfterSourceChange } from '../links/linkedNameRepairs';
import { nodeIdProblem } from '../networks/nodeIdProblem';
import { renameNodeId } from '../networks/nodeIdRenames';
import { setsSameUnits, withUnitColumns } from '../networks/unitColumns';
import type { StoreTools } from '../store/storeActions';
import { withNodeStates } from '../tables/nodeStates';
import { withNodeOfType } from '../tables/nodeTypeChange';
import { renamedStates, renameStatesInObservations } from '../tables/stateRenames';
import { withCopiesRenamed } from './copiedStateNames';
import { networkOrActive, nodeOf, withConfiguration, withMembers, withNode, withTable } from './editedNodes';
import { otherGrades, otherRanges, sharedAnswers, tellOfKeptGrids } from './keptGridsNotice';
import { renamedNodeState } from './renamedNodeState';

/** Without a network id, or with one that names no network, they work on the active network. */
export interface NodeEditActions {
  /** Everything that refers to the node follows; an id that may not be used changes nothing. */
  changeNodeId(oldId: string, newId: string, networkId?: string): void;
  /** The node starts anew with the type's states. */
  changeNodeType(nodeId: string, type: NodeType, networkId?: string): void;
  /**
   * A label that was there before is the same state, and a single other one in its place its new name. `typedOver`: all
   * that differ were typed over the old ones.
   */
  setNodeStates(
    nodeId: string,
    labels: string[],
    networkId?: string,
    options?: { typedOver?: boolean },
  ): void;
  setNodeTimeRole(nodeId: string, role: TimeRole, networkId?: string): void;
  setNodeInitialExpression(nodeId: string, text: string, networkId?: string): void;
  setNodeInitialExpressions(nodeId: string, texts?: string[] | null, networkId?: string): void;
  setNodeInitialProbabilities(nodeId: string, rows?: number[][] | null, networkId?: string): void;
  setNodePosition(nodeId: string, position: Position): void;
  setNodeVisible(nodeId: string, visible: boolean): void;
  hideNodes(nodeIds: readonly string[]): void;
  /** Shows the hidden nodes of the active network, or only the first of them. */
  showAllNodes(limit?: number): void;
}

export function nodeEditActions({ get, guardedUpdate }: StoreTools): NodeEditActions {
  /** One node changes in a way that results depend on. */
  function editNode(
    nodeId: string,
    networkId: string | undefined,
    text: string,
    change: (node: Node) => Node,
  ) {
    const { model, modLog, ...state } = get();
    const network = networkOrActive({ model, ...state }, networkId);
    if (!nodeOf(network, nodeId)) return;
    const changed = withNode(model, network!.id, nodeId, change);
    guardedUpdate({ model: changed, why: [[network!.id, text]] });
  }
  /** The first step of a dynamic node. */
  function editFirstStep(
    nodeId: string,
    networkId: string | undefined,
    what: string,
    first: Partial<NodeTable>,
  ) {
    editNode(nodeId, networkId, `First-step ${what}`, (node) =>
      withTable(node, withMembers(node.configuration.table ?? {}, first)),
    );
  }
  function setInitialExpressions(
    nodeId: string,
    networkId: string | undefined,
    what: string,
    texts: string[],
  ) {
    // An empty list is stored as undefined, so that no expressions and an empty list of them are
    // the same thing.
    editFirstStep(nodeId, networkId, what, { initialExpressions: texts.length ? texts : undefined });
  }
  /** Nodes of the active network look different; results stay. */
  function redraw(change: (network: Network) => Network) {
    const { model, activeNetworkId } = get();
    const changed = withNetwork(model, activeNetworkId, change);
    // The callbacks can hand back the network they were given when nothing is to change; comparing
    // the models by identity then spares an update.
    if (changed !== model) guardedUpdate({ model: changed });
  }

  return {
    changeNodeId(oldId, newId, networkId) {
      const state = get();
      const { model } = state;
      const network = networkOrActive(state, networkId);
      // Trimmed before it is compared, so that blanks around the old id do not count as a rename.
      const id = newId.trim();
      if (!network || !nodeOf(network, oldId) || id === oldId) return;
      if (isGeneratedOrLearningNetwork(model, network.id) || nodeIdProblem(network, oldId, id)) return;
      // The renames build on one another: first the id and what refers to it, then the columns of
      // data tables, then those of units, and at last the names that dynamic links derive from it.
      // The model from before the edit is passed along for comparison.
      const withId = withColumnsKept(model, renameNodeId(model, network.id, oldId, id), network.id);
      const renamed = renameDynamicNamesAfterSourceChange(
        model,
        withUnitColumns(model, withId),
        network.id,
        id,
      );
      guardedUpdate({
        ...renamedNodeState(state, network, oldId, id),
        model: renamed,
        sameFigures: readsSameColumns(model, renamed, network.id) && setsSameUnits(model, renamed),
      });
    },
    changeNodeType(nodeId, type, networkId) {
      const state = get();
      const network = networkOrActive(state, networkId);
      const node = nodeOf(network, nodeId);
      // The same type would otherwise throw away the node's states and table.
      if (!network || !node || node.configuration.type === type) return;
      if (isGeneratedOrLearningNetwork(state.model, network.id)) return;
      const retyped = retypedModel(state.model, network.id, node, type);
      // The answers belong to the old states.
      const model = retyped.keepsTable
        ? retyped.model
        : archiveElicitations(retyped.model, network, [nodeId], 'removed');
      // Tells of kept grids after the update was accepted, comparing the network as it was with
      // the edited one.
      if (guardedUpdate({ model, why: [[network.id, `Type changed: ${node.name || nodeId}`]] }))
        tellOfKeptGrids(network, networkById(model, network.id));
    },
    setNodeStates(nodeId, labels, networkId, { typedOver = false } = {}) {
      const { model, modLog, ...state } = get();
      const network = networkOrActive({ model, ...state }, networkId);
      const node = nodeOf(network, nodeId);
      if (!network || !node) return;
      // A Boolean node is put in its fixed order before anything is compared, so labels given as
      // True, False are judged as False, True.
      const states = node.configuration.type === 'Boolean' ? booleanStatesOrder(labels) : labels;
      const before = node.configuration.states ?? [];
      const plain = states.map((label) => stateKey(label, node.configuration.type));
      // Labels are compared by their keys, by which 'No' and ' No' are the same. A blank label or
      // a pair with one key refuses the whole edit, since findings and expressions name a state by
      // its label.
      if (plain.includes('') || new Set(plain).size < plain.length) return;
      // Compares the exact labels and not their keys, so a change of spelling still counts as an
      // edit.
      if (states.length === before.length && states.every((label, i) => label === before[i])) return;
      // Worked out from the old states before the tables change; findings and linked copies then
      // follow this one map.
      const renames = renamedStates(before, states, {
        boolean: node.configuration.type === 'Boolean',
        typedOver,
      });
      // Tables come first, then findings, then copies in other networks, each step taking the
      // model that the one before returned.
      const inTables = withNetwork(model, network.id, (each) =>
        withNodeStates(each, nodeId, states, typedOver),
      );
      const inCases = renameStatesInObservations(inTables, network.id, nodeId, renames);
      const renamed = withCopiesRenamed(inCases, network.id, nodeId, renames);
      // Read from the edited model: whether answers are left shows if the experts' states outlived
      // the change.
      const isLeft = nodeOf(networkById(renamed, network.id), nodeId)?.configuration.table?.elicitation
        ?.answers.length;
      // Of other states altogether no expert has said anything.
      const changed = isLeft ? renamed : archiveElicitations(renamed, network, [nodeId], 'removed');
      if (!guardedUpdate({ model: changed, why: [[network.id, `States changed: ${node.name || nodeId}`]] }))
        return;
      const now = networkById(changed, network.id)!;
      // With a rename the meaning of the states goes on, so the further notices are gathered only
      // when nothing was renamed.
      const others = renames.size
        ? []
        : [...otherRanges(node, now), ...otherGrades(node, now), ...sharedAnswers(node, now)];
      tellOfKeptGrids(network, now, ...others);
    },
    setNodeTimeRole(nodeId, role, networkId) {
      editNode(nodeId, networkId, 'Time role', (node) =>
        withMembers(node, { timeRole: role === 'dynamic' ? undefined : role }),
      );
    },
    setNodeInitialExpression(nodeId, text, networkId) {
      // Blank text clears the expression instead of storing an empty one.
      setInitialExpressions(nodeId, networkId, 'expression', text.trim() ? [text.trim()] : []);
    },
    setNodeInitialExpressions(nodeId, texts, networkId) {
      // Blank texts keep their place in the list, as dropping one would shift those after it; null
      // or nothing clears the list.
      const trimmed = (texts ?? []).map((text) => text.trim());
      setInitialExpressions(nodeId, networkId, 'expressions', trimmed);
    },
    setNodeInitialProbabilities(nodeId, rows, networkId) {
      // Given rows replace the first step's expressions. Null clears the rows and leaves the
      // expressions alone.
      editFirstStep(nodeId, networkId, 'probabilities', {
        initialProbabilities: rows ?? undefined,
        // A rolled-up node may have had an expression there.
        ...(rows && { initialExpressions: undefined }),
      });
    },
    setNodePosition(nodeId, position) {
      redraw((network) => withShownNode(network, nodeId, (node) => withPosition(node, position)));
    },
    setNodeVisible(nodeId, visible) {
      redraw((network) => withShownNode(network, nodeId, (node) => withVisibility(node, visible)));
    },
    hideNodes(nodeIds) {
      // Ids that name no node of the active network have no effect.
      const chosen = new Set(nodeIds);
      redraw((network) => ({
        ...network,
        nodes: network.nodes.map((node) => (chosen.has(node.id) ? withVisibility(node, false) : node)),
      }));
    },
    // Hidden nodes count in the network's order. With three hidden, a limit of 2 shows the first
    // two, 0 shows none, and without a limit all three appear.
    showAllNodes(limit = Number.POSITIVE_INFINITY) {
      redraw((network) => {
        const hidden = network.nodes.filter(isHidden);
        // A negative limit shows all of them; passed to slice, -1 would instead leave out the
        // last.
        const shown = new Set(limit >= 0 ? hidden.slice(0, limit) : hidden);
        if (!shown.size) return network;
        const nodes = network.nodes.map((node) => (shown.has(node) ? withVisibility(node, true) : node));
        return { ...network, nodes };
      });
    },
  };
}

/**
 * Two ways to a new type: a simulated node whose expression is still allowed keeps its table and
 * gets the type's default states, and otherwise the node starts anew. The caller learns which by
 * keepsTable, as answers are archived in the second case.
 */
function retypedModel(model: Model, networkId: string, node: Node, type: NodeType) {
  const { table = {} } = node.configuration;
  const staysSimulated = isSimulationNode(node) && NODE_TYPES[type].canSimulate;
  const keepsTable =
    staysSimulated && table.type === 'Expression' && isAllowedExpression(table.expressions?.[0], type);
  const changed = withNetwork(model, networkId, (network) => {
    if (!keepsTable) return withNodeOfType(network, node, type);
    const retyped = withConfiguration(node, { type, states: NODE_TYPES[type].defaultStates() });
    // Finds the node by identity, so it has to be the object that stands in this very model.
    const nodes = network.nodes.map((each) => (each === node ? retyped : each));
    // The child tables are fitted to the new states with the network from before the change as the
    // other side of the comparison.
    return conformChildTables({ ...network, nodes }, node.id, network);
  });
  return { model: changed, keepsTable };
}

/** Whether nodes of the type may be defined by the expression's function; all may before the catalogue is there. */
function isAllowedExpression(expression = '', type: NodeType) {
  const catalogue = functionsMeta();
  // Poisson(3) gives the token Poisson; if the type's functions list Normal alone, no token
  // matches and the expression may not stay.
  const token = parseExpressionCall(wrapArithmetic(expression))?.token;
  if (!catalogue) return true;
  const names = catalogue.nodeTypes[type]?.functions ?? [];
  return names.some((name) => catalogue.functions[name]?.token === token);
}

function withShownNode(network: Network, nodeId: string, change: (node: Node) => Node): Network {
  const node = nodeOf(network, nodeId);
  const changed = node && change(node);
  // Returns the network itself for a missing node or one that came back unchanged, on which redraw
  // relies to skip the update.
  if (!changed || changed === node) return network;
  return { ...network, nodes: network.nodes.map((each) => (each === node ? changed : each)) };
}

function isHidden({ graphics }: Node) {
  // A node without graphics or without the flag counts as shown; an explicit false is what hides
  // it.
  return graphics?.visible === false;
}

function withVisibility(node: Node, visible: boolean): Node {
  // True when the node is already as wanted: a shown node gives false !== true and comes back as
  // the same object.
  if (isHidden(node) !== visible) return node;
  // The flag is taken off for a shown node rather than set to true, while position and other
  // graphics stay.
  const { visible: _visible, ...graphics } = node.graphics ?? {};
  return { ...node, graphics: visible ? graphics : { ...graphics, visible: false } };
}
