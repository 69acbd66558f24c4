import { linkedFilesRead } from '../../model/dataTables/linkedFiles';
import { useModelStore } from '../../model/store/modelStore';

let taken = false;

/**
 * Runs one calculation at a time; a request that comes during another is dropped, and answered "busy". The store's
 * marks are set only after some waiting, too late for a double click.
 */
export async function withCalculationLock<Outcome>(run: () => Promise<Outcome>): Promise<Outcome | 'busy'> {
  const { calculating, calcSequence, dbnCalculating } = useModelStore.getState();
  if (taken || calculating || calcSequence || dbnCalculating) return 'busy';
  taken = true;
  try {
    await linkedFilesRead();
    return await run();
  } finally {
    taken = false;
    // The next one may belong to the user.
    if (useModelStore.getState().calcIsAuto) useModelStore.setState({ calcIsAuto: false });
  }
}
