/*
 * Fits single values as a fixed function of the factors, trying a sum of effects and, where the
 * values allow it, a product, which is a sum of logarithms. Each scale gets its own design and
 * fit, and the lower score wins. The winner's rows then decide which cases are pinned down, and
 * `figures`, the judged answers, the terms and the expression all follow from that. Effects live
 * on the winning scale, while values, errors and residuals are reported on the original one.
 */
import type { ElicitationFitRequest, FittedAnswer } from '../../common/routes/elicitationRouteTypes';
import { type CaseFit, directionConflicts, isKnown, missingEffects, openColumns, statusOf } from './caseFit';
import { chooseDesign } from './chooseDesign';
import { isDiscrete, type Parts, rowOf } from './design';
import { fitEffects } from './effectFit';
import { effectTerm } from './effectTerm';
import { contradictions, errorOf, HELD } from './expertAnswers';
import { multiplied } from './jointRules';
import { isPinned, openDirections } from './leastSquares';
import { suggestionsFor } from './suggestions';
import { powerText, sumText, type Term } from './writing';

/** How exactly a single value is meant, as a share of what the answers span. */
const TOLERANCE = 0.06;

/** Where the factors' effects add up. */
interface Scale {
  of(value: number): number;
  /**
   * Must undo `of`, since fitted sums become values again through it.
   */
  back(sum: number): number;
  text(terms: Term[]): string;
  effect: 'shift' | 'ratio';
}

const SUM: Scale = {
  of: (value) => value,
  back: (sum) => sum,
  text: (terms) => sumText(terms),
  effect: 'shift',
};
const PRODUCT: Scale = {
  of: Math.log,
  back: Math.exp,
  text: (terms) => powerText(terms),
  effect: 'ratio',
};

/** A numeric node that is a fixed function of its factors, without any spread. */
export function fitFunction(request: ElicitationFitRequest, parts?: Parts): CaseFit {
  const { parents } = request;
  const answers = request.answers.filter(({ value }) => Number.isFinite(value));
  const asked = { ...request, answers };
  const values = answers.map(({ value }) => value!);
  const span = Math.max(...values) - Math.min(...values);
  // Answers from 10 to 60 span 50, so the unit is 3. If all are 20 the span is 0 and their size
  // counts instead, giving 1.2; if all are 0 it is 0.06. This keeps the divisions by an error
  // below away from zero.
  const unit = TOLERANCE * (span || Math.max(...values.map(Math.abs)) || 1);
  const errors = answers.map((answer) => errorOf(answer) * unit);
  const fitOn = (scale: Scale) => {
    const isSum = scale === SUM;
    const quantity = {
      values: values.map(scale.of),
      errors: isSum ? errors : errors.map((error, i) => error / values[i]),
      none: values.map(() => false),
      turn: 1,
    };
    const design = chooseDesign(asked, [quantity], parts, isSum ? 'value' : 'scale');
    const [fit] = fitEffects(asked, design.columns, [quantity], [multiplied(design.columns, parts)], parts);
    // Each column costs one point, so a larger design has to earn its columns by a better fit.
    return { ...design, ...fit, scale, score: fit.score + design.columns.length };
  };
  // Numbers may multiply, as a price and a volume do.
  const isProduct = parents.some((factor) => !isDiscrete(factor)) && values.every((value) => value > 0);
  const fits = [SUM, ...(isProduct ? [PRODUCT] : [])].map(fitOn);
  // The product must be better by more than rounding; on a tie the sum stays, as it comes first.
  const { scale, columns, alternatives, messages, rule, effects } = fits.reduce((a, b) =>
    b.score < a.score - 1e-6 ? b : a,
  );
  const rows = answers.map(({ config }) => rowOf(columns, config));
  const open = openDirections(rows, columns.length);
  const isOpen = openColumns(open, columns);
  const figures: CaseFit['figures'] = (config) => {
    const row = rowOf(columns, config);
    return isPinned(row, open) ? { value: scale.back(rule.at(row, effects[0])) } : undefined;
  };
  const judged = answers.flatMap(({ id, config }, i): FittedAnswer[] => {
    const fitted = figures(config);
    // An answer whose case is not pinned down cannot be judged and is left out.
    if (!fitted) return [];
    // The distance in units of the answer's own error: 60 against a fitted 54 with an error of 3
    // gives 2.
    const residual = (values[i] - fitted.value!) / errors[i];
    return [{ id, fitted, outside: Math.abs(residual) > HELD, residual }];
  });
  const conflicts = [
    ...contradictions(answers, parents, (a, b) => a.value !== b.value),
    ...directionConflicts(asked, values, errors, parts),
  ];
  return {
    status: statusOf(rows, columns.length, open, conflicts),
    family: 'function',
    columns,
    coefficients: effects,
    terms: columns.map((column, i) => {
      const effect = effects[0][i];
      // The intercept is turned back into an amount; other effects stay on the fitted scale, and
      // `scale.effect` tells whether they shift or multiply.
      return effectTerm(column, column.intercept ? scale.back(effect) : effect, isOpen[i], scale.effect);
    }),
    answers: judged,
    missing: missingEffects(isOpen, columns, parents),
    conflicts,
    suggestions: suggestionsFor(request, judged, parts),
    messages,
    alternatives,
    figures,
    expression(part) {
      // Null tells the caller that no formula holds for this part, either for lack of answers or
      // because a column it needs is open.
      if (!answers.length || !isKnown(columns, isOpen, part)) return null;
      return `Arithmetic(${scale.text(rule.terms(effects[0], part))})`;
    },
  };
}
