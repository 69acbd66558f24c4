/*
 * Checks on one small series that both ways of carrying typed regressors over a change of data
 * come to the same outcome.
 */
import { expect, test } from 'vitest';
import type { LearningConstruct, SeriesSpec } from '../../../common/document/learningTypes';
import { withCaseTypedSince, withTypedFuture } from './typedFuture';

test('a regressor typed for a coming month stays when the data change another one of that month', () => {
  const built = {
    ...{ model: 'localLevel', covariates: ['price', 'staff'], series: [{ y: 1, x: [1, 1] }] },
    future: [
      [4, 8],
      [5, 9],
    ],
  } as unknown as SeriesSpec;
  const typed = [
    [40, 8],
    [5, 9],
  ];
  const now = { ...built, future: typed, futureInputs: { x2_at_2: 'Normal(9, 1)' } };
  // The data change staff in step 1 (8 to 7) and price in step 2 (5 to 6), so the typed 40 and the
  // expression for staff in step 2 must outlast them.
  const changed = [
    [4, 7],
    [6, 9],
  ];
  const next = { ...built, future: changed };
  const both = {
    future: [
      [40, 7],
      [6, 9],
    ],
    futureInputs: { x2_at_2: 'Normal(9, 1)' },
  };
  expect(withTypedFuture(next, { before: built, now })).toMatchObject(both);
  const construct = { id: 'c', group: '', kind: 'timeSeries', spec: built } as LearningConstruct;
  expect(withCaseTypedSince(next, construct, now)).toMatchObject(both);
});
