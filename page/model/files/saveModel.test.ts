/*
 * Checks what saving reports back and what it really writes, through a host, to a browser file or
 * as a download. Each test picks the route by stubbing `window`: the methods on `desktop` are what
 * the host can do, and an empty object is a page without one. Dialogs are read from and closed
 * through the shared model store, so a save that waits for an answer is started first and awaited
 * only after the dialog is closed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import { parseModelText } from '../document/readModelText';
import { randomModel } from '../document/testing/randomModel';
import { useModelStore } from '../store/modelStore';
import { linkedModel } from '../store/testing/storeFixture';
import { pickTextFile } from './pickTextFile';
import { bytesToBase64, saveTextFile } from './saveFiles';
import { askAutosavePermission, saveModelAs, saveModelToTarget } from './saveModel';

const link = {
  absPath: '/home/u/data/x.csv',
  format: 'csv',
  fingerprint: { size: 1, modified: 1, hash: '' },
};
const linkedTable: DataTable = { id: 't', name: 'T', columns: ['a'], rows: [['1']], link };
const model = linkedModel({ dataTables: [linkedTable] });

/**
 * Counts clicks on the element that the stubbed `document` creates, which is how a download shows
 * here.
 */
const downloaded = vi.fn();
beforeEach(() => {
  downloaded.mockClear();
  // Keeps expected errors out of the output, and is also the spy that the last test asks about.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.stubGlobal('document', { createElement: () => ({ click: downloaded }) });
  vi.stubGlobal('window', {});
});
afterEach(() => {
  vi.unstubAllGlobals();
  vi.restoreAllMocks();
  // The store outlives a test, so a dialog left open would be seen by the next one.
  useModelStore.getState().closeAppDialog();
});

test('Save as tells links to data files from the chosen folder', async () => {
  const saveModel = vi.fn(async () => '/home/u/models/m.cmpx');
  const saveModelToPath = vi.fn(async (_path: string, _contents: string) => true);
  vi.stubGlobal('window', { desktop: { saveModel, saveModelToPath } });
  expect(await saveModelAs(model)).toEqual({
    name: 'm.cmpx',
    target: { kind: 'desktop', path: '/home/u/models/m.cmpx' },
  });
  // No name was given, hence the default. The host chooses the path in this call; links can be
  // told from its folder only afterwards, so the text checked below is the one written to that
  // path.
  expect(saveModel).toHaveBeenCalledWith(expect.any(String), 'model.cmpx');
  const [path, contents] = saveModelToPath.mock.calls[0];
  expect(path).toBe('/home/u/models/m.cmpx');
  // Seen from `/home/u/models`, `/home/u/data/x.csv` is `../data/x.csv`. The rows of a linked
  // table are left out of the file.
  expect(JSON.parse(contents).model.dataTables).toEqual([
    { ...linkedTable, rows: [], link: { ...link, path: '../data/x.csv' } },
  ]);
});

test('a disk that refuses the file is told of, and a download in its place is no save', async () => {
  const saveModel = async () => {
    throw new Error('The disk is full.');
  };
  vi.stubGlobal('window', { desktop: { saveModel } });
  const saving = saveModelAs(model, 'm.cmpx');
  // `saving` can't be awaited yet: it settles only after the notice is closed, and the download
  // must not start before that either.
  await vi.waitFor(() =>
    expect(useModelStore.getState().appDialog).toMatchObject({
      title: 'Could not save model',
      message: 'The disk is full.',
    }),
  );
  expect(downloaded).not.toHaveBeenCalled();
  useModelStore.getState().closeAppDialog();
  expect(await saving).toBeNull();
  expect(downloaded).toHaveBeenCalledOnce();

  // Null from the host means that no path was chosen. That adds no download: the two counted at
  // the end are the one after the full disk and the one on the page without a host.
  vi.stubGlobal('window', { desktop: { saveModel: async () => null } });
  expect(await saveModelAs(model)).toBeNull();
  vi.stubGlobal('window', {});
  expect(await saveModelAs(model, 'm.cmpx')).toEqual({ name: 'm.cmpx', target: null });
  expect(downloaded).toHaveBeenCalledTimes(2);
});

test('a large model crosses to the host as bytes of the same text', async () => {
  const large = randomModel(3, { networks: 1, nodes: 900, cases: 4 });
  const saveModelToPath = vi.fn(async (_path: string, _contents: Uint8Array) => true);
  vi.stubGlobal('window', { desktop: { saveModelToPath } });
  expect(await saveModelToTarget(large, { kind: 'desktop', path: '/m.cmpx' })).toEqual({ ok: true });
  // The first test received a string through the same method; a model of this size arrives as
  // bytes, and decoding them must give back all four cases.
  const bytes = saveModelToPath.mock.calls[0][1];
  expect(bytes).toBeInstanceOf(Uint8Array);
  expect(parseModelText(new TextDecoder().decode(bytes)).dataSets).toHaveLength(4);
});

