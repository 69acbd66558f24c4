import { askedFigures } from '../../../common/results/askedFigures';
import { type NodeKind, type StoredResult, storedDistribution } from '../../../common/results/distribution';
import type { EvaluationRequests } from '../../../common/routes/analysisRouteTypes';
import { type EvaluationState, useEngineEvaluate } from './engineEvaluation';

type Requests = Omit<EvaluationRequests, 'curve'>;

/** Figures of a stored result: the engine reads them from an exact law, every other result tells them at once. */
export function useDistribution(
  result: StoredResult | null | undefined,
  node: NodeKind,
  requests: Requests,
): EvaluationState {
  const { summaryStatistics } = result ?? {};
  const exact = useEngineEvaluate(summaryStatistics?.exactForm && { summaryStatistics }, requests);
  if (!result || summaryStatistics?.exactForm) return exact;
  const law = storedDistribution(result, node);
  return law ? { status: 'done', results: askedFigures(law, requests) } : { status: 'idle' };
}
