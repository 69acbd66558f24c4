/*
 * Turns key presses on the window into deleting, copying, cutting, pasting and duplicating on the
 * canvas, and lets Escape end colour painting. The listener first passes a row of gates, then
 * hands the key to deleteSelection or clipboardKey. Both answer whether they took it, and only
 * then is the browser's own action held back.
 */
import { useEffect } from 'react';
import { isEditableTarget } from '../../kit/blocks/editableTarget';
import { useModelStore } from '../../model/store/modelStore';
import { isWorkCovered } from '../../widgets/commands/useCommandKeys';
import { asOneStep } from '../controls/asOneStep';
import { isOnCards } from '../controls/cardKeys';
import type { CanvasPictures } from '../export/useCanvasPictures';
import { type FlowStore, flowNodes, selectedIds, useFlowStore } from './flowElements';
import { pasteCopiedNodes } from './nodeClipboard';
import { editGates } from './useEditGates';

/** Deleting and the clipboard by keys, unless a menu of the canvas is open. */
export function useCanvasKeys(isMenuOpen: boolean, pictures: CanvasPictures) {
  const store = useFlowStore();
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // Whoever has the focus may have taken the key for something of its own.
      if (event.defaultPrevented || isWorkCovered()) return;
      const { colourPainting, setColourPainting } = useModelStore.getState();
      // This comes before the menu and focus gates, so Escape can end the painting while a menu is
      // open too.
      if (event.key === 'Escape' && colourPainting && !isEditableTarget(event.target))
        return setColourPainting(false);
      if (isMenuOpen || !isOnCards(store.optionsStore.getState().domNode, event.target)) return;
      if (!editGates(useModelStore.getState()).canEditStructure) return;
      // Lower case makes Ctrl+C work with Caps Lock or Shift as well. Alt is left out because
      // AltGr can arrive as Ctrl with Alt.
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
  // Two or more selected links are left alone, and the key stays with the browser.
  if (edges.length !== 1) return false;
  const [{ type, source, target }] = edges;
  if (type === 'confounder') actions.removeConfounder(activeNetworkId, source, target);
  else actions.requestDeleteEdge(source, target);
  return true;
}

/**
 * Cutting and copying give way to selected text, so that the browser can handle it; duplicating
 * does not.
 */
function clipboardKey(key: string, store: FlowStore, pictures: CanvasPictures): boolean {
  const actions = useModelStore.getState();
  const { isHandBuilt } = editGates(actions);
  const ids = selectedIds(store);
  const isTextSelected = !!window.getSelection()?.toString().trim();
  // Pasting needs no selection, so it comes before the test for ids. The paste is not awaited,
  // since preventDefault works only while the event is being handled.
  if (key === 'v' && isHandBuilt) {
    void pasteCopiedNodes();
    return true;
  }
  // A network that is not hand built allows copying alone.
  if (!ids.length || (!isHandBuilt && key !== 'c')) return false;
  if (key === 'd') actions.duplicateNodes(ids);
  else if (key === 'x' && !isTextSelected) actions.cutNodes(ids);
  else if (key === 'c' && !isTextSelected) pictures.copyNodes(ids);
  else return false;
  return true;
}
