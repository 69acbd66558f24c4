import type { NodeChartSettings } from '../../../common/document/documentTypes';
import type { CurvePoint } from '../../../common/document/resultTypes';
import { type MarginalBins, marginalBins } from '../../../common/results/marginalBins';

/** A density as two lists of one length. */
interface DensityGrid {
  x: number[];
  y: number[];
}

/** A curve over one interval, as the marginal chart draws further series. */
interface IntervalSeries {
  bins: MarginalBins;
  smoothCurve: CurvePoint[];
  integer: false;
  chart: Pick<NodeChartSettings, 'color' | 'type'>;
}

/** The part of a density that lies in a range. */
export function densityOnRange(
  density: DensityGrid,
  lo: number,
  hi: number,
  color: string,
): IntervalSeries | null {
  const bins = marginalBins([{ label: `${lo} - ${hi}`, value: 1 }]);
  const points = density.x.map((x, i): CurvePoint => [x, density.y[i]]);
  const smoothCurve = [
    ...interpolated(points, lo),
    ...points.filter(([x]) => x >= lo && x <= hi),
    ...interpolated(points, hi),
  ];
  if (!bins || smoothCurve.length < 2) return null;
  return { bins, smoothCurve, integer: false, chart: { color, type: 'line' } };
}

/** The point at a place strictly between two others. */
function interpolated(points: readonly CurvePoint[], at: number): CurvePoint[] {
  const next = points.findIndex(([x], i) => i > 0 && points[i - 1][0] < at && at < x);
  if (next < 0) return [];
  const [[x0, y0], [x1, y1]] = [points[next - 1], points[next]];
  return [[at, y0 + ((at - x0) / (x1 - x0)) * (y1 - y0)]];
}

interface ChartedInterval {
  lo: number;
  hi: number;
  density?: DensityGrid;
}

/** An axis with room beside all the intervals. It doesn't run below 0 for what can't be negative. */
export function intervalAxisRange(items: readonly ChartedInterval[]): [number, number] {
  const finite = items.filter(({ lo, hi }) => Number.isFinite(lo) && Number.isFinite(hi));
  let lo = finite.length ? Math.min(...finite.map((item) => item.lo)) : 0;
  let hi = finite.length ? Math.max(...finite.map((item) => item.hi)) : 1;
  if (!(hi > lo)) {
    const room = lo === 0 ? 0.5 : 0.1 * Math.abs(lo);
    [lo, hi] = [lo - room, hi + room];
  }
  const room = (hi - lo) / 4;
  const positive = finite.every((item) => item.lo >= 0) && !items.some(hasMassBelowZero);
  return [lo - room < 0 && positive ? 0 : lo - room, hi + room];
}

function hasMassBelowZero({ density }: ChartedInterval) {
  if (!density) return false;
  const top = density.y.reduce((most, y) => Math.max(most, y), 0);
  return density.x.some((x, i) => x < 0 && density.y[i] > 0.001 * top);
}
