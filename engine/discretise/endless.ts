import type { Axis, Endless } from './bins';
import type { ExpressionStep } from './plan';
import { gridOf, run } from './rows';

/*
 * A quotient goes on without end where its divisor reaches 0: the tail is thin, but it has no mean, and nearly all of a range
 * that reaches so far lies at its near end.
 */

/** A divisor as small as this part of its range counts as 0. */
const NEXT_TO_NOTHING = 1e-7;

/** Moments that a step may lack by what it reads or divides by. */
export function endlessBy({ turns, partitions, others }: ExpressionStep, axes: readonly Axis[]) {
  const sources = [...partitions, ...others].map((axis) => axes[axis].endless);
  const divisors = turns.flatMap((each) => each.divisors);
  if (sources.includes('mean') || divisors.some(reachesNothing)) return 'mean';
  return sources.find((source): source is Endless => source !== undefined);

  function reachesNothing(divisor: (typeof divisors)[number]) {
    const read = divisor.program.inputs.map(({ position }) => position);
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
}
