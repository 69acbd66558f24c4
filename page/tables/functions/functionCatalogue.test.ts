/*
 * Tests the catalogue of functions and the picker built on it: searching, grouping, filling in
 * calls, and the help shown for laws. Much of it runs against the real catalogue and law tables,
 * so a change of their entries or order can fail here without any change of logic. The picker's
 * tests use a small hand-made set of functions, whose laws borrow their parameters from the real
 * table.
 */
import katex from 'katex';
import { expect, test } from 'vitest';
import { MATH_FUNCTIONS } from '../../../common/functions/mathFunctions';
import { DISTRIBUTIONS } from '../../../common/laws/distributions';
import { LAWS } from '../../../common/laws/lawTable';
import { splitMath } from '../../kit/text/mathMarkup';
import { functionPickerSections } from '../picker/functionPickerSections';
import { functionHelp } from './functionHelp';
import { searchMathFunctions, sortByGroupOrder } from './functionSearch';
import { LAW_HELP } from './lawHelp';
import {
  filterPickerSections,
  mathCallToken,
  mathRecipes,
  previewSeries,
  recipeSeed,
  shapeLabel,
} from './pickerEntries';

const rowNamed = (wanted: string) => MATH_FUNCTIONS.find(({ name }) => name === wanted)!;

test.each([
  ['NORMSINV', ['probit']],
  ['cumulative normal', ['phi']],
  ['mtbf', ['availability', 'mttf']],
  [' npv ', ['npv', 'IRR', 'testNPV']],
  ['√', ['bsGamma', 'bsVega', 'bsCallTheta', 'bsPutTheta', 'cpm']],
  ['mathit', []],
])('the search for %j', (query, names) => {
  // The order of the names is compared too, so this also pins the ranking of the results.
  expect(searchMathFunctions(query).map(({ name }) => name)).toEqual(names);
});

test('a call of the catalogue is recognised, and a recipe begins with filled fields', () => {
  const texts = [
    ' npv(0.05, -100, 60) ',
    'round(x, 2)',
    'pi',
    'Normal(0, 1)',
    'NPV(1, 2)',
    'abs(x) + abs(y)',
  ];
  // Spaces around a call are allowed, but the name must match in case and the text must be a
  // single call. The last text begins and ends like one call yet holds two, and a bare constant
  // has no brackets.
  expect(texts.map(mathCallToken)).toEqual(['npv', 'round', null, null, null, null]);
  expect(['prospectValue', 'Indicator', 'pi'].map((name) => recipeSeed(rowNamed(name)))).toEqual([
    'prospectValue(x, 0.88, 0.88, 2.25)',
    'Indicator(parent, "state")',
    'pi',
  ]);
  // The backslashes keep the template literal from filling in the placeholders itself. A
  // placeholder with a default leaves that default behind; one without leaves nothing.
  expect(recipeSeed({ snippet: `f(\${1:a}, \${2})` })).toBe('f(a, )');
});

test('groups stand in their order, unknown ones last', () => {
  const groups = ['Elsewhere', 'Inflation & real terms', undefined, 'Time value & rates'];
  // Entries without a group come first, before the known groups, and a group that is not in the
  // order goes to the end.
  expect(sortByGroupOrder(groups.map((group) => ({ group }))).map(({ group }) => group)).toEqual([
    undefined,
    'Time value & rates',
    'Inflation & real terms',
    'Elsewhere',
  ]);
  const finance = sortByGroupOrder(mathRecipes('Finance')).map(({ group }) => group);
  expect([finance[0], finance.at(-1)]).toEqual(['Time value & rates', 'Inflation & real terms']);
});

/**
 * Parameters come from the real table, so the picker sees the same ones as for the actual law; a
 * token missing there fails while this file loads.
 */
