/*
 * Opens models through a stubbed desktop host and the real store, and checks what comes back,
 * where it may be saved and which dialogs appear. Opening hands back a model without putting it
 * into the store, so a test that needs it there calls setModel itself. Dialogs can follow after
 * the call has returned, which is why a helper closes them in turn and collects their titles.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopBridge, ModelFileContent } from '../../../common/bridge/bridgeTypes';
import type { Model } from '../../../common/document/documentTypes';
import { serializeModel } from '../document/writeModelText';
import { useModelStore } from '../store/modelStore';
import { linkedModel } from '../store/testing/storeFixture';
import { openLibraryModelDialog, openModelDialog, reopenRecentModel } from './openModel';

/**
 * The store is shared by all tests here, so each one starts from this snapshot. The id "open"
 * tells the model already open from the one being read.
 */
const start = useModelStore.getState();
beforeEach(() => {
  useModelStore.setState({ ...start, model: linkedModel({ id: 'open' }) });
  vi.spyOn(console, 'error').mockImplementation(() => {});
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
});

/** The host answers this file to every question for one. */
function host(file: ModelFileContent | null, more: Partial<DesktopBridge> = {}) {
  // One mock stands behind all three ways to get a file, so a single check shows that none of them
  // was used.
  const openModel = vi.fn(async () => file);
  const desktop = {
    openModel,
    openLibraryModel: openModel,
    readModel: openModel,
    isLibraryPath: async (path: string) => path.startsWith('/library/'),
    ...more,
  };
  // This replaces the whole window, so code under test finds nothing on it but the desktop bridge.
  vi.stubGlobal('window', { desktop });
  return openModel;
}

const fileOf = (model: Model, path = '/work/m.cmpx') => ({
  name: path.split('/').at(-1)!,
  path,
  contents: serializeModel(model),
});

/** Closes the dialogs that show up, one by one, and answers their titles. */
async function shownDialogs() {
  const titles: string[] = [];
  // Each timer turn lets pending promises run, so that a waiting dialog can open. Five turns
  // without a dialog end the loop. After a dialog the count restarts, and the loop's own increment
  // then leaves four quiet turns.
  for (let quiet = 0; quiet < 5; quiet++) {
    await new Promise((resolve) => setTimeout(resolve));
    const { appDialog, closeAppDialog } = useModelStore.getState();
    if (!appDialog) continue;
    titles.push(appDialog.title);
    closeAppDialog();
    quiet = 0;
  }
  return titles;
}

test('a chosen file opens with its place to save', async () => {
  host(fileOf(linkedModel()));
  const opened = await openModelDialog();
  expect(opened).toMatchObject({ name: 'm.cmpx', target: { kind: 'desktop', path: '/work/m.cmpx' } });
  expect(opened!.model.networks.map(({ id }) => id)).toEqual(['weather', 'road']);
  // The open model is still in the store, so replacing it is left to the caller.
  expect(useModelStore.getState().model.id).toBe('open');
});

// The rows are JSON that breaks off, JSON with a number as a network id, an older binary file and
// another tool's file.
test.each([
  { name: 'a.cmpx', contents: '{"model":{"networks":[{"id":"a","no' },
  { name: 'a.cmpx', contents: '{"model":{"networks":[{"id":5}]}}' },
  { name: 'a.ast', base64: 'AAAA' },
  { name: 'a.net', foreign: true as const, path: '/a.net' },
])('a file that can’t be read leaves the open model alone and says why (%#)', async (file) => {
  // An empty answer has neither a status nor a polling address, so both kinds of conversion fail
  // at once without waiting for a timer.
  host(file, {
    engine: { request: () => ({ id: 1, promise: Promise.resolve({ answer: {} }) }), cancel() {} },
  });
  const { model } = useModelStore.getState();
  expect(await openModelDialog()).toBeNull();
  expect(useModelStore.getState()).toMatchObject({ appDialog: { title: 'Could not open model' } });
  expect(useModelStore.getState().appDialog!.message).toMatch(
    /^(File|Not a valid model|Conversion|a\.net)\b.+/,
  );
  // Compares identity, so even an equal copy put in its place would fail.
  expect(useModelStore.getState().model).toBe(model);
});

test('while the user’s calculation runs nothing is asked or read', async () => {
  const asked = host(fileOf(linkedModel()));
  // Both flags matter: a calculation is running, and it was not started automatically.
  useModelStore.setState({ calculating: true, calcIsAuto: false });
  for (const open of [
    openModelDialog,
    openLibraryModelDialog,
    () => reopenRecentModel({ name: 'm', path: '/m' }),
  ])
    expect(await open()).toBeNull();
  expect(asked).not.toHaveBeenCalled();
  // Three attempts are refused but one title is found, since one dialog is open at a time and none
  // is closed before this line.
  expect(await shownDialogs()).toEqual(['A calculation is running']);
});

