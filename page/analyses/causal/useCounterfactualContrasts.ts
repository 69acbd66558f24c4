import { isFiniteNumber } from '../../kit/text/displayNumbers';
import { useEngineEvaluate } from '../../tables/laws/engineEvaluation';
import {
  type CounterfactualRead,
  distributionContrasts,
  evaluateRequests,
  exceedanceContrast,
  readEvaluateAnswer,
} from './counterfactualEffects';

/** The contrasts of both worlds, with the figures that only the engine can read of their laws. */
export function useCounterfactualContrasts(read: CounterfactualRead, integer: boolean, typed: string) {
  const first = distributionContrasts(read, integer).quantiles.find(({ tau }) => tau === 0.5)?.factual;
  const threshold = [typed.trim() ? Number(typed) : undefined, first].find(isFiniteNumber);
  const [before, after] = [read.factualOutcome, read.counterfactualOutcome].map((law) =>
    evaluateRequests(law, threshold),
  );
  const factual = useEngineEvaluate(before?.subject, before?.requests);
  const counterfactual = useEngineEvaluate(after?.subject, after?.requests);
  const states = [factual, counterfactual];
  const more = { factual: readEvaluateAnswer(factual), counterfactual: readEvaluateAnswer(counterfactual) };
  return {
    contrasts: distributionContrasts(read, integer, more),
    threshold,
    exceedance: threshold === undefined ? null : exceedanceContrast(read, threshold, integer, more),
    pending: states.some(({ status }) => status === 'pending'),
    unavailable: states.some(({ status }) => status === 'unavailable'),
    error: states.flatMap((state) => (state.status === 'error' ? [state.message] : []))[0],
  };
}
