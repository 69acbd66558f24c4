/*
 * Turns places on the screen into the canvas's own units, for the part that is seen and for the
 * tools over it. Both functions read the stores at the moment of the call and subscribe to
 * nothing, so a caller has to ask again after a pan or zoom.
 */
import type { Edge, Node, ReactFlowStoreApi } from '@xyflow/react';
import type { SizedBox } from '../layout/boxPlacement';

/** What is seen of the canvas now below its name, in its own units. */
export function seenArea<NodeType extends Node, EdgeType extends Edge>(
  flow: ReactFlowStoreApi<NodeType, EdgeType>,
): SizedBox {
  const { transform, width, height } = flow.viewportStore.getState();
  const [left, top, zoom] = transform;
  const canvas = flow.optionsStore.getState().domNode;
  const name = canvas?.querySelector('.react-flow__panel.top.center')?.getBoundingClientRect();
  const nameEnd = canvas && name ? name.bottom - canvas.getBoundingClientRect().y : 0;
  // A point p of the canvas is drawn at p * zoom + shift, so this goes backwards: with left 100,
  // zoom 2 and width 800, x is -50 and w is 400.
  return { x: -left / zoom, y: (nameEnd - top) / zoom, w: width / zoom, h: (height - nameEnd) / zoom };
}

/** Where the tools lie over the canvas now, in its own units. */
export function toolAreas<NodeType extends Node, EdgeType extends Edge>(
  flow: ReactFlowStoreApi<NodeType, EdgeType>,
): SizedBox[] {
  const canvas = flow.optionsStore.getState().domNode;
  const [left, top, zoom] = flow.viewportStore.getState().transform;
  if (!canvas) return [];
  const frame = canvas.getBoundingClientRect();
  return [...canvas.querySelectorAll('.zm-canvas-tools')].map((tools) => {
    const { x, y, width, height } = tools.getBoundingClientRect();
    return {
      x: (x - frame.x - left) / zoom,
      y: (y - frame.y - top) / zoom,
      w: width / zoom,
      h: height / zoom,
    };
  });
}
