/*
 * Finds what is wrong with the table of each node in a network, keeping labelled parents that are
 * read as numbers apart from the rest. A grid is first checked for whether it may exist, then for
 * stale tests, unfilled columns and sums; a formula goes to the expression checks and those on an
 * expert's answers. Answers are kept for each engine, by network object and below that by node
 * object, beside a list of what they were found from. Whatever a new check reads must be in that
 * list, or an edit can leave an old answer standing.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import {
  isContinuousNode,
  isSimulationNode,
  stateCount,
  timeRoleOf,
} from '../../../common/document/nodePredicates';
import { nodeParents, parentStates, statePositions } from '../../../common/document/parentCombinations';
import { bigNumberWords, isTableTooLarge, nodeTableCellCount } from '../../../common/document/tableSize';
import { wrapArithmetic } from '../../../common/expressions/expressionCall';
import { lostParents, unaskedStates } from '../../model/elicitation/unaskedStates';
import { normalisedColumn, unevenColumns } from '../../model/tables/normalisedShares';
import { isRankedWithParents } from '../../model/tables/rankedTables';
import { recordedForm } from '../../model/tables/recordedTables';
import { isComputedNode } from '../../model/tables/tableForm';
import { numericFunctionReading } from '../expressions/statisticReaders';
import { networkIndex } from './networkIndex';
import type { CheckedNode, NodeCheckContext } from './nodeCheckContext';
import { checkNodeExpressions } from './nodeExpressionProblems';
import { PROBLEM_TEXTS } from './problemTexts';
import { type NetworkProblem, onNode } from './problemTypes';
import { checkStaleTests } from './staleConditions';

interface NodeProblems {
  /** Labelled parents read as numbers. */
  numericReads: NetworkProblem[];
  /**
   * Whatever else is found in the node: missing states, and problems of its grid or formula.
   */
  table: NetworkProblem[];
}

/**
 * An answer with what it rests on. It is used again only if a new list of reads has the same
 * entries in the same order.
 */
interface Remembered {
  /** The names in the node's texts. */
  names: readonly string[];
  /** Everything that the problems were found from. */
  reads: readonly unknown[];
  problems: NodeProblems;
}

/**
 * The keys are the objects themselves, held weakly, so an entry can go once its node or network is
 * dropped elsewhere. An edit has to make a new object: a node changed in place would be given its
 * old answer.
 */
const memory = () => ({
  nodes: new WeakMap<Node, Remembered>(),
  networks: new WeakMap<Network, Pick<Remembered, 'reads'> & { problems: NodeProblems[] }>(),
});

/** For each engine, as an analysis may run on another one than its model. */
const remembered = { dd: memory(), sampled: memory() };
const rememberedOf = ({ dd }: NodeCheckContext) => remembered[dd ? 'dd' : 'sampled'];

/** Those of each node. After an edit most networks are the same, and none of their nodes is looked at. */
export function problemsOfNodes(context: NodeCheckContext): NodeProblems[] {
  const { model, network, functions, linkedNames } = context;
  // Flattens the linked names into a single list of the form id, name, value, name, value. A map
  // built afresh around the same values then still counts as the same in isSameList.
  const passed = [...(linkedNames ?? [])].flatMap(([id, names]) => [id, ...[...names].flat()]);
  const reads = [functions, linkedNames && model.links, ...passed];
  const before = rememberedOf(context).networks.get(network);
  if (before && isSameList(before.reads, reads)) return before.problems;
  const problems = network.nodes.map((node) => nodeProblems(context, node));
  rememberedOf(context).networks.set(network, { reads, problems });
  return problems;
}

function isSameList(a: readonly unknown[], b: readonly unknown[]) {
  // Entries are compared by identity, so an equal copy counts as changed, which costs a check but
  // keeps no old answer. Without the length, [x] would pass for the same as [x, y].
  return a.length === b.length && a.every((each, i) => each === b[i]);
}

/** What is said of an unknown name depends on the names of all nodes, that of a missing link on all links. */
const DEPEND_ON_ALL = ['expr.dangling-parent', 'expr.unlinked-parent'];

