import type { SummaryStatistics } from '../../../common/document/resultTypes';
import { formatSignificant } from '../../../common/document/stateIntervals';
import { type PercentileGrid, percentileGrid } from '../../../common/results/percentileGrid';
import { isFiniteNumber, threeSignificant } from '../../kit/text/displayNumbers';
import type { ChartFrame } from '../../widgets/charts/marginalChartScales';
import type { NodeChartInput } from '../../widgets/charts/nodeChartInput';
import type { ParameterRow } from './parameterRows';

/** An interval that reaches this many times beyond its centre is drawn on a logarithmic axis. */
const LOG_RANGE_RATIO = 50;
const LOG_NOTE = 'log scale';

interface ChartedFigure {
  lo: number;
  hi: number;
  median?: number;
  pct?: PercentileGrid;
}

interface Support {
  min?: number | null;
  max?: number | null;
}

/** The axis over which a row's distribution is drawn; null lets the chart choose. */
export function parameterChartFrame(
  { lo, hi, median }: Pick<ParameterRow, 'lo' | 'hi' | 'median'>,
  { summaryStatistics, axisBounds }: Pick<NodeChartInput, 'summaryStatistics' | 'axisBounds'>,
): ChartFrame | null {
  if (!isFiniteNumber(lo) || !isFiniteNumber(hi)) return null;
  const pct = percentileGrid(summaryStatistics);
  return supportedChartRange({ lo, hi, median, pct, support: axisBounds });
}

/** A distribution that takes less of a common axis would be a mere line. */
const LEAST_SHARE = 1 / 50;

/** The axes of the same figure in several groups: one for all, so that they can be compared. */
export function commonFrames(
  charts: readonly { frame: ChartFrame; statistics?: SummaryStatistics | null }[],
): ChartFrame[] {
  const own = charts.map(({ frame }) => frame);
  const lo = Math.min(...own.map((frame) => frame.lo));
  const hi = Math.max(...own.map((frame) => frame.hi));
  const log = own.some((frame) => frame.log);
  const width = ({ lo: from, hi: to }: Pick<ChartFrame, 'lo' | 'hi'>) =>
    log ? Math.log(to / from) : to - from;
  if ((log && lo <= 0) || own.some((frame) => width(frame) < LEAST_SHARE * width({ lo, hi }))) return own;
  return charts.map(({ statistics }) => {
    const note = log ? LOG_NOTE : truncationNote(percentileGrid(statistics), lo, hi);
    return { lo, hi, log, note };
  });
}

/** Never beyond the values that are possible. */
export function supportedChartRange({
  support,
  ...figure
}: ChartedFigure & { support?: Support }): ChartFrame {
  const frame = chartRangeFor(figure);
  const min = isFiniteNumber(support?.min) ? support.min : -Infinity;
  const max = isFiniteNumber(support?.max) ? support.max : Infinity;
  // A logarithmic axis can't begin at 0.
  const lo = frame.log && min <= 0 ? frame.lo : Math.max(frame.lo, min);
  return { ...frame, lo, hi: Math.min(frame.hi, max) };
}

/** The axis around an interval, with most of the tails and a note on what they hold beyond it. */
export function chartRangeFor(figure: ChartedFigure): ChartFrame {
  const { lo, hi, median, pct = [] } = figure;
  const centre = isFiniteNumber(median) ? median : (lo + hi) / 2;
  const spansMagnitudes = hi / centre > LOG_RANGE_RATIO || centre / lo > LOG_RANGE_RATIO;
  if (lo > 0 && centre > 0 && hi > lo && spansMagnitudes) {
    const room = (hi / lo) ** 0.1;
    return { lo: lo / room, hi: hi * room, log: true, note: LOG_NOTE };
  }
  const span = hi > lo ? hi - lo : Math.abs(hi) * 0.2 || 1;
  const at = (percent: number) => pct.find(([each]) => each === percent)?.[1];
  let lower = Math.min(lo - 0.1 * span, Math.max(at(0.5) ?? Infinity, lo - span));
  const upper = Math.max(hi + 0.1 * span, Math.min(at(99.5) ?? -Infinity, hi + span));
  if (lo >= 0 && lower < 0) lower = 0;
  return { lo: lower, hi: upper, log: false, note: truncationNote(pct, lower, upper) };
}

/** What lies past the ends of the axis, in percent, as far as the grid of percentiles tells. */
function truncationNote(pct: PercentileGrid, lower: number, upper: number) {
  const below = Math.max(0, ...pct.flatMap(([percent, value]) => (value < lower ? [percent] : [])));
  const above = Math.max(0, ...pct.flatMap(([percent, value]) => (value > upper ? [100 - percent] : [])));
  if (below + above <= 1) return '';
  const share = (percent: number) => `more than ${formatSignificant(percent, 2)}%`;
  const past = `past ${threeSignificant(upper)}`;
  const under = `below ${threeSignificant(lower)}`;
  return above >= below
    ? `truncated: ${share(above)} lies ${past}${below > 1 ? `, ${share(below)} ${under}` : ''}`
    : `truncated: ${share(below)} lies ${under}${above > 1 ? `, ${share(above)} ${past}` : ''}`;
}
