import { afterEach, expect, test, vi } from 'vitest';
import { guardPage } from './pageGuards';

afterEach(() => vi.unstubAllGlobals());

/** Whether the browser is kept from acting on a key press. */
function isTaken(press: Partial<KeyboardEvent>) {
  const target = new EventTarget();
  guardPage(target as Window);
  const preventDefault = vi.fn();
  target.dispatchEvent(Object.assign(new Event('keydown'), press, { preventDefault }));
  return preventDefault.mock.calls.length > 0;
}

const wordLeft = { key: 'ArrowLeft', altKey: true };
const endOfLine = { key: 'e', ctrlKey: true };

test.each([
  // There the browser goes back by it, and on a Mac text fields move by a word.
  ['Win32', wordLeft, true],
  ['MacIntel', wordLeft, false],
  ['Win32', endOfLine, true],
  ['MacIntel', endOfLine, false],
  ['MacIntel', { key: 'n', metaKey: true }, true],
  ['MacIntel', { key: ',', metaKey: true }, true],
  ['MacIntel', { key: 'c', metaKey: true }, false],
])('on %s the press %o is the browser’s: %s', (platform, press, taken) => {
  vi.stubGlobal('navigator', { platform });
  expect(isTaken(press)).toBe(taken);
});
