/*
 * Plays one long scenario through serveAgentCalls, with a bridge, a disk and stores held in
 * memory: models are built, saved and opened while the window is hidden, and then it is shown. A
 * call goes in through the callback that onCall catches, and the reply settles the promise that
 * call() made last. The model store and the mark of a shown window carry over from step to step,
 * so the steps depend on their order.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { AgentBridge } from '../../../common/bridge/agentTypes';
import { modelFileContents } from '../../model/document/writeModelText';
import { listRecoverySnapshots } from '../../model/storage/recoverySnapshots';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { agentWindowShown, whenAgentWindowShown } from '../../model/views/agentWindowShown';
import { serveAgentCalls } from './serveAgentCalls';

/**
 * Read by readModel and written by saveNew, so a file that a tool saved could be opened again.
 */
const files = new Map<string, unknown>();
const stored = new Map<string, string>();
const kept = new Map<string, string>();
const store = () => useModelStore.getState();
let send: Parameters<AgentBridge['onCall']>[0];
let answered = (_: string) => {};
let canShow = true;
const asked = vi.fn();

/** A window that was started for AI apps: nobody has seen it, so nobody can be asked. */
const agent = {
  agentMode: true,
  onCall: (callback: typeof send) => {
    send = callback;
    return () => {};
  },
  onCancel: () => () => {},
  // Progress messages resolve the waiting promise too, and there is one resolver for all calls:
  // await each call before sending the next, or answers go to the wrong one.
  reply: async (reply: object) => answered(JSON.stringify(reply)),
  show: async () => ({ shown: canShow }),
  saveNew: async (path: string, contents: unknown) => {
    files.set(path, contents);
    return { path };
  },
} as unknown as AgentBridge;

beforeAll(async () => {
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, text: string) => kept.set(key, text),
  });
  vi.stubGlobal('window', {
    desktop: {
      agent,
      platform: 'linux',
      isLibraryPath: async () => false,
      readModel: async (path: string) =>
        files.has(path) ? { name: path.slice(1), path, contents: files.get(path) } : null,
      storeSet: async (key: string, text: string) => !!stored.set(key, text),
      storeGet: async (key: string) => stored.get(key) ?? null,
      storeList: async (prefix: string) => [...stored.keys()].filter((key) => key.startsWith(prefix)),
    },
  });
  files.set('/user.cmpx', await modelFileContents(linkedModel()));
  serveAgentCalls(agent, asked);
});
afterAll(() => vi.unstubAllGlobals());

function call(tool: string, args: object): Promise<string> {
  // Sending before the resolver is set works because the service only queues the call on a
  // promise; no reply can come before this function has returned.
  send({ id: 1, tool: `vedodive_${tool}`, arguments: { ...args }, caller: null });
  return new Promise((resolve) => {
    answered = resolve;
  });
}

const rename = (name: string) =>
  call('edit_model', { network: 'road', operations: [{ op: 'rename_node', node: 'slip', name }] });

test('a hidden copy asks nothing, loses nothing, and hands over its work without touching the user’s file', async () => {
  // As the user last left the modeller.
  useModelStore.setState({ usageMode: 'use' });
  const started = await call('new_model', { network_name: 'First try' });
  expect(started).toContain('with vedodive_edit_model');
  const { model } = store();
  const results = [{ node: 'x', resultValues: [], summaryStatistics: { mean: 0.1234 } }];
  useModelStore.setState({
    model: { ...model, dataSets: model.dataSets.map((each) => ({ ...each, results })) },
  });
  expect(await call('save_model', { path: '/built.cmpx' })).toContain('"files":["/built.cmpx"]');
  // The AI app may read the file, but no figures before the user allows that.
  expect(files.get('/built.cmpx')).not.toContain('0.1234');
  expect(store()).toMatchObject({
    saveTarget: { path: '/built.cmpx' },
    fileName: 'built.cmpx',
    dirty: false,
  });

  await call('new_model', { network_name: 'Second try' });
  expect(await call('open', { path: '/gone.cmpx' })).toContain('could not be opened');
  expect(store().model.networks[0].name).toBe('Second try');

  // The file still opens when the window can't be shown, because openFile runs before show.
  canShow = false;
  await call('open', { path: '/user.cmpx' });
  // One snapshot is expected although keepHiddenWork ran for 'Second try' at both opens, the
  // failed one and this one. 'First try' was already saved to /built.cmpx.
  expect((await listRecoverySnapshots()).map(({ contents }) => contents)).toEqual([
    expect.stringContaining('Second try'),
  ]);
  expect(store().saveTarget).toMatchObject({ path: '/user.cmpx' });
  // Leaves an undo step and a dirty model, without which leaveChangedFile would keep the user's
  // file as the save target.
  await rename('Slipping');
  expect(agentWindowShown()).toBe(false);

  canShow = true;
  const shown = whenAgentWindowShown();
  await call('open', {});
  await shown;
  // /user.cmpx is not the path in writtenWhileHidden, which is /built.cmpx, so Save loses its
  // target while the file name stays.
  expect(store()).toMatchObject({ saveTarget: null, dirty: true, fileName: 'user.cmpx' });
  expect([...files.keys()]).toEqual(['/user.cmpx', '/built.cmpx']);
  expect(asked).not.toHaveBeenCalled();
  // Not awaited, as nobody answers the question that the visible window now brings up.
  void rename('Asked about');
  await expect.poll(() => asked).toHaveBeenCalled();
});
