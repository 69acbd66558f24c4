/*
 * Draws several groups' intervals as horizontal lines on a common axis, each with a dot at its
 * mean. Rows that cannot be drawn are dropped first; the rest set the width of the label column,
 * the ends of the axis and the height of the picture. Label width and label cutting use the same
 * estimate per character, so they have to change together.
 */
import { ChartImageMenu } from '../../kit/charts/ChartImageMenu';
import { formatParameterNumber, isFiniteNumber } from '../../kit/text/displayNumbers';
import type { ParameterRow } from './parameterRows';

/**
 * The assumed width of a character at the picture's font size of 11; no text is measured.
 */
const CHARACTER = 6.2;
const LABEL_GAP = 14;
const PLOT_WIDTH = 370;
const RIGHT_MARGIN = 16;
const ROW_HEIGHT = 20;
const AXIS_HEIGHT = 26;

const BRAND = 'var(--colorBrandForeground1)';
const TEXT = 'var(--colorNeutralForeground1)';

type SideBySideRow = Pick<ParameterRow, 'nodeId' | 'name' | 'lo' | 'hi' | 'mean'>;

interface ParametersSideBySideProps {
  rows: readonly SideBySideRow[];
  /** Names the picture when it is saved. */
  baseName?: string;
  /** The name of the one that the chart was opened from. */
  marked?: string;
}

/** The same figure of several groups on one axis; nothing where there is only one to draw. */
export function ParametersSideBySide({
  rows,
  baseName = 'Parameters side by side',
  marked,
}: ParametersSideBySideProps) {
  // Keeps rows whose ends and mean are all finite. The type guard lets the code below use them
  // without further checks.
  const drawn = rows.filter((row): row is Required<SideBySideRow> =>
    [row.lo, row.hi, row.mean].every(isFiniteNumber),
  );
  if (drawn.length < 2) return null;
  const longest = Math.max(...drawn.map(({ name }) => name.length));
  // Ten characters need 62 + 14 = 76. Short names still get 60, and long ones stop at 300, where
  // RowName cuts them.
  const left = Math.min(300, Math.max(60, Math.ceil(longest * CHARACTER) + LABEL_GAP));
  // The axis runs from the lowest to the highest interval end; the means take no part in it.
  const [lo, hi] = [Math.min(...drawn.map((row) => row.lo)), Math.max(...drawn.map((row) => row.hi))];
  // With left at 76 and an axis from 0 to 10, the value 5 lands at 76 + 0.5 × 354 = 253. If all
  // ends are equal, the divisor becomes 1 and everything stands at the left edge instead of at
  // NaN.
  const place = (value: number) => left + ((value - lo) / (hi - lo || 1)) * (PLOT_WIDTH - RIGHT_MARGIN);
  const axis = drawn.length * ROW_HEIGHT + 4;
  // The outer numbers stand within the axis, where the picture ends.
  const ticks = { start: lo, middle: (lo + hi) / 2, end: hi };
  const width = left + PLOT_WIDTH;
  const height = drawn.length * ROW_HEIGHT + AXIS_HEIGHT;
  return (
    <ChartImageMenu baseName={baseName} maxWidth={width}>
      <svg
        viewBox={`0 0 ${width} ${height}`}
        width={width}
        height={height}
        style={{ maxWidth: '100%' }}
        role="img"
        aria-label="The parameters side by side"
        fontSize={11}
      >
        {drawn.map((row, i) => (
          <g key={`${row.nodeId} ${row.name}`} transform={`translate(0 ${(i + 0.5) * ROW_HEIGHT})`}>
            <RowName name={row.name} width={left} bold={row.name === marked} />
            <line x1={place(row.lo)} x2={place(row.hi)} stroke={BRAND} strokeWidth={2} />
            <circle cx={place(row.mean)} r={3.5} fill={BRAND} />
          </g>
        ))}
        <line x1={left} x2={width - RIGHT_MARGIN} y1={axis} y2={axis} stroke="var(--colorNeutralStroke1)" />
        {(['start', 'middle', 'end'] as const).map((anchor) => (
          <text
            key={anchor}
            x={place(ticks[anchor])}
            y={axis + 15}
            textAnchor={anchor}
            fill="var(--colorNeutralForeground2)"
          >
            {formatParameterNumber(ticks[anchor])}
          </text>
        ))}
      </svg>
    </ChartImageMenu>
  );
}

function RowName({ name, width, bold }: { name: string; width: number; bold: boolean }) {
  // At the greatest width of 300 there is room for floor(286 / 6.2) = 46 characters. A longer name
  // keeps its first 45 and an ellipsis, with the full name as the title.
  const room = Math.floor((width - LABEL_GAP) / CHARACTER);
  const isCut = name.length > room;
  return (
    <text
      x={width - LABEL_GAP / 2 - 3}
      dy="0.35em"
      textAnchor="end"
      fill={TEXT}
      fontWeight={bold ? 600 : undefined}
    >
      {isCut ? `${name.slice(0, room - 1)}…` : name}
      {isCut && <title>{name}</title>}
    </text>
  );
}
