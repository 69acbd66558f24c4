/*
 * Links React's view of the model's problems to a calculator that is set up once, at mount. Refs
 * carry the newest blocking state in and the restart function out.
 */
import { useEffect, useRef } from 'react';
import { useModelProblems } from '../../calculation/problems/useModelProblems';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { calculateAfterChanges } from './autoCalculation';

/** Calculates a small model after each change, while the user wants that. Draws nothing. */
export function AutoCalculator() {
  const problems = useModelProblems();
  const blocking = useRef(problems.blocking);
  const restart = useRef(() => {});
  // At mount this runs before the effect below, so it calls the empty placeholder; later changes
  // restart the real calculator.
  useEffect(() => {
    blocking.current = problems.blocking;
    restart.current();
  }, [problems]);
  useEffect(() => {
    const calculation = calculateAfterChanges({
      isBlocked: () => blocking.current,
      calculate: () => calculateCommand({ auto: true }),
    });
    restart.current = calculation.restart;
    return calculation.stop;
  }, []);
  return null;
}
