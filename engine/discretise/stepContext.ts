import type { CompiledExpression } from '../expressions/compileNode';
import type { Stop } from '../work/stop';
import type { Axis } from './bins';
import type { ExpressionStep } from './discretisePlan';
import { type Pieces, type Points, piecesOf } from './points';
import { type Fineness, inBin, pointsFor, type Rows, rowsOf } from './rows';
import { partsFor, type Spreads, spreadsOf } from './spreads';
import { axesTogether, bondsOf, possibleBy, sharesTogether, weighTogether } from './together';
import type { Turns } from './turns';

export interface TableOptions {
  /** Points in the states of numeric parents that have states. */
  ofStates: number;
  /** Half the width of the window around the observed value of a formula. */
  tolerance: number;
  stop: Stop;
  /** The law that an axis has, whatever the states of others. */
  lawOf(axis: number): Extract<CompiledExpression, { kind: 'law' }> | undefined;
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
  /**
   * By numeric axis read: how much of a state of the child hangs on where inside of the bin a value lies, as a share of
   * the state's own probability.
   */
  unclear: Map<number, Float64Array>;
  /** The share of all columns in which the expression has no value. */
  missing: number;
  /** As that of an axis, by the step's own law. */
  tail: number;
}

/** One expression on the axes that it reads. */
export interface Context {
  step: ExpressionStep;
  compiled: CompiledExpression;
  turns: Turns;
  /** The first of them are partitions, in the state that `within` says. */
  read: number[];
  within: ReadonlyMap<number, number>;
  axes: readonly Axis[];
  options: TableOptions;
  blur: StepTable['blur'];
  reported: Pick<StepTable, 'tail'>;
  /** Columns whose bins have no values that go together. */
  impossible: Set<number>;
}

/** One combination of the states that choose an expression; nothing is chosen by what has no value. */
export interface Choice {
  within: ReadonlyMap<number, number>;
  /** How likely it is before any finding. */
  chance: number;
  /** The place of its expression. */
  part?: number;
}

export function choicesOf({ partitions }: ExpressionStep, axes: readonly Axis[]): Choice[] {
  const choices: Choice[] = [];
  const states = partitions.map(() => 0);
  let next = 0;
  do {
    const isComplete = partitions.every(
      (axis, i) => !axes[axis].valueless || states[i] < axes[axis].size - 1,
    );
    choices.push({
      within: new Map(partitions.map((axis, i) => [axis, states[i]])),
      chance: partitions.reduce((product, axis, i) => product * axes[axis].shares[states[i]], 1),
      part: isComplete ? next++ : undefined,
    });
    for (let i = states.length - 1; i >= 0 && ++states[i] === axes[partitions[i]].size; i--) states[i] = 0;
  } while (states.some((state) => state > 0));
  return choices;
}

function restricted<T extends Points | Pieces>(all: T[], { read, within }: Context): T[] {
  return all.map((each, i) => {
    const state = within.get(read[i]);
    return state === undefined ? each : inBin(each, state);
  });
}

export function rowsFor(context: Context, rules: Fineness['rules'], parts?: number[]): Rows {
  const { axes, read, options } = context;
  const bonds = bondsOf(context);
  const fineness = { rules, ofStates: options.ofStates };
  const points = restricted(pointsFor(axesTogether(context, bonds), read, fineness, parts), context);
  const rows = rowsOf(axes, read, points);
  weighTogether(rows, bonds, context);
  return rows;
}

export function spreadsFor(context: Context, most = Infinity): Spreads {
  const { axes, read, compiled, turns } = context;
  const ofStates = compiled.kind === 'state';
  const parts = Math.min(most, partsFor(axes, read, ofStates));
  const bonds = bondsOf(context);
  const together = axesTogether(context, bonds);
  const pieces = restricted(
    read.map((axis) => piecesOf(together[axis], parts)),
    context,
  );
  // Both sides of a jump may be the same, and then the formula doesn't read what decides.
  const isRead = ({ program }: CompiledExpression) =>
    program.inputs.every(({ position }) => read.includes(position));
  const formula = {
    program: compiled.program,
    ofStates,
    jumps: turns.jumps.filter(isRead),
    rounded: turns.rounded.filter(isRead),
    isPossible: possibleBy(bonds, context),
  };
  // The many pieces of a single axis are as good as even.
  const isSmooth = read.length > 1 && !ofStates && !formula.jumps.length && !formula.rounded.length;
  return spreadsOf(
    formula,
    axes,
    read,
    isSmooth ? pieces.map(trimmed) : pieces,
    context.impossible,
    sharesTogether(pieces, bonds, context),
  );
}

/** Even pieces that have the means of those that lean. */
function trimmed({ from, to, lean, ...rest }: Pieces): Pieces {
  const [starts, ends] = [from.slice(), to.slice()];
  for (let i = 0; i < from.length; i++) {
    const way = ((to[i] - from[i]) / 3) * lean(i);
    if (way > 0) starts[i] += way;
    else ends[i] += way;
  }
  return { ...rest, lean, from: starts, to: ends };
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
