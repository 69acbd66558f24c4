import type { Distribution } from '../../common/results/distribution';
import type { NodeStates, Variable } from '../document/networkModel';
import { stateHolding } from '../document/states';
import { binsOf, nearestBin } from '../expressions/binShares';
import { sharedColumn } from '../work/sharedColumns';

/** The states by which a number is told. */
export function statesOfNumber({ node, as }: Pick<Variable, 'node' | 'as'>): NodeStates | undefined {
  return node.states ? undefined : as.find(({ states }) => states)?.states;
}

/** How likely each state is by the law of its node's number. */
export function sharesIn(states: NodeStates, { cdf, above, mass }: Distribution): Float64Array {
  const { lower, upper } = states;
  const shares = Float64Array.from(lower!, (from, state) => {
    const to = upper![state];
    if (from === to) return mass(from);
    // A single value at an end belongs to one of the two states there.
    const atEnds = [from, to].reduce(
      (sum, end) => sum + (Number.isFinite(end) && stateHolding(states, end) === state ? mass(end) : 0),
      0,
    );
    const [below, beyond] = [cdf(from), above(to)];
    // Far out only the smaller share has its digits.
    const between = below > 0.5 ? above(from) - beyond : 1 - beyond - below;
    return Math.max(0, between - (Number.isFinite(to) ? mass(to) : 0) + atEnds);
  });
  const total = shares.reduce((sum, share) => sum + share, 0);
  return total > 0 ? shares.map((share) => share / total) : shares;
}

/** The position of the state that holds each number, or of the nearest; NaN for no value. */
export function statesHolding(
  states: NodeStates,
  { type }: Pick<Variable['node'], 'type'>,
  numbers: Float64Array,
): Float64Array {
  const bins = binsOf({ id: '', type, states })!;
  const column = sharedColumn(numbers.length);
  for (let i = 0; i < column.length; i++)
    column[i] = Number.isNaN(numbers[i]) ? Number.NaN : nearestBin(bins, numbers[i]);
  return column;
}
