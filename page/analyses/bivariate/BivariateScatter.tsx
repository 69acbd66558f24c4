/*
 * Plots pairs of values as dots, with an optional trend line and coefficients, and lets the user
 * zoom by dragging a rectangle. Pointer positions become drawing units in placeOf, and on release
 * valuesAt turns them into data values. Those values feed zoomedScales, whose scales then place
 * the dots, the trend line and the next drag. Two states drive this: the rectangle being dragged,
 * and the last zoom together with the points that it was made on.
 */
import { type PointerEvent, useId, useMemo, useState } from 'react';
import type { BivariateReportOf, PairPoint } from '../../../common/routes/pairReportTypes';
import {
  type PlotBox,
  PlotFrame,
  type PlotScales,
  plotScales,
  pointScales,
} from '../../kit/charts/PlotFrame';
import { MutedText } from '../../kit/text/MutedText';
import { BIVARIATE_ACCENT } from '../../widgets/charts/chartColors';
import { useInk } from '../../widgets/charts/useInk';
import { AssociationText, TrendLine } from './TrendLine';

/**
 * The plot area is 596 by 392 units, and the rest is margin for numbers and titles. Both kinds of
 * scales and the clamping in placeOf read this box, so they have to share it for a drag to land on
 * the right values.
 */
export const POINTS_BOX: PlotBox = { width: 680, height: 460, left: 66, right: 662, top: 16, bottom: 408 };
/** A shorter drag is a click. */
const LEAST_DRAG = 6;

const EXACT_TIP =
  'Exact — r, ρ and the trend line are closed form (linear-Gaussian island); the points are particle draws';

/**
 * Independence is tested before exactness, so this tip wins when a report carries both flags.
 */
const INDEPENDENT_TIP = 'Exact — the two are independent; the points are particle draws';

/** Two corners of a rectangle. */
type Corners = readonly [PairPoint, PairPoint];

interface BivariateScatterProps {
  report: BivariateReportOf<'scatter'>;
  /**
   * Turns off the coefficients as well as the line.
   */
  showRegression?: boolean;
  color?: string;
}

/** Draws of two numeric nodes. Dragging a rectangle zooms in, a double-click shows all again. */
export function BivariateScatter({
  report,
  showRegression = true,
  color = BIVARIATE_ACCENT,
}: BivariateScatterProps) {
  const { points = [], x, y, regression, exact, independent } = report;
  const clipId = useId();
  const ink = useInk();
  // The corners are data values, so they stay valid when the scales change. Points are compared by
  // identity: another array, even with equal content, brings back the full view without any reset.
  const [zoomed, setZoomed] = useState<{ corners: Corners; of: readonly PairPoint[] }>();
  // These corners are in drawing units, unlike those of the zoom, and are undefined while no drag
  // is under way.
  const [drag, setDrag] = useState<Corners>();
  // The place of a zoom says nothing about other points.
  const zoom = zoomed?.of === points ? zoomed.corners : undefined;
  const all = useMemo(() => pointScales(POINTS_BOX, points), [points]);
  // The stored corners keep their identity between renders, so moving the pointer yields the same
  // scales object and the dots below are not rebuilt.
  const scales = useMemo(() => (zoom ? zoomedScales(zoom) : all), [zoom, all]);
  const fill = ink(color);
  // A drag redraws its rectangle alone.
  const dots = useMemo(() => {
    const { across, up } = scales;
    // Points beyond the zoomed ranges get no circle at all. The clip path still matters for
    // circles that overlap the edge and for the trend line.
    const isInside = ([a, b]: PairPoint) => isWithin(a, across.range) && isWithin(b, up.range);
    return points
      .filter(isInside)
      .map(([a, b], i) => <circle key={i} cx={scales.x(a)} cy={scales.y(b)} r={1.8} />);
  }, [points, scales]);
  // This return has to stay below the hooks, because React needs the same hooks to run on every
  // render.
  if (!points.length) return <MutedText>No points to plot.</MutedText>;

  // The drag is cleared first, so a plain click leaves no rectangle behind.
  const release = () => {
    setDrag(undefined);
    if (!drag) return;
    const [a, b] = drag;
    // The shorter side decides: a drag 200 wide and 5 high is ignored, since 5 is not above 6. It
    // would otherwise zoom into a sliver.
    if (Math.min(Math.abs(a[0] - b[0]), Math.abs(a[1] - b[1])) <= LEAST_DRAG) return;
    // Converting with the current scales lets a drag inside a zoomed plot zoom in further.
    setZoomed({ corners: [valuesAt(scales, a), valuesAt(scales, b)], of: points });
  };
  const { left, top, right, bottom } = scales;
  return (
    <PlotFrame
      scales={scales}
      label="Bivariate scatter"
      xTitle={x.name}
      yTitle={y.name}
      style={{ cursor: 'crosshair', userSelect: 'none' }}
      onPointerDown={(event) => {
        // Buttons other than the main one have a number above 0 and start no drag.
        if (event.button) return;
        const start = placeOf(event);
        // Both corners start at the same place, so a click without movement measures 0 and does
        // not zoom.
        setDrag([start, start]);
      }}
      onPointerMove={(event) => drag && setDrag([drag[0], placeOf(event)])}
      onPointerUp={release}
      onPointerLeave={() => setDrag(undefined)}
      onDoubleClick={() => setZoomed(undefined)}
    >
      <clipPath id={clipId}>
        <rect x={left} y={top} width={right - left} height={bottom - top} />
      </clipPath>
      <g clipPath={`url(#${clipId})`}>
        <g fill={fill} fillOpacity={0.35}>
          {dots}
        </g>
        {showRegression && <TrendLine scales={scales} regression={regression} />}
      </g>
      {showRegression && (
        <AssociationText
          scales={scales}
          association={report}
          tip={independent ? INDEPENDENT_TIP : exact ? EXACT_TIP : 'Estimated from the particle draws'}
        />
      )}
      {drag && <DragRectangle corners={drag} />}
      {zoom && <ResetZoom x={left} y={top - 4} onReset={() => setZoomed(undefined)} />}
    </PlotFrame>
  );
}

