/*
 * Tests for copying networks that belong to an analysis into the user's own. Copies are made at
 * once or by a job that works in slices, reports its progress and can be ended. The tests also
 * check what a copy keeps after being saved and read again, and which page opens for an owned
 * network.
 */
import { expect, test } from 'vitest';
import { parseModelText } from '../document/readModelText';
import { serializeModel } from '../document/writeModelText';
import { ownLearningNetworks } from '../networks/generatedMigrations';
import { userNetworks } from '../networks/ownedNetworks';
import { linkedModel, storeWith, yesNoNode } from '../store/testing/storeFixture';

/**
 * Gives a store whose 'road' belongs to learning and has as many unlinked nodes as asked for. That
 * number decides how many slices a copying job needs.
 */
function learningStore(nodes: number) {
  const model = linkedModel();
  model.networks[1] = {
    ...model.networks[1],
    ownedBy: 'learning',
    nodes: Array.from({ length: nodes }, (_, i) => yesNoNode(`n${i}`, `N${i}`)),
    links: [],
  };
  const construct = { id: 'construct1', kind: 'normal' as const, network: 'road', group: '', spec: {} };
  model.constructs = [{ ...construct, dataTable: { id: 'sites', map: {} } }];
  model.dataTables = [{ id: 'sites', name: 'Sites', columns: ['a'], rows: [['1']] }];
  return storeWith(model);
}

test('a large learning network is copied in slices, as the user’s own', async () => {
  const store = learningStore(1200);
  const progress: number[] = [];
  // 1200 nodes make two slices of 500 and one of 200. The progress tells the nodes done so far,
  // not the size of each slice.
  const copy = store.getState().addLearningCopyJob('road', { onProgress: (done) => progress.push(done) });
  expect(await copy).toBe('road_copy');
  expect(progress).toEqual([500, 1000, 1200]);
  const { model, activeNetworkId, workspace } = store.getState();
  expect([activeNetworkId, workspace]).toEqual(['road_copy', 'network']);
  expect(model.networks[2]).not.toHaveProperty('ownedBy');
  expect(model.constructs!.map(({ network }) => network)).toEqual(['road', 'road_copy']);
  // It learns from data of its own.
  const [, copied] = model.dataTables!;
  expect(copied).toMatchObject({ name: expect.stringMatching(/^Sites \(/), rows: [['1']] });
  expect(model.constructs!.map(({ dataTable }) => dataTable!.id)).toEqual(['sites', copied.id]);
  // The direct way gives the same kind of copy. 'road_copy' is taken by now, so the next free id
  // has a number.
  expect(store.getState().addLearningCopy('road')).toBe('road_copy_2');
});

test('a copy stays the user’s own in the file, whatever it is linked with', () => {
  const store = learningStore(1);
  const copy = store.getState().addLearningCopy('road');
  // The copy goes through the text of a file, so what makes it the user's own has to be part of
  // what is saved.
  const opened = parseModelText(serializeModel(store.getState().model));
  expect(ownLearningNetworks(opened)).toMatchObject({ owned: [], kept: [] });
  expect(userNetworks(opened).map(({ id }) => id)).toContain(copy);
});

test('an edit or a stop ends the copying', async () => {
  const store = learningStore(600);
  // The job is not awaited yet: the edit must fall between its slices, and 600 nodes need more
  // than one.
  const edited = store.getState().addLearningCopyJob('road');
  store.getState().renameNetwork('weather', 'Climate');
  expect(await edited).toBeNull();
  const stop = new AbortController();
  const stopped = store.getState().addLearningCopyJob('road', { signal: stop.signal });
  stop.abort();
  expect(await stopped).toBeNull();
  // Neither of the ended jobs has left a partly copied network behind.
  expect(store.getState().model.networks).toHaveLength(2);
});

test('an analysis shows its networks, and gives copies of them', () => {
  const store = learningStore(1);
  // An owned network opens on its page among the analyses, while 'weather' below, which is the
  // user's, opens in the network workspace.
  store.getState().showOwnedNetwork('net:road');
  expect(store.getState()).toMatchObject({
    workspace: 'analyses',
    analysePage: { networkId: 'road', tab: 'network' },
    ownedNetworkShown: 'road',
  });
  store.getState().showOwnedNetwork('weather');
  expect(store.getState()).toMatchObject({ workspace: 'network', activeNetworkId: 'weather' });

  // A network that is already the user's gives no copy. Once it is marked as coming from an
  // analysis it gives one, and the copy loses that mark.
  expect(store.getState().addToMyModel('weather')).toEqual([]);
  store.getState().markOwnedNetworks(['weather'], { analysisId: 'a', source: 'road' });
  expect(store.getState().addToMyModel('weather')).toEqual(['weather_copy']);
  expect(store.getState().model.networks[2]).not.toHaveProperty('derivedFrom');
});