/** A node is checked again only when it, or something that its table reads, has changed. */
function nodeProblems(context: NodeCheckContext, node: Node): NodeProblems {
  const { model, network, functions, linkedNames } = context;
  const { nodeById, linksInto } = networkIndex(network);
  const links = linksInto.get(node.id) ?? [];
  const { nodes } = rememberedOf(context);
  const before = nodes.get(node);
  // The node object is the same as before, so its texts are too and need no second search.
  const names = before?.names ?? namesIn(node);
  const ownLinkedNames = linkedNames?.get(node.id);
  // A name that fits no node stays in the list as undefined, so adding a node with that id changes
  // the list. Parents are in it as objects, so a parent with new states changes it too.
  const reads = [
    functions,
    network.id,
    network.kind,
    ownLinkedNames && model.links,
    ownLinkedNames && [...ownLinkedNames.keys()].join(),
    ...(ownLinkedNames?.values() ?? []),
    ...links,
    ...links.map(({ parent }) => nodeById.get(parent)),
    ...names.map((name) => nodeById.get(name)),
  ];
  // The reads hold only this node's surroundings, not all nodes and links. While a problem of this
  // kind stands, the node is therefore checked anew for each new network object.
  const isSettled = !before?.problems.table.some(({ code }) => DEPEND_ON_ALL.includes(code));
  if (before && isSettled && isSameList(before.reads, reads)) return before.problems;
  // Several links may come from the same parent. The checks get that parent once, but all of its
  // links.
  const parents = [...new Set(links.map(({ parent }) => nodeById.get(parent)!))];
  const checked = { node, parents, links };
  const problems = { numericReads: checkNumericReads(checked), table: checkTable(context, checked) };
  nodes.set(node, { names, reads, problems });
  return problems;
}

function namesIn({ configuration: { table } }: Node): string[] {
  // Takes every word, function names and quoted states included: `if(Rain == "Wet", 1, 0)` gives
  // if, Rain and Wet. A word too many costs at most a needless check, while a missed one could
  // keep an old answer. Empty entries give no words.
  const texts = [...(table?.expressions ?? []), ...(table?.partitions ?? [])];
  return [...new Set(texts.flatMap((text) => text?.match(/[A-Za-z_]\w*/g) ?? []))];
}

function checkTable(context: NodeCheckContext, checked: CheckedNode): NetworkProblem[] {
  const { node } = checked;
  const noStates: NetworkProblem = {
    code: 'node.no-states',
    severity: 'error',
    message: 'Node has no states or intervals defined.',
    ...onNode(node),
    target: { kind: 'config' },
  };
  // Over time these have their values from elsewhere, whatever their tables say.
  const isGiven = context.network.kind === 'dynamic' && ['input', 'forecast'].includes(timeRoleOf(node));
  // Missing states are told beside the problems of the table, and for given nodes as well;
  // simulation nodes are exempt.
  return [
    ...(isSimulationNode(node) || stateCount(node) ? [] : [noStates]),
    ...(isGiven
      ? []
      : isComputedNode(node)
        ? [
            ...checkNodeExpressions(context, checked),
            ...checkUnasked(context, checked),
            ...checkLostParents(context, checked),
          ]
        : checkGrid(context, checked)),
  ];
}

function checkGrid({ network }: NodeCheckContext, { node, parents, links }: CheckedNode): NetworkProblem[] {
  // Cuts the network down to the node, its parents and the links into it. The spread keeps the
  // kind, which checkGridPlace decides by, and the id, which the fixes carry.
  const over: Network = { ...network, nodes: [...parents, node], links: [...links] };
  const misplaced = checkGridPlace(over, node);
  // A grid that can't stay is reported alone. This also spares the later checks from going through
  // the columns of one that is too large.
  if (misplaced.length) return misplaced;
  return [...checkStaleTests(over, node), ...checkUnfilled(over, node), ...checkColumns(over, node)];
}

/** Why the node cannot keep a grid. `network`: the node with its parents. */
function checkGridPlace(network: Network, node: Node): NetworkProblem[] {
  const parents = nodeParents(network, node);
  const isDynamic = network.kind === 'dynamic';
  const found: [code: string, message: string][] = [];
  if (!isDynamic && parents.some(isSimulationNode))
    found.push(['npt.sim-parent', PROBLEM_TEXTS.simulationParent]);
  // Applies over time only, and the first such parent is named for all of them. Simulation parents
  // are passed over here, and the test above reports them only in a network that is not over time.
  const ofNumbers =
    isDynamic && parents.find((parent) => isContinuousNode(parent) && !isSimulationNode(parent));
  if (ofNumbers)
    found.push(['npt.interval-parent', PROBLEM_TEXTS.intervalParent(ofNumbers.name || ofNumbers.id)]);
  if (isTableTooLarge(network, node))
    found.push(['npt.too-large', PROBLEM_TEXTS.tooLarge(bigNumberWords(nodeTableCellCount(network, node)))]);
  // Several reasons can hold at once, such as a simulation parent and too many cells. Each becomes
  // an error of its own with the same button.
  return found.map(([code, message]) => ({
    code,
    severity: 'error',
    message,
    ...onNode(node),
    target: { kind: 'npt' },
    fix: { kind: 'to-expression', label: 'Convert to Expression', networkId: network.id, nodeId: node.id },
  }));
}

/** Columns that came with a parent's new state, or had to make room, and wait for numbers. */
function checkUnfilled(network: Network, node: Node): NetworkProblem[] {
  const { table, input } = node.configuration;
  const [first, ...others] = table?.unfilled ?? [];
  // Compared with undefined because 0 is a valid column, the first one. Nodes with `input` are
  // skipped here as in checkColumns.
  if (first === undefined || input) return [];
  return [
    {
      code: 'npt.unfilled-column',
      severity: 'warning',
      message: PROBLEM_TEXTS.unfilledColumn(columnWords(network, node, first), others.length),
      ...onNode(node),
      target: { kind: 'npt' },
    },
  ];
}

