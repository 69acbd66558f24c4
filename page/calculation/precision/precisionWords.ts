/*
 * Turns durations, shares, counts and lists of names into short English text for the precision
 * views. The functions are pure and hold no state, so they can be called in any order. Where the
 * unit depends on the size, it is chosen from the unrounded value and the rounding comes
 * afterwards.
 */
import { formatSignificant } from '../../../common/document/stateIntervals';
import { grouped } from '../../../common/text/countTexts';

const MINUTE = 60_000;

export function roughDuration(ms: number): string {
  if (ms < 1000) return 'under a second';
  return ms < MINUTE ? `about ${Math.round(ms / 1000)} s` : `about ${Math.round(ms / MINUTE)} min`;
}

/** "0.2 s", "12.3 s", "1 min 1 s", "1 h 2 min". */
export function preciseDuration(ms: number): string {
  const seconds = ms / 1000;
  if (seconds < 60) return `${formatSignificant(seconds, seconds < 1 ? 1 : 3)} s`;
  // Rounding before the split keeps the seconds below 60: 119.7 s becomes 120 and reads "2 min",
  // not "1 min 60 s".
  const whole = Math.round(seconds);
  if (seconds < 600) return twoUnits(Math.floor(whole / 60), 'min', whole % 60, 's');
  const minutes = Math.round(seconds / 60);
  return minutes < 60 ? `${minutes} min` : `${Math.floor(minutes / 60)} h ${minutes % 60} min`;
}

function twoUnits(large: number, largeUnit: string, small: number, smallUnit: string) {
  return small ? `${large} ${largeUnit} ${small} ${smallUnit}` : `${large} ${largeUnit}`;
}

export function percentWords(share: number): string {
  return `±${formatSignificant(100 * share, 2)}%`;
}

export function particleCountWords(count: number): string {
  if (count >= 1e9) return `~${(count / 1e9).toFixed(1)}B particles`;
  if (count >= 1e6) return `~${(count / 1e6).toFixed(1)}M particles`;
  return `~${grouped(count)} particles`;
}

export function twoDigitCount(count: number): string {
  // toPrecision may answer with an exponent, as "1.2e+4" for 12,345; Number undoes that, so the
  // text is "12,000".
  return Number(count.toPrecision(2)).toLocaleString('en-GB');
}

/** "A", "A and B", "A, B and C", "A, B, C and 2 more". */
export function nameList(names: readonly string[]): string {
  // The rest counts as a fourth item, so the "and" lands before it: five names give "A, B, C and 2
  // more".
  const shown = names.length > 3 ? [...names.slice(0, 3), `${names.length - 3} more`] : names;
  return shown.length < 2 ? (shown[0] ?? '') : `${shown.slice(0, -1).join(', ')} and ${shown.at(-1)}`;
}

/** How a network came by its figures without drawing any. */
export const UNSAMPLED_WORDS = {
  exact: 'solved exactly — no sampling',
  computed: 'computed — no sampling',
};
