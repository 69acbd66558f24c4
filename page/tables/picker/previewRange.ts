import type { LawCurveSeries } from '../../../common/laws/lawCurve';

type Points = LawCurveSeries['points'];

/** At an end where the density is still above this share of its peak, the curve is shown to that end. */
const FADED = 0.05;

/** The stretch of a continuous curve that is worth showing. */
export function previewRange(points: Points): [low: number, high: number] {
  const mass = [0];
  for (let i = 1; i < points.length; i++) {
    const [from, to] = [points[i - 1], points[i]];
    mass.push(mass[i - 1] + ((to.x - from.x) * (to.y + from.y)) / 2);
  }
  const total = mass.at(-1) || 1;
  const quantile = (share: number) =>
    points[
      Math.max(
        0,
        mass.findIndex((m) => m >= share * total),
      )
    ].x;
  const peak = Math.max(1e-12, ...points.map(({ y }) => y));
  const first = points.find(({ y }) => y > 0);
  const last = points.findLast(({ y }) => y > 0);
  return [
    first && first.y > FADED * peak ? first.x : quantile(0.005),
    last && last.y > FADED * peak ? last.x : quantile(0.99),
  ];
}

/** The height up to which a curve is drawn: a narrow spike is cut so that the rest stays readable. */
export function spikeCap(points: Points): number {
  const heights = points.map(({ y }) => y).sort((a, b) => b - a);
  if (!heights.length) return 0;
  const body = heights[Math.min(heights.length - 1, Math.ceil(0.03 * heights.length))];
  return heights[0] > 3 * body ? 1.5 * body : heights[0];
}

/** The points that reach 5% of the peak; of a continuous curve also the neighbour on each side. */
export function visibleStretch({ kind, points }: LawCurveSeries): Points {
  const least = FADED * Math.max(...points.map(({ y }) => y));
  const margin = kind === 'continuous' ? 1 : 0;
  const first = points.findIndex(({ y }) => y >= least);
  const last = points.findLastIndex(({ y }) => y >= least);
  return points.slice(Math.max(0, first - margin), last + 1 + margin);
}
