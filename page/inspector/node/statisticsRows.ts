/*
 * Turns a distribution and its summary into the labelled rows of a statistics table, for the
 * screen and for a spreadsheet. The bins are summarised first, and the spread found there sets the
 * scale on which the figures are written. A row then joins a value with its text, its tip and, for
 * a sampled result, its error. A figure that cannot be given keeps its row, with a value that is
 * not finite and a text that says why. The same module parses typed percentiles and judges whether
 * a mean can be relied on.
 */
import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { type BinsSummary, binsSummary } from '../../../common/results/binsSummary';
import type { MarginalBins } from '../../../common/results/marginalBins';
import { valueAtPercentile } from '../../../common/results/percentileReading';
import {
  distributionScale,
  formatRelativeToScale,
  formatVariance,
  missingMomentText,
  quantileReadText,
} from '../../../common/results/resultTexts';
import {
  percentileStatistic,
  STATISTICS,
  type Statistic,
  type StatisticKey,
} from '../../../common/results/statistics';
import { exactErrorText } from '../../calculation/precision/figureErrorTexts';
import { statisticValueOf } from '../../calculation/precision/precisionAnalysis';
import { type AccuracyDisplay, accuracyDisplayLabel } from '../../engine/figures/figureAccuracy';
import {
  type SamplingContext,
  statisticDisplayedError,
  statisticSamplingError,
} from '../../engine/figures/figureTexts';
import { tsvFromRows } from '../../kit/text/clipboardText';

export const DEFAULT_PERCENTILES = [5, 25, 50, 75, 95];

/** The percentiles typed, in their order; the usual ones when there are none. */
export function parsePercentileList(text: string): number[] {
  // Empty pieces go before the conversion, since Number would make them 0, a valid percentile. A
  // word becomes NaN and fails the range check. Repeats are kept.
  const typed = text
    .split(/[,\s]+/)
    .filter(Boolean)
    .map(Number)
    .filter((percent) => percent >= 0 && percent <= 100);
  // The fallback is the shared array itself, not a copy, so callers must not change it.
  return typed.length ? typed : DEFAULT_PERCENTILES;
}

export interface StatisticRow {
  label: string;
  /** Not finite where there is no figure. */
  value: number;
  text: string;
  /**
   * The value in full or its numerical error, or the reason why there is no figure.
   */
  tip: string;
  /** As it is shown: half of an interval, or a standard error. */
  error?: number;
  errorText?: string;
  /** The error is no larger than what it belongs to. */
  readable: boolean;
}

export interface StatisticsSource {
  bins: MarginalBins;
  statistics?: SummaryStatistics;
  percentiles: readonly number[];
  context: SamplingContext;
  display: AccuracyDisplay;
  /** The numerical errors of an exact result. */
  bound?: { mean?: number; sd?: number; percentile?: number };
}

export interface Statistics {
  summary: BinsSummary;
  /** Writes a figure of this distribution. */
  format(value: number): string;
  rows: StatisticRow[];
}

export function statisticsOf({
  bins,
  statistics,
  percentiles,
  context,
  display,
  bound,
}: StatisticsSource): Statistics {
  const summary = binsSummary(bins, statistics);
  const { std } = summary;
  const scale = distributionScale(summary);
  const format = (value: number) => formatRelativeToScale(value, scale, 5);
  const formatSpread = (value: number) => formatVariance(value, scale, 5);

  // Builds one row. The last argument is the text used when the value is not finite.
  const row = (
    statistic: Statistic & { key?: StatisticKey },
    value: number,
    missing = statistic.missing ?? '—',
  ) => {
    const known = Number.isFinite(value);
    // The variance is in squared units, so it needs a formatter other than that of the values.
    const write = statistic.key === 'variance' ? formatSpread : format;
    // A statistic that names no sampling error, or a result that has none, gets a row without
    // error fields.
    const { sampled } = statistic.error ?? {};
    const error =
      sampled === undefined ? undefined : statisticDisplayedError(statistics, sampled, context, display);
    // An error is measured against the larger of the value and the spread, so a mean near 0 is not
    // called unreadable just for being small. A value or spread of NaN counts as 0.
    const size = Math.max(Math.abs(value) || 0, std || 0);
    const exactTip =
      bound &&
      exactErrorText(
        statisticValueOf(bound, statistic),
        Number.isFinite(std) ? std / Math.sqrt(1000) : undefined,
      );
    const missingTip = statistic.missing ? missingMomentText(statistic, statistics) : missing;
    // An error makes a row unreadable when it exceeds the size: 2.12 against max(1, 0.5) does. A
    // size of 1e-12 or less is left out of this test.
    return {
      label: statistic.label,
      value,
      text: known ? write(value) : missing,
      tip: known ? (exactTip ?? String(value)) : missingTip,
      ...(error !== undefined && { error, errorText: `±${format(error)}` }),
      readable: !(error !== undefined && size > 1e-12 && error > size),
    };
  };
  const readAt = (percent: number) => {
    // A percentile out of reach has no value but still has a text, such as "beyond P95", which the
    // row shows in its place.
    const read = valueAtPercentile(percent, { statistics, bins });
    return { value: read.value ?? Number.NaN, text: quantileReadText(read, format) };
  };
  return {
    summary,
    format,
    rows: [
      ...STATISTICS.map((statistic) =>
        row(statistic, statistic.read(summary), statistic.key === 'median' ? readAt(50).text : undefined),
      ),
      ...percentiles.map((percent) => {
        const { value, text } = readAt(percent);
        return row(percentileStatistic(percent), value, text);
      }),
    ],
  };
}

/** The rows for a spreadsheet, their numbers in full. */
export function statisticsTsv(rows: readonly StatisticRow[], display: AccuracyDisplay): string {
  const withErrors = rows.some(({ error }) => error !== undefined);
  const head = ['Statistic', 'Value', ...(withErrors ? [`± ${accuracyDisplayLabel(display)}`] : [])];
  // Finite values are copied unrounded, others as their text. The error cell is added to all rows
  // or to none, which keeps the columns even.
  const cells = rows.map(({ label, value, text, error }) => [
    label,
    Number.isFinite(value) ? value : text,
    ...(withErrors ? [error] : []),
  ]);
  return tsvFromRows(head, cells) ?? '';
}

/** A mean that rests on a few extreme draws: its error is larger than itself and than where most draws lie. */
export function isMeanUnsettled(
  statistics: SummaryStatistics | undefined,
  mean: number,
  context: SamplingContext,
): boolean {
  // Uses the sampling error itself and not the displayed one, so the verdict does not change with
  // the chosen display.
  const error = statisticSamplingError(statistics, 'mean', context);
  if (error === undefined || !Number.isFinite(mean)) return false;
  // A percentile that cannot be read falls back on the mean. If both do, the range is 0 and the
  // mean alone decides.
  const [low, high] = [5, 95].map((percent) => valueAtPercentile(percent, { statistics }).value ?? mean);
  // With a mean of 1 and percentiles 0.1 and 1.9, the limit is max(1, 1.8) = 1.8: an error of 1.5
  // passes, one of 2 does not.
  return error > Math.max(Math.abs(mean), high - low);
}
