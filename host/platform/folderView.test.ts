import { access } from 'node:fs/promises';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test, vi } from 'vitest';
import { checkName, isDiskSilent, isFolderInReach, isHidden, typedPath } from './folderView';

vi.mock('node:fs/promises', async (original) => ({
  ...(await original<typeof import('node:fs/promises')>()),
  access: vi.fn((path: string) => new Promise<void>((found) => path.includes('gone') || found())),
}));
vi.mock('node:timers/promises', () => ({
  setTimeout: vi.fn(() => new Promise<void>((end) => setImmediate(end))),
}));

test('a drive that owes an answer is asked once and holds the user up once', async () => {
  vi.setSystemTime(0);
  expect(await isFolderInReach('/gone/models')).toBe(false);
  vi.setSystemTime(3000);
  expect(await isFolderInReach('/gone/models')).toBe(false);
  expect(vi.mocked(wait).mock.lastCall?.[0]).toBe(0);
  expect(vi.mocked(access).mock.calls.filter(([path]) => path === '/gone/models')).toHaveLength(1);
  expect(await isDiskSilent('/gone/models/a.cmpx')).toBe(true);
  expect(await isDiskSilent('/there/a.cmpx')).toBe(false);
  vi.useRealTimers();
});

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
  expect(typedPath('D:\\Müller & Co.', 'win32')).toBe('D:\\Müller & Co');
  expect(typedPath('..\\..', 'win32')).toBe('..\\..');
});

test('names that Windows would not take are refused in words', () => {
  for (const [name, reason] of [
    ['why?', 'these characters'],
    ['aux.cmpx', 'for itself'],
    ['a'.repeat(250), 'too long'],
  ]) {
    expect(() => checkName(name!, 'win32'), name).toThrow(reason);
    expect(() => checkName(name!, 'linux'), name).not.toThrow();
  }
});
