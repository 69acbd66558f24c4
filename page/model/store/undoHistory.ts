import type { Model } from '../../../common/document/documentTypes';
import { changeInSteps } from '../document/changePlaces';
import { caseById } from '../document/modelLookUps';
import { withMembers } from '../networkEdits/editedNodes';
import { renamedNodeState } from '../networkEdits/renamedNodeState';
import { dismissNote, KEPT_GRIDS_NOTE } from '../notices/notifications';
import { carriedDrafts, type Draft, editedTables } from './drafts';
import { lastingSince, type Step, stepTo } from './steps';
import type { StoreTools } from './storeActions';
import { renamedCaseState, renamedNetworkState } from './storeIdRenames';
import { keepSelectionOnNewModel, UNDO_LIMIT } from './storeModelHelpers';
import type { StoreState } from './storeState';

export interface HistoryActions {
  undo(): void;
  redo(): void;
  /**
   * Makes everything since the snapshot one step. `past` is the history that the snapshot had: with it
   * nothing is lost when the steps since then were more than the history holds.
   */
  squashUndoSince(snapshot: Model, past?: Step[]): void;
  /** For a last step after which everything is as before. */
  forgetLastStep(): void;
  /** What is written from now on is an undo step of its own. */
  endStep(): void;
}

export function historyActions({ get, guardedUpdate, silentUpdate, endStep }: StoreTools): HistoryActions {
  /** `history` is what is then left of it. */
  function bringBack(step: Step, history: Pick<StoreState, 'past' | 'future'>) {
    const state = get();
    const ticked = { ...history, historyTick: state.historyTick + 1 };
    endStep();
    dismissNote(KEPT_GRIDS_NOTE);
    if (step.model) silentUpdate({ ...ticked, ...inPlace(state, step.model, step) }, { dirty: true });
    else silentUpdate({ ...ticked, drafts: withEdits(state.drafts, step.edits) }, { dirty: 'asBefore' });
  }
  return {
    undo() {
      const state = get();
      const { past, future } = state;
      const step = past.at(-1);
      if (step)
        bringBack(step, {
          past: past.slice(0, -1),
          future: [stepTo(state, !!step.model), ...future].slice(0, UNDO_LIMIT),
        });
    },
    redo() {
      const state = get();
      const [step, ...future] = state.future;
      if (step)
        bringBack(step, { past: [...state.past, stepTo(state, !!step.model)].slice(-UNDO_LIMIT), future });
    },
    squashUndoSince(snapshot, before) {
      const { model, past } = get();
      if (model === snapshot || model.id !== snapshot.id) return;
      if (before) {
        // The first step since then knows what else was there.
        const first = past[past.lastIndexOf(before.at(-1)!) + 1] ?? stepTo(get());
        const step = { ...first, model: snapshot };
        if (before !== past) guardedUpdate({ past: [...before, step].slice(-UNDO_LIMIT) });
        return;
      }
      const position = past.findLastIndex((step) => step.model === snapshot);
      if (position >= 0 && position < past.length - 1) guardedUpdate({ past: past.slice(0, position + 1) });
    },
    forgetLastStep: () => void guardedUpdate({ past: get().past.slice(0, -1) }),
    endStep,
  };
}

/** The edited tables of the step, and all that was typed elsewhere as it is. */
function withEdits(drafts: Draft[], edits: Draft[]): Draft[] {
  const edited = new Set(editedTables(drafts));
  return [...drafts.filter((draft) => !edited.has(draft)), ...edits];
}

/** Members of the model that no step changes: how it is shown, and what was calculated when. */
const UNSTEPPED = ['view', 'analysesView', 'runHistory'] as const satisfies (keyof Model)[];

/** The model of the step in the place of the one now, with what is no step as it is now. */
function inPlace(state: StoreState, earlier: Model, step: Step) {
  const ids = changedIds(state.model, earlier);
  const unstepped = Object.fromEntries(UNSTEPPED.map((member) => [member, state.model[member]]));
  const now = changeInSteps(unstepped, [
    [['analysesView.cases.*'], (id) => ids.cases.get(id as string) ?? id],
    [['analysesView.networks.*'], (id) => ids.networks.get(id as string) ?? id],
  ]);
  const isSame = UNSTEPPED.every((member) => earlier[member] === now[member]);
  const model = lastingSince(step, state.lasting).reduce(
    (changed, change) => change(changed),
    isSame ? earlier : withMembers(earlier, now),
  );
  const renamed = stateWithIdsOf(model, state);
  const { drafts = state.drafts } = renamed;
  return {
    ...renamed,
    ...keepSelectionOnNewModel({ ...state, ...renamed }, model),
    drafts: withEdits(carriedDrafts(withEdits(drafts, []), state.model, model), step.edits),
    restores: true,
  };
}

/** The user stays where he is, and his windows stay open, when what they show gets back the id that it had. */
function stateWithIdsOf(model: Model, state: StoreState): Partial<StoreState> {
  const { networks } = state.model;
  const ids = changedIds(state.model, model);
  let changes: Partial<StoreState> = {};
  const now = () => ({ ...state, ...changes });
  for (const [from, to] of ids.cases) changes = { ...changes, ...renamedCaseState(now(), from, to) };
  for (const [from, to] of ids.networks) changes = { ...changes, ...renamedNetworkState(now(), from, to) };
  const before = new Map(networks.map((network) => [network.id, network]));
  for (const network of model.networks)
    for (const [from, to] of idChanges(before.get(network.id)?.nodes ?? [], network.nodes))
      changes = { ...changes, ...renamedNodeState(now(), network, from, to) };
  // Answers are taken from the model itself.
  const { dbnResults, ...others } = changes;
  return others;
}

/** The cases and networks that have another id in the second model, by the id in the first. */
function changedIds(before: Model, after: Model) {
  const cases = before.dataSets.flatMap(({ id, uid }) => {
    const to = uid && !caseById(after, id) && after.dataSets.find((each) => each.uid === uid)?.id;
    return to ? [[id, to] as const] : [];
  });
  return { cases: new Map(cases), networks: new Map(idChanges(before.networks, after.networks)) };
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
