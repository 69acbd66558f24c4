/*
 * Draws one value per step as a line with dots, between optional dashed limits, and words the
 * values at the pointed step. The caller decides which steps are flagged; they are not compared
 * with the limits here. Flagged values leave the common dot path and are drawn as larger circles
 * with a tooltip of their own.
 */
import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { fourSignificant } from '../../widgets/charts/figureFormats';
import { useInk } from '../../widgets/charts/useInk';
import { Line, SeriesPlot, ValueAxis } from './SeriesPlot';
import {
  dotsPath,
  labelOfStep,
  PLOT_LEFT,
  PLOT_RIGHT,
  type Point,
  pathOf,
  runsOf,
  stepScale,
  valueScale,
} from './seriesChartFrame';
import { FAN_COLORS, FLAG_COLOR } from './seriesCharts';

/**
 * The 36 units under 134 in a height of 170 hold the step labels and the title.
 */
const TOP = 12;
const BOTTOM = 134;

/**
 * The index is the step. A null, undefined or non-finite entry breaks the line into separate runs.
 */
type Values = readonly (number | null | undefined)[];

interface ResidualChartProps {
  times: readonly string[];
  values: Values;
  /** The 95% lines. */
  lower?: Values;
  /**
   * Either limit may be left out: its path is then empty, and the reading names limits only where
   * both are finite.
   */
  upper?: Values;
  /** Draws a line at 0. */
  zero?: boolean;
  /** The steps that are flagged. */
  outside: readonly number[];
  label: string;
  /** What the values are. */
  yTitle: string;
  /** More to read at a step. */
  detail?(step: number): string | null;
}

/** One value for each step, with the lines that it should stay within. */
export function ResidualChart({
  times,
  values,
  lower = [],
  upper = [],
  zero,
  outside,
  label,
  yTitle,
  detail,
}: ResidualChartProps) {
  const ink = useInk();
  // A single value is placed midway, at (56 + 844) / 2 = 450, instead of on the left axis.
  const steps = stepScale(values.length, (PLOT_LEFT + PLOT_RIGHT) / 2);
  // With `zero`, 0 joins the values so that its line falls within the plot: values from 2 to 4
  // then give an axis from -0.24 to 4.24.
  const scale = valueScale([...(zero ? [0] : []), ...values, ...lower, ...upper], {
    top: TOP,
    bottom: BOTTOM,
    room: 0.06,
  });
  // A set, because membership is asked for at every finite value on each render.
  const flagged = new Set(outside);
  const flag = ink(FLAG_COLOR);
  // All steps count as data here, so labels of the form "+1" don't occur.
  const labelOf = (step: number) => labelOfStep(times, values.length, step);
  // One point alone makes no line.
  const lines = (own: Values) =>
    runsOf(own, (value, step) => [steps.x(step), scale.y(value)])
      .filter((run) => run.length > 1)
      .map((run) => pathOf(run))
      .join('');
  const radius = values.length > 600 ? 1 : values.length > 200 ? 1.4 : 2;
  // Called by SeriesPlot for the pointed step. The limits and the detail are still given where the
  // value itself is missing.
  const read = (step: number) => {
    const value = values[step];
    const [low, high] = [lower[step], upper[step]];
    const more = detail?.(step);
    return (
      <>
        <strong>{labelOf(step)}</strong>
        {isFiniteNumber(value)
          ? ` · ${yTitle} ${fourSignificant(value)}${flagged.has(step) ? ' (outside the 95% lines)' : ''}`
          : ' · none at this step'}
        {isFiniteNumber(low) &&
          isFiniteNumber(high) &&
          ` · 95% lines ${fourSignificant(low)} to ${fourSignificant(high)}`}
        {more && ` · ${more}`}
      </>
    );
  };
  return (
    <SeriesPlot
      label={label}
      height={170}
      steps={steps}
      top={TOP}
      bottom={BOTTOM}
      labelOf={labelOf}
      title="time"
      idle="Hover over the chart to read the values at a time point."
      reading={read}
    >
      <ValueAxis scale={scale} top={TOP} bottom={BOTTOM} />
      {zero && <Line from={[PLOT_LEFT, scale.y(0)]} to={[PLOT_RIGHT, scale.y(0)]} color="Stroke1" />}
      {[lower, upper].map((bounds, i) => (
        <path
          key={i ? 'upper' : 'lower'}
          d={lines(bounds)}
          fill="none"
          stroke={flag}
          strokeDasharray="5 3"
          opacity={0.7}
        />
      ))}
      <path d={lines(values)} fill="none" stroke={ink(FAN_COLORS.model)} opacity={0.6} />
      <path
        d={dotsPath(
          values.flatMap((value, step): Point[] =>
            isFiniteNumber(value) && !flagged.has(step) ? [[steps.x(step), scale.y(value)]] : [],
          ),
        )}
        stroke="var(--colorNeutralForeground2)"
        strokeWidth={2 * radius}
        strokeLinecap="round"
      />
      {outside.map((step) => {
        // A flagged step may lack a value and then gets no circle. Steps serve as keys, so
        // `outside` should not repeat one.
        const value = values[step];
        return (
          isFiniteNumber(value) && (
            <circle key={step} cx={steps.x(step)} cy={scale.y(value)} r={radius + 1.2} fill={flag}>
              <title>{`${labelOf(step)}: ${fourSignificant(value)}, outside the 95% lines`}</title>
            </circle>
          )
        );
      })}
      <text
        x={12}
        y={(TOP + BOTTOM) / 2}
        textAnchor="middle"
        transform={`rotate(-90 12 ${(TOP + BOTTOM) / 2})`}
      >
        {yTitle}
      </text>
    </SeriesPlot>
  );
}
