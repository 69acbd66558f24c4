/*
 * Checks that `numbersInside`, given places spread evenly over 0 to 1, returns the numbers of an
 * integer range equally often and in rising order.
 */
import { expect, it } from 'vitest';
import type { NodeStates } from '../document/networkModel';
import { numbersInside } from './stateNumbers';

it('draws each whole number of a range as often as the others', () => {
  const ranges = [
    [-7, -4],
    [-3, -3],
    [-2, 0],
    [1, 2],
    [5, 17],
  ];
  const states: NodeStates = {
    labels: ranges.map(String),
    lower: Float64Array.from(ranges, ([from]) => from),
    upper: Float64Array.from(ranges, ([, to]) => to),
  };
  for (const [state, [from, to]] of ranges.entries()) {
    const all = Array.from({ length: 100 }, (_, i) => i - 50).filter((k) => k >= from && k <= to);
    const drawn = new Float64Array(10 * all.length);
    // Midpoints stay off the borders between numbers: -7 to -4 gets 40 places from 0.0125 to
    // 0.9875, ten for each number.
    const places = drawn.map((_, i) => (i + 0.5) / drawn.length);
    numbersInside(
      drawn,
      drawn.map(() => state),
      places,
      { type: 'IntegerInterval', states },
      drawn.length,
    );
    expect([...drawn]).toEqual(all.flatMap((k) => new Array(10).fill(k)));
  }
});
