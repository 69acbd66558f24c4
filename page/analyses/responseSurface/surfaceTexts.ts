import type { ResponseSurfaceAxis } from '../../../common/routes/surfaceReportTypes';
import { axisNumber, type NumberText, numbersApart, numbersInSteps } from '../../kit/charts/axisNumber';
import { truncateText } from '../../kit/charts/chartText';
import { hexToRgb } from '../../kit/charts/displayColours';
import { widestText } from '../../kit/charts/textMeasure';
import { allMeans, type Surface } from './surfaceReport';

/** Into how many parts a numeric driver can be cut. */
export const SURFACE_BIN_CHOICES = [5, 8, 10, 12, 16] as const;
export const SURFACE_COLOR = '#2F6FE0';

/** Right of the grid of cells. */
const GRID_RIGHT = 22;
/** Longer names of categories are cut. */
const LONGEST_LABEL = 18;
const LONGEST_RANGE = 14;
export const LABEL_SIZE = 11;

export function categoryLabel(axis: ResponseSurfaceAxis, i: number): string {
  const { label, lo, hi, mid } = axis.categories[i] ?? {};
  if (label) return label;
  if (typeof lo !== 'number' || typeof hi !== 'number') return axisNumber(mid);
  return rangeText([lo, hi], endNumber(axis));
}

type Range = readonly [low: number, high: number];

/** A dash beside a minus sign can't be read. */
const rangeText = (ends: Range, number: NumberText) => ends.map(number).join(ends[0] < 0 ? ' to ' : '–');

/** Draws hardly ever end a range at 0 exactly. */
const endsAboutZero = ([lo, hi]: Range) => lo < 0 && Math.abs(hi) < (hi - lo) / 1000;

/** How an axis writes the ends of its ranges: by their widths where the usual way says too much or makes two ends alike. */
function endNumber({ categories }: ResponseSurfaceAxis): NumberText {
  const ranges = categories.flatMap(({ lo = Number.NaN, hi = Number.NaN }): Range[] =>
    hi > lo ? [[lo, hi]] : [],
  );
  const isClear = ranges.every(
    (range) =>
      axisNumber(range[0]) !== axisNumber(range[1]) &&
      rangeText(range, axisNumber).length <= LONGEST_RANGE &&
      !endsAboutZero(range),
  );
  if (isClear) return axisNumber;
  const narrowest = Math.min(...ranges.map(([lo, hi]) => hi - lo));
  return numbersInSteps(narrowest / 10, Math.max(...ranges.flat().map(Math.abs)));
}

/** How the means of a surface are written wherever it is shown. */
export function meanNumber(surface: Pick<Surface, 'cells'>): NumberText {
  return numbersApart(allMeans(surface));
}

/** The labels of an axis, as short as a chart needs them. */
export function shortLabels(axis: ResponseSurfaceAxis): string[] {
  return axis.categories.map((_, i) => truncateText(categoryLabel(axis, i), LONGEST_LABEL));
}

/** The colour on white: 12 % of it at level 0, all of it at 1. */
export function tintColour(color: string, level: number): string {
  return `rgb(${tintChannels(color, level).join(', ')})`;
}

/** The same as red, green and blue from 0 to 255. */
export function tintChannels(color: string, level: number): number[] {
  const share = 0.12 + 0.88 * Math.min(1, Math.max(0, level));
  return (hexToRgb(color) ?? [0, 0, 0]).map((channel) => Math.round(255 + (channel - 255) * share));
}

/** The side of a cell of the response chart. */
export function surfaceCellSize(columns: number, rows: number): number {
  return Math.max(26, Math.min(56, Math.floor(560 / Math.max(columns, rows))));
}

/** Left of the grid of cells there is room for the labels of its rows, and for their title. */
export function gridLeft(y: ResponseSurfaceAxis): number {
  return Math.max(96, 34 + Math.ceil(widestText(shortLabels(y), LABEL_SIZE)));
}

/** The widest that the response chart is drawn. */
export function heatMapWidth({ x, y }: Pick<Surface, 'x' | 'y'>): number {
  const [columns, rows] = [x.categories.length, y.categories.length];
  if (!columns || !rows) return 320;
  return gridLeft(y) + columns * surfaceCellSize(columns, rows) + GRID_RIGHT;
}
