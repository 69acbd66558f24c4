/*
 * Exercises serveAgentCalls with the window counted as visible, so that calls which need consent
 * bring up a question. A test sends a call through the callback caught from the bridge, answers
 * the question that the show callback stored, and reads the outcome from the collected replies.
 * Each test gets a fresh service and a fresh model, while the model store itself is shared and is
 * set again before each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AgentBridge, AgentCaller, AgentReply } from '../../../common/bridge/agentTypes';
import { shownNotes } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { useAssistantPanelStore } from '../../model/views/assistantPanelStore';
import { type OpenAgentQuestion, serveAgentCalls } from './serveAgentCalls';

const WRITER = { name: 'Writer', publisher: 'Example Labs', path: '/apps/writer' };
const SCRIPT = { name: 'report', script: '/home/a/report.py', runtime: 'Python', path: '/usr/bin/python3' };

/**
 * Set back to undefined by the service once a question is answered, so undefined means that nobody
 * is being asked.
 */
let question: OpenAgentQuestion | undefined;
let replies: AgentReply[];
let send: Parameters<AgentBridge['onCall']>[0];
let cancel: Parameters<AgentBridge['onCancel']>[0];
/**
 * Counts on across tests, so each call has its own id, while replies is emptied before each test.
 */
let calls = 0;
let stop = () => {};

const store = () => useModelStore.getState();
const nodeNames = () => store().model.networks[1].nodes.map(({ name }) => name);
/**
 * The service starts a call from its promise queue, not within send, so the question has to be
 * waited for.
 */
const hasQuestion = () => expect.poll(() => question).toBeDefined();

beforeEach(() => {
  vi.stubGlobal('window', { desktop: { platform: 'linux' } });
  replies = [];
  const bridge = {
    onCall: (callback) => {
      send = callback;
      return () => {};
    },
    onCancel: (callback) => {
      cancel = callback;
      return () => {};
    },
    reply: async (reply) => void replies.push(reply),
    show: async () => ({ shown: true }),
    saveNew: async (path) => ({ path }),
  } satisfies Partial<AgentBridge> as Partial<AgentBridge> as AgentBridge;
  // Allowances live in a set inside the service, so starting a new one keeps them from leaking
  // into the next test.
  stop = serveAgentCalls(bridge, (asked) => {
    question = asked;
  });
  store().setModel(linkedModel(), {});
  store().setActiveNetwork('road');
  store().setSaveTarget({ kind: 'desktop', path: '/models/roads.cmpx' });
});
afterEach(() => {
  // Ending the service also denies a question that is still open.
  stop();
  useAssistantPanelStore.setState({ busy: false });
  vi.unstubAllGlobals();
});

/** Calls a tool; answers what the AI app gets: the text, or the failure's message. */
function call(tool: string, args: object = {}, caller: AgentCaller | null = WRITER): Promise<string> {
  const id = ++calls;
  send({ id, tool: `vedodive_${tool}`, arguments: { ...args }, caller });
  return new Promise((resolve) => {
    const look = () => {
      // A call that asks gets two replies under one id, first the progress message and then the
      // outcome; only the latter counts. A call that is given up gets no outcome, so its promise
      // stays pending and must not be awaited.
      const reply = replies.find((each) => each.id === id && !('progress' in each));
      if (!reply) setTimeout(look, 5);
      else resolve('result' in reply ? reply.result.text : (reply as { error: string }).error);
    };
    look();
  });
}

const rename = (name: string) => ({ operations: [{ op: 'rename_node', node: 'slip', name }] });

/** Calls a tool that asks, and answers the question. */
async function callAndAnswer(answer: 'once' | 'model' | 'deny', ...given: Parameters<typeof call>) {
  const result = call(...given);
  await hasQuestion();
  // Take hold of the question before answering, because the answer clears the variable.
  const asked = question!;
  asked.answer(answer);
  return { asked, text: await result };
}

test('a change goes ahead only when the user allows it, and one Undo takes it back', async () => {
  const refused = await callAndAnswer('deny', 'edit_model', rename('Slipping'));
  expect(refused.asked).toMatchObject({
    who: 'Writer (Example Labs)',
    purpose: 'change the model',
    canKeep: true,
  });
  expect(refused.text).toContain('The user declined this');
  expect(nodeNames()).toContain('Slip');
  expect(replies[0]).toMatchObject({ progress: { asking: true } });

  const before = store().past.length;
  const operations = [
    ...rename('Slipping').operations,
    { op: 'set_description', node: 'slip', text: 'On ice' },
  ];
  await callAndAnswer('once', 'edit_model', { operations });
  expect(nodeNames()).toContain('Slipping');
  // Two operations in one call add a single entry to the undo history.
  expect(store().past).toHaveLength(before + 1);
  expect(shownNotes().at(-1)).toMatchObject({ title: 'Writer (Example Labs) changed the model' });
});

