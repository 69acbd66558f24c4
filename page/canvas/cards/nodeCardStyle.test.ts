/*
 * Checks the choices that decide how a card looks and where its hover bar opens. Each test passes
 * plain objects straight to one function, so nothing is drawn, and cards without a measured size
 * fall back on the layout's default width and height.
 */
import { expect, test } from 'vitest';
import type { CanvasNodeData } from '../network/canvasProjection';
import { abbreviatedStates, cardView, hoverBarSide, isObservedLayout } from './nodeCardStyle';

// The bar takes up a strip at least 252 high, so a neighbour at y 300 starts below it and leaves
// the right side free. With cards on both sides the right wins, being tried first.
test.each([
  [[], 'right'],
  [[{ x: 200 }], 'left'],
  [[{ x: 200 }, { x: -200 }], 'right'],
  [[{ x: 200, y: 300 }], 'right'],
])('with cards at %j the bar opens on the %s', (places, side) => {
  const others = places.map((place, i) => ({ id: `${i}`, position: { y: 0, ...place } }));
  expect(hoverBarSide([{ id: 'card', position: { x: 0, y: 0 } }, ...others], 'card')).toBe(side);
});

test('the bar lies over a card rather than below the tools', () => {
  const cards = [0, 228].map((x) => ({ id: `${x}`, position: { x, y: 0 } }));
  // These tools span x -46 to -10, inside the left strip from -48 to 0, so that side is dropped
  // although no card is there.
  const tools = { x: -46, y: -20, w: 36, h: 150 };
  expect(hoverBarSide(cards, '0')).toBe('left');
  expect(hoverBarSide(cards, '0', [tools])).toBe('right');
});

test('a card that is set to its entry boxes or its name stays so', () => {
  expect(cardView({ chart: { view: 'data' } }, false)).toBe('data');
  expect(cardView({ chart: { view: 'compact' } }, true)).toBe('compact');
  expect(cardView({}, false)).toBe('compact');
  expect(cardView({}, true)).toBe('chart');
});

test('a value takes the place of the chart unless cases are compared in it', () => {
  // Only the number of cases is read, so empty objects will do.
  const card = (cases: number, softEvidence = false) =>
    ({ observed: 'Yes', softEvidence, cases: Array(cases).fill({}) }) as CanvasNodeData;
  expect(isObservedLayout(card(1), 'chart')).toBe(true);
  expect(isObservedLayout(card(2), 'chart')).toBe(false);
  expect(isObservedLayout(card(2), 'compact')).toBe(true);
  expect(isObservedLayout(card(1), 'data')).toBe(false);
  expect(isObservedLayout(card(1, true), 'chart')).toBe(false);
});

test('many states are shortened to the first and last', () => {
  // Of 11 states 6 + 3 are kept, which leaves out "6" and "7"; ten are still shown in full.
  const states = Array.from({ length: 11 }, (_, i) => `${i}`);
  expect(abbreviatedStates(states)).toEqual({ first: states.slice(0, 6), more: 2, last: ['8', '9', '10'] });
  expect(abbreviatedStates(states.slice(1)).more).toBe(0);
});
