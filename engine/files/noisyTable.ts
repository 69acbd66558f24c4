import { columnsOf, emptyCells, type FileNode, numberFrom, type Reading, refuseAt } from './fileNetwork';

/** Larger tables of this kind are not written out. */
const NOISY_CELL_LIMIT = 1_000_000;

/**
 * The whole table of a noisy-max node. Every parent alone pushes the node to a state, the first state being the
 * strongest, and the strongest push wins; so P(at most this strong) is the product over the parents and the leak.
 *
 * `numbers`: for each parent a law of the node's states for each of its states, then the law of the leak.
 * `strengths`: for each parent its states in the order in which those laws stand; absent, as they are.
 * A noisy-or may give one number for each parent instead: the chance that its first state alone brings the node's
 * first state, then the leak.
 */
export function noisyCells(
  reading: Reading,
  node: FileNode,
  nodes: Map<string, FileNode>,
  words: string[],
  strengths: number[] = [],
): Float64Array | undefined {
  const count = node.states.length;
  const parents = node.parents.map((name) => nodes.get(name)?.states.length ?? 0);
  if (columnsOf(reading, node, nodes) * count > NOISY_CELL_LIMIT) {
    reading.warnings.push(
      `The noisy table of \`${node.id}\` is too large to be written out: its parents were left out and its states are equally likely.`,
    );
    node.parents = [];
    return undefined;
  }
  const given = words.map((word) => numberFrom(reading, node.at, word));
  const short = count === 2 && parents.every((states) => states === 2) && given.length === parents.length + 1;
  const numbers = short ? writtenOut(given) : given;
  const expected = (parents.reduce((sum, states) => sum + states, 0) + 1) * count;
  if (numbers.length !== expected) {
    refuseAt(
      reading,
      node.at,
      `the noisy table of “${node.id}” has ${numbers.length} numbers in place of ${expected}.`,
    );
  }
  const atMost = chancesOfAtMost(numbers, count);
  const laws = lawPositions(parents, strengths);
  const cells = emptyCells(reading, node, nodes);
  const leak = expected - count;
  for (let column = 0; column < cells.length / count; column++) {
    const bounds = atMost.slice(leak, leak + count);
    for (let parent = parents.length - 1, rest = column; parent >= 0; parent--) {
      const law = laws[parent][rest % parents[parent]] * count;
      rest = Math.floor(rest / parents[parent]);
      for (let state = 0; state < count; state++) bounds[state] *= atMost[law + state];
    }
    for (let state = 0; state < count; state++) {
      cells[column * count + state] = Math.max(0, bounds[state] - (bounds[state + 1] ?? 0));
    }
  }
  return cells;
}

/** The laws that single chances stand for: a parent in its second state does nothing. */
function writtenOut(chances: number[]) {
  const leak = chances[chances.length - 1];
  return [...chances.slice(0, -1).flatMap((chance) => [chance, 1 - chance, 0, 1]), leak, 1 - leak];
}

/** In place of each state's probability that of this state or a weaker, which is a later one. */
function chancesOfAtMost(numbers: number[], count: number) {
  const sums = [...numbers];
  for (let i = sums.length - 2; i >= 0; i--) if (i % count !== count - 1) sums[i] += sums[i + 1];
  return sums;
}

/** For each parent and state the number of its law. */
function lawPositions(parents: number[], strengths: number[]): number[][] {
  let first = 0;
  return parents.map((states) => {
    const order = strengths.slice(first, first + states);
    const positions = Array.from({ length: states }, (_, state) => {
      const place = order.indexOf(state);
      return first + (place < 0 ? state : place);
    });
    first += states;
    return positions;
  });
}
