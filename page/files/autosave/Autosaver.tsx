import { useEffect } from 'react';
import { startAutosave } from './autosave';
import { offerRecovery } from './recoveryOffer';

/** Offers what an earlier session left unsaved, and keeps what this one changes. Draws nothing. */
export function Autosaver() {
  useEffect(() => {
    void offerRecovery();
    return startAutosave();
  }, []);
  return null;
}
