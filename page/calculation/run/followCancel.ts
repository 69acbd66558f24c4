import { cancelCalculation } from '../../engine/client/calculatePerCase';
import { canRestartEngine, requestEngineRestart } from '../../engine/client/engineRestart';
import { useModelStore } from '../../model/store/modelStore';
import { isCalculating } from './useCalculationBusy';

/** An engine that goes on for longer than this after a cancel is restarted. */
const PATIENCE_MS = 8000;
const ASK_AGAIN_MS = 2000;

const RESTARTED =
  'The engine did not stop within 8 seconds of Cancel, so it was restarted to end the run. Nothing was applied.';

/** Sees to it that the engine ends a cancelled calculation. Never fails. */
export async function followCancel(calcId: string): Promise<void> {
  const deadline = performance.now() + PATIENCE_MS;
  for (;;) {
    const { requested, stopped } = await cancelCalculation(calcId);
    if (stopped || !requested) return;
    // A restart would also end what the user has started since.
    if (performance.now() >= deadline && !isCalculating(useModelStore.getState())) break;
    await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
  }
  if (!canRestartEngine()) return;
  console.warn('[calculate] engine did not stop within 8 s of Cancel — restarting the engine');
  await requestEngineRestart().catch(() => null);
  useModelStore.getState().setCalcError(RESTARTED);
}
