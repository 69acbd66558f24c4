/*
 * Plays whole turns of runAssistantTurn against scripted replies and fake tools, with no host and
 * no language model. A test passes its replies to turn(), which records each request, question and
 * report; the test then compares these with what came back. The records and the stubbed storage
 * start empty for each test, while the count of tool runs starts anew with each turn.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { ChatMessage, ChatReply, ChatRequest } from '../../../common/bridge/assistantTypes';
import type { AskAnswer } from '../../model/views/assistantPanelStore';
import { runAssistantTurn, type TurnOptions, trimHistory } from './runAssistantTurn';
import type { PermissionQuestion, ToolReport } from './runToolCall';
import { permissionFor } from './toolPermissions';
import type { AssistantTool, ToolContext } from './toolTypes';

let requests: ChatRequest[];
let questions: PermissionQuestion[];
let reports: ToolReport[];
/**
 * Read through a function in the context, so a test can change it in the middle of a turn.
 */
let otherModel: boolean;
/**
 * Outlives the single test, so beforeEach must empty it, or what one test stored would be read by
 * the next.
 */
const stored = new Map<string, string>();

beforeEach(() => {
  requests = [];
  questions = [];
  reports = [];
  otherModel = false;
  stored.clear();
  vi.stubGlobal('localStorage', {
    // A key that was never stored gives null, as in the real localStorage.
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => stored.set(key, value),
  });
});
afterEach(() => vi.unstubAllGlobals());

/**
 * Cleared by turn() and not by beforeEach, so a test with two turns sees only the runs of the
 * later one.
 */
const runs = vi.fn();
/**
 * Members in "more" come last and replace the defaults. A tool with a run of its own, such as
 * "partly" or "broken", is therefore not counted in "runs".
 */
const tool = (name: string, permission: AssistantTool['permission'], more: Partial<AssistantTool> = {}) => ({
  name,
  permission,
  description: '',
  parameters: { type: 'object' as const, properties: {} },
  describe: () => `use ${name}`,
  run(_args: object, _context: ToolContext, turn: { changes: string[] }) {
    runs(name);
    // Fills the list that the turn returns as its changes, as an editing tool would.
    if (permission === 'edit') turn.changes.push(name);
    return { done: name };
  },
  ...more,
});
/**
 * One tool for each way a call can go: allowed, asked about, always asked about, refused
 * beforehand, partly done and failed.
 */
const tools: AssistantTool[] = [
  tool('look', 'read'),
  tool('edit', 'edit'),
  tool('replace', 'edit', { mustAsk: () => 'Something would be lost.' }),
  tool('closed', 'edit', { precheck: () => ({ error: 'Closed.', hint: 'later' }) }),
  tool('read_results', 'results'),
  tool('partly', 'read', { run: () => ({ applied: 1, failed: 2 }) }),
  tool('broken', 'read', { run: () => Promise.reject(new Error('no engine')) }),
];

/**
 * The index keeps ids apart within one reply: look0, look1 and so on. Empty arguments are read as
 * an empty object, which fits the schema of these tools.
 */
const calling = (...names: string[]): Partial<ChatReply> => ({
  content: '',
  toolCalls: names.map((name, i) => ({ id: `${name}${i}`, name, arguments: '' })),
});

/** Runs a turn against these replies, the last one again and again. */
function turn(replies: (Partial<ChatReply> | Promise<ChatReply>)[], options: Partial<TurnOptions> = {}) {
  runs.mockClear();
  return runAssistantTurn({
    bridge: {
      async chat(request) {
        // A copy of the request as it was at this moment, whatever becomes of its messages later.
        requests.push(structuredClone(request));
        // Takes replies from the front until one is left, which then stays: [a, b] gives a, b, b.
        // A promise among them is waited for, since the method is async.
        return (replies.length > 1 ? replies.shift()! : replies[0]) as ChatReply;
      },
    },
    history: [],
    userText: 'Do it',
    system: 'Rules',
    model: 'a/b',
    tools,
    context: { otherModelOpened: () => otherModel } as ToolContext,
    ask: async (question) => {
      questions.push(question);
      return 'once';
    },
    onTool: (report) => reports.push(report),
    ...options,
  });
}
/**
 * The tool results in the last request only. Results in the history count too, and those of a step
 * after which nothing was sent do not appear.
 */
const answers = () =>
  requests.at(-1)!.messages.flatMap(({ role, content }) => (role === 'tool' ? [content] : []));

// Of 41 messages the newest 40 begin with the assistant's, so the cut moves on to the next one of
// the user and 39 remain. Exactly 40 are left as they are, whoever speaks first. With no message
// of the user in the window, nothing is kept.
test('an old conversation is cut before a message of the user, never inside the use of a tool', () => {
  const said = (role: ChatMessage['role'], count: number) => Array(count).fill({ role, content: '' });
  const history = [...said('user', 1), ...said('assistant', 1), ...said('user', 39)];
  expect(trimHistory(history)).toEqual(history.slice(2));
  expect(trimHistory(history.slice(1))).toHaveLength(40);
  expect(trimHistory(said('tool', 41))).toEqual([]);
});

