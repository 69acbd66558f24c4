import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { calculateStep, SEED } from './calculateStep';
import type { Calculation } from './pointLikelihoods';

/** Runs with random numbers of their own: how they differ tells the error. */
const RUNS = 4;

/** How well a dynamic network foretells its time table: the logarithm of the probability of all its values. */
export async function stepEvidence(
  step: DbnStepPlan,
  calculation: Calculation,
): Promise<{ logEvidence: number; logEvidenceSe?: number; exact: boolean }> {
  // What comes after the table says nothing of it.
  const plan = { ...step, horizon: 0, forecastNodes: [] };
  const answer = await calculateStep(plan, {}, undefined, calculation);
  const { logEvidence = 0, logEvidenceSe: inputError = 0, exact } = answer;
  if (/^exact(;|$)/.test(String(exact))) return { logEvidence, exact: true };
  const logs = [logEvidence];
  const given = { ...plan, inputErrors: undefined };
  for (let run = 1; run < RUNS; run++) {
    const { logEvidence: next = 0 } = await calculateStep(
      given,
      { seed: SEED + run },
      undefined,
      calculation,
    );
    logs.push(next);
  }
  const highest = Math.max(...logs);
  const shares = logs.map((log) => Math.exp(log - highest));
  const mean = shares.reduce((sum, share) => sum + share, 0) / RUNS;
  const squares = shares.reduce((sum, share) => sum + (share - mean) ** 2, 0);
  return {
    logEvidence: highest + Math.log(mean),
    logEvidenceSe: Math.hypot(inputError, Math.sqrt(squares / (RUNS - 1) / RUNS) / mean),
    exact: false,
  };
}
