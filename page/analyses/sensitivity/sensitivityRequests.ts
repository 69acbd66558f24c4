/*
 * Builds the engine requests for one sensitivity question and chooses the way it is answered.
 * Without particles there is one discretised request; with particles, the automatic mode asks
 * twice, first for a ranking and then for the full report, while the manual mode asks once and may
 * fall back to discretisation. Every request goes through configOf, and each answer carries the
 * engine used and the inputs in report order, which the caller stores together.
 */
import type { Model } from '../../../common/document/documentTypes';
import type {
  AnalysisConfig,
  AnalysisEngine,
  SensitivityFigures,
} from '../../../common/routes/analysisRouteTypes';
import type { SensitivityReport } from '../../../common/routes/sensitivityReportTypes';
import type { AnalysisRun } from '../../calculation/run/useAnalysisCancel';
import { runSensitivity } from '../../engine/routes/analysisRoutes';
import { runWithDdFallback } from '../blocks/ddFallback';
import type { NodeRef } from '../blocks/nodeRefs';
import { particleTrouble } from '../particles/particleReadiness';
import type { ScopeEntry } from '../particles/particleScope';
import { explainSensitivityError } from './explainSensitivityError';
import type { SensitivityCandidates, SensitivityChoices } from './sensitivityCandidates';
import { parsePercentiles, SENSITIVITY_SUMMARY_STATS } from './sensitivityTexts';
import type { CaseReport } from './sensitivityTypes';

const USUAL_PERCENTILES = [5, 25, 50, 75, 95];

/**
 * Text that holds no usable percentile falls back to the usual five: "abc" gives 5, 25, 50, 75,
 * 95, while "10, 200" gives just 10. isChanged compares the result of this function with the
 * stored settings, so a new figure must be added there too if it is to mark a result as changed.
 */
export function reportSettingsOf({ percentiles, clipFrom, clipTo }: SensitivityChoices) {
  const parsed = parsePercentiles(percentiles);
  return {
    summaryStats: SENSITIVITY_SUMMARY_STATS,
    percentiles: parsed.length ? parsed : USUAL_PERCENTILES,
    sensLowerPercentileValue: clipFrom,
    sensUpperPercentileValue: clipTo,
  } satisfies SensitivityFigures;
}

export interface SensitivityQuestion {
  model: Model;
  choices: SensitivityChoices;
  candidates: SensitivityCandidates;
  inputs: readonly ScopeEntry[];
  /** Read from the particles of the case; else calculated anew by discretisation. */
  usesParticles: boolean;
}

interface SensitivityAnswer {
  report: CaseReport;
  engine: AnalysisEngine;
  /** The inputs in the order of the report. */
  inputs: readonly ScopeEntry[];
}

/** Asks the engine what moves the target in the case shown. */
export async function readSensitivity(
  question: SensitivityQuestion,
  run: AnalysisRun,
): Promise<SensitivityAnswer> {
  const { choices, candidates, inputs, usesParticles } = question;
  // The order of these checks matters: the discretised way comes before the look at the mode, so
  // the ranking is asked of particles only.
  if (!usesParticles) return { report: await askDiscretised(question, run), engine: 'dd', inputs };
  if (choices.mode === 'auto') return rankedSensitivity(question, run);
  // Only a manual choice reaches this point. An error that isFatal accepts is one that
  // discretisation must not answer in place of particles, a cancelled run among them.
  const answer = await runWithDdFallback({
    particle: () => askParticles(question, run),
    dd: () => askDiscretised(question, run),
    // What a calculation repairs is repaired, and only particles span several networks.
    isFatal: (error) =>
      candidates.scope.wholeModel ||
      run.signal.aborted ||
      error.name === 'AbortError' ||
      !!particleTrouble(error),
    explain: explainSensitivityError,
  });
  return { ...answer, inputs };
}

/** Ranks all inputs by mutual information first, so that the charts keep one order. */
async function rankedSensitivity(
  question: SensitivityQuestion,
  run: AnalysisRun,
): Promise<SensitivityAnswer> {
  const ranking = await askParticles(question, run, { mutualInformationOnly: true });
  const rows = ranking.mutualInformation ?? [];
  // Turns the ranked rows back into scope entries, keeping the row order. A row without a network
  // is matched by node id alone and counts only if the match is unique: with node "a" in two
  // networks such a row finds two entries and is dropped.
  const ranked = rows.flatMap(({ sensitivityNode, sensitivityNetwork }) => {
    const found = question.inputs.filter(
      ({ n, netId }) => n.id === sensitivityNode && (!sensitivityNetwork || netId === sensitivityNetwork),
    );
    return found.length === 1 ? found : [];
  });
  // If no row could be matched, the second request reads all inputs in their first order instead
  // of none.
  const inputs = ranked.length ? ranked : question.inputs;
  const report = await askParticles({ ...question, inputs }, run);
  // The second report is the base of the answer, but the mutual information stays that of the
  // ranking. Drivers not covered are gathered from both requests, with repeated names removed by
  // the Set; the details are joined as they come.
  const [first, second] = [ranking.reportSummary, report.reportSummary];
  return {
    engine: 'tpx',
    inputs,
    report: {
      ...report,
      mutualInformation: rows,
      miEligibleCount: rows.length,
      reportSummary: {
        ...second,
        driversNotCovered: [
          ...new Set([...(first?.driversNotCovered ?? []), ...(second?.driversNotCovered ?? [])]),
        ],
        driversNotCoveredDetail: [
          ...(first?.driversNotCoveredDetail ?? []),
          ...(second?.driversNotCoveredDetail ?? []),
        ],
      },
    },
  };
}

function askParticles(
  question: SensitivityQuestion,
  { signal, calcId }: AnalysisRun,
  more: Partial<AnalysisConfig> = {},
): Promise<SensitivityReport> {
  const sample = question.choices.sample && { sample: true };
  // Later spreads win, so `more` can override anything before it. When no sample is asked,
  // `sample` is falsy and its spread adds no field at all.
  const config = { ...configOf(question), engine: 'tpx', calcId, ...sample, ...more };
  return runSensitivity(question.model, config, { signal });
}

/**
 * Sends neither `engine` nor `sample`, unlike the particle request.
 */
function askDiscretised(question: SensitivityQuestion, { signal, calcId }: AnalysisRun) {
  return runSensitivity(question.model, { ...configOf(question), calcId }, { signal });
}

/**
 * Node ids are enough within one network, but a whole-model question spans several, so there each
 * input is sent with its network and `targetNetwork` replaces `network`. Without a case id,
 * `dataSet` is left out.
 */
function configOf({ choices, candidates, inputs }: SensitivityQuestion): AnalysisConfig {
  const { networkId, targetNetwork, target, caseId } = choices;
  const { wholeModel } = candidates.scope;
  return {
    ...(wholeModel ? { targetNetwork } : { network: networkId }),
    targetNode: target,
    sensitivityNodes: wholeModel ? refsOf(inputs) : inputs.map(({ n }) => n.id),
    ...(caseId && { dataSet: caseId }),
    reportSettings: reportSettingsOf(choices),
  };
}

export function refsOf(inputs: readonly ScopeEntry[]): NodeRef[] {
  return inputs.map(({ n, netId }) => ({ node: n.id, network: netId }));
}
