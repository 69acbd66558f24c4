/*
 * Draws the parts of the chart that take no input: grid, tick labels and titles in one component,
 * fitted band, curves and joined answers in the other. Both place values through the scales they
 * are given, so they agree with the point marks as long as the chart passes the same scales to all
 * of them. The order of the elements is the order of painting: the ghost lies at the back and the
 * lines to flagged answers in front.
 */
import { makeStyles } from '@fluentui/react-components';
import type { PlotScales } from '../../kit/charts/PlotFrame';
import { useInk } from '../../widgets/charts/useInk';
import { ANSWER_COLOUR, FITTED_BAND, FITTED_COLOUR, OUT_OF_LINE_COLOUR } from './answerColours';
import type { ChartPoint, FittedPoint } from './answersAcrossFactor';
import type { ChartPlace } from './chartAxes';

/**
 * The lines let the pointer through, as they are painted over the rectangle that takes presses on
 * the plot.
 */
const useStyles = makeStyles({
  grid: { stroke: 'var(--colorNeutralStroke3)' },
  title: { fontSize: '12px', fontWeight: 600, fill: 'var(--colorNeutralForeground1)' },
  lines: { pointerEvents: 'none' },
  ghost: { fill: 'none', stroke: 'var(--colorNeutralStrokeAccessible)', strokeDasharray: '5 4' },
});

interface AnswerAxesProps {
  scales: PlotScales;
  xTitle: string;
  yTitle?: string;
}

export function AnswerAxes({ scales, xTitle, yTitle }: AnswerAxesProps) {
  const styles = useStyles();
  const { left, right, top, bottom, height, across, up, x, y } = scales;
  return (
    <>
      {up.ticks.map(({ value, label }) => (
        <g key={value}>
          <line x1={left} x2={right} y1={y(value)} y2={y(value)} className={styles.grid} />
          <text x={left - 6} y={y(value) + 3} textAnchor="end">
            {label}
          </text>
        </g>
      ))}
      {across.ticks.map(({ value, label }) => (
        <text key={value} x={x(value)} y={bottom + 14} textAnchor="middle">
          {label}
        </text>
      ))}
      <g textAnchor="middle" className={styles.title}>
        <text x={(left + right) / 2} y={height - 8}>
          {xTitle}
        </text>
        {yTitle && <text transform={`translate(14 ${(top + bottom) / 2}) rotate(-90)`}>{yTitle}</text>}
      </g>
    </>
  );
}

interface AnswerLinesProps {
  scales: PlotScales;
  points: ChartPoint[];
  curve: FittedPoint[];
  curveNote?: string;
  ghost: FittedPoint[];
  connect?: boolean;
}

/** What the fit has, the answers joined, and how far those lie off that the fit does not hold. */
export function AnswerLines({ scales, points, curve, curveNote, ghost, connect }: AnswerLinesProps) {
  const styles = useStyles();
  const ink = useInk();
  const { left, top } = scales;
  // The ghost gets a nested svg of this size with a viewBox to match: its coordinates stay those
  // of the chart, but what lies outside the plot is cut off.
  const [width, height] = [scales.right - left, scales.bottom - top];
  // Points are joined in the order given, so the answers are passed as a copy sorted by x;
  // otherwise the line could run back and forth.
  const path = (line: ChartPlace[]) => line.map(({ x, y }) => `${scales.x(x)},${scales.y(y)}`).join(' ');
  const lower = curve.flatMap(({ x, lo }) => (lo === undefined ? [] : { x, y: lo }));
  const upper = curve.flatMap(({ x, hi }) => (hi === undefined ? [] : { x, y: hi }));
  // The band needs both ends at every point: with three points and one lo missing, the lengths are
  // 2 and 3, and no band is drawn. Its outline follows the upper ends forwards and the lower ends
  // backwards, which keeps the polygon from crossing itself.
  const hasBand = curve.length > 1 && Math.min(lower.length, upper.length) === curve.length;
  return (
    <g className={styles.lines}>
      {ghost.length > 1 && (
        // The axis is that of the answers, and the usual case may lie far from them.
        <svg
          aria-hidden
          x={left}
          y={top}
          width={width}
          height={height}
          viewBox={`${left} ${top} ${width} ${height}`}
        >
          <polyline points={path(ghost)} className={styles.ghost} />
        </svg>
      )}
      {hasBand && <polygon points={`${path(upper)} ${path(lower.reverse())}`} fill={FITTED_BAND} />}
      {curve.length > 1 && (
        <polyline points={path(curve)} fill="none" stroke={ink(FITTED_COLOUR)} strokeWidth={2} />
      )}
      {connect && points.length > 1 && (
        <polyline
          points={path(points.toSorted((one, other) => one.x - other.x))}
          fill="none"
          stroke={ink(ANSWER_COLOUR)}
        />
      )}
      {curveNote && (
        <text x={scales.right - 6} y={scales.top + 14} textAnchor="end">
          {curveNote}
        </text>
      )}
      {points.map(({ key, x, y, flagged }) => {
        // The fitted point must have exactly the x of the answer. Nothing is interpolated, so a
        // flagged answer without such a point gets no line.
        const fitted = flagged && curve.find((each) => each.x === x);
        return (
          fitted && (
            <line
              key={key}
              x1={scales.x(x)}
              x2={scales.x(x)}
              y1={scales.y(y)}
              y2={scales.y(fitted.y)}
              stroke={ink(OUT_OF_LINE_COLOUR)}
              strokeWidth={1.5}
            />
          )
        );
      })}
    </g>
  );
}
