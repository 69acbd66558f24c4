import { serializeChartSvg, svgToPngBlob } from './chartSvg';
import { isTransparentColour } from './svgText';

export type PictureFormat = 'png' | 'svg';

/** Saves a chart as the page shows it, on the colour behind it. */
export async function exportChart(svg: Element, base: string, format: PictureFormat): Promise<void> {
  await exportChartText(withBackground(serializeChartSvg(svg), backgroundBehind(svg)), base, format);
}

export async function exportChartText(svg: string, base: string, format: PictureFormat): Promise<void> {
  if (format === 'png') downloadBlob(await svgToPngBlob(svg), `${base}.png`);
  else downloadSvgText(svg, `${base}.svg`);
}

export function downloadSvgText(svg: string, fileName: string): void {
  const text = `<?xml version="1.0" encoding="UTF-8"?>\n${svg}`;
  downloadBlob(new Blob([text], { type: 'image/svg+xml' }), fileName);
}

let tellSaved: (fileName: string) => void = () => {};

/** The window may not show where a download went, so the user is told. */
export function setPictureNotice(tell: typeof tellSaved): void {
  tellSaved = tell;
}

export function downloadBlob(blob: Blob, fileName: string): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(blob);
  link.download = fileName;
  document.body.append(link);
  link.click();
  link.remove();
  // The browser starts to read the address only after the click has ended.
  setTimeout(() => URL.revokeObjectURL(link.href), 10_000);
  tellSaved(fileName);
}

/** The colour that the eye sees behind the element. */
export function backgroundBehind(element: Element): string {
  for (let at: Element | null = element; at; at = at.parentElement) {
    const colour = getComputedStyle(at).backgroundColor;
    if (!isTransparentColour(colour)) return colour;
  }
  return '#ffffff';
}

export function withBackground(svg: string, colour: string): string {
  return svg.replace(
    /<svg\b[^>]*>/,
    (tag) => `${tag}<rect x="0" y="0" width="100%" height="100%" fill="${colour}"/>`,
  );
}

/** A file name made of a chart's title. */
export function chartFileBase(name: string): string {
  return `${name.replace(/[^\p{L}\p{M}\p{N}_-]+/gu, '_')}-chart`;
}
