import type { CurvePoint, LawPicture } from '../../common/document/resultTypes';
import { lawPicture, lineHeight } from '../../common/results/lawPicture';
import { pictureOfValues, stepOf } from '../../common/results/valuesPicture';
import { smoothLine } from './smoothLine';

interface DrawnNumbers {
  /** Ascending, each once. */
  values: number[];
  shares: number[];
}

/** So few numbers are read one by one. */
const FEW = 10;
const MOST_CELLS = 20_000;

/**
 * Whole numbers as they were drawn, without the hills that chance makes of them. What chance can't make stays: a number that
 * stands out, and all of them where no smooth law fits. Nothing where so many are possible that hardly one was drawn twice.
 */
export function pictureOfDrawnCounts(
  { values, shares }: DrawnNumbers,
  draws: number,
  /** Hardly one is drawn only once. */
  isEachTold: boolean,
): LawPicture | undefined {
  const told = pictureOfValues({ values, shares }, true);
  const step = stepOf(values) ?? 1;
  const cells = Math.round((values.at(-1)! - values[0]) / step) + 1;
  // Between numbers that lie apart in no even steps, nothing is to be smoothed.
  const areApart = isEachTold && step === 1 && !!told?.points.length;
  if (values.length <= FEW || areApart) return told;
  if (cells > MOST_CELLS) return undefined;
  const counts = new Float64Array(cells);
  for (const [i, value] of values.entries())
    counts[Math.round((value - values[0]) / step)] = draws * shares[i];
  const smooth = smoothCounts(counts);
  if (!smooth) return told;
  const chances = Array.from(smooth, (count, i) => [values[0] + i * step, count / draws] as CurvePoint);
  if (step === 1) return lawPicture([], chances, { step: 1 });
  return pictureOfValues({ values: chances.map(([x]) => x), shares: chances.map(([, each]) => each) }, true);
}

/** A greater difference from the smooth count, squared in units of what chance makes, is no chance among many numbers. */
const STANDS_OUT = 18;
/** At the first and the last number there is often a real one. */
const STANDS_OUT_AT_END = 4;
/** So many of their standard deviations may all numbers together lie from a smooth law. */
const CHANCE = 6;

function smoothCounts(counts: Float64Array): Float64Array | undefined {
  const last = counts.length - 1;
  let smooth = evenedOut(counts);
  const distance = (i: number) => deviance(counts[i], smooth[i]);
  const outstanding = new Set(
    [...counts.keys()].filter((i) => distance(i) > (i === 0 || i === last ? STANDS_OUT_AT_END : STANDS_OUT)),
  );
  if (outstanding.size) {
    const others = counts.map((count, i) =>
      outstanding.has(i) ? usualBeside(counts, outstanding, i) : count,
    );
    smooth = evenedOut(others);
  }
  let [sum, free] = [0, 0];
  for (const i of counts.keys()) {
    if (outstanding.has(i) || smooth[i] < 1) continue;
    sum += distance(i);
    free++;
  }
  if (sum > free + CHANCE * Math.sqrt(2 * free)) return undefined;
  return smooth.map((count, i) => (outstanding.has(i) ? counts[i] : count));
}

/** Rare numbers are drawn more unevenly than the square of the difference would say. */
function deviance(count: number, expected: number) {
  const usual = Math.max(expected, 0.2);
  return 2 * ((count && count * Math.log(count / usual)) - (count - usual));
}

function usualBeside(counts: Float64Array, outstanding: ReadonlySet<number>, i: number) {
  const beside = [i - 1, i + 1].filter((at) => at >= 0 && at < counts.length && !outstanding.has(at));
  return beside.reduce((sum, at) => sum + counts[at] / beside.length, 0);
}

/** So many places stand for the draws. */
const PLACES = 2000;

/** The density of the draws, each anywhere within half a number. */
function evenedOut(counts: Float64Array): Float64Array {
  const total = counts.reduce((sum, count) => sum + count, 0);
  const values = new Float64Array(PLACES);
  let [at, before] = [0, 0];
  for (let k = 0; k < PLACES; k++) {
    const place = ((k + 0.5) / PLACES) * total;
    while (at < counts.length - 1 && before + counts[at] < place) before += counts[at++];
    values[k] = at - 0.5 + (place - before) / counts[at];
  }
  const line = smoothLine({ values, missing: 0 }, total, 1 / 3);
  return counts.map((_, i) => total * lineHeight(line, i));
}
