/*
 * Checks the texts that users read for probabilities, large factors, sampling errors and notes.
 * One table feeds single values to the formatters, and the other tests pass small hand-made
 * statistics and answers, so no model or engine is needed.
 */
import { expect, test } from 'vitest';
import {
  fewDistinctParticlesNote,
  formatExpOfLog,
  formatProbability,
  formatProbabilityAsPercent,
  formatTwoSignificant,
  missingParticleValuesText,
  pValueBeyondText,
  statisticDisplayedError,
} from './figureTexts';

// The values sit at the edges: 0.99996 would round to 100%, 1.2 is held at 1, and e^20 is about
// 10^8.69, which rounds to the power 9.
test.each([
  [formatProbabilityAsPercent, 0.99996, '> 99.99%'],
  [formatProbabilityAsPercent, 0.0004, '4×10⁻⁴'],
  [formatProbabilityAsPercent, 0.25, '25%'],
  [formatProbabilityAsPercent, -0.1, '—'],
  [formatProbability, 0.99996, '> 0.9999'],
  [formatProbability, 1.2, '1'],
  [formatProbability, 0.0001234, '1.234×10⁻⁴'],
  [formatExpOfLog, 20, '10⁹'],
  [formatExpOfLog, 2, '7.39'],
  [formatExpOfLog, -Infinity, '0'],
  [formatTwoSignificant, 0.000012, '1.2×10⁻⁵'],
] as const)('%o of %d', (format, value, text) => {
  expect(format(value)).toBe(text);
});

test('a sampled percentile shows its error, an exact one none', () => {
  const context = { sampled: true, particles: 1000 };
  const statistics = { percentileSamplingErrors: { '5.0': 2 } };
  expect(statisticDisplayedError(statistics, 5, context, 'se')).toBe(2);
  // Without a replicate count, 1000 particles stand for four replicates, whose t quantile is
  // 2.353.
  expect(statisticDisplayedError(statistics, 5, context, 'interval')).toBeCloseTo(2 * 2.353);
  expect(statisticDisplayedError({ ...statistics, exact: true }, 5, context, 'se')).toBeUndefined();
  expect(statisticDisplayedError(statistics, 5, { sampled: false }, 'se')).toBeUndefined();
});

test('notes', () => {
  expect(fewDistinctParticlesNote(99, 1000)).toMatch(/about 99 effective particles of 1,000 under/);
  expect(fewDistinctParticlesNote(100, 1000)).toBeUndefined();
  expect(pValueBeyondText({ p: 0.0000123, pBeyond: true, pBound: 'below' })).toBe('< 1.2e-5');
  // The distance from 1 is written, since p itself would round to 1.
  expect(pValueBeyondText({ p: 1 - 1e-9, pBeyond: true, pBound: 'above' })).toBe('> 1 − 1e-9');
  const answer = { missing: ['a', 'b'], missingReasons: { b: 'observed' } };
  expect(missingParticleValuesText(answer, (id) => id.toUpperCase())).toBe(
    'No particle values for: A; B (observed).',
  );
});
