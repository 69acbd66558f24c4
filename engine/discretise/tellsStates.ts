import { binsOf, nearestBin } from '../expressions/binShares';
import type { Context } from './stepContext';

/**
 * Writes the state of a number for each of its bins, which end where states do. False where one lies across a border, or the
 * step does more than that.
 */
export function tellsStates(
  table: Float64Array,
  { compiled: { program }, read, axes, step }: Context,
): boolean {
  const { free, lower, upper, whole } = axes[read[0]] ?? {};
  const { states } = step.node;
  const bins = states && binsOf({ ...step.node, states });
  if (!bins || !free || !lower || !upper || read.length > 1 || program.steps.length) return false;
  const half = whole ? 0.5 : 0;
  const borders = [...bins.lower, ...bins.upper];
  const isAcross = (from: number, bin: number) => {
    const to = upper[bin];
    return from + half < to - half && borders.some((border) => border > from && border < to);
  };
  if (lower.some(isAcross)) return false;
  const { size } = axes[step.child];
  lower.forEach((from, bin) => {
    table[bin * size + nearestBin(bins, (from + upper[bin]) / 2)] = 1;
  });
  return true;
}
