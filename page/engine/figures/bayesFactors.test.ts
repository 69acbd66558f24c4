/*
 * Checks how Bayes factors are put into figures and words, and which networks offer which
 * hypothesis tests. Both parts work on plain objects, without an engine.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { bayesFactorOf, bayesFactorText, bayesFactorValueText, bayesFactorWords } from './bayesFactors';
import { canCompareNodeSet, hypothesisNeedsParticleNote, hypothesisTestNetworks } from './hypothesisNetworks';

// Each row gives the answer, the text shown and the text copied. The logarithm is natural: 30 / ln
// 10 ≈ 13, hence 10^13. With the logarithm alone, a dash is shown while the copied text still
// gives the power of ten. A factor that arrives as a string counts as none.
test.each([
  [{ bf: 12, bfLogSe: 0.3 }, '≈ 12', '≈ 12'],
  [{ bf: 12, bfBound: 'above' }, '> 12', '> 12'],
  [{ bf: 1e9, bfBeyond: true }, '10⁹', '≥ 10^9'],
  [{ bfLog: -30, bfBeyond: true, bfBound: 'below' }, '—', '≤ 10^-13'],
  [{ bfLog: 30 }, '—', 'about 10^13'],
  [{ bf: '12' }, '—', ''],
])('the Bayes factor of %j', (answer, shown, copied) => {
  expect(bayesFactorValueText(bayesFactorOf(answer, 'bf'))).toBe(shown);
  expect(bayesFactorText(answer, 'bf')).toBe(copied);
});

test('the strength of evidence in words', () => {
  // Factors below 1 are judged by their inverse: 0.1 is as strong as 10, but against. At 0.5 the
  // evidence is too weak for a direction to be named.
  expect([0.1, 0.5, 3, 20, 150].map(bayesFactorWords)).toEqual([
    'positive, against',
    'barely worth mentioning',
    'positive',
    'strong',
    'very strong',
  ]);
});

test('which networks take which tests', () => {
  const node = (id: string) => ({ id, name: id, configuration: { type: 'ContinuousInterval' } });
  const network = (id: string, more = {}) => ({
    id,
    name: id,
    links: [],
    nodes: [node('a'), node('b')],
    ...more,
  });
  const steady = [{ ...node('a'), timeRole: 'static' }];
  // "written" differs from "steps" merely in being unrolled from it, which is enough to keep it
  // off the list. "learnt" is listed through its construct.
  const model = {
    networks: [
      network('plain'),
      network('learnt'),
      network('steps', { kind: 'dynamic', nodes: steady }),
      network('written', { kind: 'dynamic', nodes: steady, unrolledFrom: { network: 'steps' } }),
    ],
    constructs: [{ id: 'construct1', kind: 'normal', network: 'learnt', group: '', spec: {} }],
  } as unknown as Model;
  expect(hypothesisTestNetworks(model).map(({ id }) => id)).toEqual(['learnt', 'steps']);
  expect(['plain', 'learnt', 'steps'].map((id) => canCompareNodeSet(model, id))).toEqual([
    true,
    false,
    false,
  ]);
  expect(hypothesisNeedsParticleNote(model, 'plain')).toMatch(/“plain” calculates with DD/);
  expect(hypothesisNeedsParticleNote(model, 'learnt')).toBeUndefined();
});
