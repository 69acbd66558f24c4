/*
 * Works out how many cells a node's probability grid would have, and refuses a grid past the limit
 * before it is built. The count is the node's own states times the states of each parent. One
 * check turns it into an error with the size in words, another into a plain yes or no.
 */
import type { Network, Node } from './documentTypes';
import { parentStates } from './parentCombinations';

/** The largest probability grid that is ever built, in cells. */
export const NPT_CELL_LIMIT = 1_000_000;

/** A grid would pass the cell limit; everything else that fails while building one is a real fault. */
export class NptTooLargeError extends Error {
  override name = 'NptTooLargeError';

  constructor(
    readonly cells: number,
    subject: string,
  ) {
    super(
      `${subject} would be ${bigNumberWords(cells)} cells, past the ${bigNumberWords(NPT_CELL_LIMIT)}-cell limit. ` +
        'Define the node with an expression instead — the engine factorises it and keeps the tables small.',
    );
  }
}

/** Throws before a grid that is too large is built. */
export function checkTableSize(childStates: number, parentStateCounts: number[], subject = 'This table') {
  const cells = tableCellCount(childStates, parentStateCounts);
  if (cells > NPT_CELL_LIMIT) throw new NptTooLargeError(cells, subject);
}

/**
 * A count of 0 is taken as 1, so one parent without states doesn't hide the size of the rest: 3
 * states under parents of 4, 0 and 5 make 60 cells.
 */
export function tableCellCount(childStates: number, parentStateCounts: number[]): number {
  const cells = parentStateCounts.reduce(
    (product, count) => product * Math.max(1, count),
    Math.max(1, childStates),
  );
  // An overflowing product, even Infinity, ends at the value that `bigNumberWords` puts as
  // "astronomically many".
  return Math.min(cells, Number.MAX_SAFE_INTEGER);
}

export function nodeTableCellCount(network: Network, node: Node): number {
  const counts = parentStates(network, node).map(({ states }) => states.length);
  return tableCellCount(node.configuration.states?.length ?? 0, counts);
}

export function isTableTooLarge(network: Network, node: Node): boolean {
  return nodeTableCellCount(network, node) > NPT_CELL_LIMIT;
}

/**
 * Largest first, because `bigNumberWords` takes the first scale that the count reaches.
 */
const SCALES: [number, string][] = [
  [1e12, 'trillion'],
  [1e9, 'billion'],
  [1e6, 'million'],
];

/** "2.5 million" */
export function bigNumberWords(count: number): string {
  if (!Number.isFinite(count)) return 'an unbounded number of';
  if (count >= Number.MAX_SAFE_INTEGER) return 'astronomically many';
  const scale = SCALES.find(([size]) => count >= size);
  if (!scale) return count.toLocaleString('en-GB');
  const [size, word] = scale;
  return `${(count / size).toFixed(1).replace(/\.0$/, '')} ${word}`;
}
