/*
 * Checks laws evaluated column by column, and the keyed random streams. The law tests pass through
 * one helper that repeats a single set of parameters for each draw, or build columns by hand where
 * draws must differ, and compare the results with direct quantiles or values worked out by hand.
 * The stream tests use fixed keys, so their statistical bounds give the same verdict on every run.
 */
import { describe, expect, it } from 'vitest';
import { LAWS, lawParameters } from '../../common/laws/lawTable';
import { randomStream } from '../numeric/random';
import { type LawColumnsOptions, lawColumns } from './lawColumns';
import { quantileAt } from './quantileTable';

function columns(name: string, given: number[], count: number, options?: LawColumnsOptions) {
  // What is given beyond the law's own parameters is the bounds of a window, which must follow the
  // columns from lawParameters.
  const parameters = [...lawParameters(LAWS[name], given), ...given.slice(LAWS[name].parameters.length)];
  return lawColumns(
    LAWS[name],
    parameters.map((value) => new Float64Array(count).fill(value)),
    options,
  );
}

describe('laws in columns', () => {
  it.each([
    ['Gamma', [0.4, 2]],
    ['Beta', [0.5, 3]],
    ['Student', [3]],
    ['BetaPert', [2, 4, 0, 10]],
    ['Poisson', [40]],
    ['Binomial', [7, 0.3]],
  ])('draws %s by a table as by its quantile', (name, given) => {
    // Must stay at 1000 or more with equal parameters in each row, or fromNormal skips the table
    // and compares quantileAt with itself.
    const count = 2000;
    const z = Float64Array.from({ length: count }, (_, i) => (i / count) * 14 - 7);
    const out = new Float64Array(count);
    columns(name, given, count).fromNormal(out, z, count);
    const parameters = lawParameters(LAWS[name], given);
    const scale = Math.sqrt(LAWS[name].variance(...parameters));
    const worst = out.reduce((most, x, i) => {
      const exact = quantileAt(LAWS[name], z[i], ...parameters);
      // Relative to the spread where the quantile is near zero, so that tiny values don't inflate
      // the error.
      return Math.max(most, Math.abs(x - exact) / Math.max(scale, Math.abs(exact)));
    }, 0);
    expect(worst).toBeLessThan(1e-6);
  });

  it('gives whole numbers the mass around them, and a window its share', () => {
    const x = Float64Array.of(1, 3, 4);
    const logDensity = (name: string, given: number[], options: LawColumnsOptions) => {
      const sum = new Float64Array(3);
      columns(name, given, 3, options).addLogDensity(sum, x, 3);
      return [...sum].map((log) => Number(Math.exp(log).toFixed(9)));
    };
    // The ends widen to 0.5 and 3.5, so 1 and 3 each get 1/3 and 4 gets nothing.
    expect(logDensity('Uniform', [1, 3], { whole: true })).toEqual([0.333333333, 0.333333333, 0]);
    // The window 0 to 3 holds 1 − 1/8 = 0.875 of the law; at 1 the density is ln 2 · 0.5 / 0.875 =
    // 0.396.
    expect(logDensity('Exponential', [Math.LN2, 0, 3], { window: true })).toEqual([
      0.396084103, 0.099021026, 0,
    ]);
  });

  it('has no value where the parameters of a draw make no law', () => {
    const zero = new Float64Array(3);
    const parameters = [Float64Array.of(1, 1, 1), Float64Array.of(4, 0, Number.NaN), zero, zero];
    const out = new Float64Array(3);
    lawColumns(LAWS.Normal, parameters).fromNormal(out, zero, 3);
    expect([...out]).toEqual([1, Number.NaN, Number.NaN]);
    lawColumns(LAWS.Gamma, parameters).fromNormal(out, zero, 3);
    // A normal draw of 0 gives the median, and Gamma with shape 1 and scale 4 is exponential with
    // mean 4.
    expect(out[0]).toBeCloseTo(4 * Math.LN2);
    expect(out[1]).toBeNaN();
  });
});

describe('random numbers', () => {
  it('are the same for the same key, whatever is drawn at a time, and others for any other key', () => {
    const key = { seed: 7, group: 1, replicate: 2, node: 3, purpose: 4 };
    const [whole, parts] = [new Float64Array(100), new Float64Array(100)];
    randomStream(key).fillUniform(whole);
    const stream = randomStream(key);
    stream.fillUniform(parts, 60);
    for (let i = 60; i < 100; i++) parts[i] = stream.uniform();
    expect(parts).toEqual(whole);
    // No field is 9 already, so each of the five changes makes a new key.
    const firsts = [key, ...Object.keys(key).map((name) => ({ ...key, [name]: 9 }))].map((each) =>
      randomStream(each).uniform(),
    );
    expect(new Set(firsts).size).toBe(6);
  });

  it('are even, normal, and independent between neighbouring keys', () => {
    const count = 200_000;
    const [a, b] = [0, 1].map((node) => {
      const column = new Float64Array(count);
      randomStream({ seed: 7, node }).fillNormal(column);
      return column;
    });
    const mean = (of: (i: number) => number) => a.reduce((sum, _, i) => sum + of(i), 0) / count;
    // Four standard errors of a mean with unit variance, about 0.009. Squares and fourth powers
    // spread more (deviations √2 and √96), hence the factors 1.5 and 10 below.
    const error = 4 / Math.sqrt(count);
    expect(Math.abs(mean((i) => a[i]))).toBeLessThan(error);
    expect(Math.abs(mean((i) => a[i] ** 2) - 1)).toBeLessThan(1.5 * error);
    expect(Math.abs(mean((i) => a[i] ** 4) - 3)).toBeLessThan(10 * error);
    expect(Math.abs(mean((i) => a[i] * b[i]))).toBeLessThan(error);
    expect(Math.abs(mean((i) => a[i] * a[(i + 1) % count]))).toBeLessThan(error);
    expect(mean((i) => Number(a[i] > 2.326347874))).toBeCloseTo(0.01, 3);
  });
});
