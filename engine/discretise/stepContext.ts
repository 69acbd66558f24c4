import { columnRunner } from '../expressions/columns';
import type { CompiledExpression } from '../expressions/compileNode';
import type { Stop } from '../work/stop';
import type { Axis, Points } from './bins';
import type { ExpressionStep } from './plan';
import {
  type Fineness,
  inBin,
  partsFor,
  piecesFor,
  pointsFor,
  type Rows,
  rowsOf,
  type Spreads,
  spreadsOf,
} from './rows';

export interface TableOptions {
  /** Points in the states of numeric parents that have states. */
  ofStates: number;
  /** Half the width of the window around the observed value of a formula. */
  tolerance: number;
  stop: Stop;
}

export interface StepTable {
  /**
   * Over the step's partitions, its other axes and its child, which changes fastest. For a finding without the child:
   * the logarithms of how likely it is.
   */
  cells: Float64Array;
  /**
   * By numeric axis read: how much the place of the child's law varies inside each bin, as a share of the law's own
   * variance. So much of what several children have in common is lost.
   */
  blur: Map<number, Float64Array>;
  /** Moments that the step's law doesn't have. */
  endless?: Endless;
}

export type Endless = 'mean' | 'variance';

/** One expression on the axes that it reads. */
export interface Context {
  step: ExpressionStep;
  compiled: CompiledExpression;
  /** The first of them are partitions, in the state that `within` says. */
  read: number[];
  within: ReadonlyMap<number, number>;
  axes: readonly Axis[];
  options: TableOptions;
  blur: StepTable['blur'];
  reported: Pick<StepTable, 'endless'>;
}

function restricted<T extends Points | ReturnType<typeof piecesFor>[number]>(
  all: T[],
  { read, within }: Context,
): T[] {
  return all.map((each, i) => {
    const state = within.get(read[i]);
    return state === undefined ? each : inBin(each, state);
  });
}

export function rowsFor(context: Context, rules: Fineness['rules'], parts?: number[]): Rows {
  const { axes, read, options } = context;
  const points = restricted(pointsFor(axes, read, { rules, ofStates: options.ofStates }, parts), context);
  return rowsOf(axes, read, points);
}

export function run({ program }: CompiledExpression, { inputs, count }: Rows): Float64Array[] {
  const outs = program.results.map(() => new Float64Array(count));
  columnRunner(program)(inputs, outs, count);
  return outs;
}

export function spreadsFor(context: Context, most?: number): Spreads {
  const { axes, read, compiled } = context;
  const pieces = restricted(piecesFor(axes, read, partsFor(axes, read, most)), context);
  return spreadsOf(compiled.program, axes, read, pieces);
}

/** The share of each column as if the axes were independent; those held in one state count 1. */
export function columnShares(
  axes: readonly Axis[],
  read: readonly number[],
  within: ReadonlyMap<number, number>,
) {
  return read.reduce((before: Float64Array, axis) => {
    const { shares, size } = axes[axis];
    const after = new Float64Array(before.length * size);
    for (let i = 0; i < before.length; i++) {
      for (let k = 0; k < size; k++) after[i * size + k] = before[i] * (within.has(axis) ? 1 : shares[k]);
    }
    return after;
  }, Float64Array.of(1));
}
