import type { Model } from '../../../common/document/documentTypes';
import { generatedEditNotice, guardGeneratedNetworks } from '../networks/generatedNetworks';
import { type LearningDataConflict, mergeLearningData } from '../networks/learningData';
import { notify } from '../notices/notifications';
import { answersAfter } from './shownAnswers';
import type { ModelStore } from './storeActions';
import { UNDO_LIMIT } from './storeModelHelpers';
import type { StoreState } from './storeState';

/** Edits with the same key within this time of one another are one undo step. */
export const UNDO_MERGE_WINDOW_MS = 1000;

export type StoreUpdate = Partial<StoreState> | ((state: ModelStore) => Partial<StoreState>);

/** The ways in which actions write the state. Each answers false when the change was refused, and then nothing has changed. */
export interface StoreUpdates {
  guardedUpdate(update: StoreUpdate): boolean;
  /** Also changes the model while a calculation runs. */
  findingsUpdate(update: StoreUpdate): boolean;
  /** Joins the undo step of the change before when that had the same key and is not long past. */
  mergingUpdate(key: string, update: StoreUpdate): boolean;
  /** Also changes networks that an analysis generated. */
  generatedUpdate(update: StoreUpdate): boolean;
}

interface Write {
  mergeKey?: string;
  whileCalculating?: boolean;
  generatedToo?: boolean;
}

/**
 * Whether a calculation of the user holds the model as it is. Nobody sees one that started by itself, so no change may
 * be lost to it: it ends here, and begins again later.
 */
function isLocked({ calculating, calcIsAuto, calcCancel }: StoreState): boolean {
  if (calculating && calcIsAuto) calcCancel?.();
  return calculating && !calcIsAuto;
}

interface PlainStore {
  getState(): ModelStore;
  setState(update: Partial<StoreState>): void;
}

export function storeUpdates(store: PlainStore): StoreUpdates {
  /** The last change of the model, for joining undo steps. */
  let last: { key?: string; at: number } = { at: 0 };

  function write(update: StoreUpdate, { mergeKey, whileCalculating, generatedToo }: Write = {}): boolean {
    const state = store.getState();
    const result = typeof update === 'function' ? update(state) : update;
    if (!('model' in result) || !result.model) {
      store.setState(result);
      return true;
    }
    if (!whileCalculating && isLocked(state)) return false;

    let model = withOneLearningData(state, result.model, result.activeCaseId);
    const silent = 'dirty' in result;
    if (!silent && !generatedToo) {
      const guarded = withoutGeneratedEdits(state.model, model);
      if (!guarded) return false;
      model = guarded;
    }
    const { activeCaseId = state.activeCaseId } = result;
    const dbnResults = result.dbnResults ?? answersAfter(state, { model, activeCaseId });
    const change = { ...result, model, dbnResults };
    if (silent || model === state.model) {
      last = { at: 0 };
      store.setState(change);
      return true;
    }
    const at = Date.now();
    const merges = mergeKey !== undefined && mergeKey === last.key && at - last.at < UNDO_MERGE_WINDOW_MS;
    last = { key: mergeKey, at };
    const past = merges ? state.past : [...state.past, state.model].slice(-UNDO_LIMIT);
    store.setState({ ...change, dirty: true, past, future: [] });
    return true;
  }

  return {
    guardedUpdate: (update) => write(update),
    findingsUpdate: (update) => write(update, { whileCalculating: true }),
    mergingUpdate: (mergeKey, update) => write(update, { mergeKey }),
    generatedUpdate: (update) => write(update, { generatedToo: true }),
  };
}

/** Each learning network keeps one data set for all cases; says so when cases differed. */
function withOneLearningData(state: ModelStore, model: Model, caseId = state.activeCaseId): Model {
  const merged = mergeLearningData(state.model, model, caseId);
  if (merged.conflicts.length)
    notify({
      intent: 'warning',
      timeout: 0,
      title: 'Learning networks now have one data set for every case',
      body: `These networks held different data in different cases: ${merged.conflicts
        .map((conflict) => conflictText(model, conflict))
        .join(
          '; ',
        )}. Each now uses one data set in every case. To keep a different data set, duplicate the network and give the copy that data.`,
    });
  return merged.model;
}

function conflictText(model: Model, { network, kept, cases }: LearningDataConflict) {
  const name = model.networks.find(({ id }) => id === network)?.name ?? network;
  return `${name} (kept ${kept}; ${cases.join(', ')} differed)`;
}

/** The model with hand edits of generated networks put back; null when nothing else was changed. */
function withoutGeneratedEdits(previous: Model, model: Model): Model | null {
  const guarded = guardGeneratedNetworks(previous, model);
  if (guarded.restored.length)
    notify({
      intent: 'info',
      timeout: 8000,
      title: 'A generated network is not edited by hand',
      body: [...new Set(guarded.restored.map((network) => generatedEditNotice(previous, network)))].join(' '),
    });
  return guarded.restored.length && guarded.model === previous ? null : guarded.model;
}
