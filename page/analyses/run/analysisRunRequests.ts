import { nextRequestNonce, useCommandRequests } from '../../widgets/commands/commandRequests';

/** What became of a run: `target` is the name of the target node, `tables` how many result tables there are. */
export type AnalysisRunAnswer =
  | { ok: true; target: string; sampled: boolean; tables: number }
  | { ok: false; target?: string; error: string };

/** How long a page may take to open. A run that it has begun may take any time. */
const CLAIM_WITHIN_MS = 8000;

const NOT_OPENED = 'The analysis page did not open, so it was not run.';
export const RUN_CANCELLED = 'It was cancelled.';

const waiting = new Map<number, (answer: AnalysisRunAnswer) => void>();
const timers = new Map<number, ReturnType<typeof setTimeout>>();

/** Asks the page of the analysis, which may just be opening, to run it. `stop` cancels the run. */
export function requestAnalysisRun(id: string, stop?: AbortSignal): Promise<AnalysisRunAnswer> {
  const nonce = nextRequestNonce();
  return new Promise((resolve) => {
    waiting.set(nonce, resolve);
    timers.set(
      nonce,
      setTimeout(() => withdraw(nonce, NOT_OPENED), CLAIM_WITHIN_MS),
    );
    useCommandRequests.setState({ analysisRun: { id, nonce, stop } });
    // A page that has taken the request sees to its run itself.
    stop?.addEventListener('abort', () => isPending(nonce) && withdraw(nonce, RUN_CANCELLED));
  });
}

/** The page takes the request, and then has to settle it. False when it came too late. */
export function claimAnalysisRun(nonce: number): boolean {
  if (!isPending(nonce)) return false;
  stopTimer(nonce);
  useCommandRequests.setState({ analysisRun: null });
  return true;
}

export function settleAnalysisRun(nonce: number, answer: AnalysisRunAnswer): void {
  stopTimer(nonce);
  waiting.get(nonce)?.(answer);
  waiting.delete(nonce);
}

function withdraw(nonce: number, error: string) {
  if (isPending(nonce)) useCommandRequests.setState({ analysisRun: null });
  settleAnalysisRun(nonce, { ok: false, error });
}

function isPending(nonce: number) {
  return useCommandRequests.getState().analysisRun?.nonce === nonce;
}

function stopTimer(nonce: number) {
  clearTimeout(timers.get(nonce));
  timers.delete(nonce);
}
