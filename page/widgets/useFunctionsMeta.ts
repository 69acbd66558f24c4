/*
 * Returns the catalogue at once when it is there, else starts loading it on mounting; a failed
 * load is logged and leaves null.
 */
import { useEffect, useState } from 'react';
import type { FunctionsMeta } from '../../common/routes/functionTypes';
import { functionsMeta, loadFunctionsMeta } from '../model/bridge/functionsCatalogue';

/** The engine's function catalogue, or null until it is loaded. */
export function useFunctionsMeta(): FunctionsMeta | null {
  const [loaded, setLoaded] = useState(functionsMeta);
  useEffect(() => {
    if (functionsMeta()) return;
    let shown = true;
    loadFunctionsMeta().then(
      (catalogue) => shown && setLoaded(catalogue),
      (error) => console.warn('[functionsMeta] unavailable', error),
    );
    return () => {
      shown = false;
    };
  }, []);
  // Finds a catalogue that arrived before the effect ran, which then sets no state.
  return loaded ?? functionsMeta();
}
