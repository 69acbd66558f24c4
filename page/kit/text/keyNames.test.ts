/*
 * Checks both spellings of key names, with the platform passed in so that the result doesn't
 * depend on the machine.
 */
import { expect, test } from 'vitest';
import { keyNames } from './keyNames';

test('keys bear the names of a Mac’s keyboard there, and stay elsewhere', () => {
  const text = 'Ctrl K; Ctrl+Z, Ctrl+Shift+Z (Ctrl +, Ctrl −); Ctrl+Enter; Ctrl+Space';
  expect(keyNames(text, true)).toBe('⌘K; ⌘Z, ⇧⌘Z (⌘+, ⌘−); ⌘Enter; Ctrl+Space');
  expect(keyNames(text, false)).toBe(text);
});
