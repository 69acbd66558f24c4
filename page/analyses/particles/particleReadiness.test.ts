/*
 * Feeds hand-made readiness records to `casesReadiness` and compares only `mustCalc`; the records
 * are spread from `sampled` directly or through `discretised`, so a change to `sampled` can reach
 * every row.
 */
import { expect, test } from 'vitest';
import { casesReadiness, type ParticleReadiness } from './particleReadiness';

const sampled: ParticleReadiness = {
  caseStatus: 'calculated',
  caseReady: true,
  showsSampled: true,
  calcedDD: false,
  swarmReady: true,
  notInLastCalc: false,
  mustCalc: false,
};
const discretised = { ...sampled, showsSampled: false, calcedDD: true, swarmReady: false, mustCalc: true };
const open: ParticleReadiness = { ...discretised, caseStatus: 'needs', caseReady: false, calcedDD: false };
/** Of an engine that the model no longer names. */
const hidden: ParticleReadiness = { ...sampled, caseStatus: 'needs', showsSampled: false };

// The columns are the title, the cases, `anyEngine` and the expected `mustCalc`. With `anyEngine`,
// discretised cases are filtered out before the particles are checked, so `discretisation alone`
// passes. An empty list has to calculate: `every` would be true of it, but the length check comes
// first.
test.each([
  ['particles and discretisation', [sampled, discretised], true, false],
  ['discretisation alone', [discretised], true, false],
  ['discretisation where particles are needed', [sampled, discretised], false, true],
  ['particles that are gone', [discretised, { ...sampled, swarmReady: false }], true, true],
  ['a case without results', [sampled, open], true, true],
  ['particles without their results', [hidden], true, true],
  ['particles without their results, where only they are needed', [hidden], false, false],
  ['a network that was left out', [sampled, { ...sampled, notInLastCalc: true }], true, true],
  ['no case', [], true, true],
])('%s', (_, cases, anyEngine, mustCalc) => {
  expect(casesReadiness(cases, anyEngine).mustCalc).toBe(mustCalc);
});
