import type { LawPicture } from '../document/resultTypes';
import { lawPicture, withoutRounding } from './lawPicture';

interface Values {
  /** Ascending, each once. */
  values: ArrayLike<number>;
  shares: ArrayLike<number>;
}

/** So many single values can be told apart in a chart. */
const MOST_POINTS = 100;

/** A law that has single values only; nothing where these are too many to be told one by one, and no numbers in even steps. */
export function pictureOfValues({ values, shares }: Values, whole: boolean): LawPicture | undefined {
  const held = Array.from(values, (x, i) => [x, shares[i]] as const).filter(([, share]) => share > 0);
  const total = held.reduce((sum, [, share]) => sum + share, 0);
  const possible = withoutRounding(held.map(([x, share]) => [x, share / total]));
  const step = stepOf(possible.map(([x]) => x));
  const areFew = possible.length <= MOST_POINTS;
  if (areFew && !(whole && step && areSideBySide(possible, step))) return lawPicture(possible);
  if (!step) return undefined;
  const line = withNumbersBetween(possible, step);
  return whole ? lawPicture([], line, { step }) : lawPicture([], line);
}

type Chance = readonly [value: number, share: number];

/** The largest step in which all values lie; nothing where rounding is all that they share. */
export function stepOf(values: readonly number[]): number | undefined {
  if (values.length < 2) return Number.isInteger(values[0]) ? 1 : undefined;
  const size = Math.max(Math.abs(values[0]), Math.abs(values.at(-1)!));
  const least = 1e-9 * size;
  let step = 0;
  for (let i = 1; i < values.length; i++) {
    let [larger, smaller] = [step, values[i] - values[i - 1]];
    while (smaller > least)
      [larger, smaller] = [smaller, larger - smaller * Math.floor(larger / smaller + 1e-6)];
    step = larger;
    if (step < 1e-5 * size) return undefined;
  }
  return Number(step.toPrecision(9));
}

/** Most of the probability lies at numbers whose neighbours are possible too: in steps of 1, as counts mostly are. */
function areSideBySide(possible: readonly Chance[], step: number): boolean {
  if (step !== 1) return false;
  const isAlone = ([x]: Chance, i: number) =>
    possible[i - 1]?.[0] !== x - 1 && possible[i + 1]?.[0] !== x + 1;
  return possible.reduce((sum, each, i) => (isAlone(each, i) ? sum + each[1] : sum), 0) < 0.5;
}

/** Impossible numbers have a place where a line would pass over them. */
export function withNumbersBetween(possible: readonly Chance[], step: number): [number, number][] {
  return possible.flatMap(([x, share], i) => {
    const before = possible[i - 1]?.[0];
    const missing = before === undefined ? 0 : Math.round((x - before) / step) - 1;
    const [first, last] = [before + step, x - step];
    const empty: [number, number][] =
      missing > 1
        ? [
            [first, 0],
            [last, 0],
          ]
        : missing
          ? [[first, 0]]
          : [];
    return [...empty, [x, share]];
  });
}
