/*
 * Runs opening, saving and closing against the real model store, with a stubbed `window.desktop`
 * as the file system and a fake `localStorage`. The tests open the host's file or start from the
 * empty model, change the model or its drafts, and read the outcome from the store and the list of
 * written paths. A close that asks something can't be awaited at once: its promise stays pending
 * until the dialog in the store is answered. So the tests keep the promise, wait for the dialog,
 * answer it and only then await the closing.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ConstructSubgraph } from '../../common/document/learningTypes';
import { buildConstructSubgraph } from '../engine/routes/constructRoutes';
import { readRecents } from '../model/storage/recentModels';
import { TestStorage } from '../model/storage/testing/testStorage';
import { ANALYSIS_DATA, LIBRARY_ITEM } from '../model/store/drafts';
import { useModelStore } from '../model/store/modelStore';
import { adoptOpenedModel, closeModel, openModelFile } from './fileActions';
import { saveOpenModel } from './saveOpenModel';

// The engine's part is replaced, so that a test decides itself when a network is built.
vi.mock('../engine/routes/constructRoutes', () => ({ buildConstructSubgraph: vi.fn() }));

const { getState, setState } = useModelStore;
const file = { name: 'dam.cmpx', path: '/models/dam.cmpx' };

beforeEach(() => {
  vi.stubGlobal('localStorage', new TestStorage());
  // The store outlives each test: the calculation test leaves `calculating` set and a dialog open,
  // and the next opening would be refused.
  setState({ calculating: false, calcIsAuto: false, appDialog: null });
  getState().newModel();
});
afterEach(() => vi.unstubAllGlobals());

/** A host with one model file, and what was written to it. */
function host(writing: () => unknown = () => {}) {
  const contents = JSON.stringify({
    networks: [{ id: 'dam', name: 'Dam', nodes: [], links: [] }],
    dataSets: [],
  });
  const written: string[] = [];
  const desktop = {
    openModel: async () => ({ ...file, contents }),
    isLibraryPath: async () => false,
    saveModelToPath: async (path: string) => {
      // The path is listed only after `writing` has ended, so a test can act in the middle of a
      // write.
      await writing();
      written.push(path);
      return true;
    },
    saveModel: async () => null,
  };
  vi.stubGlobal('window', { desktop });
  return written;
}

test('an opened model takes its file along, and saving writes there', async () => {
  const written = host();
  await openModelFile();
  expect(getState()).toMatchObject({ fileName: 'dam.cmpx', dirty: false, activeNetworkId: 'dam' });
  expect(readRecents()).toMatchObject([file]);
  getState().addNetwork();
  await saveOpenModel();
  expect(written).toEqual([file.path]);
  expect(getState().dirty).toBe(false);
});

test('what is changed during a save stays unsaved, until the save that was asked for meanwhile', async () => {
  let next: Promise<void> | undefined;
  const written = host(() => {
    // Acts during the first write only; the second finds `next` set. The second save must not be
    // awaited here: it is queued behind the first, which would then wait for itself.
    if (next) return;
    getState().addNetwork();
    next = saveOpenModel();
  });
  await openModelFile();
  getState().addNetwork();
  await saveOpenModel();
  // `markSaved` gets the model as it was when the write began, so the network added since still
  // counts as a change. The queued save then writes it: two writes, nothing unsaved.
  expect(getState().dirty).toBe(true);
  await next;
  expect([getState().dirty, written.length]).toEqual([false, 2]);
});

test('a save waits for no engine, and what that builds later comes into the file too', async () => {
  let goOn = (_: ConstructSubgraph) => {};
  // A promise runs its callback at once, so `goOn` is the resolver before anything is saved.
  vi.mocked(buildConstructSubgraph).mockReturnValue(new Promise((resolve) => (goOn = resolve)));
  const written = host();
  await openModelFile();
  const learned = {
    id: 'c',
    kind: 'normal' as const,
    network: 'dam',
    group: '',
    spec: {},
    next: { rows: [] },
  };
  setState({ model: { ...getState().model, constructs: [learned] }, dirty: true });
  await saveOpenModel();
  expect([written.length, getState().dirty]).toEqual([1, false]);
  goOn({ nodes: [], links: [] });
  // `saveOpenModel` doesn't wait for this second write, so it has to be polled for. It comes only
  // while the model has no unsaved changes.
  await vi.waitFor(() => expect(written).toHaveLength(2));
  expect(getState().model.constructs).toMatchObject([{ spec: { rows: [] } }]);
});

