/*
 * Checks how links are led between cards, from the side that a link leaves to the place of its
 * label. Most tests set up a map of boxes, ask `routeCanvasEdge` for a route and read the numbers
 * back out of its path text. Curve 0 is passed there so that the path consists of plain M and L
 * points, which the patterns can pick out. The others call the geometry and the orthogonal search
 * directly.
 */
import { expect, test } from 'vitest';
import { linkLanes, routeCanvasEdge } from './canvasEdgeRoute';
import { type Box, facingSide, isInsideBox, type Point, roundedPolylinePath } from './edgeGeometry';
import { routeOrthogonal } from './orthogonalRoute';

/**
 * Takes the top left corner and the size.
 */
const boxAt = (x: number, y: number, width = 100, height = 100): Box => ({
  minX: x,
  minY: y,
  maxX: x + width,
  maxY: y + height,
});

// The box is centred on 0, 0 and reaches 50 across and 25 down. At 50, 24 the shares are 1 and
// 0.96, so right wins; at −50, 25 both are 1, and a tie goes to the left or right side. The centre
// itself counts as right.
test.each([
  [50, 24, 'right'],
  [-50, 25, 'left'],
  [0, 30, 'bottom'],
  [0, 0, 'right'],
])('the side that looks at %i, %i', (x, y, side) => {
  expect(facingSide(boxAt(-50, -25, 100, 50), x, y)).toBe(side);
});

test('a way runs across and down, and around what is in between', () => {
  expect(routeOrthogonal([0, 0], [100, 100], [], 24)).toEqual([
    [0, 0],
    [100, 0],
    [100, 100],
  ]);
  // The wall covers x 200 to 250 and y −100 to 120, so neither a level line nor one bend gets past
  // it.
  const wall = boxAt(200, -100, 50, 220);
  const way = routeOrthogonal([0.4, 0.3], [500, 0], [wall], 24)!;
  expect(way.length).toBeGreaterThan(3);
  way.slice(1).forEach((point, i) => {
    const before = way[i];
    // Samples run from 0 to 0.98 of a stretch; its end is the start of the next one.
    const steps = Array.from({ length: 50 }, (_, n) => n / 50);
    expect(before[0] === point[0] || before[1] === point[1]).toBe(true);
    for (const t of steps) {
      const at = [0, 1].map((axis) => before[axis] + t * (point[axis] - before[axis])) as Point;
      expect(isInsideBox(...at, wall)).toBe(false);
    }
  });
});

test('corners are rounded by the curve', () => {
  const way: Point[] = [
    [0, 0],
    [100, 0],
    [100, 100],
  ];
  // Both stretches are 100 long, so the full radius of 24 fits: the curve begins at 100 − 24 = 76
  // and ends 24 down.
  expect(roundedPolylinePath(way, 1)).toBe('M 0 0 L 76 0 Q 100 0 100 24 L 100 100');
  expect(roundedPolylinePath(way, 0)).toBe('M 0 0 L 100 0 L 100 100');
});

test('links of one side share it without crossing', () => {
  const boxes = new Map([
    ['from', boxAt(0, 200)],
    ['high', boxAt(400, 0)],
    ['level', boxAt(400, 200)],
    ['low', boxAt(400, 400)],
  ]);
  // Deliberately not in the order of height: the places must follow from where the targets lie,
  // not from the list. Three links share a side of 100 at 1/4, 1/2 and 3/4, which gives 225, 250
  // and 275.
  const edges = ['low', 'high', 'level'].map((target) => ({ source: 'from', target }));
  const startOf = (target: string) =>
    routeCanvasEdge('from', target, boxes, edges, 'straight', 0)!.path.split(' L')[0];
  expect(['high', 'level', 'low'].map(startOf)).toEqual(['M 100 225', 'M 100 250', 'M 100 275']);
});

test.each([0, 4])('links from different nodes share no line, with %i links elsewhere', (count) => {
  const boxes = new Map([
    ['a', boxAt(0, 0)],
    ['b', boxAt(300, 0)],
    ['c', boxAt(0, 300)],
    ['d', boxAt(300, 300)],
  ]);
  // These links stand between the two compared ones in the list, so with 4 of them the source `b`
  // moves from index 1 to 5. Their boxes begin at x 1000, beyond the 400 around the ends within
  // which obstacles are looked for.
  const others = Array.from({ length: count }, (_, i) => ({ source: `from ${i}`, target: `to ${i}` }));
  for (const [i, { source, target }] of others.entries()) {
    boxes.set(source, boxAt(1000, 200 * i));
    boxes.set(target, boxAt(1300, 200 * i));
  }
  const edges = [{ source: 'a', target: 'd' }, ...others, { source: 'b', target: 'c' }];
  const [down, back] = [edges[0], edges[count + 1]].map(({ source, target }) => {
    const lane = linkLanes(boxes, edges).get(source);
    const { path } = routeCanvasEdge(source, target, boxes, edges, 'orthogonal', 0, { lane })!;
    // The first and last points are dropped: both ways begin and end at x 100 or 300, on the
    // borders of the cards, and would match there without sharing a line.
    return [...path.matchAll(/[ML] (\S+) \S+/g)].map(([, x]) => Number(x)).slice(1, -1);
  });
  expect(down.filter((x) => back.includes(x))).toEqual([]);
});

