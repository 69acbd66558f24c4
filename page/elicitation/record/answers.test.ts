/*
 * Tests how answers are changed, checked, read from text, put into words and laid out as columns
 * of a table. The tests that need a record build a small family around a child node, and changes
 * are chained by handing the returned record to the next call. Others pass plain numbers or text.
 * No model store takes part, so the tests don't depend on their order.
 */
import { expect, test } from 'vitest';
import { answered, elicitedFamily, labelled, nodeOfType, yesNo } from '../testing/elicitedFamily';
import { answeredGrid, answeredGridWithFallback, columnIndexOf, configOfColumn } from './answeredColumns';
import { answerProblem, nextAnswerId, setAnswer } from './answers';
import { answersInOneState } from './answersInOneState';
import { caseDescription, formatThreeSignificant, frequencyWords, questionText } from './answerTexts';
import { planAllQuestions } from './questionPlan';
import { describeTerm } from './termTexts';
import { applyOddsRatio, binaryProbabilities, parseProbabilityText, scaleProbability } from './yesNoAnswers';

const slip = yesNo('slip');
const wet = yesNo('wet');
const speed = nodeOfType('speed', { type: 'DiscreteReal', states: ['10', '20', '30'] });

test('an answer is changed in place, and its id is never given twice', () => {
  const { network, node, record } = elicitedFamily(slip, [wet]);
  const [baseline, effect] = planAllQuestions(network, node, record);
  const first = setAnswer(record, baseline, { probabilities: [0.5, 0.5] });
  // The high value 3 lies under the typical 4 and is expected back as 4, since setAnswer passes
  // the record through withOrderedAnswers.
  const both = setAnswer(first, effect, { typical: 4, high10: 3 });
  const changed = setAnswer(both, baseline, { confidence: 'low' });
  expect(changed.answers).toEqual([
    { id: 'a1', role: 'baseline', config: { wet: 'False' }, probabilities: [0.5, 0.5], confidence: 'low' },
    { id: 'a2', role: 'effect', config: { wet: 'True' }, typical: 4, high10: 4 },
  ]);
  const left = setAnswer(changed, baseline, undefined);
  expect(left.answers.map(({ id }) => id)).toEqual(['a2']);
  // One answer is left, so the count starts at a2; that id is taken, which makes the next one a3.
  expect(nextAnswerId(left)).toBe('a3');
  // Taking away what is not there gives back the same object, not a copy.
  expect(setAnswer(left, baseline, undefined)).toBe(left);
});

test('a range stays only around the probability that it was said of', () => {
  const { network, node, record } = elicitedFamily(slip, [wet]);
  const [baseline] = planAllQuestions(network, node, record);
  // The range lies around 0.3, the second share, so later changes are judged by the second share
  // too.
  const sure = setAnswer(record, baseline, { probabilities: [0.7, 0.3], range: [0.28, 0.32] });
  const rangeAfter = (share: number) =>
    setAnswer(sure, baseline, { probabilities: [1 - share, share] }).answers[0].range;
  expect(rangeAfter(0.29)).toEqual([0.28, 0.32]);
  expect(rangeAfter(0.6)).toBeUndefined();
  // The new shares are 0.3 and 0.7: 0.3 would fit the range but stands first, and the second, 0.7,
  // lies outside.
  expect(rangeAfter(0.7)).toBeUndefined();
});

test.each([
  [
    'a number just made, whose answers are all large',
    ['-Infinity - -1', '-1 - 1', '1 - Infinity'],
    '1 - Infinity',
  ],
  ['states between the answers', ['0 - 1500', '1500 - Infinity'], undefined],
  ['no fixed states', [], undefined],
])('answers that the states cannot tell apart: %s', (_, states, state) => {
  const cost = nodeOfType('cost', { type: 'ContinuousInterval', states, simulated: !states.length });
  const { record } = elicitedFamily(cost, []);
  const answers = [
    { id: 'a1', role: 'baseline' as const, config: {}, low10: 1000, typical: 2000, high10: 5000 },
  ];
  // All of 1000, 2000 and 5000 lie in 1 - Infinity, so that state is named; a limit at 1500 parts
  // them.
  expect(answersInOneState(cost, { ...record, answers })).toBe(state);
});

test('an answer that no longer fits the node says why', () => {
  const { network, node, record } = elicitedFamily(slip, [wet, speed]);
  const problem = (config: Record<string, string | number>, probabilities = [0.5, 0.5]) =>
    answerProblem(network, node, record, { id: 'a1', role: 'effect', config, probabilities });
  expect(problem({ wet: 'True', speed: 20 })).toBeUndefined();
  expect(problem({ wet: 'True' })).toBe('Says nothing about SPEED.');
  expect(problem({ wet: 'Yes', speed: 20 })).toBe('WET has no state Yes.');
  expect(problem({ wet: 'True', speed: '20' })).toBe('SPEED has no state 20.');
  expect(problem({ wet: 'True', speed: 20 }, [1])).toBe('The node’s states have changed since this answer.');
});

// A bare 30 is taken out of 100 while 0.3 stays as it is; shares above the whole, or of nothing,
// give undefined.
test.each([
  ['all but 1 in 20', 0.95],
  ['3 out of 4', 0.75],
  ['3/4', 0.75],
  [' 12.5% ', 0.125],
  ['12.5 %', 0.125],
  ['0.3', 0.3],
  ['30', 0.3],
  ['.5', 0.005],
  ['1,000 in 10,000', 0.1],
  ['150', undefined],
  ['5 in 4', undefined],
  ['0 in 0', undefined],
  ['1.2.3', undefined],
  ['-3', undefined],
  ['', undefined],
])('%j is read as %s', (text, share) => {
  expect(parseProbabilityText(text)).toBe(share);
});

