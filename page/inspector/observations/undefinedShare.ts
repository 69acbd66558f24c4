import type { EndlessMass } from '../../../common/results/marginalBins';
import { shareText } from '../../calculation/results/missingValues';

/** Percentiles of a result's far tails. */
const TAIL_PERCENTILES = [0.01, 0.05, 0.1, 0.5, 99.5, 99.9, 99.95, 99.99];

/** What to say of a result whose function has no value in a small share of the runs; null for other shares. */
export function undefinedShareNote(share: number | null | undefined): string | null {
  if (typeof share !== 'number' || !(share > 0 && share < 0.01)) return null;
  const inside = TAIL_PERCENTILES.filter((p) => Number(Math.min(p, 100 - p).toFixed(6)) / 100 < share);
  const tails = inside.length
    ? `; ${inside.map((p) => `p${p}`).join(', ')} lie within the undefined share.`
    : '.';
  return (
    `Undefined in ${plainNumber(Number((100 * share).toPrecision(1)))}% of runs: the function has no value there ` +
    "(e.g. a log of a negative value, a rate with no change of sign) - the inputs reach values the formula can't " +
    `take; consider bounding the input. The statistics are over the runs with a value${tails}`
  );
}

/** The same of a larger share, in short: after the calculation it is told at length. */
export function missingShareNote(share: number | null | undefined): string | null {
  if (typeof share !== 'number' || !(share >= 0.01 && share < 1)) return null;
  return `No value in ${shareText(100 * share)} of runs: its function is undefined there. The statistics are over the runs with a value.`;
}

/** What to say of a result that is infinite in some runs, as the time of what may never happen. */
export function endlessNote({ below, above }: EndlessMass): string | null {
  if (!(below + above > 0)) return null;
  const parts = [
    above > 0 && `∞ in ${shareText(100 * above)} of runs: for a time, that is “never”`,
    below > 0 && `−∞ in ${shareText(100 * below)} of runs`,
  ];
  return `${parts.filter(Boolean).join('; ')}. Mean, mode and spread are those of the other runs; the percentiles are over all runs.`;
}

/** Never with an exponent. */
function plainNumber(value: number) {
  return value < 1e-6 ? value.toFixed(20).replace(/0+$/, '') : String(value);
}
