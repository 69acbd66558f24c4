/*
 * Picks the particle count from the run history or, failing that, from the model's settings, and
 * can write it into a copy of the model.
 */
import type { Model } from '../../../common/document/documentTypes';
import { particleCountOf } from '../../../common/document/particleSettings';

interface ParticleCountSource {
  source: 'model' | 'last';
  label: string;
  count: number;
}

/** How many particles an analysis draws: as many as the calculation that the user last ran. */
export function particleCountSource(model: Model): ParticleCountSource {
  // An entry without a source counts as “Calculate”.
  const last = model.runHistory?.findLast(({ source }) => (source || 'Calculate') === 'Calculate');
  // Only the newest such run is looked at: if it used “dd”, had a precision or noted no count, the
  // settings decide.
  if (last?.particles && last.engine !== 'dd' && !last.precision)
    return { source: 'last', label: 'your last calculation', count: last.particles };
  const count = particleCountOf(model.settings?.particle);
  return { source: 'model', label: 'the model’s own settings', count };
}

export function applyLastParticleCount(model: Model): Model {
  const { source, count } = particleCountSource(model);
  const { settings } = model;
  if (source === 'model' || count === particleCountOf(settings?.particle)) return model;
  return { ...model, settings: { ...settings, particle: { ...settings?.particle, count } } };
}
