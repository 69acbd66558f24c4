/*
 * Checks the text that a parent puts into the expression of its child, for parents of several
 * types, with and without usable states. One table sends each parent through the target check, the
 * inserted text and the indicator of its last state, so that the three are seen to agree. Two more
 * tests cover what the table leaves out: the hints beside Boolean states, and a parent that is
 * read from earlier steps. The tests share no state, as each parent is built anew.
 */
import { expect, test } from 'vitest';
import {
  type ExpressionParent,
  indicatorExpression,
  indicatorStateChoices,
  isIndicatorTarget,
  parentInsertText,
} from './parentInsertion';

/**
 * The id is fixed, so every expected text names the parent as p. Without further arguments the
 * states are an empty array, not undefined.
 */
const parent = (type: ExpressionParent['type'], ...states: string[]): ExpressionParent => ({
  id: 'p',
  name: 'Parent',
  type,
  states,
});

// The last column tells null from a missing value: null expects that no indicator can be written,
// while a row without it skips that check. Being a target doesn't decide what is inserted: numbers
// and ranks can be tested with Indicator, yet go in as plain p. One state that is no number rules
// out the whole DiscreteReal parent, even for its state 1.
test.each<[string, ExpressionParent, boolean, inserted: string, lastChoice?: string | null]>([
  [
    'own Boolean labels',
    parent('Boolean', 'No', 'Yes'),
    true,
    'Indicator(p, "False")',
    'Indicator(p, "True")',
  ],
  ['a quote in a label', parent('Labelled', 'a "b" \\c'), true, String.raw`Indicator(p, "a \"b\" \\c")`],
  ['numbers', parent('DiscreteReal', '1', '2.5'), true, 'p', 'Indicator(p, 2.5)'],
  ['a state that is no number', parent('DiscreteReal', '1', 'low'), false, 'p', null],
  ['ranks', parent('Ranked', 'Low', 'High'), true, 'p', 'Indicator(p, "High")'],
  ['a simulation node', parent('ContinuousInterval'), false, 'p'],
  ['labels without states', parent('Labelled'), false, 'p'],
])('a parent with %s', (_, each, isTarget, inserted, lastChoice) => {
  // The last item is p in every row, because a comparative expression reads the parent itself,
  // even where a formula would get an Indicator.
  expect([isIndicatorTarget(each), parentInsertText(each, false), parentInsertText(each, true)]).toEqual([
    isTarget,
    inserted,
    'p',
  ]);
  // Rows with an empty list of states must leave the last column out: at(-1) would give undefined
  // there, and reading its label would throw.
  if (lastChoice !== undefined)
    expect(indicatorExpression(each, indicatorStateChoices(each).at(-1)!.label)).toBe(lastChoice);
});

// The first state is shown as No but written as False, so No becomes the hint. The second is
// already called True, and a hint would only repeat it.
test('a Boolean state tells the label that the node shows', () => {
  expect(indicatorStateChoices(parent('Boolean', 'No', 'True'))).toEqual([
    { label: 'False', hint: 'No' },
    { label: 'True' },
  ]);
});

// The lag has to survive in both forms: Previous goes inside the Indicator for a formula, and
// stands alone where the parent is read as it is.
test('a parent that is linked from earlier steps alone is read there', () => {
  // The helper sets no lag, which counts as 0 and gives the bare id; hence it is added here.
  const site = { ...parent('Labelled', 'A'), lag: 2 };
  expect([parentInsertText(site, false), parentInsertText(site, true)]).toEqual([
    'Indicator(Previous(p, 2), "A")',
    'Previous(p, 2)',
  ]);
});
