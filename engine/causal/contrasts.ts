/*
 * Compares two outcome laws, figure by figure, as world B minus world A. Without numbers on both
 * sides, just the difference in the event's share remains.
 */
import type { Contrast } from '../../common/document/resultTypes';
import { eventShare, numbersOf, type OutcomeLaw } from './outcomeLaw';

const LEVELS = [10, 25, 50, 75, 90];

export function contrastsOf(a: OutcomeLaw, b: OutcomeLaw): Contrast[] {
  const contrast = (name: Contrast['name'], worldA: number, worldB: number, level?: number): Contrast => ({
    name,
    ...(level !== undefined && { level }),
    value: worldB - worldA,
    worldA,
    worldB,
  });
  const [first, second] = [numbersOf(a), numbersOf(b)];
  if (!first || !second) return [contrast('ace', eventShare(a), eventShare(b))];
  const range = ({ quantile }: typeof first) => quantile(0.75) - quantile(0.25);
  // World A's median serves as threshold for both worlds and is reported as the level, so that
  // level is a value of the outcome and not a percentage.
  const median = first.quantile(0.5);
  return [
    contrast('ace', first.mean, second.mean),
    ...LEVELS.map((level) =>
      contrast('quantileShift', first.quantile(level / 100), second.quantile(level / 100), level),
    ),
    contrast('spreadSD', Math.sqrt(first.variance), Math.sqrt(second.variance)),
    contrast('spreadIQR', range(first), range(second)),
    contrast('exceedanceShift', first.above(median), second.above(median), median),
  ];
}
