import { useEffect } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { whenAgentWindowShown } from '../../model/views/agentWindowShown';
import { startAutosave } from './autosave';
import { offerRecovery } from './recoveryOffer';
import { watchTypedField } from './typedField';

/** Offers what an earlier session left unsaved, and keeps what this one changes. Draws nothing. */
export function Autosaver() {
  useEffect(() => {
    let stop: (() => void) | undefined = () => {};
    void whenAgentWindowShown().then(() => {
      if (!stop) return;
      // What an AI app has just built must not give way to older work, which can be offered another time.
      if (!useModelStore.getState().dirty) void offerRecovery();
      const [stopAutosave, stopWatching] = [startAutosave(), watchTypedField()];
      stop = () => {
        stopAutosave();
        stopWatching();
      };
    });
    return () => {
      stop?.();
      stop = undefined;
    };
  }, []);
  return null;
}
