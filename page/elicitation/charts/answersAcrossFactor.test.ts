/*
 * Tests how answers and predictions become points along one continuous factor, and how edits of
 * those points become answers again. The tests share a small family, a yes-or-no node with a dose
 * and a yes-or-no second parent, and `sectionOf` cuts it along the dose. Edits return a changed
 * record, which is why later steps can start again from an earlier one.
 */
import { expect, test } from 'vitest';
import type { ElicitationRecord } from '../../../common/document/tableTypes';
import type { AnswersFit } from '../fit/elicitationClient';
import { referenceConfig } from '../record/questionCases';
import { answered, elicitedFamily, nodeOfType, yesNo } from '../testing/elicitedFamily';
import {
  answerPoints,
  type ContinuousFactor,
  factorAxisRange,
  fittedPoints,
  type PointPatch,
  predictionPointsAcross,
  type Section,
  withPointChanged,
  withSketch,
} from './answersAcrossFactor';

const dose = nodeOfType('dose', { type: 'ContinuousInterval', states: ['0-50', '50-100'] });
const { network, node, record } = elicitedFamily(yesNo('ill'), [dose, yesNo('old')]);

/**
 * The dose is the first parent and so the factor of the section. Unless told otherwise, the other
 * parent is held at its reference state.
 */
const sectionOf = (record: ElicitationRecord, context = referenceConfig(record)): Section => ({
  node,
  kind: 'binary',
  record,
  factor: record.parents[0] as ContinuousFactor,
  context,
});

/**
 * Reduces each answer to its dose, the probability of the second state and its role, so the
 * expectations stay short.
 */
const answersOf = ({ answers }: ElicitationRecord) =>
  answers.map(({ config, probabilities, role }) => [config.dose, probabilities?.[1], role]);

// From 1 to 1000 are three decades; a range that begins at 0 has none, and the linear shape
// overrules even a suitable range.
test('a wide range above zero is drawn in decades unless the factor acts in a line', () => {
  const factor = { id: 'x', kind: 'continuous', reference: 10, range: [1, 1000], shape: 'auto' } as const;
  const isLog = (changes: object) => factorAxisRange({ ...factor, ...changes } as ContinuousFactor).log;
  expect([isLog({}), isLog({ range: [0, 1000] }), isLog({ shape: 'linear' })]).toEqual([true, false, false]);
});

test('the line is also predicted at the usual case, where another factor is held elsewhere', () => {
  const usual = referenceConfig(record);
  expect(predictionPointsAcross(network, record, 'dose', usual)).toHaveLength(32);
  // Away from the usual case there are two lines to predict, one for each state of the other
  // parent. The first 32 points make up one of them, from dose 0 to 100.
  const both = predictionPointsAcross(network, record, 'dose', { ...usual, old: 'True' });
  expect(new Set(both.map(({ old }) => old))).toEqual(new Set(['True', 'False']));
  expect([both[0].dose, both[31].dose]).toEqual([0, 100]);
});

test('points are placed, moved along the factor, and stop beside another answer', () => {
  const baseline = answered(record, {}, 0.9, 0.1);
  const change = (record: ElicitationRecord, x: number, patch: PointPatch) =>
    withPointChanged(sectionOf(record), x, patch);
  const placed = change(baseline, 20, { y: 0.3 });
  expect(answersOf(placed)).toEqual([
    [50, 0.1, 'baseline'],
    [20, 0.3, 'effect'],
  ]);
  // Both changes start from the same record. At 30 the place is free and the point moves; at 50
  // the baseline's answer stands, so the point keeps its dose of 20 but still takes the new
  // probability.
  expect(answersOf(change(placed, 20, { x: 30, y: 0.4 }))[1]).toEqual([30, 0.4, 'effect']);
  expect(answersOf(change(placed, 20, { x: 50, y: 0.4 }))[1]).toEqual([20, 0.4, 'effect']);
  // A lower end of 0.5 would lie above the value of 0.3, so the range closes on the value itself.
  expect(change(placed, 20, { lo: 0.5 }).answers[1].range).toEqual([0.3, 0.3]);
});

test('a sketch away from the usual case becomes checks, within the range and in three digits', () => {
  const context = { ...referenceConfig(record), old: 'True' };
  // The dose of 104 is beyond the factor's range and comes back as 100; 12.345 is cut to 12.3 and
  // 0.9767636 to 0.977.
  const sketched = withSketch(sectionOf(record, context), [
    { x: 12.345, y: 0.2 },
    { x: 104, y: 0.9767636 },
  ]);
  expect(answersOf(sketched)).toEqual([
    [12.3, 0.2, 'check'],
    [100, 0.977, 'check'],
  ]);
});

test('a value that is drawn goes the way that it was moved', () => {
  const pressure = nodeOfType('pressure', { type: 'ContinuousInterval' });
  const { node, record } = elicitedFamily(pressure, [dose]);
  const section: Section = { ...sectionOf(record), node, kind: 'continuous' };
  // Three digits would give 1010 here, so the expected 1014 shows that a drawn value isn't held to
  // them.
  expect(withPointChanged(section, 50, { y: 1013.76 }).answers[0].typical).toBe(1014);
});

test('the points of a section have their place, and those out of line are marked', () => {
  // The second answer is for the other state of `old`, so it must not turn up among the points of
  // this section.
  const full = answered(answered(record, {}, 0.9, 0.1), { dose: 80, old: 'True' }, 0.5, 0.5);
  const fit = {
    answers: [{ id: 'a1', fitted: {}, outside: false, residual: -2.5 }],
    predictions: [
      { config: { dose: 90, old: 'False' }, probabilities: [0.4, 0.6] },
      { config: { dose: 10, old: 'False' }, probabilities: [0.8, 0.2] },
      { config: { dose: 10, old: 'True' }, probabilities: [0.1, 0.9] },
    ],
  } as unknown as AnswersFit;
  const section = sectionOf(full);
  expect(answerPoints(network, section, fit)).toEqual([
    expect.objectContaining({ key: 'a1', x: 50, y: 0.1, label: '50', flagged: true, fixed: true }),
  ]);
  // The predictions are given out of order and come back sorted by dose. The one for the other
  // state of `old` is left out, and the height is the second probability.
  expect(fittedPoints(section, section.context, fit)).toEqual([
    { x: 10, y: 0.2 },
    { x: 90, y: 0.6 },
  ]);
});