/**
 * Both ends count as inside. NaN fails both comparisons, so a point with such a coordinate is left
 * out.
 */
function isWithin(value: number, [low, high]: readonly [number, number]) {
  return value >= low && value <= high;
}

/** The pointer in the units of the drawing, held inside the plot. */
function placeOf({ currentTarget, clientX, clientY }: PointerEvent<SVGSVGElement>): PairPoint {
  const { left, right, top, bottom } = POINTS_BOX;
  const box = currentTarget.getBoundingClientRect();
  const drawing = currentTarget.viewBox.baseVal;
  // The picture may be shown at another size than it is drawn. With 680 units in 340 pixels, a
  // pointer 100 pixels from the left is at 200 units. A width of 0 is replaced by 1 to avoid
  // dividing by zero.
  const x = drawing.x + ((clientX - box.left) * drawing.width) / (box.width || 1);
  const y = drawing.y + ((clientY - box.top) * drawing.height) / (box.height || 1);
  return [Math.min(right, Math.max(left, x)), Math.min(bottom, Math.max(top, y))];
}

/**
 * Hands each axis a share of the plot between 0 and 1. For x = 215 that is (215 - 66) / 596 =
 * 0.25. The vertical share is measured up from the bottom, because y grows downwards in a drawing:
 * y = 310 gives (408 - 310) / 392 = 0.25.
 */
function valuesAt({ left, right, top, bottom, across, up }: PlotScales, [x, y]: PairPoint): PairPoint {
  return [across.from((x - left) / (right - left)), up.from((bottom - y) / (bottom - top))];
}

/**
 * A drag may run in any direction, so the corners are sorted per axis: x values 8 and 3 become the
 * range 3 to 8.
 */
function zoomedScales([[x1, y1], [x2, y2]]: Corners) {
  return plotScales(POINTS_BOX, [Math.min(x1, x2), Math.max(x1, x2)], [Math.min(y1, y2), Math.max(y1, y2)]);
}

/**
 * An SVG rectangle can't have a negative width or height, hence the smaller corner and the
 * absolute differences.
 */
function DragRectangle({ corners: [[x1, y1], [x2, y2]] }: { corners: Corners }) {
  return (
    <rect
      x={Math.min(x1, x2)}
      y={Math.min(y1, y2)}
      width={Math.abs(x2 - x1)}
      height={Math.abs(y2 - y1)}
      fill={BIVARIATE_ACCENT}
      fillOpacity={0.08}
      stroke={BIVARIATE_ACCENT}
      strokeDasharray="3 3"
    />
  );
}

/**
 * Works by click, Enter or Space. It stops the pointer press from reaching the frame, which would
 * otherwise start a drag under the text.
 */
function ResetZoom({ x, y, onReset }: { x: number; y: number; onReset(): void }) {
  return (
    // biome-ignore lint/a11y/useSemanticElements: a drawing holds no button elements
    <text
      role="button"
      tabIndex={0}
      x={x}
      y={y}
      fontSize={12}
      fill="var(--colorBrandForeground1)"
      style={{ cursor: 'pointer' }}
      onPointerDown={(event) => event.stopPropagation()}
      onClick={onReset}
      onKeyDown={({ key }) => (key === 'Enter' || key === ' ') && onReset()}
    >
      ⤢ reset zoom
    </text>
  );
}
