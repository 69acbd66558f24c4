import { linkedFilesRead } from '../../model/dataTables/linkedFiles';
import { useModelStore } from '../../model/store/modelStore';
import { isCalculating } from './useCalculationBusy';

let running: { auto: boolean; ended: Promise<unknown> } | undefined;

/**
 * Runs one calculation at a time; a request that comes during another is dropped, and answered "busy". The store's
 * marks are set only after some waiting, too late for a double click. `auto`: it begins by itself, and nobody sees it.
 * What the user asks for waits until it has ended, and is dropped when he cancels it.
 */
export async function withCalculationLock<Outcome>(
  run: () => Promise<Outcome>,
  { auto = false } = {},
): Promise<Outcome | 'busy'> {
  while (running?.auto && !auto) {
    // He sees it from now on.
    useModelStore.setState({ calcIsAuto: false });
    if ((await running.ended) === 'cancelled') return 'busy';
  }
  if (running || isCalculating(useModelStore.getState())) return 'busy';
  let end: (outcome?: unknown) => void = () => {};
  running = { auto, ended: new Promise((resolve) => (end = resolve)) };
  let outcome: Outcome | undefined;
  if (auto) useModelStore.setState({ calcIsAuto: true });
  try {
    if (!(await filesAwaited())) {
      end('cancelled');
      return 'busy';
    }
    outcome = await run();
    return outcome;
  } finally {
    running = undefined;
    end(outcome);
    // The next one may belong to the user.
    if (useModelStore.getState().calcIsAuto) useModelStore.setState({ calcIsAuto: false });
  }
}

/** Shows that files are being read, if any are, and lets the user cancel that; false when nothing is to be calculated then. */
async function filesAwaited(): Promise<boolean> {
  const { model } = useModelStore.getState();
  if (!model.dataTables?.some(({ link, rows }) => link && !rows.length)) return linkedFilesRead();
  const cancelled = new Promise<false>((resolve) =>
    useModelStore.setState({
      calcProgress: { label: 'Reading data files…', current: 0, total: 0 },
      calcCancel: () => resolve(false),
    }),
  );
  return Promise.race([linkedFilesRead(), cancelled]).finally(() =>
    useModelStore.setState({ calcProgress: null, calcCancel: null }),
  );
}
