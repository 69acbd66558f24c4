import type {
  ElicitationFitRequest,
  FitAnswer,
  FittedAnswer,
} from '../../common/routes/elicitationRouteTypes';
import { contradictions, errorOf, HELD, logit, openShares, trueStateOf } from './expertAnswers';

/** Answers as the fits of nodes with named states read them. */
export interface ShareAnswers {
  answers: FitAnswer[];
  shares: number[][];
  /** Standard errors of log-odds. */
  errors: number[];
  trueState: number;
}

export function readShares({ child, answers }: ElicitationFitRequest): ShareAnswers {
  const usable = answers.filter(
    ({ probabilities }) =>
      probabilities?.length === child.states?.length && probabilities!.some((share) => share > 0),
  );
  return {
    answers: usable,
    shares: openShares(usable),
    errors: usable.map(shareError),
    trueState: trueStateOf(child),
  };
}

/** An answer is a measurement of log-odds; a stated range says better than a word how good it is. */
function shareError(answer: FitAnswer) {
  const [low, high] = (answer.range ?? []).map((share) => logit(Math.min(0.999, Math.max(0.001, share))));
  // Nine in ten of all cases lie within so many standard errors.
  return high > low ? (high - low) / 3.29 : errorOf(answer);
}

/** Of a whole number out of 100 half a case is rounding. */
const HALF_A_CASE = 0.005;

/** How far a fit is from each answer. `isHeld`: another measure than the odds. */
export function judgeShares(
  { answers, errors, trueState }: ShareAnswers,
  fittedAt: (answer: FitAnswer) => number[] | undefined,
  isHeld?: (said: number[], fitted: number[]) => boolean,
): FittedAnswer[] {
  return answers.flatMap((answer, i) => {
    const probabilities = fittedAt(answer);
    if (!probabilities) return [];
    const said = saidShares(answer);
    const distances = probabilities.map((fitted, s) => oddsOff(said[s], fitted) / errors[i]);
    const residual = distances.reduce((a, b) => (Math.abs(b) > Math.abs(a) ? b : a));
    const [low, high] = answer.range ?? [];
    const held =
      low !== undefined && high !== undefined
        ? probabilities[trueState] >= low - 1e-6 && probabilities[trueState] <= high + 1e-6
        : (isHeld?.(said, probabilities) ?? Math.abs(residual) <= HELD);
    return [{ id: answer.id, fitted: { probabilities }, outside: !held, residual }];
  });
}

function saidShares({ probabilities = [] }: FitAnswer) {
  const sum = probabilities.reduce((a, b) => a + b, 0);
  return probabilities.map((share) => share / sum);
}

/** By how much the log-odds of what was said are above the fitted ones. */
function oddsOff(said: number, fitted: number) {
  const isWhole = Math.abs(said * 100 - Math.round(said * 100)) < 1e-6;
  const free = isWhole ? HALF_A_CASE : 0;
  const nearest = Math.min(said + free, Math.max(said - free, fitted));
  const [from, to] = [nearest, fitted].map((share) => logit(Math.min(1 - 1e-9, Math.max(1e-9, share))));
  return from - to;
}

export function shareContradictions({ answers }: ShareAnswers, { parents }: ElicitationFitRequest) {
  return contradictions(answers, parents, (a, b) =>
    a.probabilities!.some((share, s) => Math.abs(share - b.probabilities![s]) > 1e-6),
  );
}
