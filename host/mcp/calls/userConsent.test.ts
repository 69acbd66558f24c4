/*
 * Checks the asking, sharing and withdrawing of the user's consent without a window or a running
 * service. The shared list is a versioned slot in memory, and each simulated server process runs
 * the real consent code over that slot with a mocked question. A test starts a call, lets the mock
 * answer or the deadline pass, and then compares both the outcome of the call and the record left
 * in the list.
 */
import { expect, test, vi } from 'vitest';
import type { AgentConsentRecord } from '../../../common/bridge/agentTypes';
import { createAgentConsent } from '../../agents/consentList';
import type { QuestionAnswer, UserQuestion } from './askUser';
import { createUserConsent } from './userConsent';

const BOT = { name: 'bot.js', path: '/usr/bin/node', script: '/a/bot.js', runtime: 'Node.js' };
const OWNER = { id: 'm', name: 'Modeller', version: '1', launch: { command: 'm', args: [] } };
/**
 * Shorter than the 300 ms between two looks at the list: the first look puts the question, the
 * second finds the deadline passed.
 */
const soon = () => Date.now() + 100;
const late = () => Date.now() + 10_000;

/** The shared list of one user; each `program` is another server process with a question window of its own. */
function sharedList(agents: object[] = []) {
  let slot = { version: 1, value: JSON.stringify({ agents }) };
  const list = createAgentConsent(async (method, params) => {
    const { expectedVersion, value } = params as { expectedVersion: number; value: string };
    if (method === 'shared.get') return slot;
    // A write made against an outdated version is turned down, so two programs cannot both claim
    // the same question.
    if (expectedVersion !== slot.version) return { stored: false };
    slot = { version: slot.version + 1, value };
    return { stored: true };
  });
  const program = () => {
    const answers: ((answer: QuestionAnswer) => void)[] = [];
    const ask = vi.fn(
      (_: UserQuestion, __: unknown, signal: AbortSignal) =>
        new Promise<QuestionAnswer>((resolve, reject) => {
          answers.push(resolve);
          // Withdrawing a question makes it fail, which the consent code turns into "later".
          signal.addEventListener('abort', () => reject(new Error('ended')));
        }),
    );
    const consent = createUserConsent({ list, ask });
    const may = (right: 'use' | 'results', deadline: number) => consent.require(right, BOT, OWNER, deadline);
    // Answers the question asked last and takes it off the stack; there must be one that is still
    // open.
    return { ask, answer: (answer: QuestionAnswer) => answers.pop()!(answer), may, end: consent.end };
  };
  const record = async () => (await list.read()).agents.at(-1) as AgentConsentRecord;
  return { program, record, list };
}

test('a question that takes long stays open, and its answer counts for all servers of the app', async () => {
  const { program, record } = sharedList();
  const [first, second] = [program(), program()];
  // Both calls run at once to compete for the question, and both are meant to fail, hence
  // allSettled.
  const calls = await Promise.allSettled([first.may('use', soon()), second.may('use', soon())]);
  for (const call of calls)
    expect(call).toMatchObject({ reason: { message: expect.stringContaining('not answered yet') } });
  expect(first.ask.mock.calls.length + second.ask.mock.calls.length).toBe(1);
  expect(await record()).toEqual({ ...BOT, allowed: null, askedAt: expect.stringMatching(/:\d\dZ$/) });

  // Either program may have won the race, so the answer goes through the one whose mock was
  // called.
  const asked = first.ask.mock.calls.length ? first : second;
  const again = second.may('use', late());
  asked.answer('allow');
  await again;
  expect(await record()).toEqual({ ...BOT, allowed: true, decidedAt: expect.any(String) });

  // What was allowed for the tools holds for no result.
  const results = first.may('results', late());
  // The question comes only after the list was read and edited, so the test has to wait for it.
  await expect.poll(() => first.ask.mock.lastCall?.[0].message).toContain('read calculated results');
  first.answer('refuse');
  await expect(results).rejects.toThrow('does not allow bot.js');
  await expect(second.may('results', late())).rejects.toThrow('does not allow');
  await second.may('use', late());
});

test('"Not now" decides nothing, and the next call asks again', async () => {
  const { program, record } = sharedList();
  const { may, ask, answer } = program();
  for (const times of [1, 2]) {
    const call = may('use', late());
    await expect.poll(() => ask.mock.calls.length).toBe(times);
    answer('later');
    await expect(call).rejects.toThrow(
      'Allow bot.js (a Node.js script, not signed by a publisher) in the modeller',
    );
    // The time of asking is gone again, which is what lets the second round ask.
    expect(await record()).toEqual({ ...BOT, allowed: null });
  }
});

test('a question whose server has ended is asked anew', async () => {
  // A question noted this long ago no longer counts as open, so the program claims it anew.
  const { program, record } = sharedList([{ ...BOT, allowed: null, askedAt: '2020-01-01T00:00:00Z' }]);
  const ended = program();
  await expect(ended.may('use', soon())).rejects.toThrow('not answered yet');
  expect(ended.ask).toHaveBeenCalledOnce();
  // Resolves only after the withdrawn question has been cleared from the list, so the record can
  // be read right away.
  await ended.end();
  expect(await record()).toEqual({ ...BOT, allowed: null });
});

test('the switch refuses also a program that was allowed', async () => {
  const { program, list } = sharedList([{ ...BOT, allowed: true }]);
  const { may, ask } = program();
  await may('use', late());
  // The switch is looked at before the record, so it outweighs the stored permission.
  await list.change({ op: 'enable', enabled: false });
  await expect(may('use', late())).rejects.toThrow('switched AI apps off');
  expect(ask).not.toHaveBeenCalled();
});
