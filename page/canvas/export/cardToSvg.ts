import type { Position } from '../../../common/document/documentTypes';
import { escapeXml, isTransparentColour, resolveCssVariables } from '../../kit/charts/svgText';
import { fitTextWithEllipsis } from '../../kit/charts/textMeasure';
import {
  cutMarkToSvg,
  endOfLines,
  fontOf,
  listMarkToSvg,
  rounded,
  svgText,
  textLineRects,
  textNodesToSvg,
} from './textToSvg';

/** A node or card of a canvas; one without a size yet has none in the picture's bounds. */
export interface PicturedNode {
  id: string;
  position: Position;
  measured?: { width?: number; height?: number };
}

/** Buttons are for the screen only, unless they also tell something, and so is what tells how to use it. */
const SCREEN_ONLY = 'button:not([data-pictured]), [data-for-screen]';

/** A drawn card rebuilt from its boxes, icons and texts. */
export function cardToSvg(element: HTMLElement, { position, measured }: PicturedNode, scale: number): string {
  const area = element.getBoundingClientRect();
  const frame = (element.firstElementChild as HTMLElement | null) ?? element;
  const width = measured?.width ?? area.width / scale;
  const height = measured?.height ?? area.height / scale;
  const inner = [...element.querySelectorAll('*')].filter((each) => !each.closest(SCREEN_ONLY));
  const shown = inner.filter((each) => !each.closest('svg') && isShown(each));
  const drawings = inner.filter((each) => each.matches('svg:not(svg svg)') && isShown(each));
  const drawn = (elements: Element[], draw: (each: Element, area: DOMRect, scale: number) => string) =>
    elements.map((each) => faded(draw(each, area, scale), opacityWithin(element, each)));
  return [
    `<g transform="translate(${rounded(position.x)} ${rounded(position.y)})">`,
    frameToSvg(frame, width, height),
    ...drawn(shown, (each, ...at) => (each === frame ? '' : boxToSvg(each, ...at))),
    ...drawn(drawings, drawingToSvg),
    ...drawn(shown, cutMarkToSvg),
    ...drawn(shown, listMarkToSvg),
    ...drawn(shown, (each, ...at) => (each.childElementCount ? textNodesToSvg : plainTextToSvg)(each, ...at)),
    '</g>',
  ].join('');
}

/** Outdated results are pale on screen, and so in the picture. */
function opacityWithin(card: Element, element: Element): number {
  let opacity = 1;
  for (let each: Element | null = element; each && each !== card; each = each.parentElement)
    opacity *= Number(getComputedStyle(each).opacity);
  return opacity;
}

function faded(svg: string, opacity: number): string {
  return svg && opacity < 1 ? `<g opacity="${rounded(opacity)}">${svg}</g>` : svg;
}

function isShown(element: Element): boolean {
  return element.checkVisibility({ opacityProperty: true, visibilityProperty: true });
}

function frameToSvg(frame: HTMLElement, width: number, height: number): string {
  const style = getComputedStyle(frame);
  const radius = cornerOf(style, 8);
  const fill = style.backgroundColor || '#ffffff';
  // What is selected now is nothing to a reader of the picture.
  const isEmphasised = 'emphasised' in frame.dataset;
  const plain = isEmphasised && style.getPropertyValue('--colorNeutralStrokeAccessible').trim();
  const hasBorder = Number.parseFloat(style.borderRightWidth) > 0;
  const border = hasBorder ? plain || style.borderRightColor || '#e0e0e0' : 'none';
  const top = Number.parseFloat(style.borderTopWidth) || 0;
  const stripe =
    top >= 2 && !isEmphasised
      ? `<line x1="${radius}" y1="${top / 2}" x2="${width - radius}" y2="${top / 2}" stroke="${style.borderTopColor}" stroke-width="${top}"/>`
      : '';
  return `<rect x="0" y="0" width="${rounded(width)}" height="${rounded(height)}" rx="${radius}" fill="${fill}" stroke="${border}" stroke-width="1"/>${stripe}`;
}

function cornerOf(style: CSSStyleDeclaration, usual: number) {
  const radius = Number.parseFloat(style.borderTopLeftRadius);
  return Number.isFinite(radius) ? radius : usual;
}

/** Where the element lies in its card, in the card's own units. */
function placeIn(area: DOMRect, element: Element, scale: number) {
  const { left, top, width, height } = element.getBoundingClientRect();
  return {
    x: rounded((left - area.left) / scale),
    y: rounded((top - area.top) / scale),
    width: rounded(width / scale),
    height: rounded(height / scale),
  };
}

function boxToSvg(element: Element, ...at: [area: DOMRect, scale: number]): string {
  return isLifted(element) ? '' : filledBox(element, ...at);
}

/** It lies over what is beside it in the card. */
function isLifted(element: Element) {
  return ['absolute', 'fixed'].includes(getComputedStyle(element).position);
}

function filledBox(element: Element, area: DOMRect, scale: number): string {
  const style = getComputedStyle(element);
  const place = placeIn(area, element, scale);
  if (place.width < 1 || place.height < 1) return '';
  const at = Object.entries(place).map(([name, value]) => `${name}="${value}"`);
  if (element instanceof HTMLImageElement) return `<image ${at.join(' ')} href="${escapeXml(element.src)}"/>`;
  if (isTransparentColour(style.backgroundColor)) return '';
  return `<rect ${at.join(' ')} rx="${cornerOf(style, 0)}" fill="${style.backgroundColor}"/>`;
}

/** An icon or a chart, with the colours that it has on the page. */
function drawingToSvg(element: Element, area: DOMRect, scale: number): string {
  const place = placeIn(area, element, scale);
  if (place.width <= 6 || place.height <= 6) return '';
  const copy = element.cloneNode(true) as Element;
  copy.removeAttribute('style');
  copy.setAttribute('color', getComputedStyle(element).color);
  for (const [name, value] of Object.entries(place)) copy.setAttribute(name, String(value));
  return resolveCssVariables(new XMLSerializer().serializeToString(copy), element);
}

/** A text of its own: one line is anchored as it is aligned, further lines stand as they do on screen. */
function plainTextToSvg(element: Element, area: DOMRect, scale: number): string {
  const whole = element.textContent ?? '';
  const text = whole.trim();
  const box = element.getBoundingClientRect();
  if (!text || box.width < 1 || box.height < 1) return '';
  const [line, ...further] = textLineRects(element.firstChild as Text);
  // Between coloured words a blank before the text takes room.
  if (!line || further.length || whole !== whole.trimStart()) return textNodesToSvg(element, area, scale);
  const style = getComputedStyle(element);
  const [left, right] = [style.paddingLeft, style.paddingRight].map((side) => Number.parseFloat(side) || 0);
  const { x, width } = placeIn(area, element, scale);
  if ((line.top + line.bottom) / 2 > endOfLines(element)) return '';
  const middle = ((line.top + line.bottom) / 2 - area.top) / scale;
  const anchor = { center: 'middle', right: 'end', end: 'end' }[style.textAlign] ?? 'start';
  const at = { start: x + left, middle: x + width / 2, end: x + width - right }[anchor]!;
  const isCut =
    /nowrap|^pre$/.test(style.whiteSpace) &&
    (style.textOverflow === 'ellipsis' || style.overflow === 'hidden' || style.overflowX === 'hidden');
  const words = isCut ? fitTextWithEllipsis(text, width, fontOf(style)) : text;
  // The name of a port covers the drawing below it.
  const ground = isLifted(element) ? filledBox(element, area, scale) : '';
  return ground + svgText(words, at, middle, style, anchor);
}
