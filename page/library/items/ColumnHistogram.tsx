/*
 * Draws the counts of a column's bins as an SVG bar chart in a fixed 640 by 200 space that shrinks
 * with its container. One scale for values and one for counts turn data into that space, and the
 * grid, bars and ticks all go through them, so they stay aligned. Ticks are either the given bin
 * labels or numbers chosen for the value range.
 */
import { formatSignificant } from '../../../common/document/stateIntervals';
import { niceTicks } from '../../kit/charts/axisTicks';
import type { ValueHistogram } from './libraryItem';

const PLOT = { left: 40, width: 588, top: 10, bottom: 166 };
const TEXT = { fontSize: 11, fill: 'var(--colorNeutralForeground3)' };

/** How the values of a column are spread. */
export function ColumnHistogram({ histogram }: { histogram: ValueHistogram }) {
  const { column, counts, labels, lo, hi } = histogram;
  // If the counts are all zero, 1 stands in so that `y` doesn't divide by zero and the bars lie
  // flat.
  const most = Math.max(...counts) || 1;
  const binWidth = (hi - lo) / counts.length;
  // A range of zero width divides by 1 instead. With lo 0 and hi 10, the value 5 gives 40 + 0.5 ×
  // 588 = 334, the middle of the plot.
  const x = (value: number) => PLOT.left + ((value - lo) / (hi - lo || 1)) * PLOT.width;
  const y = (count: number) => PLOT.bottom - (count / most) * (PLOT.bottom - PLOT.top);
  const end = (i: number) => formatSignificant(lo + i * binWidth, 4);
  // A label names a whole bin, so it stands at the bin's centre: with lo 0 and bins 2 wide, label
  // 1 is at 3.
  const ticks = labels
    ? labels.map((label, i) => ({ label, at: lo + (i + 0.5) * binWidth }))
    : niceTicks(lo, hi).map((value) => ({ label: value, at: value }));
  return (
    <svg
      role="img"
      aria-label={`Histogram of ${column}`}
      viewBox="0 0 640 200"
      style={{ display: 'block', width: '100%', maxWidth: 640, fontVariantNumeric: 'tabular-nums' }}
    >
      {niceTicks(0, most)
        .filter(Number.isInteger)
        .map((count) => (
          <g key={count}>
            <line
              x1={PLOT.left}
              x2={PLOT.left + PLOT.width}
              y1={y(count)}
              y2={y(count)}
              stroke="var(--colorNeutralStroke3)"
            />
            <text {...TEXT} x={35} y={y(count) + 4} textAnchor="end">
              {count}
            </text>
          </g>
        ))}
      {counts.map((count, i) => {
        // Half a unit comes off both sides to part the bars; the minimum width of 1 keeps narrow
        // bins visible.
        const [left, right] = [x(lo + i * binWidth), x(lo + (i + 1) * binWidth)];
        return (
          <rect
            key={i}
            x={left + 0.5}
            y={y(count)}
            width={Math.max(1, right - left - 1)}
            height={PLOT.bottom - y(count)}
            fill="var(--colorBrandStroke1)"
            opacity={0.8}
          >
            <title>{`${labels?.[i] ?? `${end(i)} to ${end(i + 1)}`}: ${count} values`}</title>
          </rect>
        );
      })}
      <line
        x1={PLOT.left}
        x2={PLOT.left + PLOT.width}
        y1={PLOT.bottom}
        y2={PLOT.bottom}
        stroke="var(--colorNeutralStroke1)"
      />
      {ticks.map(({ label, at }) => (
        <text key={label} {...TEXT} x={x(at)} y={180} textAnchor="middle">
          {label}
        </text>
      ))}
      <text
        x={334}
        y={196}
        fontSize={12}
        fontWeight={600}
        textAnchor="middle"
        fill="var(--colorNeutralForeground1)"
      >
        {column}
      </text>
    </svg>
  );
}
