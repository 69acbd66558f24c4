import type { Analysis } from '../../../common/document/analysisTypes';
import type { Recomputed, RecomputeRun } from '../catalogue/analysisDefinition';
import { analysisDefinition } from '../catalogue/analysisKinds';
import { recomputeCases, recomputeEngine } from './recomputeRules';

/** Whether analyses of the kind can be computed anew without their page. */
export function isRecomputableKind(kind: string): boolean {
  return !!analysisDefinition(kind)?.recompute;
}

/** Computes an analysis anew from its stored settings. Stores nothing. */
export async function recomputeAnalysis(
  run: Omit<RecomputeRun, 'engine' | 'caseIds'>,
  analysis: Analysis,
): Promise<Recomputed> {
  const definition = analysisDefinition(analysis.kind);
  if (!definition?.recompute) throw new Error(`Cannot recompute a ${analysis.kind} analysis`);
  const engine = recomputeEngine(analysis);
  return definition.recompute({ ...run, engine, caseIds: recomputeCases(run.model, analysis) }, analysis);
}
