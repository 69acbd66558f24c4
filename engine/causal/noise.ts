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
 * (a state, a count), one of them by chance.
 */
export function noiseBehind(
  law: VariableColumns,
  values: Float64Array,
  parents: readonly ParentColumns[],
  stream: RandomStream,
  stop: Stop,
): Float64Array {
  const count = values.length;
  const drawn = new Float64Array(count);
  // Values grow with their noise, so the numbers that lead to one lie between two ends.
  const end = (below: (drawn: number, value: number) => boolean, low: Float64Array) => {
    const high = new Float64Array(count).fill(FARTHEST);
    const middle = new Float64Array(count);
    for (let round = 0; round < HALVINGS; round++) {
      stop.check();
      for (let i = 0; i < count; i++) middle[i] = (low[i] + high[i]) / 2;
      law.draw(drawn, middle, parents, count);
      for (let i = 0; i < count; i++) (below(drawn[i], values[i]) ? low : high)[i] = middle[i];
    }
    return high;
  };
  const first = end((a, b) => a < b, new Float64Array(count).fill(-FARTHEST));
  // On the number line both ends are mostly one, which a single look shows.
  const next = first.map((each) => each + SAME / 2);
  law.draw(drawn, next, parents, count);
  const last = drawn.every((each, i) => !(each <= values[i])) ? next : end((a, b) => a <= b, first.slice());
  const noise = new Float64Array(count);
  stream.fillUniform(noise);
  for (let i = 0; i < count; i++) {
    const [from, to] = [first[i], last[i]];
    noise[i] = to - from < SAME ? (from + to) / 2 : between(from, to, noise[i]);
  }
  return noise;
}

/** The number that has this share of the chance between two others below it. */
function between(from: number, to: number, share: number): number {
  // Reckoned from the nearer tail, where small chances are not lost.
  if (from > 0) return -between(-to, -from, 1 - share);
  return standardNormalQuantile(standardNormalCdf(from) + share * standardNormalMass(from, to));
}
