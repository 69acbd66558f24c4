import type { Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import type { StoreTools } from './storeActions';
import { keepSelectionOnNewModel, UNDO_LIMIT } from './storeModelHelpers';
import type { StoreState } from './storeState';

export interface HistoryActions {
  undo(): void;
  redo(): void;
  /**
   * Makes everything since the snapshot one step. `past` is the history that the snapshot had: with it
   * nothing is lost when the steps since then were more than the history holds.
   */
  squashUndoSince(snapshot: Model, past?: Model[]): void;
}

export function historyActions({ get, guardedUpdate, silentUpdate }: StoreTools): HistoryActions {
  return {
    undo() {
      const state = get();
      const model = state.past.at(-1);
      if (!model) return;
      const update = {
        ...putInPlace(state, model),
        past: state.past.slice(0, -1),
        future: [state.model, ...state.future].slice(0, UNDO_LIMIT),
        historyTick: state.historyTick + 1,
      };
      silentUpdate(update, { dirty: true });
    },
    redo() {
      const state = get();
      const model = state.future[0];
      if (!model) return;
      const update = {
        ...putInPlace(state, model),
        past: [...state.past, state.model].slice(-UNDO_LIMIT),
        future: state.future.slice(1),
        historyTick: state.historyTick + 1,
      };
      silentUpdate(update, { dirty: true });
    },
    squashUndoSince(snapshot, before) {
      const { model, past } = get();
      if (model === snapshot || model.id !== snapshot.id) return;
      if (before) {
        if (before !== past) guardedUpdate({ past: [...before, snapshot].slice(-UNDO_LIMIT) });
        return;
      }
      const position = past.lastIndexOf(snapshot);
      if (position >= 0 && position < past.length - 1) guardedUpdate({ past: past.slice(0, position + 1) });
    },
  };
}

/** The choice of the engine is no step of its own, but goes with the model that it is stored in. */
function putInPlace(state: StoreState, model: Model) {
  const otherEngine = model.settings?.engine !== state.model.settings?.engine;
  return {
    ...keepSelectionOnNewModel(state, model),
    ...(otherEngine && { particle: modelDefaultEngine(model) === 'particle' }),
  };
}
