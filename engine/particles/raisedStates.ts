import { variableColumns } from '../expressions/variableColumns';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import { type Sampling, valuesOf } from './sampling';
import type { Step } from './steps';

/** With fewer of them among the first draws, some runs would have none. */
const ENOUGH = 10;
/** The share of the first draws that the rare states of all variables get together. */
const SHARE = 0.2;

/**
 * The steps of draws that findings will weigh, with rare states drawn more often and weighed the less: where only a rare
 * event explains what was found, no way leads there from draws in which it never happened.
 */
export function withRareStatesRaised(sampling: Sampling, steps: Step[], count: number): Step[] {
  const rare = steps.map((step) => rareCells(sampling, step, ENOUGH / count));
  const raised = SHARE / rare.reduce((sum, { states }) => sum + states, 0);
  return steps.map((step, i) => (rare[i].states ? raisedStep(sampling, step, rare[i].cells, raised) : step));
}

/** The cells of a typed table that hold rare states, and how many states these are. */
function rareCells(sampling: Sampling, step: Step, limit: number): { cells: Set<number>; states: number } {
  const { node, index, copies } = step.variable;
  const { value, weights, ranges, set } = sampling.known[index];
  const known = value !== undefined || set !== undefined || weights || ranges;
  const cells = new Set<number>();
  if (known || copies || step.apart || step.noises !== 1 || sampling.feeds.has(index))
    return { cells, states: 0 };
  const count = node.states?.labels.length ?? 0;
  const states = new Set<number>();
  if (node.table.kind === 'grid')
    node.table.cells.forEach((share, cell) => {
      if (!(share > 0 && share < limit)) return;
      cells.add(cell);
      states.add(cell % count);
    });
  return { cells, states: states.size };
}

function raisedStep({ group, setting, law }: Sampling, step: Step, rare: Set<number>, raised: number): Step {
  const { variable } = step;
  const { node } = variable;
  if (node.table.kind !== 'grid') return step;
  const { cells } = node.table;
  const more = cells.map((share, cell) => (rare.has(cell) ? Math.max(share, raised) : share));
  // Where many states are rare, some come often enough as it is.
  if (more.every((share, cell) => share === cells[cell])) return step;
  const count = node.states!.labels.length;
  for (let start = 0; start < more.length; start += count) {
    const column = more.subarray(start, start + count);
    const sum = column.reduce((total, share) => total + share, 0);
    if (sum > 0) for (let state = 0; state < count; state++) column[state] /= sum;
  }
  const table = { ...node.table, cells: more };
  const often = variableColumns(group, { ...variable, node: { ...node, table } }, setting, NOTHING_OUTSIDE);
  const own = law(variable);
  return {
    ...step,
    weighsNoise: true,
    keeping: undefined,
    run(draws, [noise]) {
      const out = valuesOf(draws.columns[variable.index]);
      const parents = variable.parents.map((parent) => draws.columns[parent]);
      often.draw(out, noise, parents, draws.count);
      const less = new Float64Array(draws.count);
      often.addLogLikelihood(less, out, parents, draws.count);
      own.addLogLikelihood(draws.weight, out, parents, draws.count);
      for (let i = 0; i < draws.count; i++) draws.weight[i] -= less[i];
    },
  };
}
