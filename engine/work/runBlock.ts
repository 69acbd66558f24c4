import { stopFlag } from './stop';
import type { Run } from './taskContext';

/**
 * What the threads of one run share: whether it was stopped, how much work it expects and has done, and the
 * most memory the service used meanwhile. Writing it needs no message, so a busy thread can.
 */
export type RunBlock = SharedArrayBuffer;

const EXPECTED = 1;
const DONE = 2;
const PEAK_BYTES = 3;

export function newRunBlock(): RunBlock {
  return new SharedArrayBuffer(4 * BigInt64Array.BYTES_PER_ELEMENT);
}

export function stopRunBlock(block: RunBlock): void {
  Atomics.store(new Int32Array(block), 0, 1);
}

/** The share of the work that is done, 0 to 1; 0 as long as nobody said how much there is. */
export function shareDone(block: RunBlock): number {
  const counts = new BigInt64Array(block);
  const expected = Number(Atomics.load(counts, EXPECTED));
  return expected > 0 ? Math.min(1, Number(Atomics.load(counts, DONE)) / expected) : 0;
}

/** Notes the memory in use now and gives back the most that was noted. */
export function notePeakMemory(block: RunBlock): number {
  const counts = new BigInt64Array(block);
  const now = BigInt(process.memoryUsage.rss());
  if (now > Atomics.load(counts, PEAK_BYTES)) Atomics.store(counts, PEAK_BYTES, now);
  return Number(Atomics.load(counts, PEAK_BYTES));
}

/** The run as a worker sees it. `tell` brings what cannot lie in the block to the main thread. */
export function runOf(block: RunBlock, tell: (news: RunNews) => void): Run {
  const counts = new BigInt64Array(block);
  const add = (position: number, operations: number) => {
    if (operations > 0 && operations < Number.MAX_SAFE_INTEGER) {
      Atomics.add(counts, position, BigInt(Math.round(operations)));
    }
  };
  return {
    stop: stopFlag(new Int32Array(block)),
    expect: (operations) => add(EXPECTED, operations),
    done: (operations) => add(DONE, operations),
    say: (message) => tell({ message }),
    report: (state) => tell({ state }),
  };
}

export interface RunNews {
  message?: string;
  state?: Record<string, unknown>;
}
