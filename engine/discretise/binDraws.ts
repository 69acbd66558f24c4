import type { GroupTask, JointDraws } from '../document/groupAnswer';
import { randomStream } from '../numeric/random';
import type { Solved } from './answer';
import { piecesOf } from './points';

/** Random numbers for the bins, and for the places in them. */
const BINS = 201;
const PLACES = 202;
/** Parts of a bin in which its density is taken as even. */
const PARTS = 4;

/** Joint draws of all variables, as far as their bins tell how they go together. */
export function binDraws(
  { group, address }: GroupTask,
  { axes, marginals, drawBins }: Solved,
  values: ReadonlyMap<number, number>,
  count: number,
): JointDraws {
  const { seed } = group.model.settings.particle;
  const uniforms = (node: number, purpose: number) => {
    const numbers = new Float64Array(count);
    randomStream({ seed, group: address.place, node, purpose }).fillUniform(numbers);
    return numbers;
  };
  const drawn = drawBins!(count, (variable) => uniforms(variable, BINS));
  const columns = group.variables.map(({ index, node }) => {
    const known = values.get(index);
    if (known !== undefined) return new Float64Array(count).fill(known);
    const axis = axes[index];
    if (node.states)
      return Float64Array.from(drawn[index], (state) =>
        axis.valueless && state === axis.size - 1 ? Number.NaN : state,
      );
    const { from, to, weights, bins } = piecesOf({ ...axis, shares: marginals[index] }, PARTS);
    const first = new Int32Array(axis.size + 1).fill(bins.length);
    for (let piece = bins.length - 1; piece >= 0; piece--) first[bins[piece]] = piece;
    const places = uniforms(index, PLACES);
    return Float64Array.from(drawn[index], (bin, i) => {
      let place = places[i];
      let piece = first[bin];
      for (; place > weights[piece] && bins[piece + 1] === bin; piece++) place -= weights[piece];
      if (from[piece] === to[piece]) return from[piece];
      const value = from[piece] + Math.min(1, place / weights[piece]) * (to[piece] - from[piece]);
      return axis.whole ? Math.round(value) : value;
    });
  });
  return { count, columns, replicates: 1 };
}
