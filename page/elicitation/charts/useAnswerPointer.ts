import { type PointerEvent, type RefObject, useState } from 'react';
import type { PlotScales } from '../../kit/charts/PlotFrame';
import { clamp, type Scale } from '../../kit/charts/scales';
import { type ChartPoint, type PointPatch, roundToThree } from './answersAcrossFactor';
import { type PointHandle, pointerValue } from './ChartPointMark';
import { type ChartPlace, resamplePolyline } from './chartAxes';

/** A line that is drawn wider than this becomes points; a shorter one is a click. */
const SKETCH_WIDTH = 30;
const SKETCH_POINTS = 4;

interface Drag {
  point: ChartPoint;
  handle: PointHandle;
  /** The scale doesn't change under the pointer. */
  up: Scale;
  moved: boolean;
}

export interface AnswerPointerActions {
  /** The point at `x` is moving, or was let go. */
  onChange(x: number, patch: PointPatch, final: boolean): void;
  onAdd?(x: number, y: number): void;
  onSketch?(points: ChartPlace[]): void;
}

interface AnswerPointerOptions extends AnswerPointerActions {
  svg: RefObject<SVGSVGElement | null>;
  points: ChartPoint[];
  isLog: boolean;
  /** The places in the chart, with the vertical axis of the drag while there is one. */
  scalesFor(dragged?: Scale): PlotScales;
}

/** Drags points of the chart, and takes what is drawn or clicked beside them. */
export function useAnswerPointer({ svg, points, isLog, scalesFor, ...actions }: AnswerPointerOptions) {
  const [drag, setDrag] = useState<Drag>();
  const [sketch, setSketch] = useState<ChartPlace[]>();
  const scales = scalesFor(drag?.up);
  const { left, right, top, bottom, width, across, up } = scales;

  /** Where the pointer is in the plot, in drawing units. */
  const placeOf = ({ clientX, clientY }: PointerEvent): ChartPlace => {
    const box = svg.current!.getBoundingClientRect();
    const unit = width / box.width;
    return {
      x: clamp((clientX - box.left) * unit, left, right),
      y: clamp((clientY - box.top) * unit, top, bottom),
    };
  };
  const valueAt = ({ x, y }: ChartPlace): ChartPlace => ({
    x: across.from((x - left) / (right - left)),
    y: Number(up.from((bottom - y) / (bottom - top)).toPrecision(4)),
  });
  const report = (event: PointerEvent, { point: { key }, handle }: Drag, final: boolean) => {
    const point = points.find((each) => each.key === key);
    if (!point) return;
    const value = valueAt(placeOf(event));
    const patch = pointerValue(handle, point, value.y);
    // A baseline stays where it is along the factor.
    const moves = handle === 'y' && !point.fixed;
    actions.onChange(point.x, moves ? { ...patch, x: roundToThree(value.x) } : patch, final);
  };
  const finishSketch = (line: ChartPlace[]) => {
    const end = line.at(-1)!;
    if (actions.onSketch && Math.abs(end.x - line[0].x) > SKETCH_WIDTH)
      return actions.onSketch(resamplePolyline(line.map(valueAt), SKETCH_POINTS, isLog));
    const { x, y } = valueAt(end);
    actions.onAdd?.(roundToThree(x), y);
  };
  const letGo = (event: PointerEvent) => {
    // A press alone only selects the point.
    if (drag?.moved) report(event, drag, true);
    if (sketch) finishSketch([...sketch, placeOf(event)]);
    setDrag(undefined);
    setSketch(undefined);
  };
  return {
    scales,
    sketch,
    draggedKey: drag?.point.key,
    /** Both answer whether the press counts. */
    pressPoint(event: PointerEvent, point: ChartPoint, handle: PointHandle): boolean {
      if (event.button !== 0) return false;
      event.currentTarget.setPointerCapture(event.pointerId);
      setDrag({ point, handle, up, moved: false });
      return true;
    },
    pressPlot(event: PointerEvent): boolean {
      if (event.button !== 0 || !(actions.onAdd || actions.onSketch)) return false;
      event.currentTarget.setPointerCapture(event.pointerId);
      setSketch([placeOf(event)]);
      return true;
    },
    handlers: {
      onPointerMove(event: PointerEvent) {
        if (drag) {
          report(event, drag, false);
          if (!drag.moved) setDrag({ ...drag, moved: true });
        } else if (sketch) setSketch([...sketch, placeOf(event)]);
      },
      onPointerUp: letGo,
      onPointerCancel: letGo,
    },
  };
}
