/*
 * Runs findBrowser on empty executable files in a temporary folder, with the environment and
 * platform passed in as arguments. The tests share that folder, which is removed after the last of
 * them.
 */
import { chmodSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { findBrowser, NO_BROWSER } from './findBrowser';

const folder = mkdtempSync(join(tmpdir(), 'browsers-'));
afterAll(() => rmSync(folder, { recursive: true, force: true }));

function program(...path: string[]) {
  const file = join(folder, ...path);
  mkdirSync(join(file, '..'), { recursive: true });
  writeFileSync(file, '');
  chmodSync(file, 0o755);
  return file;
}

test('the browser set comes before those on PATH, and a wrong setting is told', () => {
  const chrome = program('second', 'google-chrome');
  const chromium = program('first', 'chromium');
  const PATH = [join(folder, 'second'), join(folder, 'first')].join(delimiter);

  // The order of commands outranks the order of folders: chromium wins although its folder stands
  // second on PATH.
  expect(findBrowser({ PATH })).toBe(chromium);
  expect(findBrowser({ PATH, ZORVIK_BROWSER: chrome })).toBe(chrome);
  expect(() => findBrowser({ PATH, ZORVIK_BROWSER: join(folder, 'none') })).toThrow(
    'there is no program there',
  );
});

test('Edge is found where an AI app hides the folder of older programs', () => {
  const edge = program('Program Files (x86)', 'Microsoft\\Edge\\Application\\msedge.exe');
  expect(findBrowser({ PATH: '', ProgramFiles: join(folder, 'Program Files') }, 'win32')).toBe(edge);
});

test('without any browser one sentence says what to install', () => {
  // This folder holds only subfolders, and with no program folders set in the environment the
  // usual places yield nothing either.
  expect(() => findBrowser({ PATH: folder }, 'win32')).toThrow(NO_BROWSER);
});
