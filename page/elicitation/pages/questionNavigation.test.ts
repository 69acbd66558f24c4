/*
 * Checks the moves between questions and the balance of typed shares on a small family, slip with
 * the yes/no parents wet and worn.
 */
import { expect, test } from 'vitest';
import { planAllQuestions } from '../record/questionPlan';
import { answered, elicitedFamily, yesNo } from '../testing/elicitedFamily';
import { nextQuestion, previousQuestion, unbalancedSum } from './questionNavigation';

const { network, node, record } = elicitedFamily(yesNo('slip'), [yesNo('wet'), yesNo('worn')]);
const plan = planAllQuestions(network, node, record);
/**
 * The names rely on the plan's order: the baseline, then one change for each parent as listed.
 */
const [baseline, wet, worn] = plan.map(({ key }) => key);

test('the expert goes on to what is open, from the start again after the end', () => {
  const half = answered(record, { worn: 'True' }, 0.5, 0.5);
  expect(nextQuestion(plan, half, worn)?.key).toBe(baseline);
  expect(nextQuestion(plan, half, wet)?.key).toBe(baseline);
  // With nothing open the order of the plan decides, so worn, the last, leads nowhere.
  const full = answered(answered(half, {}, 0.9, 0.1), { wet: 'True' }, 0.8, 0.2);
  expect(nextQuestion(plan, full, baseline)?.key).toBe(wet);
  expect(nextQuestion(plan, full, worn)).toBeUndefined();
});

test('back leads to the question last left, past those that are gone, and then up the list', () => {
  const back = previousQuestion(plan, [worn, 'gone'], baseline);
  expect(back).toEqual({ key: worn, visited: [] });
  expect(previousQuestion(plan, [], worn)?.key).toBe(wet);
  expect(previousQuestion(plan, [baseline], baseline)).toBeUndefined();
});

// The tolerance is 0.0005: a sum of 1.0004 passes as balanced and 1.0006 does not. A lone 0 counts
// as nothing given.
test.each([
  [[0.5, 0.5004], undefined],
  [[0.5, 0.5006], 1.0006],
  [[0.3, undefined], 0.3],
  [[0, undefined], undefined],
])('shares %j are out of balance by their sum', (shares, sum) => {
  if (sum === undefined) expect(unbalancedSum(shares)).toBeUndefined();
  else expect(unbalancedSum(shares)).toBeCloseTo(sum);
});
