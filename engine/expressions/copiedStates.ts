import { agreeByPlace } from '../../common/document/statesByPlace';
import { namesakes } from '../document/calculationGroup';
import type { ModelNode, NodeStates } from '../document/networkModel';
import { closedRange, stateNamed } from '../document/states';
import { Refusal } from '../work/refusal';

/**
 * The states of a node that takes the value of another one: a row for each state of the source with its share in each
 * state of the target. Numbers go where they lie, labels to their namesakes, else to the state in their place, but never
 * to a state of another type.
 */
export function copiedStates(source: ModelNode, target: ModelNode): Float64Array<ArrayBuffer> {
  const from = source.states!;
  const to = target.states!;
  const count = to.labels.length;
  const table = new Float64Array(from.labels.length * count);
  const places = namesakes(from, to);
  const byPlace =
    source.type === target.type && (source.type === 'Boolean' || agreeByPlace(from.labels, to.labels));
  from.labels.forEach((label, state) => {
    const row = table.subarray(state * count, (state + 1) * count);
    if (places) row[places[state]] = 1;
    else if (from.lower && to.lower) {
      spreadOver(row, to, closedRange(from, state));
    } else {
      const same = byPlace ? state : stateNamed(target, label);
      if (same < 0 || same >= count) {
        throw new Refusal(
          `“${target.name}” takes the value of “${source.name}”, but has no state “${label}”.`,
        );
      }
      row[same] = 1;
    }
  });
  return table;
}

/** What lies beyond the outer states belongs to them. */
function spreadOver(row: Float64Array, { lower, upper }: NodeStates, [from, to]: [number, number]) {
  const last = row.length - 1;
  for (let state = 0; state <= last; state++) {
    const least = state === 0 ? -Infinity : lower![state];
    const greatest = state === last ? Infinity : Math.max(upper![state], lower![state + 1]);
    if (from === to) {
      row[state] = Number(from >= least && (from < greatest || state === last));
      continue;
    }
    row[state] = Math.max(0, Math.min(to, greatest) - Math.max(from, least)) / (to - from);
  }
  const sum = row.reduce((total, share) => total + share, 0);
  for (let state = 0; state <= last; state++) row[state] /= sum;
}
