import { formatSignificant } from '../../../common/document/stateIntervals';
import {
  formatProbability,
  formatProbabilityAsPercent,
  SUPERSCRIPTS,
} from '../../engine/figures/figureTexts';
import {
  BRAND_BLUE,
  CHART_MEAN_COLOR,
  CHART_MEDIAN_COLOR,
  CHART_MODE_COLOR,
} from '../../kit/charts/displayColours';

/** Probabilities below it are written with an exponent. */
const SMALL_PROBABILITY = 0.001;
/** A logarithmic scale of densities reaches so many decades below its top. */
export const LOG_DENSITY_DECADES = 8;
/** The distribution, then the lines of its mean, median and mode. */
export const CHART_MARKER_COLORS = [BRAND_BLUE, CHART_MEAN_COLOR, CHART_MEDIAN_COLOR, CHART_MODE_COLOR];

function toSuperscript(text: string): string {
  return text.replace(/[\d+-]/g, (character) => SUPERSCRIPTS[character]);
}

/** "12.5%", and "4.2×10⁻⁴" for a small one. */
export function formatProbabilityPercent(p: number): string {
  if (!Number.isFinite(p) || p < 0) return '';
  if (p === 0) return '0';
  const percent = 100 * p;
  if (p >= SMALL_PROBABILITY) return percent >= 99.95 ? '100%' : `${percent.toFixed(1)}%`;
  const [mantissa, exponent] = p.toExponential(1).split('e');
  return `${mantissa}×10${toSuperscript(exponent)}`;
}

/** "0.125 (12.5%)". */
export function formatProbabilityWithPercent(p: number): string {
  if (!Number.isFinite(p) || p < 0) return '';
  if (p === 0) return '0';
  if (p >= 1) return '1 (100%)';
  if (p < SMALL_PROBABILITY) return formatProbability(p);
  return `${formatProbability(p)} (${formatProbabilityAsPercent(p)})`;
}

/** Never rounds away a digit before the point. */
export function formatTick(x: number, digits: number): string {
  if (Number.isInteger(x)) return String(x);
  return formatSignificant(x, Math.max(digits, Math.floor(Math.log10(Math.abs(x))) + 1, 1));
}

export function formatScientific(x: number, digits: number): string {
  if (!Number.isFinite(x)) return String(x);
  if (x === 0) return '0';
  const exponent = Math.floor(Math.log10(Math.abs(x)));
  return `${formatSignificant(x / 10 ** exponent, digits)}e${exponent}`;
}

/** With the range of the axis, what is only rounding noise on it reads "0". */
export function formatAxisNumber(x: number, digits: number, range = 0): string {
  const size = Math.abs(x);
  if (x === 0 || (range > 0 && size < range * 1e-6)) return '0';
  // With all digits before the point, it is shorter plain.
  return size >= Math.max(1e6, 10 ** digits) || size < 1e-4
    ? formatScientific(x, digits)
    : formatSignificant(x, digits);
}

/** So many digits that the two ends of an axis read differently. */
export function distinctDigits(lo: number, hi: number, digits: number, range?: number): number {
  if (!(hi > lo)) return digits;
  let count = digits;
  const written = (value: number) => Number(formatAxisNumber(value, count, range));
  while (count < 9 && written(lo) === written(hi)) count++;
  return count;
}
