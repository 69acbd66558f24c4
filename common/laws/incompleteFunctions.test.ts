/*
 * Checks the Gamma, Beta, normal and Student shares against reference values, at the ends of their
 * ranges and far out in the tails. Small results are divided by the expected value, because
 * `toBeCloseTo` compares absolute differences and would accept 0 for a tiny tail.
 */
import { expect, it } from 'vitest';
import { regularizedBetaI, regularizedGammaP, regularizedGammaQ, studentTail } from './incompleteFunctions';
import { complementaryErf, standardNormalCdf, standardNormalQuantile } from './standardNormal';

// Values worked out to 30 digits by other means: series with long numbers, and integration.
it.each([
  [0.001, 2.5, 2.4958396645787213e-5],
  [3, 0.1, 0.9998453469297354],
  [100, 130, 0.002750408367306526],
  [1e4, 10300, 0.0014704948963856813],
  [1e9, 1e9 + 1e5, 7.829561619583269e-4],
])('keeps the digits of the Gamma law’s upper tail: shape %d beyond %d', (a, x, tail) => {
  expect(regularizedGammaQ(a, x) / tail).toBeCloseTo(1, 11);
  expect(regularizedGammaP(a, x)).toBeCloseTo(1 - tail, 14);
});

// The first three rows reach the continued fraction; the last has both shapes above 200 and a
// place near the peak, so it takes the expansion.
it.each([
  [2, 3, 0.25, 0.26171875],
  [0.01, 5, 0.001, 0.9527958800070773],
  [10, 1e6, 4e-6, 0.008132586813968948],
  [3e5, 7e5, 0.2985, 5.262416910636799e-4],
])('keeps the digits of the Beta law’s lower tail: shapes %d, %d up to %d', (a, b, x, share) => {
  expect(regularizedBetaI(a, b, x) / share).toBeCloseTo(1, 11);
  // Hands over x itself as the complement, since 1 − (1 − x) would lose digits of 4e-6.
  expect(regularizedBetaI(b, a, 1 - x, x)).toBeCloseTo(1 - share, 13);
});

it('gives the ends of the shares as they are', () => {
  expect([regularizedGammaP(2, 0), regularizedGammaP(2, Infinity), regularizedGammaP(0, 1)]).toEqual([
    0, 1, 1,
  ]);
  expect([regularizedBetaI(2, 3, -1), regularizedBetaI(2, 3, 2)]).toEqual([0, 1]);
  // At 27.5 the true value is below the smallest number a double can hold, hence exactly 0.
  expect([complementaryErf(0), complementaryErf(27.5), complementaryErf(-28)]).toEqual([1, 0, 2]);
});

it('knows the normal and Student’s tails', () => {
  expect(standardNormalCdf(-30) / 4.906713927148187e-198).toBeCloseTo(1, 12);
  expect(standardNormalCdf(1.96)).toBeCloseTo(0.9750021048517795, 15);
  expect(standardNormalQuantile(1e-20)).toBeCloseTo(-9.26234008979841, 12);
  // 1 − 1e-20 rounds to 1, so only the second argument still tells how far out the place is.
  expect(standardNormalQuantile(1, 1e-20)).toBeCloseTo(9.26234008979841, 12);
  // With one degree of freedom the law is Cauchy's, whose tail has this closed form.
  expect(studentTail(2, 1)).toBeCloseTo(0.5 - Math.atan(2) / Math.PI, 15);
  // From ν = 20 on another formula takes over.
  expect(studentTail(2, 20 + 1e-9) / studentTail(2, 20)).toBeCloseTo(1, 9);
});
