import { standardNormalCdf, standardNormalQuantile } from '../../common/laws/standardNormal';
import type { SeriesConfig } from '../../common/routes/analysisRouteTypes';
import type { SeriesThreshold } from '../../common/routes/seriesReportTypes';
import { advance, filter, type LinearSeries } from '../learning/series/kalman';
import type { SeriesModel } from '../learning/series/seriesModel';
import type { RandomStream } from '../numeric/random';
import type { Stop } from '../work/stop';

/** One step ahead, at one draw of the parameters. */
interface StepAhead {
  /** Of the value, without knowing those before it. */
  mean: number;
  sd: number;
  /** What those before it leave open. */
  noise: number;
  window: Float64Array;
  /** How the state follows what was open of the value. */
  gain: Float64Array;
  transition: LinearSeries['transition'];
}

/** Operations that all courses may take together. */
const WORK = 5e7;
const [FEWEST_PAIRS, MOST_PAIRS] = [2, 64];

/** A value that a series may go below or above. */
export interface Crossing extends Pick<SeriesThreshold, 'value' | 'below'> {
  /** On the model's scale. */
  limit: number;
}

export function crossingOf({ threshold }: SeriesConfig, log: boolean): Crossing | undefined {
  if (!threshold || !Number.isFinite(threshold.value)) return undefined;
  const { value, below = false } = threshold;
  return { value, below, limit: log ? Math.log(Math.max(0, value)) : value };
}

/**
 * How likely a linear series lies beyond a value. At one step that is a normal law at each draw of the parameters. Up to a
 * step it is integrated: courses that stay on this side, each step weighed by how likely it does so.
 */
export function crossingChances(
  { linear }: SeriesModel,
  draws: readonly Float64Array[],
  { series, horizon }: { series: Float64Array; horizon: number },
  { value, below, limit }: Crossing,
  random: RandomStream,
  stop: Stop,
): SeriesThreshold {
  const count = draws.length;
  const atStep = new Array<number>(horizon).fill(0);
  const byStep = new Array<number>(horizon).fill(0);
  const variances = new Float64Array(horizon);
  for (const [i, own] of draws.entries()) {
    if (i % 16 === 0) stop.check();
    const model = linear!(own);
    const steps = stepsAhead(model, series, horizon);
    const pairs = Math.floor(WORK / (count * horizon * (4 * model.size + 20)));
    const found = crossed(steps, below, limit, Math.min(MOST_PAIRS, Math.max(FEWEST_PAIRS, pairs)), random);
    for (const [step, { mean, sd }] of steps.entries()) {
      atStep[step] += beyond((limit - mean) / sd, below) / count;
      byStep[step] += found.mean[step] / count;
      variances[step] += found.variance[step] / count ** 2;
    }
  }
  const integrationError = 2 * Math.sqrt(Math.max(...variances));
  return { value, below, atStep, byStep, particles: count, integrationError };
}

/** The probability of a standard normal number beyond this one. */
function beyond(z: number, below: boolean) {
  return standardNormalCdf(below ? z : -z);
}

function stepsAhead(model: LinearSeries, values: Float64Array, horizon: number): StepAhead[] {
  const { size } = model;
  const { mean, covariance } = filter(model, [values]);
  // With the steps before known, and without.
  const known = covariance.slice();
  const centre = mean.slice();
  return Array.from({ length: horizon }, (_, step) => {
    const row = values.length + step;
    advance(model, mean, covariance, row);
    advance(model, centre, known, row);
    const window = Float64Array.from(model.window(row, 0));
    const along = (matrix: Float64Array) =>
      window.map((_, i) => window.reduce((sum, seen, j) => sum + matrix[i * size + j] * seen, 0));
    const varianceOf = (gain: Float64Array) =>
      gain.reduce((sum, each, i) => sum + window[i] * each, model.error[0]);
    const gain = along(known);
    const noise = Math.sqrt(Math.max(0, varianceOf(gain)));
    if (noise > 0) {
      for (let i = 0; i < size; i++) gain[i] /= noise;
      for (let i = 0; i < size; i++) for (let j = 0; j < size; j++) known[i * size + j] -= gain[i] * gain[j];
    }
    return {
      mean: mean.reduce((sum, each, i) => sum + window[i] * each, 0),
      sd: Math.sqrt(Math.max(0, varianceOf(along(covariance)))),
      noise,
      window,
      gain,
      transition: model.transition.slice(),
    };
  });
}

/** The chance of having crossed by each step, and the variance of these estimates. */
function crossed(steps: StepAhead[], below: boolean, limit: number, pairs: number, random: RandomStream) {
  const mean = new Float64Array(steps.length);
  const squares = new Float64Array(steps.length);
  const uniforms = new Float64Array(steps.length);
  const courses = [new Float64Array(steps.length), new Float64Array(steps.length)];
  for (let pair = 0; pair < pairs; pair++) {
    random.fillUniform(uniforms);
    // Opposite courses err in opposite directions.
    follow(steps, below, limit, uniforms, courses[0]);
    follow(
      steps,
      below,
      limit,
      uniforms.map((u) => 1 - u),
      courses[1],
    );
    for (let step = 0; step < steps.length; step++) {
      const chance = (courses[0][step] + courses[1][step]) / 2;
      mean[step] += chance / pairs;
      squares[step] += chance ** 2 / pairs;
    }
  }
  const variance = squares.map((square, step) => Math.max(0, square - mean[step] ** 2) / (pairs - 1));
  return { mean, variance };
}

/**
 * One course that never crosses: how likely others have done so by each step. The simulator of Geweke, Hajivassiliou and
 * Keane.
 */
function follow(
  steps: StepAhead[],
  below: boolean,
  limit: number,
  uniforms: Float64Array,
  chances: Float64Array,
) {
  let staying = 1;
  let off: Float64Array = new Float64Array(steps[0].window.length);
  steps.forEach(({ mean, noise, window, gain, transition }, step) => {
    if (step) off = moved(transition, off);
    const gap = window.reduce((rest, seen, i) => rest - seen * off[i], limit - mean);
    const crossing = noise > 0 ? beyond(gap / noise, below) : Number(below ? gap > 0 : gap < 0);
    staying *= 1 - crossing;
    chances[step] = 1 - staying;
    if (!(staying > 0)) return;
    const share = uniforms[step] * (1 - crossing);
    const z = below ? standardNormalQuantile(1 - share, share) : standardNormalQuantile(share);
    for (let i = 0; i < off.length; i++) off[i] += gain[i] * z;
  });
}

function moved(transition: LinearSeries['transition'], state: Float64Array): Float64Array {
  return Float64Array.from(transition, ({ columns, factors }) =>
    columns.reduce((sum, column, k) => sum + factors[k] * state[column], 0),
  );
}
