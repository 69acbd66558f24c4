/*
 * Checks the rules behind the elicitation pages without rendering any of them: when a table may be
 * written, what a suggestion does to the record, which extra cases are asked, which columns count
 * as adjusted, and how the guide counts questions. Most tests share one small family and derive
 * their records and fits from it by spreading, so the shared objects stay as they are.
 */
import { expect, test } from 'vitest';
import type { AnswersFit } from '../fit/elicitationClient';
import { answeredGridWithFallback, answersByColumn } from '../record/answeredColumns';
import { planAllQuestions } from '../record/questionPlan';
import { answered, elicitedFamily, labelled, yesNo } from '../testing/elicitedFamily';
import { facilitatorGuideMarkdown } from './facilitatorGuide';
import { applyFitSuggestion } from './fitSuggestions';
import { guideTexts } from './guideTexts';
import { columnReviews } from './TableReview';
import { tableReadiness } from './tableReadiness';
import { withAskedCases } from './useElicitationSession';

/**
 * Two states of `wet` times three of `road` make 6 columns. `road` varies fastest, so the columns
 * with `wet` at True start at 3.
 */
const family = elicitedFamily(yesNo('slip'), [yesNo('wet'), labelled('road', 'dirt', 'tar', 'stone')]);
const { network, node, record } = family;
/**
 * A fit that is complete and has nothing to report; the tests override just the field they are
 * about.
 */
const FIT: AnswersFit = {
  status: 'exact',
  expression: 'MultinomialLogit(1)',
  terms: [],
  answers: [],
  missing: [],
  conflicts: [],
  suggestions: [],
  messages: [],
  alternatives: [],
};

test('the table can be written once the fit is complete, and of a node without parents at its first answer', () => {
  const canWrite = (fit: AnswersFit | undefined, pending = false, of = record) =>
    tableReadiness(network, node, of, fit, pending).canWrite;
  // The same complete fit is refused while a newer one is pending.
  expect([canWrite(undefined), canWrite(FIT), canWrite(FIT, true)]).toEqual([false, true, false]);
  expect(canWrite({ ...FIT, status: 'underdetermined' })).toBe(false);
  // When every case is asked, an exact status is not enough: a fit without a table is refused, and
  // so is one whose table is still partial.
  const everyCase = { ...record, everyCase: true as const };
  const grid = { probabilities: [[1, null]], partial: true };
  expect(canWrite(FIT, false, everyCase)).toBe(false);
  expect(canWrite({ ...FIT, everyCase: true, table: grid }, false, everyCase)).toBe(false);
  const part = { key: 'No', states: {}, status: 'exact' as const };
  // Each part needs its own expression. Here the status is exact both times, and only the null
  // expression stops the table from being written.
  const parts = (expression: string | null) => ({ ...FIT, partitions: [{ ...part, expression }] });
  const split = { ...record, partitionBy: ['wet'] };
  expect([canWrite(parts(null), false, split), canWrite(parts('x'), false, split)]).toEqual([false, true]);

  const root = elicitedFamily(yesNo('rain'), []);
  const said = answered(root.record, {}, 0.7, 0.3);
  // No fit is passed at all: without parents, the answer alone decides.
  const ready = (of: typeof said) => tableReadiness(root.network, root.node, of, undefined, false);
  expect([ready(root.record).canWrite, ready(said).canWrite]).toEqual([false, true]);
});

test('a suggestion changes the set-up, and a pair that is known changes nothing', () => {
  const pair = { kind: 'interaction', message: '', parents: ['wet', 'road'] } as const;
  // `as const` makes the parents readonly, so they are copied into a plain array for the
  // suggestion.
  const suggestion = { ...pair, parents: [...pair.parents] };
  const once = applyFitSuggestion(record, suggestion);
  expect(once.interactions).toEqual([['wet', 'road']]);
  // The pair is the same in either order, and `toBe` asks for the very same record back, not an
  // equal copy.
  expect(applyFitSuggestion(once, { ...suggestion, parents: ['road', 'wet'] })).toBe(once);
  const split = {
    ...record,
    partitionBy: ['wet', 'road'],
    parts: { 'True|dirt': { fixed: { state: 'No' } } },
  };
  // The new split replaces the old one instead of adding to it. The stored parts go too, since a
  // key such as `True|dirt` names a state of both former factors.
  const again = applyFitSuggestion(split, { kind: 'partition', message: '', parent: 'road' });
  expect([again.partitionBy, again.parts]).toEqual([['road'], undefined]);
});

test('a case that the expert asks for joins the questions once', () => {
  const plan = planAllQuestions(network, node, record);
  const config = { wet: 'True', road: 'tar' };
  // Of the four cases asked for, one is a repeat and two are in the plan already, so a single
  // question is added. It moves both factors at once, which makes it a check.
  const more = withAskedCases(plan, record, [config, config, plan[0].config, { wet: 'True' }]);
  expect(more.slice(plan.length)).toMatchObject([{ config, role: 'check', moved: ['wet', 'road'] }]);
});

test('a column counts as adjusted when the table is half a percent away from the answer', () => {
  const said = answered(answered(record, {}, 0.2, 0.8), { wet: 'True' }, 0.2, 0.8);
  // Column 0 is off by 0.004, within the limit of 0.005, and column 3 by 0.01. The other four
  // columns have no answer and so do not appear in the reviews.
  const fitted = [
    [0.204, 0.5, 0.5, 0.21, 0.5, 0.5],
    [0.796, 0.5, 0.5, 0.79, 0.5, 0.5],
  ];
  const grid = answeredGridWithFallback(network, node, said, fitted)!;
  const reviews = columnReviews(answersByColumn(network, node, said), grid);
  expect(reviews.map(({ column, adjusted }) => [column, adjusted])).toEqual([
    [0, false],
    [3, true],
  ]);
});

test('the guide counts the questions of the node', () => {
  // Turns counts into a list of questions that have nothing but a role: `['effect', 3]` becomes
  // three of them.
  const roles = (...counts: [role: 'baseline' | 'effect' | 'check', count: number][]) =>
    counts.flatMap(([role, count]) => Array.from({ length: count }, () => ({ role })));
  const cases = (questions: ReturnType<typeof roles>, columns?: number) =>
    guideTexts({ name: 'slip', parents: ['wet'], kind: 'binary', questions, columns })[3].text;
  expect(cases(roles(['baseline', 1], ['effect', 3], ['check', 2]), 6)).toContain(
    'For slip: 1 baseline, 3 one-change questions and 2 checks, for 6 columns.',
  );
  // Without a column count the sentence ends after the questions, and a role with no questions is
  // not mentioned; the `$` in the pattern checks both.
  expect(cases(roles(['baseline', 2], ['effect', 1]))).toMatch(
    /For slip: 2 baselines, 1 one-change question\.$/,
  );
  // One baseline, one change for `wet` and two for `road` make the 4 questions.
  expect(facilitatorGuideMarkdown(network, node, record)).toContain('4 questions fill all 6 columns');
  expect(facilitatorGuideMarkdown(network, node, record)).not.toContain('noisy-OR');
  // With two yes/no factors the guide brings up noisy-OR; with the three states of `road` it does
  // not.
  const causes = elicitedFamily(yesNo('slip'), [yesNo('wet'), yesNo('worn')]);
  expect(facilitatorGuideMarkdown(causes.network, causes.node, causes.record)).toContain('noisy-OR');
});
