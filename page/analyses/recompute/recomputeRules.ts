import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import type { AnalysisEngine } from '../../../common/routes/analysisRouteTypes';
import { caseById } from '../../model/document/modelLookUps';
import { analysisCaseId } from '../../model/store/analysisStaleness';
import type { FallbackReport } from '../blocks/ddFallback';
import { analysisDefinition } from '../catalogue/analysisKinds';

/** The engine of the next result. Where discretisation only stood in, the particle engine is asked again. */
export function recomputeEngine({ kind, engine, data }: Analysis): AnalysisEngine {
  const stoodIn = !!(data as FallbackReport | undefined)?.fallback;
  return engine === 'dd' && !stoodIn && analysisDefinition(kind)?.engines?.dd ? 'dd' : 'tpx';
}

/** Whether its next result is read from the results of its cases, which are then calculated first. */
export function readsResults(analysis: Analysis): boolean {
  const { engines = { tpx: 'results' } } = analysisDefinition(analysis.kind) ?? {};
  return engines[recomputeEngine(analysis)] === 'results';
}

/** The analyses by case and engine, in the order of the first of each. A group shares one calculation. */
export function recomputeGroups(analyses: readonly Analysis[]): Analysis[][] {
  const groups = new Map<string, Analysis[]>();
  for (const analysis of analyses) {
    const key = `${analysisCaseId(analysis) ?? ''}\0${recomputeEngine(analysis)}`;
    groups.set(key, [...(groups.get(key) ?? []), analysis]);
  }
  return [...groups.values()];
}

/** The cases that an analysis reads, its own first: those chosen on its page and those of its result. */
export function recomputeCases(model: Model, analysis: Analysis): string[] {
  const { byCase = {}, cases = [] } = (analysis.data ?? {}) as {
    byCase?: Record<string, unknown>;
    cases?: { caseId: string }[];
  };
  const chosen = (analysis.settings.selCases ?? []) as string[];
  const ids = [
    analysisCaseId(analysis),
    ...chosen,
    ...Object.keys(byCase),
    ...cases.map((each) => each.caseId),
  ];
  return [...new Set(ids)].filter((id): id is string => !!caseById(model, id));
}
