/*
 * Pins the wording that accompanies calculation results: arc influence, choice model summaries,
 * the mean and interval lines, and the engine details. The tests hand small literal inputs to the
 * text functions and mostly compare whole strings, so a changed separator, rounding or dash fails
 * here. No test shares state with another, so their order is free.
 */
import { expect, test } from 'vitest';
import { marginalBins } from '../../../common/results/marginalBins';
import { engineDetailsText } from '../../shell/workbench/EngineDetailsValue';
import { arcInfluenceByLink, arcInfluenceText, countUnjoinedParents } from './arcInfluence';
import { choiceModelSummary } from './choiceModelSummary';
import { meanAndIntervalLines } from './resultLines';

test('the influence of an arc, or why there is none', () => {
  const arc = { network: 'n', parent: 'a' };
  // The entry for child 'e' belongs to another network and must be dropped, so three texts remain
  // for 'n'. They come out in the order of the input.
  const influences = arcInfluenceByLink(
    [
      { ...arc, child: 'b', normalisedMi: 0.237, mi: 0.41, exact: true },
      { ...arc, child: 'c', noExactJoint: true },
      { ...arc, child: 'd', refused: 'too many states' },
      { ...arc, network: 'other', child: 'e', normalisedMi: 1 },
    ],
    'n',
  );
  expect([...influences.values()].map(arcInfluenceText)).toEqual([
    'Influence: this parent explains 24% of the child’s uncertainty in this case · mutual information 0.41 bits · exact',
    'No exact joint for this pair, so no influence is drawn: a figure would need a sampled draw.',
    'Influence not read: too many states.',
  ]);
  // The exact arc doesn't count, and of the two arcs without a figure one does: a refused reading
  // and a pair without an exact joint are told apart.
  expect(countUnjoinedParents(influences)).toBe(1);
});

test('choice models by state', () => {
  const { lines, summary } = choiceModelSummary('MultinomialLogit(a, b)', ['low', 'mid', 'high', 'top'])!;
  // Four states need three expressions besides the reference, but only a and b are given, so 'top'
  // is shown as missing instead of being dropped.
  expect(lines.map(({ expr, note }) => expr ?? note)).toEqual(['0 (reference)', 'a', 'b', '(missing)']);
  expect(summary).toBe('MultinomialLogit over 4 states, low the reference');
  // Without state names the count comes from the arguments: two cut points, c1 and c2, part the
  // line into three states.
  expect(choiceModelSummary('Probit(x, 1, c1, c2)')!.summary).toBe('Probit over 3 ordered states');
  // `??` lets one assertion check both calls: a summary from the first would be the value tested,
  // and the second is reached only when the first gives none.
  expect(choiceModelSummary('MultinomialLogit(a)', ['one']) ?? choiceModelSummary('Normal(0, 1)')).toBeNull();
});

test('mean and interval of a result, with errors where they are asked for', () => {
  const bins = marginalBins([{ label: '0 - 10', value: 1 }])!;
  const statistics = { mean: 5, particleSamplingError: 0.1, percentiles: { 10: 1, 90: 9 } };
  const precision = { basis: { sampled: true, reps: 4, particles: 1000 }, display: 'interval' as const };
  // P5 is asked for, but the lowest stored percentile is P10, so the line gives that bound and no
  // invented figure. The error is wider than the stored 0.1: 0.2353 is 0.1 times 2.353, the 95%
  // point of Student's t with 3 degrees of freedom, which fits 4 repetitions.
  expect(
    meanAndIntervalLines(bins, { ...statistics, variance: Number.POSITIVE_INFINITY }, [5, 90], precision),
  ).toEqual({
    meanLine: 'mean 5 ± 0.2353 · no finite variance',
    intervalLine: 'P5 below P10 · P90 9',
  });
  // Without statistics the percentiles are read from the bins: all mass lies evenly in 0 to 10, so
  // 5% of the way is 0.5 and 95% is 9.5.
  expect(meanAndIntervalLines(bins, null, [5, 95]).intervalLine).toBe('P5 0.5 · P95 9.5');
});

test('engine details for support leave out what the engine does not say', () => {
  expect(engineDetailsText({ version: '1.2', capabilities: { takeOffered: true, old: false } })).toBe(
    'Engine build: 1.2\nCore build: —\nServer build: —\nJava: —\nThreads: —\ntakeOffered: yes\nold: no',
  );
});
