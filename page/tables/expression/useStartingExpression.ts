import { useEffect } from 'react';
import { useModelStore } from '../../model/store/modelStore';
import { useModelLocked } from '../../widgets/useModelLocked';

/** The places that were filled. Who takes the expression away again, or undoes it, doesn't want it back. */
const filled = new Set<string>();

/** Fills an empty expression with one to start from, once for each place. */
export function useStartingExpression(
  place: string,
  expression: string | undefined,
  write: (expression: string) => void,
): void {
  const modelId = useModelStore(({ model }) => model.id);
  const key = `${modelId} ${place}`;
  useOwnExpression(filled.has(key) ? undefined : expression, (text) => {
    filled.add(key);
    write(text);
  });
}

/**
 * Writes what nobody typed. Never while there is something to redo: that would be lost, and undo could not get
 * past the expression that comes back each time.
 */
export function useOwnExpression(expression: string | undefined, write: (expression: string) => void): void {
  const calculating = useModelLocked();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the writer is made anew with each drawing
  useEffect(() => {
    if (expression === undefined || calculating || useModelStore.getState().future.length) return;
    write(expression);
  }, [expression, calculating]);
}
