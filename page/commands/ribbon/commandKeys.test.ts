/*
 * Checks which command a key press runs, by handing plain objects to `pressKey` instead of real
 * events and reading back a log of what ran. Three things are shared between the tests: the log,
 * the kind of dialog that the stubbed document reports, and the model store. The log is emptied by
 * each press; the dialog and the covering panels are reset before each test.
 */
import { CursorRegular } from '@fluentui/react-icons';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useModelStore } from '../../model/store/modelStore';
import type { Command } from '../../widgets/commands/command';
import { pressKey } from '../../widgets/commands/useCommandKeys';

const { getState, setState } = useModelStore;
const ran: string[] = [];
const command = (id: string, more: Partial<Command> = {}): Command => ({
  id,
  label: id,
  group: 'Network',
  section: 'Canvas',
  icon: CursorRegular,
  run: () => ran.push(id),
  ...more,
});
/**
 * The order matters: `off` and `calculate` have the same key, and the disabled one stands first.
 */
const COMMANDS = [
  command('add', { keybinding: 'N' }),
  command('off', { keybinding: 'Ctrl+Enter', enabled: false }),
  command('calculate', { keybinding: 'Ctrl+Enter' }),
  command('saveAs', { keybinding: 'Ctrl+Shift+S' }),
  command('save', { keybinding: 'Ctrl+S', overDialogs: true }),
];
const body = { tagName: 'BODY' };

/** A field that is in the model only once it has lost the focus. */
const field = { tagName: 'INPUT', type: 'text', blur: () => ran.push('typed'), focus() {} };

/**
 * Turns text such as 'Ctrl+Shift+s' into an event: the last part, 's', becomes the key and the
 * parts before it the held modifiers. The result is a copy, since the next press empties the log
 * and several results are compared in one assertion.
 */
function press(keys: string, target: object = body) {
  const held = keys.split('+');
  const event = {
    key: held.pop(),
    ctrlKey: held.includes('Ctrl'),
    metaKey: held.includes('Cmd'),
    shiftKey: held.includes('Shift'),
    altKey: false,
    target,
    preventDefault() {},
  };
  ran.length = 0;
  pressKey(event as unknown as KeyboardEvent, COMMANDS);
  return [...ran];
}

let modal: 'window' | 'question' | null;
// The stub finds an element for any selector while a question is open. While a window is open it
// finds one just for selectors that do not mention 'alertdialog', and with `modal` null it finds
// nothing.
beforeEach(() => {
  modal = null;
  vi.stubGlobal('document', {
    querySelector: (selector: string) =>
      modal === 'question' || (modal && !selector.includes('alertdialog')) ? {} : null,
  });
  // Lets `instanceof Element` be evaluated without a DOM; the plain targets used here are not
  // instances of it.
  vi.stubGlobal('Element', class {});
  setState({ showWelcome: false, fileBackstageOpen: false, appDialog: null, paletteOpen: false });
});
afterEach(() => vi.unstubAllGlobals());

test('a key runs the first command that has it, when that one can be used', () => {
  expect(press('n')).toEqual(['add']);
  expect(press('Cmd+Shift+s')).toEqual(['saveAs']);
  // The disabled `off` takes the key, and `calculate` behind it does not run in its place.
  expect(press('Ctrl+Enter')).toEqual([]);
});

test('letters go into a field; with Ctrl the command finds in the model what was typed', () => {
  // An empty log also shows that the field was not blurred, as that would have logged 'typed'.
  expect(press('n', field)).toEqual([]);
  expect(press('Ctrl+Shift+s', field)).toEqual(['typed', 'saveAs']);
});

test('no key acts behind what covers the work, and the palette closes by the key that opens it', () => {
  for (const cover of [{ showWelcome: true }, { fileBackstageOpen: true }]) {
    setState(cover);
    expect(press('n')).toEqual([]);
    press('Ctrl+k');
    expect(getState().paletteOpen).toBe(false);
    setState({ showWelcome: false, fileBackstageOpen: false });
  }
  // The palette is opened while no dialog is reported. With a window reported from then on,
  // letters do nothing, yet the same key, here as a capital, still closes the palette.
  press('Ctrl+k');
  modal = 'window';
  expect(getState().paletteOpen).toBe(true);
  expect(press('n')).toEqual([]);
  press('Ctrl+K');
  expect(getState().paletteOpen).toBe(false);
});

test('over a window with fields only saving works, over a question nothing', () => {
  modal = 'window';
  expect([press('Ctrl+Shift+s'), press('Ctrl+s')]).toEqual([[], ['save']]);
  modal = 'question';
  expect(press('Ctrl+s')).toEqual([]);
});

test('letters add nodes on the network only', () => {
  // `beforeEach` does not reset the workspace, so it stays on 'data' for whatever runs after this
  // test.
  setState({ workspace: 'data' });
  expect([press('n'), press('Ctrl+s')]).toEqual([[], ['save']]);
});