// Five steps with five calls make 25 calls: 12 run, and the other 13 get an error as their answer,
// the first of them at index 12. The calls in the sixth reply are ignored, and as it has no text
// either, the turn ends with its own closing words.
test('a model that calls and calls is brought to an end, and every call has its answer', async () => {
  const five = calling('look', 'look', 'look', 'look', 'look');
  const result = await turn([five]);
  expect(runs).toHaveBeenCalledTimes(12);
  expect(requests.map(({ toolChoice }) => toolChoice)).toEqual([...Array(5).fill(undefined), 'none']);
  expect(requests[5].messages[0].content).toMatch(/^Rules\nThis is the last step/);
  expect(answers()).toHaveLength(25);
  expect(answers()[12]).toMatch('Too many tool calls');
  expect(result.text).toMatch('I stopped there');
  expect(result.history.at(-1)).toEqual({ role: 'assistant', content: result.text });
});

// The user is asked nothing here: "closed" is an editing tool, but its precheck refuses before the
// question would come up.
test('whatever goes wrong with a tool is told to the model, and to the user', async () => {
  await turn([calling('unknown', 'broken', 'closed', 'partly'), { content: 'Sorry' }]);
  expect(answers()).toEqual([
    '{"error":"There is no tool \\"unknown\\"."}',
    '{"error":"It failed: no engine"}',
    '{"error":"Closed.","hint":"later"}',
    '{"applied":1,"failed":2}',
  ]);
  // The unknown tool has only its name as summary, because there is no describe to call. The user
  // reads shorter errors than the language model does.
  expect(reports).toMatchObject([
    { summary: 'unknown', ok: false, error: 'no such tool' },
    { summary: 'use broken', ok: false, error: 'no engine' },
    { summary: 'use closed', ok: false, error: 'Closed.' },
    { summary: 'use partly', ok: false, error: 'only 1 of 3 done' },
  ]);
  expect(questions).toEqual([]);
});

// The first turn asks two questions, which slice(2) skips. In the second, "always" for "replace"
// must not be remembered, or the first "edit" would go ahead unasked. The "always" for "edit" is
// remembered, so four calls lead to three questions.
test('"always" holds for the later calls of the class, but for those that must be asked about', async () => {
  const ask = (answer: AskAnswer) => async (question: PermissionQuestion) => {
    questions.push(question);
    return answer;
  };
  await turn([calling('edit', 'replace'), { content: '' }], { ask: ask('deny') });
  expect(runs).not.toHaveBeenCalled();
  expect(answers()[0]).toMatch('The user declined this.');

  await turn([calling('replace', 'read_results', 'edit', 'edit'), { content: '' }], { ask: ask('always') });
  expect(questions.slice(2).map(({ tool: { name }, canRemember }) => [name, canRemember])).toEqual([
    ['replace', false],
    ['read_results', false],
    ['edit', true],
  ]);
  expect([permissionFor('edit'), permissionFor('results')]).toEqual(['allow', 'ask']);
});

// The flag changes while the question for "edit" is open, so only the second refusalOf, after the
// answer, can catch it. "look" is then refused by the first.
test('no tool touches a model that was opened while the user was asked', async () => {
  const ask = async () => {
    otherModel = true;
    return 'once' as const;
  };
  await turn([calling('edit', 'look'), { content: '' }], { ask });
  expect(runs).not.toHaveBeenCalled();
  expect(answers()).toEqual(Array(2).fill(expect.stringContaining('Another model was opened')));
});

// Within its own turn the result is sent in full. The placeholder takes its place in the history
// that the turn returns, so the second turn sends that.
test('shared results are sent once, not with every later message', async () => {
  const { history } = await turn([calling('read_results'), { content: 'Likely.' }]);
  expect(answers()).toEqual(['{"done":"read_results"}']);
  await turn([{ content: 'Yes.' }], { history });
  expect(answers()).toEqual(['(results shared earlier; ask again to read them)']);
});

// The edit runs in the first step and the given reply ends the second. The history comes back
// without the new message, yet the change is still listed.
test.each<[string, Partial<ChatReply>, object]>([
  ['a stop', { cancelled: true }, { cancelled: true }],
  ['no key', { usedStub: true, content: 'Hello' }, { noKey: true }],
  ['a failure', { error: 'Busy', model: 'a/b' }, { error: 'Busy' }],
])('%s ends the turn, and tells what was changed before', async (_, reply, ended) => {
  const history: ChatMessage[] = [{ role: 'user', content: 'Earlier' }];
  const result = await turn([calling('edit'), reply], { history });
  expect(result).toMatchObject({ ...ended, text: '', history, changes: ['edit'] });
});

// The answer "deny" arrives after the stop, and the turn must check the signal before it goes on
// to "look" or sends another request.
test('after a stop no request and no tool follows, also when the host does not answer', async () => {
  const whileAsked = new AbortController();
  const ask = async () => {
    whileAsked.abort();
    return 'deny' as const;
  };
  const refused = await turn([calling('edit', 'look')], { ask, stop: whileAsked.signal });
  expect([refused.cancelled, requests.length, runs.mock.calls]).toEqual([true, 1, []]);

  const whileWaiting = new AbortController();
  // This promise never settles, so the test would hang if the turn waited for the host alone.
  const waiting = turn([new Promise<ChatReply>(() => {})], { stop: whileWaiting.signal });
  whileWaiting.abort();
  expect(await waiting).toMatchObject({ cancelled: true });
});
