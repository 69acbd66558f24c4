import type { ReactNode } from 'react';
import type { SummaryStatistics } from '../../../common/document/resultTypes';
import type { Curve } from '../../../common/results/densityCurves';
import type { MarginalBins } from '../../../common/results/marginalBins';
import type { PercentileGrid } from '../../../common/results/percentileGrid';
import { gridValueAt, quantileAt } from '../../../common/results/percentileReading';
import { quantileReadText } from '../../../common/results/resultTexts';
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { FramedMarginalChart } from '../../widgets/charts/MarginalChart';
import { formatCursorValue, formatPercentNumber } from './riskTexts';

export interface TailChartProps {
  bins: MarginalBins;
  statistics?: SummaryStatistics;
  /** The figures' own grid, which the tables read too. */
  pctGrid?: PercentileGrid;
  smoothCurve?: Curve;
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
  bins,
  statistics,
  pctGrid = [],
  smoothCurve,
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
  const [low, high] = range ?? tailRange({ bins, statistics, pctGrid, pct });
  // Where one value has a probability of its own, less than the whole tail lies above it.
  const relation = isHeldValue(bins, value) ? '≤' : '=';
  return (
    <>
      <ChartImageMenu baseName={baseName} actions={actions}>
        <FramedMarginalChart
          {...bins}
          vmin={low}
          vmax={high}
          frame={high > low ? { lo: low, hi: high, whole: true } : undefined}
          mode="line"
          orientation="vertical"
          color={color}
          width={width}
          height={height}
          caption={caption}
          smoothCurve={smoothCurve}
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
export function tailRange(props: TailValues): [low: number, high: number] {
  const { value } = tailCursor(props);
  const { vmin, vmax } = props.bins;
  const low = Math.min(vmin, value);
  // Where all up to the level is one value, the rest is shown too.
  return [low, value > low ? value + 0.12 * (value - low) : vmax];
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
