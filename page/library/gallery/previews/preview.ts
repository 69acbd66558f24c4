import type { ReactNode } from 'react';

/** A picture of what a kind of network gives, drawn from example data. */
export interface Preview {
  /** A sentence that tells what is seen. */
  caption: string;
  legend?: PreviewLegendItem[];
  /** In a space of 320 × 150; the lowest 22 belong to numbers and legend. */
  marks: ReactNode;
}

interface PreviewLegendItem {
  label: string;
  color: string;
  dashed?: boolean;
  /** It stands for a shaded band. */
  band?: boolean;
}

/** Blue, red, green and amber, as the frame of the picture sets them for the theme. */
const PREVIEW_COLORS = [
  'var(--previewBlue)',
  'var(--previewRed)',
  'var(--previewGreen)',
  'var(--previewAmber)',
];
export const [BLUE, RED, GREEN] = PREVIEW_COLORS;

export function previewColor(index: number): string {
  return PREVIEW_COLORS[index % PREVIEW_COLORS.length];
}

type Range = readonly [from: number, to: number];

/** Places values of the first range evenly in the second. */
export function scaleTo([low, high]: Range, [from, to]: Range): (value: number) => number {
  return (value) => from + ((value - low) / (high - low || 1)) * (to - from);
}

/** So many values from one end to the other, both among them. */
export function evenValues([from, to]: Range, count: number): number[] {
  return Array.from({ length: count }, (_, i) => from + ((to - from) * i) / (count - 1));
}

export function extentOf(values: readonly number[]): [low: number, high: number] {
  return [Math.min(...values), Math.max(...values)];
}

/** From pale to full blue, for shares from 0 to 1. */
export function shadeOf(share: number): string {
  const t = Math.max(0, Math.min(1, share));
  const [red, green, blue] = [232 - 146 * t, 240 - 106 * t, 254 - 22 * t].map(Math.round);
  return `rgb(${red},${green},${blue})`;
}
