/*
 * Carries what tables say about a node's states along when those states are reordered, added or
 * removed. The old and new state lists are compared once, and the resulting moves then serve the
 * node itself and its children. For each table the elicitation is settled first, then the lists
 * and expressions beside the grid, and last the grid is carried over. Putting true-first Boolean
 * nodes into the order false, true runs through the same path, one node at a time. Nodes are
 * copied, not altered in place, since the old network is read until the end.
 */
import { isTrueFirstBoolean } from '../../../common/document/booleanStates';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { AsymmetricFragment, NodeTable } from '../../../common/document/tableTypes';
import { quoteState } from '../../../common/expressions/quotedStates';
import { changeInSteps, changePlaces } from '../document/changePlaces';
import { tableMatchesElicitation, withMarksKept } from '../elicitation/elicitedTableMark';
import { answersInStates, elicitedOverStates } from '../elicitation/followedTables';
import { carriedTable } from './carriedGrids';
import { choiceModelAfter } from './choiceModels';
import { EXPRESSION_PLACES } from './expressionPlaces';
import { fitsFrame, gridFrame, gridInFrame, originsOf, sharesInStates } from './gridFrames';
import { movedCombinations, type StateMoves, stateMoves } from './stateMoves';

/**
 * Passed unchanged through all steps for one table: `before` gives the old states and counts that
 * stored lists are measured against, `after` the states they must end up with.
 */
interface StateChange {
  before: Network;
  after: Network;
  nodeId: string;
  /** Nothing when all states are others. */
  moves?: StateMoves;
}

/**
 * The network after states of a node changed places, came or went: what tables say by state stays with its state.
 * `before`: the network with the old states, under the names that they have now.
 */
export function moveNodeStates(before: Network, after: Network, nodeId: string): Network {
  const [old, states] = [before, after].map((network) => statesIn(network, nodeId));
  const moves = stateMoves(old, states);
  // With no moves and equal lists there is nothing to carry. The null character keeps the joined
  // texts apart: without it ['a', 'b'] and ['ab'] would look the same.
  if (!moves && old.join('\0') === states.join('\0')) return after;
  // Children count too, because their grids have columns by this node's states and their
  // partitions may name it.
  const children = new Set(after.links.filter(({ parent }) => parent === nodeId).map(({ child }) => child));
  return changePlaces(after, ['nodes.*'], (value) => {
    const node = value as Node;
    if (node.id !== nodeId && !children.has(node.id)) return node;
    return changePlaces(node, ['configuration.table'], (given) => {
      const table = given as NodeTable | undefined;
      if (!table) return table;
      const change = { before, after, nodeId, moves };
      // The elicitation must be brought up to date first: movedOwnLists checks the table against
      // it to decide how the current expression is moved.
      const lists = movedLists(node, elicitedAfter(node, table, change), change);
      return carriedTable(before, after, withTable(node, withMarksKept(table, lists)))!;
    });
  });
}

/** The table with what an expert said of the states, or of a parent's. */
function elicitedAfter(node: Node, table: NodeTable, { before, after, nodeId }: StateChange) {
  if (!table.elicitation) return table;
  // For a child only a parent's states have changed, so its own expressions need no reopening
  // here.
  if (node.id !== nodeId) return elicitedOverStates(before, after, node, nodeId);
  const [old, states] = [before, after].map((network) => statesIn(network, nodeId));
  const elicitation = answersInStates(table.elicitation, old, states);
  // A part of the table that always had a state which is gone is open again.
  const gone = old
    .filter((state) => !states.includes(state))
    .map((state) => `Comparative(${quoteState(state)})`);
  // So are all when no answer holds any more; the law of a grade still goes by the order.
  const isOpen =
    node.configuration.type !== 'Ranked' && !!table.elicitation.answers.length && !elicitation.answers.length;
  // The check uses the node with its old elicitation. If Mid goes from Low, Mid, High, only a text
  // that is exactly the Comparative of the quoted Mid is emptied; with `isOpen` every text is.
  const left = tableMatchesElicitation(node)
    ? changePlaces(table, ['expressions.*'], (text) => (isOpen || gone.includes(text as string) ? '' : text))
    : table;
  return { ...left, elicitation };
}

/** What the table says by state beside its grid. */
function movedLists(node: Node, table: NodeTable, change: StateChange): NodeTable {
  // Lists by the node's own states matter only for the changed node; partitions may name it in
  // either case, and a stash or former type has partitions of its own to go by.
  const own = node.id === change.nodeId ? movedOwnLists(table, change) : table;
  const inPartitions = (value: unknown) => movedPartitions(value, change);
  return changeInSteps(inPartitions(own) as NodeTable, [
    [['partitionStash', 'formerTypes.*.table', 'formerTypes.*.table.partitionStash'], inPartitions],
    [
      ['initialProbabilities'],
      (grid) => (change.moves ? movedFirstStep(grid as number[][], node, change) : grid),
    ],
  ]);
}

/**
 * The order of EXPRESSION_PLACES matters: its first place alone is moved with the `elicited` flag.
 */
const [CURRENT, ...OTHERS] = EXPRESSION_PLACES;

