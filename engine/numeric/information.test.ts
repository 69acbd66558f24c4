/*
 * Checks the estimates of mutual information against cases whose true value is known beforehand.
 * Tables are counted and pairs drawn from streams with fixed seeds, then the estimates are
 * compared with a computed table, a known figure or zero. The remaining checks are plain
 * arithmetic: scaling by entropy, refusal of small samples, and known values of digamma.
 */
import { describe, expect, test } from 'vitest';
import { digamma, neighbourInformation, normalisedInformation, tableInformation } from './information';
import { randomStream } from './random';

test('counted tables of independent variables show nothing beyond their error, dependent ones what there is', () => {
  const shares = [0.3, 0.1, 0.1, 0.05, 0.2, 0.25];
  const { bits } = tableInformation(shares, 3);
  const { uniform } = randomStream({ seed: 5 });
  const draws = 4000;
  const gaps = Array.from({ length: 200 }, () => {
    const counted = [new Array(6).fill(0), new Array(6).fill(0)];
    for (let i = 0; i < draws; i++) {
      let cell = 0;
      // Walks down the shares: 0.35 passes the first (0.3), leaves 0.05 and stops in cell 1. The
      // bound keeps rounding from running past the last cell.
      for (let rest = uniform(); cell < 5 && rest > shares[cell]; cell++) rest -= shares[cell];
      counted[0][cell]++;
      counted[1][3 * Number(uniform() < 0.4) + Math.floor(3 * uniform())]++;
    }
    return counted.map((table, i) => {
      const found = tableInformation(table, 3, draws);
      // In standard errors, so the limits below hold whatever the size of the table.
      return (found.bits - [bits, 0][i]) / found.error;
    });
  });
  const [dependent, independent] = [0, 1].map((i) => gaps.map((gap) => gap[i]));
  const mean = dependent.reduce((a, b) => a + b, 0) / gaps.length;
  // Taken around zero, not the mean; near 1 when the stated error has the right size.
  const spread = Math.sqrt(dependent.reduce((sum, gap) => sum + gap * gap, 0) / gaps.length);
  expect(Math.abs(mean)).toBeLessThan(0.3);
  expect(spread).toBeGreaterThan(0.8);
  expect(spread).toBeLessThan(1.2);
  // Estimates are cut off at 0, so only the upper side can stray.
  expect(independent.filter((gap) => gap > 2).length).toBeLessThan(20);
});

describe('a number and a state', () => {
  /** Draws with a state each, in ascending order. */
  const pairs = (size: number, numberOf: (state: number, normal: number) => number) => {
    const stream = randomStream({ seed: 3 });
    const all = Array.from({ length: size }, () => {
      const state = Number(stream.uniform() < 0.5);
      // Sorted as pairs, since the estimator needs ascending values with their states still
      // alongside.
      return { state, value: numberOf(state, stream.normal()) };
    }).sort((a, b) => a.value - b.value);
    return [Float64Array.from(all, ({ value }) => value), all.map(({ state }) => state)] as const;
  };
  test.each([
    // ∫ of the two bells against their mixture.
    ['two bells', 0.4859, (state: number, normal: number) => normal + 2 * state],
    ['apart', 1, (state: number, normal: number) => normal + 20 * state],
    ['independent', 0, (_: number, normal: number) => normal],
    ['the same values again and again', 1, (state: number) => state],
    ['one value', 0, () => 7],
  ])('%s', (_, bits, numberOf) => {
    const found = neighbourInformation(...pairs(2000, numberOf), 2)!;
    expect(Math.abs(found.bits - bits)).toBeLessThan(0.04);
  });
  test('measured by all there is to know of the state', () => {
    const scaled = (bits: number) => normalisedInformation({ bits, error: 0, entropies: [4.1, 0.4] }, false);
    // The smaller entropy is the measure: 0.3 / 0.4 = 0.75.
    expect([0, 0.3, 0.4].map(scaled)).toEqual([0, expect.closeTo(0.75, 9), 1]);
  });
  test('too few draws of a state', () => {
    // State 0 has one draw, and three neighbours are needed besides the draw itself.
    expect(neighbourInformation(Float64Array.of(1, 2, 3, 4, 5), [0, 1, 1, 1, 1], 2)).toBeUndefined();
  });
});

test('the derivative of ln Γ', () => {
  expect(digamma(1)).toBeCloseTo(-0.5772156649015329, 12);
  expect(digamma(0.5)).toBeCloseTo(-1.9635100260214235, 12);
});
