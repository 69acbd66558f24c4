import { entryOf } from '../../common/document/entryOf';
import type {
  ElicitationCase,
  ElicitationFitRequest,
  FitAnswer,
  FittedFigures,
  NextQuestion,
} from '../../common/routes/elicitationRouteTypes';
import { type CaseFit, expectedSign } from './caseFit';
import { askedValues, isDiscrete, referenceCase } from './design';
import { caseKey, movedFactors } from './expertAnswers';
import { saysNever } from './familyLaw';
import { fitCases } from './fit';

/** A difference that matters, in shares or as a ratio of typical values. */
const SHARE = 0.1;
const RATIO = 1.5;

/** The case of two factors in which the answers would allow another table, where that matters. */
export function undecidedCase(request: ElicitationFitRequest): NextQuestion | undefined {
  const { child, model, parents } = request;
  if (child.type === 'Ranked' || (model.link ?? 'auto') !== 'auto' || parents.length < 2) return undefined;
  const fit = fitCases(request);
  if (fit.status === 'underdetermined' || fit.status === 'infeasible') return undefined;
  const others = (fit.others ?? []).flatMap((other) => widestCase(request, fit, other) ?? []);
  const [widest] = others.sort((a, b) => b.difference - a.difference);
  const found = [hiddenCase(request, fit), widest].find((each) => each && each.difference > 1);
  return found && { config: found.config, undecided: found.undecided };
}

interface ComparedCase extends Required<NextQuestion> {
  /** Above 1 it matters. */
  difference: number;
}

/**
 * Where there is nothing to lower, nothing shows: a factor that changes nothing in the usual case is asked about beside
 * the strongest cause.
 */
function hiddenCase(request: ElicitationFitRequest, fit: CaseFit): ComparedCase | undefined {
  const { parents, answers, constraints = [] } = request;
  const usual = fit.figures(referenceCase(parents));
  const told = answers.map((answer) => ({ answer, moved: movedFactors(answer.config, parents) }));
  const alone = told.filter(({ moved }) => moved.length === 1);
  const isNone = told.some(({ answer, moved }) => !moved.length && saysNothing(answer));
  if (!usual || !alone.length || !isNone) return undefined;
  const strengthOf = ({ answer }: (typeof told)[number]) =>
    differenceOf(usual, fit.figures(answer.config) ?? usual);
  const strongest = alone.reduce((a, b) => (strengthOf(b) > strengthOf(a) ? b : a));
  const hidden = alone.find((each) => {
    const { answer, moved } = each;
    const [{ id }] = moved;
    const said = constraints.find(({ parent }) => parent === id);
    const raises = said && expectedSign(said, moved[0], answer.config) > 0;
    const isShown = told.some(
      ({ answer: { config }, moved: both }) =>
        both.length === 2 && entryOf(config, id) === entryOf(answer.config, id),
    );
    return saysNothing(answer) && strengthOf(each) < 0.01 && !isShown && !raises;
  });
  if (!hidden) return undefined;
  const [{ id }] = hidden.moved;
  const config = { ...strongest.answer.config, [id]: hidden.answer.config[id] };
  return comparedCase(config, fit.figures(config), usual);
}

/** Whether one state is certain, or there is none at all. */
function saysNothing(answer: FitAnswer) {
  const { probabilities } = answer;
  return probabilities ? probabilities.filter((share) => share > 0).length === 1 : saysNever(answer);
}

/** The case of two factors that comes out most differently by another rule. */
export function widestCase(
  request: ElicitationFitRequest,
  fit: CaseFit,
  other: CaseFit['figures'],
): ComparedCase | undefined {
  return jointCases(request).reduce<ComparedCase | undefined>((widest, config) => {
    const compared = comparedCase(config, fit.figures(config), other(config));
    return compared && compared.difference > (widest?.difference ?? 0) ? compared : widest;
  }, undefined);
}

function comparedCase(
  config: ElicitationCase,
  fitted: FittedFigures | undefined,
  possible: FittedFigures | undefined,
): ComparedCase | undefined {
  if (!fitted || !possible) return undefined;
  return { config, undecided: { fitted, possible }, difference: differenceOf(fitted, possible) };
}

function differenceOf(one: FittedFigures, other: FittedFigures) {
  if (one.probabilities)
    return (
      Math.max(...one.probabilities.map((share, s) => Math.abs(share - other.probabilities![s]))) / SHARE
    );
  const [less, more] = [one.typical!, other.typical!].sort((a, b) => a - b);
  return less >= 0 && more > 0 ? Math.log(more / less) / Math.log(RATIO) : 0;
}

/** The usual case with two factors moved that have no joint effect of their own, as far as nobody was asked. */
function jointCases({ parents, interactions = [], answers }: ElicitationFitRequest): ElicitationCase[] {
  const answered = new Set(answers.map(({ config }) => caseKey(config, parents)));
  const usual = referenceCase(parents);
  const valuesOf = (at: number) => {
    const values = askedValues(parents[at]);
    return isDiscrete(parents[at]) && parents[at].coding === 'equalSteps' ? values.slice(-1) : values;
  };
  return parents
    .flatMap(({ id: first }, i) =>
      parents.slice(i + 1).flatMap(({ id: second }, j) => {
        if (interactions.some((pair) => pair.parents.includes(first) && pair.parents.includes(second)))
          return [];
        return valuesOf(i).flatMap((a) =>
          valuesOf(i + 1 + j).map((b) => ({ ...usual, [first]: a, [second]: b })),
        );
      }),
    )
    .filter((config) => !answered.has(caseKey(config, parents)));
}
