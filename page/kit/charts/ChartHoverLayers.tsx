/*
 * Transparent rectangles over an SVG drawing turn the place of the pointer into a grid cell or the
 * nearest point, and a tip opens there. Both layers measure their rectangle on the screen at each
 * event, so the mapping holds at whatever size the drawing is shown. Their state keeps only a cell
 * or an index; the tip's text and its place on the screen are worked out from that.
 */
import { type MouseEvent, useRef, useState } from 'react';
import { HoverTooltip, virtualAnchor } from '../controls/HoverTooltip';
import { MultilineText } from '../text/MultilineText';

interface Cell {
  row: number;
  column: number;
}

interface GridHoverLayerProps {
  /** The grid's corner and its cells, in the units of the drawing. */
  x0: number;
  y0: number;
  rows: number;
  cols: number;
  cellW: number;
  cellH: number;
  titleOf(row: number, column: number): string;
  clickableAt?(row: number, column: number): boolean;
  onPick?(row: number, column: number): void;
}

/** Lies over the cells of a drawing and shows the tip of the one under the pointer. */
export function GridHoverLayer(props: GridHoverLayerProps) {
  const { x0, y0, rows, cols, cellW, cellH, titleOf, clickableAt, onPick } = props;
  const layer = useRef<SVGRectElement>(null);
  const [hovered, setHovered] = useState<Cell | null>(null);
  const cellAt = ({ clientX, clientY }: MouseEvent): Cell | null => {
    const { left, top, width, height } = layer.current!.getBoundingClientRect();
    // The share of the width picks the column: 150 px into a layer 400 px wide with 8 columns
    // gives 3.
    const column = Math.floor(((clientX - left) / width) * cols);
    const row = Math.floor(((clientY - top) / height) * rows);
    // At the far edge the share is 1, which would give an index one past the last.
    return row >= 0 && row < rows && column >= 0 && column < cols ? { row, column } : null;
  };
  // Without `onPick` no cell can be picked; with it, a missing `clickableAt` allows each one.
  const canPick = (cell: Cell | null) => !!cell && !!onPick && (clickableAt?.(cell.row, cell.column) ?? true);
  const title = hovered && titleOf(hovered.row, hovered.column);
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: what it shows is in the drawing too */}
      <rect
        ref={layer}
        x={x0}
        y={y0}
        width={cols * cellW}
        height={rows * cellH}
        fill="transparent"
        style={{ cursor: canPick(hovered) ? 'pointer' : undefined }}
        onMouseMove={(event) => {
          const cell = cellAt(event);
          // Keeps the old object while the pointer stays in one cell, so that not every move
          // renders again.
          setHovered((now) => (now?.row === cell?.row && now?.column === cell?.column ? now : cell));
        }}
        onMouseLeave={() => setHovered(null)}
        onClick={(event) => {
          const cell = cellAt(event);
          if (canPick(cell)) onPick!(cell!.row, cell!.column);
        }}
      />
      {title && (
        <LayerTip
          title={title}
          rectangle={() => {
            const { left, top, width, height } = layer.current!.getBoundingClientRect();
            const [w, h] = [width / cols, height / rows];
            return new DOMRect(left + hovered.column * w, top + hovered.row * h, w, h);
          }}
        />
      )}
    </>
  );
}

interface PointHoverLayerProps {
  /** The plot, in the units of the drawing, as are the points and the reach. */
  x0: number;
  y0: number;
  w: number;
  h: number;
  points: readonly { x: number; y: number }[];
  reach?: number;
  titleOf(index: number): string;
}

/** Lies over a plot and shows the tip of the point nearest to the pointer. */
export function PointHoverLayer({ x0, y0, w, h, points, reach = 8, titleOf }: PointHoverLayerProps) {
  const layer = useRef<SVGRectElement>(null);
  const [hovered, setHovered] = useState(-1);
  const pointAt = ({ clientX, clientY }: MouseEvent) => {
    const { left, top, width, height } = layer.current!.getBoundingClientRect();
    // From screen pixels back to the drawing's units, in which the points and the reach are given.
    const x = x0 + ((clientX - left) / width) * w;
    const y = y0 + ((clientY - top) / height) * h;
    let nearest = -1;
    // Squares are compared, so no root is needed. With a reach of 8, a point 5 across and 6 down
    // counts (61 of 64), one 6 and 6 away does not (72).
    let least = reach * reach;
    points.forEach((point, i) => {
      const distance = (point.x - x) ** 2 + (point.y - y) ** 2;
      // Of points equally near, the last one wins.
      if (distance <= least) [nearest, least] = [i, distance];
    });
    return nearest;
  };
  // At -1, or once the points have become fewer, there is no point here and `titleOf` is not
  // asked.
  const title = points[hovered] && titleOf(hovered);
  return (
    <>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: what it shows is in the table too */}
      <rect
        ref={layer}
        x={x0}
        y={y0}
        width={w}
        height={h}
        fill="transparent"
        onMouseMove={(event) => setHovered(pointAt(event))}
        onMouseLeave={() => setHovered(-1)}
      />
      {title && (
        <LayerTip
          title={title}
          rectangle={() => {
            const { left, top, width, height } = layer.current!.getBoundingClientRect();
            const { x, y } = points[hovered];
            // 4 screen pixels square with the point in its middle, however large the drawing is
            // shown.
            return new DOMRect(left + ((x - x0) / w) * width - 2, top + ((y - y0) / h) * height - 2, 4, 4);
          }}
        />
      )}
    </>
  );
}

/**
 * Mounted only while there is a title, so it can be `visible` throughout.
 */
function LayerTip({ title, rectangle }: { title: string; rectangle(): DOMRect }) {
  return (
    <HoverTooltip
      visible
      content={<MultilineText text={title} />}
      positioning={{ position: 'above', target: virtualAnchor(rectangle) }}
    />
  );
}
