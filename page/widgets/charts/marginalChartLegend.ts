import { truncateText } from '../../kit/charts/chartText';
import type { ChartScales } from './marginalChartScales';

export interface LegendPlace {
  x: number;
  width: number;
  height: number;
  entries: { label: string; color: string }[];
  /** Says how many have no room. */
  more?: string;
}

const MOST_CHARACTERS = 28;
const ROW = 14;

/** Where the names of the distributions cover the least of them: at the right, else at the left, else between. */
export function legendPlace(
  scales: ChartScales,
  { vmin, vmax }: { vmin: number; vmax: number },
): LegendPlace | null {
  const { distributions, left, right, top, bottom, vertical, compact } = scales;
  if (compact || distributions.length < 2 || !distributions[0].label) return null;
  const rows = Math.max(2, Math.floor((bottom - top - 8) / ROW));
  const named = distributions.length > rows ? rows - 1 : distributions.length;
  const entries = distributions.slice(0, named).map(({ label = '', color }) => ({
    label: truncateText(label, MOST_CHARACTERS),
    color,
  }));
  const more = distributions.length > named ? `and ${distributions.length - named} more` : undefined;
  const longest = Math.max(more?.length ?? 0, ...entries.map(({ label }) => label.length));
  const width = Math.min(230, Math.max(70, Math.round(24 + 5.6 * longest)));
  const place = { width, height: ROW * (entries.length + (more ? 1 : 0)) + 8, entries, more };
  const [atRight, atLeft] = [right - width, left + 12];
  // Distributions that grow to the right leave most room at their far end.
  if (!vertical) return { ...place, x: atRight };

  const heights = drawnHeights(scales, vmin, vmax);
  const obstruction = (x: number) =>
    heights.reduce(
      (most, [at, height]) => (at >= x - 5 && at <= x + width ? Math.max(most, height) : most),
      0,
    );
  const free = [atRight, atLeft].find((x) => obstruction(x) < 1);
  if (free !== undefined) return { ...place, x: free };
  let best = { x: atRight, covered: obstruction(atRight) };
  for (let x = atRight - 12; x >= atLeft; x -= 12) {
    const covered = obstruction(x);
    if (covered < best.covered - 0.5) best = { x, covered };
  }
  return { ...place, x: best.x };
}

function drawnHeights(
  { distributions, hasDensity, place, densityLength, massLength }: ChartScales,
  vmin: number,
  vmax: number,
): [at: number, height: number][] {
  return distributions.flatMap(({ bins }) =>
    bins
      .filter(({ mass, x }) => mass > 0 && x >= vmin && x <= vmax)
      .map(({ x, point, mass, density }): [number, number] => [
        place(x),
        point && !hasDensity ? massLength(mass) : densityLength(density),
      ]),
  );
}
