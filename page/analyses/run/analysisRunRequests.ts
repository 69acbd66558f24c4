import { nextRequestNonce, useCommandRequests } from '../../widgets/commands/commandRequests';

/** What became of a run: `target` is the name of the target node, `tables` how many result tables there are. */
export type AnalysisRunAnswer =
  | { ok: true; target: string; sampled: boolean; tables: number }
  | { ok: false; target?: string; error: string };

/** How long a page may take to open. A run that it has begun may take any time. */
const CLAIM_WITHIN_MS = 8000;

const waiting = new Map<number, (answer: AnalysisRunAnswer) => void>();
const timers = new Map<number, ReturnType<typeof setTimeout>>();

/** Asks the page of the analysis, which may just be opening, to run it. */
export function requestAnalysisRun(id: string): Promise<AnalysisRunAnswer> {
  const nonce = nextRequestNonce();
  return new Promise((resolve) => {
    waiting.set(nonce, resolve);
    timers.set(
      nonce,
      setTimeout(() => giveUp(nonce), CLAIM_WITHIN_MS),
    );
    useCommandRequests.setState({ analysisRun: { id, nonce } });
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

function giveUp(nonce: number) {
  if (isPending(nonce)) useCommandRequests.setState({ analysisRun: null });
  settleAnalysisRun(nonce, { ok: false, error: 'The analysis page did not open, so it was not run.' });
}

function isPending(nonce: number) {
  return useCommandRequests.getState().analysisRun?.nonce === nonce;
}

function stopTimer(nonce: number) {
  clearTimeout(timers.get(nonce));
  timers.delete(nonce);
}
