import type { DataTable, Model } from '../../../common/document/documentTypes';
import { carriedEdits, sameTable } from '../dataTables/carriedEdits';
import { timeTableColumns, timeTableOf } from '../document/timeTable';
import { buildForecastStepsTable, inputNodesOf } from '../dynamic/forecastSteps';
import { gridFrame } from '../tables/gridFrames';
import type { StoreTools } from './storeActions';
import { networkById } from './storeModelHelpers';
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
}

/** The steps ahead of a dynamic network are edited in a table that is made of its settings. */
export const FORECAST_STEPS = 'forecast steps';

/** A data table typed into the form of a new analysis, which will make a data set of it. */
export const ANALYSIS_DATA: DraftPlace = { field: 'data of a new analysis' };

/** Begins the fields of what was typed for My Library; the rest tells for which item. */
export const LIBRARY_ITEM = 'library item';

export interface DraftActions {
  /** Without a value the draft goes. */
  setDraft(place: DraftPlace, value?: unknown): void;
}

export function draftActions({ get, guardedUpdate }: StoreTools): DraftActions {
  return {
    setDraft(place, value) {
      const { drafts } = get();
      if (draftAt(drafts, place) === value) return;
      const others = drafts.filter((draft) => !isSamePlace(draft.place, place));
      guardedUpdate({ drafts: value === undefined ? others : [...others, { place, value }] });
    },
  };
}

export function draftAt(drafts: readonly Draft[], place: DraftPlace): unknown {
  return drafts.find((draft) => isSamePlace(draft.place, place))?.value;
}

function isSamePlace(a: DraftPlace, b: DraftPlace) {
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
  return drafts.filter(({ place }) => !isOfTable(place) && hasOwner(model, place));
}

function hasOwner(model: Model, { table, network, node }: DraftPlace) {
  if (table) return !!model.dataTables?.some(({ id }) => id === table);
  const owner = networkById(model, network);
  return !network || (!!owner && (!node || owner.nodes.some(({ id }) => id === node)));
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
export function carriedDrafts(drafts: Draft[], before: Model, now: Model, stored?: DataTable): Draft[] {
  if (!drafts.length || before.id !== now.id) return drafts;
  return drafts.flatMap((draft) => {
    const { place } = draft;
    if (place.node && asksOtherwise(before, now, place)) return [];
    const edited = draft.value as DataTable;
    const is = tableAt(now, place);
    const wasStored = !!place.table && place.table === stored?.id;
    const was = wasStored ? stored : tableAt(before, place);
    if (!is || (is === was && !wasStored)) return draft;
    const value = !was || sameTable(was, is) ? edited : carriedEdits(edited, was, is);
    if (edited === stored || sameTable(value, is)) return [];
    return value === edited ? draft : { ...draft, value };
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
