/*
 * Checks how steps are gathered into runs, from regime numbers and from probabilities.
 */
import { expect, test } from 'vitest';
import { regimeRunsFromNumbers, regimeRunsFromProbabilities } from './regimeRuns';

test('steps in the same regime make one run; of equally likely regimes the first counts', () => {
  // Four steps but three labels: the last step is named by its place, "4".
  expect(regimeRunsFromNumbers([1, 1, 2, 1], ['2020', '2021', '2022'])).toEqual([
    { regime: 1, from: '2020', to: '2021', length: 2 },
    { regime: 2, from: '2022', to: '2022', length: 1 },
    { regime: 1, from: '4', to: '4', length: 1 },
  ]);
  // The first row is a tie and gives regime 1, the second gives 2.
  const runs = regimeRunsFromProbabilities(
    [
      [0.5, 0.5],
      [0.2, 0.8],
    ],
    [],
  );
  expect(runs.map(({ regime }) => regime)).toEqual([1, 2]);
});
