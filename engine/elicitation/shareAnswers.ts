import type {
  ElicitationFitRequest,
  FitAnswer,
  FittedAnswer,
} from '../../common/routes/elicitationRouteTypes';
import { contradictions, logit, openShares, shareWeight, trueStateOf } from './answers';

/** Answers as the fits of nodes with named states read them. */
export interface ShareAnswers {
  answers: FitAnswer[];
  shares: number[][];
  weights: number[];
  trueState: number;
}

export function readShares({ child, answers }: ElicitationFitRequest): ShareAnswers {
  const trueState = trueStateOf(child);
  const usable = answers.filter(
    ({ probabilities }) =>
      probabilities?.length === child.states?.length && probabilities!.some((share) => share > 0),
  );
  const shares = usable.map(({ probabilities }) => openShares(probabilities!));
  return {
    answers: usable,
    shares,
    weights: usable.map((answer, i) => shareWeight(answer, shares[i], trueState)),
    trueState,
  };
}

/** How far a fit is from each answer. */
export function judgeShares(
  { answers, shares, weights, trueState }: ShareAnswers,
  fittedAt: (answer: FitAnswer) => number[] | undefined,
): FittedAnswer[] {
  return answers.flatMap((answer, i) => {
    const probabilities = fittedAt(answer);
    if (!probabilities) return [];
    let residual = 0;
    let difference = 0;
    probabilities.forEach((fitted, s) => {
      const stated = shares[i][s];
      const error = 1 / Math.sqrt(weights[i] * stated * (1 - stated));
      const distance = (logit(stated) - logit(Math.min(1 - 1e-9, Math.max(1e-9, fitted)))) / error;
      if (Math.abs(distance) > Math.abs(residual)) residual = distance;
      difference = Math.max(difference, Math.abs(stated - fitted));
    });
    const [low, high] = answer.range ?? [];
    const outside =
      low !== undefined && high !== undefined
        ? probabilities[trueState] < low - 1e-6 || probabilities[trueState] > high + 1e-6
        : difference > 0.05 && Math.abs(residual) > 2;
    return [{ id: answer.id, fitted: { probabilities }, outside, residual }];
  });
}

export function shareContradictions({ answers }: ShareAnswers, { parents }: ElicitationFitRequest) {
  return contradictions(answers, parents, (a, b) =>
    a.probabilities!.some((share, s) => Math.abs(share - b.probabilities![s]) > 1e-6),
  );
}
