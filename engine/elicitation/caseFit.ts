import type {
  ElicitationCase,
  ElicitationFit,
  ElicitationFitRequest,
  FitFactor,
  FitStatus,
  FittedAnswer,
  FittedFigures,
  MissingEffect,
} from '../../common/routes/elicitationRouteTypes';
import { nameOf, valueWords } from './answers';
import { type Column, referenceCase, statePosition } from './design';
import { type JointRule, multiplied } from './jointRules';
import { jointSquares, type Rows } from './leastSquares';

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
  /** The expression of the whole table, or of one part; null while it is open. */
  expression(part?: string): string | null;
  /** Nothing where the answers don't pin the case down. */
  figures(config: ElicitationCase): FittedFigures | undefined;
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
  return columns.map(({ parent, state }) => {
    const constraint = constraints.find((each) => each.parent === parent);
    const factor = parents.find(({ id }) => id === parent);
    if (!constraint || !factor) return 0;
    const direction = constraint.direction === 'increasing' ? 1 : -1;
    if (state === undefined) return direction;
    const step = factor.range
      ? Number(state) - Number(factor.reference)
      : statePosition(factor, state) - statePosition(factor, factor.reference);
    return direction * Math.sign(step);
  });
}

/** Least squares in which a coefficient against its expected sign is held at 0. */
export function signedSquares(
  rows: Rows,
  targets: number[],
  weights: number[],
  columns: Column[],
  signs: number[],
  joint: JointRule = multiplied(columns),
): { coefficients: Float64Array; held: Set<Column> } {
  const held = new Set<Column>();
  const free = columns.map(() => true);
  for (;;) {
    const { coefficients } = jointSquares(rows, targets, weights, joint, free);
    const against = columns.flatMap((_, i) => (free[i] && coefficients[i] * signs[i] < -1e-6 ? [i] : []));
    for (const i of against) {
      free[i] = false;
      held.add(columns[i]);
    }
    if (against.length) continue;
    return { coefficients: rows.length ? coefficients : new Float64Array(columns.length), held };
  }
}

/** Says which answers go against what the expert said about a factor. */
export function constraintConflicts(
  held: Set<Column>,
  { parents, answers, constraints = [] }: ElicitationFitRequest,
  judged: FittedAnswer[],
): ElicitationFit['conflicts'] {
  const missedBy = new Map(judged.map(({ id, residual }) => [id, Math.abs(residual)]));
  return constraints.flatMap(({ parent, direction }) => {
    const columns = [...held].filter((column) => column.parent === parent);
    const factor = parents.find(({ id }) => id === parent);
    if (!columns.length || !factor) return [];
    const moved = answers.filter(({ config }) => columns.some((column) => column.at(config) !== 0));
    // What the fit meets without the effect does not speak for one.
    const most = Math.max(...moved.map(({ id }) => missedBy.get(id) ?? 0));
    const against = moved.filter(({ id }) => (missedBy.get(id) ?? most) >= most / 2);
    return [
      {
        message: `These answers go against “${nameOf(factor)} ${direction === 'increasing' ? 'raises' : 'lowers'} it”; the effect is taken as none.`,
        answers: against.map(({ id }) => id),
      },
    ];
  });
}
