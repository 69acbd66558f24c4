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

const DASHES = ['', '7 3', '2 3', '9 3 2 3', '4 2', '1 2'];

/** Tells lines of one colour apart: the first is solid, the others have dashes of their own. */
export function dashesApart(colors: readonly string[]): string[] {
  const seen = new Map<string, number>();
  return colors.map((color) => {
    const before = seen.get(color) ?? 0;
    seen.set(color, before + 1);
    return DASHES[before % DASHES.length];
  });
}
