/*
 * Draws predicted against observed shares for the bins of one outcome, with a dashed diagonal
 * where the two agree. Bins without finite shares are dropped first, and the points, their sizes
 * and the hover texts all rely on the positions in that filtered list. A point above the diagonal
 * means that the outcome came more often than predicted.
 */
import type { CalibrationBin } from '../../../common/routes/learningRouteTypes';
import { axisNumber } from '../../kit/charts/axisNumber';
import { PointHoverLayer } from '../../kit/charts/ChartHoverLayers';
import { type PlotBox, PlotFrame, plotScales } from '../../kit/charts/PlotFrame';
import { useInk } from '../../widgets/charts/useInk';
import { ChartTitle } from './ChartTitle';
import { FIT_COLOR } from './fitChartColors';

/**
 * The space above the top edge at 22 holds the title, whose baseline is at 13.
 */
const BOX: PlotBox = { width: 300, height: 280, left: 46, right: 288, top: 22, bottom: 240 };
/**
 * Both axes always span 0 to 1, whatever the bins hold, so the diagonal runs from corner to corner
 * and charts can be compared with each other.
 */
const SCALES = plotScales(BOX, [0, 1], [0, 1]);

/** Whether the outcome comes as often as the network says, from rarely to nearly always. */
export function CalibrationChart({ name, bins: all }: { name: string; bins: readonly CalibrationBin[] }) {
  const color = useInk()(FIT_COLOR);
  const { x, y } = SCALES;
  // The sum is finite only if both shares are, so one test covers the two.
  const bins = all.filter(({ predicted, observed }) => Number.isFinite(predicted + observed));
  // Keeps the order of the filtered bins: the circles and the hover layer look up a bin by the
  // index of its place.
  const places = bins.map(({ predicted, observed }) => ({ x: x(predicted), y: y(observed) }));
  // The 1 keeps the division for the radius sound when there are no bins or all are empty. The
  // fullest bin gets radius 2.5 + 3 = 5.5, one with a quarter of its rows 2.5 + 1.5 = 4.
  const most = Math.max(1, ...bins.map(({ rows }) => rows));
  return (
    <PlotFrame
      scales={SCALES}
      label={`Calibration: ${name}`}
      xTitle="Predicted share"
      yTitle="Observed share"
      hasColumns
    >
      <ChartTitle box={BOX} text={name} most={40} />
      <path
        d={`M${x(0)} ${y(0)}L${x(1)} ${y(1)}`}
        stroke="var(--colorNeutralForeground3)"
        strokeDasharray="4 3"
      />
      <polyline
        points={places.map((place) => `${place.x},${place.y}`).join(' ')}
        fill="none"
        stroke={color}
        strokeOpacity={0.5}
      />
      {places.map((place, i) => (
        <circle
          key={i}
          cx={place.x}
          cy={place.y}
          r={2.5 + 3 * Math.sqrt(bins[i].rows / most)}
          fill={color}
          fillOpacity={0.8}
        />
      ))}
      <PointHoverLayer
        x0={BOX.left}
        y0={BOX.top}
        w={BOX.right - BOX.left}
        h={BOX.bottom - BOX.top}
        points={places}
        titleOf={(i) => {
          // The index counts the filtered bins, not those passed in.
          const { rows, predictedLo, predictedHi, predicted, observed } = bins[i];
          return [
            `${rows.toLocaleString('en-GB')} rows predicted ${axisNumber(predictedLo)} to ${axisNumber(predictedHi)}`,
            `predicted share ${axisNumber(predicted)}`,
            `observed share ${axisNumber(observed)}`,
          ].join('\n');
        }}
      />
    </PlotFrame>
  );
}
