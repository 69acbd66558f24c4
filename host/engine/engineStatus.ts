import type { EngineFailure, EngineStatus } from '../../common/bridge/bridgeTypes';

/** The engine service's state as the pages know it; they read it once at their start and follow the pushes. */
export interface EngineStatusBoard {
  readonly status: EngineStatus;
  readonly failure: EngineFailure | null;
  /** Takes over a status and tells the pages; a repeated one is no news. */
  setEngineStatus(status: EngineStatus): void;
  setFailure(failure: EngineFailure | null): void;
}

export function createEngineStatus(push: (channel: string) => void): EngineStatusBoard {
  let status: EngineStatus = 'starting';
  let failure: EngineFailure | null = null;
  return {
    get status() {
      return status;
    },
    get failure() {
      return failure;
    },
    setEngineStatus(next) {
      if (next === status) return;
      status = next;
      push(`engine:${next}`);
    },
    setFailure(next) {
      failure = next;
    },
  };
}
