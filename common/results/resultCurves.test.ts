/*
 * Checks that exactOrEngineCurve draws a mixture holding a single value beyond its stored
 * percentiles.
 */
import { expect, test } from 'vitest';
import { exactOrEngineCurve } from './resultCurves';

test('a rare loss is drawn to its own ends, however seldom it comes', () => {
  const components = [
    { family: 'Atom', params: [0], weight: 0.999 },
    { family: 'Normal', params: [1000, 10000], weight: 0.001 },
  ];
  // As the range, these would cut the line at 1000, the centre of the normal part.
  const percentiles = { '0.05': 0, '99.95': 1000 };
  const summaryStatistics = { exact: true, exactForm: { kind: 'mixture' as const, components }, percentiles };
  const curve = exactOrEngineCurve({ summaryStatistics })!;
  expect(curve[0][0]).toBeLessThan(700);
  expect(curve.at(-1)![0]).toBeGreaterThan(1300);
});
