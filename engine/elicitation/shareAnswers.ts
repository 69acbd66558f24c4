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
  /** Rare chances count by their odds. One curve for all grades of a ranked node can't follow them. */
  followsRare: boolean;
}

export function readShares({ child, answers }: ElicitationFitRequest): ShareAnswers {
  const trueState = trueStateOf(child);
  const followsRare = child.type !== 'Ranked';
  const usable = answers.filter(
    ({ probabilities }) =>
      probabilities?.length === child.states?.length && probabilities!.some((share) => share > 0),
  );
  const shares = usable.map(({ probabilities }) => openShares(probabilities!));
  return {
    answers: usable,
    shares,
    weights: usable.map((answer, i) => {
      const weight = shareWeight(answer, shares[i], trueState);
      return answer.range || !followsRare ? weight : Math.max(weight, casesBehind(answer));
    }),
    trueState,
    followsRare,
  };
}

/** Who names a rare chance knows it at least within a factor of e, down to one that nobody can judge. */
function casesBehind(answer: FitAnswer) {
  const rarest = Math.min(...saidShares(answer).filter((share) => share > 0));
  return isCertain(rarest) ? 0 : 1 / Math.max(1e-5, rarest * (1 - rarest));
}

/** Odds so many times off are another chance, however rare it is. */
const FAR_ODDS = 3;

/** Whether the table has about what the expert said; a rare chance must not double either, but "none" may become rare. */
export function isNearShares(answer: FitAnswer, fitted: number[]): boolean {
  return saidShares(answer).every(
    (p, s) =>
      Math.abs(fitted[s] - p) <= 0.005 + 0.3 * p * (1 - p) &&
      (isCertain(p) || Math.abs(logit(fitted[s]) - logit(p)) < Math.LN2),
  );
}

function saidShares({ probabilities = [] }: FitAnswer) {
  const sum = probabilities.reduce((a, b) => a + b, 0);
  return probabilities.map((share) => share / sum);
}

const isCertain = (p: number) => p <= 0 || p >= 1;

/** How far a fit is from each answer. */
export function judgeShares(
  { answers, shares, weights, trueState, followsRare }: ShareAnswers,
  fittedAt: (answer: FitAnswer) => number[] | undefined,
): FittedAnswer[] {
  return answers.flatMap((answer, i) => {
    const probabilities = fittedAt(answer);
    if (!probabilities) return [];
    const said = saidShares(answer);
    let residual = 0;
    let difference = 0;
    let isOtherChance = false;
    probabilities.forEach((fitted, s) => {
      const stated = shares[i][s];
      const error = 1 / Math.sqrt(weights[i] * stated * (1 - stated));
      const moved = logit(stated) - logit(Math.min(1 - 1e-9, Math.max(1e-9, fitted)));
      if (Math.abs(moved / error) > Math.abs(residual)) residual = moved / error;
      difference = Math.max(difference, Math.abs(stated - fitted));
      // What was said never or always to happen may be rare or usual, but no more than that.
      isOtherChance ||= isCertain(said[s])
        ? Math.abs(said[s] - fitted) > 0.1
        : Math.abs(moved) > Math.log(FAR_ODDS) && Math.abs(stated - fitted) > 0.005;
    });
    const [low, high] = answer.range ?? [];
    const outside =
      low !== undefined && high !== undefined
        ? probabilities[trueState] < low - 1e-6 || probabilities[trueState] > high + 1e-6
        : (followsRare && isOtherChance) || (difference > 0.05 && Math.abs(residual) > 2);
    return [{ id: answer.id, fitted: { probabilities }, outside, residual }];
  });
}

export function shareContradictions({ answers }: ShareAnswers, { parents }: ElicitationFitRequest) {
  return contradictions(answers, parents, (a, b) =>
    a.probabilities!.some((share, s) => Math.abs(share - b.probabilities![s]) > 1e-6),
  );
}
