import type { Model } from '../../../common/document/documentTypes';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { caseCalcStatus } from '../../model/cases/caseCalcStatus';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { caseById } from '../../model/store/storeModelHelpers';
import { chosenEntries, type ScopeEntry } from '../particles/particleScope';
import type { ReadingRun } from '../particles/useParticleRead';
import { storeAnalysisResult } from '../run/storeAnalysisResult';
import type { OtherCases } from './otherCasesBatch';
import {
  type SensitivityCandidates,
  type SensitivityChoices,
  sensitivityCandidates,
  storedInputs,
} from './sensitivityCandidates';
import { readSensitivity, refsOf, reportSettingsOf, type SensitivityQuestion } from './sensitivityRequests';
import { DD_INPUT_LIMIT } from './sensitivityTexts';
import type {
  SensitivityAnalysis,
  SensitivityData,
  SensitivityReport,
  SensitivitySettings,
} from './sensitivityTypes';

export const presentAnalysis = (id: string) =>
  useModelStore.getState().model.analyses?.find((each) => each.id === id) as SensitivityAnalysis | undefined;

/** The automatic mode reads every node that can move the target. */
export function inputsOf(
  { mode, inputs }: SensitivityChoices,
  { eligible, scope }: SensitivityCandidates,
): ScopeEntry[] {
  return mode === 'auto' ? eligible : chosenEntries(eligible, inputs, scope.entryKey);
}

export function questionOf(
  model: Model,
  particle: boolean,
  choices: SensitivityChoices,
  usesParticles: boolean,
): SensitivityQuestion {
  const candidates = sensitivityCandidates(model, particle, choices);
  const inputs = inputsOf(choices, candidates);
  const refusal = refusalOf(choices, candidates, inputs, usesParticles);
  if (refusal) throw new Error(refusal);
  return { model, choices, candidates, inputs, usesParticles };
}

/** Why nothing can be run; empty when it can. */
export function refusalOf(
  { target, mode }: SensitivityChoices,
  { targetFixed }: SensitivityCandidates,
  inputs: readonly ScopeEntry[],
  usesParticles: boolean,
): string {
  if (!target) return 'Pick a target node first.';
  if (targetFixed)
    return 'The target is fixed to a single value in this case (by an observation or inference), so it has no sensitivity. Pick a target that varies, or a case that leaves it free.';
  if (!inputs.length)
    return mode === 'auto'
      ? 'No inputs can change the target given this case’s observations.'
      : 'No input nodes are available for this target in this case — every candidate is fixed by an observation or inference, or d-separated from the target.';
  if (!usesParticles && inputs.length > DD_INPUT_LIMIT)
    return `${inputs.length} input nodes selected — Dynamic Discretisation runs a separate computation per input, so this many is too slow. Narrow the selection (search, or Top 5 / Top 10), or use up to ${DD_INPUT_LIMIT}.`;
  return '';
}

export function isChanged(
  settings: SensitivitySettings,
  choices: SensitivityChoices,
  { scope }: SensitivityCandidates,
) {
  const { target, targetNetwork, mode, inputs, percentiles } = choices;
  const stored = storedInputs(settings, choices, scope);
  const otherInputs =
    mode === 'manual' && (stored.size !== inputs.size || [...inputs].some((key) => !stored.has(key)));
  const storedPercentiles = (settings.reportSettings?.percentiles ?? []).join();
  return (
    settings.targetNode !== target ||
    (settings.targetNetwork ?? targetNetwork) !== targetNetwork ||
    otherInputs ||
    storedPercentiles !== reportSettingsOf({ ...choices, percentiles }).percentiles.join()
  );
}

/** Answers false when the analysis did not take the result. */
export async function readAndStore(
  analysisId: string,
  question: SensitivityQuestion,
  run: ReadingRun,
): Promise<boolean> {
  const { report, engine, inputs } = await readSensitivity(question, run);
  const analysis = presentAnalysis(analysisId);
  if (!analysis) return false;
  const { choices, candidates, model } = question;
  const { caseId, target, targetNetwork, networkId, selCases, mode, topN, manualTopN, sample } = choices;
  const byCase = { ...keptReports(model, analysis, choices), [caseId]: report };
  const { wholeModel } = candidates.scope;
  const settings: SensitivitySettings = {
    targetNode: target,
    targetNetwork,
    sensitivityNodes: wholeModel || mode === 'auto' ? refsOf(inputs) : inputs.map(({ n }) => n.id),
    reportSettings: reportSettingsOf(choices),
    dataSetId: caseId,
    selCases,
    mode,
    topN,
    manualTopN,
    sample: sample || undefined,
  };
  const data: SensitivityData = { ...report, byCase };
  return run.store(analysisId, data, engine, {
    caseIds: Object.keys(byCase),
    settings: { ...settings },
    scope: {
      networkId,
      dataSetId: caseId,
      targetNode: target,
      scopeNetworkIds: wholeModel ? candidates.netIds : undefined,
    },
  });
}

interface OtherCasesRun {
  analysisId: string;
  /** The model of the case shown: all cases of a result come from one model. */
  model: Model;
  particle: boolean;
  usesParticles: boolean;
  choices: SensitivityChoices;
}

export function readOtherCases(
  others: OtherCases,
  { analysisId, model, particle, usesParticles, choices }: OtherCasesRun,
  caseIds: readonly string[],
) {
  return others.start(caseIds, async (caseId, run) => {
    const { caseCalcErrors } = useModelStore.getState();
    const status = caseCalcStatus(model, caseById(model, caseId), caseCalcErrors);
    if (usesParticles && status !== 'calculated') return false;
    const question = questionOf(model, particle, { ...choices, caseId, sample: false }, usesParticles);
    const { report } = await readSensitivity(question, run);
    throwIfCancelled(run.signal);
    const analysis = presentAnalysis(analysisId);
    if (!analysis) return true;
    const data = analysis.data as SensitivityData;
    const byCase = { ...data.byCase, [caseId]: report };
    const origin = { from: model, caseIds: Object.keys(byCase) };
    await storeAnalysisResult(analysisId, { ...data, byCase }, analysis.engine ?? 'tpx', origin);
    return true;
  });
}

/** The result of a case; an older result has one report, that of its own case. */
export function reportOfCase(
  { data, settings, scope }: SensitivityAnalysis,
  caseId: string,
): SensitivityReport | undefined {
  const stored = data as SensitivityData | undefined;
  if (stored?.byCase) return stored.byCase[caseId];
  return caseId === (settings?.dataSetId ?? scope.dataSetId) ? stored : undefined;
}

/** The reports of other cases that may stand beside a new one: of the same target, and not out of date. */
function keptReports(
  model: Model,
  analysis: SensitivityAnalysis,
  { target, targetNetwork }: SensitivityChoices,
): Record<string, SensitivityReport> {
  const { settings } = analysis;
  const isSame = settings.targetNode === target && settings.targetNetwork === targetNetwork;
  const { byCase = {} } = (analysis.data ?? {}) as SensitivityData;
  return isSame && !isAnalysisStale(model, analysis) ? byCase : {};
}
