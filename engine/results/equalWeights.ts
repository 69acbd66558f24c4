import type { JointDraws } from '../document/groupAnswer';
import { randomStream } from '../numeric/random';

const RESAMPLING = 102;

/** Positions of draws that weigh alike, as many as there are draws; nothing when all do already. */
export function equalWeightIndex(
  { count, weights }: Pick<JointDraws, 'count' | 'weights'>,
  seed: number,
  group: number,
): Int32Array | undefined {
  if (!weights) return undefined;
  const index = new Int32Array(new SharedArrayBuffer(4 * count));
  fillByWeight(index, weights, randomStream({ seed, group, purpose: RESAMPLING }).uniform());
  return index;
}

/**
 * Fills `index` with positions of draws, each in turn about as often as it weighs; `start` is a random number from 0 to
 * 1. Draws that stand for themselves keep their position where they can, so that groups whose draws belong together
 * stay paired. Gives how many draws were replaced by copies of others. In the books: systematic resampling.
 */
export function fillByWeight(index: Int32Array, weights: Float64Array, start: number): number {
  const count = weights.length;
  index.fill(-1);
  let sum = 0;
  for (const weight of weights) sum += weight;
  const copies: number[] = [];
  let reached = 0;
  let taken = 0;
  for (let i = 0; i < count; i++) {
    reached += (weights[i] / sum) * count;
    for (let first = true; taken < count && taken + start < reached; taken++, first = false) {
      if (first) index[i] = i;
      else copies.push(i);
    }
  }
  for (; taken < count; taken++) copies.push(lastOf(weights));
  let next = 0;
  for (let i = 0; i < count; i++) if (index[i] < 0) index[i] = copies[next++];
  return copies.length;
}

/** Rounding may leave the last place open. */
function lastOf(weights: Float64Array) {
  let i = weights.length - 1;
  while (i > 0 && !(weights[i] > 0)) i--;
  return i;
}
