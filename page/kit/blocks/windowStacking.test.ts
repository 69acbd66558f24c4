/*
 * Pins the limits that `keptOnScreen` sets in a view of 1000 by 700, sideways and downwards.
 */
import { expect, test } from 'vitest';
import { keptOnScreen } from './windowStacking';

const view = { width: 1000, height: 700 };

test.each([
  ['a wide window to the left', -9999, 600, -372],
  ['a wide window to the right', 9999, 600, 772],
  ['the narrowest window to the left', -9999, 320, -92],
  ['a window narrower than its visible part', -9999, 100, 8],
])('%s stays within reach', (_, x, width, kept) => {
  expect(keptOnScreen({ x, y: 0 }, { width, height: 36 }, view)).toEqual({ x: kept, y: 8 });
});

test('the title bar never leaves the view', () => {
  expect(keptOnScreen({ x: 50, y: 9999 }, { width: 400, height: 36 }, view).y).toBe(656);
  // Here 20 - 36 - 8 gives -24, so the margin of 8 wins and the bar stays at the upper edge.
  expect(keptOnScreen({ x: 50, y: 9999 }, { width: 400, height: 36 }, { width: 100, height: 20 }).y).toBe(8);
});
