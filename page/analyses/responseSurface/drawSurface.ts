import { numbersApart } from '../../kit/charts/axisNumber';
import { evenTicks } from '../../kit/charts/axisTicks';
import { CHART_FONT, truncateText } from '../../kit/charts/chartText';
import { fitTextWithEllipsis } from '../../kit/charts/textMeasure';
import { cellMean, meanLevel, meanRange, type Surface } from './surfaceReport';
import {
  axisPlace,
  type Camera,
  type Facet,
  type Place,
  type Scene,
  type Seen,
  sceneOf,
  surfaceFacets,
} from './surfaceScene';
import { categoryLabel, tintChannels, tintColour } from './surfaceTexts';

const TEXT = '#242424';
const GRID = '#dcdfe6';
/** Between two labels of an axis. */
const LINE = 10;
/** Of a piece of the surface that is seen edge on. */
const LEAST_LIGHT = 0.88;
const BAR = { width: 12, share: 0.7, steps: 64 };

/** All of a surface that does not depend on the camera. */
export interface SurfaceDrawing {
  report: Surface;
  range: readonly [least: number, greatest: number];
  facets: Facet[];
  /** The categories that have a mean. */
  points: SurfacePoint[];
  title: string;
}

export interface SurfacePoint {
  place: Place;
  i: number;
  j: number;
  mean: number;
}

export function surfaceDrawing(report: Surface): SurfaceDrawing {
  const { x, y, cells, target } = report;
  const range = meanRange(report) ?? [0, 1];
  const means = x.categories.map((_, i) => y.categories.map((__, j) => cellMean(cells[i]?.[j])));
  const heights = means.map((column) =>
    column.map((mean) => (mean === undefined ? undefined : meanLevel(mean, range))),
  );
  const points = means.flatMap((column, i) =>
    column.flatMap((mean, j): SurfacePoint[] => {
      if (mean === undefined) return [];
      const place: Place = [
        axisPlace(i, means.length),
        axisPlace(j, column.length),
        meanLevel(mean, range) - 0.5,
      ];
      return [{ place, i, j, mean }];
    }),
  );
  return { report, range, facets: surfaceFacets(heights), points, title: `mean ${target?.name || 'target'}` };
}

interface Picture {
  width: number;
  height: number;
  color: string;
  camera: Camera;
}

type Context = CanvasRenderingContext2D;

/** Draws the surface with its axes on white. */
export function drawSurface(context: Context, drawing: SurfaceDrawing, picture: Picture): void {
  const { width, height, color, camera } = picture;
  context.fillStyle = '#ffffff';
  context.fillRect(0, 0, width, height);
  // The colour bar stands at the right.
  const scene = sceneOf(camera, width - 60, height);
  drawWalls(context, scene, drawing);
  drawFacets(context, scene, drawing, color);
  drawAxes(context, scene, drawing);
  drawColorBar(context, drawing, picture);
}

function line(context: Context, ...places: Seen[]) {
  context.beginPath();
  for (const { x, y } of places) context.lineTo(x, y);
  context.stroke();
}

/** The floor and the two walls behind the surface, with a line for each tick. */
function drawWalls(context: Context, { project, front }: Scene, { report: { x, y }, range }: SurfaceDrawing) {
  const [backX, backY] = [-front[0], -front[1]];
  context.strokeStyle = GRID;
  context.lineWidth = 1;
  const draw = (...places: Place[]) => line(context, ...places.map(project));
  for (const at of places(x.categories.length)) draw([at, -backY, -0.5], [at, backY, -0.5], [at, backY, 0.5]);
  for (const at of places(y.categories.length)) draw([-backX, at, -0.5], [backX, at, -0.5], [backX, at, 0.5]);
  for (const { at } of heightTicks(range)) draw([-backX, backY, at], [backX, backY, at], [backX, -backY, at]);
}

const places = (count: number) => Array.from({ length: count }, (_, i) => axisPlace(i, count));

function heightTicks(range: readonly [number, number]) {
  const values = evenTicks(...range);
  const number = numbersApart(values);
  return values.map((value) => ({ at: meanLevel(value, range) - 0.5, label: number(value) }));
}

/** The farthest first, so that the near ones hide them. */
function drawFacets(context: Context, { project, facing }: Scene, { facets }: SurfaceDrawing, color: string) {
  const seen = facets.map(({ corners, level }) => {
    const places = corners.map(project);
    const light = LEAST_LIGHT + (1 - LEAST_LIGHT) * facing(corners);
    const fill = `rgb(${tintChannels(color, level).map((channel) => Math.round(channel * light))})`;
    return { places, fill, near: places.reduce((sum, { near }) => sum + near, 0) };
  });
  seen.sort((a, b) => a.near - b.near);
  context.lineWidth = 0.6;
  for (const { places, fill } of seen) {
    context.beginPath();
    for (const { x, y } of places) context.lineTo(x, y);
    context.closePath();
    // A line in the same colour covers the seam between two pieces.
    context.fillStyle = context.strokeStyle = fill;
    context.fill();
    context.stroke();
  }
}

