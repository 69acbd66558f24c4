import { useRef, useState } from 'react';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { type AnalysisOrder, analyseNetwork } from './analyseFlow';

/** What to learn; the flow itself knows which construct it makes. */
type BuilderOrder = Omit<AnalysisOrder, 'constructId' | 'onMade'>;

/**
 * Runs the analysis of a form, one at a time. `makeOrder` throws a sentence for the user when something is still
 * missing. A form whose analysis failed after the network was made goes on with that network.
 */
export function useBuilderAnalysis(editId: string | null, onDone: () => void) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  const constructId = useRef(editId);
  const analyse = async (makeOrder: () => BuilderOrder | Promise<BuilderOrder>) => {
    if (busy || refusedWhileCalculating()) return;
    setBusy(true);
    setError('');
    try {
      await analyseNetwork({
        ...(await makeOrder()),
        constructId: constructId.current,
        onMade: (id) => {
          constructId.current = id;
        },
      });
      onDone();
    } catch (problem) {
      setError((problem as Error).message);
    } finally {
      setBusy(false);
    }
  };
  return { busy, error, analyse };
}