test('while the user calculates, opening leaves the model and its file as they are', async () => {
  host();
  setState({ calculating: true });
  await openModelFile();
  expect(getState()).toMatchObject({ fileName: null, saveTarget: null });
  expect(getState().appDialog?.title).toBe('A calculation is running');
});

test('a model closed without saving is gone, so that nothing can write it to its file', async () => {
  host();
  await openModelFile();
  getState().addNetwork();
  const closing = closeModel();
  await vi.waitFor(() => expect(getState().appDialog).toMatchObject({ danger: true }));
  getState().closeAppDialog(true);
  await closing;
  expect(getState()).toMatchObject({ saveTarget: null, fileName: null, dirty: false, showWelcome: true });
  expect(getState().model.networks.map(({ id }) => id)).not.toContain('dam');
});

test('who saves when asked goes on, and a model that was not saved stays', async () => {
  const written = host();
  await openModelFile();
  const closeAndSave = async () => {
    getState().addNetwork();
    const closing = closeModel();
    await vi.waitFor(() => expect(getState().appDialog).toMatchObject({ otherLabel: 'Save' }));
    getState().closeAppDialog('other');
    await closing;
  };
  await closeAndSave();
  expect(written).toEqual([file.path]);
  expect(getState()).toMatchObject({ fileName: null, showWelcome: true });

  // Without a file the user is asked where, and cancels.
  getState().setShowWelcome(false);
  await closeAndSave();
  // The cancelled save leaves the model unsaved, so `confirmDiscardChanges` answers false and
  // `closeModel` puts no new model in its place.
  expect(getState()).toMatchObject({ dirty: true, showWelcome: false });
});

test('data typed into a form are saved as a data set, and half an answer is not lost unasked', async () => {
  const written = host();
  await openModelFile();
  const { id } = getState().model.networks[0];
  const node = getState().addNode();
  const typed = { id: 't', name: 'Pumps data', columns: ['a'], rows: [['1']] };
  getState().setDraft(ANALYSIS_DATA, typed);
  getState().setDraft({ network: id, node, field: 'answer' }, ['20', '']);
  const closing = closeModel();
  // Saving turns the typed table into a data set, but `['20', '']` is no whole answer, so a second
  // question follows. Refusing it keeps the model open with that one draft, though the file is
  // already written.
  for (const [title, answer] of [
    ['Unsaved changes', 'other'],
    ['An answer is not finished', false],
  ]) {
    await vi.waitFor(() => expect(getState().appDialog?.title).toBe(title));
    getState().closeAppDialog(answer);
  }
  await closing;
  expect([written, getState().dirty, getState().model.dataTables]).toEqual([[file.path], false, [typed]]);
  expect(getState().drafts).toHaveLength(1);
});

test('what was typed for My Library goes only when the user agrees', async () => {
  host();
  await openModelFile();
  getState().setDraft({ field: `${LIBRARY_ITEM} new` }, { title: 'Harbour' });
  // Refusing leaves the draft, so the second round is asked the same; agreeing puts a new model in
  // place, and the draft goes.
  for (const answer of [false, true]) {
    const closing = closeModel();
    await vi.waitFor(() => expect(getState().appDialog?.title).toBe('Not saved in My Library'));
    getState().closeAppDialog(answer);
    await closing;
    expect(getState().drafts).toHaveLength(answer ? 0 : 1);
  }
});

test('another tool’s file is listed itself, not the model that it would be saved as', async () => {
  host();
  const { model } = getState();
  const conversion = { source: '/models/alarm.bif', formatTitle: 'BIF', warnings: [] };
  const repair = { model, renames: [], repeated: [], unfixable: [] };
  await adoptOpenedModel({ model, name: 'alarm.cmpx', target: null, repair, conversion });
  expect(getState()).toMatchObject({ fileName: 'alarm.cmpx', saveTarget: null });
  expect(readRecents()).toMatchObject([{ name: 'alarm.bif', path: '/models/alarm.bif' }]);
});
