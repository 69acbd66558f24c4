import { type EngineMode, engineModeOf, inEngineMode } from '../store/engineModes';
import type { StoreTools } from '../store/storeActions';

export interface EngineModeActions {
  /** Calculates the model in another mode from now on, and shows the results that it already has in it. */
  switchEngineMode(mode: EngineMode): void;
}

export function engineModeActions({ get, lastingUpdate }: StoreTools): EngineModeActions {
  return {
    switchEngineMode(mode) {
      const { model, particle } = get();
      if (mode === engineModeOf(model, particle) && model.settings?.engine) return;
      lastingUpdate((chosen) => inEngineMode(chosen, mode));
    },
  };
}