// The middles lie at 45 and 48.5, or at 45 and 75. Each end is alone on its side and may move 16,
// so a step below 32 is levelled out; with the higher card both ends meet at 60.
test.each([97, 150])('ends that lie almost level are joined without a step, to a card %i high', (height) => {
  const boxes = new Map([
    ['a', boxAt(0, 0, 100, 90)],
    ['b', boxAt(300, 0, 100, height)],
  ]);
  const { path } = routeCanvasEdge('a', 'b', boxes, [{ source: 'a', target: 'b' }], 'orthogonal', 0)!;
  expect(new Set([...path.matchAll(/[ML] \S+ (\S+)/g)].map(([, y]) => y)).size).toBe(1);
});

test('two opposite links run side by side', () => {
  const boxes = new Map([
    ['a', boxAt(0, 0, 100, 90)],
    ['b', boxAt(300, 0, 100, 90)],
  ]);
  const edges = [
    { source: 'a', target: 'b' },
    { source: 'b', target: 'a' },
  ];
  const path = (source: string, target: string) =>
    routeCanvasEdge(source, target, boxes, edges, 'straight', 0)!.path;
  // Two links on a side of 90 sit at 1/3 and 2/3. Both cards sort them by the same key, so each
  // line stays level.
  expect(path('a', 'b')).toBe('M 100 30 L 300 30');
  expect(path('b', 'a')).toBe('M 300 60 L 100 60');
  expect(routeCanvasEdge('a', 'gone', boxes, edges, 'straight', 0)).toBeNull();
});

test.each([
  ['beside', { from: boxAt(0, 224), between: boxAt(0, 112), to: boxAt(120, -100) }],
  ['straight behind', { from: boxAt(0, 0), between: boxAt(0, 112), to: boxAt(0, 224) }],
])('around a card that almost touches a way runs across and down, to one %s it', (_, cards) => {
  // Only 12 lie between neighbouring cards, so the stub towards the middle card is cut to 6 and
  // the widest clearances don't fit.
  const boxes = new Map(Object.entries(cards));
  const { path } = routeCanvasEdge('from', 'to', boxes, [{ source: 'from', target: 'to' }], 'orthogonal', 0)!;
  const way = [...path.matchAll(/[ML] (\S+) (\S+)/g)].map(([, x, y]) => [Number(x), Number(y)] as Point);
  way.slice(1).forEach(([x, y], i) => {
    const [beforeX, beforeY] = way[i];
    expect(beforeX === x || beforeY === y).toBe(true);
    expect(isInsideBox((beforeX + x) / 2, (beforeY + y) / 2, cards.between)).toBe(false);
  });
});

test('a way goes between the cards of a layer, and not around all of them', () => {
  const layer = Array.from({ length: 5 }, (_, i) => [`between ${i}`, boxAt(300, 144 * i)] as const);
  const boxes = new Map([['from', boxAt(0, 288)], ['to', boxAt(600, 288)], ...layer]);
  const { path } = routeCanvasEdge('from', 'to', boxes, [{ source: 'from', target: 'to' }], 'orthogonal', 0)!;
  const heights = [...path.matchAll(/[ML] \S+ (\S+)/g)].map(([, y]) => Number(y));
  // The cards are 100 high with 44 between them, and the middle one stands straight ahead. The
  // gaps beside it are 244 to 288 and 388 to 432; the limits allow these two and rule out the next
  // gaps as well as a way around the layer.
  expect(Math.min(...heights)).toBeGreaterThan(200);
  expect(Math.max(...heights)).toBeLessThan(480);
});

test.each([
  ['between them', 56],
  ['far apart', 140],
])('a label stands beside its line and on no card, with the cards %s', (_, gap) => {
  const boxes = new Map([
    ['from', boxAt(0, 0, 184, 160)],
    ['to', boxAt(140, 160 + gap, 184, 160)],
  ]);
  const { path, label } = routeCanvasEdge(
    'from',
    'to',
    boxes,
    [{ source: 'from', target: 'to' }],
    'orthogonal',
    0,
  )!;
  const way = [...path.matchAll(/[ML] (\S+) (\S+)/g)].map(([, x, y]) => [Number(x), Number(y)] as Point);
  const [x, y] = label.at;
  // Strictly between the ends of a stretch: a label at a corner would fail.
  const isOn = way.slice(1).some(([endX, endY], i) => {
    const [startX, startY] = way[i];
    return label.isLevel
      ? startY === y && endY === y && x > Math.min(startX, endX) && x < Math.max(startX, endX)
      : startX === x && endX === x && y > Math.min(startY, endY) && y < Math.max(startY, endY);
  });
  expect(isOn).toBe(true);
  // Its near edge, and as far as it reaches.
  const [top, bottom] = label.isLevel ? [y - 25, y - 7] : [y - 9, y + 9];
  // The upper card ends at 160 and the lower one begins `gap` further down, so the label has to
  // fit into the band between them.
  expect(top).toBeGreaterThanOrEqual(160);
  expect(bottom).toBeLessThanOrEqual(160 + gap);
});

test('the labels of two links that leave a card side by side do not cover each other', () => {
  const boxes = new Map([
    ['from', boxAt(0, 0, 184, 50)],
    ['above', boxAt(300, -60, 184, 50)],
    ['below', boxAt(300, 60, 184, 50)],
  ]);
  const edges = ['above', 'below'].map((target) => ({ source: 'from', target }));
  const [above, below] = edges.map(({ source, target }) => {
    const { at, isLevel } = routeCanvasEdge(source, target, boxes, edges, 'orthogonal', 0)!.label;
    // The middle of the label: above a level line it lies 7 + 18 / 2 = 16 higher than the anchor.
    return isLevel ? at[1] - 16 : at[1];
  });
  // The links leave the card only about 16.7 apart, less than the 18 a label is high, so labels on
  // the first stretches would overlap.
  expect(below - above).toBeGreaterThanOrEqual(18);
});
