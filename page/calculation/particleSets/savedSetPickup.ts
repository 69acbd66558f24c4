import { useEffect, useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { hasWarmModel } from '../../engine/client/modelToken';
import { ensureParticlesLoaded } from './savedParticleSets';

interface SavedSetPickup {
  /** The engine holds particles of the model. */
  swarmReady: boolean;
  /** A saved set is being looked for. */
  checking: boolean;
}

/** For a view that reads particles: takes a saved set when the engine holds none. */
export function useSavedSetPickup(
  model: Model,
  caseIds: readonly string[],
  enabled = true,
  force = false,
): SavedSetPickup {
  const isHeld = () => hasWarmModel(undefined, model.id);
  const [state, setState] = useState<SavedSetPickup>(() => ({ swarmReady: isHeld(), checking: false }));
  // biome-ignore lint/correctness/useExhaustiveDependencies: other changes of the model load nothing
  useEffect(() => {
    if (!enabled || (isHeld() && !force)) {
      setState({ swarmReady: isHeld(), checking: false });
      return;
    }
    let superseded = false;
    setState({ swarmReady: false, checking: true });
    void ensureParticlesLoaded(model, caseIds, { force }).then((swarmReady) => {
      if (!superseded) setState({ swarmReady, checking: false });
    });
    return () => {
      superseded = true;
    };
  }, [enabled, caseIds.join('\0'), model.id, force]);
  return state;
}