/** A file opened in the browser. */
function browserFile(permission: string, fails?: string) {
  const written: unknown[] = [];
  const handle = {
    name: 'm.cmpx',
    // Not decided yet, so the save has to go on to `requestPermission`, whose answer each case
    // sets.
    queryPermission: async () => 'prompt',
    requestPermission: vi.fn(async () => permission),
    createWritable: async () => {
      // Fails before there is anything to write to, so `written` stays empty.
      if (fails) throw new DOMException('no', fails);
      return { write: async (text: unknown) => written.push(text), close: async () => {} };
    },
  };
  return { handle: handle as unknown as FileSystemFileHandle, written, asked: handle.requestPermission };
}

// A `SecurityError` counts as missing permission even after 'granted', while another failure keeps
// its own message.
test.each([
  ['granted', undefined, { ok: true }],
  ['denied', undefined, { ok: false, reason: 'permission' }],
  ['granted', 'SecurityError', { ok: false, reason: 'permission' }],
  ['granted', 'QuotaExceededError', { ok: false, reason: 'error', message: 'no' }],
])('saving to a browser file: %s, %s', async (permission, fails, result) => {
  const { handle, written } = browserFile(permission, fails);
  expect(await saveModelToTarget(model, { kind: 'browser', handle })).toEqual(result);
  expect(written).toHaveLength(result.ok ? 1 : 0);
});

test('a host that refuses the path, and a page without one', async () => {
  const target = { kind: 'desktop' as const, path: '/library/m.cmpx' };
  expect(await saveModelToTarget(model, target)).toEqual({ ok: false, reason: 'unsupported' });
  vi.stubGlobal('window', { desktop: { saveModelToPath: async () => false } });
  expect(await saveModelToTarget(model, target)).toEqual({ ok: false, reason: 'error' });
});

test('the question about autosave comes once, whatever the answer', async () => {
  // Keeps what is stored between the two calls, as the second must know that the question was
  // already put.
  const stored = new Map<string, string>();
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, text: string) => stored.set(key, text),
  });
  const { handle, asked } = browserFile('granted');
  const first = askAutosavePermission(handle);
  expect(useModelStore.getState().appDialog?.title).toBe('Let autosave write to this file?');
  // Closes the dialog without a yes. The second call must then finish without a dialog, and the
  // browser's own permission is not requested.
  useModelStore.getState().closeAppDialog(null);
  await first;
  await askAutosavePermission(handle);
  expect(asked).not.toHaveBeenCalled();
});

test('other files: whether one was written, and base64 of many bytes', async () => {
  // Three outcomes follow: null from the host is false without a notice, a rejection is false with
  // one, and a page without a host downloads and gives true.
  vi.stubGlobal('window', { desktop: { saveText: async () => null } });
  expect(await saveTextFile('a', 'a.csv')).toBe(false);
  const saveText = () => Promise.reject(new Error('The disk is full.'));
  vi.stubGlobal('window', { desktop: { saveText } });
  expect(await saveTextFile('a', 'a.csv')).toBe(false);
  expect(useModelStore.getState().appDialog?.message).toBe('The disk is full.');
  vi.stubGlobal('window', {});
  expect(await saveTextFile('a', 'a.csv')).toBe(true);
  // Long enough for four steps of at most 32,768 bytes. That step is no multiple of 3, so encoding
  // each step by itself would put padding in the middle. The values wrap at 256: entry 37 is 259,
  // stored as 3.
  const bytes = Uint8Array.from({ length: 100_000 }, (_, i) => i * 7);
  expect(bytesToBase64(bytes)).toBe(Buffer.from(bytes).toString('base64'));
});

test('a text file that can’t be read counts as none', async () => {
  const text = async () => {
    throw new Error('gone');
  };
  // `click` looks up `onchange` when it is called, so it runs a handler that was set after this
  // object was made.
  const input = { files: [{ name: 'a.csv', text }], onchange: () => {}, click: () => input.onchange() };
  vi.stubGlobal('document', { createElement: () => input });
  expect(await pickTextFile('.csv')).toBeNull();
  expect(console.error).toHaveBeenCalledWith('[open text] failed:', expect.any(Error));
});
