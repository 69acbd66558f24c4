/*
 * Runs the autosave and the recovery question against the real model store, with fake timers and a
 * desktop bridge that keeps its data in memory. Each test starts with a freshly set model and a
 * running autosave, changes the store, moves the clock, and then looks at the stored snapshots or
 * at the calls of the file-saving mock. Questions to the user are answered through the store's
 * dialog, once it has appeared. The store and the module variables of the autosave outlive a test,
 * so the setup replaces the model and the teardown stops the subscription.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { dismissAllNotes, shownNotes } from '../../model/notices/notifications';
import { listRecoverySnapshots } from '../../model/storage/recoverySnapshots';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { confirmDiscardChanges } from '../discardChanges';
import { startAutosave } from './autosave';
import { offerRecovery, snapshotAgeText } from './recoveryOffer';

const stored = new Map<string, string>();
/**
 * Turned into text again at each read of the stubbed storage, so a test can switch a setting on
 * after autosaving has started. It stays empty by default, and snapshots are kept all the same.
 */
const settings: Record<string, unknown> = {};
const saveModelToPath = vi.fn(async () => true);
const leaving = new EventTarget();
let stop = () => {};

const store = () => useModelStore.getState();
const rename = (name: string) => store().renameNetwork('road', name);
const snapshots = async () =>
  (await listRecoverySnapshots()).map(({ contents }) => JSON.parse(contents).model);
const writes = () => storeSet.mock.calls.length;
/**
 * `Map.set` returns the map, so the answer is true, which reports a successful write.
 */
const storeSet = vi.fn(async (key: string, text: string) => !!stored.set(key, text));

