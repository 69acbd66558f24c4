import { truncateText } from '../../kit/charts/chartText';
import { widestText } from '../../kit/charts/textMeasure';
import type { ChartScales } from './marginalChartScales';

export interface LegendPlace {
  x: number;
  /** Of one column of names. */
  width: number;
  height: number;
  columns: number;
  entries: { label: string; color: string; dash?: string }[];
  /** Says how many have no room. */
  more?: string;
  /** It would lie on what is drawn, and stands above the plot instead. */
  above: boolean;
}

export const LEGEND_ROW = 14;
const TEXT_SIZE = 10;
/** A name's line, and the room around both. */
const MARK = 26;
const MOST_CHARACTERS = 28;
const PADDING = 8;
/** As far to the left as it goes. */
const EDGE = 10;

/** The names of the distributions, where they cover none: at the right, else at the left, else between or above. */
export function legendPlace(scales: ChartScales): LegendPlace | null {
  const { distributions, left, right, top, bottom, vertical, compact } = scales;
  if (compact || distributions.length < 2 || !distributions[0].label) return null;
  const length = bottom - top;
  const names = distributions.map(({ label = '', color, dash }) => {
    return { label: truncateText(label, MOST_CHARACTERS), color, dash };
  });
  const longest = widestText(
    names.map(({ label }) => label),
    TEXT_SIZE,
  );
  const width = Math.min(230, Math.max(70, Math.ceil(MARK + longest)));
  const height = LEGEND_ROW * names.length + PADDING;
  const [atRight, atLeft] = [right - width, left + 12];
  const beside = { width, height, columns: 1, entries: names, above: false };

  const heights = drawnHeights(scales);
  if (!vertical) {
    // Distributions that grow to the right leave most room at their far end.
    const covered = heights.some(([at, drawn]) => at <= top + height && left + drawn > atRight - 6);
    return covered || height > length ? aboveThePlot(names, width, scales) : { ...beside, x: atRight };
  }
  const obstruction = (x: number) =>
    heights.reduce((most, [at, drawn]) => (at >= x - 5 && at <= x + width ? Math.max(most, drawn) : most), 0);
  let best = { x: atRight, covered: obstruction(atRight) };
  if (best.covered >= 1 && obstruction(atLeft) < 1) best = { x: atLeft, covered: 0 };
  for (let x = atRight - 12; best.covered >= 1 && x >= atLeft; x -= 12) {
    const covered = obstruction(x);
    if (covered < best.covered - 0.5) best = { x, covered };
  }
  return best.covered + height > length ? aboveThePlot(names, width, scales) : { ...beside, x: best.x };
}

/** In as many columns as there is room for, and in no more than half of the chart. */
function aboveThePlot(
  names: LegendPlace['entries'],
  width: number,
  { left, right, top, bottom }: ChartScales,
): LegendPlace {
  // There are no numbers of an axis up there.
  const columns = Math.max(1, Math.min(names.length, Math.floor((right - EDGE) / width)));
  const rows = Math.min(
    Math.ceil(names.length / columns),
    Math.max(1, Math.floor(((bottom - top) / 2 - PADDING) / LEGEND_ROW)),
  );
  const isCut = names.length > rows * columns;
  const entries = isCut ? names.slice(0, rows * columns - 1) : names;
  return {
    x: Math.max(EDGE, Math.min(left + 6, right - columns * width)),
    width,
    height: LEGEND_ROW * rows + PADDING,
    columns,
    entries,
    above: true,
    more: isCut ? `and ${names.length - entries.length} more` : undefined,
  };
}

function drawnHeights({
  distributions,
  range: [lo, hi],
  place,
  densityLength,
  massLength,
}: ChartScales): [at: number, height: number][] {
  const isSeen = (x: number) => x >= lo && x <= hi;
  return distributions.flatMap(({ pins, line, bars }): [number, number][] => [
    ...pins.filter(({ x }) => isSeen(x)).map(({ x, mass }): [number, number] => [place(x), massLength(mass)]),
    ...line.filter(([x]) => isSeen(x)).map(([x, y]): [number, number] => [place(x), densityLength(y)]),
    ...bars.map(({ x, density }): [number, number] => [place(x), densityLength(density)]),
  ]);
}
