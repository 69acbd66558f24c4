import { truthState } from './booleanStates';
import type { NodeConfiguration, Observation, ObservationEntry } from './documentTypes';
import { INTERVAL_TYPES, isLabelType } from './nodeTypeClasses';
import { rangeOf } from './stateIntervals';

type StatesOf = Pick<NodeConfiguration, 'type' | 'states' | 'simulated'>;
type Entry = Partial<ObservationEntry>;

/** A range of values; without an end it is open there. */
export type FoundRange = NonNullable<ObservationEntry['censoring']>;

/** One thing that was found. `state` is the position of the state that it names, -1 when it names none. */
export type FoundEntry =
  | { kind: 'state'; state: number; name: string }
  | { kind: 'value'; state: number; value: number }
  | ({ kind: 'range'; state: number } & FoundRange);

/** What a finding says of its node: one thing, or how likely each of several is. Nothing for the value of a constant. */
export function readFinding(
  node: { configuration: StatesOf },
  observation: Pick<Observation, 'entries' | 'constantName'> | null | undefined,
): FoundEntry | { kind: 'likelihood' } | undefined {
  const { entries = [], constantName } = observation ?? {};
  if (!entries.length || constantName) return undefined;
  return entries.length > 1 ? { kind: 'likelihood' } : readEntry(node, entries[0]);
}

/** On a node of ranges also their names are ranges, and that of a single number is this value. */
export function readEntry(
  { configuration }: { configuration: StatesOf },
  { value = '', censoring }: Entry,
): FoundEntry | undefined {
  const { type, simulated } = configuration;
  const name = String(value ?? '').trim();
  if (!name && censoring) return rangeBetween(-1, censoring.min, censoring.max);
  const isInterval = INTERVAL_TYPES.includes(type);
  const state = isInterval && simulated ? -1 : namedState(configuration, String(value ?? ''));
  if (!name && state < 0) return undefined;
  const [lower, upper] = rangeOf(name);
  if (isLabelType(type) || (state >= 0 && !isInterval) || [lower, upper].some(Number.isNaN))
    return { kind: 'state', state, name };
  return lower === upper ? { kind: 'value', state, value: lower } : rangeBetween(state, lower, upper);
}

function rangeBetween(state: number, min: unknown, max: unknown): FoundEntry {
  const isEnd = (end: unknown, open: number) => typeof end === 'number' && !Number.isNaN(end) && end !== open;
  return {
    kind: 'range',
    state,
    ...(isEnd(min, -Infinity) && { min: min as number }),
    ...(isEnd(max, Infinity) && { max: max as number }),
  };
}

/** A finding as a cell of a time table, which holds a number or the name of a state; nothing where it says less. */
export function findingCell(...[node, observation]: Parameters<typeof readFinding>): string | undefined {
  const found = readFinding(node, observation);
  const isTold = found && (found.kind === 'value' || (found.kind !== 'likelihood' && found.state >= 0));
  return isTold ? String(observation!.entries[0].value) : undefined;
}

/** The ends of a range, or of a number as a range of one value. */
export function endsFound(found: Exclude<FoundEntry, { kind: 'state' }>): [lower: number, upper: number] {
  if (found.kind === 'value') return [found.value, found.value];
  const { min = -Infinity, max = Infinity } = found;
  return [min, max];
}

export const SOFT_OBSERVATION = 'soft observation';

/** The words of a finding: "Red", "3", "2..5", "≥2", "soft observation"; "" for none. */
export function findingText(entries: readonly Entry[] | null | undefined): string {
  if (!entries?.length) return '';
  return entries.length > 1 ? SOFT_OBSERVATION : foundEntryText(entries[0]);
}

/** `signs`: what stands before the only end of a range. */
export function foundEntryText({ value, censoring }: Entry, signs = ['≥', '≤']): string {
  const { min, max } = censoring ?? {};
  if (min !== undefined && max !== undefined) return `${min}..${max}`;
  if (min !== undefined) return signs[0] + min;
  if (max !== undefined) return signs[1] + max;
  return String(value ?? '');
}

/** The state that a text names: as written, trimmed, "False" and "True" of a Boolean by position; -1 for none. */
export function namedState({ type, states = [] }: Omit<StatesOf, 'simulated'>, label: string): number {
  const exact = states.indexOf(label);
  if (exact >= 0) return exact;
  const text = label.trim();
  const trimmed = states.findIndex((each) => each.trim() === text);
  if (trimmed >= 0) return trimmed;
  if (type === 'Boolean') return truthState(text, states.length);
  // "5.0" is the value 5.
  if (type !== 'DiscreteReal' || !text) return -1;
  return states.findIndex((each) => {
    const [lower, upper] = rangeOf(each);
    return Number(text) >= lower && Number(text) <= upper;
  });
}
