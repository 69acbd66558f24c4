import { BOOLEAN_STATE_NAMES } from '../../../common/document/booleanStates';
import type { Intervention, Node, ObservationEntry } from '../../../common/document/documentTypes';
import { isContinuousNode, isSimulationNode } from '../../../common/document/nodePredicates';
import { intervalBoundaries } from '../../../common/document/stateIntervals';
import { observationEntryText } from '../../../common/results/resultTexts';

type Entry = Partial<ObservationEntry>;

/** The observed values that are in none of the node's states, as when a state was deleted: the engine ignores them. */
export function lostEntries<Each extends Entry>(node: Node, entries: readonly Each[]): Each[] {
  const { states = [] } = node.configuration;
  const continuous = isContinuousNode(node);
  if (!entries.length || !states.length || (continuous && isSimulationNode(node))) return [];
  const isKnown = continuous ? isInRange(node) : isState(node);
  return entries.filter((entry) => !isKnown(entry));
}

/** “at "Blue", which is not one of its states (Red, Green)” */
export function lostEntryText(node: Node, entry: Entry): string {
  const { states = [] } = node.configuration;
  const place = isContinuousNode(node) ? 'in none of its ranges' : 'not one of its states';
  return `at "${observationEntryText(entry)}", which is ${place} (${states.join(', ')})`;
}

/** What to say beside an observation that is ignored, or in part; null for others. */
export function lostEntriesNote(node: Node, entries: readonly Entry[]): string | null {
  const [lost] = lostEntries(node, entries);
  return lost ? `Observed ${lostEntryText(node, lost)}: the calculation ignores it.` : null;
}

/** The same of a do() setting. */
export function lostInterventionNote(node: Node, intervention: Intervention): string | null {
  const [lost] = lostEntries(node, [interventionEntry(intervention)]);
  return lost ? `Set ${lostEntryText(node, lost)}: the calculation ignores it.` : null;
}

export function interventionEntry({ state, value }: Intervention): Entry {
  return { value: state ?? value };
}

function isState({ configuration: { states = [], type } }: Node) {
  const accepted = (type === 'Boolean' ? [...states, ...BOOLEAN_STATE_NAMES] : states).map((each) =>
    each.trim(),
  );
  const isValue = (number: number) => {
    // "5" and "5.0" are the same value, and the states of a ranked node share the numbers from 0 to 1.
    if (type === 'DiscreteReal') return states.map(Number).includes(number);
    return type === 'Ranked' && number >= 0 && number <= 1;
  };
  return ({ value }: Entry) => {
    const text = String(value).trim();
    return accepted.includes(text) || (!!text && isValue(Number(text)));
  };
}

/** A text that is no number is refused by the engine, and the user told then. */
function isInRange({ configuration: { states = [], type } }: Node) {
  const ranges = states.map(rangeOf);
  return ({ value, censoring }: Entry) => {
    const text = String(value ?? '').trim();
    if (!censoring && !text) return true;
    const observed = censoring ? [censoring.min ?? -Infinity, censoring.max ?? Infinity] : rangeOf(text);
    return observed.some(Number.isNaN) || ranges.some((range) => overlap(range, observed, type));
  };
}

const rangeOf = (label: string) => intervalBoundaries([label], false);

/** Ranges that only touch share no value, unless one of them is a single one. */
function overlap([from, to]: number[], [lower, upper]: number[], type: Node['configuration']['type']) {
  const [least, greatest] = [Math.max(from, lower), Math.min(to, upper)];
  const isClosed = type === 'IntegerInterval' || from === to || lower === upper;
  return isClosed ? least <= greatest : least < greatest;
}
