/*
 * Checks how a typed name gains an extension and how choosing another filter swaps it. The three
 * filters below are plain data shared by the cases.
 */
import { expect, test } from 'vitest';
import { fitsFilter, forFilter, withExtension } from './fileNames';

const model = { name: 'Model', extensions: ['cmpx'] };
const json = { name: 'JSON', extensions: ['json'] };
const all = { name: 'All files', extensions: ['*'] };

test.each([
  ['report', 'report.cmpx'],
  ['Version 2.5', 'Version 2.5.cmpx'],
  ['report.', 'report.cmpx'],
  ['Report.final', 'Report.final.cmpx'],
  // A name with an extension of its own is the user's wish.
  ['report.net', 'report.net'],
  ['model.cmpx.gz', 'model.cmpx.gz'],
])('%s is saved as %s', (typed, saved) => {
  expect(withExtension(typed, model)).toBe(saved);
  // A filter of * has no extension to add, so even a bare "report" comes back as typed.
  expect(withExtension(typed, all)).toBe(typed);
});

test('another kind of file changes the extension of the old kind only', () => {
  // Letter case is ignored in the match: the four letters CMPX are cut, the dot stays, and json
  // follows it.
  expect(forFilter('report.CMPX', model, json)).toBe('report.json');
  expect(forFilter('report.v2', model, json)).toBe('report.v2');
  expect(forFilter('report.cmpx', model, all)).toBe('report.cmpx');
  expect(fitsFilter('OLD.JSON', json)).toBe(true);
});
