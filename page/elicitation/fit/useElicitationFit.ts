import { useEffect, useRef, useState } from 'react';
import { formatSignificant } from '../../../common/document/stateIntervals';
import type { ElicitationFitRequest, NextQuestion } from '../../../common/routes/elicitationRouteTypes';
import {
  type AnswersFit,
  ElicitationUnavailableError,
  fitElicitation,
  nextElicitationQuestion,
} from './elicitationClient';

/** After this the page says that the fit is slow. */
const SLOW_FIT_MS = 30_000;
/** Edits that follow one another faster than this are fitted together. */
const QUIET_MS = 140;

export interface ElicitationFitState {
  /** The last fit that succeeded. */
  fit?: AnswersFit;
  /** The question whose answer would tell the most. */
  next?: NextQuestion;
  pending: boolean;
  error?: string;
  /** Why there is no fitter to ask. */
  unavailable?: string;
  /** What to know while a slow fit goes on. */
  slow?: string;
}

export type FitFunction = (request: ElicitationFitRequest, signal: AbortSignal) => Promise<AnswersFit>;

type Update = (change: (state: ElicitationFitState) => ElicitationFitState) => void;

/** Fits the answers anew whenever the request says something else. */
export function useElicitationFit(
  request: ElicitationFitRequest | undefined,
  quietMs = QUIET_MS,
  fitFunction: FitFunction = fitElicitation,
  slowMs = SLOW_FIT_MS,
): ElicitationFitState {
  const [state, setState] = useState<ElicitationFitState>({ pending: false });
  // The function reads the page's record and so is another one at each drawing.
  const latestFit = useRef(fitFunction);
  useEffect(() => {
    latestFit.current = fitFunction;
  });
  const text = request && JSON.stringify(request);
  useEffect(() => {
    const fit: FitFunction = (asked, signal) => latestFit.current(asked, signal);
    return startFit(text ? JSON.parse(text) : undefined, setState, { quietMs, fit, slowMs });
  }, [text, quietMs, slowMs]);
  return state;
}

/** Starts a fit after the quiet period. The returned function stops it, and nothing of it is heard any more. */
export function startFit(
  request: ElicitationFitRequest | undefined,
  update: Update,
  { quietMs = QUIET_MS, fit = fitElicitation as FitFunction, slowMs = SLOW_FIT_MS } = {},
): () => void {
  if (!request || !hasSomethingToFit(request)) {
    update(({ unavailable }) => ({ unavailable, pending: false }));
    return () => {};
  }
  update((state) => ({ ...state, pending: true, slow: undefined }));
  const abort = new AbortController();
  const start = setTimeout(() => runFit(request, update, abort.signal, fit, slowMs), quietMs);
  return () => {
    clearTimeout(start);
    abort.abort();
  };
}

/** Parts that always have one outcome make a table without any answer. */
function hasSomethingToFit({ answers, partitions = {} }: ElicitationFitRequest) {
  return answers.length > 0 || Object.values(partitions).some(({ fixed }) => fixed);
}

async function runFit(
  request: ElicitationFitRequest,
  updateAlways: Update,
  signal: AbortSignal,
  fitFunction: FitFunction,
  slowMs: number,
) {
  const update: Update = (change) => {
    if (!signal.aborted) updateAlways(change);
  };
  const slowTimer = setTimeout(
    () => update((state) => ({ ...state, pending: false, slow: slowFitNotice(slowMs, !!state.fit) })),
    slowMs,
  );
  try {
    const fit = await fitFunction(request, signal);
    update(({ next }) => ({ fit, next, pending: false }));
  } catch (error) {
    update((state) => afterFailure(state, error as Error));
    return;
  } finally {
    clearTimeout(slowTimer);
  }
  if (signal.aborted) return;
  const next = request.partitionBy?.length
    ? undefined
    : await nextElicitationQuestion(request, signal).catch(() => undefined);
  update((state) => ({ ...state, next }));
}

function afterFailure(state: ElicitationFitState, error: Error): ElicitationFitState {
  const { name, message } = error;
  // The engine was stopped under way, by nobody on this page.
  if (name === 'AbortError') return { ...state, pending: false, slow: undefined };
  if (error instanceof ElicitationUnavailableError) return { pending: false, unavailable: message };
  return { ...state, pending: false, error: message, slow: undefined };
}

function slowFitNotice(ms: number, isFitShown: boolean): string {
  const late = `The fit is taking longer than ${formatSignificant(ms / 1000, 4)} s;`;
  return isFitShown
    ? `${late} the last fit is shown, from the answers as they were before the latest change, and it can be used as the table. The new fit goes on and replaces it when it is done.`
    : `${late} nothing has been fitted yet. The answers are kept, and the table fills in when the fit is done.`;
}
