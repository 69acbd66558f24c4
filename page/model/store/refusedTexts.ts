import type { Model } from '../../../common/document/documentTypes';
import { networkById } from '../document/modelLookUps';
import { isExpressionTable } from '../tables/compiledTables';
import type { Draft, DraftPlace } from './drafts';

/*
 * A text typed for a parameter that is no single expression, as a bracket is missing, would change the other parameters. It
 * stays a draft beside the formula until one of the two is changed.
 */

export interface RefusedText {
  /** The parameter's position. */
  at: number;
  text: string;
  /** The whole formula as it was then. */
  formula: string;
}

const FIELDS = { expressions: 'formula', initialExpressions: 'formula at the first step' } as const;
type Expressions = keyof typeof FIELDS;

/** `position`: among the expressions of the table, or of its first step. */
export function refusedTextPlace(
  network: string,
  node: string,
  { firstStep, position }: { firstStep: boolean; position: number },
): DraftPlace {
  return { network, node, field: `${FIELDS[firstStep ? 'initialExpressions' : 'expressions']} ${position}` };
}

export function isRefusedText({ place: { field = '' } }: Draft): boolean {
  return field.startsWith(FIELDS.expressions);
}

/** Whether the formula that the text was typed into is still there. */
export function isStillRefused(model: Model, { place, value }: Draft): boolean {
  const node = networkById(model, place.network)?.nodes.find(({ id }) => id === place.node);
  const [, words, position] = /^(.*) (\d+)$/.exec(place.field ?? '') ?? [];
  const list = (Object.keys(FIELDS) as Expressions[]).find((each) => FIELDS[each] === words);
  const formula = (list && node?.configuration.table?.[list]?.[Number(position)]) ?? '';
  // A grid may have taken the formula's place, and keeps it for later.
  return !!node && isExpressionTable(node) && formula === (value as RefusedText).formula;
}
