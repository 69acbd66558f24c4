import { escapeXml } from '../charts/svgText';
import { latexToText } from './latexToText';
import { type MathTypesetter, typesetMath } from './mathTypesetter';

/** A part of a text: a formula without its "$" signs, or plain text. */
interface TextSegment {
  math: boolean;
  text: string;
  /** Punctuation that follows a formula and stays on its line. */
  trail?: string;
}

export function splitMath(text: string): TextSegment[] {
  const segments: TextSegment[] = [];
  let from = 0;
  while (from < text.length) {
    const open = text.indexOf('$', from);
    const close = open < 0 ? -1 : text.indexOf('$', open + 1);
    if (close < 0) break;
    if (open > from) segments.push({ math: false, text: text.slice(from, open) });
    segments.push({ math: true, text: text.slice(open + 1, close) });
    from = close + 1;
  }
  if (from < text.length) segments.push({ math: false, text: text.slice(from) });
  return segments;
}

export function splitMathWithTrail(text: string): TextSegment[] {
  const segments = splitMath(text);
  for (const [i, segment] of segments.entries()) {
    const next = segments[i + 1];
    const trail = segment.math && next && !next.math ? /^[.,;:)!?]+/.exec(next.text)?.[0] : undefined;
    if (!trail) continue;
    segment.trail = trail;
    next.text = next.text.slice(trail.length);
  }
  return segments.filter(({ math, text }) => math || text);
}

/** The text with its formulas in plain characters. */
export function mathToPlainText(text: string): string {
  return splitMath(text)
    .map((segment) => (segment.math ? latexToText(segment.text).trim() : segment.text))
    .join('');
}

/** The text as markup, with its formulas typeset. */
export function mathTextHtml(typesetter: MathTypesetter, text: string): string {
  return splitMathWithTrail(text)
    .map((segment) => {
      if (!segment.math) return escapeXml(segment.text);
      const formula = typesetMath(typesetter, segment.text);
      return segment.trail
        ? `<span style="white-space:nowrap">${formula}${escapeXml(segment.trail)}</span>`
        : formula;
    })
    .join('');
}
