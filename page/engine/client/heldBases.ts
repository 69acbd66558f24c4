import type { Case, EngineName, Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { asCalculatedBy, type Bases, basesIn } from '../../model/basis/basis';
import { resultsByNetwork } from '../../model/basis/resultBases';
import { isOnParticles } from '../../model/cases/isOnParticles';
import { commonSourceIds } from '../commonSources/sharedHubs';

// The engine keeps the draws of a case until it is calculated again, whatever happens to the model meanwhile. So a
// calculation says from what it is made, and who reads it says the same again.

/** What the engine holds of a model, by case id. The page notes it, so that it need not ask. */
let held: { modelId?: string; cases: Map<string, Bases> } = { cases: new Map() };

/** The networks of the case were calculated; with `partial` those of earlier runs are held as well. */
export function rememberHeldBases(
  modelId: string | undefined,
  { id, bases = {} }: Case,
  partial: boolean,
): void {
  if (held.modelId !== modelId) held = { modelId, cases: new Map() };
  held.cases.set(id, partial ? { ...held.cases.get(id), ...bases } : bases);
}

/** Another object after each calculation of the case. */
export function heldCalculation(caseId: string): object | undefined {
  return held.cases.get(caseId);
}

/** Whether the engine's last calculation of the case is that of the model as it is. */
export function isHeldAsNow(model: Model, each: Case): boolean {
  const known = held.modelId === model.id ? held.cases.get(each.id) : undefined;
  const now = basesIn(asCalculatedBy(model, 'particle'), each);
  return (
    !!known && Object.entries(known).every(([id, basis]) => !entryOf(now, id) || entryOf(now, id) === basis)
  );
}

/** The case as it is sent to be calculated. */
export function withBases(each: Case, model: Model, engine: EngineName): Case {
  const asked = model.dataSets.find(({ id }) => id === each.id) ?? each;
  return { ...each, bases: { ...basesIn(asCalculatedBy(model, engine), asked) } };
}

interface Read {
  /** The case. */
  dataSet?: string;
  /** Absent: all. */
  network?: string;
}

/** What a request must find of the case; an analysis reads particles whatever engine the model names. */
export function basesToRead(
  model: Model,
  { dataSet, network }: Read,
  engine?: EngineName,
): { bases?: Record<string, string> } {
  const each = model.dataSets.find(({ id }) => id === dataSet);
  if (!each) return {};
  const now = basesIn(asCalculatedBy(model, engine ?? each.engine ?? modelDefaultEngine(model)), each);
  return { bases: network ? { [network]: now[network] } : { ...now } };
}

/** What a file of the case's particles is made from. It must hold all networks whose figures from particles are shown. */
export function particlesToRead(model: Model, dataSet: string | undefined) {
  const each = model.dataSets.find(({ id }) => id === dataSet);
  if (!each) return {};
  const results = resultsByNetwork(each);
  // What dynamic networks told of their sources, and of themselves written out, comes without particles.
  const sources = commonSourceIds(model);
  const shown = model.networks.filter(
    ({ id, unrolledFrom }) =>
      results.has(id) && isOnParticles(each, id) && !unrolledFrom && !sources.includes(id),
  );
  return { ...basesToRead(model, { dataSet }, 'particle'), shown: shown.map(({ id }) => id) };
}
