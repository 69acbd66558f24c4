import type {
  ElicitationCase,
  ElicitationFitRequest,
  FittedFigures,
  NextQuestion,
} from '../../common/routes/elicitationRouteTypes';
import type { CaseFit } from './caseFit';
import { askedValues, isDiscrete, referenceCase } from './design';
import { fitCases } from './fit';
import { hasJointAnswers } from './jointRules';

/** A difference that matters, in shares or as a ratio of typical values. */
const SHARE = 0.1;
const RATIO = 1.5;

/**
 * The case of two factors that decides whether each acts on its own or they reinforce each other, where that matters
 * and no answer says it yet.
 */
export function undecidedCase(request: ElicitationFitRequest): NextQuestion | undefined {
  const { child, model, parents } = request;
  const { link = 'auto', family = 'auto' } = model;
  const isPicked = family !== 'auto' && child.type === 'ContinuousInterval';
  if (child.type === 'Ranked' || link !== 'auto' || isPicked || family === 'function') return undefined;
  if (parents.length < 2 || hasJointAnswers(request)) return undefined;
  const found = widestCase(request);
  return found && found.difference > 1 ? { config: found.config, undecided: found.undecided } : undefined;
}

interface ComparedCase {
  config: ElicitationCase;
  undecided: NonNullable<NextQuestion['undecided']>;
  /** Above 1 it matters. */
  difference: number;
}

/** The case in which two factors together come out most differently by the two ways. */
export function widestCase(request: ElicitationFitRequest): ComparedCase | undefined {
  const own = fitCases(request);
  if (own.status === 'underdetermined' || own.status === 'infeasible') return undefined;
  const model = { ...request.model, link: 'logit', family: own.family };
  const other = fitCases({ ...request, model });
  return jointCases(request).reduce<ComparedCase | undefined>((widest, config) => {
    const compared = comparedCase(config, own, other);
    return compared && compared.difference > (widest?.difference ?? 0) ? compared : widest;
  }, undefined);
}

function comparedCase(config: ElicitationCase, own: CaseFit, other: CaseFit): ComparedCase | undefined {
  const [alone, reinforced] = [own, other].map((fit) => fit.figures(config));
  return (
    alone &&
    reinforced && {
      config,
      undecided: { own: alone, reinforced },
      difference: differenceOf(alone, reinforced),
    }
  );
}

function differenceOf(one: FittedFigures, other: FittedFigures) {
  if (one.probabilities)
    return (
      Math.max(...one.probabilities.map((share, s) => Math.abs(share - other.probabilities![s]))) / SHARE
    );
  const [less, more] = [one.typical!, other.typical!].sort((a, b) => a - b);
  return less > 0 ? Math.log(more / less) / Math.log(RATIO) : 0;
}

/** The usual case with two factors moved that have no joint effect of their own. */
function jointCases({ parents, interactions = [] }: ElicitationFitRequest): ElicitationCase[] {
  const usual = referenceCase(parents);
  const valuesOf = (at: number) => {
    const values = askedValues(parents[at]);
    return isDiscrete(parents[at]) && parents[at].coding === 'equalSteps' ? values.slice(-1) : values;
  };
  return parents.flatMap(({ id: first }, i) =>
    parents.slice(i + 1).flatMap(({ id: second }, j) => {
      if (interactions.some((pair) => pair.parents.includes(first) && pair.parents.includes(second)))
        return [];
      return valuesOf(i).flatMap((a) =>
        valuesOf(i + 1 + j).map((b) => ({ ...usual, [first]: a, [second]: b })),
      );
    }),
  );
}
