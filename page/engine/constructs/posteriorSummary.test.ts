/*
 * Checks how the engine's learning records and results are turned into what is told about a
 * network's posterior. Each test builds its own small model with learnedModel, hands it to one
 * function and compares what comes back, so the tests share no state.
 */
import { expect, test } from 'vitest';
import type { LearnedNode } from '../../../common/document/resultTypes';
import { lowSampleSummary, networkExactnessTexts, posteriorMethod } from './posteriorSummary';
import { figure, learnedModel } from './testing/learnedModel';

test('a route note does not say the method again', () => {
  const method = 'importance sampling';
  // The note ends in a colon and the method's own words, so that ending is cut off.
  const summary = {
    method,
    effectiveSampleSize: 812.4,
    routeNote: `particle filter with 4 chains: ${method}`,
  };
  const { model, construct } = learnedModel({
    kind: 'normal',
    spec: {},
    learning: [{ node: 'mu', summary }],
  });
  expect(posteriorMethod(model, construct)).toEqual({
    method,
    ess: 812.4,
    note: 'particle filter with 4 chains',
  });
});

test('a node that rests on few draws is told once, with the latest size that is known', () => {
  const learning: LearnedNode[] = [
    { node: 'a', summary: { lowEffectiveSample: ['b', 'a'], nodeEffectiveSampleSize: { a: 40, b: 7 } } },
    { node: 'b', summary: { lowEffectiveSample: ['a', 'gone'], nodeEffectiveSampleSize: { a: 12 } } },
  ];
  const { model } = learnedModel({ kind: 'normal', spec: {}, roles: { a: {}, b: {} }, learning });
  // Nodes keep the order in which they were first flagged. The second record's 12 replaces the 40
  // for a, b keeps 7, and an id without a node serves as its own name.
  expect(lowSampleSummary(model, 'net').nodes).toEqual([
    { node: 'b', name: 'The b', ess: 7 },
    { node: 'a', name: 'The a', ess: 12 },
    { node: 'gone', name: 'gone', ess: Number.NaN },
  ]);
});

test('data and inputs, which are known exactly, do not make a sampled network partly exact', () => {
  const exact = { summaryStatistics: { mean: 1, exact: true } };
  const { model } = learnedModel({
    kind: 'eventRate',
    spec: {},
    roles: { rate: { role: 'parameter' }, x: { role: 'likelihood', working: true }, t: { role: 'input' } },
    results: { rate: figure(3), x: exact, t: exact },
  });
  expect(networkExactnessTexts(model, 'net', 4000).header).toBe('sampled, 4,000 particles');
});
