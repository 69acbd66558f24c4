/*
 * Shortens a data file's path against a model file's path, then resolves the short form and
 * expects the same file again.
 */
import { expect, test } from 'vitest';
import { relativePathFrom, resolveRelativePath } from './relativePath';

test.each([
  ['C:\\Work\\m.cmpx', 'c:\\work\\data\\x.csv', 'data\\x.csv'],
  ['C:\\Work\\m.cmpx', 'D:\\x.csv', 'D:\\x.csv'],
  ['C:\\m.cmpx', 'C:\\x.csv', 'x.csv'],
  ['\\\\server\\share\\a\\m.cmpx', '\\\\server\\share\\x.csv', '..\\x.csv'],
  ['/home/u/models/m.cmpx', '/home/u/data/x.csv', '../data/x.csv'],
  ['/home/u/m.cmpx', '/Home/u/x.csv', '/Home/u/x.csv'],
  ['m.cmpx', '/x.csv', '/x.csv'],
])('from %s to %s', (model, data, relative) => {
  expect(relativePathFrom(model, data)).toBe(relative);
  // Row one comes back as C:\Work\data\x.csv, with the model's capitals, hence the lower case.
  expect(resolveRelativePath(model, relative).toLowerCase()).toBe(data.toLowerCase());
});
