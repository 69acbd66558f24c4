/*
 * Runs the analysis actions against a real store and looks at the state that they leave. Covered
 * are when a result is accepted and when it counts as out of date, how copies are named, what a
 * deletion takes along, which windows stay open, and what is kept out of the undo history.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Network } from '../../../common/document/documentTypes';
import { isAnalysisStale } from '../store/analysisStaleness';
import { linkedModel, linkedStore, storeWith } from '../store/testing/storeFixture';

const RISK = { kind: 'risk' as const, title: ' Risk ', scope: { networkId: 'road', dataSetId: 'Case 1' } };

test('a result counts for the model that it was calculated from', () => {
  const store = linkedStore();
  const id = store.getState().addAnalysis(RISK);
  // Read anew at each call, because an edit puts a new analysis object in the model.
  const analysis = () => store.getState().model.analyses![0];
  expect(analysis()).toMatchObject({ title: 'Risk', engine: 'dd', scope: { dataSetUid: 'uid of Case 1' } });

  // Taken before the observation is set, so the result below rests on a model that has been edited
  // since. It is still stored, as only the model's id has to agree, but it counts as stale.
  const from = store.getState().model;
  store.getState().setObservation('slip', 'Yes', 'Case 1', 'road');
  const { setAnalysisResult, setAnalysisLocked } = store.getState();
  expect(setAnalysisResult(id, { var: 1 }, 'tpx', { from, settings: { level: 5 } })).toBe(true);
  expect(analysis()).toMatchObject({ data: { var: 1 }, engine: 'tpx', settings: { level: 5 } });
  expect(isAnalysisStale(store.getState().model, analysis())).toBe(true);
  setAnalysisResult(id, { var: 2 }, 'tpx', { from: store.getState().model });
  expect(isAnalysisStale(store.getState().model, analysis())).toBe(false);

  const { model } = store.getState();
  expect(setAnalysisResult(id, 3, 'dd', { from: { ...model, id: 'another' } })).toBe(false);
  // A locked analysis comes back unchanged from the edit, which then answers false, and the
  // earlier data stays.
  setAnalysisLocked(id, true);
  expect(setAnalysisResult(id, 3, 'dd', { from: model })).toBe(false);
  expect(analysis().data).toEqual({ var: 2 });
});

test('copies of an analysis are counted on', () => {
  const store = linkedStore();
  const first = store.getState().addAnalysis(RISK);
  const copy = store.getState().duplicateAnalysis(first);
  // The copy's own suffix is cut off before counting, so "Risk (copy)" gives "Risk (copy 2)" and
  // not "Risk (copy) (copy)". Each copy is placed right after the one it was made from.
  store.getState().duplicateAnalysis(copy);
  expect(store.getState().model.analyses!.map(({ title }) => title)).toEqual([
    'Risk',
    'Risk (copy)',
    'Risk (copy 2)',
  ]);
  expect(store.getState().duplicateAnalysis('nowhere')).toBe('');
});

test('a deleted analysis takes along what it generated', () => {
  const generated = (id: string): Network => ({
    id,
    name: id,
    nodes: [],
    links: [],
    derivedFrom: { analysisId: 'a', source: 'weather' },
  });
  const analyses = ['a', 'b'].map(
    (id): Analysis => ({ id, kind: 'risk', title: id, scope: { networkId: 'weather' }, settings: {} }),
  );
  const model = linkedModel({ analyses });
  // Placed first, so that "weather" leads the list only once both are gone.
  model.networks.unshift(generated('twin'), generated('pair'));
  const link = { sourceNode: 'wet', targetNode: 'wet', targetNetwork: 'twin', sourceNetwork: 'weather' };
  model.links!.push(link);
  model.dataSets.push({
    id: 'What if',
    observations: [],
    results: [],
    derivedFor: { network: 'twin', analysisId: 'a' },
  });
  const store = storeWith(model);
  // The active case belongs to a generated network, so the deletion must also choose another one.
  store.setState({ activeCaseId: 'What if' });
  const { model: before } = store.getState();
  store.getState().deleteAnalysis('a');
  // Arrays must agree in length here, so the single `{}` proves that the link into "twin" went and
  // one other link stayed.
  expect(store.getState()).toMatchObject({
    activeNetworkId: 'weather',
    activeCaseId: 'Case 1',
    model: { networks: [{ id: 'weather' }, { id: 'road' }], analyses: [{ id: 'b' }], links: [{}] },
  });
  expect(store.getState().model.dataSets).toHaveLength(2);
  store.getState().undo();
  expect(store.getState().model).toEqual(before);
});

test('a window takes the place of those that are not pinned', () => {
  const store = linkedStore();
  const { openAnalysisWindow, toggleAnalysisWindowPin, setAnalysisWindowPos } = store.getState();
  const windows = () => store.getState().analysisWindows.map(({ id }) => id);
  openAnalysisWindow('a');
  openAnalysisWindow('b');
  expect(windows()).toEqual(['b']);
  toggleAnalysisWindowPin('b');
  setAnalysisWindowPos('b', { x: 1, y: 2 });
  // "b" is pinned by now and stays beside "c". Opening it once more changes nothing, so its pin
  // and position survive.
  openAnalysisWindow('c');
  openAnalysisWindow('b');
  expect(windows()).toEqual(['b', 'c']);
  expect(store.getState().analysisWindows[0]).toEqual({ id: 'b', pinned: true, pos: { x: 1, y: 2 } });
});

test('how the analyses are listed is saved with the model, but is no step to undo', () => {
  const store = linkedStore();
  store.getState().addAnalysis(RISK);
  const { past } = store.getState();
  // The view has to be stored even during a calculation, and `dirty` starts as false to show that
  // the change itself sets it.
  store.setState({ calculating: true, dirty: false });
  for (const search of ['r', 'ri']) store.getState().setAnalysesView({ search });
  expect(store.getState()).toMatchObject({ past, dirty: true, model: { analysesView: { search: 'ri' } } });
});
