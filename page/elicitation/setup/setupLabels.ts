/*
 * Holds the wording of the setup choices, as pairs of a stored value and the text for the user. It
 * is plain data: the values have to match those of the record, while the texts can be reworded
 * freely.
 */
import type { ElicitationFactor, ElicitationRecord } from '../../../common/document/tableTypes';
import type { DiscreteFactor } from '../../model/elicitation/partitionFactors';

/**
 * The type parameter makes a value outside its union a compile error. A member of the union that
 * is missing from a list isn't reported.
 */
type Labels<Value extends string> = readonly (readonly [value: Value, label: string])[];
/**
 * Narrows the factors to the numeric ones, as the type of "shape" is read from them.
 */
type NumberFactor = Extract<ElicitationFactor, { kind: 'continuous' }>;

export const LET_ANSWERS_DECIDE = 'Let the answers decide';

export const CODING_LABELS: Labels<DiscreteFactor['coding']> = [
  ['perState', 'Each its own effect'],
  ['equalSteps', 'Equal steps'],
  ['auto', LET_ANSWERS_DECIDE],
];

export const SHAPE_LABELS: Labels<NumberFactor['shape']> = [
  ['auto', LET_ANSWERS_DECIDE],
  ['linear', 'The same change per unit'],
  ['log', 'The same change per doubling'],
  ['loglog', '10% more gives a fixed % more'],
  ['piecewise', 'Follow my points'],
];

/**
 * Values are plain strings in both link lists, so a misspelt one compiles.
 */
export const BINARY_LINK_LABELS: Labels<string> = [
  ['auto', LET_ANSWERS_DECIDE],
  ['logit', 'Each multiplies the odds'],
  ['noisyOr', 'Each can cause it on its own'],
];

export const RANKED_LINK_LABELS: Labels<string> = [
  ['auto', LET_ANSWERS_DECIDE],
  ['wmean', 'Weighted average'],
  ['wmin', 'Pulled down by the weakest'],
  ['wmax', 'Lifted by the strongest'],
  ['mixminmax', 'A mix of weakest and strongest'],
  ['logit', 'Fill from the answers (a grid)'],
];

export const PHRASING_LABELS: Labels<ElicitationRecord['phrasing']> = [
  ['frequency', 'Out of 100'],
  ['timesAsLikely', 'Times as likely'],
  ['odds', 'The odds multiply by'],
];

export const SPREAD_LABELS: Labels<'shared' | 'byParents'> = [
  ['shared', 'Yes, about the same'],
  ['byParents', 'No, it changes with'],
];

/**
 * withDirection removes a direction on undefined, so "none" has to be turned into that first.
 */
export const DIRECTION_LABELS: Labels<'none' | 'increasing' | 'decreasing'> = [
  ['none', 'Not sure'],
  ['increasing', 'Raises it'],
  ['decreasing', 'Lowers it'],
];
