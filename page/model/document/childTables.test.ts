/*
 * Checks what becomes of a node's table when its parents or their states change. The cases build a
 * small model around node N, change its links or the states of A, and read N's table back. Most go
 * through setLinksAndConform; the one about states calls conformChildTables itself, because no
 * link changes there.
 */
import { expect, test } from 'vitest';
import type { Model, Node, ParentLink } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { childNetwork, nodeIn, nodeOf } from '../tables/testing/tableTestNetwork';
import { conformChildTables, setLinksAndConform } from './childTables';

/**
 * A lag of 0, like none, leaves the member out.
 */
const link = (parent: string, lag?: number): ParentLink => ({ parent, child: 'N', ...(lag && { lag }) });
/**
 * A has two states and B three, so the number of columns shows which parents a grid spans: 2 for
 * A, 3 for B, 6 for both.
 */
const modelOf = (table: NodeTable, parents: ParentLink[], more: Node[] = []): Model => {
  const nodes = [nodeOf('A', 'Labelled', ['a1', 'a2']), nodeOf('B', 'Labelled', ['b1', 'b2', 'b3']), ...more];
  return {
    networks: [childNetwork([...nodes, nodeOf('N', 'Boolean', ['False', 'True'], table)], parents)],
    dataSets: [],
  };
};
const relinked = (model: Model, links: ParentLink[]) =>
  nodeIn(setLinksAndConform(model, 'net', 'N', links).networks[0], 'N').configuration.table!;

/**
 * A row for each state of N and a column for each state of A. The keys of cellRefs are row and
 * column from 0, so "1,1" is True under a2.
 */
const grid: NodeTable = {
  type: 'Manual',
  probabilities: [
    [0.2, 0.8],
    [0.8, 0.2],
  ],
  cellRefs: { '1,1': 'k' },
};

// The last parent varies fastest. With B after A each old column stands three times in a row, and
// the reference under a2 lands in columns 3, 4 and 5. With B before A the pair 0.2, 0.8 comes
// three times, and a2 is in 1, 3 and 5.
test.each([
  ['last', [link('A'), link('B')], [0.2, 0.2, 0.2, 0.8, 0.8, 0.8], { '1,3': 'k', '1,4': 'k', '1,5': 'k' }],
  ['first', [link('B'), link('A')], [0.2, 0.8, 0.2, 0.8, 0.2, 0.8], { '1,1': 'k', '1,3': 'k', '1,5': 'k' }],
  ['a second time', [link('A'), link('A', 1)], [0.2, 0.2, 0.8, 0.8], { '1,2': 'k', '1,3': 'k' }],
  ['in place of another', [link('B')], [0.5, 0.5, 0.5], undefined],
  [
    'with another at once',
    [link('B'), link('A'), link('A', 1)],
    [0.2, 0.2, 0.8, 0.8, 0.2, 0.2, 0.8, 0.8, 0.2, 0.2, 0.8, 0.8],
    Object.fromEntries([2, 3, 6, 7, 10, 11].map((column) => [`1,${column}`, 'k'])),
  ],
])('a parent linked %s', (_place, links, row, cellRefs) => {
  const table = relinked(modelOf(grid, [link('A')]), links);
  expect([table.probabilities![0], table.cellRefs]).toEqual([row, cellRefs]);
});

test('without its last parent a node has one column', () => {
  expect(relinked(modelOf(grid, [link('A')]), []).probabilities).toEqual([[0.5], [0.5]]);
});

test('a doubled number of states is no new parent', () => {
  const { networks } = modelOf(grid, [link('A')]);
  const nodes = networks[0].nodes.map((node) =>
    node.id === 'A' ? nodeOf('A', 'Labelled', ['1', '2', '3', '4']) : node,
  );
  // Four columns could also be A's two times those of a new parent, but the links are the same, so
  // the grid starts anew.
  const network = conformChildTables({ ...networks[0], nodes }, 'A');
  expect(nodeIn(network, 'N').configuration.table!.probabilities![0]).toEqual([0.5, 0.5, 0.5, 0.5]);
  // A second pass finds nothing to change and must give back the same object, not an equal copy.
  expect(conformChildTables(network, 'A')).toBe(network);
});

test('below a simulated parent the table is an expression, and the typed grid is kept', () => {
  const simulated: Node = {
    id: 'S',
    name: 'S',
    configuration: { type: 'ContinuousInterval', simulated: true },
  };
  const table = relinked(modelOf(grid, [link('A')], [simulated]), [link('A'), link('S')]);
  expect(table).toMatchObject({ type: 'Expression', mode: 'expression', expressions: [] });
  expect(table.probabilities).toBeUndefined();
  expect(table.manualStash).toMatchObject({ probabilities: grid.probabilities, cellRefs: grid.cellRefs });
});

test('an expression only loses the grid that was computed from it', () => {
  const table: NodeTable = {
    type: 'Expression',
    expressions: ['x'],
    probabilities: [[1]],
    nptCompiled: true,
  };
  expect(relinked(modelOf(table, []), [link('A')])).toEqual({
    type: 'Expression',
    expressions: ['x'],
    nptCompiled: false,
  });
});
