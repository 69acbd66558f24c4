/*
 * Checks how answers are judged against a fit, how questions and figures are worded, and which
 * patches follow from accepting the table or being sure of an answer. Most tests share one family,
 * a `damage` node with the factors `season` and `guard`, and work on changed copies of its record.
 * The fits are written by hand, so no engine is asked.
 */
import { expect, test } from 'vitest';
import type { FittedFigures } from '../../../common/routes/elicitationRouteTypes';
import { planAllQuestions } from '../record/questionPlan';
import { answered, elicitedFamily, labelled, yesNo } from '../testing/elicitedFamily';
import {
  adjustedAnswer,
  answerValueText,
  answerVerdicts,
  beSurePatch,
  questionLabel,
  tableValuesPatch,
} from './answerVerdicts';
import type { AnswersFit } from './elicitationClient';

// A change right at the limit still counts as held: 100 to 102 is 0.02, while 102.5 is 0.025. From
// 0 the change is measured against a tiny floor, so even 0.001 is too far. `high10` has more room:
// 10 to 10.4 is 0.04 and stays within 0.05, but 10.6 is 0.06. A lone `value` is not compared.
test.each<[FittedFigures, FittedFigures, boolean]>([
  [{ typical: 100 }, { typical: 102 }, false],
  [{ typical: 100 }, { typical: 102.5 }, true],
  [{ typical: 0 }, { typical: 0.001 }, true],
  [{ typical: 5, high10: 10 }, { typical: 5, high10: 10.4 }, false],
  [{ typical: 5, high10: 10 }, { typical: 5, high10: 10.6 }, true],
  [{ value: 3 }, { value: 9 }, false],
])('the answer %j with %j in the table counts as adjusted: %s', (answer, fitted, adjusted) => {
  expect(adjustedAnswer('continuous', answer, fitted)).toBe(adjusted);
});

const { network, node, record } = elicitedFamily(labelled('damage', 'None', 'Some'), [
  labelled('season', 'dry', 'wet'),
  yesNo('guard'),
]);

test('each question gets a verdict and what the table has for it', () => {
  let full = answered(record, {}, 0.3, 0.7);
  full = answered(full, { season: 'wet' }, 0.5, 0.5);
  full = answered(full, { guard: 'True' }, 0.5, 0.5);
  const plan = planAllQuestions(network, node, { ...full, checks: true });
  // The ids tie an entry to its answer. Only two of the three answers get one, so the third comes
  // out as not fitted; the fourth question has no answer and takes its figures from the
  // predictions.
  const entry = (id: string, share: number, outside = false) => ({
    id,
    outside,
    residual: 0,
    fitted: { probabilities: [share, 1 - share] },
  });
  const fit = {
    answers: [entry('a1', 0.304), entry('a2', 0.5, true)],
    predictions: [{ config: plan[3].config, probabilities: [0.1, 0.9] }],
  } as AnswersFit;
  const rows = answerVerdicts(full, 'discrete', plan, fit);
  expect(rows.map(({ verdict }) => verdict)).toEqual(['held', 'not held', 'not fitted', 'not asked']);
  expect(answerValueText('discrete', rows[3].table)).toBe('10 / 90');
  // The stated share is 0.3: 0.304 lies within the limit of 0.005, 0.306 does not.
  fit.answers[0] = entry('a1', 0.306);
  expect(answerVerdicts(full, 'discrete', plan, fit)[0].verdict).toBe('adjusted');
});

test('a question is named by what it changes, without the factors that split the table unless it has no others', () => {
  const split = { ...record, partitionBy: ['season'] };
  const config = { season: 'wet', guard: 'True' };
  const label = (moved: string[], role: 'effect' | 'check' = 'effect') =>
    questionLabel(network, split, { key: '', config, role, moved });
  expect(label(['season', 'guard'])).toBe('GUARD is Yes');
  expect(label(['season'], 'check')).toBe('Check: SEASON is wet');
  // Asked one by one, every case is a baseline of its own.
  const alone = { key: '', config, role: 'baseline' as const, moved: [] };
  expect(questionLabel(network, { ...record, everyCase: true }, alone)).toBe('SEASON is wet, GUARD is Yes');
});

test('the table’s values take the place of the answer, whatever its kind', () => {
  // The shares add up to 0.8, so they are scaled to 0.2 / 0.8 and 0.6 / 0.8.
  const shares = tableValuesPatch('discrete', { probabilities: [0.2, 0.6] });
  expect(shares).toEqual({ probabilities: [0.25, 0.75], range: undefined });
  expect(tableValuesPatch('continuous', { value: 4 })).toEqual({ value: 4 });
  expect(tableValuesPatch('continuous', { typical: 4, low10: 2, high10: 9, high100: 20 })).toEqual({
    typical: 4,
    low10: 2,
    high10: 9,
  });
});

test('an answer can be made sure once', () => {
  const answer = { id: 'a1', role: 'baseline' as const, config: {}, probabilities: [0.99, 0.01] };
  // The share is 0.01: taking off 0.02 would go below zero, so the low end stops at 0.001, and
  // adding 0.02 gives 0.03.
  const sure = beSurePatch('binary', yesNo('x'), answer);
  expect(sure).toEqual({ range: [0.001, 0.03] });
  expect(beSurePatch('binary', yesNo('x'), { ...answer, ...sure })).toBeUndefined();
  expect(beSurePatch('discrete', node, answer)).toEqual({ confidence: 'high' });
  expect(beSurePatch('discrete', node, { ...answer, confidence: 'high' })).toBeUndefined();
});
