/*
 * Turns the engine's numbers into the short texts shown beside figures, and works out the error
 * that goes with them. For a statistic, a sampling context is read from the case first, then the
 * standard error is looked up, then it is scaled to the display the user chose. Anything that has
 * no error yields undefined along this path, so that no "±" is written. The formatters share one
 * dash for unusable values and one way of raising exponents.
 */
import type { Case } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { percentileGrid } from '../../../common/results/percentileGrid';
import { gridValueAt } from '../../../common/results/percentileReading';
import { formatRelativeToScale } from '../../../common/results/resultTexts';
import { isOnParticles } from '../../model/cases/isOnParticles';
import { type AccuracyDisplay, displayedError, ownErrorForDisplay } from './figureAccuracy';

type Maybe = number | null | undefined;
type Statistics = SummaryStatistics | null | undefined;

/** The raised form of each character of an exponent. */
export const SUPERSCRIPTS: Record<string, string> = {
  0: '⁰',
  1: '¹',
  2: '²',
  3: '³',
  4: '⁴',
  5: '⁵',
  6: '⁶',
  7: '⁷',
  8: '⁸',
  9: '⁹',
  '-': '⁻',
  '+': '⁺',
};

const NOTHING = '—';

/**
 * Rejects NaN and the infinities as well, so the code behind this check can compare and format
 * freely.
 */
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);

/** How a figure was sampled, which its error depends on. */
export interface SamplingContext {
  sampled: boolean;
  reps?: number;
  particles?: number;
}

/**
 * `forcedSampled` marks the figure as sampled whatever the case says; the replicate and particle
 * counts still come from the network's diagnostics and may be undefined.
 */
export function samplingContextOf(
  caseResult: Pick<Case, 'engine' | 'diagnostics'> | null | undefined,
  networkId: string,
  forcedSampled = false,
): SamplingContext {
  const diagnostics = entryOf(caseResult?.diagnostics, networkId);
  return {
    sampled: forcedSampled || isOnParticles(caseResult, networkId),
    reps: diagnostics?.replicates,
    particles: diagnostics?.particles,
  };
}

/** The standard error of the "mean" or of a percentile, for a sampled figure that has one. */
export function statisticSamplingError(
  statistics: Statistics,
  statistic: 'mean' | number,
  { sampled }: SamplingContext,
): number | undefined {
  if (!sampled || !statistics || statistics.exact) return undefined;
  const errors = statistics.percentileSamplingErrors;
  // The key of a whole percentile may be written "5" or "5.0", so both are tried before a value is
  // read from the neighbours.
  const error =
    statistic === 'mean'
      ? statistics.particleSamplingError
      : (errors?.[String(statistic)] ?? errors?.[statistic.toFixed(1)] ?? errorBetween(errors, statistic));
  // An error of zero counts as none, so "± 0" is not shown.
  return isNumber(error) && error > 0 ? error : undefined;
}

/** A percentile between two others is about as uncertain as they are. */
function errorBetween(percentiles: Record<string, number> | undefined, percent: number) {
  const errors = percentileGrid({ percentiles });
  // With no stored errors the first comparison is against undefined and fails, which keeps the
  // last entry from being read. Percentiles outside the stored range get no error rather than an
  // extrapolated one.
  const isCovered = percent >= errors[0]?.[0] && percent <= errors.at(-1)![0];
  return isCovered ? gridValueAt(errors, percent) : undefined;
}

export function statisticDisplayedError(
  statistics: Statistics,
  statistic: 'mean' | number,
  context: SamplingContext,
  display: AccuracyDisplay,
): number | undefined {
  const error = statisticSamplingError(statistics, statistic, context);
  // The replicate count decides the t quantile: a standard error of 2 on four replicates shows as
  // 2 × 2.353 = 4.706 in interval display.
  return error === undefined ? undefined : displayedError(error, display, context.reps, context.particles);
}

export function figureDisplayedError(
  figure: { exact?: boolean; error?: number | null } | null | undefined,
  display: AccuracyDisplay,
): number | undefined {
  const error = figure?.error;
  // Such a figure brings no replicate count, so its interval uses the normal quantile 1.645
  // instead of a t quantile.
  return !figure?.exact && isNumber(error) && error > 0 ? ownErrorForDisplay(error, display) : undefined;
}

export function withErrorSuffix(text: string, error: Maybe, format: (error: number) => string): string {
  return isNumber(error) ? `${text} ± ${format(error)}` : text;
}

/** Writes figures of one size: five digits, rounding noise as "0". */
export function numberFormatter(scale: number): (value: number) => string {
  return (value) => formatRelativeToScale(value, scale);
}

