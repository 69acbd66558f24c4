import type { ElicitationFitRequest, FitFactor, FitTerm } from '../../common/routes/elicitationRouteTypes';
import { dot } from '../numeric/linear';
import { nameOf, valueWords } from './answers';
import { type CaseFit, missingEffects, openColumns, statusOf } from './caseFit';
import { type Column, designColumns, INTERCEPT, type Parts, rowOf } from './design';
import { isPinned, leastSquares, openDirections } from './leastSquares';
import { judgeShares, type ShareAnswers } from './shareAnswers';
import { numberText } from './writing';

/** Whether each factor can bring the node about by itself: all are yes/no, and nothing ties the factors together. */
export function canBeCauses(
  { child, parents, interactions = [] }: ElicitationFitRequest,
  parts?: Parts,
): boolean {
  const happens = [child, ...parents].every(({ type }) => type === 'Boolean');
  return happens && parents.length > 0 && !interactions.length && !parts;
}

/** −ln(1 − p) = leak + the strengths of the causes present, none below 0. `odds`: a fit of the same answers to odds. */
export function fitNoisyOr(
  request: ElicitationFitRequest,
  read: ShareAnswers,
  causes: string[],
  { conflicts }: CaseFit,
): CaseFit {
  const { parents, child } = request;
  const { answers, shares, weights, trueState } = read;
  const columns = [INTERCEPT, ...parents.map((factor, i) => causeColumn(factor, causes[i]))];
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const targets = shares.map((share) => -Math.log(1 - share[trueState]));
  const precision = shares.map((share, r) => (weights[r] * (1 - share[trueState])) / share[trueState]);
  const open = openDirections(rows, columns.length);
  const isOpen = openColumns(open, columns);
  const strengths = leastNonNegative(rows, targets, precision);
  const chance = (strength: number) => -Math.expm1(-strength);
  const figures: CaseFit['figures'] = (config) => {
    const row = rowOf(columns, config);
    if (!isPinned(row, open)) return undefined;
    const p = chance(dot(row, strengths));
    return { probabilities: (child.states ?? []).map((_, s) => (s === trueState ? p : 1 - p)) };
  };
  const terms = columns.map(
    ({ key, label, parent, state, intercept }, i): FitTerm => ({
      key,
      label,
      kind: intercept ? 'intercept' : 'effect',
      value: chance(strengths[i]),
      ...(parent && { parent, state }),
      ...(isOpen[i] && { identified: false }),
    }),
  );
  // The usual case of a cause may be that it is present: the question is then about the case without it.
  const asked = designColumns(parents, [], { shapes: {}, codings: {} });
  const missing = missingEffects(
    isOpen,
    columns.map((column, i) => ({ ...column, moved: asked[i]?.moved ?? {} })),
    parents,
  );
  return {
    status: statusOf(rows, columns.length, open, conflicts),
    link: 'noisyOr',
    columns,
    terms,
    answers: judgeShares(read, ({ config }) => figures(config)?.probabilities),
    missing,
    conflicts,
    suggestions: [],
    messages: [],
    alternatives: [],
    figures,
    expression() {
      if (open.length || !answers.length) return null;
      // A bare name would be true in the state called Yes, which need not be the second one.
      const present = parents.flatMap(({ id }, i) => [
        `${id} == "${causes[i]}"`,
        numberText(chance(strengths[i + 1])),
      ]);
      return `Comparative(noisyor(${[...present, numberText(chance(strengths[0]))].join(', ')}))`;
    },
  };
}

function causeColumn(factor: FitFactor, state: string): Column {
  const { id } = factor;
  return {
    key: id,
    label: `${nameOf(factor)}: ${valueWords(factor, state)}`,
    parent: id,
    state,
    moved: { [id]: state },
    at: (config) => Number(config[id] === state),
    pieces: [],
  };
}

/** Lawson and Hanson's active sets: coefficients join while they would help, and leave when they fall below 0. */
function leastNonNegative(rows: Float64Array[], targets: number[], weights: number[]): Float64Array {
  const count = rows[0]?.length ?? 0;
  let current: Float64Array = new Float64Array(count);
  const free = Array.from({ length: count }, () => false);
  for (let round = 0; round < 10 * count + 10; round++) {
    const residuals = rows.map((row, r) => weights[r] * (targets[r] - dot(row, current)));
    const gains = Array.from({ length: count }, (_, i) =>
      free[i] ? 0 : rows.reduce((sum, row, r) => sum + row[i] * residuals[r], 0),
    );
    const next = gains.indexOf(Math.max(...gains));
    if (!(gains[next] > 1e-9)) break;
    free[next] = true;
    for (;;) {
      const wanted = leastSquares(rows, targets, weights, free).coefficients;
      const below = wanted.findIndex((b, i) => free[i] && b < 0);
      if (below < 0) {
        current = wanted;
        break;
      }
      let share = 1;
      wanted.forEach((b, i) => {
        if (free[i] && b < 0) share = Math.min(share, current[i] / (current[i] - b));
      });
      current = current.map((b, i) => (free[i] ? b + share * (wanted[i] - b) : 0));
      current.forEach((b, i) => {
        if (free[i] && b <= 1e-12) free[i] = false;
      });
    }
  }
  return current;
}
