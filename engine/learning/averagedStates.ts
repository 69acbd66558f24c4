import type { JointDraws, VariableAnswer } from '../document/groupAnswer';
import type { Variable } from '../document/networkModel';
import { stateNumbers } from '../expressions/stateNumbers';
import { readsPlace, type Sampling } from '../particles/sampling';
import { relativeStateErrors, replicatesOf, samplingErrors, stateRunLaws } from '../results/errors';

/**
 * The chances of an outcome's states in each draw of what it depends on, averaged: they say far more than the states that
 * were drawn with them. Nothing where a parent's draws don't tell all that the outcome reads, or a draw has no outcome.
 */
export function averagedStates(
  { group, law }: Sampling,
  variable: Variable,
  draws: JointDraws,
): VariableAnswer | undefined {
  const { node, parents, copies } = variable;
  const sources = parents.map((parent) => group.variables[parent]);
  if (copies || node.table.kind !== 'expressions' || sources.some((source) => readsPlace(group, source)))
    return undefined;
  const given = sources.map((source) => {
    const column = draws.columns[source.index];
    const numbers = stateNumbers(source.node);
    return {
      ...(source.node.states && { states: column }),
      numbers: numbers ? column.map((state) => numbers[state]) : column,
    };
  });
  const runs = replicatesOf(draws).map(([from, to]) => ({ from, size: to - from }));
  const states = node.states!.labels.map((_, state) => {
    const logarithms = new Float64Array(draws.count);
    law(variable).addLogLikelihood(logarithms, new Float64Array(draws.count).fill(state), given, draws.count);
    const mean = (from: number, size: number) =>
      logarithms.subarray(from, from + size).reduce((sum, each) => sum + Math.exp(each), 0) / size;
    return { share: mean(0, draws.count), runs: runs.map(({ from, size }) => mean(from, size)) };
  });
  const shares = Float64Array.from(states, ({ share }) => share);
  if (!shares.every(Number.isFinite)) return undefined;
  const byRun = runs.map((_, run) => ({
    shares: Float64Array.from(states, (state) => state.runs[run]),
    weight: 1,
  }));
  return {
    marginal: { kind: 'states', shares },
    routing: { kind: 'rao-blackwell' },
    statistics: {
      exact: undefined,
      ...(node.states!.lower && samplingErrors(stateRunLaws(node, byRun))),
      ...relativeStateErrors(shares, (state) => states[state].runs),
    },
  };
}
