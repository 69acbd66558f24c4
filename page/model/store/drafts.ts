import type { DataTable, Model } from '../../../common/document/documentTypes';
import { carriedEdits, sameTable } from '../dataTables/carriedEdits';
import { withNotesSince } from '../dataTables/renamedColumns';
import { networkById } from '../document/modelLookUps';
import { timeTableColumns, timeTableOf } from '../document/timeTable';
import { buildForecastStepsTable, inputNodesOf } from '../dynamic/forecastSteps';
import { notify } from '../notices/notifications';
import { gridFrame } from '../tables/gridFrames';
import { isRefusedText, isStillRefused } from './refusedTexts';
import type { StoreTools } from './storeActions';
import type { StoreState } from './storeState';

/*
 * What the user has typed and the model can't take yet lies beside it, so that closing, saving and the recovery copy
 * know of it. A field that stores its text when it is left needs none of this.
 */

/** The table, network or node that a draft belongs to, and which of its fields. Without any of them it is the model's. */
export interface DraftPlace {
  table?: string;
  network?: string;
  node?: string;
  field?: string;
}

/** Plain data: the recovery copy takes it as it is. */
export interface Draft {
  place: DraftPlace;
  value: unknown;
  /** A part of edits that were stored. When Undo brings it back it is stored again, since nobody took back the rest. */
  isStored?: boolean;
}

/** The steps ahead of a dynamic network are edited in a table that is made of its settings. */
export const FORECAST_STEPS = 'forecast steps';

/** A data table typed into the form of a new analysis, which will make a data set of it. */
export const ANALYSIS_DATA: DraftPlace = { field: 'data of a new analysis' };

/** Begins the fields of what was typed for My Library; the rest tells for which item. */
export const LIBRARY_ITEM = 'library item';

export interface DraftActions {
  /**
   * Without a value the draft goes. Edits of a table are undo steps; all that is `typed` into the same field is one,
   * until `endStep`.
   */
  setDraft(place: DraftPlace, value?: unknown, typed?: boolean): void;
}

export function draftActions({ get, guardedUpdate, textUpdate }: StoreTools): DraftActions {
  return {
    setDraft(place, value, typed) {
      const { drafts } = get();
      if (draftAt(drafts, place) === value) return;
      const others = drafts.filter((draft) => !isSamePlace(draft.place, place));
      const update = { drafts: value === undefined ? others : [...others, { place, value }] };
      if (typed) textUpdate(`draft ${JSON.stringify(place)}`, update);
      else guardedUpdate(update);
    },
  };
}

export function draftAt(drafts: readonly Draft[], place: DraftPlace): unknown {
  return drafts.find((draft) => isSamePlace(draft.place, place))?.value;
}

export function isSamePlace(a: DraftPlace, b: DraftPlace) {
  return a.table === b.table && a.network === b.network && a.node === b.node && a.field === b.field;
}

/** Whether there is something to save: changes of the model, or edits that a save stores in it. */
export function isUnsaved({
  dirty,
  drafts,
  waitingEntries,
  model,
}: Pick<StoreState, 'dirty' | 'drafts' | 'waitingEntries' | 'model'>): boolean {
  const isStorable = ({ place }: Draft) => isOfTable(place) && hasOwner(model, place);
  return dirty || waitingEntries.length > 0 || drafts.some(isStorable);
}

/** The same, or something that no save can store yet: what the recovery copy is for. */
export function hasUnsavedWork(state: StoreState): boolean {
  return isUnsaved(state) || unfinishedDrafts(state).length > 0;
}

/** What no save can store yet, such as half an answer. A draft whose owner was deleted waits for an undo. */
export function unfinishedDrafts({ drafts, model }: Pick<StoreState, 'drafts' | 'model'>): Draft[] {
  return drafts.filter(
    (draft) =>
      !isOfTable(draft.place) &&
      hasOwner(model, draft.place) &&
      (!isRefusedText(draft) || isStillRefused(model, draft)),
  );
}

function hasOwner(model: Model, { table, network, node }: DraftPlace) {
  if (table) return !!model.dataTables?.some(({ id }) => id === table);
  const owner = networkById(model, network);
  return !network || (!!owner && (!node || owner.nodes.some(({ id }) => id === node)));
}

/** The drafts that undo steps hold. */
export function editedTables(drafts: Draft[]): Draft[] {
  return drafts.filter(({ place }) => isOfTable(place));
}

const isOfTable = ({ table, field }: DraftPlace) => (table && !field) || field === FORECAST_STEPS;

/** The table of which a draft at this place is an edited copy. */
export function tableAt(model: Model, place: DraftPlace): DataTable | undefined {
  if (!isOfTable(place)) return undefined;
  if (place.table) return model.dataTables?.find(({ id }) => id === place.table);
  const network = networkById(model, place.network);
  const time = timeTableOf(model, network);
  return (
    network &&
    buildForecastStepsTable(
      network,
      inputNodesOf(model, network),
      timeTableColumns(network, time),
      time?.types,
    )
  );
}

/**
 * The drafts after a change of the model: edits of a table are laid over what it is now. `stored` is the edited copy
 * that has just become the table; what was typed after it stays.
 */
export function carriedDrafts(drafts: Draft[], before: Model, now: Model, stored?: Draft): Draft[] {
  if (!drafts.length || before.id !== now.id) return drafts;
  return drafts.flatMap((draft) => {
    const { place } = draft;
    if (place.node && !isRefusedText(draft) && asksOtherwise(before, now, place)) {
      tellOfLostAnswer(now, place);
      return [];
    }
    const edited = draft.value as DataTable;
    const is = tableAt(now, place);
    const taken = stored && isSamePlace(place, stored.place) ? (stored.value as DataTable) : undefined;
    const was = taken ?? tableAt(before, place);
    if (!is || (is === was && !taken)) return draft;
    const noted = taken ? withNotesSince(edited, tableAt(before, place) ?? is, taken) : edited;
    const value = !was || sameTable(was, is) ? noted : carriedEdits(edited, was, is);
    if (edited === taken || sameTable(value, is)) return [];
    return value === edited ? draft : { ...draft, value };
  });
}

function tellOfLostAnswer(model: Model, { network, node }: DraftPlace) {
  const asked = networkById(model, network)?.nodes.find(({ id }) => id === node);
  notify({
    id: 'lost-answer',
    intent: 'info',
    timeout: 10_000,
    title: `The answer begun for “${asked?.name || node}” is gone`,
    body: 'The node has other states or parents now, so another question is asked.',
  });
}

/** Half an answer is about states and a case of the parents, and there may be none like these any more. */
function asksOtherwise(before: Model, now: Model, { network, node }: DraftPlace): boolean {
  const [was, is] = [before, now].map((model) => {
    const owner = networkById(model, network);
    const asked = owner?.nodes.find(({ id }) => id === node);
    return owner && asked && gridFrame(owner, asked);
  });
  if (!was || !is) return false;
  const isMoved = is.states.some((label, i) => was.states[i] !== label && was.states.includes(label));
  const hasOthers = JSON.stringify(was.parents) !== JSON.stringify(is.parents);
  return isMoved || hasOthers || was.states.length !== is.states.length;
}

/** The drafts of a network or node that gets another id. */
export function renamedDrafts(drafts: Draft[], renamed: (place: DraftPlace) => DraftPlace): Draft[] {
  return drafts.length ? drafts.map((draft) => ({ ...draft, place: renamed(draft.place) })) : drafts;
}
