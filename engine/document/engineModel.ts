import type { Model } from '../../common/document/documentTypes';
import { modelDefaultEngine } from '../../common/document/engineChoice';
import type { EngineModel } from './networkModel';
import { readModel } from './readModel';

const read = new WeakMap<Model, Map<boolean, EngineModel>>();

/** A held document as calculations read it, read once. `particle`: the engine of networks that name none. */
export function engineModelOf(document: Model, particle = modelDefaultEngine(document) === 'particle') {
  const known = read.get(document) ?? new Map<boolean, EngineModel>();
  read.set(document, known);
  if (!known.has(particle)) known.set(particle, readModel(document, particle));
  return known.get(particle)!;
}