const law = (token: string) => ({ token, category: 'continuous', parameters: LAWS[token].parameters });
const formula = (token: string) => ({ token, category: 'formula', parameters: [] });
const functions = {
  Beta: law('Beta'),
  Laplace: law('Laplace'),
  TNormal: law('TNormal'),
  BetaPert: law('BetaPert'),
  Arithmetic: formula('Arithmetic'),
  CountTrue: { token: 'CountTrue', category: 'discrete', parameters: [] },
  Comparative: formula('Comparative'),
  TimeSeries: formula('TimeSeries'),
};
/**
 * Sections with more than two entries are shortened to "many", so that additions to a long section
 * don't break the expectations.
 */
const headings = (allowed: string[]) =>
  functionPickerSections(allowed, functions).map(
    ({ heading, entries }) =>
      `${heading}: ${entries.length > 2 ? 'many' : entries.map(({ label }) => label)}`,
  );

test('the picker offers what the node may use', () => {
  expect(headings(['TimeSeries'])).toEqual([]);
  // The same entry moves to another heading once something else is offered beside it, as the next
  // expectation shows.
  expect(headings(['Comparative'])).toEqual(['Table type: Conditional']);
  expect(headings(['CountTrue', 'Comparative'])).toEqual([
    'Compound & aggregation: CountTrue',
    'Other builders: Conditional',
  ]);
  const tests = functionPickerSections(['Beta'], functions).find(({ key }) => key === 'Epidemiology')!;
  expect(tests.entries.map(({ recipeName, whole }) => [recipeName, whole])).toEqual([
    ['Sensitivity', true],
    ['Specificity', true],
  ]);
  // Counts sections, not entries; a section added to or dropped from the picker changes this
  // number.
  expect(headings(Object.keys(functions))).toHaveLength(18);
});

test('the picker finds every word of a query, each within one text', () => {
  const sections = functionPickerSections(Object.keys(functions), functions);
  const found = (query: string) =>
    filterPickerSections(sections, query).flatMap(({ entries }) => entries.map(({ label }) => label));
  // The label doesn't contain the query, so the match has to come from another text of the entry.
  expect(found('LASSO')).toEqual(['Laplace']);
  expect(found('be')[0]).toBe('Beta');
  expect(found('pert')[0]).toBe('BetaPert');
  expect(found('put black scholes').length).toBeGreaterThan(0);
  // One word that matches nothing empties the result, although the other three words found entries
  // just before.
  expect(found('put black scholes nothing')).toEqual([]);
  // A blank query must filter nothing out, so the count equals that of the unfiltered sections.
  expect(found(' ')).toHaveLength(sections.flatMap(({ entries }) => entries).length);
});

test('every law has its help, and every formula can be typeset', () => {
  for (const token of Object.keys(DISTRIBUTIONS)) {
    const { description, formula, synonyms, parameters } = functionHelp(token);
    // The token is passed as the message, so a failure inside the loop tells which law it was.
    expect([description, formula, synonyms].every(Boolean), token).toBe(true);
    expect(previewSeries(token, LAWS[token].parameters).length, token).toBeGreaterThan(1);
    // Help may leave parameters out, but if it describes them, there must be as many as the law
    // takes.
    if (parameters?.length) expect(parameters, token).toHaveLength(LAWS[token].parameters.length);
  }
  // No `expect` is needed here: KaTeX throws on markup it can't parse, which fails the test.
  for (const token of [...Object.keys(LAW_HELP), 'CompoundSum', 'nFold'])
    for (const piece of splitMath(functionHelp(token).formula!))
      if (piece.math) katex.renderToString(piece.text);
});

test('the label of an example shape', () => {
  const piled = { args: [3, 4, -4, 4], note: 'piles up' };
  expect(shapeLabel(piled)).toBe('3, 4, -4, 4: piles up');
  // With names given, each number follows its name, and a part in brackets is left out, so "Mean
  // (log)" becomes "Mean". Without names the numbers are just listed, as above.
  expect(shapeLabel({ args: [0.5, 1000] }, ['Mean (log)', 'Scale'])).toBe('Mean 0.5, Scale 1000');
});
