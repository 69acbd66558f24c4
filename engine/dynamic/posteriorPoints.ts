import type { RandomSource } from '../../common/laws/lawTypes';
import { standardNormalQuantile } from '../../common/laws/standardNormal';
import { factorise, solveLower } from '../numeric/linear';
import { type RandomKey, randomStream } from '../numeric/random';
import { Refusal } from '../work/refusal';
import { resampled } from './particleSteps';

/** Points that weigh alike, one coordinate a column. */
interface PosteriorPoints {
  normal: Float64Array[];
  /** The logarithm of the mean likelihood under the prior. */
  logEvidence: number;
  /** How many of the points differ. */
  distinct: number;
}

const MOST_SWEEPS = 40;
/** The mean squared way, in units of the spread, that the points have gone when they count as drawn anew. */
const FAR_ENOUGH = 1.5;

/**
 * Points of a posterior whose prior is standard normal in every coordinate. The likelihood is brought in by steps: each
 * is weighed, the points are drawn anew by their weights, and then move by proposals that fit where they stand. The
 * method of particles/temper.ts, for few dimensions.
 */
export async function posteriorPoints(
  dimensions: number,
  count: number,
  likelihoodOf: (normal: Float64Array[]) => Promise<Float64Array>,
  key: RandomKey,
): Promise<PosteriorPoints> {
  const source = randomStream(key);
  let points = Array.from({ length: dimensions }, () => spreadEvenly(count, source));
  let logs = await likelihoodOf(points);
  // Nothing was found: the prior stays as it is.
  if (logs.every((log) => log === logs[0]) && logs[0] > -Infinity)
    return { normal: points, logEvidence: logs[0], distinct: count };
  let logEvidence = 0;
  let scale = 0.9;
  for (let heat = 0; heat < 1; ) {
    const step = nextStep(logs, 1 - heat);
    const largest = logs.reduce((most, log) => Math.max(most, log), -Infinity);
    if (largest === -Infinity)
      throw new Refusal(
        'The time table is inconsistent with the network: no value of its fixed nodes makes it possible.',
      );
    const weights = logs.map((log) => Math.exp(step * (log - largest)));
    const sum = weights.reduce((total, weight) => total + weight, 0);
    logEvidence += Math.log(sum / count) + step * largest;
    const from = resampled(
      weights.map((weight) => weight / sum),
      source.uniform(),
    );
    points = points.map((column) => Float64Array.from(from, (i) => column[i]));
    logs = Float64Array.from(from, (i) => logs[i]);
    heat = heat + step > 1 - 1e-9 ? 1 : heat + step;

    const { mean, lower } = shapeOf(points, count);
    let way = 0;
    for (let sweep = 0; sweep < MOST_SWEEPS && way < FAR_ENOUGH; sweep++) {
      const kept = Math.sqrt(1 - scale * scale);
      const proposed = points.map(() => new Float64Array(count));
      for (let i = 0; i < count; i++) {
        const noise = Float64Array.from({ length: dimensions }, () => source.normal());
        for (let a = 0; a < dimensions; a++) {
          let moved = 0;
          for (let b = 0; b <= a; b++) moved += lower[a * dimensions + b] * noise[b];
          proposed[a][i] = mean[a] + kept * (points[a][i] - mean[a]) + scale * moved;
        }
      }
      const their = await likelihoodOf(proposed);
      let accepted = 0;
      for (let i = 0; i < count; i++) {
        const ratio =
          heat * (their[i] - logs[i]) +
          priorOverShape(proposed, i, mean, lower) -
          priorOverShape(points, i, mean, lower);
        if (!(Math.log(source.uniform()) < ratio)) continue;
        accepted++;
        logs[i] = their[i];
        points.forEach((column, a) => {
          column[i] = proposed[a][i];
        });
      }
      const rate = accepted / count;
      way += scale * scale * rate;
      scale = Math.min(1, Math.max(0.02, scale * Math.exp((rate - 0.3) / 2)));
    }
  }
  return { normal: points, logEvidence, distinct: new Set(points[0]).size };
}

/** Standard normal numbers, one in each of so many equal parts of the probability, in random order: a Latin hypercube. */
function spreadEvenly(count: number, source: RandomSource): Float64Array {
  const column = Float64Array.from({ length: count }, (_, i) =>
    standardNormalQuantile((i + source.uniform()) / count),
  );
  for (let i = count - 1; i > 0; i--) {
    const j = Math.floor(source.uniform() * (i + 1));
    [column[i], column[j]] = [column[j], column[i]];
  }
  return column;
}

/** The largest step whose weights keep half of the points in use, of those that the findings leave possible. */
function nextStep(logs: Float64Array, most: number): number {
  const enough = logs.filter((log) => log > -Infinity).length / 2;
  const effective = (step: number) => {
    const largest = logs.reduce((max, log) => Math.max(max, log), -Infinity);
    let sum = 0;
    let squares = 0;
    for (const log of logs) {
      const weight = Math.exp(step * (log - largest));
      sum += weight;
      squares += weight * weight;
    }
    return (sum * sum) / squares;
  };
  if (!(effective(most) < enough)) return most;
  let low = 0;
  let high = most;
  for (let round = 0; round < 40; round++) {
    const middle = (low + high) / 2;
    if (effective(middle) < enough) high = middle;
    else low = middle;
  }
  return low;
}

/** Proposals spread wider than the points: these may stand far from where the findings draw them. */
const WIDER = 2;

/** Mean and lower triangle of the covariance of the proposals: that of the points, shrunk a little to its diagonal. */
function shapeOf(points: Float64Array[], count: number) {
  const size = points.length;
  const mean = points.map((column) => column.reduce((sum, value) => sum + value, 0) / count);
  const shrunk = Math.min(1, (2 * size) / count);
  const lower = new Float64Array(size * size);
  for (let a = 0; a < size; a++) {
    for (let b = 0; b <= a; b++) {
      let sum = 0;
      for (let i = 0; i < count; i++) sum += (points[a][i] - mean[a]) * (points[b][i] - mean[b]);
      const value = WIDER * (a === b ? sum / count + 1e-10 : (1 - shrunk) * (sum / count));
      lower[a * size + b] = lower[b * size + a] = value;
    }
  }
  factorise(lower, size);
  return { mean, lower };
}

/** The logarithm of the prior density of a point over that of the shape the proposals have. */
function priorOverShape(points: Float64Array[], i: number, mean: number[], lower: Float64Array): number {
  const away = Float64Array.from(points, (column, a) => column[i] - mean[a]);
  solveLower(lower, points.length, away);
  let sum = 0;
  for (let a = 0; a < points.length; a++) sum += away[a] ** 2 - points[a][i] ** 2;
  return sum / 2;
}
