import { expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { dbnStepKey } from '../dynamic/stepKeys';
import { linkedModel, linkedStore, storeWith, yesNoNode } from '../store/testing/storeFixture';

const ANSWER = { steps: 2, subgraph: { nodes: [] }, observations: [] };

function resultsPerCase({ dataSets }: Model) {
  return dataSets.map(({ results }) => results.length);
}

test('a new answer clears what reads the network, but for the cases calculated with it', () => {
  vi.useFakeTimers({ now: 1000 });
  const store = linkedStore();
  const { setDbnResult } = store.getState();
  setDbnResult('road', ANSWER, 'key');
  expect(resultsPerCase(store.getState().model)).toEqual([4, 4]);
  expect(store.getState().dbnResults.road).toEqual({ result: ANSWER, key: 'key', at: 1000 });
  expect(store.getState().model.networks[1].dbnResult).toEqual({
    result: { steps: 2 },
    key: 'key',
    at: 1000,
  });

  setDbnResult('weather', ANSWER, 'key', { keepReaders: ['Case 1'] });
  const { model } = store.getState();
  expect(resultsPerCase(model)).toEqual([4, 0]);
  expect(model.dataSets.map(({ dbnVersions }) => dbnVersions)).toEqual([{ weather: 1000 }, undefined]);

  setDbnResult('weather', null);
  expect(resultsPerCase(store.getState().model)).toEqual([0, 0]);
  expect(store.getState().dbnResults).not.toHaveProperty('weather');
  expect(store.getState().model.networks[0]).not.toHaveProperty('dbnResult');
  vi.useRealTimers();
});

test('answers of several cases have their own versions, and the active case’s is shown', () => {
  vi.useFakeTimers({ now: 1000 });
  const store = linkedStore();
  store.setState({ activeCaseId: 'Case 2' });
  const answers = { 'Case 1': { result: ANSWER, key: 'one' }, 'Case 2': { result: ANSWER, key: 'two' } };
  store.getState().setDbnCaseResults('weather', answers, { keepReaders: ['Case 2'] });
  const { model, dbnResults } = store.getState();
  expect(dbnResults.weather).toEqual({ result: ANSWER, key: 'two', at: 1001 });
  expect(model.networks[0]).toMatchObject({
    dbnResult: { key: 'two', at: 1001 },
    dbnCaseResults: { 'Case 1': { key: 'one', at: 1000 }, 'Case 2': { key: 'two', at: 1001 } },
  });
  expect(resultsPerCase(model)).toEqual([0, 4]);
  expect(model.dataSets[1].dbnVersions).toEqual({ weather: 1001 });

  store.getState().rekeyDbnAnswers({ weather: { byCase: { 'Case 2': 'new' } } });
  expect(store.getState().dbnResults.weather.key).toBe('new');
  expect(store.getState().model.networks[0]).toMatchObject({
    dbnResult: { key: 'new' },
    dbnCaseResults: { 'Case 1': { key: 'one' }, 'Case 2': { key: 'new' } },
  });
  vi.useRealTimers();
});

test('an answer stays current when a node of its network gets another id', () => {
  const model = linkedModel();
  model.networks.push({
    id: 'tank',
    name: 'Tank',
    kind: 'dynamic',
    nodes: [yesNoNode('full', 'Full')],
    links: [],
    dbn: { horizon: 3 },
  });
  const store = storeWith(model);
  const keyNow = () => dbnStepKey(store.getState().model, 'tank');
  const before = keyNow();
  expect(before).toContain('full');
  store.getState().setDbnResult('tank', { steps: 3 }, `${before} {"particles":10}`);
  store.getState().changeNodeId('full', 'level', 'tank');
  expect(keyNow()).toContain('level');
  expect(store.getState().dbnResults.tank.key).toBe(`${keyNow()} {"particles":10}`);
  expect(store.getState().model.networks[2].dbnResult!.key).toBe(`${keyNow()} {"particles":10}`);
});

test('a network becomes dynamic with a time table, and stays so while it reads earlier steps', () => {
  const store = linkedStore();
  const { setNetworkKind, setLinkLags, deleteLink, setDbnSettings, setDbnStepIndex } = store.getState();
  setNetworkKind('weather', 'dynamic');
  const { networks, dataTables } = store.getState().model;
  expect(dataTables).toMatchObject([{ name: 'Weather time table', columns: [], rows: [] }]);
  expect(networks[0]).toMatchObject({
    settings: { engine: 'particle' },
    dbn: { tableId: dataTables![0].id },
  });
  setDbnSettings('weather', { horizon: 4, tableId: undefined });
  expect(store.getState().model.networks[0].dbn).toEqual({ horizon: 4 });

  setLinkLags('rain', 'rain', [1]);
  setNetworkKind('weather', 'standard');
  expect(store.getState().model.networks[0].kind).toBe('dynamic');
  deleteLink('rain', 'rain');
  setNetworkKind('weather', 'standard');
  expect(store.getState().model.networks[0]).not.toHaveProperty('kind');

  setDbnStepIndex('weather', 2.7);
  setDbnStepIndex('road', -1);
  expect(store.getState().dbnStepIndex).toEqual({ weather: 2, road: 0 });
});

test('the answer shown follows the network through undo, redo and its deletion', () => {
  const model = linkedModel();
  model.networks[1].kind = 'dynamic';
  const store = storeWith(model);
  const nodesShown = () => Object.keys(store.getState().dbnResults.road?.result.nodes ?? {});
  const { setDbnResult, changeNodeId, deleteNetwork, undo, redo } = store.getState();
  setDbnResult('road', { steps: 1, nodes: { slip: { mean: [1] } } });
  changeNodeId('slip', 'fall', 'road');
  expect(nodesShown()).toEqual(['fall']);
  undo();
  expect(nodesShown()).toEqual(['slip']);
  redo();
  expect(nodesShown()).toEqual(['fall']);

  deleteNetwork('road');
  expect(store.getState().dbnResults).toEqual({});
  undo();
  expect(nodesShown()).toEqual(['fall']);
});