/** "1.234×10⁻⁴". */
function powerForm(value: number, digits: number) {
  // Going through Number drops trailing zeros and the plus sign of the exponent: 0.0004 at four
  // digits gives "4.000e-4" and is written 4×10⁻⁴.
  const [mantissa, exponent] = value.toExponential(digits - 1).split('e');
  return `${Number(mantissa)}×10${raised(String(Number(exponent)))}`;
}

function raised(text: string) {
  return text.replace(/[\d+-]/g, (character) => SUPERSCRIPTS[character]);
}

export function formatProbabilityAsPercent(p: Maybe): string {
  return probabilityText(p, 100, '%');
}

export function formatProbability(p: Maybe): string {
  return probabilityText(p, 1, '');
}

/** A probability below 1 never reads as certain. */
function probabilityText(p: Maybe, whole: number, unit: string) {
  // The order of these tests matters: values of 1 or more stop at the whole, so 1.2 reads "1". The
  // limit of 0.001 applies to the probability itself, not to the percentage, and the power form
  // carries no unit.
  if (!isNumber(p) || p < 0) return NOTHING;
  if (p === 0) return '0';
  if (p >= 1) return whole + unit;
  if (p < 0.001) return powerForm(p, 4);
  const text = formatSignificant(whole * p, 4);
  // Compares the rounded text, not p: 0.99996 becomes 100 at four digits and is therefore written
  // "> 99.99%".
  return Number(text) >= whole ? `> ${whole === 1 ? '0.9999' : '99.99'}${unit}` : text + unit;
}

/** The number whose natural logarithm is given; a very large or small one as a power of ten. */
export function formatExpOfLog(log: Maybe): string {
  if (typeof log !== 'number' || Number.isNaN(log)) return NOTHING;
  // The logarithm of zero is minus infinity, so this is a real zero and not a missing value.
  if (!Number.isFinite(log)) return log > 0 ? '∞' : '0';
  const power = log / Math.LN10;
  // The size is judged on the logarithm, so Math.exp runs only on moderate values and cannot
  // overflow. From a million upwards, or a millionth downwards, just the nearest power is kept: a
  // logarithm of 20 is 8.69 powers of ten and reads 10⁹.
  return Math.abs(power) >= 6
    ? `10${raised(String(Math.round(power)))}`
    : formatSignificant(Math.exp(log), 3);
}

export function formatTwoSignificant(value: Maybe): string {
  if (!isNumber(value)) return NOTHING;
  return value > 0 && value < 1e-4 ? powerForm(value, 2) : formatSignificant(value, 2);
}

/** Why a sampled shape is rough, where few particles are left under the findings. */
export function fewDistinctParticlesNote(effective: Maybe, particles: Maybe): string | undefined {
  // The limit is a tenth of the particles, exclusive: 99 of 1,000 gives the note, 100 does not.
  if (!isNumber(effective) || !isNumber(particles) || particles <= 0 || effective >= 0.1 * particles)
    return undefined;
  const [left, all] = [effective, particles].map((count) => Math.round(count).toLocaleString('en-GB'));
  return `Few distinct particles: about ${left} effective particles of ${all} under this case's findings, so the shape is rough. Run to precision raises the particles.`;
}

/** "10^-4" with a raised exponent. */
export function superscriptPowers(text: string): string {
  return text.replace(/10\^(-?\d+)/g, (_, exponent: string) => `10${raised(exponent)}`);
}

/** A p value beyond what the engine can resolve. */
export function pValueBeyondText({
  p,
  pBeyond,
  pBound,
}: {
  p?: number;
  pBeyond?: boolean;
  pBound?: string;
}): string | undefined {
  if (!pBeyond || !pBound || !isNumber(p)) return undefined;
  const below = pBound === 'below';
  // Near 1 the distance to 1 carries the information, so that is what gets two digits: 1 − 1e-9
  // becomes "> 1 − 1e-9".
  const [mantissa, exponent] = (below ? p : 1 - p).toExponential(1).split('e');
  const bound = `${Number(mantissa)}e${Number(exponent)}`;
  return below ? `< ${bound}` : `> 1 − ${bound}`;
}

/** An answer that has no values for some nodes. */
interface MissingValues {
  missing?: string[];
  missingReasons?: Record<string, string>;
}

export function missingParticleValuesText(
  { missing = [], missingReasons = {} }: MissingValues,
  nameOf: (nodeId: string) => string,
): string | undefined {
  // Undefined rather than an empty sentence lets the caller leave the note out.
  if (!missing.length) return undefined;
  const names = missing.map((node) => {
    // Reasons are optional for each node; one without a reason is listed by its name alone.
    const reason = entryOf(missingReasons, node);
    return reason ? `${nameOf(node)} (${reason})` : nameOf(node);
  });
  return `No particle values for: ${names.join('; ')}.`;
}
