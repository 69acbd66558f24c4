/*
 * Tests when a node counts as a mere summary of other nodes, on small networks, and which numeric
 * function takes a node as its argument, on plain expression texts.
 */
import { expect, test } from 'vitest';
import type { Network } from '../../../common/document/documentTypes';
import { numericFunctionReading, statisticReaderSource } from './statisticReaders';

/**
 * The links decide which nodes must be summed up; the tests find the Reader by its place,
 * nodes[2].
 */
function reader(expressions: string[], parents = ['Cost']): Network {
  const node = (id: string, table = {}) => ({
    id,
    name: id,
    configuration: { type: 'ContinuousInterval' as const, table },
  });
  return {
    id: 'net',
    name: 'Net',
    nodes: [node('Cost'), node('Time'), node('Reader', { expressions })],
    links: parents.map((parent) => ({ parent, child: 'Reader' })),
  };
}

// The null cases use Cost outside the statistic, wrap it in a law, or read no node.
test.each([
  ['mean(Cost)', { source: 'Cost', token: 'mean' }],
  ['Arithmetic(percentile(Cost, 95) * 1.2 + 3)', { source: 'Cost', token: 'percentile' }],
  ['pTrue("Cost")', { source: 'Cost', token: 'pTrue' }],
  ['Arithmetic(mean(Cost) + Cost)', null],
  ['Arithmetic(Normal(mean(Cost), 1))', null],
  ['Normal(0, 1)', null],
  ['Arithmetic(3)', null],
])('%s as a summary of another node', (expression, read) => {
  const network = reader([expression]);
  expect(statisticReaderSource(network, network.nodes[2])).toEqual(read);
});

// Time is linked but not read, which alone rules the summary out.
test('a node with a parent that it does not sum up is no summary', () => {
  const network = reader(['mean(Cost)'], ['Cost', 'Time']);
  expect(statisticReaderSource(network, network.nodes[2])).toBeNull();
});

// Bare parentheses give no function name. In the last case the compared Size is passed over and
// the one in sum counts.
test.each([
  ['max(Size, 3)', 'max'],
  ['Normal((Size), 1)', null],
  ['Normal(Size, 1)', 'Normal'],
  ['if(Size == "Big", 1, 0)', null],
  ['max("Size", 3)', null],
  ['max(if(Size != "Big", 1, 0), sum(2, Size))', 'sum'],
])('which numeric function reads Size in %s', (expression, name) => {
  expect(numericFunctionReading(expression, 'Size')).toBe(name);
});
