import type { CurvePoint, LawPicture } from '../../../common/document/resultTypes';
import { cutLine } from '../../../common/results/lawPicture';
import type { DensityCurve } from '../../../common/routes/hypothesisRouteTypes';
import { drawnHeight } from '../../kit/charts/drawnHeight';
import { hasFewNumbers, seenPicture } from '../../widgets/charts/seenPicture';

interface DensityMarkProps {
  density: DensityCurve;
  place(value: number): number;
  /** Of the plot, left and right. */
  ends: readonly [number, number];
  base: number;
  height: number;
  color: string;
  fillOpacity: number;
}

/** A law in a small chart: its curve, and a pin for each single value. */
export function DensityMark({ density, place, ends, base, height, color, fillOpacity }: DensityMarkProps) {
  const picture = pictureOfDensity(density);
  const { pins, line } = seenPicture(picture, undefined, !!picture.step && hasFewNumbers(picture));
  const seen = cutLine(
    line.map(([x, y]): CurvePoint => [place(x), y]),
    ...ends,
  );
  const top = drawnHeight(seen) || 1;
  // Beside a curve, only the whole probability tells how much a single value has.
  const most = seen.length ? 1 : Math.max(...pins.map(({ mass }) => mass));
  const [start, end] = [seen[0]?.[0] ?? 0, seen.at(-1)?.[0] ?? 0];
  const area: CurvePoint[] = [[start, 0], ...seen, [end, 0]];
  // Where the plot cuts the curve, it goes on.
  const outline = area.slice(start > ends[0] ? 0 : 1, end < ends[1] ? undefined : -1);
  const pathOf = (points: readonly CurvePoint[]) =>
    `M${points.map(([x, y]) => `${x.toFixed(1)} ${(base - height * Math.min(1, y / top)).toFixed(1)}`).join('L')}`;
  return (
    <>
      {seen.length > 1 && (
        <>
          <path d={pathOf(area)} fill={color} fillOpacity={fillOpacity} />
          <path d={pathOf(outline)} fill="none" stroke={color} strokeWidth={1.5} />
        </>
      )}
      {pins
        .map(({ x, mass }) => ({ x: place(x), y: base - (height * mass) / most }))
        .filter(({ x }) => x >= ends[0] && x <= ends[1])
        .map(({ x, y }) => (
          <g key={x}>
            <path d={`M${x} ${base}V${y}`} stroke={color} strokeWidth={2} />
            <circle cx={x} cy={y} r={2.5} fill={color} />
          </g>
        ))}
    </>
  );
}

/** Some engines tell no curve, or an empty one. */
export function isDrawn(density: DensityCurve | undefined): density is DensityCurve {
  return !!density && density.x.length + (density.points?.length ?? 0) > 0;
}

export function pictureOfDensity({ x, y, points = [], step }: DensityCurve): LawPicture {
  return { points, curve: x.map((value, i): CurvePoint => [value, y[i]]), ...(step && { step }) };
}
