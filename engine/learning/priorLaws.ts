/*
 * Turns the text of a prior into a distribution function and a quantile function, or refuses with
 * a message that names the parameter. `priorLaw` has `readLaw` parse the text, check its numbers
 * and apply any window, and then makes sure that some of the law lies where the parameter can.
 * Both functions hold on to the checked numbers, so the text is read once.
 */
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { FormulaError } from '../../common/expressions/formula';
import { lawParameters } from '../../common/laws/lawTable';
import { truncatedCdf, truncatedQuantile, type Window, windowOf } from '../../common/laws/truncation';
import { readExpression } from '../document/nodeExpression';
import { Refusal } from '../work/refusal';

/** A prior with known numbers. */
interface PriorLaw {
  text: string;
  cdf(x: number): number;
  quantile(share: number): number;
}

/** Where a parameter can lie. */
export type Support = 'real' | 'positive' | 'unit';

const ENDS: Record<Support, [lower: number, upper: number, words: string]> = {
  real: [-Infinity, Infinity, ''],
  positive: [0, Infinity, 'above 0'],
  unit: [0, 1, 'between 0 and 1'],
};

/** Reads the law that someone gave for a parameter; `what` names the parameter in refusals. */
export function priorLaw(text: unknown, what: string, support: Support = 'real'): PriorLaw {
  const law = readLaw(text, what);
  const [lower, upper, words] = ENDS[support];
  // Only a law with next to nothing in the support is refused. Normal(0, 1) passes for 'positive'
  // with half of its mass and is returned uncut, whereas Uniform(-3, -1) has 0 there. The negated
  // comparison refuses NaN too.
  if (!(law.cdf(upper) - law.cdf(lower) > 1e-12)) {
    throw new Refusal(`The prior of ${what}, “${text}”, has nothing ${words}, where ${what} must lie.`);
  }
  return law;
}

function readLaw(text: unknown, what: string): PriorLaw {
  const refuse = (why: string) =>
    new Refusal(`The prior of ${what}, “${text ?? ''}”, cannot be read: ${why}`);
  if (typeof text !== 'string' || !text.trim()) throw refuse('it is blank.');
  try {
    const expression = readExpression(text, 'ContinuousInterval');
    if (expression.kind !== 'law') throw refuse('a distribution is needed.');
    const { law, parameters, window } = expression;
    const number = (formula: (typeof parameters)[number]) => {
      // The bounds of a window pass through here as well, so neither of them can be infinite.
      const value = evaluateFormula(formula);
      if (typeof value !== 'number' || !Number.isFinite(value))
        throw refuse('its parameters must be numbers.');
      return value;
    };
    const [a, b, c, d] = lawParameters(law, parameters.map(number));
    // The check comes before the window is worked out, which already uses these parameters.
    const problem = law.check(a, b, c, d);
    if (problem) throw refuse(problem);
    if (!window) {
      return {
        text,
        // `priorLaw` asks at infinite ends, which are answered here without the law's own formula.
        cdf: (x) => (x === Infinity ? 1 : x === -Infinity ? 0 : law.cdf(x, a, b, c, d)),
        quantile: (share) => law.quantile(share, a, b, c, d),
      };
    }
    const cut: Window = windowOf(law, number(window[0]), number(window[1]), a, b, c, d);
    if (!(cut.mass > 0)) throw refuse('nothing of it lies between its bounds.');
    return {
      text,
      cdf: (x) => (x === Infinity ? 1 : x === -Infinity ? 0 : truncatedCdf(law, cut, x, a, b, c, d)),
      quantile: (share) => truncatedQuantile(law, cut, share, a, b, c, d),
    };
  } catch (error) {
    if (error instanceof FormulaError) throw refuse(error.message);
    throw error;
  }
}
