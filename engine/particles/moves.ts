import type { RandomStream } from '../numeric/random';
import { calculate, emptyPopulation, type Population, type Surroundings } from './population';
import { heights, shapeOf } from './proposals';
import type { Draws } from './sampling';
import { siteMoves } from './siteMoves';
import type { Step } from './steps';

/** The log-likelihood that draws shall follow. */
export type Target = (draws: Pick<Draws, 'weight' | 'outside'>) => Float64Array;

/** Moves all draws about until they have forgotten where they were, or `most` sweeps are done; `moved`: the share that left its place. */
type Mover = (
  target: Target,
  options?: { atEnd?: boolean; most?: number },
) => { moved: number; sweeps: number };

const MOST_SWEEPS = 40;
/** How much of where they were draws may remember, as a correlation: on the way, and in the end. */
const REMEMBERED = { onTheWay: 0.3, atEnd: 0.15 };

/** The share of draws that must have moved where numbers are drawn anew, which no correlation tells. */
const MOVED = 0.9;

/**
 * Each sweep moves all variables at once, then one after another. The first leads through long narrow valleys, the
 * second also where many values hang on one: those below then keep their places. Both are Metropolis moves; the first is a
 * preconditioned Crank–Nicolson proposal (Cotter et al., 2013) around the normal law that fits the draws.
 */
export function moverOf(
  steps: Step[],
  population: Population,
  around: Surroundings,
  random: RandomStream,
): Mover {
  const { draws, coordinates, seeds, cells } = population;
  const { count } = draws;
  const proposed = emptyPopulation(steps, count, around);
  draws.weighing = proposed.draws.weighing = true;
  const moveSites = siteMoves(steps, population, proposed, random);
  const chances = new Float64Array(count);
  const noise = new Float64Array(count);
  const fed = steps.find((step) => step.apart === 'fed');
  let stride = 0.9;
  /** How many of the seeds change at a time, and how many did before. */
  let changing = seeds.length;
  let changed = 0;

  /** Calculates what was proposed and keeps it where it is likely enough; gives the share kept. */
  const decide = (target: Target, moved: Uint8Array, bonus?: Float64Array) => {
    calculate(proposed, steps);
    const [before, after] = [target(draws), target(proposed.draws)];
    const accepted = new Uint8Array(count);
    let kept = 0;
    random.fillUniform(chances);
    for (let i = 0; i < count; i++) {
      if (!(Math.log(chances[i]) < after[i] - before[i] + (bonus ? bonus[i] : 0))) continue;
      accepted[i] = moved[i] = 1;
      kept++;
    }
    cells.forEach((column, k) => {
      const other = proposed.cells[k];
      for (let i = 0; i < count; i++) if (accepted[i]) column[i] = other[i];
    });
    return kept / count;
  };

  return (target, { atEnd = false, most = MOST_SWEEPS } = {}) => {
    const moved = new Uint8Array(count);
    const start = coordinates.map((column) => column.slice());
    const firstSeeds = seeds.map((column) => column.slice());
    const shape = coordinates.length ? shapeOf(coordinates, draws.stop) : undefined;
    let sweeps = 0;
    while (sweeps < Math.min(most, MOST_SWEEPS)) {
      sweeps++;
      draws.stop.check();
      if (shape) {
        const whitened = shape.whiten(coordinates);
        const kept = Math.sqrt(1 - stride * stride);
        const next = whitened.map((column) => {
          random.fillNormal(noise);
          return column.map((each, draw) => kept * each + stride * noise[draw]);
        });
        shape.unwhiten(next, proposed.coordinates);
        proposed.draws.rows.set(draws.rows);
        copy(seeds, proposed.seeds);
        const before = heights(coordinates, whitened);
        const bonus = heights(proposed.coordinates, next).map((after, draw) => after - before[draw]);
        const rate = decide(target, moved, bonus);
        stride = Math.min(1, Math.max(0.02, stride * Math.exp((rate - 0.3) / 2)));
        moveSites(target, moved);
      }
      if (fed || seeds.length) copy(coordinates, proposed.coordinates);
      if (fed) {
        copy(seeds, proposed.seeds);
        // Any draw of the earlier groups is as likely as another. Each run has its own part of them: from the same few
        // all would come out alike, and their differences tell the errors.
        const { key, replicates = 1 } = around;
        const among = around.sampling.feeds.get(fed.variable.index)!.draws!.length / replicates;
        random.fillUniform(noise);
        for (let draw = 0; draw < count; draw++)
          proposed.draws.rows[draw] = Math.floor(((key.replicate ?? 0) + noise[draw]) * among);
        decide(target, moved);
      }
      if (seeds.length) {
        proposed.draws.rows.set(draws.rows);
        copy(seeds, proposed.seeds);
        for (let k = 0; k < changing; k++) {
          random.fillUniform(noise);
          const column = proposed.seeds[changed++ % seeds.length];
          for (let draw = 0; draw < count; draw++) column[draw] = Math.floor(noise[draw] * 2 ** 32);
        }
        const rate = decide(target, moved);
        if (rate > 0.5) changing = Math.min(seeds.length, 2 * changing);
        else if (rate < 0.2) changing = Math.max(1, changing / 2);
      }
      const enough = atEnd ? REMEMBERED.atEnd : REMEMBERED.onTheWay;
      if (fed && shareOf(moved) <= MOVED) continue;
      if (remembered(start, coordinates) < enough && shareKept(firstSeeds, seeds) < enough) break;
    }
    return { moved: shareOf(moved), sweeps };
  };
}

function copy(from: Float64Array[], to: Float64Array[]) {
  from.forEach((column, k) => {
    to[k].set(column);
  });
}

/** The share of the seeds that are still the same. */
function shareKept(before: Float64Array[], now: Float64Array[]): number {
  let kept = 0;
  now.forEach((column, k) => {
    for (let i = 0; i < column.length; i++) if (column[i] === before[k][i]) kept++;
  });
  return kept / (now.length * now[0]?.length || 1);
}

function shareOf(moved: Uint8Array) {
  return moved.reduce((sum, each) => sum + each, 0) / moved.length;
}

/** The highest correlation of a coordinate with what it was, beyond what chance makes of none. */
function remembered(before: Float64Array[], now: Float64Array[]): number {
  const count = now[0]?.length ?? 0;
  let highest = 0;
  now.forEach((column, k) => {
    let [a, b, aa, bb, ab] = [0, 0, 0, 0, 0];
    for (let i = 0; i < count; i++) {
      const [x, y] = [before[k][i], column[i]];
      a += x;
      b += y;
      aa += x * x;
      bb += y * y;
      ab += x * y;
    }
    const spread = Math.sqrt((aa - (a * a) / count) * (bb - (b * b) / count));
    highest = Math.max(highest, (ab - (a * b) / count) / spread || 0);
  });
  return highest - 2 / Math.sqrt(count);
}
