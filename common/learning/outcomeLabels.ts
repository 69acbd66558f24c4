import { entryOf } from '../document/entryOf';
import type { GlmSpec } from '../document/learningTypes';

type OutcomeStates = NonNullable<GlmSpec['outcomeStates']>;

/** Nothing is noted of an outcome of 0 and 1. */
export const CODED_OUTCOME: OutcomeStates = { '0': 'False', '1': 'True' };

const YES = /^(1|yes|y|true|t|failed|failure|fail|positive|success)$/i;

const sayItThemselves = (labels: readonly string[]) => labels.every((text) => text === '0' || text === '1');

/**
 * Which of a yes/no outcome's labels is the yes: the one that it was before, so that effects don't turn round with the
 * order of the rows. Only for a new outcome is one proposed, and the form shows it.
 */
export function yesOf(labels: readonly string[], before: OutcomeStates = {}): string {
  if (sayItThemselves(labels)) return '1';
  const known = labels.find((text) => entryOf(before, text) === 'True');
  const other = labels.some((text) => entryOf(before, text) === 'False')
    ? labels.find((text) => !entryOf(before, text))
    : undefined;
  return known ?? other ?? labels.find((text) => YES.test(text)) ?? labels[1] ?? '';
}

/**
 * Whether what was known of the outcome tells the yes among its labels now: a new one may say anything. More than two are
 * no yes and no, and refused as such.
 */
export function isYesKnown(labels: readonly string[], before: OutcomeStates = CODED_OUTCOME): boolean {
  return labels.length > 2 || sayItThemselves(labels) || labels.every((text) => Object.hasOwn(before, text));
}

/** Each label with the state that the yes/no nodes have for it. */
export function outcomeStatesOf(labels: readonly string[], yes: string): OutcomeStates {
  return Object.fromEntries(labels.map((text) => [text, text === yes ? 'True' : 'False'] as const));
}
