/*
 * Edits a store with two linked networks, weather and the road that depends on it, and checks
 * which results each case keeps, loses and gets back. Results are tied to the state they were
 * calculated from: an edit removes those it affects, and leading the model back to that state
 * returns them. The helpers read the store anew on every call, whereas a model taken from getState
 * earlier stays the old state, which several tests use on purpose.
 */
import { describe, expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { appendModLog } from '../store/modificationLog';
import { linkedModel, linkedStore, result, storeWith, type TestStore } from '../store/testing/storeFixture';
import { hasSameBasis } from './basis';

/**
 * One result is enough for a network to count as calculated. The names come in a fixed order, so
 * '' means that neither network has results and 'weather road' that both do.
 */
const calculated = (store: TestStore, place = 0) => {
  const { results } = store.getState().model.dataSets[place];
  return ['weather', 'road'].filter((id) => results.some(({ network }) => network === id)).join(' ');
};
/**
 * Networks come in the order of the log's own keys, so an expected list also fixes which network
 * got its first line earlier.
 */
const lines = (store: TestStore) =>
  Object.entries(store.getState().modLog).map(
    ([id, all]) => `${id}: ${all.map(({ text }) => text).join(', ')}`,
  );

/** Puts results of the model as it is into the first case; every calculation gives others. */
function calculate(store: TestStore, share: number) {
  const { model, setModel } = store.getState();
  const results = ['rain', 'wet'].map((node) => result('weather', node));
  for (const node of ['wet', 'slip']) results.push(result('road', node));
  // All four results of a round carry the same share, so a single figure tells which round it came
  // from.
  const counted = results.map((each) => ({ ...each, resultValues: [{ label: 'Yes', value: share }] }));
  const [first, ...others] = model.dataSets;
  setModel({ ...model, dataSets: [{ ...first, results: counted, bases: {} }, ...others] });
}
/**
 * Gives undefined when no result is there, so a missing figure differs from any share.
 */
const shareOf = (store: TestStore, node: string) =>
  store.getState().nodeResultFor('road', node, 'Case 1')?.resultValues[0].value;

test('results go with what they rest on, are shown pale, and come back with it', () => {
  const store = linkedStore();
  const { setObservation, clearObservation, setIntervention, clearIntervention } = store.getState();
  setObservation('slip', 'Yes', 'Case 1', 'road');
  expect(calculated(store)).toBe('weather');
  expect(calculated(store, 1)).toBe('weather road');
  // staleResultFor is given a node but no network, so road is made the active one before it is
  // asked.
  store.setState({ activeNetworkId: 'road' });
  expect(store.getState().nodeResultFor('road', 'slip')).toBeNull();
  expect(store.getState().staleResultFor('slip')?.resultValues).toHaveLength(2);

  setIntervention('rain', { state: 'No' }, 'Case 1', 'weather');
  clearObservation('slip', 'Case 1', 'road');
  expect(calculated(store)).toBe('');
  clearIntervention('rain', 'Case 1', 'weather');
  // The results are expected only after this finding, not as soon as the intervention is cleared:
  // Rain = Yes completes the state that they rest on.
  setObservation('rain', 'Yes', 'Case 1', 'weather');
  expect(calculated(store)).toBe('weather road');
  // Each of the three edits in weather also leaves a line in road, which lies downstream. The two
  // edits in road leave none in weather.
  expect(lines(store)).toEqual([
    'road: Observed: Slip = Yes, Upstream change in Weather, Observation cleared: Slip, Upstream change in Weather, Upstream change in Weather',
    'weather: Intervention (do): Rain = No, Intervention cleared: Rain, Observed: Rain = Yes',
  ]);
});

test('a figure made precise goes and comes with the results of its network', () => {
  const store = linkedStore();
  const { setObservation, clearObservation, setModel, model } = store.getState();
  const sharpen = {
    network: 'weather',
    node: 'wet',
    value: 0.9,
    halfWidth: 0.01,
    particles: 1,
    status: 'met',
  };
  const [first, ...others] = model.dataSets;
  setModel({ ...model, dataSets: [{ ...first, sharpen } as typeof first, ...others] });
  setObservation('slip', 'Yes', 'Case 1', 'road');
  // The finding was made in road and the precise figure belongs to weather, so it has to stay.
  expect(store.getState().model.dataSets[0].sharpen).toEqual(sharpen);
  setObservation('wet', 'Yes', 'Case 1', 'weather');
  expect(store.getState().model.dataSets[0]).not.toHaveProperty('sharpen');
  clearObservation('wet', 'Case 1', 'weather');
  // Slip = Yes still stands in road, so clearing Wet brings back the results of weather alone, and
  // the precise figure with them.
  expect(calculated(store)).toBe('weather');
  expect(store.getState().model.dataSets[0].sharpen).toEqual(sharpen);
});

test('a report of all figures of a case goes with the first of them, and comes back beside the same ones', () => {
  const store = linkedStore();
  const { setObservation, clearObservation, setModel, model } = store.getState();
  const precisionReport = { summary: {}, rows: [], offers: [] };
  const [first, ...others] = model.dataSets;
  setModel({ ...model, dataSets: [{ ...first, precisionReport } as typeof first, ...others] });
  const report = () => store.getState().model.dataSets[0].precisionReport;
  setObservation('slip', 'Yes', 'Case 1', 'road');
  // The report covers the whole case, so losing the results of road is enough to remove it,
  // although those of weather are still there.
  expect([calculated(store), report()]).toEqual(['weather', undefined]);
  clearObservation('slip', 'Case 1', 'road');
  expect([calculated(store), report()]).toEqual(['weather road', precisionReport]);
});

test('a finding entered and cleared after Undo brings back nothing of the undone state', () => {
  const store = linkedStore();
  const { setObservation, clearObservation, undo } = store.getState();
  calculate(store, 0.1);
  setObservation('wet', 'Yes', 'Case 1', 'weather');
  calculate(store, 0.9);
  undo();
  setObservation('slip', 'Yes', 'Case 1', 'road');
  clearObservation('slip', 'Case 1', 'road');
  // The share 0.9 was calculated with Wet = Yes, which Undo took away. Clearing Slip leads back to
  // the state before that finding, whose share is 0.1.
  expect(shareOf(store, 'slip')).toBe(0.1);
});

test('networks that are calculated together lose their results together', () => {
  // With this engine a finding in road costs weather its results too, while in the first test
  // weather kept them.
  const store = linkedStore({ settings: { engine: 'particle' } });
  store.getState().setObservation('slip', 'Yes', 'Case 2', 'road');
  expect(calculated(store, 1)).toBe('');
  expect(lines(store)).toEqual(['weather: Change in Road', 'road: Observed: Slip = Yes']);
});

describe('what comes back whatever led away from it', () => {
  // The last member names the networks that still have results after the change. A setting touches
  // both networks; the link's type only matters to road, which it leads into.
  const ways: [string, (model: Model) => Partial<Model>, left: string][] = [
    ['a setting', ({ settings }) => ({ settings: { ...settings, engine: 'particle' } }), ''],
    ['a link', ({ links }) => ({ links: links!.map((link) => ({ ...link, type: 'Mean' })) }), 'weather'],
  ];
  test.each(ways)('%s', (_, change, left) => {
    const store = linkedStore();
    const { model, setModel } = store.getState();
    setModel({ ...model, ...change(model) });
    expect(calculated(store)).toBe(left);
    const { networks, links, settings } = model;
    // Only networks, links and settings are taken from the first model. The cases are the current
    // ones, already without the lost results, so these can come back only from what the store has
    // kept.
    setModel({ ...store.getState().model, networks, links, settings });
    expect(calculated(store)).toBe('weather road');
  });

  test('and under another name of the network or the case', () => {
    const store = linkedStore();
    const { setObservation, clearObservation, changeNetworkId, renameCase } = store.getState();
    setObservation('slip', 'Yes', 'Case 1', 'road');
    changeNetworkId('road', 'street');
    renameCase('Case 1', 'Base');
    clearObservation('slip', 'Base', 'street');
    // The results were lost under the id road and have to return under street. They are read
    // directly because calculated knows only the two first ids.
    expect(store.getState().model.dataSets[0].results.map(({ network }) => network)).toContain('street');
  });
});

test('results that were calculated from another state of the model are not shown', () => {
  const store = linkedStore();
  const { model: sent, setObservation, setModel } = store.getState();
  setObservation('slip', 'Yes', 'Case 1', 'road');
  const { model: open } = store.getState();
  const [{ results, bases }] = sent.dataSets;
  // Puts the results and bases of the earlier state into the first case of the current one, as a
  // calculation that ends after an edit would. Those of road must not stay, since Slip was
  // observed in between.
  setModel({ ...open, dataSets: open.dataSets.map((each, i) => (i ? each : { ...each, results, bases })) });
  expect(calculated(store)).toBe('weather');

  expect(hasSameBasis(sent, open)).toBe(false);
  // The states differ only in road of Case 1, so a comparison limited to the other case or to the
  // other network finds them the same.
  expect(hasSameBasis(sent, open, { caseIds: ['Case 2'] })).toBe(true);
  expect(hasSameBasis(sent, open, { networkIds: ['weather'] })).toBe(true);
  expect(hasSameBasis(sent, { ...sent, id: 'another' })).toBe(false);
  expect(hasSameBasis(sent, { ...sent, dataSets: [] })).toBe(false);
});

test('a result of an older file counts for every network that has its node', () => {
  const model = linkedModel();
  const [first] = model.dataSets;
  // Without a network id calculated would find nothing, so the store has to assign these results
  // to networks when it takes the model in.
  first.results = ['rain', 'wet', 'slip'].map((node) => ({ ...result('', node), network: undefined }));
  const store = storeWith(model);
  expect(calculated(store)).toBe('weather road');
  store.getState().setObservation('slip', 'Yes', 'Case 1', 'road');
  expect(calculated(store)).toBe('weather');
});

test('the log keeps the newest 25 lines, and those of networks that still need calculating', () => {
  const texts = Array.from({ length: 26 }, (_, i) => `edit ${i + 1}`);
  const log = texts.reduce((kept, text) => appendModLog(kept, [['a', text]]), {});
  // Appending nothing must return the very same object, not an equal copy.
  expect(appendModLog(log, [])).toBe(log);
  // Of 26 edits the first is dropped, which leaves edit 2 to edit 26, oldest first.
  expect(Object.values(log)).toEqual([texts.slice(1).map((text) => expect.objectContaining({ text }))]);

  const store = linkedStore();
  store.getState().setObservation('slip', 'Yes', 'Case 1', 'road');
  const { modLog, pruneModLog } = store.getState();
  store.setState({
    modLog: appendModLog(modLog, [
      ['weather', 'Edited'],
      ['gone', 'Edited'],
    ]),
  });
  pruneModLog();
  // Road stays because its results in Case 1 are missing since the finding; weather still has its
  // own.
  expect(Object.keys(store.getState().modLog)).toEqual(['road']);
});

test('of old figures only as many stay as have room, and Undo brings the rest of the model back without them', () => {
  const store = linkedStore();
  const { renameNode, setObservation, forgetOldFigures, undo } = store.getState();
  // Each round plants a share (0.1, 0.2, 0.3) and then makes two edits that can be undone: a new
  // name for Slip and a finding in weather that outdates the share.
  for (const [i, [node, state]] of [
    ['rain', 'No'],
    ['wet', 'Yes'],
    ['wet', 'No'],
  ].entries()) {
    calculate(store, 0.1 * (i + 1));
    renameNode('slip', `Slip ${i}`, 'road');
    setObservation(node, state, 'Case 1', 'weather');
  }
  calculate(store, 0.9);
  const shown = store.getState().model;
  const [last] = store.getState().past.slice(-1);
  forgetOldFigures(8);
  // Compared by identity: neither the model shown nor the latest step of Undo may even be copied.
  expect(store.getState().model).toBe(shown);
  expect(store.getState().past.at(-1)).toBe(last);
  expect(shareOf(store, 'slip')).toBe(0.9);
  undo();
  // The third share is 0.1 * 3, which floating point makes 0.30000000000000004.
  expect(shareOf(store, 'slip')).toBeCloseTo(0.3);
  // These four take back the third name, the second finding, the second name and the first
  // finding. That leaves the first round just after its renaming: the name Slip 0 is back, but its
  // share of 0.1 has been forgotten.
  for (let i = 0; i < 4; i++) undo();
  expect(shareOf(store, 'slip')).toBeUndefined();
  expect(store.getState().model.networks[1].nodes[1].name).toBe('Slip 0');
});

test('figures of the engine not shown stay, however much room they take', () => {
  const store = linkedStore();
  const { switchEngine, forgetOldFigures } = store.getState();
  switchEngine(false);
  calculate(store, 0.1);
  switchEngine(true);
  calculate(store, 0.2);
  // Even with no room at all, the share of 0.1 has to survive: it belongs to the engine that is
  // switched away, and is saved under engineResults.
  forgetOldFigures(0);
  expect(store.getState().buildSaveModel().dataSets[0].engineResults).toHaveProperty('dd');
  switchEngine(false);
  expect(shareOf(store, 'slip')).toBe(0.1);
});
