/*
 * Checks which tables of a ranked node count as typed by hand or as compiled, and what a fit
 * request holds. The cases build a small network from two helpers and pass it to the functions
 * with its child node.
 */
import { expect, test } from 'vitest';
import type { Network, Node } from '../../../common/document/documentTypes';
import type { NodeTable } from '../../../common/document/tableTypes';
import { isCompiledRankedTable, isHandRankedTable, rankedTableFitRequest } from './rankedTables';

const ranked = (id: string, table?: Partial<NodeTable> | object) =>
  ({ id, name: id, configuration: { type: 'Ranked', states: ['Low', 'High'], table } }) as Node;
/**
 * The second link names a parent that has no node, so each case also runs with a dangling link.
 */
const linked = (child: Node, parent = ranked('p')): Network => ({
  id: 'n',
  name: 'n',
  nodes: [parent, child],
  links: [
    { parent: 'p', child: child.id },
    { parent: 'gone', child: child.id },
  ],
});

// Only a mark that starts with "manual:" makes a manual table compiled; with "expr:1" it still
// counts as typed by hand.
test.each([
  ['typed', { type: 'Manual' }, [true, false]],
  ['compiled', { type: 'Manual', elicitation: { compiled: 'manual:1' } }, [false, true]],
  [
    'compiled to an expression, then typed',
    { type: 'Manual', elicitation: { compiled: 'expr:1' } },
    [true, false],
  ],
  ['an expression', { type: 'Expression' }, [false, false]],
])('a ranked table: %s', (_what, table, [hand, compiled]) => {
  const node = ranked('c', table);
  expect([isHandRankedTable(linked(node), node), isCompiledRankedTable(linked(node), node)]).toEqual([
    hand,
    compiled,
  ]);
  // Without a link into the node it has no parents, and even a manual table is not a ranked one.
  expect(isHandRankedTable({ ...linked(node), links: [] }, node)).toBe(false);
});

test('the fit is asked with the grid and the parents that exist', () => {
  const node = ranked('c', {
    type: 'Manual',
    probabilities: [
      [0.2, 0.6],
      [0.8, 0.4],
    ],
  });
  // The parent "gone" is left out.
  expect(rankedTableFitRequest(linked(node), node)).toEqual({
    child: { id: 'c', type: 'Ranked', states: ['Low', 'High'] },
    parents: [{ id: 'p', type: 'Ranked', states: ['Low', 'High'] }],
    storedTable: [
      [0.2, 0.6],
      [0.8, 0.4],
    ],
    model: { link: 'auto' },
  });
});
