/*
 * Checks the placing, arranging and time series functions with small boxes whose results can be
 * worked out by hand. The expected numbers rest on the default gaps and the least sizes in those
 * modules, so a change of such a constant shows up here. The helpers build boxes, nodes and links
 * with fixed sizes to keep the sums short.
 */
import { expect, test } from 'vitest';
import { alignSelection, arrangeSelection, distributeSelection } from './arrange';
import { boxBorderPoint, placeClearOfOthers, placeOfNote } from './boxPlacement';
import { sliceIndexFromName, timeSeriesGridLayout } from './timeSeriesGrid';

const box = (id: string, x: number, y = 0, w = 100, h = 50) => ({ id, x, y, w, h });

test('a box dropped on another goes to the nearest free place', () => {
  // With the default gap of 12 a box of this height must move 140 + 12 = 152 to clear its twin. Up
  // and down are equally far, and the first one found, above, wins. At x 196 = 184 + 12 the gap is
  // just kept, so nothing moves.
  const size = { w: 184, h: 140 };
  expect(placeClearOfOthers({ x: 0, y: 0, ...size }, [{ x: 0, y: 0, ...size }])).toEqual({ x: 0, y: -152 });
  expect(placeClearOfOthers({ x: 0, y: 0, ...size }, [{ x: 196, y: 0, ...size }])).toEqual({ x: 0, y: 0 });
  // A column without room between its boxes.
  const column = [-160, 0, 160].map((y) => ({ x: 0, y, ...size }));
  // Staying in the column would take a move of 312, while the right side is 186 away and the left
  // side 206.
  expect(placeClearOfOthers({ x: 10, y: 0, ...size }, column)).toEqual({ x: 196, y: 0 });
});

test('a new note stands in view and covers nothing, unless there is no room', () => {
  const card = { x: 500, y: 200, w: 184, h: 150 };
  const view = { x: 0, y: 0, w: 800, h: 600 };
  // The note is 340 by 58. Its right end must stay 12 inside the view, so x is at most 800 - 340 -
  // 12 = 448, and above the card y is 200 - 58 - 12 = 130.
  expect(placeOfNote({ x: 560, y: 190 }, '', [card], view)).toEqual({ x: 448, y: 130 });
  expect(placeOfNote({ x: 560, y: 190 }, '', [card], { ...view, y: 160, h: 200 })).toEqual({
    x: 148,
    y: 190,
  });
  // A view 200 wide cannot hold the note, so the view is ignored and only the card is avoided.
  expect(placeOfNote({ x: 560, y: 190 }, '', [card], { ...card, w: 200 })).toEqual({ x: 560, y: 130 });
});

test.each([
  [100, 10, { x: 50, y: 5 }],
  [10, 100, { x: 2.5, y: 25 }],
  [0, 0, { x: 0, y: 0 }],
])('a line to %i, %i leaves the box at its border', (x, y, point) => {
  const node = { measured: { width: 100, height: 50 }, internals: { positionAbsolute: { x: -50, y: -25 } } };
  expect(boxBorderPoint(node, x, y)).toEqual(point);
});

test('aligned boxes move apart and keep their middle', () => {
  const moves = alignSelection([box('a', 0), box('b', 200), box('c', 400)], ['a', 'b', 'c'], 'left');
  expect(moves).toEqual({ a: { x: 0, y: -74 }, b: { x: 0, y: 0 }, c: { x: 0, y: 74 } });
});

test.each([
  [0, 50, 500, [0, 250, 500]],
  [0, 10, 20, [0, 124, 248]],
])('boxes at %i, %i and %i are spaced evenly', (a, b, c, expected) => {
  const moves = distributeSelection([box('a', a), box('b', b), box('c', c)], ['a', 'b', 'c'], 'h');
  expect(Object.values(moves).map(({ x }) => x)).toEqual(expected);
});

test('a box in the way pushes arranged ones past it', () => {
  const boxes = [box('a', 0), box('b', 200, 200), box('still', 0, 190)];
  // Aligned at x 0, b at 200 would overlap the still box, which ends at 240, so it goes to 240 +
  // 24 = 264.
  expect(arrangeSelection(boxes, ['a', 'b'], 'left').b).toEqual({ x: 0, y: 264 });
  expect(arrangeSelection(boxes, ['a', 'b'], 'h')).toEqual({});
});

test.each([
  ['x[3]', { t: 3, base: 'x[·]' }],
  ['Flow t 12', { t: 12, base: 'Flow t #' }],
  ['Rain-2', { t: -2, base: 'Rain #' }],
  ['Total', undefined],
  ['', undefined],
])('the step in the name "%s"', (name, read) => expect(sliceIndexFromName(name)).toEqual(read));

const node = (id: string, y = 0) => ({ id, name: id, width: 184, height: 140, x: 0, y });
const link = (pair: string) => ({ source: pair.split(' ')[0], target: pair.split(' ')[1] });
const series = (steps: number) => ({
  nodes: Array.from({ length: steps }, (_, i) =>
    ['A', 'B'].map((q, row) => node(`${q}${i + 1}`, row * 200)),
  ).flat(),
  edges: Array.from({ length: steps }, (_, i) => [
    link(`A${i + 1} B${i + 1}`),
    ...(i ? [link(`A${i} A${i + 1}`)] : []),
  ]).flat(),
});

test('repeating steps become columns, and what many steps share lies above them', () => {
  const { nodes, edges } = series(4);
  const shared = [1, 2, 3, 4].map((i) => link(`P B${i}`));
  const { applied, positions } = timeSeriesGridLayout(
    [...nodes, { ...node('P'), name: 'P' }],
    [...edges, ...shared],
  );
  expect(applied).toBe(true);
  expect(positions.A2).toEqual({ x: 224, y: 0 });
  expect(positions.B4).toEqual({ x: 672, y: 168 });
  // P has children on four levels, which makes it a hub. Its columns 0 to 3 have the upper median
  // 2, which starts at 2 * (184 + 40) = 448, and it stands 56 + 140 above the grid.
  expect(positions.P).toEqual({ x: 448, y: -196 });
  expect(timeSeriesGridLayout(nodes, edges, 'RL').positions.A1).toEqual({ x: 672, y: 0 });
});

test.each([
  ['X Y', 'Too few nodes'],
  ['X Y,Y Z,Z X', 'has cycles'],
  ['X Y,Y Z', 'Fewer than three time slices'],
])('%s is no time series', (links, reason) => {
  const edges = links.split(',').map(link);
  const ids = [...new Set(edges.flatMap(({ source, target }) => [source, target]))];
  const layout = timeSeriesGridLayout(
    ids.map((id) => node(id)),
    edges,
  );
  expect(layout.applied ? '' : layout.reason).toContain(reason);
});
