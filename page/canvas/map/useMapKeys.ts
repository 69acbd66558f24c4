/*
 * Listens on the window for Delete, Backspace and the clipboard shortcuts, and applies them to
 * what is selected on the map. A key passes the checks on focus, covered work and build mode
 * before `deleteSelection` or `clipboardKey` sees it. Both report whether they acted, and only
 * then is the browser's own handling stopped.
 */
import { useEffect } from 'react';
import { isBuildMode } from '../../model/storage/appSettings';
import { useModelStore } from '../../model/store/modelStore';
import { isGroupRef } from '../../model/views/mapCards';
import { isWorkCovered } from '../../widgets/commands/useCommandKeys';
import { asOneStep } from '../controls/asOneStep';
import { isOnCards } from '../controls/cardKeys';
import {
  copyNetworks,
  cutNetworks,
  duplicateNetworks,
  networksOfCards,
  pasteNetworks,
  selectedCards,
} from './mapClipboard';
import { type MapFlow, selectedNodes, useMapFlow } from './mapFlow';

/** Deleting and the clipboard by keys. */
export function useMapKeys() {
  const flow = useMapFlow();
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      // Whoever has the focus may have taken the key for something of its own.
      if (event.defaultPrevented || isWorkCovered()) return;
      if (!isOnCards(flow.optionsStore.getState().domNode, event.target)) return;
      if (!isBuildMode(useModelStore.getState().usageMode)) return;
      // The key is lower-cased, so Caps Lock or Shift does not hide a shortcut. With Alt held it
      // is left alone.
      const acted =
        event.key === 'Delete' || event.key === 'Backspace'
          ? // A key that is still held after it emptied a field means no card.
            !event.repeat && deleteSelection(flow)
          : (event.ctrlKey || event.metaKey) && !event.altKey && clipboardKey(event.key.toLowerCase(), flow);
      if (acted) event.preventDefault();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [flow]);
}

/** Notes and networks go; a collapsed group stays, as its networks do not show. */
function deleteSelection(flow: MapFlow): boolean {
  const { deleteModelAnnotation, deleteNetworks } = useModelStore.getState();
  const notes = selectedNodes(flow).filter(({ type }) => type === 'stickyNote');
  const networks = selectedCards(flow).filter((id) => !isGroupRef(id));
  asOneStep(() => {
    for (const { id } of notes) deleteModelAnnotation(id);
    if (networks.length) deleteNetworks(networks);
  });
  // False when just collapsed groups are selected, so the key stays with the browser.
  return notes.length + networks.length > 0;
}

function clipboardKey(key: string, flow: MapFlow): boolean {
  // Pasting needs no selection, so it is settled before the cards are read.
  if (key === 'v') {
    pasteNetworks();
    return true;
  }
  const cards = selectedCards(flow);
  // With text selected on the page, copy and cut are left to the browser.
  const isTextSelected = !!window.getSelection()?.toString().trim();
  const chosen = networksOfCards(useModelStore.getState().model, cards);
  // Duplicating takes only the networks selected as cards of their own, while copy and cut work
  // from `chosen`, which is made from all selected cards, groups included. With nothing but a
  // collapsed group selected, `d` returns false.
  const networks = cards.filter((id) => !isGroupRef(id));
  if (key === 'd' && networks.length) duplicateNetworks(flow, networks);
  else if (key === 'c' && chosen.all.length && !isTextSelected) copyNetworks(flow, chosen);
  else if (key === 'x' && chosen.all.length && !isTextSelected) cutNetworks(flow, chosen);
  else return false;
  return true;
}
