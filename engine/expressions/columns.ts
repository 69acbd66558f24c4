import { power, quotient } from '../../common/expressions/evaluateFormula';
import type { BinaryOperator } from '../../common/expressions/formula';

/** Writes the first `count` cells of `out` from those of the arguments. `out` is never one of them. */
export type ColumnLoop = (out: Float64Array, args: readonly Float64Array[], count: number) => void;

/** Column operations in the order in which they run. Every column has a number; nothing is written twice. */
export interface ColumnProgram {
  columns: number;
  /** Columns that the caller gives: where each stands in the list given. */
  inputs: { column: number; position: number }[];
  constants: { column: number; value: number }[];
  steps: { loop: ColumnLoop; args: number[]; column: number }[];
  results: number[];
}

/** Runs a program: `inputs` and `outs` hold at least `count` cells; each of `outs` takes one result. */
type ColumnRunner = (inputs: readonly Float64Array[], outs: readonly Float64Array[], count: number) => void;

/** Cells worked on at a time: so few that all columns stay in the processor's nearest memory. */
const BLOCK = 512;

/** Makes the buffers of a program once, so that a run allocates nothing for each draw. */
export function columnRunner({ columns, inputs, constants, steps, results }: ColumnProgram): ColumnRunner {
  const cells: Float64Array[] = new Array(columns);
  for (const { column, value } of constants) cells[column] = new Float64Array(BLOCK).fill(value);
  for (const { column } of steps) cells[column] = new Float64Array(BLOCK);
  const bound = steps.map(({ loop, args, column }) => ({
    loop,
    from: args,
    column,
    args: new Array<Float64Array>(args.length),
  }));
  // The last step often is the only result: it writes where the caller wants it.
  const last = steps.length ? steps[steps.length - 1].column : -1;
  const direct = results.indexOf(last);

  return (given, outs, count) => {
    for (let start = 0; start < count; start += BLOCK) {
      const size = Math.min(BLOCK, count - start);
      for (const { column, position } of inputs) {
        cells[column] = start ? given[position].subarray(start, start + size) : given[position];
      }
      if (direct >= 0) cells[last] = start ? outs[direct].subarray(start, start + size) : outs[direct];
      for (const { loop, from, column, args } of bound) {
        for (let i = 0; i < from.length; i++) args[i] = cells[from[i]];
        loop(cells[column], args, size);
      }
      for (let i = 0; i < results.length; i++) {
        if (i !== direct) copy(outs[i], start, cells[results[i]], size);
      }
    }
  };
}

function copy(out: Float64Array, start: number, column: Float64Array, count: number) {
  for (let i = 0; i < count; i++) out[start + i] = column[i];
}

/** Each operator as a loop; the same values as `OPERATORS` gives one by one. */
export const OPERATOR_LOOPS: Record<BinaryOperator, ColumnLoop> = {
  '+'(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = a[i] + b[i];
  },
  '-'(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = a[i] - b[i];
  },
  '*'(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = a[i] * b[i];
  },
  '/'(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = quotient(a[i], b[i]);
  },
  '%'(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = a[i] % b[i];
  },
  '^'(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = power(a[i], b[i]);
  },
  '<'(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = a[i] < b[i] ? 1 : a[i] >= b[i] ? 0 : Number.NaN;
  },
  '<='(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = a[i] <= b[i] ? 1 : a[i] > b[i] ? 0 : Number.NaN;
  },
  '>'(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = a[i] > b[i] ? 1 : a[i] <= b[i] ? 0 : Number.NaN;
  },
  '>='(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = a[i] >= b[i] ? 1 : a[i] < b[i] ? 0 : Number.NaN;
  },
  '=='(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = a[i] === b[i] ? 1 : a[i] < b[i] || a[i] > b[i] ? 0 : Number.NaN;
  },
  '!='(out, [a, b], count) {
    for (let i = 0; i < count; i++) out[i] = a[i] === b[i] ? 0 : a[i] < b[i] || a[i] > b[i] ? 1 : Number.NaN;
  },
  '&&'(out, [a, b], count) {
    for (let i = 0; i < count; i++) {
      const other = b[i] === 0 ? 0 : Number.isNaN(b[i]) ? Number.NaN : 1;
      out[i] = a[i] === 0 ? 0 : Number.isNaN(a[i]) ? Number.NaN : other;
    }
  },
  '||'(out, [a, b], count) {
    for (let i = 0; i < count; i++) {
      const other = b[i] === 0 ? 0 : Number.isNaN(b[i]) ? Number.NaN : 1;
      out[i] = a[i] === 0 ? other : Number.isNaN(a[i]) ? Number.NaN : 1;
    }
  },
};

export const negative: ColumnLoop = (out, [a], count) => {
  for (let i = 0; i < count; i++) out[i] = -a[i];
};

export const not: ColumnLoop = (out, [a], count) => {
  for (let i = 0; i < count; i++) out[i] = a[i] === 0 ? 1 : Number.isNaN(a[i]) ? Number.NaN : 0;
};

/** The second column where the first is true, else the third. */
export const choose: ColumnLoop = (out, [condition, a, b], count) => {
  for (let i = 0; i < count; i++) {
    out[i] = condition[i] === 0 ? b[i] : Number.isNaN(condition[i]) ? Number.NaN : a[i];
  }
};

export const least: ColumnLoop = (out, [a, b], count) => {
  for (let i = 0; i < count; i++) out[i] = Math.min(a[i], b[i]);
};

export const greatest: ColumnLoop = (out, [a, b], count) => {
  for (let i = 0; i < count; i++) out[i] = Math.max(a[i], b[i]);
};

/** A function of so many numbers as a loop. */
export function eachRow(evaluate: (...numbers: number[]) => number, arity: number): ColumnLoop {
  switch (arity) {
    case 1:
      return (out, [a], count) => {
        for (let i = 0; i < count; i++) out[i] = evaluate(a[i]);
      };
    case 2:
      return (out, [a, b], count) => {
        for (let i = 0; i < count; i++) out[i] = evaluate(a[i], b[i]);
      };
    case 3:
      return (out, [a, b, c], count) => {
        for (let i = 0; i < count; i++) out[i] = evaluate(a[i], b[i], c[i]);
      };
    case 4:
      return (out, [a, b, c, d], count) => {
        for (let i = 0; i < count; i++) out[i] = evaluate(a[i], b[i], c[i], d[i]);
      };
    case 5:
      return (out, [a, b, c, d, e], count) => {
        for (let i = 0; i < count; i++) out[i] = evaluate(a[i], b[i], c[i], d[i], e[i]);
      };
    case 6:
      return (out, [a, b, c, d, e, f], count) => {
        for (let i = 0; i < count; i++) out[i] = evaluate(a[i], b[i], c[i], d[i], e[i], f[i]);
      };
    default:
      return eachList((list) => evaluate(...(list as number[])));
  }
}

/** A function of a list as a loop; the list is the same for every row, refilled. */
export function eachList(evaluateList: (numbers: ArrayLike<number>) => number): ColumnLoop {
  return (out, args, count) => {
    const row = new Array<number>(args.length).fill(0);
    for (let i = 0; i < count; i++) {
      for (let j = 0; j < args.length; j++) row[j] = args[j][i];
      out[i] = evaluateList(row);
    }
  };
}

/** For a column of states by position: what `table` holds for each; no value for positions outside it. */
export function lookUp(table: ArrayLike<number>): ColumnLoop {
  return (out, [states], count) => {
    for (let i = 0; i < count; i++) out[i] = table[states[i]] ?? Number.NaN;
  };
}
