import { expect, test } from 'vitest';
import { isHidden, typedPath } from './folderView';

test('only what the system hides is hidden, and only where the system does', () => {
  const home = 'C:\\Users\\jo';
  const hidden = (folder: string, name: string) => isHidden(folder, name, 'win32', home);
  for (const [folder, name] of [
    ['C:\\', 'Recovery'],
    ['C:\\', '$Recycle.Bin'],
    [home, 'AppData'],
    [home, 'Start Menu'],
    ['D:\\Plans', 'desktop.ini'],
  ]) {
    expect(hidden(folder!, name!), name).toBe(true);
  }
  for (const name of ['Recovery', '$Budget 2027', 'Templates']) {
    expect(hidden('D:\\Plans', name), name).toBe(false);
  }
  expect(isHidden('/Users/jo', 'Library', 'darwin', '/Users/jo')).toBe(true);
});

test('a path from Explorer and a bare drive lead where they should', () => {
  expect(typedPath('"D:\\Plans\\Harbour.cmpx"', 'win32')).toBe('D:\\Plans\\Harbour.cmpx');
  expect(typedPath('d:', 'win32')).toBe('d:\\');
  expect(typedPath('\\\\server\\share', 'win32')).toBe('\\\\server\\share');
  expect(() => typedPath('\\\\server', 'win32')).toThrow('shared folder');
  expect(typedPath('"odd"', 'linux')).toBe('"odd"');
});
