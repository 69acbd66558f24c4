import type { Model } from '../../../common/document/documentTypes';
import { modelDefaultEngine } from '../../../common/document/engineChoice';
import { withOwnEditedViews } from '../basis/editedViews';
import { withOwnFigures } from '../basis/ownFigures';
import { networkById } from '../document/modelLookUps';
import { generatedEditNotice, guardGeneratedNetworks } from '../networks/generatedNetworks';
import { type LearningDataConflict, mergeLearningData } from '../networks/learningData';
import { dismissAllNotes, notify } from '../notices/notifications';
import { carriedDrafts, type Draft, editedTables, isSamePlace } from './drafts';
import { appendModLog, type Change, changeLines } from './modificationLog';
import { needsNoOtherSave } from './savedContents';
import { answersAfter } from './shownAnswers';
import { type LastingChange, lastingSince, stepTo, withEditsStored } from './steps';
import type { ModelStore } from './storeActions';
import { UNDO_LIMIT } from './storeModelHelpers';
import type { StoreState } from './storeState';

/** Edits with the same key within this time of one another are one undo step. */
export const UNDO_MERGE_WINDOW_MS = 1000;

/** What an edit says of its model. Which figures it spoils, the store finds out by itself. */
interface ModelChange {
  /** What was done, for the modification log: with the network edited, or without one for a setting of them all. */
  why?: Change[];
  /** Only names and ids change: what was calculated stays so. */
  sameFigures?: boolean;
  /** The results go for good, though nothing that they rest on has changed. */
  forgets?: boolean;
  /** Another model takes the place of the open one, whose figures are none of its own. */
  opens?: boolean;
  /** The edited copy of a table that is in the model now. */
  storedDraft?: Draft;
  /** An earlier model comes back, with the edits of its time. */
  restores?: boolean;
}

type Update = Partial<StoreState> & ModelChange;
export type StoreUpdate = Update | ((state: ModelStore) => Update);

/** The ways in which actions write the state. Each answers false when the change was refused, and then nothing has changed. */
export interface StoreUpdates {
  guardedUpdate(update: StoreUpdate): boolean;
  /** Also changes the model while a calculation runs. */
  findingsUpdate(update: StoreUpdate): boolean;
  /** Joins the undo step of the change before when that had the same key and is not long past. */
  mergingUpdate(key: string, update: StoreUpdate): boolean;
  /**
   * For texts on which no figure rests. Each letter is stored at once, also while a calculation runs, and all that is
   * written with the same key is one undo step, until `endStep`.
   */
  textUpdate(key: string, update: StoreUpdate): boolean;
  /** The next change is an undo step of its own. */
  endStep(): void;
  /** Also changes networks that an analysis generated. */
  generatedUpdate(update: StoreUpdate): boolean;
  /**
   * Changes the model, generated networks too, without an undo step. `dirty` says whether there is then something to
   * save; "asBefore" is for a change that is not worth a save.
   */
  silentUpdate(update: StoreUpdate, options: SilentOptions): boolean;
  /** The same for what the user chooses: it stays so when he undoes or redoes something else. */
  lastingUpdate(change: LastingChange, options?: Partial<SilentOptions> & Pick<Update, 'why'>): boolean;
  /** How many changes a running calculation has kept out of the model. */
  refusals(): number;
}

interface SilentOptions {
  dirty: boolean | 'asBefore';
  whileCalculating?: boolean;
}

interface Write {
  mergeKey?: string;
  /** Joins the step before it however long ago that was. */
  isText?: boolean;
  whileCalculating?: boolean;
  generatedToo?: boolean;
  /** What the state gets in place of an undo step. */
  silent?: { dirty?: boolean };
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
  let refusals = 0;

