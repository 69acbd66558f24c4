/*
 * Keeps a progress label up while an engine answer is pending, polling by calculation id for the
 * fraction done, and passes the answer or its error on unchanged.
 */
import { dbnProgress } from '../../engine/routes/dbnRoutes';
import { useModelStore } from '../../model/store/modelStore';
import type { CaseRun } from './useCaseRuns';

const POLL_MS = 500;

export function caseLabel(caseId: string): string {
  return caseId ? `Calculating “${caseId}”…` : 'Calculating…';
}

/** Shows how far the engine is with a question that is asked in one case. */
export async function withEngineProgress<Answer>(
  { caseId, calcId, signal }: Pick<CaseRun, 'caseId' | 'calcId' | 'signal'>,
  answer: Promise<Answer>,
): Promise<Answer> {
  const { setCalcProgress } = useModelStore.getState();
  // Clearing the timer does not stop a poll already under way; without this flag its late reply
  // would bring the progress back after it was cleared.
  let ended = false;
  const show = (current = 0) =>
    !ended && !signal.aborted && setCalcProgress({ label: caseLabel(caseId), current, total: 1 });
  show();
  const timer = setInterval(() => {
    // A failed poll is swallowed, so the last fraction stays and the answer is unaffected.
    dbnProgress(calcId, signal).then(
      ({ fraction }) => show(fraction),
      () => {},
    );
  }, POLL_MS);
  try {
    return await answer;
  } finally {
    ended = true;
    clearInterval(timer);
    if (!signal.aborted) setCalcProgress(null);
  }
}
