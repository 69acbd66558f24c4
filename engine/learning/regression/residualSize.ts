import { cautious } from '../../../common/learning/dataFigures';
import { keptFor } from '../../../common/lists/keptFor';
import { independentTerms, lengthOf, takeAway } from './independentTerms';
import type { Design, Term } from './regressionDesign';

/** So many steps may be taken to fit all terms. */
const MOST_STEPS = 2e8;
/** Of the outcome's own deviation, where the terms foretell it all. */
const LEAST = 1e-3;

/**
 * How far rows lie from what all terms tell of them together: a typical size for the residual spread. The outcome's own
 * deviation would be a wall for a line that fits closely.
 */
export const residualSize = keptFor((design: Design): number => {
  const { terms, deviation } = design;
  const fixed = terms.filter(({ kind, spread }) => kind !== 'level' || !spread);
  const left = leftBy(design, terms) ?? leftBy(design, fixed);
  return left === undefined ? deviation : Math.max(cautious(left), LEAST * deviation);
});

function leftBy({ outcome, average }: Design, terms: Term[]) {
  const { length } = outcome;
  if (length * terms.length ** 2 > MOST_STEPS) return undefined;
  const { basis } = independentTerms(terms);
  const freedom = length - basis.length;
  if (freedom < 1) return undefined;
  // Around their average, large values keep the digits of what is left.
  const rest = terms.some(({ kind }) => kind === 'intercept')
    ? outcome.map((y) => y - average)
    : outcome.slice();
  for (const direction of basis) takeAway(rest, direction);
  return { deviation: lengthOf(rest) / Math.sqrt(freedom), freedom };
}
