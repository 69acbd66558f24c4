/*
 * Checks which file names count as models, among them upper-case, compressed and nameless ones.
 */
import { expect, test } from 'vitest';
import { isModelFileName } from './modelFileDrop';

test.each([
  ['Dam.CMPX', true],
  ['case.xdsl.gz', true],
  ['a.net', true],
  ['case.cmpx.gz', false],
  ['.net', false],
  ['rows.csv', false],
])('dropping %s opens a model: %s', (name, opens) => {
  expect(isModelFileName(name)).toBe(opens);
});
