/*
 * Builds a detached SVG element with a title and one row per state: label on the left, a grey
 * track with a coloured bar over it, and the percentage on the right. The layout is fixed in width
 * and grows downward with the number of values. Nothing is added to the page here; the caller gets
 * the element. Later children paint over earlier ones, so the white background goes in first.
 */
import type { ResultValue } from '../../../common/document/resultTypes';
import { fitTextWithEllipsis } from '../../kit/charts/textMeasure';
import { formatProbabilityPercent } from './numberFormats';

const SVG = 'http://www.w3.org/2000/svg';
const FONT = "'Segoe UI', system-ui, -apple-system, sans-serif";
const WIDTH = 560;
const TOP = 38;
const ROW = 26;
const LABEL_END = 180;
const BAR_START = 192;
const BAR_WIDTH = 304;
const VALUE_END = 554;

/** A picture of state probabilities by itself, on white, for saving. */
export function statesBarChartSvg(
  values: readonly ResultValue[],
  color: string,
  title: string,
): SVGSVGElement {
  const height = TOP + ROW * values.length + 12;
  // Bars are scaled to the largest value, not to 1: of 0.5 and 0.25 the first fills all 304 units
  // and the second 152. The 0 keeps an empty list from giving -Infinity.
  const top = Math.max(0, ...values.map(({ value }) => value)) || 1;
  const svg = element('svg', {
    width: WIDTH,
    height,
    viewBox: `0 0 ${WIDTH} ${height}`,
    'font-family': FONT,
  }) as SVGSVGElement;
  svg.setAttribute('xmlns', SVG);
  svg.append(
    element('rect', { x: 0, y: 0, width: WIDTH, height, fill: '#ffffff' }),
    text(fitTextWithEllipsis(title, WIDTH - 20, `600 14px ${FONT}`), {
      x: WIDTH / 2,
      y: 22,
      'text-anchor': 'middle',
      'font-size': 14,
      'font-weight': 600,
      fill: '#3b3a39',
    }),
  );
  for (const [i, { label, value }] of values.entries()) {
    const y = TOP + ROW * i;
    // A tiny positive value still shows as a sliver 2 units wide, while zero shows the bare track.
    const width = value > 0 ? Math.max(2, (BAR_WIDTH * value) / top) : 0;
    const bar = { x: BAR_START, y: y + 4, height: 14, rx: 3 };
    const end = { y: y + 17, 'text-anchor': 'end', 'font-size': 12 };
    svg.append(
      text(fitTextWithEllipsis(String(label), LABEL_END - 8, `12px ${FONT}`), {
        ...end,
        x: LABEL_END,
        fill: '#605e5c',
      }),
      element('rect', { ...bar, width: BAR_WIDTH, fill: '#edebe9' }),
      element('rect', { ...bar, width, fill: color }),
      text(formatProbabilityPercent(value), { ...end, x: VALUE_END, 'font-weight': 600, fill: '#323130' }),
    );
  }
  return svg;
}

function element(name: string, attributes: Record<string, string | number>) {
  const made = document.createElementNS(SVG, name);
  for (const [key, value] of Object.entries(attributes)) made.setAttribute(key, String(value));
  return made;
}

function text(content: string, attributes: Record<string, string | number>) {
  const made = element('text', attributes);
  made.textContent = String(content);
  return made;
}
