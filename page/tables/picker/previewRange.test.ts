/*
 * Checks which part of a curve is shown and how high it is drawn, on known laws and on small
 * hand-made series.
 */
import { expect, test } from 'vitest';
import { lawCurve } from '../../../common/laws/lawCurve';
import { previewRange, spikeCap, visibleStretch } from './previewRange';

const points = (token: string, ...params: number[]) => lawCurve(token, params)!.points;

test('a curve is shown as far as it can be seen', () => {
  // The density peaks at 0, so the curve starts there; the far end is the 99% quantile, ln 100 or
  // about 4.6.
  const [from, to] = previewRange(points('Exponential', 1));
  expect(from).toBeCloseTo(0, 6);
  expect(to).toBeGreaterThan(4);
  expect(to).toBeLessThan(5);
  const [low, high] = previewRange(points('Normal', 0, 1));
  expect([low, high].map((x) => Math.abs(x)).every((x) => x > 2.2 && x < 2.7)).toBe(true);
  // This density is high at both ends, so neither is trimmed.
  const shares = points('Beta', 0.5, 0.5, 0, 1);
  expect(previewRange(shares).map((x) => Math.round(100 * x))).toEqual([0, 100]);
});

test('only a narrow spike is cut', () => {
  // With 100 points the body is the fourth highest, here 1; 40 exceeds three times that, so the
  // cap is 1.5.
  const spike = Array.from({ length: 100 }, (_, x) => ({ x, y: x === 50 ? 40 : 1 }));
  const flat = spike.map(({ x }) => ({ x, y: 1 }));
  expect([spikeCap(spike), spikeCap(flat), spikeCap([])]).toEqual([1.5, 1, 0]);
});

test('the small curve keeps a neighbour on each side when it is continuous', () => {
  // The threshold is 0.05, which only the points at 2 and 3 reach.
  const heights = [0, 0.01, 1, 0.5, 0.01, 0].map((y, x) => ({ x, y }));
  const kept = (kind: 'continuous' | 'discrete') =>
    visibleStretch({ kind, points: heights }).map(({ x }) => x);
  expect([kept('continuous'), kept('discrete')]).toEqual([
    [1, 2, 3, 4],
    [2, 3],
  ]);
});
