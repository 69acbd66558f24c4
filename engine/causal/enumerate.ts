import { standardNormalQuantile } from '../../common/laws/standardNormal';
import type { Variable } from '../document/networkModel';
import type { ParentColumns } from '../expressions/variableColumns';
import { readsPlace, type Sampling } from '../particles/sampling';
import { hasOwnLaw } from './places';

const MOST_COMBINATIONS = 100_000;
/** Running sums that differ by rounding only are the same limit. */
const ROUNDING = 1e-12;

interface EnumeratedNoise {
  count: number;
  /** By variable. */
  columns: Float64Array[];
  /** How likely each combination is, before anything is known. */
  weights: Float64Array;
}

/**
 * All noise that makes a difference: where each variable has few states, only a few ranges of its noise lead to
 * different states. Nothing when there are too many combinations of them, or when numbers are drawn.
 */
export function enumeratedNoise(
  sampling: Sampling,
  variables: readonly Variable[],
): EnumeratedNoise | undefined {
  const { group, feeds } = sampling;
  const limits: number[][] = [];
  let count = 1;
  for (const variable of variables) {
    if (!variable.node.states || feeds.has(variable.index)) return undefined;
    if (!hasOwnLaw(variable) || readsPlace(group, variable)) return undefined;
    const own = limitsOf(sampling, variable);
    count *= own ? own.length - 1 : Infinity;
    if (count > MOST_COMBINATIONS) return undefined;
    limits.push(own!);
  }
  const columns: Float64Array[] = [];
  const weights = new Float64Array(count).fill(1);
  let repeat = 1;
  for (const [i, { index }] of variables.entries()) {
    const own = limits[i];
    const column = new Float64Array(count);
    const middles = own.slice(1).map((to, part) => standardNormalQuantile((own[part] + to) / 2));
    for (let row = 0; row < count; row++) {
      const part = Math.floor(row / repeat) % middles.length;
      column[row] = middles[part];
      weights[row] *= own[part + 1] - own[part];
    }
    columns[index] = column;
    repeat *= middles.length;
  }
  return { count, columns, weights };
}

/** Where the share of the noise changes the state, whatever the parents are; with 0 and 1. */
function limitsOf(sampling: Sampling, variable: Variable): number[] | undefined {
  const law = sampling.law(variable);
  if (law.determined) return [0, 1];
  const { parents, node } = variable;
  const sizes = parents.map(
    (parent) => sampling.group.variables[parent].node.states?.labels.length ?? Infinity,
  );
  const rows = sizes.reduce((product, size) => product * size, 1);
  if (rows > MOST_COMBINATIONS) return undefined;
  let repeat = 1;
  const given = sizes.map((size): ParentColumns => {
    const states = Float64Array.from({ length: rows }, (_, row) => Math.floor(row / repeat) % size);
    repeat *= size;
    return { states, numbers: states };
  });
  const limits = [0, 1];
  const reached = new Float64Array(rows);
  for (let state = 0; state < node.states!.labels.length - 1; state++) {
    const likelihood = new Float64Array(rows);
    law.addLogLikelihood(likelihood, new Float64Array(rows).fill(state), given, rows);
    for (let row = 0; row < rows; row++) {
      reached[row] += Math.exp(likelihood[row]);
      if (Number.isFinite(reached[row])) limits.push(Math.min(1, reached[row]));
    }
  }
  limits.sort((a, b) => a - b);
  return limits.filter((limit, i) => i === 0 || limit - limits[i - 1] > ROUNDING);
}
