import { expect, test } from 'vitest';
import {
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
  const fitted = (expression: string) => probitExpression(fitCutpoints(parseProbit(expression)!, 3));
  expect(fitted('Probit(x, 1)')).toBe('Probit(x, 1, -0.430727, 0.430727)');
  expect(fitted('Probit(x, exp(y), -1, 0, 1, 2)')).toBe('Probit(x, exp(y), -1, 0)');
  expect(fitted('Probit()')).toBe('Probit(0, 1, -0.430727, 0.430727)');
});

test('shares give cut-points, and these the shares again', () => {
  const cutpoints = cutpointsFromSplit([1, 1, 2]);
  expect(cutpoints.map(sixDecimalText)).toEqual(['-0.67449', '0']);
  expect(probabilitiesFromCutpoints(cutpoints).map(fourDecimalText)).toEqual(['0.25', '0.25', '0.5']);
  expect(cutpointsFromSplit([1, 0, 1])).toEqual([0, 0]);
  // The first state, or those after it, would have no finite cut-point.
  expect(cutpointsFromSplit([0, 1, 1])[0]).toBeNaN();
  expect(cutpointsFromSplit([0.1, 0.2, 0])[1]).toBeNaN();
  expect(cutpointsFromSplit([0, 0])).toEqual([]);
});

test('what is wrong with a probit is told', () => {
  const said = (predictor: string, scale: string, ...cutpoints: string[]) =>
    probitChecks({ predictor, scale, cutpoints }).map(({ message }) => message.split(/[.,]/)[0]);
  expect(said('x', '-2', '0')).toEqual(['The scale must be positive']);
  expect(said('x', 'exp(y)', '0', 'k', '-1', '-1', '-2')).toEqual(['Cutpoints must be strictly increasing']);
  const constant = ['The predictor has a constant term'];
  for (const predictor of ['1 + 0.8*x', 'x*2.5', '0']) expect(said(predictor, '1', '0')).toEqual(constant);
  for (const predictor of ['2*x', '0.8*x', 'x1 + y2']) expect(said(predictor, '1', '0')).toEqual([]);
});
