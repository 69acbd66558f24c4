/*
 * Checks how the size of the next attempt is predicted, which run is offered with which words, and
 * what the history records. Settings are given as small partial objects, so the expected numbers
 * also rest on the shared defaults: a start of 1000 particles, a maximum of 16,000 and a target of
 * 10%.
 */
import { expect, it } from 'vitest';
import { displayedError, errorForDisplay, tQuantileFor } from './figureAccuracy';
import {
  dbnPrecisionRequest,
  nextParticleCount,
  precisionLadderOffer,
  precisionRequestWords,
  precisionRunSummary,
  refineParticleSettings,
} from './precisionLadder';

it('shows errors as half a 90 % interval on the replicates, or as they are', () => {
  // Twelve replicates fall back to the normal quantile. A single one gives no spread, so it is
  // treated as not given and the particle count decides: four replicates by default, eight from
  // 64,000 particles.
  expect([tQuantileFor(4), tQuantileFor(12), tQuantileFor(1), tQuantileFor(undefined, 64_000)]).toEqual([
    2.353, 1.645, 2.353, 1.895,
  ]);
  expect(displayedError(0.01, 'interval', 4)).toBeCloseTo(0.02353, 12);
  expect(errorForDisplay('se', undefined, 0.02353, 4)).toBeCloseTo(0.01, 12);
});

// With a target of 0.1, a precision of 0.15 needs 2.25 times the particles. 0.11 would need 1210
// and is lifted to 1500, 0.5 would need 25,000 and is held at 4000, and an unknown precision
// doubles the count. The last row is cut by the maximum.
it.each([
  [1000, 0.2, 4000],
  [1000, 0.15, 2250],
  [1000, 0.11, 1500],
  [1000, 0.5, 4000],
  [1000, undefined, 2000],
  [10_000, 0.3, 16_000],
])('climbs from %i particles at a precision of %s to %i', (count, reached, next) => {
  expect(nextParticleCount(count, reached, 0.1, 16_000)).toBe(next);
});

it('runs to the maximum for a target of 0', () => {
  const settings = { refineTarget: 0 };
  expect(dbnPrecisionRequest(settings)).toEqual({ target: 1e-6, maxParticles: 16_000, start: 1000 });
  // The start of 50,000 is above the maximum and is brought down to it.
  expect(refineParticleSettings(settings, 50_000)).toMatchObject({ targetSe: 1e-6, startCount: 16_000 });
  expect(precisionRequestWords({ toMax: true, target: 0, max: 16_000 })).toBe('to the maximum · 16,000');
  expect(precisionRequestWords({ toMax: false, target: 0.005, max: 16_000 })).toBe('±0.5% · up to 16,000');
});

const fresh = { calculated: false, calculating: false, exact: false as const };
const done = { ...fresh, calculated: true };

// Columns are the settings, the current count, the precision reached, the flags, whether a run is
// offered and how its hint begins. A precise result and one at the maximum still offer a run.
it.each([
  ['nothing above the count', { refineMax: 1000 }, 1000, undefined, fresh, false, 'Nothing to climb'],
  ['a first run', {}, 1000, undefined, fresh, true, 'Runs the whole model to a precision of ±10%'],
  [
    'exact figures',
    {},
    1000,
    0.5,
    { ...done, exact: 'exact' as const },
    false,
    'Every figure in this case is exact',
  ],
  ['a precise result', {}, 4000, 0.08, done, true, 'The last run is already within ±10%'],
  ['a result at the maximum', {}, 16_000, 0.2, done, true, 'The last run reached the maximum'],
  ['a coarse result', {}, 1000, 0.2, done, true, 'Runs the whole model from this result'],
])('offers a run to precision for %s', (_, settings, count, reached, flags, enabled, hint) => {
  const offer = precisionLadderOffer(settings, count, reached, flags);
  expect([offer.enabled, offer.hint.startsWith(hint)]).toEqual([enabled, true]);
});

it('records what a precision run reached', () => {
  // One network that stopped at the ceiling is enough for the whole run to count as not met.
  const diagnostics = {
    a: { particles: 8000, accuracy: 'met' as const },
    b: { particles: 16_000, accuracy: 'ceiling' as const },
  };
  const model = { networks: [], dataSets: [{ id: 'c', observations: [], results: [], diagnostics }] };
  expect(precisionRunSummary(model, { refine: { target: 0.05 } }, true)).toEqual({
    target: 0.05,
    max: 16_000,
    reached: 16_000,
    met: false,
  });
  expect(precisionRunSummary(model, { refine: true }, false)).toBeUndefined();
});
