import type {
  ElicitationCase,
  ElicitationFit,
  ElicitationFitRequest,
  FitAnswer,
  FitFactor,
  FitStatus,
  FittedFigures,
  MissingEffect,
} from '../../common/routes/elicitationRouteTypes';
import { type Column, type Parts, partKey, referenceCase, statePosition } from './design';
import { HELD, movedFactors, nameOf, valueWords } from './expertAnswers';
import type { Rows } from './leastSquares';

type Constraint = NonNullable<ElicitationFitRequest['constraints']>[number];

/** A fit that can still be asked about any case. */
export interface CaseFit
  extends Pick<
    ElicitationFit,
    | 'status'
    | 'family'
    | 'link'
    | 'terms'
    | 'answers'
    | 'missing'
    | 'conflicts'
    | 'suggestions'
    | 'messages'
    | 'alternatives'
  > {
  columns: Column[];
  /** Of the columns, where effects add up: one list, or one for each state but the first. */
  coefficients?: ArrayLike<number>[];
  /** Of an amount or a count: what its factors come to, where their effects add up. */
  place?(config: ElicitationCase): number;
  /** The expression of the whole table, or of one part; null while it is open. */
  expression(part?: string): string | null;
  /** Nothing where the answers don't pin the case down. */
  figures(config: ElicitationCase): FittedFigures | undefined;
  /** The same by other rules for several factors at once that fit about as well. */
  others?: CaseFit['figures'][];
}

export function statusOf(rows: Rows, columns: number, open: unknown[], conflicts: unknown[]): FitStatus {
  if (conflicts.length) return 'infeasible';
  if (open.length) return 'underdetermined';
  return rows.length > columns ? 'fitted' : 'exact';
}

/** Which columns' coefficients the open directions leave open. */
export function openColumns(open: Float64Array[], columns: Column[]): boolean[] {
  return columns.map((_, i) => open.some((direction) => Math.abs(direction[i]) > 1e-7));
}

/** Whether no column of the table, or of one part of it, is open. */
export function isKnown(columns: Column[], isOpen: boolean[], part?: string): boolean {
  return columns.every((column, i) => !isOpen[i] || (column.part !== undefined && column.part !== part));
}

/** The question that would pin down each open column. */
export function missingEffects(isOpen: boolean[], columns: Column[], factors: FitFactor[]): MissingEffect[] {
  const usual = referenceCase(factors);
  return columns.flatMap(({ parent, state, label, intercept, moved }, i) => {
    if (!isOpen[i]) return [];
    const factor = factors.find(({ id }) => id === parent);
    const message = intercept
      ? 'The usual case has no answer yet.'
      : factor && state
        ? `The effect of “${valueWords(factor, state)}” has no answer yet.`
        : parent
          ? 'Its effect has no answer yet.'
          : `The effect of ${label} has no answer yet.`;
    return [{ ...(parent && { parent }), message, config: { ...usual, ...moved } }];
  });
}

/** For each column 1 or -1 where the expert said that its factor raises or lowers the node, else 0. */
export function expectedSigns(
  columns: Column[],
  { parents, constraints = [] }: Pick<ElicitationFitRequest, 'parents' | 'constraints'>,
): number[] {
  return columns.map(({ parent, moved }) => {
    const constraint = constraints.find((each) => each.parent === parent);
    const factor = parents.find(({ id }) => id === parent);
    return constraint && factor ? expectedSign(constraint, factor, moved) : 0;
  });
}

/** 1 or -1 where a case with one factor moved is said to stand higher or lower. */
export function expectedSign(
  { direction }: Constraint,
  factor: FitFactor,
  { [factor.id]: value }: ElicitationCase,
): number {
  const step = factor.range
    ? Number(value) - Number(factor.reference)
    : statePosition(factor, value) - statePosition(factor, factor.reference);
  return Math.sign(direction === 'increasing' ? step : -step);
}

/**
 * Answers about one factor alone that clearly say the opposite of what was said of it. `places`: how high the node
 * stands in each answer, with its standard error.
 */
export function directionConflicts(
  { parents, answers, constraints = [] }: ElicitationFitRequest,
  places: number[],
  errors: number[],
  parts?: Parts,
): ElicitationFit['conflicts'] {
  const moved = answers.map(({ config }) =>
    movedFactors(config, parents).filter(({ id }) => !parts?.by.includes(id)),
  );
  const partOf = ({ config }: FitAnswer) => parts && partKey(config, parts.by);
  return constraints.flatMap((constraint) => {
    const against = answers.filter((answer, i) => {
      const [factor, ...more] = moved[i];
      if (factor?.id !== constraint.parent || more.length) return false;
      const usual = answers.findIndex((each, u) => !moved[u].length && partOf(each) === partOf(answer));
      const rise = (places[i] - places[usual]) * expectedSign(constraint, factor, answer.config);
      return rise < -HELD * errors[i];
    });
    if (!against.length) return [];
    const name = nameOf(parents.find(({ id }) => id === constraint.parent)!);
    const said = `${name} ${constraint.direction === 'increasing' ? 'raises' : 'lowers'} it`;
    return [{ message: `These answers go against “${said}”.`, answers: against.map(({ id }) => id) }];
  });
}