test('"Allow while this model is open" holds for one program and one model', async () => {
  await callAndAnswer('model', 'edit_model', rename('A'));
  // Passes without a question: caller and model id match the allowance just given.
  expect(await call('edit_model', rename('B'))).toContain('"applied":1');
  expect((await callAndAnswer('deny', 'edit_model', rename('C'), SCRIPT)).asked.who).toBe(
    'report (a Python script)',
  );
  store().setModel(linkedModel({ id: 'model-2' }), {});
  await callAndAnswer('deny', 'edit_model', rename('C'));
  // This model has the id that the allowance was given for, yet the user is asked again, because
  // opening a model empties the whole set.
  store().setModel(linkedModel(), {});
  await callAndAnswer('deny', 'edit_model', rename('C'));
  // Programs without any mark could not be told apart.
  const { asked } = await callAndAnswer('model', 'edit_model', rename('D'), { name: 'Writer' });
  // Since canKeep is false, the answer 'model' counted only for that call, and the next one asks
  // again.
  expect(asked.canKeep).toBe(false);
  await callAndAnswer('deny', 'edit_model', rename('E'), { name: 'Writer' });
});

test('a model that the user opens during the question is left alone', async () => {
  const result = call('edit_model', rename('Slipping'));
  await hasQuestion();
  store().setModel(linkedModel({ id: 'model-2' }), {});
  question!.answer('once');
  // runAgentCall repeats its checks after the answer, and that second round stops the edit before
  // it reaches the new model.
  expect(await result).toContain('Another model was opened meanwhile');
  expect(nodeNames()).toContain('Slip');
});

test('calls run one after another, and one that is given up is neither run nor answered', async () => {
  const first = call('edit_model', rename('First'));
  void call('edit_model', rename('Never'));
  // Read before the third call raises the counter. If the first call has id 7, this is 8 and the
  // third is 9.
  const givenUp = calls;
  const third = call('get_node', { node: 'slip' });
  await hasQuestion();
  cancel({ id: givenUp });
  // Only the progress message of the first call is there: the others wait in the queue behind its
  // question.
  expect(replies.map(({ id }) => id)).toEqual([givenUp - 1]);
  question!.answer('once');
  await first;
  // Seeing the new name shows that the third call ran after the first had finished.
  expect(await third).toContain('First');
  expect(question).toBeUndefined();

  void call('edit_model', rename('Never'));
  await hasQuestion();
  cancel({ id: calls });
  await expect.poll(() => question).toBeUndefined();
  // Goes through the same queue, so once it is answered the cancelled call is over and the check
  // below can't come too early.
  await call('get_model_summary');
  expect(nodeNames()).not.toContain('Never');
  expect(replies.filter((reply) => !('progress' in reply)).map(({ id }) => id)).not.toContain(givenUp);
});

test.each<[why: string, tool: string, args: object, error: string]>([
  ['a tool of the assistant alone', 'find_command', {}, 'The modeller has no tool vedodive_find_command.'],
  [
    'another file',
    'get_node',
    { node: 'slip', model_file: '/b.cmpx' },
    'has /models/roads.cmpx open, not /b.cmpx',
  ],
  ['an argument that the tool does not take', 'get_node', { node: 'slip', nodes: 1 }, '"nodes"'],
  ['a file without its folder', 'open', { path: 'roads.cmpx' }, 'path must be absolute.'],
  ['a copy in another format', 'save_model', { path: '/a.json' }, 'path must end in .cmpx.'],
])('a call for %s fails without a question', async (_, tool, args, error) => {
  expect(await call(tool, args)).toContain(error);
  // A question would have added a progress message, so a single reply shows that none was asked.
  expect(replies).toHaveLength(1);
});

test('the open file may be written with other slashes', async () => {
  // Doubled slashes are merged and the last one is dropped, which turns this into
  // /models/roads.cmpx, the save target set before each test.
  expect(await call('get_node', { node: 'slip', model_file: '/models//roads.cmpx/' })).toContain('Slip');
});

test('while the assistant works on the model, AI apps may only read', async () => {
  useAssistantPanelStore.setState({ busy: true });
  expect(await call('navigate', { network: 'weather' })).toContain('The assistant inside the modeller');
  // The network set before the test is still active, so the refused call did not run.
  expect(store().activeNetworkId).toBe('road');
  expect(await call('get_node', { node: 'slip' })).toContain('Slip');
});

test('results come apart from the text; a copy of the model, which holds them too, is asked about', async () => {
  expect(await call('read_results', { nodes: ['slip'] })).toBe(
    'A summary of the results of 1 node in case Case 1.',
  );
  expect(replies[0]).toMatchObject({ result: { figures: { results: [{ node: 'Slip' }] } } });
  // The tool's class is 'read', which alone would not ask; the reason from its mustAsk brings up
  // the question and also rules out a lasting answer.
  const { asked } = await callAndAnswer('once', 'save_model', { path: '/copy.cmpx' });
  expect(asked).toMatchObject({
    purpose: 'write your model to a file',
    canKeep: false,
    reason: expect.stringContaining('results'),
  });
  expect(replies.at(-1)).toMatchObject({ result: { files: ['/copy.cmpx'] } });
  // In a visible window saveNew returns before it moves the save target, so the user goes on
  // working on the original file.
  expect(store().saveTarget).toMatchObject({ path: '/models/roads.cmpx' });
});
