import type { Node, ObservationEntry } from '../../../common/document/documentTypes';
import { isContinuousNode, isSimulationNode, stateCount } from '../../../common/document/nodePredicates';
import { formatIntervalState } from '../../../common/document/stateIntervals';
import { parseRangeText, sameRange } from '../../kit/text/rangeText';

type Entries = readonly ObservationEntry[] | null | undefined;

/** A range to weigh: a state of the node, or one that it no longer has. */
interface RangeLikelihoodRow {
  label: string;
  state: string | null;
  /** The position of its entry in the observation. */
  entry: number | null;
  weight: number | null;
}

export function isIntervalNodeWithStates(node: Node): boolean {
  return isContinuousNode(node) && !isSimulationNode(node) && stateCount(node) > 0;
}

/** Whether the observation weighs ranges of an interval node, rather than naming one value. */
export function isRangeLikelihoodEntry(node: Node, entries: Entries): boolean {
  if (!entries?.length || !isIntervalNodeWithStates(node)) return false;
  return entries.every(({ value, censoring }) => !censoring && parseRangeText(value) !== null);
}

/** An observation that weighs several states or ranges. */
export function isSoftObservation(node: Node, entries: Entries): boolean {
  return (entries?.length ?? 0) > 1 || isRangeLikelihoodEntry(node, entries);
}

export function rangeLikelihoodRows(node: Node, entries: Entries): RangeLikelihoodRow[] {
  const { type, states = [] } = node.configuration;
  const shown = (label: string) => formatIntervalState(label, type === 'IntegerInterval');
  const open = new Map((entries ?? []).map((entry, i) => [i, entry]));
  const rows = states.map((state): RangeLikelihoodRow => {
    const range = parseRangeText(state);
    const fits = ({ value }: ObservationEntry) => {
      const observed = range && parseRangeText(value);
      return String(value) === state || (!!observed && sameRange(observed, range));
    };
    const [entry, found] = [...open].find(([, each]) => fits(each)) ?? [null, null];
    if (entry !== null) open.delete(entry);
    return { label: shown(state), state, entry, weight: found && (found.weight ?? 1) };
  });
  const earlier = [...open].map(
    ([entry, { value, weight = 1 }]): RangeLikelihoodRow => ({
      label: shown(String(value)),
      state: null,
      entry,
      weight,
    }),
  );
  return [...rows, ...earlier];
}

/** The entries with the row's weight changed; one of 0 takes its entry out. */
export function setEntryWeight(
  entries: Entries,
  { entry, state }: RangeLikelihoodRow,
  weight: number,
): ObservationEntry[] {
  const list = [...(entries ?? [])];
  if (entry !== null)
    return weight > 0 ? list.with(entry, { ...list[entry], weight }) : list.toSpliced(entry, 1);
  return state !== null && weight > 0 ? [...list, { value: state, weight }] : list;
}
