/*
 * Tests the pure helpers behind the response chart and the 3D surface, without rendering anything.
 * One small fixture runs through the means, the labels and the cell titles, while the widths,
 * facets and camera get inputs of their own.
 */
import { expect, test } from 'vitest';
import { cellTitle, isSparse } from './ResponseSurfaceHeatMap';
import { cellMean, meanLevel, meanRange, type Surface } from './surfaceReport';
import { START_CAMERA, sceneOf, surfaceFacets, turned } from './surfaceScene';
import { categoryLabel, heatMapWidth, tintColour } from './surfaceTexts';

/**
 * Cells are stored by x, then by y. The second column has one cell for two y categories, so (1, 1)
 * stands for a missing cell.
 */
const surface: Surface = {
  x: { name: 'Rain', categories: [{ lo: 0.004, hi: 250000 }, { mid: 2 }] },
  y: { name: 'Soil', categories: [{ label: 'Sand' }, { label: 'Clay' }] },
  cells: [
    [
      { count: 10, mean: 1 },
      { count: 0, mean: 99 },
    ],
    [{ count: 0, mean: 3, exact: true, probability: 0.25 }],
  ],
};

test('only cells with particles or an exact law have a mean', () => {
  expect(surface.cells.map((row) => row.map(cellMean))).toEqual([[1, undefined], [3]]);
  // The 99 belongs to a cell without particles or exact law, so it must not stretch the range.
  expect(meanRange(surface)).toEqual([1, 3]);
  expect([meanLevel(2, [1, 3]), meanLevel(4, [4, 4])]).toEqual([0.5, 0.5]);
  expect([15, 20, 0].map((count) => isSparse(count, 1000))).toEqual([true, false, false]);
  // 2 of 10 is sparse although 20 of 1000 is not, so the share alone does not decide.
  expect([2, 3].map((count) => isSparse(count, 10))).toEqual([true, false]);
});

test('texts and sizes of the response chart', () => {
  expect(surface.x.categories.map((_, i) => categoryLabel(surface.x, i))).toEqual(['4.0e-3–2.5e+5', '2']);
  // The narrowest range is 47,000 wide, which asks for steps of 4,700, so 1,259,500 reads 1260000.
  const ends = [1_165_000, 1_212_000, 1_259_500];
  const costs = { name: 'Cost', categories: [0, 1].map((i) => ({ lo: ends[i], hi: ends[i + 1] })) };
  expect([0, 1].map((i) => categoryLabel(costs, i))).toEqual(['1165000–1212000', '1212000–1260000']);
  // The second range starts at −0.00087, which is written as 0 but still gets " to ", because the
  // number decides and not its text.
  const frost = { name: 'Frost', categories: [-4.9, -8.7e-4].map((lo) => ({ lo, hi: lo + 4.9 })) };
  expect([0, 1].map((i) => categoryLabel(frost, i))).toEqual(['−4.9 to 0', '0 to 4.9']);
  expect(cellTitle(surface, 1, 0)).toBe('2 × Sand\nmean 3 — exact (closed form)\nP(cell) = 0.25 · n=0');
  expect(cellTitle(surface, 1, 1)).toBe('2 × Clay\nmean — · n=0');
  expect([tintColour('#2F6FE0', 0), tintColour('#2F6FE0', 1)]).toEqual([
    'rgb(230, 238, 251)',
    'rgb(47, 111, 224)',
  ]);
  const widthFor = (count: number) => {
    const axis = { name: '', categories: Array.from({ length: count }, () => ({})) };
    return heatMapWidth({ x: axis, y: axis });
  };
  // 560 / 8 = 70 is capped at 56, 560 / 20 = 28 is kept, and 560 / 30 is raised to 26.
  expect([0, 8, 20, 30].map(widthFor)).toEqual([320, 96 + 8 * 56 + 22, 96 + 20 * 28 + 22, 96 + 30 * 26 + 22]);
});

test('a surface has a hole around a missing height', () => {
  const whole = surfaceFacets([
    [0, 0.5, 1],
    [0, 0.5, 1],
  ]);
  const holed = surfaceFacets([
    [0, 0.5, 1],
    [0, 0.5, undefined],
  ]);
  // Three rows make two patches, and the missing corner removes one of them.
  expect(holed).toHaveLength(whole.length / 2);
  expect(Math.max(...holed.map(({ level }) => level))).toBeLessThan(0.5);
});

test('the scene shows the front before the back, and never turns upside down', () => {
  const { project, front } = sceneOf(START_CAMERA, 700, 500);
  expect(front).toEqual([0.5, 0.5]);
  expect(project([0, 0, 0])).toMatchObject({ x: 350, y: 250 });
  expect(project([0.5, 0.5, 0]).near).toBeGreaterThan(project([-0.5, -0.5, 0]).near);
  expect(project([0, 0, 0.5]).y).toBeLessThan(project([0, 0, -0.5]).y);
  expect(turned(START_CAMERA, { above: 9 }).above).toBeLessThan(Math.PI / 2);
});
