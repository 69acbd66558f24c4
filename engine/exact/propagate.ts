import { neverStop, type Stop } from '../work/stop';
import type { FactorNetwork, Findings } from './factors';
import { possibleStates, withFixed, withLoneVariables, withStates } from './possibleStates';
import type { Tree } from './tree';
import {
  type HeldTree,
  type SolveOptions,
  type SolverOptions,
  type TreeSolver,
  treeSolver,
} from './treeSolver';

/*
 * Exact marginals of a discrete network, from a junction tree (joins.ts says of which kind):
 *
 *   const solver = exactSolver({ sizes: [2, 3], factors: [
 *     { variables: [0], table: prior, child: 0 },
 *     { variables: [0, 1], table: conditional, child: 1 },   // the last variable changes fastest
 *   ] });
 *   const solution = solver.solve({ observed: new Map([[1, 2]]) }, { stop });
 *   solution.possible        // false: the findings together have probability 0
 *   solution.logEvidence     // their natural log probability
 *   solution.marginals[0]    // Float64Array, sums to 1
 *
 * Keep the solver for further cases: its trees serve them all, and only what differs is calculated again.
 * `wanted` restricts the marginals and leaves out what they don't depend on. Joint tables of two variables are
 * in pairs.ts, joint draws in treeDraws.ts, functions of many parents in gates.ts. A network that is too large
 * throws `TreeTooLarge` before any memory is taken.
 */
export interface ExactSolver {
  readonly network: FactorNetwork;
  solve(findings?: Findings, options?: SolveOptions): Solution;
  /** The tree for these findings, without calculating. */
  tree(findings?: Findings, options?: SolveOptions): Tree;
}

export interface Solution {
  possible: boolean;
  logEvidence: number;
  /** By variable. Empty for those not asked for, and for all when the findings are impossible. */
  marginals: Float64Array[];
  /** Puts the tables of this case back into memory, if others have taken their place. */
  hold(stop?: Stop): HeldCase;
}

interface HeldCase extends HeldTree {
  /** By variable the states that its axis stands for. */
  states: States;
}

type States = readonly (readonly number[])[];

/** A network without the states that cannot occur: zeros in the tables often leave much smaller cliques. */
interface Narrowed {
  solver: TreeSolver;
  states: States;
  /** Nothing was left out. */
  whole: boolean;
}

const KEPT_CASES = 8;

export function exactSolver(network: FactorNetwork, options: SolverOptions = {}): ExactSolver {
  const { followZerosFrom = 30_000_000 } = options;
  let usual: Narrowed | undefined;
  const cases = new Map<string, Narrowed>();

  const everyState = () =>
    Array.from(network.sizes, (size) => Array.from({ length: size }, (_, state) => state));

  function narrowed(from: FactorNetwork, states: States): Narrowed {
    const whole = states.every(({ length }, variable) => length === network.sizes[variable] && length > 1);
    const left = withLoneVariables(whole ? from : withStates(from, states));
    return { solver: treeSolver(left, options), states, whole };
  }

  /** The narrowed network in which a case is calculated, and what is left of its findings there. */
  function placeOf(
    findings: Findings,
    stop: Stop,
  ): { place: Narrowed; findings: Findings; logFactor: number } {
    usual ??= narrowed(network, possibleStates(network, new Map(), stop) ?? everyState());
    const { states, solver } = usual;
    const { fixed = new Map(), observed = new Map(), likelihoods } = findings;
    const surprising = [...fixed].some(([variable, state]) => !states[variable].includes(state));
    const large = observed.size + fixed.size > 0 && solver.cliqueCells(stop) >= followZerosFrom;
    if (!surprising && !large) return { place: usual, ...translated(findings, states) };

    const changed = withFixed(network, fixed);
    const left = possibleStates(changed, observed, stop);
    if (!left) return { place: usual, findings: {}, logFactor: -Infinity };
    const key = `${[...fixed.keys()].join()};${left.join(';')}`;
    const place = cases.get(key) ?? narrowed(changed, left);
    cases.delete(key);
    cases.set(key, place);
    if (cases.size > KEPT_CASES) cases.delete(cases.keys().next().value!);
    return { place, ...translated({ likelihoods }, left) };
  }

  function solve(findings: Findings = {}, { wanted, stop = neverStop }: SolveOptions = {}): Solution {
    const { place, findings: rest, logFactor } = placeOf(findings, stop);
    const { solver, states } = place;
    const asked = wanted && [...new Set(wanted)];
    const solution = solver.solve(rest, {
      wanted: asked?.filter((variable) => states[variable].length > 1),
      stop,
    });
    const logEvidence = solution.logEvidence + logFactor;
    const possible = logEvidence > -Infinity;
    const hold = (again?: Stop) => ({ ...solution.hold(again), states });
    if (place.whole) return { possible, logEvidence, marginals: solution.marginals, hold };
    const marginals: Float64Array[] = possible ? Array.from(network.sizes, () => NOTHING) : [];
    const widen = (variable: number) => {
      const found = solution.marginals[variable];
      const size = network.sizes[variable];
      marginals[variable] = found.length === size ? found : new Float64Array(size);
      if (found.length === size) return;
      states[variable].forEach((state, i) => {
        marginals[variable][state] = states[variable].length === 1 ? 1 : found[i];
      });
    };
    if (possible) for (const variable of asked ?? states.keys()) widen(variable);
    return { possible, logEvidence, marginals, hold };
  }

  const tree = (findings: Findings = {}, { wanted, stop = neverStop }: SolveOptions = {}) => {
    const { place, findings: rest } = placeOf(findings, stop);
    return place.solver.tree(rest, { wanted, stop });
  };
  return { network, solve, tree };
}

const NOTHING = new Float64Array(0);

/** The findings in terms of the states that are left; those on variables with one state become a factor. */
function translated({ observed, likelihoods, fixed }: Findings, states: States) {
  let logFactor = 0;
  const placed = (known: Findings['observed'], isFinding: boolean) => {
    const left = new Map<number, number>();
    for (const [variable, state] of known ?? []) {
      const at = states[variable].indexOf(state);
      if (at < 0 && isFinding) logFactor = -Infinity;
      if (at >= 0 && states[variable].length > 1) left.set(variable, at);
    }
    return left;
  };
  const weights = new Map<number, ArrayLike<number>>();
  for (const [variable, all] of likelihoods ?? []) {
    const left = states[variable].map((state) => all[state]);
    if (left.length > 1) weights.set(variable, left);
    else logFactor += Math.log(left[0]);
  }
  const findings = { observed: placed(observed, true), likelihoods: weights, fixed: placed(fixed, false) };
  return { findings, logFactor };
}
