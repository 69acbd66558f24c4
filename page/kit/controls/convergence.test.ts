/*
 * Checks steps by logarithmic distance: 0.003 lies 0.18 from 0.002 but 0.22 from 0.005, while 40
 * and 1e-9 land on the ladder's ends.
 */
import { expect, test } from 'vitest';
import { CONVERGENCE_LADDER, formatConvergence, nearestConvergenceStep } from './convergence';

test('a value between two steps goes to the nearer by magnitude, and is written without an exponent', () => {
  const step = (value: number) => CONVERGENCE_LADDER[nearestConvergenceStep(value)];
  expect([0.003, 0.004, 0, 40, 1e-9].map(step)).toEqual([0.002, 0.005, 0.01, 1, 0.00001]);
  expect([0.003, 0.00001, 100, 1e-7, 0].map(formatConvergence)).toEqual([
    '0.003',
    '0.00001',
    '100',
    '1e-7',
    '',
  ]);
});
