import type { Variable } from '../document/networkModel';
import { columnRunner } from '../expressions/columns';
import { stateNumbers } from '../expressions/stateNumbers';
import { NOTHING_OUTSIDE } from '../expressions/variableScope';
import { compileVariable } from '../expressions/variableTable';
import type { Slice } from './stepModel';

/** A node as a sum of multiples of its parents with normal noise; one row for each setting of what is known. */
interface LinearColumns {
  /** Variables that are not known, each once. */
  parents: number[];
  constant: Float64Array;
  factors: Float64Array[];
  /** NaN where the numbers make no law. */
  variance: Float64Array;
}

/** `known`: columns of the variables that are known, positions for those with states. */
export type LinearReader = (known: ReadonlyMap<number, Float64Array>, rows: number) => LinearColumns;

/** Reads the multiples off a node's expressions, which must be linear in what is not known. */
export function linearReader({ sampling: { group, setting } }: Slice, variable: Variable): LinearReader {
  const { table } = variable.node;
  if (table.kind !== 'expressions') throw new Error('Expressions were expected.');
  const pieces = table.expressions.map((expression) => {
    const { program, kind } = compileVariable(group, variable, expression, setting, NOTHING_OUTSIDE);
    return { run: columnRunner(program), results: program.results.length, noisy: kind === 'law' };
  });
  const sizes = table.partitions.map(
    (position) => group.variables[variable.parents[position]].node.states?.labels.length ?? 1,
  );

  return (known, rows) => {
    const choice = new Int32Array(rows);
    table.partitions.forEach((position, k) => {
      const states = known.get(variable.parents[position])!;
      for (let i = 0; i < rows; i++) choice[i] = choice[i] * sizes[k] + states[i];
    });
    const none = new Float64Array(rows);
    const ones = new Float64Array(rows).fill(1);
    const numbers = new Map(
      variable.parents.flatMap((parent) => {
        const column = known.get(parent);
        const ofState = stateNumbers(group.variables[parent].node);
        return column ? [[parent, ofState ? column.map((state) => ofState[state]) : column] as const] : [];
      }),
    );
    /** Location and variance with one of the unknown parents at 1 and the others at 0. */
    const at = (single?: number) => {
      const inputs = variable.parents.map(
        (parent) => numbers.get(parent) ?? (parent === single ? ones : none),
      );
      const location = new Float64Array(rows);
      const variance = new Float64Array(rows);
      pieces.forEach(({ run, results, noisy }, piece) => {
        const outs = Array.from({ length: results }, () => new Float64Array(rows));
        run(inputs, outs, rows);
        for (let i = 0; i < rows; i++) {
          if (choice[i] !== piece) continue;
          location[i] = outs[0][i];
          if (noisy) variance[i] = outs[1][i] > 0 ? outs[1][i] : Number.NaN;
        }
      });
      return { location, variance };
    };
    const parents = [...new Set(variable.parents)].filter((parent) => !known.has(parent));
    const { location: constant, variance } = at();
    const factors = parents.map((parent) => at(parent).location.map((value, i) => value - constant[i]));
    return { parents, constant, factors, variance };
  };
}
