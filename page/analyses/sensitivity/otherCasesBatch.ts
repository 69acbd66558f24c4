/*
 * Works through a list of cases one at a time and keeps a status for each that isn't done. A new
 * `start` aborts the batch before it, and so does leaving the page. The abort signal of a batch
 * ends its loop and also cancels the calculation that is under way.
 */
import { useEffect, useRef, useState } from 'react';
import { newUuid } from '../../../common/document/ids';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { cancelCalculation } from '../../engine/client/calculatePerCase';

type OtherCaseStatus = 'queued' | 'running' | 'notCalculated' | 'failed' | 'cancelled';

export interface OtherCases {
  /** By case id; a case that is done has none. */
  statuses: Record<string, OtherCaseStatus>;
  /**
   * Derived from the statuses: true while a case is queued or running.
   */
  isRunning: boolean;
  /** `read` answers false for a case that has to be calculated first. */
  start(
    caseIds: readonly string[],
    read: (caseId: string, run: AnalysisRun) => Promise<boolean>,
  ): Promise<void>;
  cancel(): void;
}

/** Reads the further cases of an analysis one after another, behind the page. */
export function useOtherCases(): OtherCases {
  const [statuses, setStatuses] = useState<Record<string, OtherCaseStatus>>({});
  const current = useRef<AbortController>(undefined);
  useEffect(() => () => current.current?.abort(), []);
  // Created once, so both functions stay the same between renders; they use just the ref and the
  // state setter, which don't change either.
  const [actions] = useState(() => ({
    cancel: () => current.current?.abort(),
    async start(caseIds: readonly string[], read: Parameters<OtherCases['start']>[1]) {
      current.current?.abort();
      const controller = new AbortController();
      current.current = controller;
      const { signal } = controller;
      const left = new Map<string, OtherCaseStatus>(caseIds.map((id) => [id, 'queued']));
      // A batch that has been replaced may still be ending; it must not write over the statuses of
      // its successor.
      const show = () => current.current === controller && setStatuses(Object.fromEntries(left));
      for (const caseId of caseIds) {
        if (signal.aborted) break;
        left.set(caseId, 'running');
        show();
        const end = await readCase(signal, (run) => read(caseId, run));
        if (end) left.set(caseId, end);
        else left.delete(caseId);
      }
      // After an abort the loop leaves cases that never began; without this they would stay queued
      // and `isRunning` would stay true.
      for (const [id, status] of left)
        if (status === 'queued' || status === 'running') left.set(id, 'cancelled');
      show();
    },
  }));
  const isRunning = Object.values(statuses).some((status) => status === 'queued' || status === 'running');
  return { statuses, isRunning, ...actions };
}

/** Answers nothing for a case that was read. */
async function readCase(
  signal: AbortSignal,
  read: (run: AnalysisRun) => Promise<boolean>,
): Promise<OtherCaseStatus | undefined> {
  // Each case has an id of its own, so an abort cancels this calculation and no other.
  const calcId = newUuid();
  const stop = () => void cancelCalculation(calcId);
  signal.addEventListener('abort', stop);
  try {
    return (await read({ signal, calcId })) ? undefined : 'notCalculated';
  } catch (error) {
    // An abort usually makes the read throw, which is no failure of the case.
    if (signal.aborted) return 'cancelled';
    console.warn('[sensitivity] a further case failed', error);
    return 'failed';
  } finally {
    signal.removeEventListener('abort', stop);
  }
}
