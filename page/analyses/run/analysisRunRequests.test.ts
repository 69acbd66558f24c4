/*
 * Checks the handshake between whoever asks for an analysis run and the page that claims and
 * settles it. Each test reads the nonce of the pending request from the shared command store and
 * plays the page's part by hand. Fake timers stand in for the time limit on claiming.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useCommandRequests } from '../../widgets/commands/commandRequests';
import { claimAnalysisRun, requestAnalysisRun, settleAnalysisRun } from './analysisRunRequests';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const pending = () => useCommandRequests.getState().analysisRun!;
const answer = { ok: true, target: 'Delay', sampled: false, tables: 3 } as const;

test('a page that opens in time may take as long as it needs', async () => {
  const asked = requestAnalysisRun('a1');
  const { nonce } = pending();
  expect(claimAnalysisRun(nonce)).toBe(true);
  expect(claimAnalysisRun(nonce)).toBe(false);
  // Far beyond the 8000 ms limit: claiming stopped the timer, so the run isn't withdrawn.
  vi.advanceTimersByTime(60_000);
  settleAnalysisRun(nonce, answer);
  expect(await asked).toEqual(answer);
});

test('a request that no page takes is answered, and cannot be taken later', async () => {
  const first = requestAnalysisRun('a1');
  const { nonce } = pending();
  const second = requestAnalysisRun('a1');
  // The second request took the only pending place in the store, so the first nonce no longer
  // matches.
  expect(claimAnalysisRun(nonce)).toBe(false);
  settleAnalysisRun(pending().nonce, answer);
  // Settling the second request cleared its timer, so only the first one runs out here.
  vi.advanceTimersByTime(8000);
  expect(await first).toEqual({ ok: false, error: 'The analysis page did not open, so it was not run.' });
  expect(await second).toEqual(answer);
});

test('a request that is stopped before a page takes it is not run', async () => {
  const stop = new AbortController();
  const asked = requestAnalysisRun('a1', stop.signal);
  const { nonce } = pending();
  stop.abort();
  // The abort has already emptied the pending place, so a page that comes later finds nothing to
  // claim.
  expect(claimAnalysisRun(nonce)).toBe(false);
  expect(await asked).toEqual({ ok: false, error: 'It was cancelled.' });
});
