import { useModelStore } from '../store/modelStore';

/** What the user, an AI app or the assistant is told when a running calculation stands in the way. */
export const CALCULATION_RUNNING = {
  title: 'A calculation is running',
  message: 'Wait for it to end, or cancel it, then try again.',
};

type Store = Pick<typeof useModelStore, 'getState' | 'setState' | 'subscribe'>;

/**
 * Whether another model may take the place of the open one, to be asked before any file is chosen or read.
 * A calculation that started by itself is cancelled; for one that the user started, the user is told to wait.
 */
export async function readyToReplaceModel(store: Store = useModelStore): Promise<boolean> {
  const ready = await automaticRunEnded(store);
  if (!ready) tellCalculationRunning(store);
  return ready;
}

/** The same without a word to the user: false while a calculation that he started runs. */
export async function automaticRunEnded(store: Store = useModelStore): Promise<boolean> {
  // A dynamic network that is calculated from its own bar leaves the model free for edits, but not for another model.
  while (isCalculating(store) || store.getState().dbnCalculating) {
    if (!store.getState().calcIsAuto) return false;
    store.getState().calcCancel?.();
    await nextChange(store);
  }
  return true;
}

/** For an action of the user that needs the model: true when it must not go on, and the user knows why. */
export function refusedWhileCalculating(store: Store = useModelStore): boolean {
  // One that started by itself gives way to the first change.
  if (!isCalculating(store) || store.getState().calcIsAuto) return false;
  tellCalculationRunning(store);
  return true;
}

/** Ends when no calculation runs. Until then the store takes no answer that changes the model. */
export async function calculationEnded(store: Store = useModelStore): Promise<void> {
  while (isCalculating(store)) await nextChange(store);
}

function isCalculating(store: Store) {
  const { calculating, calcSequence } = store.getState();
  return calculating || calcSequence;
}

function tellCalculationRunning(store: Store) {
  store.getState().showNotice(CALCULATION_RUNNING.title, CALCULATION_RUNNING.message);
}

/** Ends with the next change of what runs. */
function nextChange(store: Store): Promise<void> {
  return new Promise((resolve) => {
    const stop = store.subscribe((state, before) => {
      if (
        state.calculating === before.calculating &&
        state.calcSequence === before.calcSequence &&
        state.dbnCalculating === before.dbnCalculating &&
        state.calcCancel === before.calcCancel
      )
        return;
      stop();
      resolve();
    });
  });
}
