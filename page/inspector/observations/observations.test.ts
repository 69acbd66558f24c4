/*
 * Checks how typed text becomes observations and do() values, and which notes go with them. The
 * commit tests run against the real model store: each types a text for a node and then reads back
 * the entries, the interventions or the title of the message shown. The tests of range weights and
 * of shares call pure functions and need no store. Since the store is shared, it is set up anew
 * before each test.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import { valuelessShare } from '../../../common/results/marginalBins';
import { dismissAllNotes, shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { commitNumericObservation } from './commitObservation';
import { rangeLikelihoodRows, setEntryWeight } from './rangeLikelihood';
import { endlessNote, missingShareNote, undefinedShareNote } from './undefinedShare';

/**
 * The bounds of 0 to 100 are what the refusals below run into; the two states serve the test of
 * range likelihoods.
 */
const load: Node = {
  id: 'load',
  name: 'Load',
  configuration: { type: 'ContinuousInterval', states: ['0.1 - 0.3', '0.3 - 5'] },
  entryBounds: { min: 0, max: 100, source: 'manual' },
};

const model: Model = {
  id: 'm',
  networks: [{ id: 'net', name: 'Net', kind: 'causal', nodes: [load], links: [] }],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
};

const store = () => useModelStore.getState();
const entries = () => store().observationFor('load')?.entries ?? null;
const interventions = () => store().model.dataSets[0].interventions ?? [];

// The model is cloned so that nothing a test stores can reach the constant. Open dialogs and notes
// are cleared too, as a title left over from one test would otherwise be read by the next.
beforeEach(() => {
  store().setModel(structuredClone(model));
  store().closeAppDialog();
  dismissAllNotes();
});

// A range is stored as censoring with an empty value, and its ends are put in order: "10..5"
// becomes min 5, max 10. A percentage is stored as its fraction.
test.each([
  ['≥ 3', [{ value: '', weight: 1, censoring: { min: 3 } }]],
  ['10..5', [{ value: '', weight: 1, censoring: { min: 5, max: 10 } }]],
  ['42', [{ value: 42, weight: 1 }]],
  ['25%', [{ value: 0.25, weight: 1 }]],
])('"%s" is stored', (text, stored) => {
  commitNumericObservation(text, '', { node: load });
  expect(entries()).toEqual(stored);
});

// Refusals reach the user in two ways, as a dialog or as a note, so the title is taken from
// whichever is there. "1e3" is read as 1000 and fails on the bound of 100, not on its notation.
test.each([
  ['1e3', 'Value out of range'],
  ['500', 'Value out of range'],
  ['abc', '“abc” is not a number'],
  ['0,3', 'Numbers need a decimal point'],
])('"%s" is refused aloud', (text, title) => {
  commitNumericObservation(text, '', { node: load });
  expect([entries(), store().appDialog?.title ?? shownNotes()[0]?.title]).toEqual([null, title]);
});

// This node shares its id with the one in the model, so the entries can be read back under "load",
// while the check goes by the type of the node passed in.
test('a count takes whole numbers alone', () => {
  const failures: Node = { id: 'load', name: 'Failures', configuration: { type: 'IntegerInterval' } };
  commitNumericObservation('2.5', '', { node: failures });
  expect([entries(), store().appDialog?.title]).toEqual([null, 'Not a whole number']);
  commitNumericObservation('2', '', { node: failures });
  expect(entries()).toEqual([{ value: 2, weight: 1 }]);
});

// Identity is tested, not equality: an equal but new model would also count as a change. Emptying
// the field, by contrast, clears the observation.
test('a text that was not changed keeps the observation object and its results', () => {
  commitNumericObservation('42', '', { node: load });
  const before = store().model;
  commitNumericObservation('42', '42', { node: load });
  expect(store().model).toBe(before);
  commitNumericObservation('', '42', { node: load });
  expect(entries()).toBeNull();
});

// The network is not passed here, yet the stored setting names "net": the commit resolves it from
// the active network.
test('a do() value takes an exponent and keeps to the fixed range of the node', () => {
  commitNumericObservation('1e3', '', { node: load }, true);
  expect([interventions(), store().appDialog?.title]).toEqual([[], 'Value out of range']);
  commitNumericObservation('1e1', '', { node: load }, true);
  expect(interventions()).toEqual([{ network: 'net', node: 'load', value: 10 }]);
});

// The first entry differs from its state only in the eleventh decimal and still belongs to it. "0
// - 5" matches no state, so it follows as a row with a null state that keeps its position, 1.
test('likelihoods belong to the states with the same range; others stay as they were entered', () => {
  const observed = [
    { value: '0.1 - 0.30000000001', weight: 2 },
    { value: '0 - 5', weight: 3 },
  ];
  const rows = rangeLikelihoodRows(load, observed);
  expect(rows.map(({ state, entry, weight }) => [state, entry, weight])).toEqual([
    ['0.1 - 0.3', 0, 2],
    ['0.3 - 5', null, null],
    [null, 1, 3],
  ]);
  // Weight 0 on the row of entry 1 removes that entry. The row without an entry appends one for
  // weight 4 and leaves the list alone for weight 0.
  expect(setEntryWeight(observed, rows[2], 0)).toEqual([observed[0]]);
  expect(setEntryWeight(observed, rows[1], 4)).toEqual([...observed, { value: '0.3 - 5', weight: 4 }]);
  expect(setEntryWeight(observed, rows[1], 0)).toEqual(observed);
});

// A share of 0.003 covers the tails up to p0.1 (0.001) but not p0.5 (0.005). With 0.00005 even
// p0.01 (0.0001) lies outside, so no percentile is named and the sentence ends early.
test.each([
  [0.003, /^Undefined in 0.3% .*; p0.01, p0.05, p0.1, p99.9, p99.95, p99.99 lie within/],
  [0.00005, /^Undefined in 0.005% .* with a value\.$/],
])('the note on an undefined share of %d', (share, note) => {
  expect(undefinedShareNote(share)).toMatch(note);
});

// Infinite runs don't count as missing. With half of the runs infinite, 0.5001 leaves too little
// for a note, while 0.6 leaves 0.1 of the other 0.5, hence 20%.
test('what may never happen has a time, if an infinite one', () => {
  const gate = { below: 0, above: 0.5 };
  expect(missingShareNote(valuelessShare(0.5001, gate))).toBeNull();
  expect(missingShareNote(valuelessShare(0.6, gate))).toMatch(/^No value in 20% of runs/);
  expect(endlessNote(gate)).toMatch(/^∞ in 50% of runs: .*the percentiles are over all runs\.$/);
});

// Both limits are exclusive. From 0.01 on, the shorter note on missing values takes over.
test.each([0, 0.01, -1, undefined])('no note on an undefined share of %s', (share) => {
  expect(undefinedShareNote(share)).toBeNull();
});
