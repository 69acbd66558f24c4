import {
  standardNormalCdf,
  standardNormalMass,
  standardNormalQuantile,
} from '../../common/laws/standardNormal';
import type { ParentColumns, VariableColumns } from '../expressions/variableColumns';
import type { RandomStream } from '../numeric/random';
import type { Stop } from '../work/stop';

/** Standard normal numbers beyond this make no difference. */
const FARTHEST = 9;
const HALVINGS = 50;
/** Numbers nearer to one another than this lead to the same value on the number line. */
const SAME = 1e-7;

/**
 * The standard normal noise that each value came from, given its parents. Where many numbers lead to the same value
 * (a state, a count), one of them by chance: the abduction of a counterfactual.
 */
export function noiseBehind(
  law: VariableColumns,
  values: Float64Array,
  parents: readonly ParentColumns[],
  stream: RandomStream,
  stop: Stop,
): Float64Array {
  const count = values.length;
  const [low, high] = [new Float64Array(count), new Float64Array(count)];
  stop.check();
  if (law.noiseOf) law.noiseOf(low, high, values, parents, count);
  else findEnds(low, high, law, values, parents, stop);
  const noise = new Float64Array(count);
  stream.fillUniform(noise);
  for (let i = 0; i < count; i++) {
    const [from, to] = [Math.max(-FARTHEST, low[i]), Math.min(FARTHEST, high[i])];
    noise[i] = to - from < SAME ? (from + to) / 2 : between(from, to, noise[i]);
  }
  return noise;
}

/** Draws until the ends are found between which the noise of each value lies: values grow with it. */
function findEnds(
  low: Float64Array,
  high: Float64Array,
  law: VariableColumns,
  values: Float64Array,
  parents: readonly ParentColumns[],
  stop: Stop,
) {
  const count = values.length;
  const drawn = new Float64Array(count);
  const end = (below: (drawn: number, value: number) => boolean, from: Float64Array) => {
    const to = new Float64Array(count).fill(FARTHEST);
    const middle = new Float64Array(count);
    for (let round = 0; round < HALVINGS; round++) {
      stop.check();
      for (let i = 0; i < count; i++) middle[i] = (from[i] + to[i]) / 2;
      law.draw(drawn, middle, parents, count);
      for (let i = 0; i < count; i++) (below(drawn[i], values[i]) ? from : to)[i] = middle[i];
    }
    return to;
  };
  low.set(end((a, b) => a < b, new Float64Array(count).fill(-FARTHEST)));
  // On the number line both ends are mostly one, which a single look shows.
  for (let i = 0; i < count; i++) high[i] = low[i] + SAME / 2;
  law.draw(drawn, high, parents, count);
  if (drawn.some((each, i) => each <= values[i])) high.set(end((a, b) => a <= b, low.slice()));
}

/** The number that has this share of the chance between two others below it. */
function between(from: number, to: number, share: number): number {
  // Reckoned from the nearer tail, where small chances are not lost.
  if (from > 0) return -between(-to, -from, 1 - share);
  return standardNormalQuantile(standardNormalCdf(from) + share * standardNormalMass(from, to));
}
