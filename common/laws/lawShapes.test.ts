/*
 * Checks the drawing side of the laws: heights, bin masses, shares, supports and curves are
 * compared with values worked out by hand. Two helpers shorten the calls, one for a density or
 * mass at a place, the other for rounded bin masses. The groups then go from single heights to
 * steps and ends, to bins with and without a window, and finally to the points of a whole curve.
 */
import { describe, expect, it } from 'vitest';
import { DISTRIBUTIONS } from './distributions';
import { lawBinMasses, lawMassBetween } from './lawBins';
import { distributionCdf, distributionSupport } from './lawCdf';
import { lawCurve } from './lawCurve';

const height = (name: string, x: number, ...params: number[]) => DISTRIBUTIONS[name]!.fn(x, params);
const masses = (name: string, params: number[], edges: number[]) =>
  lawBinMasses(name, params, edges)?.map(({ mass }) => Number(mass.toFixed(6)));

// Each row pins one convention of parameter order or meaning. For BetaPert, mode 0.35 and weight 4
// on 0 to 1 give the shapes 1 + 4 · 0.35 = 2.4 and 1 + 4 · 0.65 = 3.6.
it.each([
  ['a variance as second parameter', height('Normal', 0, 0, 4), 1 / Math.sqrt(8 * Math.PI)],
  ['a scale as second parameter', height('Gamma', 3, 1, 3), Math.exp(-1) / 3],
  ['the mode of a triangle last', height('Triangle', 3, 0, 10, 3), 0.2],
  [
    'the mode of a BetaPert first',
    height('BetaPert', 0.4, 0.35, 4, 0, 1),
    height('Beta', 0.4, 2.4, 3.6, 0, 1),
  ],
  ['a Beta without bounds on 0 to 1', height('Beta', 0.5, 2, 2), 1.5],
  ['counts with a uniform prior', height('Sensitivity', 0.9, 30, 30), 31 * 0.9 ** 30],
  ['the law of minima mirrored', height('ExtremeValue', -5, 1, 5, 1), Math.exp(-1)],
  ['attempts from 1', height('Geometric', 1, 0.3), 0.3],
  ['successes before the third failure', height('NegativeBinomial', 1, 3, 0.4), 3 * 0.4 ** 3 * 0.6],
  ['a certain success as a point', height('Binomial', 7, 7, 1), 1],
  ['nothing between whole numbers', height('Poisson', 2.5, 4), 0],
  ['nothing for a window far from the law', height('TNormal', 10.5, 0, 1, 10, 11), 0],
  ['nothing for a variance of 0', height('Normal', 0, 0, 0), 0],
])('draws %s', (_what, drawn, expected) => expect(drawn).toBeCloseTo(expected, 10));

describe('shares and supports', () => {
  it('gives a law without width as a step', () => {
    const steps = [
      distributionCdf('Uniform', [3, 3], 2.9),
      distributionCdf('Uniform', [3, 3], 3),
      distributionCdf('TNormal', [0, 1, 100, 102], 100.9),
      distributionCdf('TNormal', [0, 1, 100, 102], 101.1),
    ];
    // The truncated law must jump between 100.9 and 101.1, although the normal tail in that window
    // is densest at 100.
    expect(steps).toEqual([0, 1, 0, 1]);
  });

  it('has no shares for laws that exact results don’t hold', () => {
    expect(distributionCdf('Poisson', [4], 3)).toBeNaN();
    // An inherited object property is no law: `lawOf` looks at own keys only, so this ends in NaN
    // and not in a call.
    expect(distributionCdf('toString', [4], 3)).toBeNaN();
  });

  it('knows the ends', () => {
    expect(distributionSupport('GEV', [0, 1, 0.1])).toEqual([-10, Infinity]);
    expect(distributionSupport('GeneralisedPareto', [1, 2, -0.5])).toEqual([1, 5]);
    // Of 10 items 8 are marked, so 5 drawn hold at most 2 unmarked ones and at least 3 marked.
    expect(distributionSupport('Hypergeometric', [10, 8, 5])).toEqual([3, 5]);
    expect(distributionSupport('Beta', [2, 3])).toEqual([0, 1]);
    expect(distributionSupport('TNormal', [0, 1, 0, 1e30])).toEqual([0, Infinity]);
    expect(distributionSupport('Arithmetic', [])).toEqual([-Infinity, Infinity]);
  });
});

describe('the bars of a law', () => {
  it('counts a whole number on an edge in the upper bin', () => {
    const upTo4 = lawMassBetween('Poisson', [4], 0, 4);
    expect(masses('Poisson', [4], [0, 5, Infinity])![0]).toBeCloseTo(upTo4, 6);
    expect(lawMassBetween('Poisson', [4], 5, 5)).toBeCloseTo(height('Poisson', 5, 4), 12);
  });

  it('shows a law that is much narrower than its bin, and huge ones at once', () => {
    expect(masses('Normal', [0.5, 1e-12], [0, 0.3, 0.7, 1])).toEqual([0, 1, 0]);
    // The mass at 1e9 itself belongs to the upper bin, which is why the lower one stays just under
    // one half.
    expect(masses('Poisson', [1e9], [0, 1e9, Infinity])).toEqual([0.499996, 0.500004]);
    expect(lawCurve('Poisson', [1e9])!.points.length).toBeLessThan(210);
  });

  it('refuses edges that don’t rise and what is no law', () => {
    expect([
      masses('Normal', [0, 1], [0, 1, 1]),
      masses('Arithmetic', [1], [0, 1]),
      masses('Normal', [0, Number.NaN], [0, 1]),
    ]).toEqual([undefined, undefined, undefined]);
  });

  it('keeps what lies in a window, also of an open bin', () => {
    const within = (window: [number, number], edges: number[], name = 'Normal', params = [9, 1]) =>
      lawBinMasses(name, params, edges, window)?.map(({ mass }) => Number(mass.toFixed(4)));
    // (Φ(1) − Φ(0.5)) / (1 − Φ(0.5))
    expect(within([9.5, 20], [0, 10, 20])).toEqual([0.4858, 0.5142]);
    // The window keeps the upper half of the law, so 9 to 10 holds 0.3413 / 0.5 of it.
    expect(within([9, 14], [-Infinity, 8, 10, Infinity])).toEqual([0, 0.6827, 0.3173]);
    expect(within([30, 40], [0, 10])).toEqual([0]);
    // 1 and 2 remain, with 4 and 8 parts.
    expect(within([1, 2], [0, 2, 5], 'Poisson', [4])).toEqual([0.3333, 0.6667]);
  });
});

describe('the curve of a law', () => {
  it('stops where the law does', () => {
    const { points } = lawCurve('Uniform', [0, 10])!;
    expect(points[0]!.x).toBeCloseTo(0, 9);
    expect(points.at(-1)!.x).toBeCloseTo(10, 9);
    // Both end points must have density too: where the scan starts outside the support, the
    // bisection returns its inner side.
    expect(points.every(({ y }) => y === 0.1)).toBe(true);
  });

  it('draws an impossible law as a flat line over its range', () => {
    const { points } = lawCurve('Normal', [0, -1])!;
    // No height is positive here, so `visibleRange` falls back to the whole plot range.
    expect(points.every(({ y }) => y === 0)).toBe(true);
  });
});
