/*
 * Repeats the last question of a sensitivity analysis on the current model, for its own case first
 * and then for the others. For each case `questionOf` rebuilds the choices and checks them, and
 * `sensitivityIn` picks the engine and sends the question. The reports are gathered by case id,
 * with that of the own case also at the top level of the data.
 */
import type { AnalysisConfig } from '../../../common/routes/analysisRouteTypes';
import type { SensitivityReport } from '../../../common/routes/sensitivityReportTypes';
import { wasCancelled } from '../../calculation/run/useAnalysisCancel';
import { runSensitivity } from '../../engine/routes/analysisRoutes';
import { runWithDdFallback } from '../blocks/ddFallback';
import type { Recomputed, RecomputeRun } from '../catalogue/analysisDefinition';
import { particleTrouble } from '../particles/particleReadiness';
import { chosenEntries, WHOLE_MODEL } from '../particles/particleScope';
import { placeOf } from '../recompute/readAnew';
import { explainSensitivityError } from './explainSensitivityError';
import { movedChoices, refusalOf, sensitivityCandidates, startChoices } from './sensitivityCandidates';
import { refsOf } from './sensitivityRequests';
import type { SensitivityAnalysis } from './sensitivityTypes';

/** Asks in each case of the analysis what its page asked last. */
export async function recomputeSensitivity(
  run: RecomputeRun,
  analysis: SensitivityAnalysis,
): Promise<Recomputed> {
  // The first id is the analysis's own case. It is read outside the `try` below, so its failure
  // ends the whole recomputation.
  const [own = '', ...others] = run.caseIds;
  const { report, engine } = await sensitivityIn(run, analysis, own);
  const before = analysis.data?.byCase ?? {};
  const byCase: Record<string, SensitivityReport> = { [own]: report };
  for (const caseId of others)
    try {
      byCase[caseId] = (await sensitivityIn(run, analysis, caseId)).report;
    } catch (error) {
      // A chosen case that had no report may go on without one.
      if (wasCancelled(run.signal, error)) throw error;
      // A case that had a report must not lose it silently, so its failure is passed on with the
      // case id in front. One without an earlier report is left out of `byCase` and so of
      // `caseIds`.
      if (before[caseId]) throw new Error(`${caseId}: ${(error as Error).message}`);
    }
  return { data: { ...report, byCase }, engine, caseIds: Object.keys(byCase) };
}

async function sensitivityIn(run: RecomputeRun, analysis: SensitivityAnalysis, caseId: string) {
  const { model, signal, calcId, engine } = run;
  const wholeModel = analysis.scope.networkId === WHOLE_MODEL;
  const request = { ...questionOf(run, analysis, caseId), ...placeOf(analysis.settings, caseId), calcId };
  const ask = (config: AnalysisConfig) => runSensitivity(model, config, { signal });
  // Discretisation runs directly for a single network. All else starts with particles, even where
  // the chosen engine is `dd` but the scope is the whole model.
  if (engine === 'dd' && !wholeModel) return { report: await ask(request), engine };
  return runWithDdFallback({
    particle: () => ask({ ...request, engine: 'tpx' }),
    dd: () => ask(request),
    // Only particles span several networks.
    isFatal: (error) => wholeModel || wasCancelled(signal, error) || !!particleTrouble(error),
    explain: explainSensitivityError,
  });
}

/**
 * Throws before the engine is asked if the target is gone or the choices are refused.
 */
function questionOf(
  { model, engine }: RecomputeRun,
  analysis: SensitivityAnalysis,
  caseId: string,
): AnalysisConfig {
  const { settings, scope } = analysis;
  const { targetNetwork = scope.networkId, targetNode = '', reportSettings } = settings;
  const wholeModel = scope.networkId === WHOLE_MODEL;
  // The network in which the target is looked up; a single-network scope ignores a stored target
  // network here.
  const home = wholeModel ? targetNetwork : scope.networkId;
  const place = { networkId: scope.networkId, targetNetwork, target: targetNode, caseId };
  const { mode = 'manual' } = settings;
  const particle = engine === 'tpx';
  const candidates = sensitivityCandidates(model, particle, place);
  const { eligible, scope: places } = candidates;
  if (!places.entriesFor([home]).some(({ n }) => n.id === targetNode))
    throw new Error('Its target is no longer in the model.');
  // There may be other inputs than at the last run.
  const inputs =
    mode === 'auto'
      ? eligible
      : chosenEntries(
          eligible,
          movedChoices(model, particle, startChoices(model, particle, analysis), { caseId, mode }).inputs,
          places.entryKey,
        );
  // The same check that the page's choices are put to, on the inputs as they are now, since a
  // changed model may have fixed the target or left no input.
  const refusal = refusalOf({ target: targetNode, mode }, candidates, inputs, particle);
  if (refusal) throw new Error(refusal);
  return {
    ...(wholeModel ? { targetNetwork } : { network: home }),
    targetNode,
    sensitivityNodes: refsOf(inputs),
    reportSettings,
  };
}
