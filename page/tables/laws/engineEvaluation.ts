/*
 * Asks the engine for figures of a law once its inputs have stopped changing, and turns the answer
 * into state for components. Subject and requests are first written as one JSON text, which serves
 * as effect dependency, as label of the held answer and as the source of the question itself. The
 * curve hook builds on the same path and reshapes the answer into points for charts.
 */
import { useEffect, useState } from 'react';
import type {
  EvaluatedCurve,
  EvaluationRequests,
  EvaluationResults,
  EvaluationSubject,
} from '../../../common/routes/analysisRouteTypes';
import { evaluateLaw } from '../../engine/routes/evaluateRoute';

/** So long must the inputs rest before the engine is asked. */
const ENGINE_EVALUATE_DELAY_MS = 250;

export type EvaluationState =
  | { status: 'idle' | 'pending' | 'unavailable' }
  | { status: 'done'; results: EvaluationResults }
  | { status: 'error'; message: string };

type Subject = EvaluationSubject | null | undefined;

/** The engine's figures of a law or result, always for just these inputs. */
export function useEngineEvaluate(
  subject: Subject,
  requests: EvaluationRequests | null | undefined,
): EvaluationState {
  // Compared as text, so callers may pass new objects on each render without asking again, as long
  // as the contents are equal.
  const key = evaluationKey(subject, requests);
  const [held, setHeld] = useState<{ key: string; state: EvaluationState }>();
  useEffect(() => (key === null ? undefined : evaluateLater(key, (state) => setHeld({ key, state }))), [key]);
  if (key === null) return { status: 'idle' };
  // After a change the held state still belongs to the old key, so it counts as pending until the
  // new answer comes.
  return held?.key === key ? held.state : { status: 'pending' };
}

/** The text of what is asked; null when nothing is. */
export function evaluationKey(
  subject: Subject,
  requests: EvaluationRequests | null | undefined,
): string | null {
  // An empty list asks for nothing: { exceed: [] } gives null, while { cdf: [0] } counts by its
  // length of 1.
  const asks = Object.values(requests ?? {}).some((each) => (Array.isArray(each) ? each.length : each));
  return subject && asks ? JSON.stringify([subject, requests]) : null;
}

/** Asks after the inputs have rested; the answer is a function that forgets the question. */
export function evaluateLater(key: string, show: (state: EvaluationState) => void): () => void {
  // Clearing the timer stops only a question that is not yet sent. This flag drops the answer of
  // one already under way.
  let current = true;
  const timer = setTimeout(async () => {
    const [subject, requests] = JSON.parse(key) as [EvaluationSubject, EvaluationRequests];
    const state = await evaluateLaw(subject, requests).then(
      (results): EvaluationState => ({ status: 'done', results }),
      (error): EvaluationState =>
        error.unavailable ? { status: 'unavailable' } : { status: 'error', message: error.message },
    );
    if (current) show(state);
  }, ENGINE_EVALUATE_DELAY_MS);
  return () => {
    current = false;
    clearTimeout(timer);
  };
}

/** A law's curve as charts draw it. */
export interface LawCurveSeries {
  kind: 'discrete' | 'continuous';
  points: { x: number; y: number }[];
}

interface LawCurveState {
  status: EvaluationState['status'];
  series: LawCurveSeries | null;
  /** As the engine gave it. */
  curve?: EvaluatedCurve;
  message?: string;
}

export function useLawCurve(
  subject: Subject,
  range: 'auto' | readonly [number, number] = 'auto',
  points = 200,
  scale?: 'log',
): LawCurveState {
  const curve = { points, range, ...(scale && { scale }) };
  return lawCurveState(useEngineEvaluate(subject, subject ? { curve } : null));
}

export function lawCurveState(state: EvaluationState): LawCurveState {
  const { status } = state;
  if (status === 'unavailable')
    return { status, series: null, message: 'Needs the current engine to draw this shape.' };
  if (status === 'error') return { status, series: null, message: state.message };
  const curve = status === 'done' ? state.results.curve : undefined;
  // A curve without points keeps its status, even done, but has no series, so charts need to check
  // the series.
  if (!curve?.points.length) return { status, series: null };
  const kind = curve.kind === 'pmf' ? 'discrete' : 'continuous';
  return { status, curve, series: { kind, points: curve.points.map(([x, y]) => ({ x, y })) } };
}
