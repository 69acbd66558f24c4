import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { diffModels } from './diffModels';
import { autoVersion, currentAsVersion, listVersions, restoreVersion, saveVersion } from './versionHistory';

const stored = new Map<string, string>();
const store = () => useModelStore.getState();
/**
 * Lists the notes in the order of listVersions, newest first, with “auto” for a version that has
 * none.
 */
const notes = async () => (await listVersions()).map(({ note = 'auto' }) => note);

beforeEach(() => {
  // Only Date is faked; real timers and promises keep running, so awaited storage calls still
  // finish.
  vi.useFakeTimers({ toFake: ['Date'] });
  stored.clear();
  vi.stubGlobal('window', {
    desktop: {
      storeGet: async (key: string) => stored.get(key) ?? null,
      // A Map's set returns the map itself, and the negations turn that into true.
      storeSet: async (key: string, text: string) => !!stored.set(key, text),
      storeDel: async (key: string) => stored.delete(key) || true,
    },
  });
  store().setModel(linkedModel(), {});
});
// Undone after each test, so that neither the faked clock nor the window stub reaches another
// test.
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('checkpoints are taken only of changes, and the oldest go; versions saved on purpose stay', async () => {
  const analysisId = store().addAnalysis({
    kind: 'sensitivity',
    title: 'Slip',
    scope: { networkId: 'road' },
    settings: {},
  });
  await saveVersion(' first ');
  // A result, engine details and a run record change nothing that a checkpoint counts, so the
  // first autoVersion below must add no version.
  store().setAnalysisResult(analysisId, { tables: 1 }, 'dd', { from: store().model });
  const { model } = store();
  const dataSets = model.dataSets.map((each) => ({
    ...each,
    engine: 'dd' as const,
    engineBuilds: { road: '2' },
  }));
  const run = { at: 1 } as unknown as NonNullable<typeof model.runHistory>[number];
  store().setModel({ ...model, dataSets, runHistory: [run] });
  await autoVersion();
  expect(await notes()).toEqual(['first']);
  vi.advanceTimersByTime(1000);
  await saveVersion();
  // Each round changes a name and so earns a checkpoint. With the two saved versions 24 would be
  // listed, but 22 are expected: 20 checkpoints and both saved ones, although these are the
  // oldest.
  for (let i = 0; i < 22; i++) {
    vi.advanceTimersByTime(1000);
    store().renameNetwork('road', `Road ${i}`);
    await autoVersion();
  }
  const kept = await notes();
  expect([kept.length, ...kept.slice(-2)]).toEqual([22, 'Saved version', 'first']);
  // The storage holds one key more than there are versions.
  expect(stored.size).toBe(23);
});

test('a restored version takes the place of the model, which is kept', async () => {
  const { id } = await saveVersion('before');
  const saveTarget = { kind: 'desktop' as const, path: '/m.cmpx' };
  store().setSaveTarget(saveTarget);
  vi.advanceTimersByTime(1000);
  store().renameNetwork('road', 'Street');
  store().addNetwork();
  // Marked as saved before the restore, so the dirty flag expected afterwards is due to the
  // restore itself.
  store().markSaved(store().model);
  expect(await restoreVersion(id)).toBe(true);
  const { model, dirty } = store();
  expect([model.id, model.networks.map(({ name }) => name), dirty]).toEqual([
    'model-1',
    ['Weather', 'Road'],
    true,
  ]);
  // The place to save to outlives the restore, so a later save still goes to the same file.
  expect(store().saveTarget).toEqual(saveTarget);
  expect(await notes()).toEqual(['Auto: before restore', 'before']);
  // A single undo brings back the replaced model with its renamed and its added network.
  store().undo();
  expect(store().model.networks.map(({ name }) => name)).toEqual(['Weather', 'Street', 'Network 3']);
  expect(await restoreVersion('unknown')).toBe(false);
});

test('while the user calculates nothing is restored', async () => {
  const { id } = await saveVersion();
  store().renameNetwork('road', 'Street');
  // A calculation started by the user, not an automatic one, is what makes the restore give false
  // and show the dialog.
  useModelStore.setState({ calculating: true, calcIsAuto: false });
  expect(await restoreVersion(id)).toBe(false);
  expect(store().appDialog?.title).toBe('A calculation is running');
  useModelStore.setState({ calculating: false });
  // The rename made after the version was saved is still there, which shows that the model was not
  // replaced.
  expect([store().model.networks[1].name, store().dirty]).toEqual(['Street', true]);
});

// Guards the comparison in the dialog against differences that come only from turning the model
// into a version.
test('the open model is no different from its own version', async () => {
  const version = await currentAsVersion();
  expect(diffModels(version, await currentAsVersion())).toMatchObject({ empty: true, identical: true });
});
