/*
 * Breaks the expression of a choice model into labelled lines and a short summary. Multinomial
 * logit is tried first and probit second; what neither parser accepts gives null.
 */
import { parseMultinomialLogit, parseProbit } from '../../model/tables/choiceModels';

/** A model of choice, state by state or part by part. */
interface ChoiceModelSummary {
  fn: 'MultinomialLogit' | 'Probit';
  lines: { label: string; expr?: string; note?: string }[];
  summary: string;
}

export function choiceModelSummary(
  expression: string | null | undefined,
  states: readonly string[] = [],
): ChoiceModelSummary | null {
  const predictors = parseMultinomialLogit(expression);
  if (predictors) {
    if (states.length < 2) return null;
    // The first state has no predictor, so the predictors are shifted by one: with states A, B, C
    // and predictors p, q, B gets p and C gets q.
    const [reference, ...others] = states;
    return {
      fn: 'MultinomialLogit',
      lines: [
        { label: reference, note: '0 (reference)' },
        ...others.map((label, i) =>
          predictors[i] ? { label, expr: predictors[i] } : { label, note: '(missing)' },
        ),
      ],
      summary: `MultinomialLogit over ${states.length} states, ${reference} the reference`,
    };
  }
  const probit = parseProbit(expression);
  if (!probit) return null;
  // Cut-points divide the ordered states, so without a list of states two cut-points are told as
  // three states.
  const { predictor, scale, cutpoints } = probit;
  return {
    fn: 'Probit',
    lines: [
      { label: 'predictor', expr: predictor },
      { label: 'scale', expr: scale },
      { label: 'cut-points', expr: cutpoints.join(', ') },
    ],
    summary: `Probit over ${states.length || cutpoints.length + 1} ordered states`,
  };
}
