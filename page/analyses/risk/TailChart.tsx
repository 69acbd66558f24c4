import type { ReactNode } from 'react';
import type { LawPicture, SummaryStatistics } from '../../../common/document/resultTypes';
import type { MarginalBins } from '../../../common/results/marginalBins';
import type { PercentileGrid } from '../../../common/results/percentileGrid';
import { gridValueAt, quantileAt } from '../../../common/results/percentileReading';
import { quantileReadText } from '../../../common/results/resultTexts';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { fullRange, type ValueRange } from '../../widgets/charts/chartAxis';
import { FramedMarginalChart } from '../../widgets/charts/MarginalChart';
import { formatCursorValue, formatPercentNumber } from './riskTexts';

export interface TailChartProps {
  picture: LawPicture;
  bins: MarginalBins;
  statistics?: SummaryStatistics;
  integer?: boolean;
  /** The figures' own grid, which the tables read too. */
  pctGrid?: PercentileGrid;
  color: string;
  caption: string;
  /** Names the picture's file. */
  baseName: string;
  /** The level in per cent. */
  pct: number;
  width?: number;
  height?: number;
  /** The ends of the value axis, where charts are to be compared. */
  range?: readonly [low: number, high: number];
  /** Further controls above the chart. */
  actions?: ReactNode;
}

/** A distribution with the value at a level marked and the tail beyond it shaded. */
export function TailChart({
  picture,
  bins,
  statistics,
  integer,
  pctGrid = [],
  color,
  caption,
  baseName,
  pct,
  width = 340,
  height = 210,
  range,
  actions,
}: TailChartProps) {
  const { value, text } = tailCursor({ bins, statistics, pctGrid, pct });
  const tail = `${formatPercentNumber(100 - pct)}%`;
  const [low, high] = range ?? tailRange({ picture, bins, statistics, pctGrid, pct });
  // Where one value has a probability of its own, less than the whole tail lies above it.
  const relation = isHeldValue(bins, value) ? '≤' : '=';
  return (
    <>
      <ChartImageMenu baseName={baseName} actions={actions}>
        <FramedMarginalChart
          picture={picture}
          bins={bins.bins}
          frame={high > low ? { lo: low, hi: high } : undefined}
          integer={integer}
          mode="line"
          orientation="vertical"
          color={color}
          width={width}
          height={height}
          caption={caption}
          summaryStatistics={statistics}
          overlay={{ cursor: value, cursorLabel: `${text} · ${tail}`, band: [value, 2 * high - low] }}
        />
      </ChartImageMenu>
      <span>
        P(X &gt; <b>{text}</b>) {relation} <b>{tail}</b>
      </span>
    </>
  );
}

export function isHeldValue({ bins }: Pick<MarginalBins, 'bins'>, value: number): boolean {
  return bins.some(
    ({ mass, whole, point, x }) =>
      mass > 0 && (whole || (point && Math.abs(x - value) <= 1e-6 * Math.max(1e-6, Math.abs(x)))),
  );
}

/** All values up to a little beyond the level. */
export function tailRange({ picture, ...props }: TailValues & Pick<TailChartProps, 'picture'>): ValueRange {
  const { value } = tailCursor(props);
  const [first, last] = fullRange([picture]);
  const low = Math.min(first, value);
  // Where all up to the level is one value, the rest is shown too.
  return [low, value > low ? value + 0.12 * (value - low) : last];
}

type TailValues = Pick<TailChartProps, 'bins' | 'statistics' | 'pctGrid' | 'pct'>;

/** The value at the level. A level outside the statistics' grid has only a bound. */
export function tailCursor({ bins, statistics, pctGrid = [], pct }: TailValues) {
  if (pctGrid.length) {
    const value = gridValueAt(pctGrid, pct);
    return { value, text: formatCursorValue(value) };
  }
  const { x, read } = quantileAt(pct, { statistics, bins });
  return { value: x, text: quantileReadText(read, formatCursorValue) };
}
