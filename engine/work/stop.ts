/** Asked by every loop that can last: once per column operation, clique, grid block or step, at least every 20 ms. */
export interface Stop {
  readonly stopped: boolean;
  /** Throws `CancelledError` once the run was stopped; costs a few nanoseconds otherwise. */
  check(): void;
}

export class CancelledError extends Error {
  override name = 'CancelledError';
  constructor() {
    super('The calculation was cancelled.');
  }
}

/** For tests and for callers that nobody can cancel. */
export const neverStop: Stop = { stopped: false, check() {} };

/** The stop whose flag lies in shared memory, so that setting it reaches a thread in the middle of a loop. */
export function stopFlag(flag: Int32Array, position = 0): Stop {
  return {
    get stopped() {
      return Atomics.load(flag, position) !== 0;
    },
    check() {
      if (Atomics.load(flag, position) !== 0) throw new CancelledError();
    },
  };
}

/** For what is kept after the run that made it, whose own stop is set by its end: heeds that of the run in hand. */
export class ReplaceableStop implements Stop {
  constructor(public now: Stop) {}
  get stopped() {
    return this.now.stopped;
  }
  check() {
    this.now.check();
  }
}
