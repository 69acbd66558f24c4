import type { Model, Network, ParticleSettings } from '../../../common/document/documentTypes';
import { particleCountOf, particleSeedOption } from '../../../common/document/particleSettings';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { dbnStepPlan } from './stepPlan';

export function jsonKey(value: unknown): string {
  return value ? JSON.stringify(value) : '';
}

/** What the network would send now, without what other networks hand to it. */
export function dbnStepKey(model: Model, networkId: string): string {
  return jsonKey(dbnStepPlan(model, networkId, undefined, 'preview').step);
}

/** A stored answer is current as long as this key is the one that it was stored with. */
export function dbnResultKey(
  step: DbnStepPlan | null | undefined,
  settings: ParticleSettings | undefined,
  precision?: DbnPrecisionRequest | null,
): string {
  if (!step) return '';
  const run = precision ? { precision } : { particles: particleCountOf(settings) };
  const { inputErrors: _, ...plan } = step;
  return `${jsonKey(plan)} ${JSON.stringify({ ...run, ...particleSeedOption(settings) })}`;
}

/** The user has changed the view of a series since it was made. */
export function seriesViewOutdated(model: Model, { id, seriesViewOf }: Network): boolean {
  return !!seriesViewOf && dbnStepKey(model, id) !== seriesViewOf.key;
}
