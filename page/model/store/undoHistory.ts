import type { Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import { renamedNodeState } from '../networkEdits/renamedNodeState';
import type { StoreTools } from './storeActions';
import { renamedCaseState, renamedNetworkState } from './storeIdRenames';
import { caseById, keepSelectionOnNewModel, UNDO_LIMIT } from './storeModelHelpers';
import type { StoreState } from './storeState';

export interface HistoryActions {
  undo(): void;
  redo(): void;
  /**
   * Makes everything since the snapshot one step. `past` is the history that the snapshot had: with it
   * nothing is lost when the steps since then were more than the history holds.
   */
  squashUndoSince(snapshot: Model, past?: Model[]): void;
  /** For a last step after which everything is as before. */
  forgetLastStep(): void;
  /** What is written from now on is an undo step of its own. */
  endStep(): void;
}

export function historyActions({ get, guardedUpdate, silentUpdate, endStep }: StoreTools): HistoryActions {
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
    forgetLastStep: () => void guardedUpdate({ past: get().past.slice(0, -1) }),
    endStep,
  };
}

/** The choice of the engine is no step of its own, but goes with the model that it is stored in. */
function putInPlace(state: StoreState, model: Model) {
  const otherEngine = model.settings?.engine !== state.model.settings?.engine;
  const renamed = stateWithIdsOf(model, state);
  return {
    ...renamed,
    ...keepSelectionOnNewModel({ ...state, ...renamed }, model),
    ...(otherEngine && { particle: modelDefaultEngine(model) === 'particle' }),
  };
}

/** The user stays where he is, and his windows stay open, when what they show gets back the id that it had. */
function stateWithIdsOf(model: Model, state: StoreState): Partial<StoreState> {
  const { dataSets, networks } = state.model;
  let changes: Partial<StoreState> = {};
  const now = () => ({ ...state, ...changes });
  for (const { id, uid } of dataSets) {
    const to = uid && !caseById(model, id) && model.dataSets.find((each) => each.uid === uid)?.id;
    if (to) changes = { ...changes, ...renamedCaseState(now(), id, to) };
  }
  for (const [from, to] of idChanges(networks, model.networks))
    changes = { ...changes, ...renamedNetworkState(now(), from, to) };
  const before = new Map(networks.map((network) => [network.id, network]));
  for (const network of model.networks)
    for (const [from, to] of idChanges(before.get(network.id)?.nodes ?? [], network.nodes))
      changes = { ...changes, ...renamedNodeState(now(), network, from, to) };
  // Answers are taken from the model itself.
  const { dbnResults, ...others } = changes;
  return others;
}

/** What has another id in the second list and is the same otherwise. */
function idChanges(
  before: readonly { id: string; name: string }[],
  after: readonly { id: string; name: string }[],
): [from: string, to: string][] {
  if (before === after || before.length !== after.length) return [];
  const has = (list: typeof before, sought: string) => list.some(({ id }) => id === sought);
  return before.flatMap(({ id, name }, i) => {
    const { id: to, name: nameThen } = after[i];
    return to !== id && name === nameThen && !has(after, id) && !has(before, to) ? [[id, to]] : [];
  });
}
