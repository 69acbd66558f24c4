import { axisNumber } from '../../kit/charts/axisNumber';
import { hexToRgb } from '../../kit/charts/displayColours';
import type { ResponseSurfaceAxis, Surface } from './surfaceReport';

/** Into how many parts a numeric driver can be cut. */
export const SURFACE_BIN_CHOICES = [5, 8, 10, 12, 16] as const;
export const SURFACE_COLOR = '#2F6FE0';

/** Left of the grid of cells, and right of it. */
export const GRID_LEFT = 96;
const GRID_RIGHT = 22;

export function categoryLabel({ categories }: ResponseSurfaceAxis, i: number): string {
  const { label, lo, hi, mid } = categories[i] ?? {};
  if (label) return label;
  return typeof lo === 'number' && typeof hi === 'number'
    ? `${axisNumber(lo)}–${axisNumber(hi)}`
    : axisNumber(mid);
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

/** The widest that the response chart is drawn. */
export function heatMapWidth({ x, y }: Pick<Surface, 'x' | 'y'>): number {
  const [columns, rows] = [x.categories.length, y.categories.length];
  if (!columns || !rows) return 320;
  return GRID_LEFT + columns * surfaceCellSize(columns, rows) + GRID_RIGHT;
}
