import type { Model } from '../../../common/document/documentTypes';
import { type Draft, type DraftPlace, draftAt, editedTables, isSamePlace } from './drafts';
import type { StoreState } from './storeState';

/** What Undo or Redo brings back. */
export interface Step {
  /** Absent where data tables alone were edited: the model takes these edits when they are saved. */
  model?: Model;
  edits: Draft[];
  /** The last of the lasting changes that the model had. */
  lasting?: LastingChange;
}

/** A change that is no step: it is made again in each model that Undo or Redo brings back. */
export type LastingChange = (model: Model) => Model;

/** The way back to the state as it is; without the model when that stays. */
export function stepTo(
  { model, drafts, lasting }: Pick<StoreState, 'model' | 'drafts' | 'lasting'>,
  changesModel = true,
): Step {
  return { ...(changesModel && { model }), edits: editedTables(drafts), lasting: lasting.at(-1) };
}

/** The lasting changes that came after the step. */
export function lastingSince({ lasting: last }: Step, lasting: readonly LastingChange[]): LastingChange[] {
  return lasting.slice(last ? lasting.indexOf(last) + 1 : 0);
}

/**
 * The steps when the edits at the place come into the model. `last` is the model without them: who takes a step back gets
 * the model of its time.
 */
export function withEditsStored(steps: readonly Step[], last: Model, place: DraftPlace): Step[] {
  let model = last;
  let isPart = true;
  return steps
    .toReversed()
    .map((step) => {
      model = step.model ?? model;
      // Before that the user discarded what he had typed.
      isPart &&= !!draftAt(step.edits, place);
      if (step.model && !isPart) return step;
      const edits = step.edits.map((draft) =>
        isPart && isSamePlace(draft.place, place) ? { ...draft, isStored: true } : draft,
      );
      // It stays the same step: who began at one looks for it again.
      return Object.assign(step, { model, edits });
    })
    .reverse();
}
