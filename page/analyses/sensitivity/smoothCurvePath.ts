export type Point = readonly [x: number, y: number];

/** A smooth line through the points, as the data of an SVG path. `continuing`: the path has begun at the first one. */
export function smoothCurvePath(points: readonly Point[], continuing = false): string {
  if (!points.length) return '';
  const start = continuing ? '' : `M ${points[0].join(' ')}`;
  const at = (i: number) => points[Math.min(points.length - 1, Math.max(0, i))];
  const curves = points.slice(1).map((end, i) => {
    const [before, from, after] = [at(i - 1), at(i), at(i + 2)];
    const leaving = from.map((x, axis) => x + (end[axis] - before[axis]) / 6);
    const arriving = end.map((x, axis) => x - (after[axis] - from[axis]) / 6);
    return ` C ${[...leaving, ...arriving, ...end].join(' ')}`;
  });
  return start + curves.join('');
}
