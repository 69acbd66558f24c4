import { useEffect, useRef, useState } from 'react';
import { newUuid } from '../../../common/document/ids';
import { cancelCalculation } from '../../engine/client/calculatePerCase';

const ASK_AGAIN_MS = 1000;
const PATIENCE_MS = 20_000;

/** What goes with every request of a run, so that the engine can be told to stop just this work. */
export interface AnalysisRun {
  signal: AbortSignal;
  calcId: string;
}

interface AnalysisCancel {
  begin(): AnalysisRun;
  /** For a run that was not cancelled; a cancel ends its own. */
  end(): void;
  cancel(): void;
  running: boolean;
  cancelling: boolean;
  /** The last run was cancelled. */
  cancelled: boolean;
  wasCancelled(signal: AbortSignal, error: unknown): boolean;
}

interface CurrentRun {
  controller: AbortController;
  calcId: string;
  cancelling: boolean;
}

export function wasCancelled(signal: AbortSignal, error: unknown): boolean {
  return signal.aborted || (error as Error | null)?.name === 'AbortError';
}

/** The cancel button of a page that runs something on the engine. `onCancelled` is called once a cancel has ended. */
export function useAnalysisCancel(onCancelled?: () => void): AnalysisCancel {
  const current = useRef<CurrentRun>(undefined);
  const finish = useRef(onCancelled);
  useEffect(() => {
    finish.current = onCancelled;
  });
  const [state, setState] = useState({ running: false, cancelling: false, cancelled: false });
  const [actions] = useState(() => ({
    wasCancelled,
    begin(): AnalysisRun {
      const run = { controller: new AbortController(), calcId: newUuid(), cancelling: false };
      current.current = run;
      setState({ running: true, cancelling: false, cancelled: false });
      return { signal: run.controller.signal, calcId: run.calcId };
    },
    end() {
      current.current = undefined;
      setState((before) => ({ ...before, running: false }));
    },
    async cancel() {
      const run = current.current;
      if (!run || run.cancelling) return;
      run.cancelling = true;
      setState((before) => ({ ...before, cancelling: true }));
      run.controller.abort();
      await engineStopped(run.calcId);
      if (current.current === run) current.current = undefined;
      setState({ running: false, cancelling: false, cancelled: true });
      finish.current?.();
    },
  }));
  return { ...state, ...actions };
}

/** Asks until the engine has stopped the calculation, or for as long as it is worth waiting. */
async function engineStopped(calcId: string): Promise<void> {
  const deadline = performance.now() + PATIENCE_MS;
  for (;;) {
    const { requested, stopped } = await cancelCalculation(calcId);
    if (stopped || !requested || performance.now() > deadline) return;
    await new Promise((resolve) => setTimeout(resolve, ASK_AGAIN_MS));
  }
}
