import type { Case, Model } from '../../../common/document/documentTypes';
import { isCombineAll, modelDefaultEngine } from '../../../common/document/engineChoice';
import type { NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import { calculationContext, calculationSettingsText } from './calculationContext';
import {
  calculationInputs,
  type FingerprintsByNetwork,
  sameNetworks,
  sameObservations,
} from './fingerprints';

/** "dd", the particle engine, or the particle engine with every network joined. */
export type EngineMode = 'dd' | 'tpx' | 'tpx+';

export const ENGINE_MODES: readonly EngineMode[] = ['dd', 'tpx', 'tpx+'];

/** The results of a case in an engine mode that is not shown, and what they were calculated from. */
export interface ParkedResults {
  results: NodeResult[];
  ess?: number;
  diagnostics?: Record<string, NetworkDiagnostics>;
  fp: FingerprintsByNetwork;
  obs: FingerprintsByNetwork;
  /** Links, settings and interventions; files leave it out. */
  context: string;
}

/** "<case id>::<engine mode>" → results. */
export type EngineResultCache = Record<string, ParkedResults>;

export function parkingKey(caseId: string, mode: EngineMode): string {
  return `${caseId}::${mode}`;
}

/** `particle` says whether the particle engine is the model's default. */
export function engineModeOf(model: Model, particle: boolean): EngineMode {
  if (!particle) return 'dd';
  return isCombineAll(model) ? 'tpx+' : 'tpx';
}

/** Results may only be brought into a model that is calculated in the same way. */
export function wayOfCalculation(model: Model): string {
  const mode = engineModeOf(model, modelDefaultEngine(model) === 'particle');
  return `${mode} ${calculationSettingsText(model)}`;
}

/** The mode of the results that a case shows. */
export function shownModeOf(model: Model, { engine }: Case, current: EngineMode): EngineMode {
  return engine ? engineModeOf(model, engine === 'particle') : current;
}

/** A case's shown results, to be kept while another mode is shown. */
export function parkedResults(model: Model, { id, results, ess, diagnostics }: Case): ParkedResults {
  return {
    results,
    ess,
    diagnostics,
    ...calculationInputs(model, id),
    context: calculationContext(model, id),
  };
}

/** Whether the results still are what the model would calculate. */
export function parkedResultsFit(model: Model, caseId: string, { fp, obs, context }: ParkedResults): boolean {
  return (
    context === calculationContext(model, caseId) &&
    sameNetworks(model, fp) &&
    sameObservations(model, caseId, obs)
  );
}

/** The case with the results of another mode; without any, it shows none. */
export function withParkedResults(each: Case, parked: ParkedResults | undefined, mode: EngineMode): Case {
  const { engine, ess, diagnostics, arcStrengths, ...rest } = each;
  if (!parked) return { ...rest, results: [] };
  return {
    ...rest,
    results: parked.results,
    ...(parked.ess !== undefined && { ess: parked.ess }),
    ...(parked.diagnostics && { diagnostics: parked.diagnostics }),
    engine: mode === 'dd' ? 'dd' : 'particle',
  };
}

/**
 * Takes the results per engine mode, which only files keep in the cases, out of them and into the cache.
 * They count as calculated from the model as it is.
 */
export function takeOutEngineResults(
  model: Model,
  cache: EngineResultCache,
): { model: Model; cache: EngineResultCache } {
  if (!model.dataSets.some((each) => each.engineResults)) return { model, cache };
  const filled = { ...cache };
  const dataSets = model.dataSets.map(({ engineResults, ...each }) => {
    for (const mode of ENGINE_MODES) {
      const saved = engineResults?.[mode] as Partial<ParkedResults> | undefined;
      if (!saved?.results?.length) continue;
      const now = parkedResults(model, each as Case);
      filled[parkingKey(each.id, mode)] = {
        ...now,
        ess: saved.ess,
        diagnostics: saved.diagnostics,
        results: saved.results,
        fp: filledOr(saved.fp, now.fp),
        obs: filledOr(saved.obs, now.obs),
      };
    }
    return each as Case;
  });
  return { model: { ...model, dataSets }, cache: filled };
}

/** Older files tell no fingerprints. */
function filledOr(saved: FingerprintsByNetwork | undefined, now: FingerprintsByNetwork) {
  return saved && Object.keys(saved).length ? saved : now;
}

/** The case with the results of the modes not shown, as a file keeps them. */
export function withEngineResults(
  model: Model,
  each: Case,
  cache: EngineResultCache,
  shown: EngineMode,
): Case {
  const kept = ENGINE_MODES.flatMap((mode) => {
    const parked = mode === shown ? undefined : cache[parkingKey(each.id, mode)];
    if (!parked?.results.length || !parkedResultsFit(model, each.id, parked)) return [];
    const { context, ...saved } = parked;
    return [[mode, saved] as const];
  });
  return kept.length ? { ...each, engineResults: Object.fromEntries(kept) } : each;
}
