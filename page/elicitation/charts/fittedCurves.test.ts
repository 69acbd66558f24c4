/*
 * Checks which range and which cases the fitted curves are drawn for, and how the typical value
 * and its two tails are set by clicks and shown on an axis. The curve cases run from a planned
 * question through its prediction or answer to a parsed law. The tail cases need no fit, just
 * plain values and a short made-up curve.
 */
import { expect, test } from 'vitest';
import type { FittedFigures } from '../../../common/routes/elicitationRouteTypes';
import type { AnswersFit } from '../fit/elicitationClient';
import { setAnswer } from '../record/answers';
import { planAllQuestions } from '../record/questionPlan';
import { elicitedFamily, nodeOfType, yesNo } from '../testing/elicitedFamily';
import { caseCurves, fittedCurvesRange } from './fittedCurves';
import { markerForClick, typicalTailsAxis, withMarker } from './typicalTails';

// In the first case each end mirrors a 1-in-10 value about its typical one: 2 * 8 - 10 = 6 and 2 *
// 25 - 20 = 30. The limit of 2.5 widths lies further out, at -7.5 and 37.5, so it cuts nothing.
test.each<[string, FittedFigures[], boolean, number[] | undefined]>([
  [
    'what the curves reach',
    [
      { typical: 10, low10: 8, high10: 12 },
      { typical: 20, low10: 15, high10: 25 },
    ],
    false,
    [6, 30],
  ],
  ['a value of zero, also in decades', [{ typical: 0, low10: 0, high10: 0 }], true, [0, 0]],
  ['decades', [{ typical: 10, low10: 1, high10: 100 }], true, [0.1, 1000]],
  ['nothing', [{ value: 3 }], false, undefined],
])('the common range of curves covers %s', (_, figures, log, range) => {
  expect(fittedCurvesRange(figures, log)?.map((end) => Number(end.toPrecision(6)))).toEqual(range);
});

test('a case is drawn from its prediction, else from its answer, and left out without a law', () => {
  const cost = nodeOfType('cost', { type: 'ContinuousInterval', states: ['0-10', '10-20'] });
  const { network, node, record } = elicitedFamily(cost, [yesNo('rush'), yesNo('rain')]);
  const [baseline, rush, rain] = planAllQuestions(network, node, { ...record, checks: false });
  const full = setAnswer(record, baseline, { typical: 5 });
  // Each prediction takes another path: the first is no law, so the answer's own fit steps in; the
  // second is used as it stands; the third has a parameter that is no number and no answer to fall
  // back on.
  const fit = {
    answers: [{ id: 'a1', fitted: { distribution: 'Normal(5, 1)' } }],
    predictions: [
      { config: baseline.config, distribution: 'Arithmetic(5)' },
      { config: rush.config, distribution: 'Normal(7, 1)' },
      { config: rain.config, distribution: 'Normal(rush, 1)' },
    ],
  } as unknown as AnswersFit;
  const curves = caseCurves(full, [baseline, rush, rain], fit);
  expect(curves.map(({ index, law, inferred }) => [index, law.law.params, inferred])).toEqual([
    [0, [5, 1], false],
    [1, [7, 1], true],
  ]);
});

test('a click sets the value on its side, and the values stay in order', () => {
  expect(markerForClick({}, 4)).toBe('typical');
  expect(markerForClick({ typical: 10, low10: 4 }, 3)).toBe('low10');
  // A tail can't cross the typical value, so 8 is held at 10.
  expect(withMarker({ typical: 10 }, 'high10', 8)).toEqual({ typical: 10, high10: 10 });
  expect(withMarker({ typical: 10, low10: 4, high10: 12 }, 'typical', 2)).toEqual({
    typical: 2,
    low10: 2,
    high10: 12,
  });
});

const tail = [
  { x: 0, y: 1 },
  { x: 10, y: 1 },
  { x: 500, y: 0.5 },
];

// For the fitted tail, three spans of 10 beyond the value 10 stop the curve at 40; padding of 6
// makes 46, and whole steps round that to 50. The inferred curve has no such limit: 500 plus 75
// rounds to 600.
test.each([
  ['the bounds without anything to show', {}, [0, 100]],
  [
    'the bounds with one value alone, whatever its curve',
    { values: [10], curve: tail.slice(0, 2) },
    [0, 100],
  ],
  ['three spans of a fitted curve’s tail', { values: [0, 10], curve: tail }, [0, 50]],
  ['the whole of an inferred curve', { values: [0, 10], curve: tail, inferred: true }, [0, 600]],
  ['no decades from zero', { values: [0, 10], log: true }, [0, 12]],
  ['decades', { values: [2, 10], log: true }, [1, 100]],
  ['room below zero where a value can lie there', { values: [-5, 10] }, [-10, 15]],
])('the axis of an answer covers %s', (_, input, domain) => {
  const axis = typicalTailsAxis({ values: [], curve: [], inferred: false, log: false, ...input });
  expect(axis.range).toEqual(domain);
});
