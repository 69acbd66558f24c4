/** By these names the engine takes a Boolean node's first and second state, whatever their labels are. */
export const BOOLEAN_STATE_NAMES: readonly string[] = ['False', 'True'];

/** "False" is the first state and "True" the second, whatever their labels say; -1 for other words. */
export function truthState(word: string, count: number): number {
  const state = BOOLEAN_STATE_NAMES.indexOf(word);
  return state < count ? state : -1;
}

export const TRUE_STATE_NAMES: readonly string[] = ['True', 'Yes'];

/** The state that counts as true: the one named so, else the second of two; -1 for none. */
export function trueStateIndex(labels: readonly string[]): number {
  const named = labels.findIndex((label) => TRUE_STATE_NAMES.includes(label));
  return named < 0 && labels.length === 2 ? 1 : named;
}

/** Whether two labels say "true" or "yes" before "false" or "no". */
export function isTrueFirstBoolean(labels: readonly string[]): boolean {
  return (
    labels.length === 2 && /^\s*(true|yes)\s*$/i.test(labels[0]) && /^\s*(false|no)\s*$/i.test(labels[1])
  );
}

/** The labels in the order false, true, on which comparisons with "True" and "False" rely. */
export function booleanStatesOrder(labels: string[]): string[] {
  return isTrueFirstBoolean(labels) ? labels.toReversed() : labels;
}

/** Why two typed labels of a Boolean node are refused; nothing when they may stand. */
export function reservedBooleanStatesProblem(
  labels: readonly string[],
  current: readonly string[] = [],
): string | undefined {
  if (labels.length !== 2) return undefined;
  if (current.length === 2 && labels.every((label, i) => label === current[i])) return undefined;
  const plain = labels.map((label) => label.trim().toLowerCase());
  const reserved = labels[plain.findIndex((label) => label === 'true' || label === 'false')];
  if (reserved !== undefined) {
    return (
      `"${reserved}" is reserved. The engine resolves a comparison against the literal True or False by state ` +
      `POSITION, not by name, so a state called "${reserved}" would not mean what it says. ` +
      'Use the False / True preset, which fixes the order, or choose a different word.'
    );
  }
  if (plain.every((label) => label === 'yes' || label === 'no')) {
    return (
      'Yes and No are available as a preset, which fixes their order. ' +
      'Choose the No / Yes preset rather than typing them as custom labels.'
    );
  }
  return undefined;
}

/** The state that a comparison with "True" or "False" selects, when another one is spelled like the literal. */
export function misplacedBooleanState(labels: readonly string[], literal: string): string | undefined {
  const position = BOOLEAN_STATE_NAMES.indexOf(literal);
  if (labels.length !== 2 || position < 0 || labels[position] === literal) return undefined;
  const spelledAlike = labels[1 - position].toLowerCase() === literal.toLowerCase();
  return spelledAlike ? labels[position] : undefined;
}
