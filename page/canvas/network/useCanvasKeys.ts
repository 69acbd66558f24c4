import { useEffect } from 'react';
import { readStoredNetworkClipboard } from '../../model/storage/keyValueStore';
import { useModelStore } from '../../model/store/modelStore';
import { isWorkCovered } from '../../widgets/commands/useCommandKeys';
import { asOneStep } from '../controls/asOneStep';
import { isAwayFromCards } from '../controls/cardKeys';
import type { CanvasPictures } from '../export/useCanvasPictures';
import { type FlowStore, flowNodes, selectedIds, useFlowStore } from './flowElements';
import { editGates } from './useEditGates';

/** Deleting and the clipboard by keys, unless the user types or a menu of the canvas is open. */
export function useCanvasKeys(isMenuOpen: boolean, pictures: CanvasPictures) {
  const store = useFlowStore();
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // Whoever has the focus may have taken the key for something of its own.
      if (event.defaultPrevented || isAwayFromCards(event.target) || isWorkCovered()) return;
      const { colourPainting, setColourPainting } = useModelStore.getState();
      if (event.key === 'Escape' && colourPainting) return setColourPainting(false);
      if (isMenuOpen || !editGates(useModelStore.getState()).canEditStructure) return;
      const acted =
        event.key === 'Delete' || event.key === 'Backspace'
          ? // A key that is still held after it emptied a field means no card.
            !event.repeat && deleteSelection(store)
          : (event.ctrlKey || event.metaKey) &&
            !event.altKey &&
            clipboardKey(event.key.toLowerCase(), store, pictures);
      if (acted) event.preventDefault();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [store, isMenuOpen, pictures]);
}

/** Whether there was something to delete. Without nodes and notes a single selected link goes. */
function deleteSelection(store: FlowStore): boolean {
  const actions = useModelStore.getState();
  const { activeNetworkId } = actions;
  const selected = flowNodes(store).filter((node) => node.selected);
  const notes = selected.filter(({ type }) => type === 'stickyNote');
  const nodes = selected.filter(({ type }) => type === 'bnNode');
  asOneStep(() => {
    for (const { id } of notes) actions.deleteAnnotation(activeNetworkId, id);
    if (nodes.length) actions.deleteNodes(nodes.map(({ id }) => id));
  });
  if (selected.length) return true;
  const edges = store.edgesStore.getState().edges.filter((edge) => edge.selected);
  if (edges.length !== 1) return false;
  const [{ type, source, target }] = edges;
  if (type === 'confounder') actions.removeConfounder(activeNetworkId, source, target);
  else actions.requestDeleteEdge(source, target);
  return true;
}

function clipboardKey(key: string, store: FlowStore, pictures: CanvasPictures): boolean {
  const actions = useModelStore.getState();
  const { isHandBuilt } = editGates(actions);
  const ids = selectedIds(store);
  const isTextSelected = !!window.getSelection()?.toString().trim();
  if (key === 'v' && isHandBuilt) {
    paste();
    return true;
  }
  if (!ids.length || (!isHandBuilt && key !== 'c')) return false;
  if (key === 'd') actions.duplicateNodes(ids);
  else if (key === 'x' && !isTextSelected) actions.cutNodes(ids);
  else if (key === 'c' && !isTextSelected) pictures.copyNodes(ids);
  else return false;
  return true;
}

/** Puts the nodes on the system's clipboard, so that another window can paste them too. */
export function copyNodesAsText(ids: string[]) {
  const text = useModelStore.getState().copyNodes(ids);
  // Without the system's clipboard the store's own still holds them.
  if (text) navigator.clipboard?.writeText(text).catch(() => {});
}

async function paste() {
  const { nodeClipboard, networkClipboard, pasteNodes, pasteText, showNotice } = useModelStore.getState();
  if (nodeClipboard?.nodes.length) return void pasteNodes();
  const text = await readClipboardText();
  if (text && pasteText(text).length) return;
  if (networkClipboard || (await readStoredNetworkClipboard()))
    showNotice(
      'Paste networks in the Model view',
      'The clipboard holds whole networks / a group. Go up to the Model view and paste there — a single network only accepts pasted nodes.',
    );
}

async function readClipboardText() {
  try {
    return await navigator.clipboard.readText();
  } catch {
    return '';
  }
}
