/*
 * Checks how a kind and its preset are turned into names, and where a spec keeps its preset. The
 * table follows the lookup from the catalogues through kind with preset to kind alone, down to the
 * general names for an unknown kind.
 */
import { expect, test } from 'vitest';
import { learningKindInfo, learningKindLabel, learningKindTitle, learningPreset } from './learningKinds';

// An unknown preset gets the default row of its catalogue, but an empty or missing one gets the
// names of the kind. `unitRates` has names under `eventRate` only, so `betaBinomial` ignores it.
// `constructor` would find an inherited member in a plain object; a Map has no such entry.
test.each([
  [
    'distributionFit',
    'unheard-of',
    'Fit a distribution',
    'Normal distribution',
    'Normal(μ, σ)',
    'Normal distribution',
  ],
  ['distributionFit', '', 'Fit a distribution', 'Fitted distribution', '', 'Fitted distribution'],
  [
    'lifetime',
    'unheard-of',
    'Learn from data',
    'Exponential lifetimes',
    'Exponential(λ)',
    'Exponential lifetimes',
  ],
  ['lifetime', undefined, 'Learn from data', 'Lifetimes', '', 'Lifetimes'],
  ['glm', 'linear', 'Regression', 'Regression', 'GLM', 'Regression'],
  ['glm', 'splitPlot', 'Experiments', 'Split-plot experiment', 'linear mixed model', 'Split-plot experiment'],
  [
    'betaBinomial',
    'failureOnDemand',
    'Learn from data',
    'Failure on demand',
    'Beta-Binomial',
    'Failure on demand',
  ],
  [
    'betaBinomial',
    'unitRates',
    'Learn from data',
    'Probability of success',
    'Beta-Binomial',
    'Beta-Binomial learning',
  ],
  ['timeSeries', undefined, 'Time series', 'Time series', '', 'Time series'],
  ['timeSeries', 'localLevel', 'Time series', 'Local level', 'random walk plus noise', 'Local level'],
  ['constructor', undefined, 'Learn from data', 'Learning model', '', 'Learning network'],
])('%s with the preset %s', (kind, preset, family, label, textbook, defaultName) => {
  expect(learningKindInfo(kind, preset)).toEqual({ family, label, textbook, defaultName });
  // No row has a textbook name equal to its label, the other case in which the brackets are left
  // out.
  expect(learningKindTitle(kind, preset)).toBe(textbook ? `${label} (${textbook})` : label);
});

test('a kind without a label is shown as it is', () => {
  expect(learningKindLabel('multinomial')).toBe('Proportions');
  expect(learningKindLabel('somethingElse')).toBe('somethingElse');
});

// All three members are filled with different values, so the result tells which one was read.
test('the preset lies in another member of each spec', () => {
  const spec = { preset: 'a', family: 'b', model: 'c' };
  const kinds = ['glm', 'lifetime', 'timeSeries', 'multinomial'];
  expect(kinds.map((kind) => learningPreset({ kind, spec }))).toEqual(['a', 'b', 'c', undefined]);
  expect(learningPreset({ kind: 'distributionFit', spec: {} })).toBe('normal');
});
