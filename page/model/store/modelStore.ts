import { useStore } from 'zustand';
import { createStore, type StoreApi } from 'zustand/vanilla';
import { storeUpdates } from './guardedUpdate';
import { type ModelStore, storeActions } from './storeActions';
import { startState } from './storeState';
import { withWaitingEntries } from './waitingEntries';

export type { ModelStore } from './storeActions';

interface ModelStoreHandle extends Pick<StoreApi<ModelStore>, 'getState' | 'subscribe'> {
  /** Writes past the guard: no lock, no undo step, no mark of a change. For view state, and for the few routines that say why. */
  setState(update: Partial<ModelStore> | ((state: ModelStore) => Partial<ModelStore>)): void;
}

export function createModelStore(): StoreApi<ModelStore> {
  return createStore<ModelStore>()((setState, getState, store) => {
    const updates = storeUpdates({ getState, setState });
    const actions = storeActions({ get: getState, ...updates });
    return { ...startState(), ...withWaitingEntries(actions, store, updates.refusals) };
  });
}

const pageStore = createModelStore();

/** The page's store: a view reads the value that the selector picks and is drawn again when that changes. */
export const useModelStore: ModelStoreHandle & (<T>(selector: (state: ModelStore) => T) => T) = Object.assign(
  <T>(selector: (state: ModelStore) => T) => useStore(pageStore, selector),
  pageStore,
);
