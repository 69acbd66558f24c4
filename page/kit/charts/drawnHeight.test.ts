/*
 * Checks where a density curve is cut: endless rises at an end are lowered to a readable height,
 * while peaks that can be seen whole keep theirs.
 */
import { expect, test } from 'vitest';
import { lawCurve } from '../../../common/laws/lawCurve';
import { drawnHeight } from './drawnHeight';

test.each([
  ['rises without end at both ends', 'Beta', [0.5, 0.5, 0, 1], 2, 6],
  ['rises without end at 0', 'Gamma', [0.5, 1], 0.5, 4],
  ['begins at its peak', 'Exponential', [1], 0.99, 1],
  ['has a narrow peak', 'Cauchy', [0, 1], 0.31, 0.32],
])('a density that %s', (_, law, parameters, least, most) => {
  const height = drawnHeight(lawCurve(law, parameters)!.points.map(({ x, y }) => [x, y]));
  expect(height).toBeGreaterThan(least);
  expect(height).toBeLessThanOrEqual(most);
});

// The curve falls from 20 to 40, so its highest point is the neighbour kept just before 20.
test('only what is shown counts, and a curve without anything beside its end is whole', () => {
  const curve = lawCurve('LogNormal', [0, 2])!.points.map(({ x, y }): [number, number] => [x, y]);
  expect(drawnHeight(curve, 20, 40)).toBe(curve.findLast(([x]) => x < 20)![1]);
  expect([
    drawnHeight([
      [0, 5],
      [0.001, 0],
      [1, 0],
    ]),
    drawnHeight([]),
  ]).toEqual([5, 0]);
});

// Half the peak, 0.75, is passed until about x = 1.32. That width of 0.32 is more than 0.005 of
// the 47 shown, so nothing is cut.
test('a narrow peak with an end is whole beside a long tail', () => {
  const curve = Array.from({ length: 471 }, (_, i): [number, number] => [
    1 + i / 10,
    1.5 * (1 + i / 10) ** -2.5,
  ]);
  expect(drawnHeight(curve)).toBe(1.5);
  // However few points the line has.
  expect(
    drawnHeight([
      [0, 10],
      [4, 1],
      [100, 1],
    ]),
  ).toBe(10);
});
