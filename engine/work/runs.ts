import { newRunBlock, type RunBlock, type RunNews, shareDone, stopRunBlock } from './runBlock';

/** How long an ended run is remembered by name. */
const REMEMBERED_MS = 60_000;
/** How long a cancel that came before its run is remembered. */
const EARLY_MS = 10_000;
/** How long `cancel` waits for the work to stop before it says that some still runs. */
const STOP_WAIT_MS = 60;

/** One request that calculates, as the main thread keeps it. */
export interface RunRecord {
  block: RunBlock;
  /** What clients call it: its `calcId`, its `runId`. */
  names: Set<string>;
  started: number;
  /** Set by the first cancel. */
  cancelled: boolean;
  /** Pieces of work that a thread has in hand now. */
  working: number;
  /** The request was answered. */
  ended: boolean;
  /** The last line for the user, and the state that pollers read. */
  message?: string;
  state: Record<string, unknown>;
  /** Called once when it is cancelled or was answered; some of its work may still go on. */
  onStop: (() => void)[];
}

export interface Runs {
  start(): RunRecord;
  /** Gives a run a name that `find` and `cancel` know it by. */
  name(run: RunRecord, name: string): void;
  news(run: RunRecord, news: RunNews): void;
  /** The newest run of that name that still goes on. */
  find(name: string): RunRecord | undefined;
  cancelRun(run: RunRecord): void;
  /** Stops every run of that name, also one that is still on its way here. */
  cancel(name: string): Promise<{ requested: boolean; stopped: boolean }>;
  /** The request was answered: what still works for it stops. */
  end(run: RunRecord): void;
}

export function createRuns(now: () => number = Date.now): Runs {
  const byName = new Map<string, Set<RunRecord>>();
  const cancelledEarly = new Map<string, number>();

  const stopWork = (run: RunRecord) => {
    stopRunBlock(run.block);
    for (const tell of run.onStop.splice(0)) tell();
  };

  const cancelRun = (run: RunRecord) => {
    if (run.cancelled || run.ended) return;
    run.cancelled = true;
    stopWork(run);
  };

  return {
    start: () => ({
      block: newRunBlock(),
      names: new Set(),
      started: now(),
      cancelled: false,
      working: 0,
      ended: false,
      state: {},
      onStop: [],
    }),

    name(run, name) {
      run.names.add(name);
      const named = byName.get(name) ?? new Set();
      byName.set(name, named.add(run));
      if (now() - (cancelledEarly.get(name) ?? -Infinity) < EARLY_MS) cancelRun(run);
    },

    news(run, { message, state }) {
      if (message !== undefined) run.message = message;
      if (state) Object.assign(run.state, state);
    },

    find: (name) => [...(byName.get(name) ?? [])].findLast((run) => !run.ended),

    cancelRun,

    async cancel(name) {
      const named = [...(byName.get(name) ?? [])];
      if (named.length === 0) {
        for (const [early, time] of cancelledEarly) {
          if (now() - time >= EARLY_MS) cancelledEarly.delete(early);
        }
        cancelledEarly.set(name, now());
        return { requested: false, stopped: true };
      }
      for (const run of named) cancelRun(run);
      const deadline = performance.now() + STOP_WAIT_MS;
      while (named.some((run) => run.working > 0) && performance.now() < deadline) {
        await new Promise((resolve) => setTimeout(resolve, 2));
      }
      return { requested: true, stopped: named.every((run) => run.working === 0) };
    },

    end(run) {
      if (run.ended) return;
      run.ended = true;
      stopWork(run);
      const forget = () => {
        for (const name of run.names) {
          const named = byName.get(name);
          named?.delete(run);
          if (named?.size === 0) byName.delete(name);
        }
      };
      if (run.names.size > 0) setTimeout(forget, REMEMBERED_MS).unref();
    },
  };
}

/** What a poller reads of a run. */
export function runProgress(run: RunRecord | undefined, now = Date.now()) {
  if (!run) return { running: false };
  return { running: true, fraction: shareDone(run.block), elapsedMs: now - run.started, ...run.state };
}
