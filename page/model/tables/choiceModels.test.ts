/*
 * Checks how the expressions of probit, multinomial logit and truncated normal models follow a
 * change in the number of states. Most tests turn an expression back into shares and compare
 * those, so they hold the meaning of the result and not its wording. The helpers here compute the
 * shares on their own, from the arguments of the call.
 */
import { expect, test } from 'vitest';
import { evaluateFormula } from '../../../common/expressions/evaluateFormula';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { parseFormula } from '../../../common/expressions/formula';
import { standardNormalCdf } from '../../../common/laws/standardNormal';
import {
  choiceModelAfter,
  cutpointsFromSplit,
  fitCutpoints,
  fourDecimalText,
  parseProbit,
  probabilitiesFromCutpoints,
  probitChecks,
  probitExpression,
  sixDecimalText,
} from './choiceModels';

test('a probit is brought to one cut-point fewer than there are states', () => {
  // Missing cut-points are filled in at equal shares: ±0.430727 split the standard normal law into
  // thirds. Surplus ones are dropped from the end.
  const fitted = (expression: string) => probitExpression(fitCutpoints(parseProbit(expression)!, 3));
  expect(fitted('Probit(x, 1)')).toBe('Probit(x, 1, -0.430727, 0.430727)');
  expect(fitted('Probit(x, exp(y), -1, 0, 1, 2)')).toBe('Probit(x, exp(y), -1, 0)');
  expect(fitted('Probit()')).toBe('Probit(0, 1, -0.430727, 0.430727)');
});

test('shares give cut-points, and these the shares again', () => {
  // Weights needn't sum to 1. Here the cumulative shares are 0.25 and 0.5, whose normal quantiles
  // are -0.67449 and 0.
  const cutpoints = cutpointsFromSplit([1, 1, 2]);
  expect(cutpoints.map(sixDecimalText)).toEqual(['-0.67449', '0']);
  expect(probabilitiesFromCutpoints(cutpoints).map(fourDecimalText)).toEqual(['0.25', '0.25', '0.5']);
  expect(cutpointsFromSplit([1, 0, 1])).toEqual([0, 0]);
  // The first state, or those after it, would have no finite cut-point.
  expect(cutpointsFromSplit([0, 1, 1])[0]).toBeNaN();
  expect(cutpointsFromSplit([0.1, 0.2, 0])[1]).toBeNaN();
  expect(cutpointsFromSplit([0, 0])).toEqual([]);
});

const numberOf = (text: string) => Number(evaluateFormula(parseFormula(text)));

test('a state that comes to what an expert gave gets nothing, wherever it stands', () => {
  const said = [0.7, 0.2, 0.1];
  // The first state is the reference with score 0, so the call holds scores for the other two.
  // Exponentials 1, 2/7 and 1/7 sum to 10/7, which gives 0.7, 0.2 and 0.1 again.
  const logit = `MultinomialLogit(${said
    .slice(1)
    .map((share) => Math.log(share / said[0]))
    .join(', ')})`;
  const sharesOf = (expression: string) => {
    const scores = ['0', ...parseExpressionCall(expression)!.args].map((text) => Math.exp(numberOf(text)));
    return scores.map((score) => score / scores.reduce((sum, each) => sum + each, 0));
  };
  for (let place = 0; place <= 3; place++) {
    // Each new state names its old index, and undefined marks the added one: place 1 gives [0,
    // undefined, 1, 2]. At place 0 the added state becomes the reference itself.
    const from = [0, 1, 2].toSpliced(place, 0, undefined as never);
    const shares = sharesOf(choiceModelAfter(logit, { before: 3, from }, true));
    expect(shares).toEqual(said.toSpliced(place, 0, 0).map((share) => expect.closeTo(share, 9)));
  }
  expect(choiceModelAfter('MultinomialLogit(x, y)', { before: 3, from: [0, 1, 2, undefined] })).toBe(
    'MultinomialLogit(x, y, 0)',
  );
});

test('the law of a ranked node that an expert gave keeps to the old grades', () => {
  const gradesOf = (expression: string, count: number) => {
    const [mean, variance, low, high] = parseExpressionCall(expression)!.args.map((text) => numberOf(text));
    // Clamping to the law's bounds leaves a grade outside them with exactly 0.
    const below = (x: number) =>
      standardNormalCdf((Math.min(high, Math.max(low, x)) - mean) / Math.sqrt(variance));
    const whole = below(1) - below(0);
    return Array.from({ length: count }, (_, i) => (below((i + 1) / count) - below(i / count)) / whole);
  };
  const law = 'TNormal(0.6, 0.05, 0, 1)';
  const old = gradesOf(law, 3).map((share) => expect.closeTo(share, 9));
  // Three old grades now fill 0 to 0.75 of the scale. Shrinking mean and bounds by 0.75 and the
  // variance by its square, as in TNormal(0.45, 0.028125, 0, 0.75), would keep their shares.
  const above = choiceModelAfter(law, { before: 3, from: [0, 1, 2, undefined] }, true);
  expect(gradesOf(above, 4)).toEqual([...old, 0]);
  const below = choiceModelAfter(above, { before: 4, from: [undefined, 0, 1, 2, 3] }, true);
  expect(gradesOf(below, 5)).toEqual([0, ...old, 0]);
  // A grade that came by mistake goes without a trace.
  const again = choiceModelAfter(below, { before: 5, from: [1, 2, 3] }, true);
  expect(gradesOf(again, 3)).toEqual(old);
});

test('what is wrong with a probit is told', () => {
  // Just the text before the first full stop or comma is compared, so the details after it may
  // change.
  const said = (predictor: string, scale: string, ...cutpoints: string[]) =>
    probitChecks({ predictor, scale, cutpoints }).map(({ message }) => message.split(/[.,]/)[0]);
  expect(said('x', '-2', '0')).toEqual(['The scale must be positive']);
  expect(said('x', 'exp(y)', '0', 'k', '-1', '-1', '-2')).toEqual(['Cutpoints must be strictly increasing']);
  const constant = ['The predictor has a constant term'];
  for (const predictor of ['1 + 0.8*x', 'x*2.5', '0']) expect(said(predictor, '1', '0')).toEqual(constant);
  // A leading factor is no constant term, nor are the digits within a name such as x1.
  for (const predictor of ['2*x', '0.8*x', 'x1 + y2']) expect(said(predictor, '1', '0')).toEqual([]);
});
