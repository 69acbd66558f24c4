/*
 * Checks which short form a node's table is given and what that form contains. The helpers build a
 * small network with the child as its first node and the parents p0, p1 and so on after it, and
 * the summary is always taken of that first node. Several tests change the network or table and
 * summarise again, to show which change matters and which does not.
 */
import { expect, test } from 'vitest';
import type { Network, Node } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { nodeDefinitionSummary } from './nodeDefinition';

/**
 * Counts up from the character code of "a", so three states are a, b and c.
 */
const letters = (count: number) => Array.from({ length: count }, (_, i) => String.fromCharCode(97 + i));

/**
 * The name is the id in capitals, which lets the tests tell the two apart: a table refers to p0, a
 * summary shows P0.
 */
function node(id: string, states: string[], table?: NodeTable): Node {
  return { id, name: id.toUpperCase(), configuration: { type: 'Labelled', states, table } };
}

/**
 * The child has to stay first, because summary reads nodes[0]. The numbers in parents are the
 * state counts, in the order of the links.
 */
function family(table: NodeTable, { states = 2, parents = [] as number[] } = {}): Network {
  const ids = parents.map((_, i) => `p${i}`);
  return {
    id: 'net',
    name: 'Net',
    nodes: [node('child', letters(states), table), ...ids.map((id, i) => node(id, letters(parents[i])))],
    links: ids.map((parent) => ({ parent, child: 'child' })),
  };
}

const summary = (network: Network) => nodeDefinitionSummary(network.nodes[0], network);
/**
 * One row for each state and one column for each parent combination; with equal shares of 1 / rows
 * each column adds up to one.
 */
const grid = (rows: number, columns: number): NodeTable => ({
  type: 'Manual',
  probabilities: Array.from({ length: rows }, () => Array(columns).fill(1 / rows)),
});

// The cases lie on both sides of the limits: 3 × 4 = 12 columns are still a grid, while 13 columns
// or 13 states leave only the summary.
test.each([
  [5, [], 1, 'manual-prior'],
  [5, [3, 4], 12, 'manual-grid'],
  [5, [13], 13, 'manual-summary'],
  [13, [2], 2, 'manual-summary'],
])('a grid of %i states under parents of %j states', (states, parents, columns, kind) => {
  expect(summary(family(grid(states, columns), { states, parents })).kind).toBe(kind);
});

test('the columns of a grid are named with the last parent changing fastest', () => {
  // Parents of two and three states make six columns, and the first parent keeps its state for
  // three of them.
  const found = summary(family(grid(2, 6), { parents: [2, 3] }));
  expect(found).toMatchObject({ colLabels: ['a · a', 'a · b', 'a · c', 'b · a', 'b · b', 'b · c'] });
});

test('a grid stays one after a mere look at its expression form', () => {
  // The mode differs from the type in both tables, and the type decides.
  expect(summary(family({ ...grid(2, 1), mode: 'expression' })).kind).toBe('manual-prior');
  expect(summary(family({ type: 'Expression', expressions: ['Normal(0, 1)'], mode: 'manual' })).kind).toBe(
    'expression',
  );
});

test('a partitioned table lists its first eight cells, each at its own state', () => {
  // The second of twelve expressions is blank, so eleven cells are filled: eight are listed and
  // three are counted as more.
  const expressions = letters(12).map((letter) => (letter === 'b' ? '' : `Normal(${letter}, 1)`));
  const table: NodeTable = { type: 'Partitioned', partitions: ['p0'], expressions };
  const network = family(table, { parents: [12] });
  const found = summary(network);
  expect(found).toMatchObject({ on: ['P0'], more: 3 });
  // The eighth filled cell sits at index 8 because of the blank one, so its state is i and not h.
  expect(found.kind === 'partitioned' && found.cells.at(-1)).toEqual({ combo: 'i', expr: 'Normal(i, 1)' });
  // The simulated mark must not turn a partitioned table into a plain expression.
  network.nodes[0].configuration.simulated = true;
  expect(summary(network)).toEqual(found);
});

test('a table written from expert answers says so until it is edited', () => {
  const table = grid(2, 1);
  // The mark repeats the probabilities as JSON, so the edit further down makes the two differ and
  // the count of answers disappears.
  const elicitation = { answers: [{}, {}], compiled: `manual:${JSON.stringify(table.probabilities)}` };
  const elicited = { ...table, elicitation } as unknown as NodeTable;
  expect(summary(family(elicited))).toMatchObject({ kind: 'manual-prior', elicited: 2 });
  const edited = { ...elicited, probabilities: [[0.4], [0.6]] };
  expect(summary(family(edited))).not.toHaveProperty('elicited');
});

test('a formula written from expert answers shows as their table, also without the grid calculated from it', () => {
  const formula = 'MultinomialLogit(-1 + p0)';
  const elicitation = { answers: [{}], compiled: formula };
  const elicited = { type: 'Expression', expressions: [formula], elicitation } as unknown as NodeTable;
  // The table has no probabilities, so the three columns must come from the parent's three states.
  const shown = { kind: 'manual-summary', parentNames: ['P0'], states: 2, cols: 3, elicited: 1 };
  expect(summary(family(elicited, { parents: [3] }))).toEqual(shown);
  const edited = { ...elicited, expressions: ['MultinomialLogit(2)'] };
  expect(summary(family(edited, { parents: [3] })).kind).toBe('expression');
});

test('a Boolean function is told in words, with the states that count as true and without lost parents', () => {
  // No node has the id "gone", so the text counts three inputs and not four.
  const boolean = { fn: 'mfromn' as const, m: 2, parentIds: ['p0', 'gone', 'p1', 'p2'] };
  const network = family({ ...grid(2, 8), mode: 'boolean', boolean }, { parents: [2, 2, 2] });
  for (const each of network.nodes) each.configuration.type = 'Boolean';
  // This is p0. With the states No and Yes it is shown by name alone, while P1 and P2 need their
  // state b spelled out.
  network.nodes[1].configuration.states = ['No', 'Yes'];
  expect(summary(network)).toEqual({ kind: 'boolean', text: 'At least 2 of 3: P0, P1 = b, P2 = b' });
  // Without an input nothing is written from it.
  const expressions = ['Comparative(if(or(p0), "a", "b"))'];
  const chosen = { type: 'Expression' as const, expressions, mode: 'boolean' as const };
  // With no parent ids the function does not count as having written the table, and the formula is
  // shown in spite of the boolean mode.
  network.nodes[0].configuration.table = { ...chosen, boolean: { fn: 'or', parentIds: [] } };
  expect(summary(network)).toMatchObject({ kind: 'expression', lines: expressions });
});

test('a node that reads its own past is not given by itself', () => {
  const network = family(grid(2, 2));
  // The only link leads from the child to itself one step back. The network must also be dynamic,
  // or the lag would not be added to the name.
  Object.assign(network, { kind: 'dynamic', links: [{ parent: 'child', child: 'child', lag: 1 }] });
  expect(summary(network)).toMatchObject({ parentNames: ['CHILD (t−1)'] });
});
