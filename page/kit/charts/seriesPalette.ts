/** The colours of networks and cases, in order. */
const SERIES_PALETTE = [
  '#0f6cbd',
  '#b06a00',
  '#6b4bb0',
  '#0e7a5f',
  '#c23934',
  '#2a7de1',
  '#8a6d00',
  '#487d3a',
];

/** The colour of a position; the palette starts again after its last, in both directions. */
export function paletteColor(index: number): string {
  const { length } = SERIES_PALETTE;
  return SERIES_PALETTE[((index % length) + length) % length];
}
