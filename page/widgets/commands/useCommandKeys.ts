import { useEffect } from 'react';
import { isTextTarget } from '../../kit/blocks/editableTarget';
import { leaveField } from '../../kit/controls/leaveField';
import { useModelStore } from '../../model/store/modelStore';
import type { Command } from './command';
import { keyCombination } from './keyCombination';

/** Runs the commands by their keys, and opens and closes the palette by Ctrl+K, unless there is none. */
export function useCommandKeys(commands: Command[], { palette = true } = {}): void {
  useEffect(() => {
    const press = palette ? pressKey : pressCommandKey;
    const onKeyDown = (event: KeyboardEvent) => press(event, commands);
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [commands, palette]);
}

export function pressKey(event: KeyboardEvent, commands: Command[]) {
  const { paletteOpen, setPaletteOpen } = useModelStore.getState();
  if ((event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'k') {
    event.preventDefault();
    if (paletteOpen || !isWorkCovered()) setPaletteOpen(!paletteOpen);
  } else if (event.key === 'Escape') {
    if (paletteOpen) setPaletteOpen(false);
  } else pressCommandKey(event, commands);
}

function pressCommandKey(event: KeyboardEvent, commands: Command[]) {
  if (isHistoryKey(event) && !isTextTarget(event.target)) event.preventDefault();
  if (!event.repeat) runByKey(event, commands);
}

/** With them the browser would take back what was typed into any field of the page, also behind a dialog. */
function isHistoryKey({ ctrlKey, metaKey, key }: KeyboardEvent) {
  return (ctrlKey || metaKey) && ['z', 'y'].includes(key.toLowerCase());
}

/** A dialog over the work. The kit also calls its small panels modal when they hold the keyboard. */
export const MODAL_DIALOG = '[aria-modal="true"]:not(.fui-PopoverSurface)';

/** Behind a dialog, the start screen or the backstage nobody would see what a key does. */
export function isWorkCovered() {
  return isAsked() || !!document.querySelector(MODAL_DIALOG);
}

/** Behind these nothing may change, and what a key saves would be an answer. */
function isAsked() {
  const { appDialog, fileBackstageOpen, showWelcome } = useModelStore.getState();
  const isOpen = !!appDialog || fileBackstageOpen || showWelcome;
  return isOpen || !!document.querySelector('[role="alertdialog"][aria-modal="true"]');
}

function runByKey(event: KeyboardEvent, commands: Command[]) {
  const { target, ctrlKey, metaKey } = event;
  const isLetter = !ctrlKey && !metaKey;
  // What letters do is seen on the network alone.
  if (isLetter && (takesLetters(target) || useModelStore.getState().workspace !== 'network')) return;
  const combination = keyCombination(event);
  const command = commands.find(({ keybinding }) => keybinding === combination);
  if (!command || command.enabled === false) return;
  if (command.overDialogs ? isAsked() : isWorkCovered()) return;
  event.preventDefault();
  // The command is to find in the model what was typed.
  leaveField(target);
  command.run();
}

/** Fields take what is typed, and menus and lists go to the entry that begins with the letter. */
function takesLetters(target: EventTarget | null) {
  const lists = 'select, [role="menu"], [role="listbox"], [role="combobox"]';
  return isTextTarget(target) || (target instanceof Element && !!target.closest(lists));
}
