import type { LawFigures } from '../../../common/routes/hypothesisRouteTypes';
import { DensityMark } from './DensityMark';

export type PosteriorMarkStyle = 'curves' | 'forest' | 'box';

/** A posterior with its place in a chart. */
export interface PlacedPosterior {
  row: LawFigures;
  place(value: number): number;
  /** Of the plot, left and right. */
  ends: readonly [number, number];
  /** Of the row. */
  middle: number;
  height: number;
  color: string;
  isPopulation: boolean;
  /** How precisely it is known against the one that is known best, from 0 to 1. */
  share: number;
}

/** How a posterior is drawn in each style of the chart. */
export const POSTERIOR_MARKS: Record<PosteriorMarkStyle, (props: PlacedPosterior) => React.ReactNode> = {
  curves: CurveMark,
  forest: ForestMark,
  box: BoxMark,
};

/** The curve over its interval, with a dot at the mean. */
function CurveMark({ row, place, ends, middle, height, color }: PlacedPosterior) {
  const base = middle + height / 2 - 6;
  return (
    <>
      {row.density && (
        <DensityMark
          {...{ place, ends, base, color }}
          density={row.density}
          height={height - 12}
          fillOpacity={0.14}
        />
      )}
      <Interval {...{ row, place, ends, color }} middle={base} width={2.5} />
      <circle cx={clamped(place(row.mean), ends)} cy={base} r={3.5} fill={color} />
    </>
  );
}

/** A square on the interval, the larger the more precisely it is known; a diamond for the population. */
function ForestMark({ row, place, ends, middle, color, isPopulation, share }: PlacedPosterior) {
  const [lo, mean, hi] = [row.lo, row.mean, row.hi].map((value) => clamped(place(value), ends));
  if (isPopulation)
    return (
      <path
        d={`M${lo} ${middle}L${mean} ${middle - 7}L${hi} ${middle}L${mean} ${middle + 7}z`}
        fill={color}
      />
    );
  const side = 5 + 9 * Math.sqrt(Math.min(1, share));
  return (
    <>
      <Interval {...{ row, place, ends, middle, color }} />
      <rect x={mean - side / 2} y={middle - side / 2} width={side} height={side} fill={color} />
    </>
  );
}

/** The middle half as a box with the median in it. */
function BoxMark({ row, place, ends, middle, color }: PlacedPosterior) {
  const [q25, median, q75] = [row.q25, row.median, row.q75].map((value) => clamped(place(value), ends));
  return (
    <>
      <Interval {...{ row, place, ends, middle, color }} caps={5} />
      <rect
        x={q25}
        y={middle - 7}
        width={Math.max(1, q75 - q25)}
        height={14}
        rx={2}
        fill="var(--colorNeutralBackground1)"
      />
      <rect
        x={q25}
        y={middle - 7}
        width={Math.max(1, q75 - q25)}
        height={14}
        rx={2}
        fill={color}
        fillOpacity={0.18}
        stroke={color}
        strokeWidth={1.5}
      />
      <path d={`M${median} ${middle - 7}v14`} stroke={color} strokeWidth={2.5} />
    </>
  );
}

interface IntervalProps extends Pick<PlacedPosterior, 'row' | 'place' | 'ends' | 'middle' | 'color'> {
  width?: number;
  /** Half the height of the ticks at its ends. */
  caps?: number;
}

/** An end that lies off the chart is an arrow. */
function Interval({ row, place, ends, middle, color, width = 1.5, caps = 0 }: IntervalProps) {
  const [from, to] = [row.lo, row.hi].map(place);
  const end = (at: number, [edge, side]: [number, 1 | -1]) => {
    if ((at - edge) * side > 0)
      return `M${edge - 5 * side} ${middle - 4}L${edge} ${middle}L${edge - 5 * side} ${middle + 4}`;
    return caps ? `M${at} ${middle - caps}v${2 * caps}` : '';
  };
  return (
    <path
      d={`M${clamped(from, ends)} ${middle}H${clamped(to, ends)}${end(from, [ends[0], -1])}${end(to, [ends[1], 1])}`}
      fill="none"
      stroke={color}
      strokeWidth={width}
    />
  );
}

function clamped(at: number, [from, to]: readonly [number, number]) {
  return Math.min(to, Math.max(from, at));
}
