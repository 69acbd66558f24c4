import { expect, test } from 'vitest';
import type { LearningKind } from '../../../common/document/learningTypes';
import { describeConstructData, describeConstructForm, poolingLabel } from './constructLabels';

const site = { name: 'site', effect: 'fixed' };

test.each<[LearningKind, object, form: string]>([
  ['glm', { family: 'bernoulli', covariates: ['age'], factors: [site] }, 'age + site (fixed) · logit'],
  ['glm', { family: 'bernoulli', link: 'probit', covariates: [] }, 'Intercept only · probit'],
  ['glm', { covariates: ['a', 'b'], factors: [{ name: 'batch' }] }, 'a + b + batch (random)'],
  [
    'lifetime',
    { family: 'weibull', pooling: 'perGroup', priorTreatment: 'learned' },
    'Weibull · Hierarchical',
  ],
  ['distributionFit', { family: 'gamma', pooling: 'perGroup' }, 'Gamma · Separate'],
  ['multiResponse', { covariates: ['x1', 'x2'], group: 'plant' }, 'x1, x2 · groups by plant · correlated'],
  ['factorModel', {}, '1 factor'],
  ['timeSeries', { model: 'arima', q: 2 }, 'ARIMA(0, 1, 2)'],
  ['betaBinomial', {}, 'Pooled'],
  ['normal', {}, 'Hierarchical'],
])('the form of %s %j is “%s”', (kind, spec, form) => {
  expect(describeConstructForm({ kind, spec })).toBe(form);
});

test.each<[LearningKind, object, size: string]>([
  ['multinomial', { categories: ['a', 'b', 'c'], counts: [3, 'x', 4] }, '7 counts in 3 categories'],
  ['timeSeries', { series: [{ y: 0 }, { y: null }, {}, { y: [null, 2] }, { y: [null, null] }] }, '2 values'],
  ['factorModel', { table: [[1, 2]], variables: ['a', 'b'] }, '1 row of 2 variables'],
  ['distributionFit', {}, '0 values'],
])('the data of %s %j are “%s”', (kind, spec, size) => {
  expect(describeConstructData({ kind, spec })).toBe(size);
});

test('only learned networks have a pooling', () => {
  expect([undefined, { kind: 'plate' as LearningKind, spec: {} }].map(poolingLabel)).toEqual(['', '']);
});