function movedOwnLists(table: NodeTable, { before, after, nodeId, moves }: StateChange): NodeTable {
  const [old, states] = [before, after].map((network) => statesIn(network, nodeId));
  const origins = originsOf({ states: old }, { states });
  // All 0 is told, and waits for numbers.
  const inStates = (shares: number[], names?: AsymmetricFragment['probRefs']) =>
    sharesInStates(shares, origins, names) ?? { shares: states.map(() => 0), names: [] };
  // A list whose length differs from the old number of states can't be matched to them and is left
  // as it is.
  const fits = (list: unknown): list is number[] => Array.isArray(list) && list.length === old.length;
  const node = after.nodes.find(({ id }) => id === nodeId)!;
  const elicited = tableMatchesElicitation(withTable(node, table));
  return changeInSteps(table, [
    [
      [CURRENT],
      (text) => (moves && typeof text === 'string' ? choiceModelAfter(text, moves, elicited) : text),
    ],
    [OTHERS, (text) => (moves && typeof text === 'string' ? choiceModelAfter(text, moves) : text)],
    [
      ['rules.rules.*.outcome.probs', 'rules.otherwise.probs'],
      (probs) => (fits(probs) ? inStates(probs).shares : probs),
    ],
    [
      ['asymmetric.fragments.*'],
      (value) => {
        const fragment = value as AsymmetricFragment;
        if (!fits(fragment.probs)) return fragment;
        const { probs, probRefs, typed } = fragment;
        // Shares and constant names move together, so that a name stays with its state. The names
        // are then filled up with null to one entry per new state.
        const { shares, names } = inStates(probs, probRefs);
        return {
          ...fragment,
          probs: shares,
          ...(probRefs && { probRefs: states.map((_, i) => names[i] ?? null) }),
          ...(typed && { typed: inStates(typed, probRefs).shares }),
        };
      },
    ],
  ]);
}

/** The expressions by partition; a new state has none yet. */
function movedPartitions(value: unknown, { before, nodeId, moves }: StateChange) {
  const { partitions = [] } = (value ?? {}) as NodeTable;
  if (!moves || !partitions.includes(nodeId)) return value;
  // The old counts are needed, as the texts still lie in the old combinations. A partition without
  // states counts as one, which keeps the product from becoming 0.
  const counts = partitions.map((id) => Math.max(1, statesIn(before, id).length));
  const total = counts.reduce((product, count) => product * count, 1);
  return changePlaces(value, ['expressions', 'initialExpressions'], (texts) => {
    // Partitions with 2 and 3 states need 6 texts; a list of another length is not touched.
    if (!Array.isArray(texts) || texts.length !== total) return texts;
    const places = movedCombinations(
      counts,
      partitions.map((id) => (id === nodeId ? moves : undefined)),
    );
    // If the second of these keeps only its last state and gains a new one, the places are 2,
    // undefined, 5, undefined: texts 2 and 5 stay, and the new state gets empty ones.
    return places.map((place) => (place === undefined ? '' : (texts as string[])[place]));
  });
}

/** The first step's table has parents of its own. */
function movedFirstStep(probabilities: number[][], node: Node, { before, after }: StateChange) {
  const { initialParents = [] } = node.configuration.table ?? {};
  // The links are replaced by ones from the initial parents, so that the frame spans their states
  // and not those of the usual parents.
  const [from, to] = [before, after].map((network) => {
    const links = initialParents.map((parent) => ({ parent, child: node.id }));
    return gridFrame({ ...network, links }, network.nodes.find(({ id }) => id === node.id) ?? node);
  });
  // A grid that doesn't fit the old frame is returned unchanged.
  return fitsFrame({ probabilities }, from)
    ? gridInFrame({ probabilities }, from, to).grid.probabilities
    : probabilities;
}

/** The model with the states of its Boolean nodes in the order false, true, on which comparisons rely. */
export function booleanStateOrder(model: Model): Model {
  return changePlaces(model, ['networks.*'], (value) => {
    const network = value as Network;
    // Each turn starts from the network that the last one returned, so a table below two such
    // nodes is carried twice.
    return network.nodes
      .filter(({ configuration: { type, states = [] } }) => type === 'Boolean' && isTrueFirstBoolean(states))
      .reduce((changed, { id }) => falseFirst(changed, id), network);
  });
}

function falseFirst(network: Network, nodeId: string): Network {
  const nodes = network.nodes.map((node) => {
    if (node.id !== nodeId) return node;
    // A reversed copy, as `network` must still show the old order when moveNodeStates compares the
    // two.
    const states = node.configuration.states!.toReversed();
    return { ...node, configuration: { ...node.configuration, states } };
  });
  return moveNodeStates(network, { ...network, nodes }, nodeId);
}

/**
 * A missing node and one without states both give an empty list.
 */
function statesIn({ nodes }: Network, nodeId: string): string[] {
  return nodes.find(({ id }) => id === nodeId)?.configuration.states ?? [];
}

function withTable(node: Node, table: NodeTable): Node {
  return { ...node, configuration: { ...node.configuration, table } };
}
