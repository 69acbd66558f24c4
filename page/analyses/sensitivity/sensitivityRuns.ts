/*
 * Turns the page's choices into a checked question, runs it and stores the answer in the analysis.
 * readAndStore writes the settings, the scope and the report of the case shown; readOtherCases is
 * meant to follow it and adds further cases to `byCase` one report at a time. Both look the
 * analysis up again in the model store after the engine has answered, because it may have changed
 * during the wait. The remaining functions decide which reports still hold and whether the choices
 * differ from those last run.
 */
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { SensitivityFigures } from '../../../common/routes/analysisRouteTypes';
import { throwIfCancelled } from '../../engine/client/calculateStream';
import { caseCalcStatus } from '../../model/cases/caseCalcStatus';
import { caseById } from '../../model/document/modelLookUps';
import { analysisCaseId, isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { chosenEntries, type ScopeEntry } from '../particles/particleScope';
import { isSameSet } from '../particles/useParticlePage';
import type { ReadingRun } from '../particles/useParticleRead';
import { storeAnalysisResult } from '../run/storeAnalysisResult';
import type { OtherCases } from './otherCasesBatch';
import {
  movedChoices,
  refusalOf,
  type SensitivityCandidates,
  type SensitivityChoices,
  sensitivityCandidates,
  storedInputs,
} from './sensitivityCandidates';
import { readSensitivity, refsOf, reportSettingsOf, type SensitivityQuestion } from './sensitivityRequests';
import type {
  CaseReport,
  SensitivityAnalysis,
  SensitivityData,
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

/**
 * Throws the refusal as an error, so a question that is returned has passed refusalOf. Candidates
 * are worked out from the model given here, which may be newer than the one the page last drew.
 */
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

/** Whether a run would now ask something else than the last one did. */
export function isChanged(
  model: Model,
  particle: boolean,
  { settings, scope: { networkId } }: Pick<SensitivityAnalysis, 'settings' | 'scope'>,
  choices: SensitivityChoices,
  candidates: SensitivityCandidates,
) {
  const { target, targetNetwork, mode, caseId } = choices;
  const { scope } = candidates;
  // The choices as they were at the last run, as far as the settings tell; whatever was not stored
  // is taken from the current choices and so cannot count as a change.
  const last = {
    ...choices,
    caseId: settings.dataSetId ?? caseId,
    inputs: storedInputs(settings, choices, scope),
  };
  // Compares the entries a run would really read, by key and as sets, so the order in which inputs
  // were picked makes no difference.
  const readOf = (inputs: ReadonlySet<string>) =>
    new Set(inputsOf({ ...choices, inputs }, candidates).map(scope.entryKey));
  // Flattens the figures into one text for comparison: percentiles 5 and 50 with no clipping
  // stored give "5,50,0,100". The defaults let settings without clip values equal a choice of 0 to
  // 100.
  const figures = ({
    percentiles = [],
    sensLowerPercentileValue: from = 0,
    sensUpperPercentileValue: to = 100,
  }: SensitivityFigures = {}) => [percentiles, from, to].join();
  // The last inputs are first moved to the case shown, so both sides are judged by the same
  // candidates. In automatic mode the inputs are not compared; only a last run in manual mode
  // counts as a change.
  return (
    networkId !== choices.networkId ||
    settings.targetNode !== target ||
    (settings.targetNetwork ?? targetNetwork) !== targetNetwork ||
    // The automatic mode reads all inputs, in whichever way they were read last.
    (mode === 'manual'
      ? !isSameSet(readOf(movedChoices(model, particle, last, { caseId }).inputs), readOf(choices.inputs))
      : settings.mode === 'manual') ||
    figures(settings.reportSettings) !== figures(reportSettingsOf(choices))
  );
}

export async function readAndStore(
  analysisId: string,
  question: SensitivityQuestion,
  run: ReadingRun,
): Promise<void> {
  const { report, engine, inputs } = await readSensitivity(question, run);
  // Looked up after the await, so reports are merged into the analysis as it is now and not as it
  // was when the run began.
  const analysis = presentAnalysis(analysisId);
  const { choices, candidates, model } = question;
  const { caseId, target, targetNetwork, networkId, selCases, mode, topN, manualTopN, sample } = choices;
  // The new report is spread last and replaces an older one of the same case: with A and B kept
  // and B run again, A stays and B is new.
  const byCase = { ...(analysis && keptReports(model, analysis, choices)), [caseId]: report };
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
  // The report is stored twice on purpose of access: at the top level as the case last run, and
  // under its case id in `byCase`. reportOfCase reads the second whenever it exists.
  const data: SensitivityData = { ...report, byCase };
  await run.store(analysisId, data, engine, {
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

/**
 * Each case gets its own question and is stored as soon as it is read, so cases finished before a
 * cancellation remain. A case whose particles are needed but not calculated returns false without
 * asking the engine.
 */
export function readOtherCases(
  others: OtherCases,
  { analysisId, model, particle, usesParticles, choices }: OtherCasesRun,
  caseIds: readonly string[],
) {
  return others.start(caseIds, async (caseId, run) => {
    // Read inside the callback, so each case sees the calculation errors as they stand when its
    // turn comes.
    const { caseCalcErrors } = useModelStore.getState();
    const status = caseCalcStatus(model, caseById(model, caseId), caseCalcErrors);
    if (usesParticles && status !== 'calculated') return false;
    // What can't matter in the case shown may matter in this one: where all inputs are chosen, these are its own.
    const { inputs } = movedChoices(model, particle, choices, { caseId });
    // Draws from exact laws are switched off here, whatever was chosen for the case shown. A
    // refusal for this case throws from questionOf before any request is made.
    const question = questionOf(
      model,
      particle,
      { ...choices, caseId, inputs, sample: false },
      usesParticles,
    );
    const { report } = await readSensitivity(question, run);
    // Must stand before the store: a run cancelled while the answer was on its way would otherwise
    // still write its report.
    throwIfCancelled(run.signal);
    const analysis = presentAnalysis(analysisId);
    // The analysis was removed during the wait, so there is nothing to store into.
    if (!analysis) return true;
    const byCase = { ...analysis.data?.byCase, [caseId]: report };
    const origin = { from: model, caseIds: Object.keys(byCase) };
    // Only `byCase` grows. The top-level report, the settings and the engine remain those of the
    // case shown.
    await storeAnalysisResult(analysisId, { ...analysis.data, byCase }, analysis.engine ?? 'tpx', origin);
    return true;
  });
}

/** The result of a case; an older result has one report, that of its own case. */
export function reportOfCase(
  { data, settings, scope }: SensitivityAnalysis,
  caseId: string,
): CaseReport | undefined {
  if (data?.byCase) return entryOf(data.byCase, caseId);
  // A single report answers only for the case it was made for; asking for another case gives
  // undefined and not the wrong figures.
  return caseId === (settings?.dataSetId ?? scope.dataSetId) ? data : undefined;
}

/** The reports of other cases that may stand beside a new one: of the same target, and not out of date. */
function keptReports(
  model: Model,
  analysis: SensitivityAnalysis,
  { target, targetNetwork }: SensitivityChoices,
): Record<string, CaseReport> {
  const { settings } = analysis;
  const isSame = settings.targetNode === target && settings.targetNetwork === targetNetwork;
  // One rule for all reports together: another target or a stale analysis drops every one, so old
  // and new figures never stand side by side.
  if (!isSame || isAnalysisStale(model, analysis)) return {};
  const ownCase = analysisCaseId(analysis);
  const own = ownCase && reportOfCase(analysis, ownCase);
  // A result without `byCase` is brought into that form here, with its one report filed under its
  // own case.
  return analysis.data?.byCase ?? (own ? { [ownCase]: own } : {});
}
