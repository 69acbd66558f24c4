/*
 * Sends requests through the assistant's channels to a test provider and checks the reply, what
 * the provider was asked, the progress texts and the pauses. A test sets `provider.models` for the
 * list and `provider.answers` for each model, then invokes a channel. What the assistant learns
 * about a model outlasts a test, so most tests use model names of their own, and a new key is
 * saved before each one.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { ChatReply, ModelList } from '../common/bridge/assistantTypes';
import { says, testProvider } from './assistant/testProvider';
import { registerAssistant } from './llm';
import { testPlatform, testUserFolder } from './testing/testPlatform';

const pauses: number[] = [];
// Waits between retries end at once and only their length is noted. Vitest moves this call above
// the imports, which works because `pauses` is touched only when a wait is asked for.
vi.mock('node:timers/promises', () => ({ setTimeout: async (ms: number) => void pauses.push(ms) }));
vi.spyOn(console, 'error').mockImplementation(() => {});

const provider = testProvider();
const progress: unknown[] = [];
let folder: string;
let keys = 0;
/**
 * The user folder is made first, because `registerAssistant` starts reading the saved key straight
 * away.
 */
const host = testPlatform(({ onRequest }) => {
  folder = testUserFolder();
  registerAssistant({ onRequest, push: (_, text) => void progress.push(text) });
});
/**
 * `more` is spread last, so a test can replace the messages as well as add to the request.
 */
const chat = (model: string, more: object = {}) =>
  host.invoke<ChatReply>('llm:chat', { model, messages: [{ role: 'user', content: 'Hello' }], ...more });
/**
 * A model without a price counts as free; `more` can override that.
 */
const entry = (id: string, more: object = {}) => ({
  id,
  pricing: { prompt: '0', completion: '0' },
  supported_parameters: ['tools', 'response_format', 'reasoning'],
  ...more,
});
const failure = (status: number, message: string) => ({ status, body: { error: { message } } });

beforeEach(async () => {
  // Emptied in place, since the mocked timer and the `push` above hold on to these same arrays.
  pauses.length = progress.length = 0;
  // Another key, so that no list of an earlier test serves.
  await host.invoke('llm:setKey', `sk-secret-${++keys}`);
});

test('without messages or without a key nothing is asked', async () => {
  expect(await host.invoke('llm:chat', {})).toEqual({ content: '', error: 'The request had no messages.' });
  // The key saved before this test has to be cleared first, or the next chat would go out to the
  // provider.
  expect(await host.invoke('llm:setKey', '')).toEqual({ ok: true, saved: false });
  expect(await chat('a')).toMatchObject({ usedStub: true, model: 'stub' });
  // Not even the list of models was fetched.
  expect(provider.requests).toEqual([]);
  expect(await host.invoke('llm:setKey', 'two words')).toMatchObject({ ok: false, saved: false });
});

test('a conversation with tools goes out in the provider’s form, and tool calls come back', async () => {
  const call = { function: { name: 'add_node', arguments: { name: 'Dam' } } };
  // The first call has no function and is dropped. The second has no id and gets `call_1`, and its
  // arguments, given as an object, come back as JSON text.
  provider.answers.a = [says('', { message: { content: null, tool_calls: [{ id: 'x' }, call] } })];
  const tool = { name: 'add_node', description: '', parameters: {} };
  const reply = await chat('a', {
    tools: [tool],
    messages: [
      { role: 'user', content: 'Go' },
      { role: 'assistant', content: '', toolCalls: [{ id: '1', name: 'read', arguments: '{}' }] },
      { role: 'tool', content: 'nothing' },
    ],
  });
  expect(reply).toMatchObject({
    content: '',
    model: 'a',
    toolCalls: [{ id: 'call_1', name: 'add_node', arguments: '{"name":"Dam"}' }],
  });
  expect(provider.requests.at(-1)!.authorization).toBe(`Bearer sk-secret-${keys}`);
  // Two details of the translation: the assistant's empty text goes out as null beside its tool
  // calls, and a tool result without an id gets an empty one.
  expect(provider.asked()).toEqual([
    {
      model: 'a',
      max_tokens: 8192,
      reasoning: { exclude: true, max_tokens: 2048 },
      tools: [{ type: 'function', function: tool }],
      tool_choice: 'auto',
      messages: [
        { role: 'user', content: 'Go' },
        {
          role: 'assistant',
          content: null,
          tool_calls: [{ id: '1', type: 'function', function: { name: 'read', arguments: '{}' } }],
        },
        { role: 'tool', tool_call_id: '', content: 'nothing' },
      ],
    },
  ]);
});

