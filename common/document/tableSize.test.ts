/*
 * Checks how a node's parents span the columns of its probability table and how large that table
 * may grow. One small network serves the tests, with its links swapped where another set of
 * parents is needed; column order, cell counts and the limit's wording are then compared with
 * figures worked out by hand.
 */
import { describe, expect, it } from 'vitest';
import type { Network, Node, NodeType } from './documentTypes';
import { nodeParents, parentCombinations, parentStates, partitionableParents } from './parentCombinations';
import {
  bigNumberWords,
  checkTableSize,
  isTableTooLarge,
  NptTooLargeError,
  tableCellCount,
} from './tableSize';

const node = (id: string, states: string[], type: NodeType = 'Labelled', simulated?: boolean): Node => {
  return { id, name: id.toUpperCase(), configuration: { type, states, simulated } };
};
const child = node('child', ['x', 'y']);
/**
 * The parents stand here as c, b, a but are linked as a, b, c, so a result in node order would
 * fail. The link from "gone" has no node and must add no column.
 */
const network: Network = {
  id: 'net',
  name: 'Net',
  nodes: [
    child,
    node('c', ['c1', 'c2']),
    node('b', ['b1', 'b2', 'b3'], 'Ranked'),
    node('a', ['a1', 'a2']),
    node('none', []),
    node('sim', ['0 - 1'], 'ContinuousInterval', true),
  ],
  links: ['a', 'gone', 'b', 'c'].map((parent) => ({ parent, child: 'child' })),
};
const withLinks = (...parents: string[]) => ({
  ...network,
  links: parents.map((parent) => ({ parent, child: 'child' })),
});

describe('parent combinations', () => {
  it('count through the parents in the order of the links, the last one fastest', () => {
    const columns = parentCombinations(parentStates(network, child));
    const statesOf = (index: number) => columns[index].cells.map(({ state }) => state).join(' ');
    // 2 × 3 × 2 states of a, b and c.
    expect(columns).toHaveLength(12);
    expect([0, 1, 2, 11].map(statesOf)).toEqual(['a1 b1 c1', 'a1 b1 c2', 'a1 b2 c1', 'a2 b3 c2']);
    expect(columns[1].label).toBe('A = a1 · B = b1 · C = c2');
  });

  it('treat a parent without states as one state, and no parents as no combinations', () => {
    expect(parentCombinations(parentStates(withLinks('none', 'a'), child)).map(({ label }) => label)).toEqual(
      ['NONE = 0 · A = a1', 'NONE = 0 · A = a2'],
    );
    // An empty list, not one column without cells.
    expect(parentCombinations([])).toEqual([]);
  });

  it('list a parent that is linked twice once, and partition by named states only', () => {
    const linked = withLinks('a', 'a', 'sim', 'none', 'b');
    expect(nodeParents(linked, child).map(({ id }) => id)).toEqual(['a', 'sim', 'none', 'b']);
    // "sim" drops out as simulated and "none" for want of states; a ranked parent stays.
    expect(partitionableParents(linked, child).map(({ id }) => id)).toEqual(['a', 'b']);
  });
});

describe('the cell limit', () => {
  it('allows exactly a million cells and says what to do above it', () => {
    // 10 × 100 × 1000 is exactly the limit; one more state in the last parent adds 1000 cells.
    expect(() => checkTableSize(10, [100, 1000])).not.toThrow();
    expect(() => checkTableSize(10, [100, 1001])).toThrow(new NptTooLargeError(1_001_000, 'This table'));
    expect(new NptTooLargeError(2_500_000, 'The table for "X"').message).toBe(
      'The table for "X" would be 2.5 million cells, past the 1 million-cell limit. Define the node with an expression instead — the engine factorises it and keeps the tables small.',
    );
  });

  it('counts what is beyond it too, as far as numbers go', () => {
    expect(tableCellCount(2, [1000, 1000, 1000])).toBe(2e9);
    // 2^61 is past the largest safe integer, so the count stops there.
    expect(tableCellCount(2, Array(60).fill(2))).toBe(Number.MAX_SAFE_INTEGER);
    // A node or parent without states counts as one: 1 × 1 × 3.
    expect(tableCellCount(0, [0, 3])).toBe(3);
    const wide = node('wide', Array.from({ length: 1001 }, String));
    // Both links count towards the size: 2 × 1001 × 1001 is over two million cells, while a single
    // link would give only 2002.
    const wideNetwork = { ...withLinks('wide', 'wide'), nodes: [child, wide] };
    expect(isTableTooLarge(wideNetwork, child)).toBe(true);
  });

  // The capped count has words of its own, apart from those for true infinity.
  it.each([
    [Number.POSITIVE_INFINITY, 'an unbounded number of'],
    [Number.MAX_SAFE_INTEGER, 'astronomically many'],
    [3e9, '3 billion'],
    [1e6, '1 million'],
    [999, '999'],
  ])('writes %d as "%s"', (count, words) => expect(bigNumberWords(count)).toBe(words));
});
