import type { Model } from '../../../common/document/documentTypes';
import { isCombineAll } from '../../../common/document/engineChoice';

/** "dd", the particle engine, or the particle engine with every network joined. */
export type EngineMode = 'dd' | 'tpx' | 'tpx+';

export const ENGINE_MODES: readonly EngineMode[] = ['dd', 'tpx', 'tpx+'];

/** `particle` says whether the particle engine is the model's default. */
export function engineModeOf(model: Model, particle: boolean): EngineMode {
  if (!particle) return 'dd';
  return isCombineAll(model) ? 'tpx+' : 'tpx';
}

/** The model as it is when calculated in the mode. */
export function inEngineMode(model: Model, mode: EngineMode): Model {
  const { particle, ...settings } = model.settings ?? {};
  const { crossNetwork, forceFullJoin, ...others } = particle ?? {};
  const joined = { ...others, crossNetwork: 'combineAll' as const, forceFullJoin: true };
  const apart = crossNetwork && crossNetwork !== 'combineAll' ? { ...others, crossNetwork } : others;
  const changed = mode === 'tpx+' ? joined : apart;
  return {
    ...model,
    settings: {
      ...settings,
      engine: mode === 'dd' ? 'dd' : 'particle',
      ...(Object.keys(changed).length && { particle: changed }),
    },
  };
}
