/*
 * Shows a response surface on a canvas that can be turned, zoomed, read point by point and saved
 * as a picture. The report is first made into a drawing that knows nothing of the camera, so a
 * turn repeats just the projection and painting. Drag, wheel, keys and zoom buttons go through
 * `turned` to a new camera state, and an effect then repaints. Hovering projects the same points
 * with the same camera to find the one under the pointer. Saving paints the drawing once more, on
 * a canvas of its own.
 */
import { makeStyles } from '@fluentui/react-components';
import {
  ArrowDownloadRegular,
  ArrowResetRegular,
  ZoomInRegular,
  ZoomOutRegular,
} from '@fluentui/react-icons';
import { type KeyboardEvent, type PointerEvent, useEffect, useMemo, useRef, useState } from 'react';
import type { ResponseSurfaceReport } from '../../../common/routes/surfaceReportTypes';
import { downloadBlob } from '../../kit/charts/chartExport';
import { IconButton } from '../../kit/controls/IconButton';
import { MutedText } from '../../kit/text/MutedText';
import { drawSurface, type SurfaceDrawing, type SurfacePoint, surfaceDrawing } from './drawSurface';
import { isSurface, type Surface } from './surfaceReport';
import { type Camera, START_CAMERA, sceneOf, turned } from './surfaceScene';
import { categoryLabel, meanNumber, SURFACE_COLOR } from './surfaceTexts';

/**
 * In page pixels. The style, the painting and the hover search share it, so a projected point lies
 * where it was drawn.
 */
const HEIGHT = 520;
/**
 * A drag of 100 pixels asks for a turn of 1 radian.
 */
const RADIANS_PER_PIXEL = 0.01;
/** A point is read from this near, in pixels. */
const REACH = 24;
/**
 * Fixed, so a saved picture does not depend on the screen: a plate 600 wide gives 1200 by 1040
 * pixels.
 */
const PNG_SCALE = 2;

/**
 * `touchAction: 'none'` keeps the browser from panning, so a finger can turn the surface. The tip
 * lets pointer events through, or it would take the pointer from the canvas, and `pre` keeps its
 * line breaks.
 */
const useStyles = makeStyles({
  plate: {
    position: 'relative',
    overflow: 'hidden',
    borderRadius: '4px',
    background: '#ffffff',
    ':focus-within': { outline: '2px solid var(--colorStrokeFocus2)', outlineOffset: '1px' },
  },
  canvas: {
    display: 'block',
    width: '100%',
    height: `${HEIGHT}px`,
    outline: 'none',
    touchAction: 'none',
    cursor: 'grab',
    ':active': { cursor: 'grabbing' },
  },
  tools: {
    position: 'absolute',
    top: '4px',
    right: '4px',
    display: 'flex',
    borderRadius: '4px',
    background: 'rgba(255, 255, 255, 0.6)',
    '& button:not(:hover)': { color: '#5d6472' },
  },
  tip: {
    position: 'absolute',
    padding: '4px 8px',
    borderRadius: '4px',
    background: 'rgba(36, 36, 36, 0.92)',
    color: '#ffffff',
    fontSize: '12px',
    lineHeight: '16px',
    whiteSpace: 'pre',
    pointerEvents: 'none',
  },
});

interface ResponseSurface3DProps {
  report: ResponseSurfaceReport;
  color?: string;
}

/** The mean of the target as a surface over both drivers, which can be turned. */
export function ResponseSurface3D({ report, color = SURFACE_COLOR }: ResponseSurface3DProps) {
  // Decided outside `SurfaceView`, whose hooks must run on each render and need a report with a
  // grid.
  if (!isSurface(report)) return <MutedText>No surface to plot.</MutedText>;
  return <SurfaceView report={report} color={color} />;
}

