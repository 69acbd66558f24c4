const DEFAULT_FAMILY = "'Segoe UI', system-ui, -apple-system, sans-serif";
/** The least distance between two labels of an axis. */
const MIN_TICK_GAP = 16;

let context: CanvasRenderingContext2D | null | undefined;
let family: string | undefined;
const widths = new Map<string, number>();

/** The one drawing surface on which text is measured, so that no label needs a layout pass. */
function measuringContext() {
  if (context === undefined)
    context =
      typeof document === 'undefined' ? null : (document.createElement('canvas').getContext?.('2d') ?? null);
  return context;
}

/** The font of the control kit as the page computes it. */
export function chartFontFamily(): string {
  if (family) return family;
  const root = typeof document === 'undefined' ? null : document.querySelector('.fui-FluentProvider');
  const computed = root && getComputedStyle(root).fontFamily;
  // Until the page is drawn there is nothing to read, and later calls look again.
  if (computed) family = computed;
  return computed || DEFAULT_FAMILY;
}

/** The width in the chart font at a size in pixels. */
export function textWidthAt(text: string, fontSize: number): number {
  const key = `${fontSize}|${text}`;
  let width = widths.get(key);
  if (width === undefined) {
    const surface = measuringContext();
    if (surface) surface.font = `${fontSize}px ${chartFontFamily()}`;
    width = surface ? surface.measureText(text).width : text.length * fontSize * 0.58;
    widths.set(key, width);
  }
  return width;
}

export function widestText(texts: readonly string[], fontSize: number): number {
  return texts.reduce((widest, text) => Math.max(widest, textWidthAt(text, fontSize)), 0);
}

/** The width of a figure in a column, where every digit is as wide as a 0. */
export function figureWidthAt(text: string, fontSize: number, weight = 400): number {
  return textWidth(text.replace(/\d/g, '0'), `${weight} ${fontSize}px ${chartFontFamily()}`);
}

/** The width in any font, written as in a style sheet: "600 12px Consolas". */
export function textWidth(text: string, font: string): number {
  const surface = measuringContext();
  if (surface) {
    surface.font = font;
    return surface.measureText(text).width;
  }
  const size = Number(/(\d+(?:\.\d+)?)px/.exec(font)?.[1] ?? 12);
  return text.length * size * (/^(600|700|bold)/.test(font) ? 0.6 : 0.55);
}

/** Lines of whole words; a word wider than the space stands alone. */
export function wrapWords(text: string, width: number, font: string): string[] {
  const lines: string[] = [];
  for (const word of text.split(/\s+/).filter(Boolean)) {
    const joined = lines.length ? `${lines.at(-1)} ${word}` : '';
    if (joined && textWidth(joined, font) <= width) lines[lines.length - 1] = joined;
    else lines.push(word);
  }
  return lines.length ? lines : [text];
}

/** The text, cut and ended with "…" where it does not fit. */
export function fitTextWithEllipsis(text: string, width: number, font: string): string {
  if (textWidth(text, font) <= width) return text;
  let kept = text.slice(0, -1);
  while (kept.length > 1 && textWidth(`${kept}…`, font) > width) kept = kept.slice(0, -1);
  return `${kept.trimEnd()}…`;
}

/** Wrapped lines, the last of which holds the rest. */
export function wrapLines(text: string, width: number, font: string, most = 2): string[] {
  const lines = wrapWords(text, width, font);
  const kept = lines.length <= most ? lines : [...lines.slice(0, most - 1), lines.slice(most - 1).join(' ')];
  return kept.map((line) => fitTextWithEllipsis(line, width, font));
}

/** Which of `count` labels have room on an axis: the first, the last, and middles between them. */
export function tickIndices(count: number, length: number): number[] {
  if (count <= 1) return [0];
  const step = length / count;
  const chosen = [0, count - 1];
  const split = (from: number, to: number) => {
    const middle = Math.round((from + to) / 2);
    if (to - from < 2 || middle <= from || middle >= to) return;
    if (Math.min(middle - from, to - middle) * step < MIN_TICK_GAP) return;
    chosen.push(middle);
    split(from, middle);
    split(middle, to);
  };
  split(0, count - 1);
  return chosen.sort((a, b) => a - b);
}
