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
}

/**
 * The fit of all answers but for checks that the others clearly contradict. Averaged with them, a contradiction would
 * change every column a little and show in none; so what was said of single changes holds, and the check is told.
 */
export function fitWithChecks(
  request: ElicitationFitRequest,
  parts: Parts | undefined,
  { fitTo, judge }: FitMethod,
): CaseFit {
  const { answers } = request;
  const whole = fitTo(request);
  const checks = answers.filter((answer) => isCheck(answer, request, parts));
  if (!checks.length) return whole;
  const others = fitTo({ ...request, answers: answers.filter((answer) => !checks.includes(answer)) }, whole);
  const contradicted = checks.filter((answer) => {
    const expected = others.figures(answer.config);
    // However sure the expert is, the difference is the same.
    const { range: _, confidence: __, ...plain } = answer;
    return expected && judge(plain, expected).outside;
  });
  if (!contradicted.length) return whole;

  const leftOut = contradicted.filter((answer) => !isSure(answer));
  // What is contradicted has no say in the kind of curve either.
  const followed = leftOut.length
    ? fitTo({ ...request, answers: answers.filter((answer) => !leftOut.includes(answer)) })
    : whole;
  const told = new Map(
    contradicted.map((answer) => {
      const fitted = followed.figures(answer.config) ?? others.figures(answer.config)!;
      return [answer.id, { ...judge(answer, fitted), outside: true }];
    }),
  );
  const judged = new Map([...followed.answers.map((each) => [each.id, each] as const), ...told]);
  const suggestions = [...suggestionsFor(request, [...told.values()], parts), ...followed.suggestions];
  return {
    ...followed,
    answers: answers.flatMap(({ id }) => judged.get(id) ?? []),
    suggestions: suggestions.filter(
      ({ message }, i) => suggestions.findIndex((each) => each.message === message) === i,
    ),
  };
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
