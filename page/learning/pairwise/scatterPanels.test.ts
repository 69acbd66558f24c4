/*
 * Checks the limits at which the scatter-plot matrix changes how it draws: when points become a
 * grid, how many flagged rows a cell names, and when each note appears. The data are small made-up
 * columns whose values make the expected rows easy to follow.
 */
import { expect, test } from 'vitest';
import type { PairVariable } from '../../../common/routes/learningRouteTypes';
import { matrixNotes } from './ScatterPlotMatrix';
import { cellTitle, scatterPanel } from './scatterPanels';

/**
 * Every value equals its row number, so low rows lie at the low end of the axis.
 */
const numeric = (name: string, count: number): PairVariable => ({
  name,
  role: 'regressor',
  kind: 'numeric',
  values: Array.from({ length: count }, (_, i) => i),
});
/**
 * Row 2 is blank, while rows 1 and 3 share a label.
 */
const site: PairVariable = {
  name: 'site',
  role: 'factor',
  kind: 'categorical',
  states: ['north', 'south'],
  values: [0, 1, null, 1],
};

test('rows without both values are left out, and rows of one label lie side by side', () => {
  const { points, flagged, grid } = scatterPanel(site, numeric('a', 4), new Map([[3, 'odd']]), 20);
  expect(grid).toBeUndefined();
  expect(points.map(({ row }) => row)).toEqual([0, 1]);
  expect(flagged.map(({ row }) => row)).toEqual([3]);
  // Points of one label are spread by less than half a step, so rounding still gives the label's
  // index although the two places differ.
  expect(Math.round(points[1].x)).toBe(1);
  expect(points[1].x).not.toBe(flagged[0].x);
});

test('more than 2,000 points are counted in cells that name their flagged rows', () => {
  // 11 flagged rows, so that a cell naming 8 has to sum up the other 3.
  const flags = new Map(Array.from({ length: 11 }, (_, i) => [i, 'odd']));
  expect(scatterPanel(numeric('a', 2000), numeric('b', 2000), flags, 20).grid).toBeUndefined();
  const [a, b] = [numeric('a', 2001), numeric('b', 2001)];
  const grid = scatterPanel(a, b, flags, 20).grid!;
  expect(grid.reduce((sum, { count }) => sum + count, 0)).toBe(2001);
  const lowest = grid.find(({ flagged }) => flagged.length)!;
  // Grid rows count from the top, so row 18 of 20 is the second from the bottom.
  expect(lowest).toMatchObject({ row: 18, column: 1 });
  expect(cellTitle(lowest, a, b, 20)).toMatch(/ringed: rows 1, 2, 3, 4, 5, 6, 7, 8 and 3 more$/);
});

test('the matrix says what it leaves out', () => {
  const notes = (rows: number, flagged: number, drawn = 1) =>
    matrixNotes({ variables: [numeric('a', rows)], flagged, bins: 20, drawn, pairs: 1 }).join(' ');
  // Both limits are inclusive, so neither note appears at exactly 2,000.
  expect(notes(2000, 2000)).toBe('');
  expect(notes(2001, 200)).toMatch(/binned in a 20 × 20 grid \(2,001 points\)[^.]*\.$/);
  expect(notes(2001, 201)).toMatch(/201 rows are ringed/);
  expect(notes(10, 2001)).toMatch(/^2,001 rows are flagged: too many/);
  expect(notes(10, 0, 0)).toBe('Drawing the panels: 0 of 1…');
});
