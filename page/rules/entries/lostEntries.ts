import type { Intervention, Node, ObservationEntry } from '../../../common/document/documentTypes';
import { isContinuousNode, isSimulationNode, stateCount } from '../../../common/document/nodePredicates';
import { isLabelType } from '../../../common/document/nodeTypeClasses';
import { endsFound, foundEntryText, readEntry } from '../../../common/document/readFinding';
import { rangeOf } from '../../../common/document/stateIntervals';

type Entry = Partial<ObservationEntry>;

/** The observed values that are in none of the node's states, as when a state was deleted: the engine ignores them. */
export function lostEntries<Each extends Entry>(node: Node, entries: readonly Each[]): Each[] {
  if (!entries.length || !stateCount(node) || (isContinuousNode(node) && isSimulationNode(node))) return [];
  return entries.filter((entry) => isLost(node, entry));
}

/** “at "Blue", which is not one of its states (Red, Green)” */
export function lostEntryText(node: Node, entry: Entry): string {
  const { states = [] } = node.configuration;
  const place = isContinuousNode(node) ? 'in none of its ranges' : 'not one of its states';
  return `at "${foundEntryText(entry)}", which is ${place} (${states.join(', ')})`;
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

function isLost(node: Node, entry: Entry): boolean {
  const { type, states = [] } = node.configuration;
  const found = readEntry(node, entry);
  // A text that is no number is refused by the engine, and the user told then.
  if (!found || (found.kind === 'state' && found.state < 0)) return !isContinuousNode(node);
  if (found.state >= 0 || found.kind === 'state') return false;
  if (isLabelType(type)) return true;
  // The states of a ranked node share the numbers from 0 to 1.
  const ranges = type === 'Ranked' ? [[0, 1]] : states.map(rangeOf);
  return !ranges.some((range) => overlap(range, endsFound(found), type));
}

/** Ranges that only touch share no value, unless one of them is a single one. */
function overlap([from, to]: number[], [lower, upper]: number[], type: Node['configuration']['type']) {
  const [least, greatest] = [Math.max(from, lower), Math.min(to, upper)];
  const isClosed = type === 'IntegerInterval' || from === to || lower === upper;
  return isClosed ? least <= greatest : least < greatest;
}
