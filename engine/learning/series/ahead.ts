import { LAWS } from '../../../common/laws/lawTable';
import { truncatedQuantile, windowOf } from '../../../common/laws/truncation';
import type { SeriesFuture } from '../../../common/routes/seriesReportTypes';
import { record } from '../../document/foreignRecords';
import type { RandomStream } from '../../numeric/random';

/** Draws the values that follow the data, step by step from 1. */
export interface Ahead {
  normal(step: number, mean: number, sd: number): number;
  poisson(step: number, expected: number): number;
  binomial(step: number, trials: number, chance: number): number;
}

/** What is known in advance, by step. */
export interface Findings {
  points: ReadonlyMap<number, number>;
  ranges: ReadonlyMap<number, readonly [min: number, max: number]>;
}

/** What someone entered for later steps, on the scale of the model. */
export function findingsOf(future: SeriesFuture | undefined, log: boolean): Findings {
  const { points = {}, ranges = {} } = record(future) as SeriesFuture;
  const turned = (value: number) => (log ? Math.log(Math.max(0, value)) : value);
  return {
    points: new Map(Object.entries(points).map(([step, value]) => [Number(step), turned(value)])),
    ranges: new Map(
      Object.entries(ranges).map(([step, [min, max]]) => [
        Number(step),
        [min === null ? -Infinity : turned(min), max === null ? Infinity : turned(max)],
      ]),
    ),
  };
}

export const UNLIKELY_COURSE =
  'Hardly any course of this series comes to the values entered for later steps. Check them, or remove them to see its own course.';

/** Nothing is known in advance. */
export function freely(random: RandomStream): Ahead {
  return {
    normal: (_step, mean, sd) => mean + sd * random.normal(),
    poisson: (_step, expected) => poisson(expected, random),
    binomial: (_step, trials, chance) => binomial(trials, chance, random),
  };
}

/** Known values take the place of drawn ones, and weigh the course by how likely they were on its way. */
export function heldTo({ points, ranges }: Findings, random: RandomStream): Ahead & { logWeight: number } {
  const free = freely(random);
  const draw = (step: number, name: 'Normal' | 'Poisson' | 'Binomial', a: number, b: number) => {
    const point = points.get(step);
    const law = LAWS[name];
    if (point !== undefined) {
      ahead.logWeight += law.logDensity(point, a, b, 0, 0);
      return point;
    }
    const range = ranges.get(step);
    if (!range) return undefined;
    const [min, max] = range;
    if (name === 'Normal') {
      const window = windowOf(law, min, max, a, b, 0, 0);
      ahead.logWeight += Math.log(window.mass);
      return window.mass > 0 ? truncatedQuantile(law, window, random.uniform(), a, b, 0, 0) : min;
    }
    const below = min > 0 ? law.cdf(Math.ceil(min) - 1, a, b, 0, 0) : 0;
    const mass = (max === Infinity ? 1 : law.cdf(Math.floor(max), a, b, 0, 0)) - below;
    ahead.logWeight += Math.log(Math.max(0, mass));
    return mass > 0 ? law.quantile(below + random.uniform() * mass, a, b, 0, 0) : min;
  };
  const ahead = {
    logWeight: 0,
    normal: (step: number, mean: number, sd: number) =>
      draw(step, 'Normal', mean, sd ** 2) ?? free.normal(step, mean, sd),
    poisson: (step: number, expected: number) =>
      draw(step, 'Poisson', expected, 0) ?? free.poisson(step, expected),
    binomial: (step: number, trials: number, chance: number) =>
      draw(step, 'Binomial', trials, chance) ?? free.binomial(step, trials, chance),
  };
  return ahead;
}

/** From a few hundred on the normal law is as good. */
function poisson(expected: number, random: RandomStream): number {
  if (expected > 300) return Math.max(0, Math.round(expected + Math.sqrt(expected) * random.normal()));
  let product = random.uniform();
  let count = 0;
  for (const end = Math.exp(-expected); product > end; count++) product *= random.uniform();
  return count;
}

function binomial(trials: number, chance: number, random: RandomStream): number {
  if (trials > 400) {
    const spread = Math.sqrt(trials * chance * (1 - chance));
    return Math.min(trials, Math.max(0, Math.round(trials * chance + spread * random.normal())));
  }
  let hits = 0;
  for (let i = 0; i < trials; i++) hits += Number(random.uniform() < chance);
  return hits;
}

/** How near a drawn level has to come to a known one, in standard deviations of all levels. */
const NEAR = 0.15;

/** Where the level now follows from the parameters, courses count by how near theirs comes to what is known of it. */
export function weighLevels(
  levels: ArrayLike<number>,
  { points, ranges }: Findings,
  logWeights: Float64Array,
): void {
  const [point, range] = [points.get(0), ranges.get(0)];
  if (point === undefined && !range) return;
  const all = Array.from(levels);
  const mean = all.reduce((sum, level) => sum + level, 0) / all.length;
  const spread = Math.sqrt(all.reduce((sum, level) => sum + (level - mean) ** 2, 0) / all.length);
  all.forEach((level, i) => {
    if (point !== undefined) logWeights[i] -= 0.5 * ((level - point) / (NEAR * spread)) ** 2;
    if (range && !(level >= range[0] && level <= range[1])) logWeights[i] = -Infinity;
  });
}
