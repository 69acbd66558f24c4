/*
 * Draws a probability law on a canvas: bars for a discrete law, a filled curve over the node's
 * states for a continuous one. drawLawShape picks the way of drawing, each of which finds its
 * range and largest height, gets the scales from scalesOf, paints the shape and finishes with the
 * axis. Sizes are in page pixels, so the caller has to scale the context for the screen
 * beforehand.
 */
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { BinMass } from '../../../common/laws/lawBins';
import type { LawCurveSeries } from '../../../common/laws/lawCurve';
import { hexToRgb } from '../../kit/charts/displayColours';
import { drawnHeight } from '../../kit/charts/drawnHeight';

const SIDE = 6;
const TOP = 8;
const AXIS_BAND = 18;
const HEADROOM = 1.12;
/**
 * Stands in for the largest height when all heights are 0, as scales.y divides by it.
 */
const LEAST_HEIGHT = 1e-9;

interface Surface {
  width: number;
  height: number;
  color: string;
}

interface LawShape {
  series: LawCurveSeries;
  bins?: readonly BinMass[] | null;
  steps?: boolean;
}

type Context = CanvasRenderingContext2D;
type Scales = ReturnType<typeof scalesOf>;

/** Draws a law in the pixels of the page. */
export function drawLawShape(context: Context, surface: Surface, { series, bins, steps }: LawShape): void {
  // A state that reaches to infinity has no width on the surface, so it is left out of both the
  // bars and the background.
  const closed = (bins ?? []).filter(({ lo, hi }) => Number.isFinite(lo) && Number.isFinite(hi));
  // Bins come first for a discrete law, and then its points aren't needed. Without finite bins
  // each point gets a bar.
  if (series.kind === 'discrete' && closed.length) drawBinBars(context, surface, closed);
  else if (!series.points.length) return;
  else if (series.kind === 'discrete') drawPointBars(context, surface, series.points);
  else drawCurve(context, surface, steps ? asSteps(series.points) : series.points, closed);
}

/** Where a value lies on the surface. */
function scalesOf({ width, height }: Surface, from: number, to: number, largest: number) {
  const base = height - AXIS_BAND;
  return {
    from,
    to,
    base,
    // A range of no width is divided by 1 instead of 0, which puts its value at the left margin.
    x: (value: number) => SIDE + ((value - from) / (to - from || 1)) * (width - 2 * SIDE),
    // Canvas y grows downwards. Heights above the largest are cut to it, and HEADROOM keeps that
    // one below the top: on a surface 150 high, base is 132 and the largest value lies at 132 -
    // 124 / 1.12, about 21.
    y: (value: number) => base - (Math.min(value, largest) / (HEADROOM * largest)) * (base - TOP),
  };
}

function drawBinBars(context: Context, surface: Surface, bins: readonly BinMass[]) {
  const largest = Math.max(LEAST_HEIGHT, ...bins.map(({ mass }) => mass));
  const scales = scalesOf(surface, ...binEnds(bins), largest);
  context.fillStyle = faded(surface.color, 0.7);
  for (const { lo, hi, mass } of bins) {
    // One pixel is left free at each side, so that neighbouring bars stay apart; narrow bins still
    // get a bar one pixel wide.
    const left = scales.x(lo) + 1;
    const top = scales.y(mass);
    context.fillRect(left, top, Math.max(1, scales.x(hi) - 1 - left), scales.base - top);
  }
  drawAxis(context, surface, scales, true);
}

function drawPointBars(context: Context, surface: Surface, points: LawCurveSeries['points']) {
  const largest = Math.max(LEAST_HEIGHT, ...points.map(({ y }) => y));
  const [first, last] = [points[0].x, points.at(-1)!.x];
  // Half a bar stands outside the range at each end.
  const half = (last - first || 1) / (2 * Math.max(1, points.length - 1));
  // For points at 0 to 4, half is 4 / (2 * 4) = 0.5 and the scale runs from -0.5 to 4.5. A single
  // point gets half a unit on each side.
  const scales = scalesOf(surface, first - half, last + half, largest);
  const width = Math.max(2, (surface.width - 2 * SIDE) / points.length - 2);
  context.fillStyle = faded(surface.color, 0.85);
  for (const { x, y } of points)
    context.fillRect(scales.x(x) - width / 2, scales.y(y), width, scales.base - scales.y(y));
  // The labels name the first and last point, not the widened range.
  drawAxis(context, surface, { ...scales, from: first, to: last }, true);
}

