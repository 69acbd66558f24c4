import { linkedFilesRead } from '../../model/dataTables/linkedFiles';
import { useModelStore } from '../../model/store/modelStore';

let taken = false;

/**
 * Runs one calculation at a time; a request that comes during another is dropped. The store's marks are set only
 * after some waiting, too late for a double click.
 */
export async function withCalculationLock(run: () => Promise<unknown>): Promise<void> {
  const { calculating, calcSequence, dbnCalculating } = useModelStore.getState();
  if (taken || calculating || calcSequence || dbnCalculating) return;
  taken = true;
  try {
    await linkedFilesRead();
    await run();
  } finally {
    taken = false;
    // The next one may belong to the user.
    if (useModelStore.getState().calcIsAuto) useModelStore.setState({ calcIsAuto: false });
  }
}
