import { useModelStore } from '../../model/store/modelStore';

/** Marks the field that holds a node's name. */
export const nodeNameField = (nodeId: string) => ({ 'data-names-node': nodeId });

/** New nodes fill the view from the left; a window stays wholly in view. */
const BESIDE_NEW_NODES = { x: 10_000, y: 140 };

/** The field still has to take the focus once more. */
let naming: ReturnType<typeof setTimeout>;

/** The name is entered, maybe before any timer ran: from here on the keys are not for its field. */
export const endNaming = () => clearTimeout(naming);

/** Lets the user type the name of a node just added: in the inspector, or in a window while that is closed. */
export function typeNodeName(nodeId: string) {
  // The field is there when the page has been drawn again. Letters typed meanwhile come before any timer.
  queueMicrotask(() => focusName(nodeId));
  // A menu that closes gives the focus back first.
  naming = setTimeout(() => {
    if (focusName(nodeId)) return;
    const { cardPositions, openFloatingSection } = useModelStore.getState();
    openFloatingSection('node', cardPositions.node ?? BESIDE_NEW_NODES);
    setTimeout(() => focusName(nodeId));
  });
}

/** Whether one of the fields takes the focus: that of a closed inspector is there, but hidden. */
function focusName(nodeId: string) {
  const fields = document.querySelectorAll<HTMLInputElement>(`[data-names-node="${CSS.escape(nodeId)}"]`);
  return [...fields].some((field) => {
    // It may hold the first letters already.
    if (document.activeElement === field) return true;
    field.focus();
    field.select();
    return document.activeElement === field;
  });
}
