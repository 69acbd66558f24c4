import type { Model } from '../../../common/document/documentTypes';
import {
  type EngineMode,
  engineModeOf,
  parkedResults,
  parkedResultsFit,
  parkingKey,
  withParkedResults,
} from '../store/engineModes';
import type { StoreTools } from '../store/storeActions';

export interface EngineModeActions {
  /** Calculates the model in another mode from now on, and shows the results that it already has in it. */
  switchEngineMode(mode: EngineMode): void;
}

export function engineModeActions({ get, guardedUpdate }: StoreTools): EngineModeActions {
  return {
    switchEngineMode(mode) {
      const { model, particle, engineResultCache } = get();
      const left = engineModeOf(model, particle);
      if (mode === left && model.settings?.engine) return;
      const cache = { ...engineResultCache };
      for (const each of model.dataSets)
        if (each.results?.length) cache[parkingKey(each.id, left)] = parkedResults(model, each);
      const changed = withEngineMode(model, mode);
      const dataSets = changed.dataSets.map((each) => {
        const parked = cache[parkingKey(each.id, mode)];
        const fits = parked && parkedResultsFit(changed, each.id, parked);
        return withParkedResults(each, fits ? parked : undefined, mode);
      });
      guardedUpdate({
        model: { ...changed, dataSets },
        particle: mode !== 'dd',
        engineResultCache: cache,
        dirty: true,
      });
    },
  };
}

function withEngineMode(model: Model, mode: EngineMode): Model {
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
