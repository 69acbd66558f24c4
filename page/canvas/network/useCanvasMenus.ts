/*
 * Keeps the one context menu that is asked for and supplies the canvas's right-click handlers. A
 * handler holds back the browser's menu, checks the lock and stores a request with the point in
 * window and canvas coordinates. A request with a nodeId is for nodes, one without it for the
 * empty canvas.
 */
import { useMemo, useState } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { isModelLocked } from '../../widgets/useModelLocked';
import { type FlowNode, flowNodes, useFlowStore } from './flowElements';
import { menuTargets, type NodeMenuRequest } from './NodeMenu';
import type { PaneMenuRequest } from './PaneMenu';

/** What a context menu was asked for: a node, or the empty canvas. */
type CanvasMenuRequest = NodeMenuRequest | PaneMenuRequest;

interface MenuEvent {
  clientX: number;
  clientY: number;
  preventDefault(): void;
}

/** Opens the canvas's menus; none while a calculation holds the model. */
export function useCanvasMenus(toCanvas: (point: { x: number; y: number }) => { x: number; y: number }) {
  const store = useFlowStore();
  const [request, setRequest] = useState<CanvasMenuRequest | null>(null);
  // The handlers last as long as toCanvas does, so the caller should pass a stable function.
  // Selection and lock are read when the event comes.
  const { close, handlers } = useMemo(() => {
    const open = (event: MenuEvent, node?: Pick<NodeMenuRequest, 'nodeId' | 'ids'>) => {
      const point = { x: event.clientX, y: event.clientY };
      setRequest({ ...point, flow: toCanvas(point), ...node });
    };
    const selectedNodes = () =>
      flowNodes(store).flatMap(({ id, type, selected }) => (selected && type === 'bnNode' ? [id] : []));
    return {
      close: () => setRequest(null),
      handlers: {
        onNodeContextMenu(event: MenuEvent, node: unknown) {
          const { id, type, selected } = node as FlowNode;
          // A note keeps the browser's menu, for its text.
          if (type === 'stickyNote') return;
          // Held back before the lock is checked, so a locked model shows no menu at all.
          event.preventDefault();
          if (isModelLocked(useModelStore.getState())) return;
          if (!selected) useModelStore.getState().selectNode(id);
          // With A and B selected, a click on B passes both on, while a click on C passes an empty
          // list and C.
          open(event, { nodeId: id, ids: menuTargets(selected ? selectedNodes() : [], id) });
        },
        onSelectionContextMenu(event: MenuEvent) {
          event.preventDefault();
          const ids = selectedNodes();
          // A selection of notes alone has no ids here and opens nothing.
          if (ids.length && !isModelLocked(useModelStore.getState())) open(event, { nodeId: ids[0], ids });
        },
        onPaneContextMenu(event: MenuEvent) {
          event.preventDefault();
          if (!isModelLocked(useModelStore.getState())) open(event);
        },
        onEdgeContextMenu: (event: MenuEvent) => event.preventDefault(),
      },
    };
  }, [store, toCanvas]);
  return { request, close, handlers };
}
