import { neverStop, type Stop } from '../work/stop';
import type { FactorNetwork, Findings } from './factors';
import type { Solution } from './propagate';
import type { SolveOptions } from './treeSolver';

/** Any solver of discrete networks. */
interface Solver {
  network: Pick<FactorNetwork, 'sizes'>;
  solve(findings: Findings, options: SolveOptions): Pick<Solution, 'possible' | 'marginals'>;
}

/**
 * Joint tables of one variable with others, given the findings: the state of `variable` changes slowest, each
 * table sums to 1. Every state of it is one more case, so let it be the one that all pairs have in common,
 * or the one with fewer states.
 */
export function jointTables(
  solver: Solver,
  findings: Findings,
  variable: number,
  others: readonly number[],
  stop: Stop = neverStop,
): Float64Array[] {
  const { sizes } = solver.network;
  const tables = others.map((other) => new Float64Array(sizes[variable] * sizes[other]));
  const { marginals, possible } = solver.solve(findings, { wanted: [variable], stop });
  if (!possible) throw new Error('The findings are inconsistent: together they have probability 0.');
  marginals[variable].forEach((chance, state) => {
    if (chance === 0) return;
    const observed = new Map(findings.observed).set(variable, state);
    const given = solver.solve({ ...findings, observed }, { wanted: others, stop });
    others.forEach((other, i) => {
      given.marginals[other].forEach((value, otherState) => {
        tables[i][state * sizes[other] + otherState] = chance * value;
      });
    });
  });
  return tables;
}

/** The joint table of several variables, given the findings: the last one's states change fastest, and it sums to 1. */
export function jointTableOfAll(
  solver: Solver,
  findings: Findings,
  variables: readonly number[],
  stop: Stop = neverStop,
): Float64Array {
  const { sizes } = solver.network;
  const table = new Float64Array(variables.reduce((cells, variable) => cells * sizes[variable], 1));
  const fill = (observed: NonNullable<Findings['observed']>, from: number, chance: number, row: number) => {
    const variable = variables[from];
    const { marginals, possible } = solver.solve({ ...findings, observed }, { wanted: [variable], stop });
    if (!possible) throw new Error('The findings are inconsistent: together they have probability 0.');
    marginals[variable].forEach((share, state) => {
      const cell = row * sizes[variable] + state;
      if (from === variables.length - 1) table[cell] = chance * share;
      else if (share > 0) fill(new Map(observed).set(variable, state), from + 1, chance * share, cell);
    });
  };
  fill(new Map(findings.observed), 0, 1, 0);
  return table;
}
