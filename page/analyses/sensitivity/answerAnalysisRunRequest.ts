/*
 * Answers a request for a sensitivity run with the target's name and the number of tables, or with
 * an error in words. A missing target or missing inputs end it before anything runs. Otherwise it
 * runs once, and a second time with samples where the first run gave no tables but offered
 * sampling.
 */
import { type AnalysisRunAnswer, RUN_CANCELLED } from '../run/analysisRunRequests';
import type { SensitivityCandidates } from './sensitivityCandidates';
import { presentAnalysis, reportOfCase } from './sensitivityRuns';
import type { SensitivityAnalysis } from './sensitivityTypes';

interface AskedRun {
  analysis: SensitivityAnalysis;
  caseId: string;
  candidates: SensitivityCandidates;
  target: string;
  hasInputs: boolean;
  runNow(sample?: boolean): Promise<boolean>;
  /** Why the last run failed. */
  failure: { current: string };
}

/** Runs the analysis for a request from outside the page. */
export async function answerAnalysisRunRequest(asked: AskedRun): Promise<AnalysisRunAnswer> {
  const { analysis, caseId, candidates, target: id, hasInputs, runNow, failure } = asked;
  if (!id)
    return {
      ok: false,
      error: 'No node can be the target in this case: every node is fixed by an observation or inference.',
    };
  const target = candidates.targets.find(({ n }) => n.id === id)?.n.name || id;
  if (!hasInputs) return { ok: false, target, error: 'No input nodes can change the target in this case.' };
  // Looked up anew at each call, so that it finds the report of the run that has just ended and
  // not an earlier one.
  const resultOf = () => reportOfCase(presentAnalysis(analysis.id) ?? analysis, caseId);
  let done = await runNow();
  const sampled =
    done &&
    !resultOf()?.tables?.length &&
    !!resultOf()?.noExactJoint?.some(({ offer }) => offer === 'sampled');
  if (sampled) done = await runNow(true);
  // A run that ended without a reason in `failure` counts as cancelled.
  if (!done) return { ok: false, target, error: failure.current || RUN_CANCELLED };
  return { ok: true, target, sampled, tables: resultOf()?.tables?.length ?? 0 };
}
