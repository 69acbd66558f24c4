import {
  backgroundBehind,
  downloadBlob,
  downloadSvgText,
  type PictureFormat,
} from '../../kit/charts/chartExport';
import { svgToPngBlob } from '../../kit/charts/chartSvg';
import { escapeXml } from '../../kit/charts/svgText';
import { textWidth } from '../../kit/charts/textMeasure';
import { useModelStore } from '../../model/store/modelStore';
import { cardToSvg, type PicturedNode } from './cardToSvg';

interface PictureOptions {
  includeEdge?(id: string): boolean;
  /** Null leaves the picture transparent; absent, it has the canvas's own colour. */
  background?: string | null;
  /** The canvas, where several may be on screen. */
  canvas?: ParentNode;
  /** Whose results the colours are, in a line below the drawing. */
  legend?: readonly LegendEntry[];
}

export interface LegendEntry {
  id: string;
  color: string;
}

const MARGIN = 40;
const FONT = "'Segoe UI', system-ui, -apple-system, sans-serif";
const EDGE_COLOR = '#b1b1b7';
const ARROW = `<defs><marker id="zm-arrow" markerUnits="userSpaceOnUse" markerWidth="15" markerHeight="15" viewBox="0 0 10 10" refX="8.5" refY="5" orient="auto"><path d="M0.5,0.5 L9.5,5 L0.5,9.5 z" fill="${EDGE_COLOR}"/></marker></defs>`;

/** The drawn canvas as a picture of its own, whatever the zoom; null when nothing is drawn. */
export function canvasToSvg(nodes: readonly PicturedNode[], options: PictureOptions = {}): string | null {
  const { includeEdge = () => true, background, canvas = document, legend = [] } = options;
  const viewport = canvas.querySelector<HTMLElement>('.react-flow__viewport');
  const box = viewport && pictureBox(nodes);
  if (!box) return null;
  const scale = viewportScale(viewport);
  const known = new Map(nodes.map((node) => [node.id, node]));
  const edges = elementsOf(viewport, 'react-flow__edge').filter(({ id }) => includeEdge(id));
  const cards = elementsOf(viewport, 'react-flow__node').flatMap(({ id, element }) => {
    const node = known.get(id);
    return node ? cardToSvg(element, node, scale) : [];
  });
  const colour = background === undefined ? backgroundBehind(viewport) : background;
  const words = legendToSvg(legend, box);
  const { x, y, height } = box;
  const width = Math.max(box.width, words.width);
  return [
    `<svg xmlns="http://www.w3.org/2000/svg" viewBox="${x} ${y} ${width} ${height}" width="${Math.round(width)}" height="${Math.round(height)}" font-family="${FONT}">`,
    ARROW,
    colour ? `<rect x="${x}" y="${y}" width="${width}" height="${height}" fill="${escapeXml(colour)}"/>` : '',
    ...edges.map(({ element }) => edgeToSvg(element)),
    ...cards,
    words.svg,
    '</svg>',
  ].join('');
}

function legendToSvg(
  legend: readonly LegendEntry[],
  { x, y, height }: { x: number; y: number; height: number },
) {
  const line = y + height - 14;
  let end = x + MARGIN;
  const svg = legend.map(({ id, color }) => {
    const start = end;
    end += 33 + textWidth(id, `12px ${FONT}`);
    return `<rect x="${start}" y="${line - 9}" width="10" height="10" rx="2" fill="${escapeXml(color)}"/><text x="${start + 15}" y="${line}" font-size="12" fill="#797775">${escapeXml(id)}</text>`;
  });
  return { svg: svg.join(''), width: legend.length ? end - x : 0 };
}

/** The chosen nodes and the links among them, on no background; null when none is on the canvas. */
export function selectionToSvg(
  ids: readonly string[],
  nodes: readonly PicturedNode[],
  edges: readonly { id: string; source: string; target: string }[],
  canvas?: ParentNode,
): string | null {
  const chosen = new Set(ids);
  const inside = new Set(
    edges.flatMap(({ id, source, target }) => (chosen.has(source) && chosen.has(target) ? [id] : [])),
  );
  return canvasToSvg(
    nodes.filter(({ id }) => chosen.has(id)),
    { includeEdge: (id) => inside.has(id), background: null, canvas },
  );
}

export async function exportCanvasPicture(
  nodes: readonly PicturedNode[],
  base: string,
  format: PictureFormat,
  canvas?: ParentNode,
  legend?: readonly LegendEntry[],
): Promise<void> {
  // A picture in a document lies on white; dark cards keep the ground that they were made for.
  const background = useModelStore.getState().theme === 'light' ? '#ffffff' : undefined;
  const svg = canvasToSvg(nodes, { canvas, background, legend });
  if (!svg) return;
  const name = `${base}.${format}`;
  if (format === 'svg') downloadSvgText(svg, name);
  else downloadBlob(await canvasToPng(svg), name);
}

/** A browser draws no larger picture. */
const MOST_PIXELS = 8192 ** 2;

/** Twice the canvas's own size, or as large as can be drawn. */
export function canvasToPng(svg: string): Promise<Blob> {
  const [, width = 1, height = 1] = /width="(\d+)" height="(\d+)"/.exec(svg)?.map(Number) ?? [];
  return svgToPngBlob(svg, Math.min(2, Math.sqrt(MOST_PIXELS / (width * height))));
}

/** What lies around the nodes, with a margin; null without nodes. */
function pictureBox(nodes: readonly PicturedNode[]) {
  const left = Math.min(...nodes.map(({ position }) => position.x));
  const top = Math.min(...nodes.map(({ position }) => position.y));
  const right = Math.max(...nodes.map(({ position, measured }) => position.x + (measured?.width ?? 0)));
  const bottom = Math.max(...nodes.map(({ position, measured }) => position.y + (measured?.height ?? 0)));
  const box = {
    x: left - MARGIN,
    y: top - MARGIN,
    width: right - left + 2 * MARGIN,
    height: bottom - top + 2 * MARGIN,
  };
  return Object.values(box).every(Number.isFinite) ? box : null;
}

function viewportScale(viewport: Element): number {
  const { transform } = getComputedStyle(viewport);
  return transform === 'none' ? 1 : new DOMMatrix(transform).a || 1;
}

function elementsOf(viewport: Element, className: string) {
  return [...viewport.querySelectorAll<HTMLElement>(`.${className}[data-id]`)].map((element) => ({
    element,
    id: element.dataset.id!,
  }));
}

/** Every link has the same arrow. Its labels are not part of the picture. */
function edgeToSvg(element: Element): string {
  const path = element.querySelector('path');
  const d = path?.getAttribute('d');
  if (!d) return '';
  const { stroke, strokeWidth, strokeDasharray: dash, opacity } = getComputedStyle(path!);
  const dashes = dash && dash !== 'none' ? ` stroke-dasharray="${dash}"` : '';
  const line = `stroke="${stroke || EDGE_COLOR}" stroke-width="${Number.parseFloat(strokeWidth) || 1.5}"${dashes}`;
  // A link that a do() has cut is pale.
  const faded = Number(opacity) < 1 ? ` opacity="${opacity}"` : '';
  return `<path d="${d}" fill="none" ${line}${faded} marker-end="url(#zm-arrow)"/>`;
}
