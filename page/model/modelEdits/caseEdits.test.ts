/*
 * Follows cases through being added, copied, renamed, shown, cleared and deleted, and checks that
 * what refers to them keeps up. A case is known by its id, which is also its name, so renaming and
 * deleting have to reach charts, analyses and the list of shown cases. The tests run the store's
 * actions on a fixture with "Case 1" and "Case 2", and the order of the calls matters, as each one
 * works on what the last left behind.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { DbnResultEntry } from '../../../common/document/resultTypes';
import { linkedModel, linkedStore, storeWith } from '../store/testing/storeFixture';

test('cases get free names, and the new one is shown', () => {
  const store = linkedStore();
  const { addCase, cloneCase, renameCase, deleteCase } = store.getState();
  expect(addCase()).toBe('Case 3');
  // The name is trimmed first and only then found to be taken.
  expect(addCase(' Case 1 ')).toBe('Case 1 (2)');
  expect(cloneCase('Case 1')).toBe('Case 1 (copy)');
  expect(cloneCase('Case 1')).toBe('Case 1 (copy) (2)');
  expect(cloneCase('nowhere')).toBe('');
  // "Case 2" is taken, so this one becomes "Case 2 (2)"; the blank name after it changes nothing.
  renameCase('Case 3', 'Case 2');
  renameCase('Case 2', '  ');
  const { model, activeCaseId } = store.getState();
  // A copy goes right after its original, so the second copy of "Case 1" stands before the first.
  // Added cases go to the end.
  expect(model.dataSets.map(({ id }) => id)).toEqual([
    'Case 1',
    'Case 1 (copy) (2)',
    'Case 1 (copy)',
    'Case 2',
    'Case 2 (2)',
    'Case 1 (2)',
  ]);
  expect(activeCaseId).toBe('Case 1 (copy) (2)');
  expect(model.dataSets[1]).toMatchObject({ observations: model.dataSets[0].observations, results: [] });

  // The list was read before the loop, so all six ids are tried. The last deletion is refused, as
  // a model must keep a case.
  for (const { id } of model.dataSets) deleteCase(id);
  expect(store.getState()).toMatchObject({
    activeCaseId: 'Case 1 (2)',
    model: { dataSets: [{ id: 'Case 1 (2)' }] },
  });
});

test('a new case is not taken for a deleted one of the same name', () => {
  const store = linkedStore();
  const { deleteCase, setEntryReferenceCase, setNodeChart } = store.getState();
  // Both a chart and a reference case point to "Case 2", and a later case of that name must not
  // inherit either.
  setNodeChart('slip', { cases: ['Case 1', 'Case 2'] }, 'road');
  setEntryReferenceCase('Case 2', 'road');
  deleteCase('Case 2');
  const [, road] = store.getState().model.networks;
  expect(road.nodes[1].chart!.cases).toEqual(['Case 1']);
  expect(road.entryValidation!.referenceCase).toBeUndefined();
});

test('what an analysis generated for a case alone goes with it', () => {
  const before = linkedModel();
  // `derivedFrom` names cases by uid, not by id. The cast lets the test give only the members it
  // needs.
  const twin = (id: string, cases: string[]) => ({
    ...{ ...before.networks[0], id, name: id },
    derivedFrom: { kind: 'causal', cases } as never,
  });
  const uids = before.dataSets.map(({ uid }) => uid!);
  const store = linkedStore({
    networks: [...before.networks, twin('own', [uids[1]]), twin('shared', uids)],
  });
  // "own" was generated for "Case 2" alone and goes with it; "shared" also names "Case 1" and
  // stays.
  store.getState().deleteCase('Case 2');
  expect(store.getState().model.networks.map(({ id }) => id)).toEqual(['weather', 'road', 'shared']);
});

test('a renamed case keeps its analyses, and its place among the cases shown', () => {
  const scope = { networkId: 'road', dataSetId: 'Case 2', dataSetUid: 'uid of Case 2' };
  const analysis: Analysis = {
    id: 'a',
    kind: 'risk',
    title: 'Risk',
    scope,
    settings: { dataSetId: 'Case 2' },
  };
  const store = linkedStore({ analyses: [analysis] });
  // With no choice made yet, the active case counts as shown, so this gives "Case 1" and "Case 2".
  store.getState().toggleShownCase('Case 2');
  store.getState().renameCase('Case 2', 'Flood');
  expect(store.getState()).toMatchObject({
    shownCaseIds: ['Case 1', 'Flood'],
    model: { analyses: [{ scope: { ...scope, dataSetId: 'Flood' }, settings: { dataSetId: 'Flood' } }] },
  });
  store.getState().toggleShownCase('Case 1');
  // "Flood" alone was still a choice, as it is not the active case; taking it away empties the
  // list.
  store.getState().toggleShownCase('Flood');
  expect(store.getState().shownCaseIds).toEqual([]);
});

test('a case that was shown beside the active one for a while does not pin that one', () => {
  const store = linkedStore();
  store.getState().toggleShownCase('Case 2');
  // "Case 1" is left alone and is the active case, so the list is emptied instead of holding it.
  store.getState().toggleShownCase('Case 2');
  expect(store.getState().shownCaseIds).toEqual([]);
});

test('another case brings the answers of dynamic networks in it, also while a calculation runs', () => {
  const model = linkedModel();
  const answer = (key: string): DbnResultEntry => ({ result: { steps: 3 }, key, at: 5 });
  model.networks[1].dbnCaseResults = { 'Case 2': answer('two') };
  const store = storeWith(model);
  // The answer on display has the key "one" and must give way to the one stored for "Case 2".
  store.setState({ calculating: true, dbnResults: { road: answer('one') } });
  store.getState().setActiveCase('Case 2');
  expect(store.getState()).toMatchObject({ activeCaseId: 'Case 2', dbnResults: { road: { key: 'two' } } });
  // Switching cases is let through during a calculation, but adding one is refused and answers "".
  expect(store.getState().addCase()).toBe('');
});

test('clearing a case leaves the data that a network learns from', () => {
  const data = [{ network: 'road', node: 'slip', entries: [{ value: 'Yes' }] }];
  const model = linkedModel({
    constructs: [
      {
        id: 'construct1',
        kind: 'betaBinomial',
        network: 'road',
        group: '',
        spec: {},
        roles: { slip: { role: 'likelihood', working: true } },
        data,
      },
    ],
  });
  // The learning data stand in both cases as ordinary observations, so clearing has to tell them
  // from the findings by looking at the constructs.
  model.dataSets[0].observations.push(...data);
  model.dataSets[1].observations.push(...data);
  const store = storeWith(model);
  store.getState().clearCase('Case 1');
  expect(store.getState().model).toMatchObject({
    constructs: [{ data }],
    dataSets: [{ observations: data, results: [] }, { observations: data }],
  });
});
