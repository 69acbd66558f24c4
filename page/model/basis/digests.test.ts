/*
 * Holds digestOfData to JSON's idea of equality, then runs it over 1503 near copies of one 500-row
 * list, each of which must get a digest of its own.
 */
import { expect, test } from 'vitest';
import { digestOfData } from './digests';

test('data have the same digest when they are equal in a file, and another one for every small change', () => {
  const row = (i: number) => ({ x: [i / 4, -i], y: i % 2 ? 'yes' : 'no', levels: ['a'] });
  const rows = Array.from({ length: 500 }, (_, i) => row(i));
  const digest = (data: unknown) => digestOfData(data).join();
  // The rows on the right still hold the -0 of row 0, which the parsed copy has lost, so both
  // sides agree only while negative zero counts as 0.
  expect(digest(JSON.parse(JSON.stringify([rows, -0, undefined])))).toBe(digest([rows, 0, null]));
  expect(digest(rows.map(({ x, y, levels }) => ({ levels, y, x })))).toBe(digest(rows));

  const changed = (i: number, change: object) => rows.with(i, { ...rows[i], ...change });
  const others = [
    ...rows.map((each, i) => changed(i, { x: [-each.x[0] - 1, each.x[1]] })),
    ...rows.map((each, i) => changed(i, { x: [each.x[0], each.x[1] + 0.5] })),
    ...rows.slice(1).map((_, i) => rows.with(i, rows[i + 1]).with(i + 1, rows[i])),
    changed(0, { levels: ['a', ''] }),
    changed(0, { levels: ['a'], x: [0], y: ['no'] }),
    [...rows, null],
    [rows],
  ];
  expect(new Set([rows, ...others].map(digest)).size).toBe(others.length + 1);
});