/** States of parents that nobody told the expert of whose answers made the formula. */
function checkUnasked({ network }: NodeCheckContext, { node }: CheckedNode): NetworkProblem[] {
  const [first, ...others] = unaskedStates(network, node);
  if (!first) return [];
  const { parent, state } = first;
  return [
    {
      code: 'npt.unasked-state',
      severity: 'warning',
      message: PROBLEM_TEXTS.unaskedState(parent.name || parent.id, state, others.length),
      ...onNode(node),
      target: { kind: 'npt' },
    },
  ];
}

/** A formula made from an expert's answers that has lost a parent. */
function checkLostParents({ network }: NodeCheckContext, { node }: CheckedNode): NetworkProblem[] {
  if (!lostParents(network, node).length) return [];
  return [
    {
      code: 'npt.lost-parent',
      severity: 'warning',
      message: PROBLEM_TEXTS.lostParent,
      ...onNode(node),
      target: { kind: 'npt' },
    },
  ];
}

/** Columns of typed probabilities that the calculation scales, or can't use. */
function checkColumns(network: Network, node: Node): NetworkProblem[] {
  const { table = {}, input } = node.configuration;
  const { probabilities = [], typed = [], cellRefs = {} } = table;
  // Constants that changed may hide that a column was never filled in, or leave no room for each other.
  const rows = unevenColumns(probabilities).length ? probabilities : typed;
  const uneven = input ? [] : unevenColumns(rows);
  if (!uneven.length) return [];
  const sums = uneven.map((column) => rows.reduce((sum, row) => sum + row[column], 0));
  // A column of zeros goes before one that is merely off. With uneven columns 1 and 4 and sums 0.9
  // and 0, `empty` is 1, so column 4 is named and the problem is an error. With sums 0.9 and 0.8
  // `empty` is -1, `place` becomes 0 and column 1 gets a warning.
  const empty = sums.indexOf(0);
  const place = Math.max(0, empty);
  const text = empty < 0 ? PROBLEM_TEXTS.unevenColumn : PROBLEM_TEXTS.emptyColumn;
  // Only columns for which normalisedColumn gives a result go into the fix. Cell references are
  // looked up as "row,column", both from 0.
  const columns = uneven.filter((column) =>
    normalisedColumn(
      rows.map((row) => row[column]),
      rows.map((_, row) => cellRefs[`${row},${column}`]),
    ),
  );
  // Ranked tables with parents and grids with a recorded form get the message without the button,
  // as does a table where no column can be normalised.
  const isTyped = !isRankedWithParents(network, node) && !recordedForm(network, node);
  const { id: networkId } = network;
  return [
    {
      code: empty < 0 ? 'npt.uneven-column' : 'npt.empty-column',
      severity: empty < 0 ? 'warning' : 'error',
      message: text(columnWords(network, node, uneven[place]), sums[place], uneven.length - 1),
      ...onNode(node),
      target: { kind: 'npt' },
      ...(isTyped &&
        columns.length && {
          fix: { kind: 'normalise', label: 'Normalise', networkId, nodeId: node.id, columns },
        }),
    },
  ];
}

/** " where Rain = Wet and Wind = Low", or nothing without parents. */
export function columnWords(network: Network, node: Node, column: number): string {
  const parents = parentStates(network, node);
  // Positions and parents share one order, so entry i of one belongs to entry i of the other.
  // Positions 1 and 0 with Rain (Dry, Wet) and Wind (Low, High) give the example above.
  const words = statePositions(column, parents).map(
    (state, i) => `${parents[i].name || parents[i].id} = ${parents[i].states[state]}`,
  );
  return words.length ? ` where ${words.join(' and ')}` : '';
}

function checkNumericReads({ node, parents }: CheckedNode): NetworkProblem[] {
  const labelled = parents.filter(({ configuration }) => configuration.type === 'Labelled');
  // A grid leaves here even if its table still holds expressions.
  if (!labelled.length || !isComputedNode(node)) return [];
  const found = new Map<string, NetworkProblem>();
  for (const [index, expression] of (node.configuration.table?.expressions ?? []).entries())
    for (const parent of labelled) {
      const reader = numericFunctionReading(wrapArithmetic(expression ?? ''), parent.id);
      // The same function on the same parent is told once, at the first expression that has it. If
      // three expressions all read the mean of Rain, the target has index 0.
      const key = `${reader} ${parent.id}`;
      if (!reader || found.has(key)) continue;
      found.set(key, {
        code: 'expression.labelled-numeric',
        severity: 'error',
        message: PROBLEM_TEXTS.labelledNumeric(node.name || node.id, reader, parent.name || parent.id),
        ...onNode(node),
        target: { kind: 'expression', index },
      });
    }
  return [...found.values()];
}