test('a cut-off reply is asked again with less thinking, and the next turn begins there', async () => {
  // Answers are given in turn and the last one serves again, so these two cover the three requests
  // of this test.
  provider.answers.thinker = [says('Half', { finish_reason: 'length' }), says('The answer is 4')];
  expect(await chat('thinker')).toMatchObject({ content: 'The answer is 4', attempts: [{ requests: 2 }] });
  // This turn needs a single request, since the lower effort that worked is remembered for the
  // model.
  await chat('thinker');
  const low = { exclude: true, effort: 'low' };
  expect(provider.asked().map(({ reasoning }) => reasoning)).toEqual([
    { exclude: true, max_tokens: 2048 },
    low,
    low,
  ]);
  expect(progress).toEqual(['Still cut off. Asking the model to think less…']);
});

test('when every model is cut off, the longest text comes with the error', async () => {
  provider.models = { body: { data: [entry('cut/a'), entry('cut/b'), entry('cut/c')] } };
  // The longer text comes first, so keeping merely the latest one would fail the test.
  provider.answers['cut/a'] = [
    says('A longer half', { finish_reason: 'length' }),
    says('Half', { finish_reason: 'length' }),
  ];
  provider.answers['cut/b'] = [says('Half', { finish_reason: 'length' })];
  // This model fails without being cut off, which is why the error below speaks of 2 models and
  // not 3.
  provider.answers['cut/c'] = [failure(500, 'broken')];
  const reply = await chat('cut/a');
  expect(reply).toMatchObject({ content: '', truncated: true, partial: 'A longer half' });
  expect(reply.error).toMatch('I tried 2 models (cut/a, cut/b) and each one stopped part-way through.');
});

test('a busy model is tried three times, then another answers; the busy one is asked last for a while', async () => {
  provider.models = { body: { data: [entry('busy/a'), entry('busy/b')] } };
  provider.answers['busy/a'] = [failure(429, 'Slow down')];
  provider.answers['busy/b'] = [says('Yes.')];
  // Both turns expect this, as the second also names the model that was asked for and why it was
  // passed over.
  const switched = {
    content: 'Yes.',
    model: 'busy/b',
    switchedFrom: 'busy/a',
    switchReason: 'is busy right now (rate-limited)',
  };
  const reply = await chat('busy/a');
  expect(reply).toMatchObject(switched);
  expect(reply.attempts![0]).toMatchObject({ outcome: 'error', requests: 3 });
  expect(reply.attempts![0]!.error).toMatch(/^The model is rate-limited .*\n\n\(Slow down\)$/s);
  // Three requests have two waits between them, the second twice as long as the first; changing to
  // the other model adds none.
  expect(pauses).toEqual([1400, 2800]);
  expect(progress).toEqual([...Array(2).fill('The endpoint is busy. Retrying…'), 'Trying busy/b…']);

  // The one attempt listed is for `busy/b`: this time the busy model was not asked at all.
  expect(await chat('busy/a')).toMatchObject({ ...switched, attempts: [{ model: 'busy/b' }] });
});

test('a refused model is left out of the list until a new key is saved', async () => {
  provider.models = { body: { data: [entry('no/a'), entry('no/small-3b')] } };
  provider.answers['no/a'] = [failure(404, 'no/a is blocked by your policy. See settings.')];
  expect(await chat('no/a')).toMatchObject({ error: 'no/a is blocked by your policy. See settings.' });
  const ids = async () =>
    (await host.invoke<ModelList>('llm:models', { tools: true })).models.map(({ id }) => id);
  expect(await ids()).toEqual(['no/small-3b']);
  // Saving a key forgets the refusals, because another key may be allowed what this one was not.
  await host.invoke('llm:setKey', 'sk-other');
  expect(await ids()).toEqual(['no/a', 'no/small-3b']);
});

test('a key that is refused is told at once, and a page of the network is not taken for an answer', async () => {
  provider.models = { body: { data: [entry('one/a'), entry('one/b')] } };
  // One attempt with one request shows that `one/b` was not tried: it would have been asked with
  // the same key.
  provider.answers['one/a'] = [failure(401, 'No auth credentials found')];
  expect(await chat('one/a')).toMatchObject({
    error: expect.stringMatching(/^OpenRouter refuses the key.*\n\n\(No auth credentials found\)$/s),
    attempts: [{ model: 'one/a', requests: 1 }],
  });
  // Both models get the page, so that switching to the other cannot bring a proper answer.
  provider.answers['one/b'] = provider.answers['one/a'] = [{ body: '<html>Sign in' }];
  expect(await chat('one/a')).toMatchObject({ error: expect.stringMatching('no answer of OpenRouter') });
});

test('a list of models that did not come is not waited for again with the next message', async () => {
  provider.models = { status: 500, body: '' };
  provider.answers.a = [says('Yes.')];
  await chat('a');
  await chat('a');
  expect(provider.requests.filter(({ path }) => path.includes('models'))).toHaveLength(2);
});

