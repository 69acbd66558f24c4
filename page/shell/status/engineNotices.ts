/*
 * Passes the statuses of the engine service on to the store and tells the user of those that are
 * news. Each status goes through one handler, which drops repeats and retries and remembers
 * whether the engine was down or had ended. These two flags decide what is said when it is ready
 * again: nothing after a first start, a restart notice after it ended, or that it is available
 * again after it was down.
 */
import type { EngineStatus } from '../../../common/bridge/bridgeTypes';
import { isEngineRestarting } from '../../engine/client/engineRestart';
import { resetEngineCaps } from '../../engine/routes/engineCaps';
import { dismissNote, notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';

/** Follows the engine service and tells the user of its changes; the answer ends that. */
export function watchEngineStatus(): () => void {
  const { desktop } = window;
  // Without the desktop bridge there is nothing to follow, and the caller still gets a function
  // that it can call.
  if (!desktop?.onEngineStatus) return () => {};
  let last: EngineStatus | undefined;
  let wasDown = false;
  let hasEnded = false;
  const handle = (status: EngineStatus) => {
    // Every request tries again to start an engine that is down: only that it runs is news.
    const isRetry = last === 'down' && status !== 'ready' && !isEngineRestarting();
    if (status === last || isRetry) return;
    last = status;
    useModelStore.getState().setEngineStatus(status);
    if (status === 'ready') {
      // Another build may be serving now.
      resetEngineCaps();
      // Both flags are read before they are reset below. After ready, restarting, down, ready only
      // "Calculation engine ready" is told, since wasDown holds back the restart notice.
      tellReady(wasDown);
      if (hasEnded && !wasDown) tellRestart();
      wasDown = hasEnded = false;
    } else if (status === 'starting') tellStarting();
    else if (status === 'restarting') hasEnded = !isEngineRestarting();
    else {
      wasDown = true;
      void noteFailure();
      tellDown();
    }
  };
  // Listening starts before the status is asked for, so no change between the two is missed.
  const stop = desktop.onEngineStatus(handle);
  // A status that was sent meanwhile is newer than this answer.
  desktop.getEngineStatus().then((status) => last ?? handle(status));
  return stop;
}

async function noteFailure() {
  // The bridge surely exists here, as the handler is only set up with it. A failed request counts
  // as no failure known, and null then replaces an older message.
  const failure = await window.desktop!.getEngineFailure().catch(() => null);
  useModelStore.getState().setEngineFailureMessage(failure?.message ?? null);
}

/**
 * Takes away the notes that no longer hold in any case, but announces the engine only if it had
 * been down.
 */
function tellReady(again: boolean) {
  dismissNote('engine-starting');
  dismissNote('engine-down');
  if (!again) return;
  notify({
    intent: 'success',
    timeout: 6000,
    title: 'Calculation engine ready',
    body: 'Calculations and legacy-file conversion are available again.',
  });
}

function tellStarting() {
  notify({
    id: 'engine-starting',
    intent: 'info',
    timeout: 0,
    title: 'Starting calculation engine…',
    body: 'Calculations and legacy-file conversion become available once it is running.',
  });
}

function tellRestart() {
  notify({
    id: 'engine-restarted',
    intent: 'warning',
    timeout: 10_000,
    title: 'Engine restarted',
    body: 'The calculation engine ended, perhaps for lack of memory, and was started again. If a calculation failed with it, run that again.',
  });
}

function tellDown() {
  dismissNote('engine-starting');
  notify({
    id: 'engine-down',
    intent: 'error',
    timeout: 0,
    title: 'Engine unavailable',
    body: 'The calculation engine is not running, so calculations and legacy-file conversion are unavailable. Please restart the application.',
  });
}