function drawCurve(
  context: Context,
  surface: Surface,
  points: LawCurveSeries['points'],
  bins: readonly BinMass[],
) {
  // Without bins these are Infinity and -Infinity, so the ends of the curve win in the Math.min
  // and Math.max below.
  const [lowest, highest] = binEnds(bins);
  // Divides by the width so that bins compare with the curve: a mass of 0.5 over a state 2 wide is
  // drawn 0.25 high. A bin without width gets 0 instead of a division by zero.
  const density = ({ lo, hi, mass }: BinMass) => (hi > lo ? mass / (hi - lo) : 0);
  const scales = scalesOf(
    surface,
    Math.min(points[0].x, lowest),
    Math.max(points.at(-1)!.x, highest),
    Math.max(LEAST_HEIGHT, drawnHeight(points.map(({ x, y }) => [x, y])), ...bins.map(density)),
  );

  context.fillStyle = faded(surface.color, 0.16);
  context.strokeStyle = faded(surface.color, 0.45);
  context.lineWidth = 1;
  // Drawn before the curve, which therefore lies on top of the states.
  for (const bin of bins) {
    const left = scales.x(bin.lo);
    const top = scales.y(density(bin));
    const size = [scales.x(bin.hi) - left, scales.base - top] as const;
    context.fillRect(left, top, ...size);
    context.strokeRect(left, top, ...size);
  }

  const line = new Path2D();
  // On an empty path the first lineTo only sets the starting point.
  for (const { x, y } of points) line.lineTo(scales.x(x), scales.y(y));
  // A copy, so that the way down to the base line closes the filled area but isn't stroked with
  // the curve.
  const area = new Path2D(line);
  area.lineTo(scales.x(points.at(-1)!.x), scales.base);
  area.lineTo(scales.x(points[0].x), scales.base);
  const gradient = context.createLinearGradient(0, TOP, 0, scales.base);
  gradient.addColorStop(0, faded(surface.color, 0.22));
  gradient.addColorStop(1, faded(surface.color, 0.02));
  context.fillStyle = gradient;
  context.fill(area);
  context.strokeStyle = surface.color;
  context.lineWidth = 2.2;
  context.lineJoin = 'round';
  context.stroke(line);
  drawAxis(context, surface, scales, false);
}

/** Before each point one with the height of the last. */
function asSteps(points: LawCurveSeries['points']) {
  // Points (0, 1) and (2, 3) become (0, 1), (2, 1), (2, 3): level up to 2, then straight up.
  return points.flatMap((point, i) => (i ? [{ x: point.x, y: points[i - 1].y }, point] : point));
}

function binEnds(bins: readonly BinMass[]): [number, number] {
  return [Math.min(...bins.map(({ lo }) => lo)), Math.max(...bins.map(({ hi }) => hi))];
}

function drawAxis(context: Context, { width }: Surface, { from, to, base }: Scales, whole: boolean) {
  context.strokeStyle = '#C9D6D6';
  context.lineWidth = 1;
  context.beginPath();
  // Half a pixel down, so that a line one pixel wide fills one row instead of blurring over two.
  context.moveTo(SIDE, base + 0.5);
  context.lineTo(width - SIDE, base + 0.5);
  context.stroke();

  context.fillStyle = '#7E8B96';
  context.font = '10px ui-monospace, monospace';
  context.textBaseline = 'top';
  for (const { text, align, share } of axisLabels(from, to, whole)) {
    context.textAlign = align;
    context.fillText(text, SIDE + share * (width - 2 * SIDE), base + 4);
  }
}

/** The values at the start, the middle and the end of the axis, each text once. */
export function axisLabels(from: number, to: number, whole: boolean) {
  const written = (value: number) => {
    if (whole) return String(Math.round(value));
    // What rounding leaves near zero is written as 0: on an axis from -1 to 1 that is anything
    // smaller than 2e-9.
    return Math.abs(value) < 1e-9 * (to - from || 1) ? '0' : formatSignificant(value, 3);
  };
  const labels = [
    { text: written(from), align: 'left', share: 0 },
    { text: written((from + to) / 2), align: 'center', share: 0.5 },
    { text: written(to), align: 'right', share: 1 },
  ] as const;
  // Rounding to whole numbers can give the same text twice on a short axis; the first of them is
  // kept. Labels of a continuous law aren't filtered.
  return whole
    ? labels.filter(({ text }, i) => labels.findIndex((label) => label.text === text) === i)
    : labels;
}

function faded(color: string, opacity: number) {
  return `rgba(${hexToRgb(color)?.join(', ')}, ${opacity})`;
}
