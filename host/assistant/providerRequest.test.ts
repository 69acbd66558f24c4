/*
 * Sends real requests to a test provider whose handler each test sets, to check how an answer's
 * body is read when it never ends or is absent.
 */
import { expect, test } from 'vitest';
import { fetchBounded, providerAddress } from './providerRequest';
import { testProvider } from './testProvider';

const provider = testProvider();

test('an answer without an end is cut off, and its connection closed', async () => {
  let isClosed = false;
  provider.models = async (response) => {
    response.writeHead(200);
    response.on('close', () => {
      isClosed = true;
    });
    // Waiting when the buffer is full lets the event loop run; otherwise the close event could
    // never end this loop.
    while (!isClosed)
      if (!response.write('é'.repeat(100_000))) await new Promise((next) => setImmediate(next));
  };
  // With a turn the time limit stops once the answer begins, so the size limit must end it.
  const turn = { cancelled: false, inFlight: new Set<AbortController>() };
  const answer = fetchBounded(providerAddress('/api/v1/models'), {}, Date.now() + 30_000, turn);
  await expect(answer).rejects.toThrow('The answer has no end');
  // The server may notice the closed connection only after the client has failed.
  await expect.poll(() => isClosed).toBe(true);
});

test('an answer without a body is an empty text', async () => {
  provider.models = (response) => response.writeHead(204).end();
  const answer = fetchBounded(providerAddress('/api/v1/models'), {}, Date.now() + 30_000);
  await expect(answer).resolves.toMatchObject({ status: 204, body: '' });
});
