/*
 * Gives nodes their expressions and probability tables. What a call lists per column or per state
 * follows the order in which the call gave the states, while the store may keep another order, so
 * `statesAsGiven` and `inColumnOrder` translate before anything is written. The input is checked
 * in full first, and a refusal carries the labels that the next attempt needs, in the order
 * expected. After writing, the node is read again and compared with what was sent.
 */
import type { Network, Node } from '../../../common/document/documentTypes';
import { isSimulationNode, stateCount } from '../../../common/document/nodePredicates';
import { isCategoricalType, isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import {
  linkedParents,
  type ParentEntry,
  parentCombinationCount,
  parentCombinations,
  parentStates,
  partitionableParents,
  statePositions,
} from '../../../common/document/parentCombinations';
import { joinCall, parseExpressionCall } from '../../../common/expressions/expressionCall';
import { unquoteState } from '../../../common/expressions/quotedStates';
import { grouped } from '../../../common/text/countTexts';
import { functionsMeta } from '../../model/bridge/functionsCatalogue';
import { useModelStore } from '../../model/store/modelStore';
import { stateLiteralExpression } from '../../model/tables/clauseRules';
import { isRankedWithParents } from '../../model/tables/rankedTables';
import { classifyTableForm } from '../../model/tables/tableForm';
import { textOf, textsOf } from '../turn/toolArguments';
import type { ToolArguments } from '../turn/toolTypes';
import {
  type Edited,
  EditRefusal,
  ensure,
  type GivenStates,
  namedNode,
  networkNow,
  nodeNow,
  statesAsGiven,
  statesOf,
} from './editReading';
import { findNodeInNetwork, labelOf } from './nodeLookup';

/** So many expressions, or columns of numbers, can be given in one operation. */
export const MOST_COLUMNS = 200;

export function setExpression(operation: ToolArguments, networkId: string): Edited {
  const node = namedNode(networkId, operation.node);
  const text = textOf(operation.expression);
  ensure(text, 'Give the expression.');
  const expressions = [asExpression(text, node)];
  const store = useModelStore.getState();
  store.setNodeExpression(node.id, expressions, networkId);
  store.markExprNodeChosen(node.id);
  ensure(
    hasExpressions(nodeNow(networkId, node.id), 'Expression', expressions),
    'The expression was not set (this network is generated, or locked).',
  );
  return { done: `set the expression of "${labelOf(node)}"` };
}

export function setPartitioned(operation: ToolArguments, networkId: string, given: GivenStates): Edited {
  const node = namedNode(networkId, operation.node);
  const label = labelOf(node);
  const parents = chosenParents(textsOf(operation.partition_by), node, networkId);
  const count = parentCombinationCount(parents);
  // Two parents with 3 and 4 states make 12 combinations. This is checked before the texts are
  // counted, so that no one is asked for more expressions than one call can hold.
  ensure(
    count <= MOST_COLUMNS,
    `These parents have ${grouped(count)} combinations, and at most ${MOST_COLUMNS} expressions can be given. Partition on fewer parents.`,
  );
  const texts = textsOf(operation.expressions);
  // The combinations are labelled in the order of the call and not in that of the table, because
  // the texts are read in that order below.
  ensure(
    texts.length === count && texts.every((text) => text),
    `Give exactly ${count} expressions, one for each combination below, in this order.`,
    { combinations: combinationLabels(parentsAsGiven(parents, given)) },
  );

  const ids = parents.map(({ id }) => id);
  const expressions = inColumnOrder(texts, parents, given).map((text) => asExpression(text, node));
  const store = useModelStore.getState();
  // The partitions are set before the expressions, which stand one for each combination of them.
  store.setPartitions(node.id, ids, undefined, networkId);
  store.setPartitionExpressions(node.id, expressions, networkId);
  store.markExprNodeChosen(node.id);
  const written = nodeNow(networkId, node.id);
  ensure(
    hasExpressions(written, 'Partitioned', expressions) &&
      written?.configuration.table?.partitions?.join() === ids.join(),
    'The expressions were not set (this network is generated, or locked).',
  );
  return { done: `partitioned "${label}" on ${parents.map(labelOf).join(', ')}` };
}

export function setTable(operation: ToolArguments, networkId: string, given: GivenStates): Edited {
  const network = networkNow(networkId);
  const node = namedNode(networkId, operation.node);
  const label = labelOf(node);
  checkTypedTable(network, node);
  const parents = parentStates(network, node);
  const states = statesOf(node);
  // Throws when an earlier operation of the call tried to give this node states that it didn't
  // get.
  const told = statesAsGiven(node.id, states, given);
  const shares = sharesOf(operation.probabilities, parentsAsGiven(parents, given), told);

  const store = useModelStore.getState();
  // A table of another form is turned into a manual one first. It must be read again afterwards,
  // since `node` was looked up before this.
  if (classifyTableForm(network, node).storedForm !== 'manual')
    store.setTableType(node.id, 'Manual', networkId);
  const { probabilities = [] } = nodeNow(networkId, node.id)?.configuration.table ?? {};
  const columns = parentCombinationCount(parents);
  // The stored table has a row for each state and a column for each combination of parent states;
  // without parents there is one column.
  ensure(
    probabilities.length === states.length && probabilities[0]?.length === columns,
    'The table could not be sized for this node; open its table to check it.',
  );
  // One row given for all is repeated for each column. The repeats are the same array, which is
  // fine as long as they are only read.
  const each = shares.length === columns ? shares : new Array<number[]>(columns).fill(shares[0]);
  const ordered = inColumnOrder(each, parents, given);
  // Turns one row per column into one row per state. If the table has False, True and the call
  // gave True, False, then the given row 0.3, 0.7 puts 0.7 under False and 0.3 under True.
  const grid = states.map((state) => ordered.map((column) => column[told.indexOf(state)]));
  store.pasteNpt(node.id, 0, 0, grid, networkId);
  const written = nodeNow(networkId, node.id)?.configuration.table?.probabilities;
  ensure(
    grid.every((row, i) => row.every((value, j) => written?.[i]?.[j] === value)),
    'The table was not filled (this network is generated, or locked).',
  );
  return { done: `filled the table of "${label}"` };
}

/** As the expression editor writes what is typed: a state by itself is one that the node is always in. */
function asExpression(text: string, node: Node): string {
  // Tried first, so a text that is both a state and something else is taken as the state.
  const state = unquoteState(text) ?? text;
  if (isDiscreteNode(node) && statesOf(node).includes(state)) return stateLiteralExpression(state);
  const call = parseExpressionCall(text);
  const known = Object.values(functionsMeta()?.functions ?? {});
  // While no functions are known, any call is accepted as it stands. Once they are, a call of an
  // unknown function is wrapped like plain arithmetic: "a + b" becomes the one argument of
  // Arithmetic, or of Comparative for a categorical node.
  if (call && (!known.length || known.some(({ token }) => token === call.token))) return text;
  return joinCall(isCategoricalType(node) ? 'Comparative' : 'Arithmetic', [text]);
}

function hasExpressions(node: Node | undefined, type: 'Expression' | 'Partitioned', expressions: string[]) {
  const { table } = node?.configuration ?? {};
  return table?.type === type && table.expressions?.join('\n') === expressions.join('\n');
}

/** The parents that are to be partitioned on, in the order given. */
function chosenParents(references: string[], node: Node, networkId: string): ParentEntry[] {
  const network = networkNow(networkId);
  const candidates = partitionableParents(network, node).map(withLabel);
  const help = { can_partition_on: candidates.map(({ name }) => name) };
  const chosen = references.map((reference) => {
    const found = findNodeInNetwork(network, reference);
    if (found && 'error' in found) throw new EditRefusal(found.error, help);
    const parent = candidates.find(({ id }) => id === found?.node.id);
    ensure(
      parent,
      `"${reference}" is not a discrete parent of "${labelOf(node)}", so it cannot be partitioned on.`,
      help,
    );
    return parent;
  });
  ensure(chosen.length, 'Name the parents to partition on.', help);
  // A parent named once by name and once by id is the same object from `candidates`, so the set
  // drops the repeat and keeps the first place.
  return [...new Set(chosen)];
}

/** Whether numbers can stand in the node's table at all. */
function checkTypedTable(network: Network, node: Node): void {
  const label = labelOf(node);
  ensure(
    isDiscreteNode(node) && !isSimulationNode(node),
    `"${label}" is numeric: give it an expression instead.`,
  );
  // A parent that is simulated or has no states offers no fixed columns to type numbers into.
  const numeric = linkedParents(network, node).find(
    (parent) => isSimulationNode(parent) || !stateCount(parent),
  );
  // The message is built even when no such parent was found, so `numeric` has to be tested inside
  // it.
  ensure(
    !numeric,
    `"${numeric && labelOf(numeric)}" is a numeric parent, so the table cannot be typed in. Use an expression.`,
  );
  ensure(
    !isRankedWithParents(network, node),
    `"${label}" is a Ranked node with parents, so its table is its expression. Use set_expression (a TNormal of a weighted mean of its parents, for example).`,
  );
}

/** Each row made to add up to 1. One row may stand for all columns. */
function sharesOf(given: unknown, parents: ParentEntry[], states: string[]): number[][] {
  const rows = (given ?? []) as number[][];
  const columns = parentCombinationCount(parents);
  // A single row is accepted however many columns there are. With 240 columns, two rows are
  // refused without listing the columns; with 12, the refusal names all of them.
  if (rows.length !== 1 && rows.length !== columns) {
    ensure(
      columns <= MOST_COLUMNS,
      `This table has ${grouped(columns)} columns, too many to give a row for each. Give one row for all, or an expression.`,
      { states },
    );
    throw new EditRefusal(
      'Give one row of probabilities for each column below, in this order (or one row for all).',
      { columns: parents.length ? combinationLabels(parents) : ['(no parents: one column)'], states },
    );
  }
  return rows.map((row) => {
    ensure(row.length === states.length, `Each row needs ${states.length} numbers, one per state.`, {
      states,
    });
    // This also stops NaN, for which the comparison is false.
    ensure(
      row.every((value) => value >= 0),
      'Probabilities cannot be negative.',
    );
    // Weights are welcome: 2, 1, 1 becomes 0.5, 0.25, 0.25. A row of zeros has nothing to divide
    // by, and a sum that overflows to infinity would turn the shares into zeros or NaN.
    const total = row.reduce((sum, value) => sum + value, 0);
    ensure(total > 0 && Number.isFinite(total), 'A row needs a positive total.');
    return row.map((value) => value / total);
  });
}

/**
 * Only the states within each parent are reordered; the parents keep their order.
 */
function parentsAsGiven(parents: ParentEntry[], given: GivenStates): ParentEntry[] {
  return parents.map((parent) => ({ ...parent, states: statesAsGiven(parent.id, parent.states, given) }));
}

/** What the call gives for each combination of the parents' states, in the order of the table's columns. */
function inColumnOrder<T>(list: T[], parents: ParentEntry[], given: GivenStates): T[] {
  const told = parentsAsGiven(parents, given);
  return list.map((_, column) => {
    const positions = statePositions(column, parents);
    // Counts up the place in the call's list, the last parent varying fastest. Say the first
    // parent has the states low, high but was given as high, low, and the second has three states
    // in unchanged order. The column at positions 0, 1 (low, second state) then has the place (0 *
    // 2 + 1) * 3 + 1 = 4. `statesAsGiven` has made sure that both lists hold the same states, so
    // `indexOf` finds each.
    const place = told.reduce(
      (before, { states }, i) => before * states.length + states.indexOf(parents[i].states[positions[i]]),
      0,
    );
    return list[place];
  });
}

function combinationLabels(parents: ParentEntry[]): string[] {
  return parentCombinations(parents.map(withLabel)).map(({ label }) => label);
}

/**
 * Makes a copy, so that the entry passed in keeps its own name.
 */
function withLabel(parent: ParentEntry): ParentEntry {
  return { ...parent, name: labelOf(parent) };
}
