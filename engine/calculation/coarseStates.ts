import type { ModelNode } from '../document/networkModel';
import { stateHolding } from '../document/states';

/*
 * What may change when states are read evenly, in parts of the values' mean distance from the mean: the mean, and the place
 * of a value on average. A normal law in states as wide as its standard deviation stays far below both.
 */
const MEAN_MOVED = 0.1;
const MOVED = 0.25;

/** Whether closed states tell too little of the values that a node's law gives, of which some were drawn. */
export function isCoarse({ states, type }: Pick<ModelNode, 'states' | 'type'>, drawn: Float64Array): boolean {
  const { lower, upper, labels } = states!;
  const whole = type === 'IntegerInterval';
  const values = drawn.filter((value) => stateHolding(states!, value) >= 0).sort();
  if (!values.length) return false;
  let sum = 0;
  for (const value of values) sum += value;
  const mean = sum / values.length;
  let [spread, moved, meanMoved, unseen] = [0, 0, 0, 0];
  for (let state = 0, from = 0, to = 0; state < labels.length; state++, from = to) {
    const width = upper![state] - lower![state];
    while (to < values.length && stateHolding(states!, values[to]) === state) to++;
    // A state that no draw reached may hold as much as one of them, all of it at the near end.
    if (from === to) unseen = Math.max(unseen, width / 2);
    for (let i = from; i < to; i++) {
      const place = (i - from + 0.5) / (to - from);
      const even = lower![state] + (whole ? Math.floor(place * (width + 1)) : place * width);
      spread += Math.abs(values[i] - mean);
      moved += Math.abs(even - values[i]);
      meanMoved += even - values[i];
    }
  }
  return moved > MOVED * spread || Math.max(Math.abs(meanMoved), unseen) > MEAN_MOVED * spread;
}
