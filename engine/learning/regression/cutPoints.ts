import { lawOf, lawParameters } from '../../../common/laws/lawTable';
import { readExpression } from '../../document/nodeExpression';
import { CUT_PRIOR } from './equations';
import { share } from './regressionModel';

const first = quantileOf(CUT_PRIOR.first);
const gap = quantileOf(CUT_PRIOR.gap);

/** What a cut point lies above the one before it, the first one above 0, at a place of the standard normal law. */
export function cutStep(position: number, place: number): number {
  return (position ? gap : first)(share(place));
}

function quantileOf(text: string) {
  const expression = readExpression(text, 'ContinuousInterval');
  if (expression.kind !== 'law') throw new Error('A law was expected.');
  const numbers = expression.parameters.map((formula) =>
    formula.kind === 'number' ? formula.value : Number.NaN,
  );
  const [a, b, c, d] = lawParameters(lawOf(expression.law.name)!, numbers);
  return (part: number) => expression.law.quantile(part, a, b, c, d);
}
