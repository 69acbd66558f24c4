import type {
  ElicitationCase,
  ElicitationFitRequest,
  FitTerm,
} from '../../common/routes/elicitationRouteTypes';
import { dot } from '../numeric/linear';
import { type CaseFit, missingEffects, openColumns, statusOf } from './caseFit';
import { type Column, designColumns, INTERCEPT, type Parts } from './design';
import { isPinned, leastSquares, openDirections } from './leastSquares';
import { judgeShares, type ShareAnswers, shareContradictions } from './shareAnswers';
import { numberText } from './writing';

/** Why the factors cannot be causes that act each on its own. */
export function noisyOrBlocker(
  { child, parents, interactions = [] }: ElicitationFitRequest,
  parts?: Parts,
): string | undefined {
  if (child.type !== 'Boolean' || !parents.length || parents.some(({ type }) => type !== 'Boolean'))
    return 'Only yes/no factors can each cause a yes/no node on their own; here each factor multiplies the odds.';
  if (interactions.length || parts)
    return 'Causes that act each on its own have no joint effects and no parts; here each factor multiplies the odds.';
  return undefined;
}

/** −ln(1 − p) = leak + the strengths of the causes present, none below 0. */
export function fitNoisyOr(request: ElicitationFitRequest, read: ShareAnswers): CaseFit {
  const { parents, child } = request;
  const { answers, shares, weights, trueState } = read;
  const columns: Column[] = [INTERCEPT, ...parents.map(({ id }) => causeColumn(id))];
  const at = (config: ElicitationCase) => Float64Array.from(columns, (column) => column.at(config));
  const rows = answers.map(({ config }) => at(config));
  const targets = shares.map((share) => -Math.log(1 - share[trueState]));
  const precision = shares.map((share, r) => (weights[r] * (1 - share[trueState])) / share[trueState]);
  const open = openDirections(rows, columns.length);
  const isOpen = openColumns(open, columns);
  const strengths = leastNonNegative(rows, targets, precision);
  const conflicts = shareContradictions(read, request);
  const chance = (strength: number) => -Math.expm1(-strength);
  const figures: CaseFit['figures'] = (config) => {
    const row = at(config);
    if (!isPinned(row, open)) return undefined;
    const p = chance(dot(row, strengths));
    return { probabilities: (child.states ?? []).map((_, s) => (s === trueState ? p : 1 - p)) };
  };
  const terms = columns.map(
    ({ key, label, parent, intercept }, i): FitTerm => ({
      key,
      label,
      kind: intercept ? 'intercept' : 'effect',
      value: chance(strengths[i]),
      ...(parent && { parent }),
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
      const causes = parents.flatMap(({ id }, i) => [
        `${id} == "True"`,
        numberText(chance(strengths[i + 1])),
      ]);
      return `Comparative(noisyor(${[...causes, numberText(chance(strengths[0]))].join(', ')}))`;
    },
  };
}

function causeColumn(id: string): Column {
  return {
    key: id,
    label: id,
    parent: id,
    moved: { [id]: 'True' },
    at: (config) => Number(config[id] === 'True'),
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