test('a refused output limit is halved at once, down to 2048', async () => {
  provider.models = { body: { data: [entry('big', { context_length: 200_000 })] } };
  provider.answers.big = [failure(400, 'max_tokens is too large')];
  expect(await chat('big')).toMatchObject({ error: expect.stringMatching(/^OpenRouter 400: /) });
  // Each refusal halves the limit, 16384 to 8192 to 4096 to 2048; a refusal at 2048 becomes the
  // error of the turn.
  expect(provider.asked().map((body) => body.max_tokens)).toEqual([16384, 8192, 4096, 2048]);
  // Waiting would not make the limit acceptable, so there are no pauses.
  expect(pauses).toEqual([]);
});

test('an error in a successful answer is tried with other settings before it counts', async () => {
  // No status is given, so the answer arrives as a success and only its body tells of the error.
  provider.answers.odd = [{ body: { error: { code: 503, message: 'overloaded' } } }];
  expect(await chat('odd')).toMatchObject({
    content: '',
    error: 'odd: overloaded',
    attempts: [{ requests: 5 }],
  });
  // An answer may also be a function that handles the response itself; this one breaks the
  // connection before anything is sent.
  provider.answers.gone = [(response) => response.destroy()];
  expect(await chat('gone')).toMatchObject({
    error: expect.stringMatching('OpenRouter couldn’t be reached'),
  });
});

test('a stop aborts the waiting request, also while its answer comes in', async () => {
  // The first case sends nothing, so the request still waits for its headers; the second writes a
  // space, so the stop comes while the body is being read. Neither ends the response.
  for (const begin of [() => {}, (response: { write(text: string): void }) => response.write(' ')]) {
    const waiting = new Promise<void>((settle) => {
      provider.answers.slow = [
        (response) => {
          begin(response);
          settle();
        },
      ];
    });
    const reply = chat('slow');
    // The stop must not be sent before the request has reached the provider, or there would be no
    // open request to abort.
    await waiting;
    await host.invoke('llm:cancel');
    expect(await reply).toMatchObject({ cancelled: true, error: 'Stopped.', attempts: [{ requests: 1 }] });
  }
});

test('a turn ends after four minutes whatever the provider does, and leaves no line in the log', async () => {
  const waiting = new Promise<void>((settle) => {
    provider.answers.stuck = [(response) => response.write(' ', () => settle())];
  });
  const log = () => readFileSync(join(folder, '.zorvik', 'vedodive', 'logs', 'llm-turns.jsonl'), 'utf8');
  // `readFileSync` throws if there is no log, so the file must exist before this test starts.
  const before = log();
  // Only the clock and the timeouts are faked, so that the real connection to the provider goes on
  // working. This has to come before `chat`, whose time limit would otherwise run on a real timer.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'Date'] });
  const reply = chat('stuck');
  await waiting;
  // 240,000 ms are the four minutes named in the error.
  vi.advanceTimersByTime(240_000);
  vi.useRealTimers();
  // `toEqual` allows no further fields with a value, so a turn that timed out carries neither a
  // model nor attempts.
  expect(await reply).toEqual({
    content: '',
    timedOut: true,
    error: expect.stringMatching(/^stuck didn’t finish within 4 minutes/),
  });
  expect(log()).toBe(before);
});

test('the list of models says what it is when the key’s own list fails', async () => {
  const paid = entry('a/paid', { pricing: { prompt: '0.1', completion: '0.1' } });
  // The paid model stands first here and last in the result, so free ones are moved to the front;
  // the entry without an id is left out.
  provider.models = { body: { data: [paid, {}, entry('b/free')] } };
  provider.keyModels = { status: 401, body: 'No user' };
  const list = await host.invoke<ModelList>('llm:models', null);
  expect(list.models.map(({ id, free }) => [id, free])).toEqual([
    ['b/free', true],
    ['a/paid', false],
  ]);
  expect(list.error).toMatch(
    'Couldn’t load the models your key can use (401 Unauthorized: No user). Showing all',
  );

  // An empty list that did arrive is not replaced by the full one: the key simply has no models.
  provider.keyModels = { body: { data: [] } };
  expect(await host.invoke('llm:models')).toMatchObject({
    models: [],
    error: expect.stringMatching('can’t use any'),
  });

  // Without a key the full list is the expected one, so it comes without an error and is asked for
  // without authorization.
  await host.invoke('llm:setKey', '');
  expect(await host.invoke('llm:models')).toEqual({ models: list.models });
  expect(provider.requests.at(-1)).toMatchObject({ path: '/api/v1/models', authorization: undefined });
});
