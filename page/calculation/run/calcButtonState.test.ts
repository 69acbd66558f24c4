/*
 * The tests pin what the calculate buttons show for a given state, without a store or an engine. A
 * table runs calcButtonState on one base set of facts with a few of them replaced per row, so a
 * row names only what differs from a model that is up to date. A separate test asks
 * crossNetworkPassesValues about a model as a whole.
 */
import { expect, test } from 'vitest';
import { crossNetworkPassesValues } from '../../model/links/linkStatistics';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { calcButtonState } from './calcButtonState';

const facts: Parameters<typeof calcButtonState>[0] = {
  model: linkedModel(),
  autoCalculate: false,
  calculating: false,
  caseCalcErrors: {},
  engineStatus: 'ready',
  dbnResults: {},
  lastFullCalcMs: 20,
  errors: 0,
};
/**
 * A second model of its own, so that the base facts keep both calculated cases; the row that uses
 * this one counts 1 calculated and 1 in need.
 */
const emptied = linkedModel();
emptied.dataSets[1] = { ...emptied.dataSets[1], results: [] };

test.each<[string, Partial<typeof facts>, string, { disabled?: boolean; prominent?: boolean }]>([
  [
    'up to date',
    {},
    'Model is up to date — to calculate it all the same, use Recalculate (force) on the menu beside it\n2 cases · 2 calculated',
    {},
  ],
  ['with a new case', { model: emptied }, 'Click to calculate\n2 cases · 1 calculated · 1 need calc', {}],
  [
    'after failures',
    { caseCalcErrors: { 'Case 1': 'Out of range.\nMore', 'Case 2': 'x' } },
    'Some cases failed to calculate — Out of range. — fix the cause and recalculate\n2 cases · 0 calculated · 2 failed (Case 1, Case 2)',
    {},
  ],
  [
    'with an error',
    { errors: 1 },
    'Fix 1 problem before calculating — see the Problems tab\n',
    { disabled: true },
  ],
  [
    'without an engine',
    { engineStatus: 'down' },
    'The calculation engine is not running',
    { disabled: true },
  ],
  ['while the engine starts', { engineStatus: 'starting' }, 'Model is up to date', {}],
  ['while calculating', { calculating: true }, 'Calculating…', { disabled: true }],
  ['with auto-calculate', { autoCalculate: true }, 'Auto-calculate is on', { prominent: false }],
  ['too slow for it', { autoCalculate: true, lastFullCalcMs: 1600 }, 'Model is up to date', {}],
])('a model %s', (_, changes, title, { disabled = false, prominent = true }) => {
  const state = calcButtonState({ ...facts, ...changes });
  // Only the start is compared: a row may stop before the summary line, or in the middle of the
  // headline.
  expect(state.title.slice(0, title.length)).toBe(title);
  expect(state).toMatchObject({ disabled, prominent });
});

test('a part is calculated apart only where links pass values on', () => {
  const joined = linkedModel({ settings: { engine: 'particle' } });
  const [link] = joined.links!;
  const passing = { ...joined, links: [{ ...link, type: 'Mean' as const }] };
  // With true as second argument the link of the fixture is not enough, and one of type Mean is;
  // with false, that same link is.
  expect([joined, passing].map((model) => crossNetworkPassesValues(model, true))).toEqual([false, true]);
  expect(crossNetworkPassesValues(joined, false)).toBe(true);
  expect(crossNetworkPassesValues({ ...joined, links: [] }, false)).toBe(false);
});
