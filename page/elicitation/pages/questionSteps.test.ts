/*
 * Drives the step functions with plain events and no rendered page, and checks the view, the
 * questions left behind and the hold on shares that do not add up.
 */
import { expect, test } from 'vitest';
import { answered, elicitedFamily, yesNo } from '../testing/elicitedFamily';
import { firstStep, type Move, nextStep, type QuestionSteps, type StepEvent } from './questionSteps';

const { record } = elicitedFamily(yesNo('slip'), [yesNo('wet')]);
const toQuestion = (key: string): Move => ({ to: 'question', key });

/** Goes through the events as the page does, and tells the question that it ends on. */
function walk(events: StepEvent[], steps: QuestionSteps = firstStep({ ...record, warmedUp: true })) {
  // The steps do not hold the current question, so the loop tracks it; an event that turns to no
  // question leaves it as it was.
  let current = 'a';
  for (const event of events) {
    const [next, question] = nextStep(steps, event, current);
    steps = next;
    current = question?.key ?? current;
  }
  return { steps, current };
}

test('the warm-up comes first, once, and only where there are factors', () => {
  expect(firstStep(record).view).toBe('warmup');
  expect(firstStep({ ...record, warmedUp: true }).view).toBe('question');
  expect(firstStep({ ...record, parents: [] }).view).toBe('question');
  // Answers that exist already skip the warm-up, even though warmedUp is not set here.
  expect(firstStep(answered(record, {}, 0.9, 0.1)).view).toBe('question');
});

test('going back forgets the way there, and staying on a question is no step', () => {
  const there = walk([
    { type: 'go', move: toQuestion('b') },
    { type: 'go', move: toQuestion('b') },
    { type: 'go', move: toQuestion('c') },
  ]);
  expect(there).toMatchObject({ current: 'c', steps: { visited: ['a', 'b'] } });
  // The visited list in the move replaces the one in the steps, so c is not added on the way back.
  const [back] = nextStep(
    there.steps,
    { type: 'go', move: { to: 'question', key: 'b', visited: ['a'] } },
    'c',
  );
  expect(back.visited).toEqual(['a']);
});

test('an answer that does not add up holds the expert back until it is settled', () => {
  const typed: StepEvent = { type: 'typed', shares: [0.5, 0.2] };
  const review: StepEvent = { type: 'go', move: { to: 'review' } };
  // 0.5 and 0.2 make 0.7, so the move to the review is kept in held and the view stays.
  const held = walk([typed, review]);
  expect(held.steps).toMatchObject({ view: 'question', held: { to: 'review' } });
  // toEqual ignores keys that are undefined, so this also shows that typed and held were cleared.
  expect(walk([{ type: 'settle' }], held.steps).steps).toEqual({ view: 'review', visited: [] });

  const stayed = walk([{ type: 'stay' }], held.steps).steps;
  expect(stayed).toMatchObject({ typed: { key: 'a' }, held: undefined });
  const corrected = walk(
    [
      { type: 'typed', shares: [0.5, 0.5] },
      { type: 'go', move: toQuestion('b') },
    ],
    stayed,
  );
  expect(corrected.current).toBe('b');
});
