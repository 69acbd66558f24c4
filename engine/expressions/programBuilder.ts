import type { ColumnLoop, ColumnProgram } from './columns';

/** Collects column operations: constants are folded, and what was already asked for is not calculated again. */
export interface ProgramBuilder {
  /** The column at this position of the caller's list. */
  input(position: number): number;
  constant(value: number): number;
  /** The value of a column that is the same for every row. */
  constantOf(column: number): number | undefined;
  /** The column that the loop writes. `name` tells the operation from all others. */
  step(name: string, loop: ColumnLoop, ...args: number[]): number;
  program(results: number[]): ColumnProgram;
}

export function programBuilder(): ProgramBuilder {
  const known = new Map<string, number>();
  const constants = new Map<number, number>();
  const inputs: ColumnProgram['inputs'] = [];
  const steps: ColumnProgram['steps'] = [];
  let columns = 0;

  const once = (key: string, add: (column: number) => void) => {
    const found = known.get(key);
    if (found !== undefined) return found;
    const column = columns++;
    known.set(key, column);
    add(column);
    return column;
  };
  const constant = (value: number) =>
    once(Object.is(value, -0) ? '= -0' : `= ${value}`, (column) => constants.set(column, value));

  return {
    constant,
    constantOf: (column) => constants.get(column),
    input: (position) => once(`< ${position}`, (column) => inputs.push({ column, position })),
    step(name, loop, ...args) {
      if (args.every((column) => constants.has(column))) {
        const result = new Float64Array(1);
        loop(
          result,
          args.map((column) => Float64Array.of(constants.get(column)!)),
          1,
        );
        return constant(result[0]);
      }
      return once(`${name} ${args.join()}`, (column) => steps.push({ loop, args, column }));
    },
    program(results) {
      const needed = new Set(results);
      const kept: typeof steps = [];
      for (const step of [...steps].reverse()) {
        if (!needed.has(step.column)) continue;
        kept.unshift(step);
        for (const column of step.args) needed.add(column);
      }
      return {
        columns,
        inputs: inputs.filter(({ column }) => needed.has(column)),
        constants: [...constants]
          .filter(([column]) => needed.has(column))
          .map(([column, value]) => ({ column, value })),
        steps: kept,
        results,
      };
    },
  };
}
