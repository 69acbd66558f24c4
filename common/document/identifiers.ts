import { RESERVED_NAMES } from '../expressions/reservedNames';

/** Names above this length are accepted, but views cut them off. */
const COMFORTABLE_LENGTH = 50;

export function isValidIdentifier(text: string): boolean {
  return /^[A-Za-z_][A-Za-z0-9_]*$/.test(text);
}

export function isReservedName(text: string): boolean {
  return RESERVED_NAMES.has(text.trim());
}

/** Why a typed identifier is refused, or "". Two ids that differ only in letter case count as the same. */
function identifierProblem(
  candidate: string,
  existingIds: string[],
  currentId: string,
  word: 'node' | 'network',
): string {
  const id = candidate.trim();
  if (!id) return 'Identifier cannot be empty.';
  if (!/^[A-Za-z_]/.test(id)) return 'Identifier must start with a letter or underscore.';
  if (!isValidIdentifier(id))
    return 'Only letters, numbers and underscores are allowed (no spaces or symbols).';
  if (isReservedName(id)) return `"${id}" is a reserved keyword and cannot be used.`;
  const taken = existingIds.some((other) => other !== currentId && other.toLowerCase() === id.toLowerCase());
  return taken ? `Another ${word} already uses this identifier.` : '';
}

export function nodeIdentifierProblem(candidate: string, existingIds: string[], currentId: string): string {
  return identifierProblem(candidate, existingIds, currentId, 'node');
}

export function networkIdentifierProblem(
  candidate: string,
  existingIds: string[],
  currentId: string,
): string {
  return identifierProblem(candidate, existingIds, currentId, 'network');
}

/** A valid identifier made of any text: "Sales (2019)" gives "Sales_2019". */
export function sanitizeIdentifier(text: string, prefix = '_'): string {
  const id = underscored(text).replace(/_{2,}/g, '_').replace(/^_|_$/g, '') || 'id';
  return isValidIdentifier(id) ? id : prefix + id;
}

/** A valid identifier that is neither reserved nor, in any letter case, among the taken ones; it joins them. */
export function uniqueIdentifier(text: string, taken: Set<string>, prefix = '_'): string {
  const base = sanitizeIdentifier(text, prefix);
  const lowerCased = new Set([...taken].map((id) => id.toLowerCase()));
  let candidate = base;
  for (let n = 2; lowerCased.has(candidate.toLowerCase()) || isReservedName(candidate); n++) {
    candidate = `${base}_${n}`;
  }
  taken.add(candidate);
  return candidate;
}

/** An identifier made of a column's name: "2nd group" gives "c_2nd_group". */
export function safeIdentifier(text: string): string {
  const id = underscored(text.trim()).replace(/^_+|_+$/g, '');
  return /^[A-Za-z]/.test(id) ? id : `c_${id || 'x'}`;
}

/** Label → its part of node ids. */
export type LabelIds = Readonly<Record<string, string>>;

/**
 * An identifier for each of some columns or labels: the one that it is known by, else one made of it. Those that would
 * give the same one are numbered in their order.
 */
export function safeIdentifiers(labels: readonly string[], known?: LabelIds): string[] {
  return numberedIds(labels, known, (label) => safeIdentifier(label).replace(/_{2,}/g, '_'), '_');
}

/** For each label what it is known by, else what `baseOf` makes of it, numbered where another has that already. */
export function numberedIds(
  labels: readonly string[],
  known: LabelIds = {},
  baseOf: (label: string) => string,
  separator: string,
): string[] {
  const own = new Map(Object.entries(known));
  const taken = new Set([...own.values()].map((id) => id.toLowerCase()));
  return labels.map((label) => {
    const kept = own.get(label);
    // A label that stands there twice has it once.
    if (kept !== undefined && own.delete(label)) return kept;
    const base = baseOf(label);
    let id = base;
    for (let n = 2; taken.has(id.toLowerCase()); n++) id = `${base}${separator}${n}`;
    taken.add(id.toLowerCase());
    return id;
  });
}

/** An identifier made of the label of a regression term: "a × b" gives "a_x_b". */
export function termIdentifier(label: string): string {
  return safeIdentifier(label.replace(' / ', '_').replace(' × ', '_x_'));
}

export function spacesToUnderscores(text: string): string {
  return text.replace(/\s+/g, '_');
}

export function nameLengthWarning(name: string): string {
  return lengthWarning(name, 'names');
}

export function identifierLengthWarning(id: string): string {
  return lengthWarning(id, 'identifiers');
}

function lengthWarning(text: string, word: string) {
  const { length } = text.trim();
  if (length <= COMFORTABLE_LENGTH) return '';
  return `${length} characters — ${word} over ${COMFORTABLE_LENGTH} get truncated in pickers and charts.`;
}

function underscored(text: string) {
  return text.replace(/[^A-Za-z0-9_]+/g, '_');
}
