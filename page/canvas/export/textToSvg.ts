import { escapeXml } from '../../kit/charts/svgText';
import { fitTextWithEllipsis, textWidth } from '../../kit/charts/textMeasure';

/** A line of text as it stands on the screen, in the window's coordinates. */
interface TextLine {
  chars: { char: string; right: number }[];
  left: number;
  top: number;
  bottom: number;
}

export function rounded(value: number): number {
  return Math.round(value * 100) / 100;
}

/** The font as a drawing surface reads it. */
export function fontOf({ fontStyle, fontWeight, fontSize, fontFamily }: CSSStyleDeclaration): string {
  return `${fontStyle} ${fontWeight} ${fontSize} ${fontFamily}`;
}

/**
 * A text in the look of its element, centred on its height. It keeps its width, so that it fits its place with
 * whatever font the reader has.
 */
export function svgText(
  text: string,
  x: number,
  y: number,
  style: CSSStyleDeclaration,
  anchor = 'start',
  more = '',
): string {
  const { fontSize, fontWeight, fontStyle, fontFamily, color } = style;
  const length = rounded(textWidth(text, fontOf(style)));
  const isMono = /mono/i.test(fontFamily);
  const face = [
    isMono && ` font-family="${fontFamily.replaceAll('"', "'")}"`,
    fontStyle !== 'normal' && ` font-style="${fontStyle}"`,
  ];
  const look = `font-size="${Number.parseFloat(fontSize)}" font-weight="${fontWeight}" fill="${color}" textLength="${length}" lengthAdjust="spacingAndGlyphs"`;
  return `<text x="${rounded(x)}" y="${rounded(y)}" ${look} text-anchor="${anchor}" dominant-baseline="central"${face.filter(Boolean).join('')}${more}>${escapeXml(text)}</text>`;
}

/** The element's own texts, beside those of the elements in it, line by line. */
export function textNodesToSvg(element: Element, area: DOMRect, scale: number): string {
  const texts = [...element.childNodes].filter(
    (node): node is Text => node.nodeType === Node.TEXT_NODE && !!node.textContent?.trim(),
  );
  if (!texts.length) return '';
  const style = getComputedStyle(element);
  const clip = clipsOverflow(style) ? element.getBoundingClientRect() : undefined;
  const end = endOfLines(element);
  const isKept = style.whiteSpace.startsWith('pre') || style.whiteSpace === 'break-spaces';
  return texts
    .flatMap(textLineRects)
    .map((line) => (isKept ? line : withoutIndent(line)))
    .map((line) => {
      const middle = (line.top + line.bottom) / 2;
      if (middle > end || (clip && (middle < clip.top || middle > clip.bottom))) return '';
      const text = visibleText(line, style, clip, scale);
      const words = isKept ? text.trimEnd() : text.replace(/\s+/g, ' ').trim();
      if (!words) return '';
      const at = [(line.left - area.left) / scale, (middle - area.top) / scale] as const;
      return svgText(words, ...at, style, 'start', isKept ? ' xml:space="preserve"' : '');
    })
    .join('');
}

/** Down to where the text around the element shows, when it ends after some lines. */
export function endOfLines(element: Element): number {
  let around: Element | null = element;
  while (around && !endsAfterLines(around)) around = around.parentElement;
  return around ? around.getBoundingClientRect().bottom : Infinity;
}

const endsAfterLines = (element: Element) => /\d/.test(getComputedStyle(element).webkitLineClamp);

/** The "…" after the last line that shows of a text with more. */
export function cutMarkToSvg(element: Element, area: DOMRect, scale: number): string {
  if (element.scrollHeight <= element.clientHeight || !endsAfterLines(element)) return '';
  const { bottom } = element.getBoundingClientRect();
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  let last: TextLine | undefined;
  while (texts.nextNode())
    for (const line of textLineRects(texts.currentNode as Text))
      if ((line.top + line.bottom) / 2 <= bottom) last = line;
  if (!last) return '';
  const right = last.chars.findLast(({ char }) => char.trim())?.right ?? last.left;
  const middle = (last.top + last.bottom) / 2;
  return svgText('…', (right - area.left) / scale, (middle - area.top) / scale, getComputedStyle(element));
}

const MARK_GAP = 6;

/** The bullet or number before an item of a list. */
export function listMarkToSvg(element: Element, area: DOMRect, scale: number): string {
  const list = element.matches('li') ? element.parentElement : null;
  const texts = document.createTreeWalker(element, NodeFilter.SHOW_TEXT);
  const [line] = list && texts.nextNode() ? textLineRects(texts.currentNode as Text) : [];
  if (!list || !line) return '';
  const place = [...list.children].indexOf(element);
  const mark = list instanceof HTMLOListElement ? `${list.start + place}.` : '•';
  const end = (element.getBoundingClientRect().left - area.left) / scale - MARK_GAP;
  const middle = ((line.top + line.bottom) / 2 - area.top) / scale;
  return svgText(mark, end, middle, getComputedStyle(element), 'end');
}

/** Begins with the first character that is seen. */
function withoutIndent({ chars, left, ...line }: TextLine): TextLine {
  const first = chars.findIndex(({ char }) => char.trim());
  return first > 0
    ? { ...line, chars: chars.slice(first), left: chars[first - 1].right }
    : { ...line, chars, left };
}

function clipsOverflow({ overflow, overflowX }: CSSStyleDeclaration): boolean {
  return [overflow, overflowX].some((value) => /hidden|clip/.test(value));
}

function visibleText(
  { chars, left }: TextLine,
  style: CSSStyleDeclaration,
  clip: DOMRect | undefined,
  scale: number,
): string {
  const whole = chars.map(({ char }) => char).join('');
  const seen = clip ? chars.filter(({ right }) => right <= clip.right + 0.5) : chars;
  if (!clip || seen.length === chars.length) return whole;
  return style.textOverflow === 'ellipsis'
    ? fitTextWithEllipsis(whole.trim(), (clip.right - left) / scale, fontOf(style))
    : seen.map(({ char }) => char).join('');
}

/** Finds the lines by asking where each character stands. */
export function textLineRects(text: Text): TextLine[] {
  const range = document.createRange();
  const lines: TextLine[] = [];
  [...text.data].reduce((from, char) => {
    range.setStart(text, from);
    range.setEnd(text, from + char.length);
    const box = [...range.getClientRects()].find(({ width, height }) => width || height);
    const line = lines.at(-1);
    // A collapsed blank or a line break has no place of its own.
    if (!box) line?.chars.push({ char, right: line.chars.at(-1)?.right ?? line.left });
    else if (!line || Math.abs(box.top - line.top) > (line.bottom - line.top) / 2)
      lines.push({ chars: [{ char, right: box.right }], left: box.left, top: box.top, bottom: box.bottom });
    else {
      line.left = Math.min(line.left, box.left);
      line.bottom = Math.max(line.bottom, box.bottom);
      line.chars.push({ char, right: box.right });
    }
    return from + char.length;
  }, 0);
  return lines;
}