test('multiples and odds of a baseline stay probabilities', () => {
  // 0.4 × 3 = 1.2 is no probability, so it stops at 0.999 and says that it was capped.
  expect(scaleProbability(0.4, 3)).toEqual({ p: 0.999, capped: true });
  // 0.25 has odds of 1 to 3; three times that is 1 to 1, or 0.5.
  expect(applyOddsRatio(3, 0.25)).toBeCloseTo(0.5);
  expect(applyOddsRatio(2, 1)).toBeCloseTo(0.9995);
  expect(binaryProbabilities(nodeOfType('n', { type: 'Boolean', states: ['Yes', 'No'] }), 0.25)).toEqual([
    0.25, 0.75,
  ]);
});

test.each([
  [frequencyWords(0.04), '1 in 25'],
  [frequencyWords(0.999), 'all but 1 in 1,000'],
  [frequencyWords(0.123), '12.3 in 100'],
  [frequencyWords(0.5), '50 in 100'],
  [formatThreeSignificant(12345), '12,300'],
  [formatThreeSignificant(0.012345), '0.0123'],
  [formatThreeSignificant(2), '2'],
])('a number reads %s', (text, expected) => expect(text).toBe(expected));

test('the expert reads the labels that a yes/no parent has at these positions', () => {
  const yesFirst = nodeOfType('wet', { type: 'Boolean', states: ['Yes', 'No'] });
  const { network, node, record } = elicitedFamily(slip, [yesFirst, speed]);
  // False is the first position, and this parent's first label is Yes, so the text must say Yes.
  const config = { wet: 'False', speed: 20 };
  expect(questionText(network, node, record, { config })).toBe(
    'When WET is Yes, SPEED is 20: out of 100 cases like this, how many fall in each state of SLIP?',
  );
  expect(caseDescription(network, record, config, true)).toBe('SPEED is 20');
  expect(caseDescription(network, record, { wet: 'False', speed: 10 }, true)).toBe(
    'every factor at its usual case',
  );
});

test('answers land in the columns of the table; a grid too large to build is none', () => {
  const { network, node, record } = elicitedFamily(slip, [wet, speed]);
  const one = answered(record, { wet: 'True', speed: 20 }, 0.9, 0.1);
  // True is position 1 of wet and 20 is position 1 of speed, which has three states, so the column
  // is 1 × 3 + 1 = 4.
  expect(answeredGrid(network, node, one)).toEqual([
    [NaN, NaN, NaN, NaN, 0.9, NaN],
    [NaN, NaN, NaN, NaN, 0.1, NaN],
  ]);
  // The given grid wins where it has a number, 0.8 over the answered 0.9; nulls and the missing
  // sixth cell fall back to the answers, which are open there.
  expect(answeredGridWithFallback(network, node, one, [[0.5, null, null, null, 0.8]])![0]).toEqual([
    0.5,
    NaN,
    NaN,
    NaN,
    0.8,
    NaN,
  ]);
  for (let column = 0; column < 6; column++)
    expect(columnIndexOf(network, node, configOfColumn(network, node, column)!)).toBe(column);
  // 25 yes/no parents make 2^25 = 33,554,432 columns, which is refused before any array is made.
  const wide = elicitedFamily(
    labelled('x', 'a', 'b'),
    Array.from({ length: 25 }, (_, i) => yesNo(`p${i}`)),
  );
  expect(answeredGrid(wide.network, wide.node, wide.record)).toBeUndefined();
});

test.each([
  [{ kind: 'intercept', key: 'intercept', value: 0 }, { link: 'logit' }, '50 in 100 at the reference'],
  [{ kind: 'intercept', key: 'intercept@b', value: 0 }, { link: 'logit' }, 'odds ×1 at the reference'],
  [{ kind: 'effect', value: 0.2 }, { link: 'noisyOr' }, 'causes it on its own 20 in 100'],
  [{ kind: 'effect', value: 1, effect: { kind: 'elasticity', value: 1 } }, {}, '10% more gives 10% more'],
  [{ kind: 'effect', value: 1, effect: { kind: 'shift', value: -2 } }, {}, '-2'],
  [{ kind: 'effect', value: 1, effect: { kind: 'shift', value: 2 } }, {}, '+2'],
  [{ kind: 'weight', key: 'mixminmax:wmin', value: 3 }, { family: 'TNormal' }, 'weight 3 on the weakest'],
  [
    { kind: 'variance', value: 0.04, identified: false },
    {},
    'spread 0.2 (on the 0–1 scale) — not yet pinned down',
  ],
])('the fitted term %o', (term, fit, effect) => {
  const whole = { key: 'k', label: 'Term', ...term } as Parameters<typeof describeTerm>[0];
  expect(describeTerm(whole, fit, String, ['a', 'b']).effect).toBe(effect);
});

test('a term names its factor, its state and the odds that it acts on', () => {
  // The label is empty, so the expected words can't come from it; b is the state after the @ in
  // the key, and a is the first of the states passed in.
  const term = {
    key: 'wet:True@b',
    label: '',
    kind: 'effect',
    value: 1,
    parent: 'wet',
    state: 'True',
  } as const;
  expect(describeTerm(term, {}, (id) => id.toUpperCase(), ['a', 'b', 'c']).what).toBe(
    'WET: True (odds of b against a)',
  );
});
