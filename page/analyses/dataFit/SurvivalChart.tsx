/*
 * Draws one group's survival curves as an SVG step chart: the observed share, the fitted median
 * and a 95% band for each. Points with a finite time feed one pair of scales, and `steps` and
 * `band` turn these points into path strings through those scales. The hover layer gets the same
 * filtered points, so its index fits the array that the tooltip reads. Without a usable point
 * nothing is drawn.
 */
import type { SurvivalPlot, SurvivalPoint } from '../../../common/routes/learningRouteTypes';
import { axisNumber } from '../../kit/charts/axisNumber';
import { evenTicks, niceTicks } from '../../kit/charts/axisTicks';
import { PointHoverLayer } from '../../kit/charts/ChartHoverLayers';
import { type PlotBox, PlotFrame, plotScales } from '../../kit/charts/PlotFrame';
import { linearScale, paddedRange } from '../../kit/charts/scales';
import { useInk } from '../../widgets/charts/useInk';
import { ChartTitle } from './ChartTitle';
import { BAND_COLOR, FIT_COLOR, FITTED_COLOR } from './fitChartColors';

const BOX: PlotBox = { width: 360, height: 366, left: 46, right: 348, top: 22, bottom: 260 };
/**
 * Four entries 16 apart start here, the last at 306 + 48 = 354, which still fits the height of
 * 366; a fifth would need a taller box.
 */
const LEGEND_TOP = 306;

interface SurvivalChartProps {
  group: SurvivalPlot;
  /** Fleets that were made by the network. */
  replicates?: number;
}

/** The share of units that still work, in the data and as the network predicts it. */
export function SurvivalChart({ group, replicates }: SurvivalChartProps) {
  const ink = useInk();
  const [data, fitted] = [ink(FIT_COLOR), ink(FITTED_COLOR)];
  // A single time that is not finite would put NaN or Infinity into the range and the paths, so
  // such points go before anything is measured.
  const points = group.points.filter(({ time }) => Number.isFinite(time));
  if (!points.length) return null;
  // Only the padded end is kept; the axis itself starts at exactly 0, where each curve begins.
  const [, end] = paddedRange([0, ...points.map(({ time }) => time)]);
  const scales = plotScales(
    BOX,
    linearScale([0, end], niceTicks(0, end, 4)),
    linearScale([0, 1], evenTicks(0, 1)),
  );
  const { x } = scales;
  // Shares beyond 0 to 1 are drawn on the border of the plot, so 1.03 lands at the height of 1.
  const y = (share: number) => scales.y(Math.min(1, Math.max(0, share)));
  // A share holds until the next time and then drops. Points (2, 0.8) and (5, 0.5) give a line at
  // 1 up to time 2, at 0.8 up to 5, then down to 0.5. Nothing sorts here, so the points must come
  // in order of time.
  const steps = (shareOf: (point: SurvivalPoint) => number) =>
    `M${x(0)} ${y(1)}${points.map((point) => `H${x(point.time)}V${y(shareOf(point))}`).join('')}`;
  const band = (lo: (point: SurvivalPoint) => number, hi: (point: SurvivalPoint) => number) => {
    const edge = (shareOf: typeof lo) => points.map((point) => `${x(point.time)} ${y(shareOf(point))}`);
    // The upper edge runs forward and the lower one backward, which makes the outline a closed
    // ring instead of a crossed shape.
    return `M${[...edge(hi), ...edge(lo).reverse()].join('L')}Z`;
  };
  const name = group.group || 'All units';
  const fleets = replicates?.toLocaleString('en-GB') ?? 'the';
  const dataBand = { stroke: data, strokeOpacity: 0.35, strokeDasharray: '2 2', fill: 'none' };
  const fittedLine = { stroke: fitted, strokeWidth: 1.6, strokeDasharray: '5 3', fill: 'none' };
  const legend = [
    ['Data (Kaplan-Meier)', { stroke: data, strokeWidth: 1.8 }],
    ['Data 95% band (Greenwood)', dataBand],
    [`Fitted model (median of ${fleets} simulated fleets)`, fittedLine],
    ['Fitted model 95% band', { stroke: BAND_COLOR, strokeWidth: 8 }],
  ] as const;
  // Later paths cover earlier ones: the filled band lies at the bottom, and a wide stroke in the
  // background colour goes under the dashed fitted line to keep it readable where it crosses the
  // data.
  return (
    <PlotFrame scales={scales} label={`Survival: ${name}`} xTitle="" yTitle="Surviving" hasColumns>
      <ChartTitle box={BOX} text={name} most={aside(group).length > 40 ? 18 : 34} aside={aside(group)} />
      <path
        d={band(
          ({ fittedLo }) => fittedLo,
          ({ fittedHi }) => fittedHi,
        )}
        fill={BAND_COLOR}
      />
      <path
        d={band(
          ({ observedLo }) => observedLo,
          ({ observedHi }) => observedHi,
        )}
        {...dataBand}
      />
      <path d={steps(({ observed }) => observed)} fill="none" stroke={data} strokeWidth={1.8} />
      <path
        d={steps((point) => point.fitted)}
        fill="none"
        stroke="var(--colorNeutralBackground1)"
        strokeWidth={4}
      />
      <path d={steps((point) => point.fitted)} {...fittedLine} />
      <text
        x={(BOX.left + BOX.right) / 2}
        y={BOX.bottom + 31}
        fontSize={12}
        fontWeight={600}
        textAnchor="middle"
        fill="var(--colorNeutralForeground1)"
      >
        Time
      </text>
      <g fontSize={11} fill="var(--colorNeutralForeground2)">
        {legend.map(([text, line], i) => (
          <g key={text} transform={`translate(${BOX.left} ${LEGEND_TOP + 16 * i})`}>
            <path d="M0 0H22" {...line} />
            <text x={28} dominantBaseline="central">
              {text}
            </text>
          </g>
        ))}
      </g>
      <PointHoverLayer
        x0={BOX.left}
        y0={BOX.top}
        w={BOX.right - BOX.left}
        h={BOX.bottom - BOX.top}
        points={points.map(({ time, observed }) => ({ x: x(time), y: y(observed) }))}
        titleOf={(i) => {
          const { time, observed, observedLo, observedHi, fitted: middle, fittedLo, fittedHi } = points[i];
          return [
            `time ${axisNumber(time)}`,
            `data ${axisNumber(observed)} (95% ${axisNumber(observedLo)} to ${axisNumber(observedHi)})`,
            `fitted ${axisNumber(middle)} (95% ${axisNumber(fittedLo)} to ${axisNumber(fittedHi)})`,
          ].join('\n');
        }}
      />
    </PlotFrame>
  );
}

function aside({ units, failures, censored }: SurvivalPlot) {
  const [all, failed, working] = [units, failures, censored].map((count) => count.toLocaleString('en-GB'));
  return `${all} units, ${failed} failed, ${working} still working`;
}