function SurfaceView({ report, color }: { report: Surface; color: string }) {
  const styles = useStyles();
  const canvas = useRef<HTMLCanvasElement>(null);
  const width = useWidth(canvas);
  const [camera, setCamera] = useState(START_CAMERA);
  const [hovered, setHovered] = useState<HoveredPoint>();
  const drawing = useMemo(() => surfaceDrawing(report), [report]);

  // The width is 0 until the canvas has been measured, and nothing is painted before that.
  useEffect(() => {
    const element = canvas.current;
    if (element && width) paint(element, drawing, { width, color, camera, scale: window.devicePixelRatio });
  }, [drawing, color, camera, width]);

  // The tip goes because its point moves away from under it. The camera is updated from its latest
  // value, so several moves before one render add up.
  const turn = (by: Parameters<typeof turned>[1]) => {
    setHovered(undefined);
    setCamera((now) => turned(now, by));
  };
  // The page must not scroll while the wheel zooms, which only a listener of its own can prevent.
  useEffect(() => {
    const element = canvas.current!;
    const zoom = (event: WheelEvent) => {
      event.preventDefault();
      setHovered(undefined);
      // The exponential makes opposite scrolls cancel out: a `deltaY` of -120 asks for a factor of
      // 1.22, and 120 for 0.82.
      setCamera((now) => turned(now, { zoom: Math.exp(-event.deltaY / 600) }));
    };
    // In a passive listener `preventDefault` would have no effect.
    element.addEventListener('wheel', zoom, { passive: false });
    return () => element.removeEventListener('wheel', zoom);
  }, []);

  const move = (event: PointerEvent<HTMLCanvasElement>) => {
    // The pointer is captured from press to release, so a captured one is dragging, even outside
    // the canvas. Any other is just hovering.
    if (event.currentTarget.hasPointerCapture(event.pointerId))
      turn({ around: -event.movementX * RADIANS_PER_PIXEL, above: event.movementY * RADIANS_PER_PIXEL });
    else setHovered(pointAt(event, drawing, camera, width));
  };
  const save = () => {
    // A canvas off the page, so the visible one keeps its resolution.
    const picture = document.createElement('canvas');
    paint(picture, drawing, { width, color, camera, scale: PNG_SCALE });
    const name = `response-surface-${report.target?.name || 'target'}.png`;
    // The blob is null when the picture could not be encoded; then nothing is downloaded.
    picture.toBlob((blob) => blob && downloadBlob(blob, name), 'image/png');
  };
  return (
    <div className={styles.plate}>
      <canvas
        ref={canvas}
        role="img"
        aria-label="Response surface in three dimensions. Arrow keys turn it, plus and minus zoom."
        tabIndex={0}
        className={styles.canvas}
        onPointerDown={(event) => event.currentTarget.setPointerCapture(event.pointerId)}
        onPointerMove={move}
        onPointerLeave={() => setHovered(undefined)}
        onKeyDown={(event) => {
          const by = turnOfKey(event);
          // Other keys, such as Tab, keep their usual effect.
          if (!by) return;
          event.preventDefault();
          turn(by);
        }}
      />
      <div className={styles.tools}>
        <IconButton tip="Zoom in" icon={<ZoomInRegular />} onClick={() => turn({ zoom: 1.25 })} />
        <IconButton tip="Zoom out" icon={<ZoomOutRegular />} onClick={() => turn({ zoom: 0.8 })} />
        <IconButton
          tip="Reset camera to default"
          icon={<ArrowResetRegular />}
          onClick={() => setCamera(START_CAMERA)}
        />
        <IconButton tip="Download as PNG" icon={<ArrowDownloadRegular />} onClick={save} />
      </div>
      {hovered && (
        <div className={styles.tip} style={{ left: hovered.x, top: hovered.y }}>
          {pointText(drawing, hovered.point)}
        </div>
      )}
    </div>
  );
}

/**
 * Measures the width that the layout gives the canvas. Painting sets the canvas's own pixel size,
 * which the style overrides, so it does not set off another measurement.
 */
function useWidth(canvas: React.RefObject<HTMLCanvasElement | null>) {
  const [width, setWidth] = useState(0);
  useEffect(() => {
    const observer = new ResizeObserver(([{ contentRect }]) => setWidth(contentRect.width));
    observer.observe(canvas.current!);
    return () => observer.disconnect();
  }, [canvas]);
  return width;
}

interface Painting {
  width: number;
  color: string;
  camera: Camera;
  /** Pixels of the picture for each one on the page. */
  scale: number;
}

function paint(canvas: HTMLCanvasElement, drawing: SurfaceDrawing, { scale, ...picture }: Painting) {
  // Setting the size also clears the canvas and resets its transform, so the scale below does not
  // pile up from one painting to the next.
  canvas.width = Math.round(picture.width * scale);
  canvas.height = Math.round(HEIGHT * scale);
  const context = canvas.getContext('2d');
  if (!context) return;
  context.scale(scale, scale);
  drawSurface(context, drawing, { ...picture, height: HEIGHT });
}

interface HoveredPoint {
  point: SurfacePoint;
  x: number;
  y: number;
}

/** The point nearest to the pointer; of two the one in front. */
function pointAt(
  { currentTarget, clientX, clientY }: PointerEvent<HTMLCanvasElement>,
  { points }: SurfaceDrawing,
  camera: Camera,
  width: number,
): HoveredPoint | undefined {
  const { left, top } = currentTarget.getBoundingClientRect();
  // Must match the scene in `drawSurface`, which leaves the same 60 pixels for the colour bar.
  const { project } = sceneOf(camera, width - 60, HEIGHT);
  const near = points
    .map((point) => ({ point, ...project(point.place) }))
    .map((each) => ({ ...each, distance: Math.hypot(each.x - clientX + left, each.y - clientY + top) }))
    .filter(({ distance }) => distance < REACH);
  const [first] = near.sort((a, b) => a.distance - b.distance || b.near - a.near);
  return first && { point: first.point, x: first.x + 12, y: first.y + 12 };
}

function pointText({ report, title }: SurfaceDrawing, { i, j, mean }: SurfacePoint) {
  const { x, y } = report;
  return [
    `${x.name}: ${categoryLabel(x, i)}`,
    `${y.name}: ${categoryLabel(y, j)}`,
    `${title}: ${meanNumber(report)(mean)}`,
  ].join('\n');
}

const KEY_TURNS: Record<string, Parameters<typeof turned>[1]> = {
  ArrowLeft: { around: 0.15 },
  ArrowRight: { around: -0.15 },
  ArrowUp: { above: -0.1 },
  ArrowDown: { above: 0.1 },
  '+': { zoom: 1.25 },
  '=': { zoom: 1.25 },
  '-': { zoom: 0.8 },
};

/**
 * With a modifier held the key is left to the browser, such as Ctrl and plus for its own zoom.
 */
function turnOfKey({ key, ctrlKey, metaKey, altKey }: KeyboardEvent) {
  return ctrlKey || metaKey || altKey ? undefined : KEY_TURNS[key];
}
