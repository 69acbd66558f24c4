/*
 * Checks the text edits behind the notes' formatting and the key handler that triggers them. The
 * edits run as plain functions on strings: a table gives text with a marked selection before and
 * after, and `edited` translates between marks and offsets. The key handler gets a made-up event,
 * without a DOM.
 */
import { expect, test, vi } from 'vitest';
import {
  insertBlockAtCursor,
  insertLink,
  markdownShortcutKey,
  type TextEdit,
  toggleLinePrefix,
  wrapSelection,
} from './markdownEditing';
import { insertLines } from './pictureDrop';

/** The selection stands between "<" and ">". */
function edited(marked: string, edit: (text: string, start: number, end: number) => TextEdit) {
  const start = marked.indexOf('<');
  // One less, because removing "<" moves what follows it to the left. In "a <> b" the marks stand
  // at 2 and 3, so start and end are both 2, an empty selection.
  const end = marked.indexOf('>') - 1;
  // Strips the marks wherever they occur, so an input cannot contain angle brackets of its own.
  // Expected results can, as with the link target.
  const { text, ...selected } = edit(marked.replace(/[<>]/g, ''), start, end);
  return `${text.slice(0, selected.start)}<${text.slice(selected.start, selected.end)}>${text.slice(selected.end)}`;
}
/**
 * The last argument is the word put in, and selected, when nothing was selected.
 */
const bold = (text: string, start: number, end: number) => wrapSelection(text, start, end, '**', 'bold');
const italic = (text: string, start: number, end: number) => wrapSelection(text, start, end, '*', 'italic');
const lines = (kind: 'heading' | 'bullet' | 'numbered') => (text: string, start: number, end: number) =>
  toggleLinePrefix(text, start, end, kind);

// The columns are the name, the marked input, the edit and the marked result. Comparing the
// selection too matters because a repeated edit relies on it to undo the first.
test.each([
  ['bold without a selection', 'a <> b', bold, 'a **<bold>** b'],
  ['bold again', 'a **<bold>** b', bold, 'a <bold> b'],
  ['italic on bold text', '**<word>**', italic, '***<word>***'],
  ['italic again on bold text', '***<word>***', italic, '**<word>**'],
  ['bold again on italic text', '***<word>***', bold, '*<word>*'],
  ['bullets pass over blank lines', '<a\n\nb>', lines('bullet'), '<- a\n\n- b>'],
  ['bullets again', '- a\n\n<- b>', lines('bullet'), '- a\n\n<b>'],
  ['numbers in place of bullets', '<- a\n- b>', lines('numbered'), '<1. a\n2. b>'],
  ['a heading in place of a number', '1. <>a', lines('heading'), '<## a>'],
  ['up to the start of a line', '<a\n>b', lines('bullet'), '<- a>\nb'],
  ['after an empty first line', '\n<>b', lines('bullet'), '\n<- b>'],
  ['on an empty first line', '<>\nb', lines('bullet'), '<>\nb'],
  ['a link from an address', '<www.port.org> x', insertLink, '[<link>](https://www.port.org) x'],
  ['a link from a word', 'the <port>', insertLink, 'the [port](<https://>)'],
  [
    'a block inside a line',
    'ab<>cd',
    (text: string, at: number) => insertBlockAtCursor(text, at, 'X'),
    'ab\nX\n<>cd',
  ],
  [
    'a block before a line',
    '<>\ncd',
    (text: string, at: number) => insertBlockAtCursor(text, at, 'X'),
    'X\n<>cd',
  ],
  [
    'pictures inside a line',
    'a<b>c',
    (text: string, from: number, to: number) => insertLines(text, from, to, 'X\nY'),
    'a\nX\nY\n<>c',
  ],
])('%s', (_, before, edit, after) => expect(edited(before, edit)).toBe(after));

test('keys of the text area reach nothing else, and others pass', () => {
  // Replaced by one that never calls back, so work put off to the next frame does not run in the
  // test.
  vi.stubGlobal('requestAnimationFrame', () => 0);
  // Returns the text last set, or undefined if none was, and how often the event's default and its
  // spreading were stopped.
  const press = (key: string, more = {}) => {
    const event = { key, ctrlKey: true, preventDefault: vi.fn(), stopPropagation: vi.fn(), ...more };
    const setText = vi.fn();
    markdownShortcutKey({ ...event, currentTarget: null } as never, 'a', setText);
    return [
      setText.mock.lastCall?.[0],
      event.preventDefault.mock.calls.length,
      event.stopPropagation.mock.calls.length,
    ];
  };
  // A capital K, as with Caps Lock, counts like a small one. With no text area the link lands at
  // the end of "a".
  expect(press('K')).toEqual(['a[link](https://)', 1, 1]);
  // With Shift held the key is not bold: the text is not set and the event goes on untouched.
  expect(press('b', { shiftKey: true })).toEqual([undefined, 0, 0]);
  expect(press('s')).toEqual([undefined, 0, 0]);
  vi.unstubAllGlobals();
});
