/*
 * Checks the cloud client against a stubbed fetch, so no request leaves the test. The polling
 * tests queue answers with service and look at the calls it recorded; the batch test has its own
 * stub that counts requests in flight. The last test reads cases from delimited text with readCsv.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Case } from '../../../common/document/documentTypes';
import { calculateBatch, calculateCloudCase, configureCloudClient } from './cloudCalculation';
import { readCsv } from './cloudCases';

// The client's settings live in its module and outlast a test, so the poll limit is put back along
// with the globals.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.useRealTimers();
  configureCloudClient({ pollMaxAttempts: 1000 });
});

/** A service that gives these answers in turn, the last one again and again. */
function service(...answers: [code: number, body: object][]) {
  const fetched = vi.fn(async (_url: string, _options: RequestInit) => {
    // The last answer is never shifted out, which lets a single 202 stand for a service that stays
    // busy.
    const [status, body] = answers.length > 1 ? answers.shift()! : answers[0];
    return new Response(JSON.stringify(body), { status });
  });
  vi.stubGlobal('fetch', fetched);
  return fetched;
}

const server = 'https://service.example';
const pollAt = (pollingUrl: string): [number, object] => [202, { pollingUrl, messages: ['busy'] }];
/**
 * A poll interval of 0 replaces the default of a second between polls.
 */
const request = { server, resolveBearerToken: () => 'secret', pollInterval: 0 };

test.each([
  ['/poll/1', true],
  ['https://service.example/poll/1', true],
  ['https://elsewhere.example/poll/1', false],
])('polls %s, with the token only when the service is the same', async (url, withToken) => {
  const fetched = service(pollAt(url), pollAt(url), [200, { results: [] }]);
  expect(await calculateCloudCase(request)).toMatchObject({ code: 200, results: [] });
  // Tests for the key itself, because a request without a token has no Authorization header at
  // all.
  const tokens = fetched.mock.calls.map(([, { headers }]) => 'Authorization' in headers!);
  expect(tokens).toEqual([true, withToken, withToken]);
});

test('gives up after so many polls', async () => {
  configureCloudClient({ pollMaxAttempts: 2 });
  const fetched = service(pollAt('/poll'));
  const { status, messages } = await calculateCloudCase(request);
  expect([status, messages]).toEqual(['error', ['Maximum polling attempts (2) reached', 'busy']]);
  // One request and three polls: the limit is compared after an answer has come in, and 3 is the
  // first attempt above 2.
  expect(fetched).toHaveBeenCalledTimes(4);
});

// Each answer moves the batch size by one. An overhead of 300 - 100 = 200 ms lets it grow: 1, 2,
// 4, then 8, of which only 3 cases are left. With 700 - 100 = 600 ms it would shrink, but stays at
// 1.
test.each([
  [300, [1, 2, 4, 3]],
  [700, Array(10).fill(1)],
])('with answers after %i ms the batches hold %j cases', async (turnaround, sizes) => {
  const answer = new Response(JSON.stringify({ results: [], duration: { calculation: 100, turnaround } }));
  let [open, batches] = [0, [] as number[]];
  vi.stubGlobal('fetch', async () => {
    // A request that finds none open starts a new batch; the 1 ms delay below keeps the requests
    // of one batch open together.
    if (!open++) batches.push(0);
    batches[batches.length - 1]++;
    await new Promise((done) => setTimeout(done, 1));
    open--;
    // A response body can be read only once, so each request gets a clone.
    return answer.clone();
  });
  const dataSets = Array.from(
    { length: 10 },
    (_, i): Case => ({ id: `${i}`, observations: [], results: [] }),
  );
  expect(await calculateBatch({ server, dataSets })).toHaveLength(10);
  expect(batches).toEqual(sizes);
});

test('cases are read from a table, a column for each node or state', () => {
  // Mixes stray spaces, quotes, both line endings and empty cells; the empty cells of Day 2 give
  // no entries, and so no observation of Level.
  const data = ' id;network;Level; Rain = Heavy;Rain=Light\nDay 1; "Dam" ;"3.5";0.8;0.2\r\nDay 2;Dam;;1;\n';
  const rain = (...entries: object[]) => ({ network: 'Dam', node: 'Rain', entries });
  expect(readCsv({ data, separator: ';' })).toMatchObject([
    {
      id: 'Day 1',
      observations: [
        { network: 'Dam', node: 'Level', entries: [{ value: '3.5', weight: 1 }] },
        rain({ value: 'Heavy', weight: 0.8 }, { value: 'Light', weight: 0.2 }),
      ],
    },
    { id: 'Day 2', observations: [rain({ value: 'Heavy', weight: 1 })] },
  ]);
  expect(() => readCsv({ data: ['id,Rain=Heavy', 'Day 1,often'], network: 'Dam' })).toThrow('no probability');
});
