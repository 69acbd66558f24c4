import type { Law } from '../../common/laws/lawTypes';
import type { Window } from '../../common/laws/truncation';
import type { CompiledExpression } from '../expressions/compileNode';
import type { Axis } from './bins';
import type { ExpressionStep } from './discretisePlan';
import { gridOf, run } from './rows';

/*
 * Where the chance of more than x falls as x^-a, only moments lower than a are finite: with a = 1 there is no mean. A
 * quotient has such a tail where its divisor reaches 0: it is thin, but nearly all of a range that reaches so far lies at
 * its near end.
 */

/** A divisor as small as this part of its range counts as 0. */
const NEXT_TO_NOTHING = 1e-7;

/** The power with which a law's tails fall, by values next to impossible; infinite for all that fall faster. */
export function tailOf(law: Law, cut: Window | undefined, [a, b, c, d]: Float64Array): number {
  if (law.kind === 'discrete') return Infinity;
  const [near, far] = [1e-100, 1e-200];
  const powerOf = (valueAt: (rest: number) => number) => {
    const ratio = valueAt(far) / valueAt(near);
    return ratio > 1 ? Math.log(near / far) / Math.log(ratio) : Infinity;
  };
  return Math.min(
    cut && cut.upper < Infinity ? Infinity : powerOf((rest) => law.quantile(1, a, b, c, d, rest)),
    cut && cut.lower > -Infinity ? Infinity : powerOf((rest) => -law.quantile(rest, a, b, c, d)),
  );
}

/** The same for a step, by what it reads or divides by. */
export function tailBy({ turns, expressions }: ExpressionStep, axes: readonly Axis[]): number {
  if (turns.some(({ divisors }) => divisors.some((divisor) => reachesNothing(divisor, axes)))) return 1;
  const tails = expressions.flatMap((compiled) =>
    compiled.program.inputs.map(({ position }) => {
      const { tail } = axes[position];
      return tail < Infinity && compiled.kind === 'value' ? tail / growth(compiled, position, axes) : tail;
    }),
  );
  return Math.min(Infinity, ...tails);
}

/** The power of an axis with which a formula grows far out. */
function growth(compiled: CompiledExpression, axis: number, axes: readonly Axis[]): number {
  const read = compiled.program.inputs.map(({ position }) => position);
  const greatestAt = (part: number) => {
    const points = read.map((each) => {
      const { lower, upper, size, reach } = axes[each];
      if (!lower) return Float64Array.from({ length: size }, (_, state) => state);
      if (each !== axis) return Float64Array.of(reach);
      return Float64Array.of(lower[0], upper![upper!.length - 1]).map((end) => part * end);
    });
    const values = run(compiled, gridOf(read, points))[0].filter((value) => !Number.isNaN(value));
    return values.reduce((most, value) => Math.max(most, Math.abs(value)), 0);
  };
  const [far, near] = [1, 0.5].map(greatestAt);
  if (far === Infinity) return Infinity;
  return near > 0 ? Math.max(0, Math.log2(far / near)) : 1;
}

function reachesNothing(divisor: CompiledExpression, axes: readonly Axis[]): boolean {
  const read = divisor.program.inputs.map(({ position }) => position);
  // What counts make comes no nearer to 0 than its last value before it.
  if (read.every((axis) => axes[axis].whole || !axes[axis].lower)) return false;
  const ends = read.map((axis) => {
    const { lower, upper, size } = axes[axis];
    return lower ? Float64Array.of(lower[0], ...upper!) : Float64Array.from({ length: size }, (_, i) => i);
  });
  const values = run(divisor, gridOf(read, ends))[0].filter(Number.isFinite);
  const least = values.reduce((a, b) => Math.min(a, b), Infinity);
  const greatest = values.reduce((a, b) => Math.max(a, b), -Infinity);
  const nearest = NEXT_TO_NOTHING * Math.max(-least, greatest);
  return least < nearest && greatest > -nearest;
}
