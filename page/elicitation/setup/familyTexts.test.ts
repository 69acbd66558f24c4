/*
 * Pins down the family choices and the sentences about a fit. The cases cover a served list
 * against the usual one, a family set by hand against one chosen by the fit, and a table fitted
 * part by part.
 */
import { expect, test } from 'vitest';
import type { ElicitationFamily, FitAlternative } from '../../../common/routes/elicitationRouteTypes';
import { familyOptions, fitFamilySummary } from './familyTexts';

/**
 * The label repeats the value, so an expected "Lognormal" can only come from the label table of
 * the code under test.
 */
const other = (value: string, score: number, changes: Partial<FitAlternative> = {}): FitAlternative => ({
  axis: 'family',
  value,
  label: value,
  chosen: false,
  nearTie: false,
  score,
  ...changes,
});

test('the engine’s own families take the place of the usual ones', () => {
  const served: ElicitationFamily[] = [
    { family: 'Weibull', label: 'Weibull (lifetimes)', childKinds: ['positive'], extraQuestions: [] },
    { family: 'Poisson', label: 'Poisson', childKinds: ['integer'], extraQuestions: [] },
  ];
  // Poisson is left out because it serves integer children, and no "function" is added to a served
  // list.
  expect(familyOptions('continuous', served).map(([family]) => family)).toEqual(['auto', 'Weibull']);
  expect(familyOptions('integer', undefined).map(([family]) => family)).toEqual([
    'auto',
    'Poisson',
    'NegativeBinomial',
    'function',
  ]);
});

test.each([
  ['auto', [other('Gamma', 1)], 'Fitted as Lognormal, chosen from the shape of the answers.'],
  ['LogNormal', [other('Gamma', 1)], 'Fitted as Lognormal, as set. Gamma would fit these answers better.'],
  ['LogNormal', [other('Gamma', 9)], 'Fitted as Lognormal, as set.'],
  [
    'auto',
    [other('Normal', 1), other('Gamma', 3, { nearTie: true })],
    'Fitted as Lognormal, chosen from the shape of the answers. Gamma fits about as well.',
  ],
])('what a node was fitted as (%s)', (family, others, text) => {
  // LogNormal scores 2 and lower is better: Gamma at 1 beats it, Gamma at 9 doesn't.
  const alternatives = [other('LogNormal', 2, { chosen: true }), ...others];
  // This message has none of the words that the summary looks for, so it must not turn up in the
  // text.
  const fit = { expression: 'LogNormal(1, 2)', alternatives, messages: ['Nothing to say.'] };
  expect(fitFamilySummary({ model: { link: 'auto', family } }, fit)).toBe(text);
});

test('a part that always has one outcome has no family', () => {
  const part = (key: string, expression: string | null) => ({
    key,
    expression,
    states: {},
    status: 'exact' as const,
  });
  // The three parts stand for a constant, a known family and a part without a fit.
  const partitions = [
    part('No|Low', 'Arithmetic(0)'),
    part('Yes|Low', 'Gamma(2, 3)'),
    part('Yes|High', null),
  ];
  const fit = { expression: null, partitions, alternatives: [], messages: [] };
  expect(fitFamilySummary({ model: { link: 'auto' } }, fit)).toBe(
    'Fitted per part: No, Low: always the same · Yes, Low: Gamma · Yes, High: not fitted yet.',
  );
});
