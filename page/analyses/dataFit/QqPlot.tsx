/*
 * Plots ordered values against where they should lie, with their band and a dashed line of
 * equality, and words the count of points outside that band. Long panels are thinned for drawing;
 * the plot and its caption take the step from one function, so the caption states what was really
 * drawn.
 */
import type { QuantilePanel } from '../../../common/routes/learningRouteTypes';
import { axisNumber } from '../../kit/charts/axisNumber';
import { niceTicks } from '../../kit/charts/axisTicks';
import { PointHoverLayer } from '../../kit/charts/ChartHoverLayers';
import { type PlotBox, PlotFrame, plotScales } from '../../kit/charts/PlotFrame';
import { linearScale, paddedRange } from '../../kit/charts/scales';
import { useInk } from '../../widgets/charts/useInk';
import { ChartTitle } from './ChartTitle';
import { BAND_COLOR, FIT_COLOR } from './fitChartColors';

/**
 * The plotting area lies within the edges, 294 wide and 254 high; the rest is room for the title,
 * ticks and axis titles.
 */
const BOX: PlotBox = { width: 360, height: 320, left: 54, right: 348, top: 22, bottom: 276 };
/** Of more points some are left out, but none that lies outside of the band. */
const MOST_POINTS = 1500;

interface QqPlotProps {
  panel: QuantilePanel;
  /** "data": values against where the network expects them; else normal scores. */
  scale: 'data' | 'scores';
}

/** Values in order against where they should lie: on the line when the network is right. */
export function QqPlot({ panel: { label, points: all }, scale }: QqPlotProps) {
  const color = useInk()(FIT_COLOR);
  // An empty panel leaves before any range is sought, since there would be no values to take it
  // from.
  if (!all.length) return null;
  const step = thinningStep(all.length);
  // The last point is kept even when the step would skip it, so the band reaches its end: with
  // 4001 points the step is 3, and index 4000 leaves a remainder of 1. Points outside the band
  // stay whatever their index.
  const points = all.filter(({ outside }, i) => outside || i % step === 0 || i === all.length - 1);
  // Taken from the full list and not the thinned one, so leaving points out can't shift the axes.
  const range = paddedRange(all.flatMap(({ observed, expected, lo, hi }) => [observed, expected, lo, hi]));
  // One axis serves both directions, which makes equal values fall on the straight line from one
  // corner of the range to the other.
  const axis = linearScale(range, niceTicks(...range, 4));
  const scales = plotScales(BOX, axis, axis);
  const { x, y } = scales;
  const [xTitle, yTitle] =
    scale === 'data'
      ? ['Expected under the fitted network', 'Data']
      : ['Normal quantile', 'Predictive score'];
  // The outline of the band runs along the upper edge and returns along the lower one reversed;
  // without the reversal the shape would cross itself.
  const edge = (end: 'lo' | 'hi') => points.map((point) => `${x(point.expected)} ${y(point[end])}`);
  return (
    <PlotFrame scales={scales} label={`Q-Q plot: ${label}`} xTitle={xTitle} yTitle={yTitle} hasColumns>
      <ChartTitle box={BOX} text={label} most={48} />
      <path d={`M${[...edge('hi'), ...edge('lo').reverse()].join('L')}Z`} fill={BAND_COLOR} />
      <path
        d={`M${x(range[0])} ${y(range[0])}L${x(range[1])} ${y(range[1])}`}
        stroke="var(--colorNeutralForeground3)"
        strokeDasharray="4 3"
      />
      {points.map(({ observed, expected, outside }, i) => (
        <circle
          key={i}
          cx={x(expected)}
          cy={y(observed)}
          r={outside ? 4 : 2.6}
          fill={color}
          fillOpacity={outside ? 1 : 0.75}
          {...(outside && { stroke: 'var(--colorNeutralBackground1)', strokeWidth: 1.4 })}
        />
      ))}
      <PointHoverLayer
        x0={BOX.left}
        y0={BOX.top}
        w={BOX.right - BOX.left}
        h={BOX.bottom - BOX.top}
        points={points.map(({ observed, expected }) => ({ x: x(expected), y: y(observed) }))}
        titleOf={(i) => {
          // `i` counts within the thinned list, the same list that placed the hover points, so the
          // two must not be built from different arrays.
          const { observed, expected, lo, hi, outside } = points[i];
          return [
            `${yTitle} ${axisNumber(observed)}`,
            `${xTitle.toLowerCase()} ${axisNumber(expected)}`,
            `95% band ${axisNumber(lo)} to ${axisNumber(hi)}`,
            ...(outside ? ['outside the band'] : []),
          ].join('\n');
        }}
      />
    </PlotFrame>
  );
}

function thinningStep(count: number) {
  // Up to 1500 points give 1, 1501 give 2 and 4000 give 3. The lower bound of 1 keeps an empty
  // panel from giving 0, which would make no sense as a divisor.
  return Math.max(1, Math.ceil(count / MOST_POINTS));
}

/** How many points lie outside of the band, and which are drawn. */
export function bandText({ points: { length }, outside }: QuantilePanel): string {
  const step = thinningStep(length);
  const total = length.toLocaleString('en-GB');
  // `outside` is the report's count for the whole panel, so thinning doesn't affect it. A 95% band
  // leaves out one value in twenty by chance: 200 points give about 10.
  const sum = `${outside.toLocaleString('en-GB')} of ${total} outside the band (about ${Math.round(0.05 * length)} expected by chance).`;
  return step === 1 ? sum : `${sum} Drawn: one of every ${step} points, and all outside the band.`;
}
