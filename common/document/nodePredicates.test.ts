/*
 * Runs isSummaryNode on a node "Sum" with one parent link, from "Cost", and varies only the
 * expressions and the table type.
 */
import { expect, test } from 'vitest';
import type { Network, Node } from './documentTypes';
import { isSummaryNode } from './nodePredicates';

test.each([
  ['a statistic of its only parent', ['mean(Cost)'], true],
  ['a formula of statistics', ['Arithmetic(mean(Cost) + sd("Cost"))'], true],
  ['a parent that no statistic reads', ['Arithmetic(mean(Loss) + Cost)'], false],
  ['a formula without statistics', ['Arithmetic(2 + 3)'], false],
  ['a law around a statistic', ['Normal(mean(Cost), 1)'], false],
  ['one of its expressions is a law', ['mean(Cost)', 'Normal(0, 1)'], false],
  ['no expression', [], false],
  ['a grid that keeps its old expression', ['mean(Cost)'], false, 'Manual'],
] as const)('summary node: %s', (_what, expressions, summary, type?: string) => {
  // The cast allows a partial node; `type` is undefined in every case but the last.
  const node = {
    id: 'Sum',
    name: 'Sum',
    configuration: { type: 'DiscreteReal', table: { expressions, type } },
  } as unknown as Node;
  // "Cost" needs no node of its own, because the predicate compares link ends with the names read.
  const network: Network = { id: 'n', name: 'n', nodes: [node], links: [{ parent: 'Cost', child: 'Sum' }] };
  expect(isSummaryNode(network, node)).toBe(summary);
});
