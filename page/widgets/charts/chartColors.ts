import { hexToRgb } from '../../kit/charts/displayColours';

export const TORNADO_UP_COLOR = '#2F6FE0';
export const TORNADO_DOWN_COLOR = '#A9C7F0';
/** A sensitivity curve without a colour of its own. */
export const CURVE_COLOR = '#2E54C8';
export const BIVARIATE_ACCENT = '#2F6FE0';

/** Coefficients from −1 over 0 to 1. */
export const DIVERGING_SCALE = { low: '#C6402F', middle: '#F4F4F6', high: '#2F6FE0' };
/** Shares from 0 to 1. */
export const SEQUENTIAL_SCALE = { low: '#EEF2FB', high: '#1F4FB0' };
export const NO_FIGURE_COLOR = '#EDEDF0';
export const CELL_BORDER_COLOR = '#ffffff';
const DARK_TEXT = '#242424';

/** In the order of the legend. */
export const NODE_TYPE_COLORS = { continuous: '#2F6FE0', ranked: '#8A5CF6', labelled: '#E8912A' };

/** Part `t` of the way from one colour to the other. */
export function mixColor(from: string, to: string, t: number): string {
  const [a, b] = [from, to].map((color) => hexToRgb(color) ?? [0, 0, 0]);
  return `rgb(${a.map((channel, i) => Math.round(channel + (b[i] - channel) * t)).join(', ')})`;
}

function mixColorClamped(from: string, to: string, t: number): string {
  return mixColor(from, to, clamp(t, 0));
}

export function divergingColor(coefficient: number): string {
  const value = clamp(coefficient, -1);
  const { low, middle, high } = DIVERGING_SCALE;
  return mixColor(middle, value < 0 ? low : high, Math.abs(value));
}

export function sequentialColor(value: number): string {
  return mixColorClamped(SEQUENTIAL_SCALE.low, SEQUENTIAL_SCALE.high, value);
}

/** The colour of figures on a cell coloured by these scales. */
export function textColorOnRgb(background: string): string {
  const [, r, g, b] = /^rgb\((\d+),\s*(\d+),\s*(\d+)\)$/.exec(background.trim()) ?? [];
  if (b === undefined) return DARK_TEXT;
  return 0.299 * Number(r) + 0.587 * Number(g) + 0.114 * Number(b) < 140 ? '#ffffff' : DARK_TEXT;
}

function clamp(value: number, least: number) {
  return Math.min(1, Math.max(least, value));
}
