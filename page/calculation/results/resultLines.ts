/*
 * Writes the figures of a distribution as two short lines, one with mean and variance and one with
 * percentiles. Both take their number format from a single scale derived from the summary, and
 * sampled figures get an error added when a precision basis is given.
 */
import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { binsSummary } from '../../../common/results/binsSummary';
import type { MarginalBins } from '../../../common/results/marginalBins';
import { valueAtPercentile } from '../../../common/results/percentileReading';
import {
  distributionScale,
  formatRelativeToScale,
  formatVariance,
  quantileReadText,
} from '../../../common/results/resultTexts';
import type { AccuracyDisplay } from '../../engine/figures/figureAccuracy';
import {
  type SamplingContext,
  statisticDisplayedError,
  withErrorSuffix,
} from '../../engine/figures/figureTexts';

/** How the figures were sampled, and how their errors are to be shown. */
interface PrecisionBasis {
  basis: SamplingContext;
  display: AccuracyDisplay;
}

/** "mean 4.1 · var 1.2" and "P5 2.1 · P95 6.3". With a precision basis the sampled figures carry their errors. */
export function meanAndIntervalLines(
  bins: MarginalBins,
  statistics: SummaryStatistics | null | undefined,
  percents: readonly [low: number, high: number],
  precision?: PrecisionBasis,
): { meanLine: string; intervalLine: string } {
  const summary = binsSummary(bins, statistics);
  const scale = distributionScale(summary);
  const format = (value: number) => formatRelativeToScale(value, scale, 4);
  // The statistic, "mean" or a percent such as 95, selects which error is asked for. The error is
  // written in the same format as the figure it follows.
  const withError = (text: string, statistic: 'mean' | number) =>
    precision
      ? withErrorSuffix(
          text,
          statisticDisplayedError(statistics, statistic, precision.basis, precision.display),
          format,
        )
      : text;
  const { mean, variance } = summary;
  // Tested apart from the mean, because a heavy-tailed distribution can have a finite mean and no
  // finite variance. When the mean is not finite either, the line says just that and this part is
  // dropped.
  const spread = Number.isFinite(variance)
    ? `var ${formatVariance(variance, scale, 4)}`
    : 'no finite variance';
  const reading = (percent: number) => {
    // A reading need not be a number. Its text then stands alone, since an error has meaning only
    // beside a figure.
    const read = valueAtPercentile(percent, { statistics, bins });
    const text = quantileReadText(read, format);
    return `P${percent} ${typeof read.value === 'number' ? withError(text, percent) : text}`;
  };
  // Percentiles keep the order in which they were passed: 5 and 95 give "P5 …" and then "P95 …",
  // joined by a dot.
  return {
    meanLine: Number.isFinite(mean)
      ? `mean ${withError(format(mean), 'mean')} · ${spread}`
      : 'no finite mean',
    intervalLine: percents.map(reading).join(' · '),
  };
}

export const MISSING_NETWORK_PARTICLES_TEXT =
  'The last calculation of this case didn’t include every network these nodes are in, so some have no particles in the engine. Calculate or Recalculate first calculates the networks this analysis reads, for this case, then refreshes it.';
