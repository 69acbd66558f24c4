/*
 * Tries the factor model on a table of 32 cars and 11 variables. One test compares the
 * maximum-likelihood fit of two factors with reference figures. The other draws from the posterior
 * of a single factor and holds the draws against the classical loadings of the same spec. Fixed
 * seeds make the draws repeatable.
 */
import { expect, test } from 'vitest';
import type { MultivariateSpec } from '../../../common/document/learningTypes';
import { randomStream } from '../../numeric/random';
import { neverStop } from '../../work/stop';
import { factorModel } from './factorModel';

/** Road tests of 32 cars: Motor Trend (1974), data set "mtcars" of R. Half of the figures fall as the others rise. */
const variables = ['mpg', 'cyl', 'disp', 'hp', 'drat', 'wt', 'qsec', 'vs', 'am', 'gear', 'carb'];
/**
 * One row for each car, its cells in the order of `variables`. No cell is missing, so all 32 rows
 * count, well above the 13 that 11 variables need.
 */
const table = [
  [21, 6, 160, 110, 3.9, 2.62, 16.46, 0, 1, 4, 4],
  [21, 6, 160, 110, 3.9, 2.875, 17.02, 0, 1, 4, 4],
  [22.8, 4, 108, 93, 3.85, 2.32, 18.61, 1, 1, 4, 1],
  [21.4, 6, 258, 110, 3.08, 3.215, 19.44, 1, 0, 3, 1],
  [18.7, 8, 360, 175, 3.15, 3.44, 17.02, 0, 0, 3, 2],
  [18.1, 6, 225, 105, 2.76, 3.46, 20.22, 1, 0, 3, 1],
  [14.3, 8, 360, 245, 3.21, 3.57, 15.84, 0, 0, 3, 4],
  [24.4, 4, 146.7, 62, 3.69, 3.19, 20, 1, 0, 4, 2],
  [22.8, 4, 140.8, 95, 3.92, 3.15, 22.9, 1, 0, 4, 2],
  [19.2, 6, 167.6, 123, 3.92, 3.44, 18.3, 1, 0, 4, 4],
  [17.8, 6, 167.6, 123, 3.92, 3.44, 18.9, 1, 0, 4, 4],
  [16.4, 8, 275.8, 180, 3.07, 4.07, 17.4, 0, 0, 3, 3],
  [17.3, 8, 275.8, 180, 3.07, 3.73, 17.6, 0, 0, 3, 3],
  [15.2, 8, 275.8, 180, 3.07, 3.78, 18, 0, 0, 3, 3],
  [10.4, 8, 472, 205, 2.93, 5.25, 17.98, 0, 0, 3, 4],
  [10.4, 8, 460, 215, 3, 5.424, 17.82, 0, 0, 3, 4],
  [14.7, 8, 440, 230, 3.23, 5.345, 17.42, 0, 0, 3, 4],
  [32.4, 4, 78.7, 66, 4.08, 2.2, 19.47, 1, 1, 4, 1],
  [30.4, 4, 75.7, 52, 4.93, 1.615, 18.52, 1, 1, 4, 2],
  [33.9, 4, 71.1, 65, 4.22, 1.835, 19.9, 1, 1, 4, 1],
  [21.5, 4, 120.1, 97, 3.7, 2.465, 20.01, 1, 0, 3, 1],
  [15.5, 8, 318, 150, 2.76, 3.52, 16.87, 0, 0, 3, 2],
  [15.2, 8, 304, 150, 3.15, 3.435, 17.3, 0, 0, 3, 2],
  [13.3, 8, 350, 245, 3.73, 3.84, 15.41, 0, 0, 3, 4],
  [19.2, 8, 400, 175, 3.08, 3.845, 17.05, 0, 0, 3, 2],
  [27.3, 4, 79, 66, 4.08, 1.935, 18.9, 1, 1, 4, 1],
  [26, 4, 120.3, 91, 4.43, 2.14, 16.7, 0, 1, 5, 2],
  [30.4, 4, 95.1, 113, 3.77, 1.513, 16.9, 1, 1, 5, 2],
  [15.8, 8, 351, 264, 4.22, 3.17, 14.5, 0, 1, 5, 4],
  [19.7, 6, 145, 175, 3.62, 2.77, 15.5, 0, 1, 5, 6],
  [15, 8, 301, 335, 3.54, 3.57, 14.6, 0, 1, 5, 8],
  [21.4, 4, 121, 109, 4.11, 2.78, 18.6, 1, 1, 4, 2],
];
const cars = { variables, table, factors: 2 } as MultivariateSpec;

test('measurements that run against each other have the loadings of the textbook', () => {
  const { terms, fitStats, failures } = factorModel.classical!(cars);
  const estimate = (id: string) => terms.find((term) => term.id === id)!.estimate;
  expect(failures).toEqual([]);
  // As `factanal` finds them.
  expect(fitStats!.logLik).toBeCloseTo(-615.97, 2);
  // Communalities do not change when factors are turned or mirrored, so they can be compared
  // between programs that settle the loadings differently.
  expect(estimate('communality_mpg')).toBeCloseTo(0.833, 3);
  expect(estimate('communality_carb')).toBeCloseTo(0.614, 3);
});

// With one factor, reversing all loadings at once leaves the likelihood as it was. Draws that
// mixed both directions would average out near 0.
test('the sign of what they share is learned for all of them together', () => {
  const single = { ...cars, factors: 1 };
  const { terms } = factorModel.classical!(single);
  const posterior = factorModel.posterior!(single, {
    ...{ random: randomStream({ seed: 1 }), stop: neverStop },
    ...{ found: new Map(), inputs: new Map() },
  })!;
  const { columns } = posterior.draw(500, randomStream({ seed: 2 }));
  for (const name of ['mpg', 'disp', 'drat']) {
    const id = `l_${name}_1`;
    const { estimate } = terms.find((term) => term.id === id)!;
    // Dividing by the estimate puts loadings of either sign on one scale: a draw equal to the
    // estimate gives 1, its mirror image -1.
    const draws = Array.from(columns.get(id)!, (draw) => draw / estimate);
    const mean = draws.reduce((sum, draw) => sum + draw, 0) / draws.length;
    expect(Math.abs(mean - 1), name).toBeLessThan(0.2);
    // No draw may have the sign opposite to the estimate, so a single mirrored one fails the test.
    expect(draws.filter((draw) => draw < 0).length, name).toBe(0);
  }
});
