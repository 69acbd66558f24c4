/*
 * Draws the dashed bow between two nodes that stands for an unmeasured common cause, with a
 * tooltip that explains it. The ends come from floatingEdgeEnds, and bowPath makes a curve of them
 * that serves two paths: the visible one and a wide transparent one that catches the pointer.
 */
import { type EdgeProps, useInternalNode } from '@xyflow/react';
import { memo } from 'react';
import { DelayedTooltip } from '../../kit/controls/Tooltips';
import type { ConfounderEdgeData } from '../network/canvasEdges';
import { floatingEdgeEnds } from './edgeGeometry';

/** The mark of an unmeasured common cause: a dashed bow between two nodes. */
export const ConfounderEdge = memo(function ConfounderEdge(props: EdgeProps) {
  const { source, target, selected, markerStart, markerEnd, data } = props;
  const from = useInternalNode(source);
  const to = useInternalNode(target);
  // An end may be unknown to the canvas, and then there is nothing to draw between.
  if (!from || !to) return null;
  const path = bowPath(floatingEdgeEnds(from, to));
  const { note } = data as ConfounderEdgeData;
  return (
    <g data-testid="confounder-edge">
      <path
        d={path}
        fill="none"
        stroke="var(--colorPaletteMarigoldBorderActive)"
        strokeWidth={selected ? 3 : 1.75}
        strokeDasharray="6 4"
        vectorEffect="non-scaling-stroke"
        markerStart={markerStart}
        markerEnd={markerEnd}
      />
      <DelayedTooltip
        content={`Confounder: an unmeasured common cause of these two nodes${note ? ` - ${note}` : ''}. It does not change the network's figures.`}
      >
        <path d={path} fill="none" stroke="transparent" strokeWidth={16} cursor="help" />
      </DelayedTooltip>
    </g>
  );
});

/** Bows to the left of the way from the first end to the second, the more the longer it is. */
function bowPath({ sx, sy, tx, ty }: ReturnType<typeof floatingEdgeEnds>): string {
  const [dx, dy] = [tx - sx, ty - sy];
  // Ends in the same place would give 0 and a division by it below.
  const length = Math.hypot(dx, dy) || 1;
  const bulge = Math.min(40, 0.15 * length);
  // From 0,0 to 100,0 the bulge is 15 and the control point 50,15; the curve itself reaches half
  // as far. From a length of about 267 on the bulge stays at 40.
  const control = [(sx + tx) / 2 - (bulge * dy) / length, (sy + ty) / 2 + (bulge * dx) / length];
  return `M ${sx},${sy} Q ${control.join(',')} ${tx},${ty}`;
}
