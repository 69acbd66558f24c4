/*
 * Checks the arithmetic of the pane widths, in percent of the row.
 */
import { expect, test } from 'vitest';
import { pulledWidth, turnedWidths } from './paneLayout';

test('a pulled pane leaves the centre its room, and closes when pulled shut', () => {
  // The room is 100 - 30 - 24 = 46, so 80 stops there; 8 rises to the least width of 12, and 4,
  // under half of that, closes.
  expect([40, 80, 8, 4].map((wanted) => pulledWidth('left', wanted, 24))).toEqual([40, 46, 12, null]);
});

test('a pane grows to more than half, and shrinks back', () => {
  const widths = { left: 40, about: 24, right: 30 };
  const grown = turnedWidths(widths, 'left');
  expect(grown).toEqual({ left: 55, about: 24, right: 24 });
  expect(turnedWidths(grown, 'left').left).toBe(18);
  expect(turnedWidths(grown, 'right')).toEqual({ left: 18, about: 24, right: 55 });
});
