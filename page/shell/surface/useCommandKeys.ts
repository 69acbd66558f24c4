/*
 * Listens for keys on the whole window and runs the command whose key combination matches, unless
 * something covers the work or the key is text being typed.
 */
import { useEffect } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import type { Command } from '../commands/command';
import { isTextTarget } from '../display/editableTarget';
import { keyCombination } from './keyCombination';

/** Runs the commands by their keys. */
export function useCommandKeys(commands: Command[]): void {
  useEffect(() => {
    const onKeyDown = (event: KeyboardEvent) => {
      if (event.repeat || isWorkCovered()) return;
      // In a text field a plain key belongs to the text, but combinations with Ctrl or Meta still
      // reach the commands.
      const typing = isTextTarget(event.target) && !event.ctrlKey && !event.metaKey;
      const combination = keyCombination(event);
      const command = !typing && commands.find(({ keybinding }) => keybinding === combination);
      // A disabled command returns before preventDefault, so the key keeps its usual effect in the
      // browser. A command that doesn't set enabled counts as enabled.
      if (!command || command.enabled === false) return;
      event.preventDefault();
      command.run();
    };
    window.addEventListener('keydown', onKeyDown);
    return () => window.removeEventListener('keydown', onKeyDown);
  }, [commands]);
}

/** Behind a question, the start screen or the backstage nobody would see what a key does. */
export function isWorkCovered() {
  // Read from the store at each key press, so the listener needn't be set again when one of these
  // changes.
  const { appDialog, fileBackstageOpen, showWelcome } = useModelStore.getState();
  return !!appDialog || fileBackstageOpen || showWelcome || !!document.querySelector('[aria-modal="true"]');
}
