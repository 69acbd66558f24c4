import { factorise, solveLower, solveUpper } from '../numeric/linear';
import { type JointRule, multiplied } from './jointRules';
import type { Rows } from './leastSquares';

const STEPS = 60;

/** How effects on odds go together. */
export interface OddsRule {
  joint: JointRule;
  /** The state that the odds are against while effects are put together. */
  usual: number;
}

/** Odds that are multiplied are the same against any state. */
const MULTIPLIED: OddsRule = { joint: multiplied([]), usual: 0 };

interface SaidShares {
  rows: Rows;
  /** The probabilities of all states in each row's case. */
  shares: number[][];
  weights: ArrayLike<number>;
}

/**
 * What each column does to the log-odds of each state against the first, one list for each state but the first: the
 * effects with the greatest Σ w Σ p·ln q. Those that are not `free` stay 0.
 */
export function fitOdds(said: SaidShares, free: boolean[][], rule = MULTIPLIED): Float64Array[] {
  const none = free.map((own) => new Float64Array(own.length));
  // From the cases in which one factor acts the way leads up without turns.
  const single = said.rows.flatMap((row, r) => (rule.joint.isSingle(row) ? [r] : []));
  const start = climb(
    {
      rows: single.map((r) => said.rows[r]),
      shares: single.map((r) => said.shares[r]),
      weights: single.map((r) => said.weights[r]),
    },
    free,
    MULTIPLIED,
    none,
  );
  return single.length === said.rows.length ? start : climb(said, free, rule, start);
}

/** Newton's steps, each cut until it does not lead down. */
function climb(said: SaidShares, free: boolean[][], rule: OddsRule, start: Float64Array[]): Float64Array[] {
  const count = free[0]?.length ?? 0;
  const size = free.length * count;
  const isFree = free.flat();
  let current = start;
  let value = likelihood(said, current, rule);
  for (let step = 0; step < STEPS; step++) {
    const gradient = new Float64Array(size);
    const information = new Float64Array(size * size);
    said.rows.forEach((row, r) => {
      const fitted = oddsShares(current, row, rule);
      const slopes = stateSlopes(current, row, rule);
      const acting: number[] = [];
      for (let i = 0; i < size; i++) if (isFree[i] && slopes.some((own) => own[i] !== 0)) acting.push(i);
      const mean = acting.map((i) => slopes.reduce((sum, own, s) => sum + fitted[s] * own[i], 0));
      slopes.forEach((own, s) => {
        const missing = said.weights[r] * (said.shares[r][s] - fitted[s]);
        acting.forEach((i, a) => {
          gradient[i] += missing * own[i];
          const spread = said.weights[r] * fitted[s] * (own[i] - mean[a]);
          acting.forEach((j, b) => {
            information[i * size + j] += spread * (own[j] - mean[b]);
          });
        });
      });
    });
    factorise(information, size, 1e-10);
    solveLower(information, size, gradient);
    solveUpper(information, size, gradient);
    const reach = Math.max(0, ...gradient.map(Math.abs));
    if (!(reach > 1e-11)) break;
    let share = 1;
    for (; share > 1e-6; share /= 2) {
      const next = current.map((each, s) => each.map((b, i) => b + share * gradient[s * count + i]));
      const better = likelihood(said, next, rule);
      if (better >= value - 1e-12 * Math.abs(value)) {
        current = next;
        value = better;
        break;
      }
    }
    if (share <= 1e-6) break;
  }
  return current;
}

/** The probabilities of all states in one case. */
export function oddsShares(
  effects: Float64Array[],
  row: ArrayLike<number>,
  { joint, usual }: OddsRule = MULTIPLIED,
): number[] {
  const predictors = [0, ...effects].map((_, s) =>
    s === usual ? 0 : joint.at(row, effectsAgainst(effects, s, usual)),
  );
  const highest = Math.max(...predictors);
  const powers = predictors.map((each) => Math.exp(each - highest));
  const sum = powers.reduce((a, b) => a + b, 0);
  return powers.map((power) => power / sum);
}

/** The effects on the log-odds of one state against another. */
export function effectsAgainst(effects: Float64Array[], state: number, other: number): Float64Array {
  const of = (s: number, i: number) => (s ? effects[s - 1][i] : 0);
  return effects[0].map((_, i) => of(state, i) - of(other, i));
}

/** For each state how its log-odds change with every effect, list after list. */
function stateSlopes(effects: Float64Array[], row: ArrayLike<number>, { joint, usual }: OddsRule) {
  const count = effects[0].length;
  return [0, ...effects].map((_, s) => {
    const all = new Float64Array(effects.length * count);
    if (s === usual) return all;
    const own = joint.slopes(row, effectsAgainst(effects, s, usual));
    for (let i = 0; i < count; i++) {
      if (s) all[(s - 1) * count + i] = own[i];
      if (usual) all[(usual - 1) * count + i] = -own[i];
    }
    return all;
  });
}

function likelihood({ rows, shares, weights }: SaidShares, effects: Float64Array[], rule: OddsRule) {
  let sum = 0;
  rows.forEach((row, r) => {
    const fitted = oddsShares(effects, row, rule);
    shares[r].forEach((share, s) => {
      if (share > 0) sum += weights[r] * share * Math.log(Math.max(fitted[s], 1e-300));
    });
  });
  return sum;
}
