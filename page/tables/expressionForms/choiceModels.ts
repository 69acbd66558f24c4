import { parseExpressionCall } from '../../../common/expressions/expressionCall';

/** A Probit expression: ordered states between cut-points on a hidden scale. */
export interface ProbitSpec {
  predictor: string;
  scale: string;
  cutpoints: string[];
}

/** The linear predictors of the second to the last state; the first is the reference. */
export function parseMultinomialLogit(expression: string | null | undefined): string[] | undefined {
  const call = parseExpressionCall(expression);
  return call?.token === 'MultinomialLogit' ? call.args : undefined;
}

export function parseProbit(expression: string | null | undefined): ProbitSpec | undefined {
  const call = parseExpressionCall(expression);
  if (call?.token !== 'Probit') return undefined;
  const [predictor = '', scale = '', ...cutpoints] = call.args;
  return { predictor: predictor || '0', scale: scale || '1', cutpoints };
}