test('a library model is never saved over', async () => {
  host(fileOf(linkedModel(), '/library/dam.cmpx'));
  expect(await openModelDialog()).toMatchObject({ name: 'dam.cmpx', target: null });
  expect(await shownDialogs()).toContain('Opened from the library');
  expect(await openLibraryModelDialog()).toMatchObject({ target: null });
  // Both ways leave no place to save to. The notice belongs to a library file picked in the
  // ordinary dialog; in the library dialog it does not appear.
  expect(await shownDialogs()).not.toContain('Opened from the library');
});

test('another tool’s file becomes a new model in today’s form, and the notices come one by one', async () => {
  // Each odd part has a counterpart below: the id with a space, the particle settings on a
  // network, the precision target beside a start count, and the old case name.
  const model = {
    networks: [{ id: 'my net', nodes: [], settings: { particle: { count: 5 } } }],
    dataSets: [{ id: 'Scenario 1' }],
    settings: { particle: { targetSe: 0.02, startCount: 5, seed: 3 } },
  };
  const answer = { status: 'success', results: { model, warnings: ['`x` lost'], formatTitle: 'Hugin' } };
  const request = vi.fn(() => ({ id: 1, promise: Promise.resolve({ answer }) }));
  host(
    { name: 'alarm.net.gz', path: '/a/alarm.net.gz', foreign: true },
    { engine: { request, cancel() {} } },
  );

  const opened = await openModelDialog();
  expect(request).toHaveBeenCalledWith('tools/import', { path: '/a/alarm.net.gz' });
  // Both endings of alarm.net.gz give way to .cmpx. Without a target the source file cannot be
  // overwritten by a save.
  expect(opened).toMatchObject({
    name: 'alarm.cmpx',
    target: null,
    conversion: { source: '/a/alarm.net.gz', formatTitle: 'Hugin', warnings: ['`x` lost'] },
    repair: { renames: [{ from: 'my net', to: 'my_net' }] },
  });
  expect(opened!.model).toMatchObject({
    id: expect.stringMatching(/^[\da-f-]{36}$/),
    networks: [{ id: 'my_net', name: 'my net', links: [] }],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  });
  // An exact comparison: targetSe and startCount must be gone and the seed kept. The count is
  // 1000, taken neither from the start count of 5 nor from the network's own 5.
  expect(opened!.model.settings).toEqual({ particle: { seed: 3, count: 1000 } });
  expect(opened!.model.networks[0]).not.toHaveProperty('settings');
  // The order counts too. The notices about changes to the model come before the one about the
  // conversion.
  expect(await shownDialogs()).toEqual([
    'Fixed invalid identifiers on open',
    'Per-network particle settings removed',
    'Adaptive mode is now Run to precision',
    'Opened from a Hugin file',
  ]);
});

test('references to what is gone are offered for repair once the model is in place', async () => {
  const groups = [{ id: 'g', label: 'G', members: ['weather'] }];
  const gone = { sourceNetwork: 'old', sourceNode: 'x', targetNetwork: 'road', targetNode: 'wet' };
  host(fileOf(linkedModel({ links: [gone], groups })));
  const opened = await openModelDialog();
  // The offer is dropped unless the store holds the model with the same id, so the opened model
  // has to replace "open" first.
  useModelStore.getState().setModel(opened!.model, opened!);
  expect(await shownDialogs()).toContain('Dangling references in this model');
});

test('a recent model whose file can’t be read opens from its kept copy, and the user is told', async () => {
  const entry = { name: 'm.cmpx', path: '/work/m.cmpx' };
  // No file comes back and the entry has no kept copy, so the call rejects instead of returning
  // null.
  host(null);
  await expect(reopenRecentModel(entry)).rejects.toThrow(
    '"m.cmpx" could not be opened — the file may have been moved, renamed, or deleted.',
  );
  host({ ...entry, contents: 'half a fi' });
  await expect(reopenRecentModel(entry)).rejects.toThrow(
    '"m.cmpx" could not be opened. File is not valid JSON',
  );

  // The host still answers with the broken text, so this model can only be the copy kept in the
  // entry. It gets no target, although the entry has a path.
  const opened = await reopenRecentModel({ ...entry, model: linkedModel() });
  expect(opened).toMatchObject({ name: 'm.cmpx', target: null, model: { id: 'model-1' } });
  expect(await shownDialogs()).toContain('Opened the kept copy');
});
