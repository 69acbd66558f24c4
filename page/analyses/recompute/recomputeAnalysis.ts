import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { AnalysisConfig } from '../../../common/routes/analysisRouteTypes';
import { type AnalysisRun, wasCancelled } from '../../calculation/run/useAnalysisCancel';
import {
  runBivariate,
  runDependency,
  runResponseSurface,
  runSensitivity,
} from '../../engine/routes/analysisRoutes';
import { analysisCaseId } from '../../model/store/analysisStaleness';
import { runWithDdFallback } from '../blocks/ddFallback';
import type { NodeRef } from '../list/analysisTexts';
import { particleTrouble } from '../particles/particleReadiness';
import { WHOLE_MODEL } from '../particles/particleScope';
import { readRiskFigures } from '../risk/riskRead';
import { explainSensitivityError } from '../sensitivity/explainSensitivityError';
import type { SensitivityData, SensitivityReport } from '../sensitivity/sensitivityTypes';
import { buildRecomputeRequest, presentNodes } from './recomputeRequest';
import { recomputeCases } from './recomputeRules';

/** `model` has the results of the cases that are read. */
export interface RecomputeRun extends AnalysisRun {
  model: Model;
}

/** A new result, in the form in which the page of its kind stores it. */
export interface Recomputed {
  data: unknown;
  engine: 'tpx' | 'dd';
  /** When it reads more than the analysis's own case. */
  caseIds?: string[];
}

type Recompute = (run: RecomputeRun, analysis: Analysis) => Promise<Recomputed>;

const RECOMPUTED: Record<string, Recompute> = {
  sensitivity: recomputeSensitivity,
  dependency: readParticles(runDependency),
  bivariate: readParticles(runBivariate),
  responseSurface: readParticles(runResponseSurface),
  async risk(run, analysis) {
    const nodes = presentNodes<NodeRef>(run.model, analysis.settings.selNodes);
    const caseIds = recomputeCases(run.model, analysis);
    const { report, engine } = await readRiskFigures(run, { nodes, caseIds });
    return { data: report, engine, caseIds };
  },
};

/** Whether analyses of the kind can be computed anew without their page. */
export function isRecomputableKind(kind: string): boolean {
  return Object.hasOwn(RECOMPUTED, kind);
}

/** Computes an analysis anew from its stored settings. Stores nothing. */
export async function recomputeAnalysis(run: RecomputeRun, analysis: Analysis): Promise<Recomputed> {
  if (!isRecomputableKind(analysis.kind)) throw new Error(`Cannot recompute a ${analysis.kind} analysis`);
  return RECOMPUTED[analysis.kind](run, analysis);
}

function readParticles(ask: typeof runBivariate): Recompute {
  return async ({ model, signal, calcId }, analysis) => {
    const request = buildRecomputeRequest(model, analysis, analysisCaseId(analysis));
    return { data: await ask(model, { ...request, calcId }, { signal }), engine: 'tpx' };
  };
}

async function recomputeSensitivity(run: RecomputeRun, analysis: Analysis): Promise<Recomputed> {
  const [own = '', ...others] = recomputeCases(run.model, analysis);
  const { report, engine } = await sensitivityIn(run, analysis, own);
  const before = (analysis.data as SensitivityData | undefined)?.byCase ?? {};
  const byCase: Record<string, SensitivityReport> = { [own]: report };
  for (const caseId of others)
    try {
      byCase[caseId] = (await sensitivityIn(run, analysis, caseId)).report;
    } catch (error) {
      // A chosen case that had no report may go on without one.
      if (wasCancelled(run.signal, error)) throw error;
      if (before[caseId]) throw new Error(`${caseId}: ${(error as Error).message}`);
    }
  return { data: { ...report, byCase }, engine, caseIds: Object.keys(byCase) };
}

async function sensitivityIn({ model, signal, calcId }: RecomputeRun, analysis: Analysis, caseId: string) {
  const ask = (config: AnalysisConfig) =>
    runSensitivity<SensitivityReport>(model, { ...config, calcId }, { signal });
  const request = buildRecomputeRequest(model, analysis, caseId);
  const { engine, ...discretised } = request;
  if (!engine) return { report: await ask(discretised), engine: 'dd' as const };
  return runWithDdFallback({
    particle: () => ask(request),
    dd: () => ask(discretised),
    // Only particles span several networks.
    isFatal: (error) =>
      analysis.scope.networkId === WHOLE_MODEL ||
      wasCancelled(signal, error) ||
      !!particleTrouble(error.message),
    explain: explainSensitivityError,
  });
}
