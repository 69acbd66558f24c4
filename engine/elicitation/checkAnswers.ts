import type {
  ElicitationFitRequest,
  FitAnswer,
  FittedAnswer,
  FittedFigures,
} from '../../common/routes/elicitationRouteTypes';
import { movedFactors } from './answers';
import type { CaseFit } from './caseFit';
import type { Parts } from './design';
import { suggestionsFor } from './suggestions';

interface FitMethod {
  /** `like`: a fit whose kind of curve this one takes. */
  fitTo(request: ElicitationFitRequest, like?: CaseFit): CaseFit;
  judge(answer: FitAnswer, fitted: FittedFigures): FittedAnswer;
  /** Whether the fit moved the answer only a little. */
  isNear(answer: FitAnswer, fitted: FittedFigures): boolean;
}

export interface CheckedFit {
  fit: CaseFit;
  /** Answers that it does not hold. */
  missed: number;
  /** Squared standard errors of the answers that it follows. */
  misfit: number;
}

/**
 * The fit of all answers. Where it would have to move some of them far, checks that the others clearly contradict are
 * left out: averaged with them, a contradiction would change every column a little and show in none. So what was said
 * of single changes holds, and the check is told.
 */
export function fitWithChecks(
  request: ElicitationFitRequest,
  parts: Parts | undefined,
  { fitTo, judge, isNear }: FitMethod,
): CheckedFit {
  const { answers } = request;
  const whole = fitTo(request);
  const checks = answers.filter((answer) => isCheck(answer, request, parts));
  const byId = new Map(answers.map((answer) => [answer.id, answer]));
  if (!checks.length || whole.answers.every(({ id, fitted }) => isNear(byId.get(id)!, fitted)))
    return checkedFit(whole);
  const others = fitTo({ ...request, answers: answers.filter((answer) => !checks.includes(answer)) }, whole);
  const leftOut = checks.filter((answer) => {
    const expected = others.figures(answer.config);
    return !isSure(answer) && expected && judge(answer, expected).outside;
  });
  if (!leftOut.length) return checkedFit(whole);

  // What is contradicted has no say in the kind of curve either.
  const followed = fitTo({ ...request, answers: answers.filter((answer) => !leftOut.includes(answer)) });
  const told = leftOut.map((answer) => {
    const fitted = followed.figures(answer.config) ?? others.figures(answer.config)!;
    return { ...judge(answer, fitted), outside: true };
  });
  const judged = new Map([...followed.answers, ...told].map((each) => [each.id, each]));
  const suggestions = [...suggestionsFor(request, told, parts), ...followed.suggestions];
  const { misfit } = checkedFit(followed);
  const fit = {
    ...followed,
    answers: answers.flatMap(({ id }) => judged.get(id) ?? []),
    suggestions: suggestions.filter(
      ({ message }, i) => suggestions.findIndex((each) => each.message === message) === i,
    ),
  };
  return { ...checkedFit(fit), misfit };
}

function checkedFit(fit: CaseFit): CheckedFit {
  return {
    fit,
    missed: fit.answers.filter(({ outside }) => outside).length,
    misfit: fit.answers.reduce((sum, { residual }) => sum + residual * residual, 0),
  };
}

/** Two ways that both meet every answer differ by no more. */
const ROUNDING = 1e-9;

/** Which of two ways of putting effects together the answers speak for; where they say nothing, the first. */
export function betterFit(first: CheckedFit, second: CheckedFit): CheckedFit {
  if (first.missed !== second.missed) return first.missed < second.missed ? first : second;
  return second.misfit < first.misfit - ROUNDING ? second : first;
}

/** Whether the answer only repeats what others say of its factors one by one, or of another part of the table. */
function isCheck(
  { config, role }: FitAnswer,
  { parents, interactions = [] }: ElicitationFitRequest,
  parts?: Parts,
) {
  const moved = movedFactors(config, parents).filter(({ id }) => !parts?.by.includes(id));
  if (moved.length < 2) return !!parts && role === 'check';
  const [first, second] = moved;
  return (
    moved.length > 2 ||
    !interactions.some((pair) => pair.parents.includes(first.id) && pair.parents.includes(second.id))
  );
}

/** A range so narrow, of a probability, says that the others are to give way. */
const SURE = 0.05;

function isSure({ confidence, range }: FitAnswer) {
  return confidence === 'high' || (!!range && range[1] - range[0] <= SURE);
}