beforeEach(() => {
  vi.useFakeTimers();
  stored.clear();
  for (const key of Object.keys(settings)) delete settings[key];
  // Clears the recorded calls but leaves the implementations, without which `storeSet` would no
  // longer fill the map.
  vi.clearAllMocks();
  vi.stubGlobal('localStorage', { getItem: () => JSON.stringify(settings), setItem: () => {} });
  // The listener methods are bound because an `EventTarget` method fails when it is called on a
  // plain object like this one.
  vi.stubGlobal('window', {
    addEventListener: leaving.addEventListener.bind(leaving),
    removeEventListener: leaving.removeEventListener.bind(leaving),
    desktop: {
      saveModelToPath,
      storeSet,
      storeGet: async (key: string) => stored.get(key) ?? null,
      // Deleting a key that does not exist succeeds too, although `Map.delete` answers false for
      // it.
      storeDel: async (key: string) => stored.delete(key) || true,
      storeList: async (prefix: string) => [...stored.keys()].filter((key) => key.startsWith(prefix)),
    },
  });
  // Set before autosaving starts, so that the subscription does not take the change from the
  // previous test's model for an edit.
  store().setModel(linkedModel(), {});
  stop = startAutosave();
});
afterEach(() => {
  // Must come first: stopping may still write a snapshot, and it removes its listener from the
  // stubbed `window`.
  stop();
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test('a change is kept after a pause, without results, until the model is saved', async () => {
  rename('Street');
  await vi.advanceTimersByTimeAsync(2900);
  expect(await snapshots()).toEqual([]);
  await vi.advanceTimersByTimeAsync(200);
  const [kept] = await snapshots();
  expect(kept.networks[1].name).toBe('Street');
  expect(kept.dataSets[0].results ?? []).toEqual([]);
  store().markSaved(store().model);
  // The deletion is not awaited by the store, so pending promises get a chance to run.
  await vi.advanceTimersByTimeAsync(0);
  expect(await snapshots()).toEqual([]);
});

test('who never pauses loses half a minute at most', async () => {
  // Changes come every 2 s, so the pause of 3 s never happens. The change at 28 s leaves only 2 s
  // of the 30, so the first write comes at 30 s and the second at 60 s; the loop ends at 70 s.
  for (let i = 0; i < 35; i++) {
    rename(`Street ${i}`);
    await vi.advanceTimersByTimeAsync(2000);
  }
  expect(writes()).toBe(2);
});

test('during a calculation the work is kept once, and the file waits for the end', async () => {
  settings.autosaveFile = true;
  store().setSaveTarget({ kind: 'desktop', path: '/m.cmpx' });
  rename('Street');
  store().setCalculating(true);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(writes()).toBe(1);
  expect(saveModelToPath).not.toHaveBeenCalled();
  // Only now does a new pause begin, after which the file is written.
  store().setCalculating(false);
  await vi.advanceTimersByTimeAsync(3000);
  expect(saveModelToPath).toHaveBeenCalledOnce();
});

test('the file is written when the user wants that, and later changes stay unsaved', async () => {
  settings.autosaveFile = true;
  store().setSaveTarget({ kind: 'desktop', path: '/m.cmpx' });
  rename('Street');
  // The change arrives while the file is being written. `markSaved` gets the model that was
  // written, not the newer one, so the store must stay dirty and a second save must follow.
  saveModelToPath.mockImplementationOnce(async () => {
    rename('Lane');
    return true;
  });
  await vi.advanceTimersByTimeAsync(3000);
  expect(saveModelToPath).toHaveBeenCalledOnce();
  expect(store().dirty).toBe(true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(saveModelToPath).toHaveBeenCalledTimes(2);
  expect(store().dirty).toBe(false);
  expect(await snapshots()).toEqual([]);

  // A failed file write falls back to a snapshot.
  saveModelToPath.mockResolvedValueOnce(false);
  rename('Alley');
  await vi.advanceTimersByTimeAsync(3000);
  expect(await snapshots()).toHaveLength(1);
});

test('the user learns once that others have written the file', async () => {
  settings.autosaveFile = true;
  store().setSaveTarget({ kind: 'desktop', path: '/m.cmpx' });
  saveModelToPath.mockResolvedValueOnce(false).mockResolvedValueOnce(false);
  window.desktop!.modelSaveFailure = async () => ({ message: 'Changed', changed: true });
  const told = () => shownNotes().filter(({ title }) => title === 'Autosave no longer writes your file');
  for (const name of ['Street', 'Lane']) {
    rename(name);
    await vi.advanceTimersByTimeAsync(3000);
    expect(told()).toHaveLength(name === 'Street' ? 1 : 0);
    // Without this the first note would still be there in the second round and hide whether
    // another was raised.
    dismissAllNotes();
  }
  expect(await snapshots()).toHaveLength(1);
});

test('edits that the model does not have yet are kept beside it, and the file is left alone', async () => {
  settings.autosaveFile = true;
  const log = { id: 'log', name: 'Log', columns: ['a'], rows: [['1']] };
  store().setModel(linkedModel({ dataTables: [log] }), {});
  store().setSaveTarget({ kind: 'desktop', path: '/m.cmpx' });
  rename('Street');
  const [edited, answer] = [
    { place: { table: 'log' }, value: { ...log, rows: [['typed']] } },
    { place: { network: 'road', node: 'wet', field: 'answer' }, value: ['20', ''] },
  ];
  // Drafts alone are enough to keep autosave away from the file, even with a dirty model and a
  // save target.
  for (const { place, value } of [edited, answer]) store().setDraft(place, value);
  await vi.advanceTimersByTimeAsync(3000);
  expect(saveModelToPath).not.toHaveBeenCalled();

  store().newModel();
  const offered = offerRecovery();
  await vi.waitFor(() => expect(store().appDialog).toBeTruthy());
  store().closeAppDialog(true);
  await offered;
  // The table comes back with its old row, and the typed one only as a draft.
  expect([store().model.dataTables, store().drafts]).toEqual([[log], [edited, answer]]);
});

test('what closes with the window is kept, but never written to the file', async () => {
  settings.autosaveFile = true;
  store().setSaveTarget({ kind: 'desktop', path: '/m.cmpx' });
  rename('Street');
  // The 3 s timer is still pending here; leaving cancels it, so no file write can follow.
  leaving.dispatchEvent(new Event('pagehide'));
  await vi.advanceTimersByTimeAsync(10_000);
  expect(saveModelToPath).not.toHaveBeenCalled();
  expect(await snapshots()).toHaveLength(1);
});

test('a large model is kept in parts, and who leaves in the middle of them loses nothing', async () => {
  const note = '“Ufer” 😀\n'.repeat(150_000);
  const parts: string[] = [];
  let goOn = () => {};
  let waits = false;
  window.desktop!.storeSetPart = async ({ key, text, isLast }) => {
    // A new decoder for each part means that a character split between two parts would come out
    // damaged, and the comparison with `note` would fail.
    parts.push(new TextDecoder().decode(text));
    if (isLast) stored.set(key, parts.join(''));
    if (waits) await new Promise<void>((resolve) => (goOn = resolve));
    return true;
  };
  store().setModel(linkedModel({ dataTables: [{ id: 't', name: 'T', columns: ['c'], rows: [[note]] }] }), {});
  rename('Street');
  await vi.advanceTimersByTimeAsync(3000);
  await vi.waitFor(async () => expect(await snapshots()).toHaveLength(1));
  const [kept] = await snapshots();
  expect([kept.networks[1].name, kept.dataTables[0].rows[0][0] === note]).toEqual(['Street', true]);
  expect(parts.length).toBeGreaterThan(3);

  waits = true;
  parts.length = 0;
  rename('Lane');
  await vi.advanceTimersByTimeAsync(3000);
  await vi.waitFor(() => expect(parts).toHaveLength(1));
  // Leaving aborts the write in parts, which hangs after its first one, and stores the whole text
  // in one go.
  leaving.dispatchEvent(new Event('pagehide'));
  goOn();
  await vi.advanceTimersByTimeAsync(3000);
  expect((await snapshots())[0].networks[1].name).toBe('Lane');
  // Once released, the aborted write must send nothing more, or it could replace the newer
  // snapshot.
  expect(parts).toHaveLength(1);
});

test('opening another model leaves both snapshots alone', async () => {
  rename('Street');
  await vi.advanceTimersByTimeAsync(3000);
  store().setModel(linkedModel({ id: 'other' }), {});
  await vi.advanceTimersByTimeAsync(0);
  expect(await snapshots()).toHaveLength(1);
});

test('work that the user let go is kept no longer, once another model has taken its place', async () => {
  rename('Street');
  await vi.advanceTimersByTimeAsync(3000);
  const asked = confirmDiscardChanges('Discard them?', 'Discard');
  store().closeAppDialog(true);
  expect(await asked).toBe(true);
  await vi.advanceTimersByTimeAsync(3000);
  // Agreeing is not enough to delete the snapshot, since the old model is still open.
  expect(await snapshots()).toHaveLength(1);
  store().setModel(linkedModel({ id: 'other' }), {});
  await vi.advanceTimersByTimeAsync(0);
  expect(await snapshots()).toEqual([]);
});

test('the next start gives the work back, asks again later, or forgets it', async () => {
  store().setFileName('Harbour.cmpx');
  rename('Street');
  await vi.advanceTimersByTimeAsync(3000);
  store().newModel();
  // 90 s are one and a half minutes, shown as 2.
  await vi.advanceTimersByTimeAsync(90_000);

  let offered = offerRecovery();
  await vi.waitFor(() => expect(store().appDialog?.message).toContain('“Harbour.cmpx” from 2 minutes ago'));
  expect(store().appDialog!.message).toContain('(2 networks, 4 nodes, 2 cases)');
  store().closeAppDialog(true);
  await offered;
  const { model, fileName, dirty, showWelcome } = store();
  expect({ name: model.networks[1].name, fileName, dirty, showWelcome }).toEqual({
    name: 'Street',
    fileName: 'Harbour.cmpx',
    dirty: true,
    showWelcome: false,
  });
  // Recovered work is still unsaved, so its snapshot has to stay.
  expect(await snapshots()).toHaveLength(1);

  // The order counts: putting the question off leaves the snapshot that the second answer then
  // deletes.
  for (const [answer, left] of [
    [false, 1],
    ['other', 0],
  ] as const) {
    offered = offerRecovery();
    await vi.waitFor(() => expect(store().appDialog).toBeTruthy());
    store().closeAppDialog(answer);
    await offered;
    expect(await snapshots()).toHaveLength(left);
  }
});

test('work begun before the question is answered is not replaced unasked', async () => {
  rename('Street');
  await vi.advanceTimersByTimeAsync(3000);
  store().setModel(linkedModel({ id: 'other' }), {});
  rename('Lane');
  const offered = offerRecovery();
  // Accepting the recovery leads to a second question because the open model has changes; refusing
  // that one keeps “Lane”.
  for (const [title, answer] of [
    ['Recover unsaved work?', true],
    ['Unsaved changes', false],
  ] as const) {
    await vi.waitFor(() => expect(store().appDialog?.title).toBe(title));
    store().closeAppDialog(answer);
  }
  await offered;
  expect(store().model.networks[1].name).toBe('Lane');
});

// The faked clock stands still between computing the time and reading its age, so 59 s cannot slip
// to a minute.
test.each([
  [59, 'just now'],
  [90, '2 minutes ago'],
  [3600, '1 hour ago'],
  [25 * 3600, '1 day ago'],
])('%i seconds', (seconds, text) => expect(snapshotAgeText(Date.now() - 1000 * seconds)).toBe(text));
