import { newUuid } from '../../../common/document/ids';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { cancelCalculation } from '../../engine/client/calculatePerCase';

let current = new AbortController();

/** Ends the run that computes stale analyses anew. What it has stored stays. */
export function cancelRecomputeAll(): void {
  current.abort();
}

/** Called by each such run as it starts. */
export function beginRecomputeAll(): AnalysisRun {
  current = new AbortController();
  const run = { signal: current.signal, calcId: newUuid() };
  run.signal.addEventListener('abort', () => void cancelCalculation(run.calcId));
  return run;
}
