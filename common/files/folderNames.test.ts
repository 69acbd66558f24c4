/*
 * Pins down replacement, trimming, kept dots and device names, with an empty result for blanks
 * alone.
 */
import { expect, test } from 'vitest';
import { safeFolderName } from './folderNames';

test.each([
  ['a/b:c', 'a_b_c'],
  ['../..\\x', '.._.._x'],
  [' Übung (2) ', '_bung _2_'],
  ['  ', ''],
  ['Projekt Nr. ', 'Projekt Nr'],
  ['Aux', 'Aux_'],
])('%j becomes %j', (text, name) => {
  expect(safeFolderName(text)).toBe(name);
});
