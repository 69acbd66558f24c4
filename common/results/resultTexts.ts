import type { SummaryStatistics } from '../document/resultTypes';
import { formatSignificant } from '../document/stateIntervals';
import { withMinusSign } from '../text/minusSign';
import type { BinsSummary } from './binsSummary';
import type { PercentileRead } from './percentileReading';
import type { Statistic } from './statistics';

type Statistics = SummaryStatistics | null | undefined;
type NumberFormat = (value: number) => string;

const NOTHING = '—';

/** "12%", or "<0.05%" for a value beyond what the result's grid covers. */
export function percentileReadText(read: PercentileRead, format: NumberFormat = shortPercent): string {
  if (typeof read.pct === 'number') return `${format(read.pct)}%`;
  if (read.source !== 'outside') return NOTHING;
  return `${read.side === 'below' ? '<' : '>'}${format(read.edge!)}%`;
}

function shortPercent(percent: number) {
  return percent.toFixed(percent < 10 ? 1 : 0);
}

/** The value, "∞" for what never happens, or "beyond P99.95" for a percentile that the result's grid does not reach. */
export function quantileReadText(read: PercentileRead, format: NumberFormat): string {
  if (typeof read.value === 'number') return format(read.value);
  if (read.endless) return read.side === 'below' ? '−∞' : '∞';
  return read.source === 'outside' ? `${read.side === 'below' ? 'below' : 'beyond'} P${read.edge}` : NOTHING;
}

/** The size of a distribution's figures, against which rounding noise shows as such. */
export function distributionScale({
  iqr,
  std,
  median,
  mode,
}: Partial<Pick<BinsSummary, 'iqr' | 'std' | 'median' | 'mode'>>): number {
  const size = (value: number | undefined) => (Number.isFinite(value) ? Math.abs(value!) : 0);
  const scale = Math.max(size(iqr) > 0 && iqr! > 0 ? iqr! : size(std), size(median));
  // A mode very far out says nothing of the others' size.
  return scale > 0 && size(mode) > 1e6 * scale ? scale : Math.max(scale, size(mode));
}

/** From here on nobody counts the zeros. */
const LARGE = 1e9;

/** A figure of a distribution; what is only rounding noise on its scale is "0". */
export function formatRelativeToScale(x: number, scale: number, digits = 5): string {
  return Math.abs(x) <= Math.max(Math.abs(scale) * 1e-9, 1e-12) ? '0' : figureOf(x, digits);
}

/** It has the size of squared figures: beside a tiny deviation it is no rounding noise. */
export function formatVariance(variance: number, scale: number, digits = 5): string {
  return Math.abs(variance) <= (scale * 1e-9) ** 2 ? '0' : figureOf(variance, digits);
}

function figureOf(x: number, digits: number) {
  const text = formatSignificant(x, digits);
  // As the axes write it: "1.2e12".
  const isLarge = Math.abs(x) >= LARGE && Number.isFinite(x);
  return withMinusSign(isLarge ? Number(text).toExponential().replace('+', '') : text);
}

export function meanVarianceText(
  mean: unknown,
  variance: unknown,
  format: NumberFormat,
  formatSpread = format,
): string {
  const [average, spread] = [mean, variance].map((value) => (isBlank(value) ? Number.NaN : Number(value)));
  if (!Number.isFinite(average)) return 'no finite mean';
  const words = Number.isFinite(spread) ? `var ${formatSpread(spread)}` : 'no finite variance';
  return `mean ${format(average)} · ${words}`;
}

function isBlank(value: unknown) {
  return value === null || value === undefined || value === '';
}

/** Why a row of the statistics has no figure. */
export function missingMomentText({ missing }: Pick<Statistic, 'missing'>, statistics: Statistics): string {
  return missing ? statistics?.momentsReason || missing : NOTHING;
}

/** What stands in place of a result whose function had no value in any run. */
export function noValueText(statistics: Statistics): string | undefined {
  return (statistics?.undefined ?? 0) >= 1
    ? 'No value in any run: its function is undefined there, or it is a time that never comes.'
    : undefined;
}

export function lacksSamplingError(statistics: Statistics): boolean {
  return (
    statistics?.particleSamplingError === undefined && statistics?.percentileSamplingErrors === undefined
  );
}