  function write(update: StoreUpdate, options: Write = {}): boolean {
    const { whileCalculating, generatedToo, silent } = options;
    const state = store.getState();
    const { why, sameFigures, forgets, opens, storedDraft, restores, ...result } =
      typeof update === 'function' ? update(state) : update;
    if (!result.model) {
      const isEdit = !silent && !!result.drafts && hasOtherEdits(state.drafts, result.drafts);
      store.setState({ ...result, ...silent, ...(isEdit && undoStep(state, options, false)) });
      return true;
    }
    if (!whileCalculating && isLocked(state)) {
      refusals++;
      return false;
    }
    // What is told from here on is about the new model.
    if (result.model.id !== state.model.id) dismissAllNotes();

    const merged = withOneLearningData(state, result.model, result.activeCaseId);
    const allowed = silent || generatedToo ? merged : withoutGeneratedEdits(state.model, merged);
    if (!allowed) return false;
    const edited = silent || generatedToo || opens ? allowed : withViewsOwned(state.model, allowed);
    const { model, remembered, changed } = withOwnFigures(
      edited,
      { ...(!opens && { model: state.model }), remembered: result.remembered ?? state.remembered },
      { sameFigures, forgets },
    );
    const { activeCaseId = state.activeCaseId } = result;
    const found: Partial<StoreState> = {
      model,
      remembered,
      drafts: restores
        ? result.drafts
        : carriedDrafts(result.drafts ?? state.drafts, state.model, model, storedDraft),
      particle: modelDefaultEngine(model) === 'particle',
      dbnResults: answersAfter(
        result.dbnResults ? { model: edited, activeCaseId, dbnResults: result.dbnResults } : state,
        { model, activeCaseId },
      ),
      ...(why && { modLog: appendModLog(result.modLog ?? state.modLog, changeLines(model, changed, why)) }),
      // Findings are the case's own, and its last failure may have had nothing to do with them.
      ...(why && changed.size && !whileCalculating && { caseCalcErrors: {} }),
    };

    const isStep = !silent && model !== state.model;
    if (!isStep) last = { at: 0 };
    if (silent && silent.dirty === undefined) needsNoOtherSave(model, state.model);
    store.setState({
      ...result,
      ...found,
      ...(isStep
        ? {
            dirty: true,
            ...((storedDraft && editsStored(state, storedDraft)) || undoStep(state, options)),
          }
        : silent),
    });
    return true;
  }

  function undoStep(state: StoreState, { mergeKey, isText }: Write, changesModel = true) {
    const at = Date.now();
    const isSoon = isText || at - last.at < UNDO_MERGE_WINDOW_MS;
    const merges = mergeKey !== undefined && mergeKey === last.key && isSoon;
    last = { key: mergeKey, at };
    if (merges) return { future: [] };
    const past = [...state.past, stepTo(state, changesModel)].slice(-UNDO_LIMIT);
    // Nothing goes further back than the first step.
    return { past, future: [], lasting: lastingSince(past[0], state.lasting) };
  }

  /** The edits of a table are steps already, if the history still knows them. What can be redone stays when Undo stores them. */
  function editsStored({ model, past, future, drafts }: StoreState, { place }: Draft) {
    const isAgain = drafts.some((draft) => draft.isStored && isSamePlace(draft.place, place));
    if (!past.length && !isAgain) return undefined;
    last = { at: 0 };
    return { past: withEditsStored(past, model, place), future: isAgain ? future : [] };
  }

  const silentUpdate: StoreUpdates['silentUpdate'] = (update, { dirty, whileCalculating }) =>
    write(update, { silent: dirty === 'asBefore' ? {} : { dirty }, whileCalculating });

  return {
    guardedUpdate: (update) => write(update),
    findingsUpdate: (update) => write(update, { whileCalculating: true }),
    mergingUpdate: (mergeKey, update) => write(update, { mergeKey }),
    textUpdate: (mergeKey, update) => write(update, { mergeKey, isText: true, whileCalculating: true }),
    endStep() {
      last = { at: 0 };
    },
    generatedUpdate: (update) => write(update, { generatedToo: true }),
    silentUpdate,
    lastingUpdate: (change, { why, dirty = true, whileCalculating } = {}) =>
      silentUpdate(({ model, lasting }) => ({ model: change(model), lasting: [...lasting, change], why }), {
        dirty,
        whileCalculating,
      }),
    refusals: () => refusals,
  };
}

function hasOtherEdits(before: Draft[], now: Draft[]) {
  const [were, are] = [before, now].map(editedTables);
  return were.length !== are.length || were.some((edit, i) => edit !== are[i]);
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
  const name = networkById(model, network)?.name ?? network;
  return `${name} (kept ${kept}; ${cases.join(', ')} differed)`;
}

function withViewsOwned(previous: Model, edited: Model): Model {
  const { model, owned } = withOwnEditedViews(previous, edited);
  if (owned.length)
    notify({
      intent: 'info',
      timeout: 8000,
      // A name that is being typed says nothing yet.
      title: `${networkById(previous, owned[0].id)?.name} is a network of its own now`,
      body: 'It was changed by hand: it no longer follows the dynamic network that it was written out from, and is saved with the model.',
    });
  return model;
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
