/*
 * Draws coefficients as small marks on one shared axis and writes the numbers of that axis. The
 * axis is worked out from the known intervals, then given to each mark and to the numbers, which
 * place values with the same function. That is what makes marks in different rows comparable.
 */
import { niceTicks } from '../../kit/charts/axisTicks';
import { formatParameterNumber, isFiniteNumber } from '../../kit/text/displayNumbers';
import type { FittedModelSummary, FittedTerm } from './fittedModel';

/**
 * Must equal the 100 that the table heads and fittedTableWidth reserve for the drawing.
 */
const WIDTH = 100;
const HEIGHT = 22;
/**
 * Kept free on both sides, so that dots and centred numbers near the ends have room.
 */
const EDGE = 12;
const LINE = 'var(--colorBrandForeground1)';

/** The axis that all coefficients of a regression share; 0 lies on it. */
export interface CoefficientAxis {
  lo: number;
  hi: number;
}

/** Around all slopes and levels that are known; nothing when none is. */
export function coefficientAxis({ equations }: FittedModelSummary): CoefficientAxis | undefined {
  const drawn = equations.flatMap(({ terms, factors }) => [
    ...terms.filter(({ intercept }) => !intercept),
    ...factors.flatMap(({ levels }) => levels),
  ]);
  const ends = drawn.flatMap(({ lo, hi }) => (isFiniteNumber(lo) && isFiniteNumber(hi) ? [lo, hi] : []));
  // Intervals of -0.3 to 0.1 and 0.2 to 0.5 give an axis from -0.3 to 0.5. With no interval both
  // ends are 0 and the result is undefined, which spares placeOn a division by zero.
  const axis = { lo: Math.min(0, ...ends), hi: Math.max(0, ...ends) };
  return axis.hi > axis.lo ? axis : undefined;
}

function placeOn({ lo, hi }: CoefficientAxis) {
  // On an axis from -0.3 to 0.5, the ends land at 12 and 88, and 0 at 12 + 0.375 * 76 = 40.5.
  return (value: number) => EDGE + ((value - lo) / (hi - lo)) * (WIDTH - 2 * EDGE);
}

/** A coefficient's interval and mean, beside the line of no effect. */
export function IntervalMark({
  term: { label, mean, lo, hi },
  axis,
}: {
  term: FittedTerm;
  axis: CoefficientAxis;
}) {
  const place = placeOn(axis);
  if (!isFiniteNumber(mean) || !isFiniteNumber(lo) || !isFiniteNumber(hi)) return null;
  return (
    <svg
      width={WIDTH}
      height={HEIGHT}
      role="img"
      aria-label={`${label}: ${formatParameterNumber(lo)} to ${formatParameterNumber(hi)}`}
      style={{ display: 'block' }}
    >
      <line
        x1={place(0)}
        x2={place(0)}
        y2={HEIGHT}
        stroke="var(--colorNeutralForeground3)"
        strokeDasharray="2 2"
      />
      <line x1={place(lo)} x2={place(hi)} y1={HEIGHT / 2} y2={HEIGHT / 2} stroke={LINE} strokeWidth={2} />
      <circle cx={place(mean)} cy={HEIGHT / 2} r={3.5} fill={LINE} />
    </svg>
  );
}

/** The numbers of the axis, below the last row. */
export function CoefficientAxisNumbers({ axis }: { axis: CoefficientAxis }) {
  const place = placeOn(axis);
  return (
    <svg width={WIDTH} height={16} aria-hidden="true" style={{ display: 'block' }}>
      {niceTicks(axis.lo, axis.hi, 3).map((value) => (
        <text
          key={value}
          x={place(value)}
          y={12}
          fontSize={11}
          textAnchor="middle"
          fill="var(--colorNeutralForeground2)"
        >
          {formatParameterNumber(value)}
        </text>
      ))}
    </svg>
  );
}
