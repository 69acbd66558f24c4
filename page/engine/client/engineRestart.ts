import type { EngineRestartResult } from '../../../common/bridge/bridgeTypes';

let restartsInFlight = 0;

export function canRestartEngine(): boolean {
  return !!window.desktop?.restartEngine;
}

/** Null where there is no host that could restart it. */
export async function requestEngineRestart(): Promise<EngineRestartResult | null> {
  if (!window.desktop?.restartEngine) return null;
  restartsInFlight++;
  try {
    return await window.desktop.restartEngine();
  } finally {
    restartsInFlight--;
  }
}

/** Whether the page itself asked for the restart that is under way. */
export function isEngineRestarting(): boolean {
  return restartsInFlight > 0;
}
