/*
 * Checks the explanatory notes through their number of lines and short fragments, so the rest of
 * the wording can change freely.
 */
import { expect, test } from 'vitest';
import { poolingAssumption } from './choiceNotes';
import { learningMethodNotes, type MethodChoices } from './methodNotes';

const learned = { priorTreatment: 'learned', pooling: 'perGroup' } as const;

// An undefined third member means that the notes must not mention sampling at all; a text is a
// fragment that must occur.
test.each<[MethodChoices, lines: number, sampled: string | undefined]>([
  [{ kind: 'betaBinomial', priorParam: 'meanSpread', ...learned }, 3, 'Each group’s probability is still'],
  [
    { kind: 'betaBinomial', priorTreatment: 'learned', pooling: 'shared' },
    3,
    'Learning the prior of a single',
  ],
  [{ kind: 'betaBinomial', priorTreatment: 'fixed', pooling: 'perGroup' }, 3, undefined],
  [{ kind: 'lifetime', family: 'exponential', priorTreatment: 'fixed', pooling: 'shared' }, 2, undefined],
  [{ kind: 'normal', ...learned }, 2, undefined],
])('%o is told with what is sampled', (choices, lines, sampled) => {
  const notes = learningMethodNotes(choices);
  expect(notes.lines).toHaveLength(lines);
  if (sampled) expect(notes.sampled).toContain(sampled);
  else expect(notes.sampled).toBeUndefined();
});

test.each(['eventRate', 'lifetime'] as const)('of an %s only a Gamma prior is solved exactly', (kind) => {
  // Pooling and prior treatment are left out, so the verdict on the first line has to come from
  // the typed prior.
  const firstLine = (ratePrior: string) => learningMethodNotes({ kind, overrides: { ratePrior } }).lines[0];
  expect(firstLine('Gamma(2, 3)')).toContain('Solved exactly');
  expect(firstLine('Uniform(0, 4)')).toContain('is sampled');
});

test('shared data are pooled completely, whatever the prior', () => {
  expect(poolingAssumption('shared', 'learned')).toContain('complete pooling');
  // The third argument replaces the word for a group, here giving "each plant".
  expect(poolingAssumption('perGroup', 'fixed', 'plant')).toContain(
    'each plant is learned from its own data',
  );
});
