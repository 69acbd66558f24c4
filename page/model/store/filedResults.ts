import type { Case, Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import type { NetworkDiagnostics, NodeResult } from '../../../common/document/resultTypes';
import { basesIn, fitsBasis } from '../basis/basis';
import { memoryKey, type RememberedResults, rememberedOf } from '../basis/currentResults';
import type { RememberedFigures } from '../basis/ownFigures';
import { basesOfResults, resultsByNetwork } from '../basis/resultBases';
import { ENGINE_MODES, type EngineMode, engineModeOf, inEngineMode } from './engineModes';
import {
  calculationInputs,
  type FingerprintsByNetwork,
  sameNetworks,
  sameObservations,
} from './fingerprints';

/** The results of a case in an engine mode that it does not show, as files keep them. */
export interface FiledResults {
  results: NodeResult[];
  ess?: number;
  diagnostics?: Record<string, NetworkDiagnostics>;
  /** Older files tell neither. */
  fp?: FingerprintsByNetwork;
  obs?: FingerprintsByNetwork;
}

/** The model for a file: each case with what is remembered of the other engine modes. */
export function withEngineResults(model: Model, particle: boolean, { results }: RememberedFigures): Model {
  const shown = engineModeOf(model, particle);
  const others = ENGINE_MODES.filter((mode) => mode !== shown).map(
    (mode) => [mode, inEngineMode(model, mode)] as const,
  );
  const dataSets = model.dataSets.map((each) => {
    const known = entryOf(results, memoryKey(each));
    const filed = known && others.flatMap(([mode, other]) => filedEntry(other, each, known, mode));
    return filed?.length ? { ...each, engineResults: Object.fromEntries(filed) } : each;
  });
  return dataSets.every((each, i) => each === model.dataSets[i]) ? model : { ...model, dataSets };
}

function filedEntry(
  other: Model,
  each: Case,
  known: Readonly<Record<string, readonly RememberedResults[]>>,
  mode: EngineMode,
): [EngineMode, FiledResults][] {
  const now = basesIn(other, each);
  const found = Object.entries(known).flatMap(([id, kept]) => {
    // A network with an engine of its own has the same results in every mode.
    if (fitsBasis(entryOf(each.bases, id), entryOf(now, id))) return [];
    const own = kept.find(({ basis }) => fitsBasis(basis, entryOf(now, id)));
    return own ? [[id, own] as const] : [];
  });
  if (!found.length) return [];
  const told = found.flatMap(([id, { diagnostics }]) => (diagnostics ? [[id, diagnostics] as const] : []));
  const ess = found.find(([, own]) => own.ess !== undefined)?.[1].ess;
  const filed: FiledResults = {
    results: found.flatMap(([, own]) => own.results),
    ...(ess !== undefined && { ess }),
    ...(told.length && { diagnostics: Object.fromEntries(told) }),
    ...calculationInputs(other, each.id),
  };
  return [[mode, filed]];
}

/**
 * Takes the results of the engine modes that are not shown out of the cases of a file. What a file does not say the
 * basis of was calculated from the model as it was opened, in the mode of its case.
 */
export function withoutEngineResults(
  model: Model,
  { results, answers }: RememberedFigures,
): { model: Model; remembered: RememberedFigures } {
  const current = engineModeOf(model, modelDefaultEngine(model) === 'particle');
  const remembered = { ...results };
  const dataSets = model.dataSets.map(({ engineResults, ...given }): Case => {
    const each = given as Case;
    const shown = each.engine ? engineModeOf(model, each.engine === 'particle') : current;
    const key = memoryKey(each);
    for (const [mode, filed] of Object.entries(engineResults ?? {})) {
      const own = rememberedFrom(model, each, mode as EngineMode, filed as FiledResults);
      if (Object.keys(own).length) remembered[key] = joined(entryOf(remembered, key), own);
    }
    if (!each.results?.length || each.bases || shown === current) return each;
    return {
      ...each,
      bases: basesOfResults(inEngineMode(model, shown), each, resultsByNetwork(each).keys()),
    };
  });
  return { model: { ...model, dataSets }, remembered: { results: remembered, answers } };
}

function rememberedFrom(model: Model, each: Case, mode: EngineMode, filed: Partial<FiledResults>) {
  const { results, ess, diagnostics, fp = {}, obs = {} } = filed;
  if (!results?.length || !sameNetworks(model, fp) || !sameObservations(model, each.id, obs)) return {};
  const other = inEngineMode(model, mode);
  const engine = mode === 'dd' ? 'dd' : 'particle';
  const calculated: Case = { ...each, results, ess, diagnostics, engine };
  const ids = [...resultsByNetwork(calculated).keys()];
  return rememberedOf(other, { ...calculated, bases: basesOfResults(other, calculated, ids) });
}

function joined<T>(known: Readonly<Record<string, readonly T[]>> = {}, more: Record<string, T>) {
  const added = Object.entries(more).map(([id, own]) => [id, [...(entryOf(known, id) ?? []), own]] as const);
  return { ...known, ...Object.fromEntries(added) };
}