interface Tick {
  at: Place;
  label: string;
}

/** Numbers and names along the edges that the surface leaves free. */
function drawAxes(context: Context, scene: Scene, { report: { x, y }, range, title }: SurfaceDrawing) {
  const [frontX, frontY] = scene.front;
  const xTicks = places(x.categories.length).map(
    (at, i): Tick => ({ at: [at, frontY, -0.5], label: categoryLabel(x, i) }),
  );
  const yTicks = places(y.categories.length).map(
    (at, i): Tick => ({ at: [frontX, at, -0.5], label: categoryLabel(y, i) }),
  );
  drawAxis(context, scene, { ticks: xTicks, away: [0, frontY, 0], title: x.name });
  drawAxis(context, scene, { ticks: yTicks, away: [frontX, 0, 0], title: y.name });
  // Upright at whichever outer edge stands further left.
  const edges: [Place, Place][] = [
    [
      [frontX, -frontY, 0],
      [frontX, 0, 0],
    ],
    [
      [-frontX, frontY, 0],
      [0, frontY, 0],
    ],
  ];
  const [[edgeX, edgeY], away] = edges.toSorted((a, b) => scene.project(a[0]).x - scene.project(b[0]).x)[0];
  // The lowest number would stand on the floor's first one; the colour bar tells it too.
  const ticks = heightTicks(range).map(
    ({ at, label }, i): Tick => ({ at: [edgeX, edgeY, at], label: i ? label : '' }),
  );
  drawAxis(context, scene, { ticks, away, title, isUpright: true });
}

interface Axis {
  ticks: Tick[];
  /** The direction in which the texts leave the cube. */
  away: Place;
  title: string;
  /** Its numbers stand in a column, and the title beside them. */
  isUpright?: boolean;
}

function drawAxis(context: Context, { project }: Scene, { ticks, away, title, isUpright }: Axis) {
  const beyond = (place: Place, by: number) => project(place.map((each, k) => each + by * away[k]) as never);
  const [first, last] = [ticks[0].at, ticks[ticks.length - 1].at];
  context.strokeStyle = '#8a8a8a';
  context.lineWidth = 1;
  line(context, project(first), project(last));
  context.fillStyle = TEXT;
  context.textBaseline = 'middle';
  context.font = `9px ${CHART_FONT}`;
  let numbersLeft = Number.POSITIVE_INFINITY;
  let drawn: Seen | undefined;
  for (const { at, label } of ticks) {
    const [from, to] = [project(at), beyond(at, 0.08)];
    const text = truncateText(label, 18);
    const { width } = context.measureText(text);
    // One that would lie on the one before is left out.
    if (!text || (drawn && Math.abs(to.y - drawn.y) < LINE && Math.abs(to.x - drawn.x) < width)) continue;
    drawn = to;
    context.textAlign = alignmentOf(to.x - from.x);
    context.fillText(text, to.x, to.y);
    numbersLeft = Math.min(numbersLeft, to.x - width);
  }
  const middle = first.map((each, k) => (each + last[k]) / 2) as unknown as Place;
  const [from, to] = [project(middle), beyond(middle, 0.42)];
  const text = truncateText(title, 32);
  context.font = `12px ${CHART_FONT}`;
  if (isUpright) return drawUprightText(context, text, numbersLeft - 14, from.y);
  context.textAlign = alignmentOf(to.x - from.x);
  // One that ends here must begin on the picture.
  const room = context.textAlign === 'right' ? to.x - 4 : Number.POSITIVE_INFINITY;
  context.fillText(fitTextWithEllipsis(text, room, context.font), to.x, to.y);
}

function drawUprightText(context: Context, text: string, x: number, y: number) {
  context.save();
  context.translate(x, y);
  context.rotate(-Math.PI / 2);
  context.textAlign = 'center';
  context.fillText(text, 0, 0);
  context.restore();
}

/** A text that leaves to the left ends where it starts from. */
function alignmentOf(across: number): CanvasTextAlign {
  return Math.abs(across) < 4 ? 'center' : across < 0 ? 'right' : 'left';
}

function drawColorBar(context: Context, { range, title }: SurfaceDrawing, { width, height, color }: Picture) {
  const length = BAR.share * height;
  const [left, top] = [width - 76, (height - length) / 2];
  const step = length / BAR.steps;
  for (let i = 0; i < BAR.steps; i++) {
    context.fillStyle = tintColour(color, 1 - i / (BAR.steps - 1));
    context.fillRect(left, top + i * step, BAR.width, step + 0.5);
  }
  context.fillStyle = TEXT;
  context.font = `9px ${CHART_FONT}`;
  context.textAlign = 'left';
  for (const { at, label } of heightTicks(range))
    context.fillText(label, left + BAR.width + 4, top + (0.5 - at) * length);
  context.font = `11px ${CHART_FONT}`;
  drawUprightText(context, truncateText(title, 48), width - 10, height / 2);
}
