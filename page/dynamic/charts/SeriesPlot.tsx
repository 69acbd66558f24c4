import { makeStyles } from '@fluentui/react-components';
import { type PointerEvent, type ReactNode, useState } from 'react';
import { numbersApart } from '../../kit/charts/axisNumber';
import { textWidthAt } from '../../kit/charts/textMeasure';
import { fourSignificant } from '../../widgets/charts/figureFormats';
import { CHART_WIDTH, PLOT_LEFT, PLOT_RIGHT, type StepScale, type ValueScale } from './seriesChartFrame';

const FONT_SIZE = 11;
/** The least distance between two labels of steps. */
const LABEL_GAP = 10;

const useStyles = makeStyles({
  chart: { display: 'flex', flexDirection: 'column', gap: '4px', maxWidth: '960px' },
  plot: {
    display: 'block',
    width: '100%',
    height: 'auto',
    fontFamily: 'var(--fontFamilyBase)',
    fontSize: `${FONT_SIZE}px`,
    '& text': { fill: 'var(--colorNeutralForeground3)' },
  },
  reading: {
    minHeight: '16px',
    fontSize: '12px',
    lineHeight: '16px',
    color: 'var(--colorNeutralForeground2)',
    fontVariantNumeric: 'tabular-nums',
  },
});

interface SeriesPlotProps {
  label: string;
  height: number;
  steps: StepScale;
  /** What is drawn, from the lowest to the uppermost. */
  children: ReactNode;
  top: number;
  bottom: number;
  labelOf(step: number): string;
  /** Under the axis. */
  title: string;
  /** What is read at the step under the pointer, and without one. */
  reading(step: number): ReactNode;
  idle: string;
  legend?: ReactNode;
}

/** A drawing over time steps whose values are read by pointing at them. */
export function SeriesPlot({
  label,
  height,
  steps,
  children,
  top,
  bottom,
  labelOf,
  title,
  reading,
  idle,
  legend,
}: SeriesPlotProps) {
  const styles = useStyles();
  const [pointed, setPointed] = useState<number | null>(null);
  // Another result may have fewer steps.
  const step = pointed !== null && pointed < steps.count ? pointed : null;
  const point = ({ clientX, currentTarget }: PointerEvent<SVGSVGElement>) => {
    const { left, width } = currentTarget.getBoundingClientRect();
    setPointed(steps.at(((clientX - left) / width) * CHART_WIDTH));
  };
  return (
    <div className={styles.chart}>
      <svg
        role="img"
        aria-label={label}
        viewBox={`0 0 ${CHART_WIDTH} ${height}`}
        className={styles.plot}
        onPointerMove={point}
        onPointerLeave={() => setPointed(null)}
      >
        {children}
        <Line from={[PLOT_LEFT, bottom]} to={[PLOT_RIGHT, bottom]} />
        {step !== null && (
          <Line from={[steps.x(step), top]} to={[steps.x(step), bottom]} dash="3 3" color="Foreground3" />
        )}
        {stepLabels(steps, labelOf).map(({ text, x }) => (
          <text key={x} x={x} y={bottom + 14} textAnchor="middle">
            {text}
          </text>
        ))}
        <text x={(PLOT_LEFT + PLOT_RIGHT) / 2} y={bottom + 31} textAnchor="middle">
          {title}
        </text>
      </svg>
      {legend}
      <div className={styles.reading}>{step === null ? idle : reading(step)}</div>
    </div>
  );
}

/** About eight labels, fewer when they are long; those at the ends stay within the drawing. */
function stepLabels({ count, x }: StepScale, labelOf: (step: number) => string) {
  const labelled = (every: number) =>
    Array.from({ length: Math.ceil(count / every) }, (_, i) => {
      const text = labelOf(i * every);
      return { text, step: i * every, width: textWidthAt(text, FONT_SIZE) };
    });
  const usual = Math.max(1, Math.ceil(count / 8));
  const widest = Math.max(0, ...labelled(usual).map(({ width }) => width));
  const needed = count > 1 ? Math.ceil((widest + LABEL_GAP) / (x(1) - x(0))) : 1;
  const placed = labelled(Math.max(usual, needed)).map(({ text, step, width }) => ({
    text,
    width,
    x: Math.max(width / 2, Math.min(x(step), CHART_WIDTH - width / 2)),
  }));
  const [last, before] = placed.toReversed();
  // Moved inwards, the last one may reach the one before it.
  const isTooNear = before && last.x - before.x < (last.width + before.width) / 2 + LABEL_GAP / 2;
  return isTooNear ? placed.slice(0, -1) : placed;
}

interface LineProps {
  from: readonly [number, number];
  to: readonly [number, number];
  /** The end of a neutral colour's name. */
  color?: string;
  dash?: string;
}

export function Line({ from: [x1, y1], to: [x2, y2], color = 'Stroke1', dash }: LineProps) {
  return (
    <line x1={x1} y1={y1} x2={x2} y2={y2} stroke={`var(--colorNeutral${color})`} strokeDasharray={dash} />
  );
}

interface ValueAxisProps {
  scale: ValueScale;
  top: number;
  bottom: number;
  ticks?: number[];
}

/** The grid lines with their numbers, and the axis at the left. */
export function ValueAxis({ scale, top, bottom, ticks = scale.ticks }: ValueAxisProps) {
  const textOf = numbersApart(ticks, shortNumber);
  return (
    <>
      {ticks.map((tick) => (
        <g key={tick}>
          <Line from={[PLOT_LEFT, scale.y(tick)]} to={[PLOT_RIGHT, scale.y(tick)]} color="Stroke3" />
          <text x={PLOT_LEFT - 6} y={scale.y(tick)} dy="0.35em" textAnchor="end">
            {textOf(tick)}
          </text>
        </g>
      ))}
      <Line from={[PLOT_LEFT, top]} to={[PLOT_LEFT, bottom]} />
    </>
  );
}

/** There is no room for all zeros of large numbers. */
function shortNumber(value: number | null | undefined): string {
  return Math.abs(value ?? 0) >= 1e7 ? Number(value!.toPrecision(4)).toExponential() : fourSignificant(value);
}

interface ForecastAreaProps {
  steps: StepScale;
  dataSteps: number;
  top: number;
  bottom: number;
}

/** Shades the steps after the data. */
export function ForecastArea({ steps, dataSteps, top, bottom }: ForecastAreaProps) {
  if (steps.count <= dataSteps) return null;
  const half = (steps.x(1) - steps.x(0)) / 2;
  const from = Math.max(PLOT_LEFT, steps.x(dataSteps) - half);
  return (
    <rect
      x={from}
      y={top}
      width={PLOT_RIGHT - from}
      height={bottom - top}
      fill="var(--colorNeutralBackground3)"
    />
  );
}
