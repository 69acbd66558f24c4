import { createContext, useContext, useEffect, useState } from 'react';
import { create } from 'zustand';
import { entryOf } from '../../../common/document/entryOf';
import { newUuid } from '../../../common/document/ids';
import { cancelCalculation } from '../../engine/client/calculatePerCase';

const ASK_AGAIN_MS = 1000;
const PATIENCE_MS = 20_000;

/** What goes with every request of a run, so that the engine can be told to stop just this work. */
export interface AnalysisRun {
  signal: AbortSignal;
  calcId: string;
}

interface RunState<Told> {
  running: boolean;
  cancelling: boolean;
  /** The last run was cancelled. */
  cancelled: boolean;
  /** What the page says of the last run, besides. */
  told: Partial<Told>;
}

interface AnalysisCancel<Told> extends RunState<Told> {
  begin(): AnalysisRun;
  /** For a run that was not cancelled; a cancel ends its own. */
  end(): void;
  cancel(): void;
  tell(told: Partial<Told>): void;
  wasCancelled(signal: AbortSignal, error: unknown): boolean;
}

interface CurrentRun {
  controller: AbortController;
  calcId: string;
  cancelling: boolean;
}

const IDLE: RunState<object> = { running: false, cancelling: false, cancelled: false, told: {} };

/** By page. A run goes on when its page is closed, and the page shows it when it is opened again. */
const useRuns = create<Record<string, RunState<object>>>(() => ({}));
const currentRuns = new Map<string, CurrentRun>();

function change(page: string, part: Partial<RunState<object>>) {
  useRuns.setState((runs) => ({ [page]: { ...(entryOf(runs, page) ?? IDLE), ...part } }));
}

/** The id of the analysis whose page this is. */
export const AnalysisOfPage = createContext('');

export function wasCancelled(signal: AbortSignal, error: unknown): boolean {
  return signal.aborted || (error as Error | null)?.name === 'AbortError';
}

/**
 * The cancel button of a page that runs something on the engine. `onCancelled` is called once a cancel has ended.
 * `part` names what runs, where a page runs several things.
 */
export function useAnalysisCancel<Told extends object>(
  onCancelled: () => void,
  part = '',
): AnalysisCancel<Told> {
  const page = `${useContext(AnalysisOfPage)}/${part}`;
  const state = useRuns((runs) => entryOf(runs, page) ?? IDLE) as RunState<Told>;
  useEffect(
    () => () => {
      // How the last run ended is told once.
      if (!currentRuns.has(page)) useRuns.setState(({ [page]: _, ...others }) => others, true);
    },
    [page],
  );
  return {
    ...state,
    wasCancelled,
    begin() {
      const run = { controller: new AbortController(), calcId: newUuid(), cancelling: false };
      currentRuns.set(page, run);
      change(page, { running: true, cancelling: false, cancelled: false });
      return { signal: run.controller.signal, calcId: run.calcId };
    },
    end() {
      currentRuns.delete(page);
      change(page, { running: false });
    },
    tell: (told) => change(page, { told: { ...useRuns.getState()[page]?.told, ...told } }),
    async cancel() {
      const run = currentRuns.get(page);
      if (!run || run.cancelling) return;
      run.cancelling = true;
      change(page, { cancelling: true });
      run.controller.abort();
      await engineStopped(run.calcId);
      if (currentRuns.get(page) === run) currentRuns.delete(page);
      change(page, { running: false, cancelling: false, cancelled: true });
      onCancelled();
    },
  };
}

/**
 * Changes when a run that was begun on an earlier page of the analysis has stored its result. The page then starts
 * anew, with the choices of that result.
 */
export function useEarlierRun({ id, computedAt }: { id: string; computedAt?: string }): number {
  const running = useRuns((runs) =>
    Object.entries(runs).some(([page, state]) => state.running && page.startsWith(`${id}/`)),
  );
  const [before, setBefore] = useState(running ? { computedAt } : undefined);
  const [starts, setStarts] = useState(0);
  useEffect(() => {
    if (!before) return;
    const isStored = before.computedAt !== computedAt;
    if (isStored) setStarts((count) => count + 1);
    if (isStored || !running) setBefore(undefined);
  }, [before, computedAt, running]);
  return starts;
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
