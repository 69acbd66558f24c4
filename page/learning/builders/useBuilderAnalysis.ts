import { useEffect, useRef, useState } from 'react';
import { refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { type AnalysisOrder, analyseNetwork } from './analyseFlow';

/** What to learn; the flow itself knows which construct it makes. */
type BuilderOrder = Omit<AnalysisOrder, 'constructId' | 'onMade'>;

/**
 * Runs the analysis of a form, one at a time. `makeOrder` throws a sentence for the user when something is still
 * missing. A form whose analysis failed after the network was made goes on with that network. `filledIn` is all that the
 * form holds: once it changes, what was wrong may be right.
 */
export function useBuilderAnalysis(editId: string | null, onDone: () => void, filledIn: readonly unknown[]) {
  const [busy, setBusy] = useState(false);
  const [error, setError] = useState('');
  // biome-ignore lint/correctness/useExhaustiveDependencies: the form says what it holds
  useEffect(() => setError(''), filledIn);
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
