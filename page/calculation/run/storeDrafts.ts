import type { DataTable } from '../../../common/document/documentTypes';
import { saveDataTableAndRebuild } from '../../engine/constructs/rebuildFromTables';
import { leaveField } from '../../kit/controls/leaveField';
import { uniqueTableName } from '../../model/dataTables/dataTables';
import { timeTableColumns, timeTableOf, withoutBlankSteps } from '../../model/document/timeTable';
import { inputNodesOf } from '../../model/dynamic/forecastSteps';
import { forecastFromTable, MOST_FORECAST_STEPS, TOO_MANY_STEPS } from '../../model/dynamic/forecastTable';
import { automaticRunEnded, calculationEnded } from '../../model/modelEdits/replaceModel';
import { ANALYSIS_DATA, type DraftPlace, draftAt, FORECAST_STEPS, tableAt } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { networkById } from '../../model/store/storeModelHelpers';

const store = useModelStore.getState;

/** Puts all that was typed into the model, with the analyses that are built from it. Before the model is saved. */
export async function storeDrafts(): Promise<void> {
  leaveField();
  const { model, drafts } = store();
  // Storing a table waits for a calculation; half an answer, which stays a draft, is no reason to.
  const tables = drafts.filter(({ place }) => tableAt(model, place));
  for (const { place } of tables) await storeNow(place);
}

/** Where nobody waits for the answer. */
async function storeNow(place: DraftPlace) {
  await storeDraft(place).catch(({ message }: Error) =>
    store().showNotice('Not everything was stored', message),
  );
}

/** Ends when no calculation keeps anything out of the model that was typed into a field. */
export async function entriesStored(): Promise<void> {
  const isWaiting = () => store().calculating || store().calcSequence || !!store().waitingEntries.length;
  if (!isWaiting()) return;
  await new Promise<void>((resolve) => {
    const stop = useModelStore.subscribe(() => {
      if (isWaiting()) return;
      stop();
      resolve();
    });
  });
}

let last: Promise<unknown> = Promise.resolve();

/**
 * Stores the edits of one table, after those that are being stored, and after a calculation that the user started;
 * answers what to say of it.
 */
export function storeDraft(place: DraftPlace): Promise<string> {
  const turn = last.then(async () => {
    if (!(await automaticRunEnded())) await calculationEnded();
    const { model, drafts } = store();
    const edited = draftAt(drafts, place) as DataTable | undefined;
    if (!edited || !tableAt(model, place)) return '';
    const told = place.network ? storeForecast(place.network, edited) : await storeTable(edited);
    // A calculation that began just then refuses it, and says so.
    return draftAt(store().drafts, place) === edited ? '' : told;
  });
  last = turn.catch(() => {});
  return turn;
}

/** The same for several, as one undo step unless the user changes something meanwhile. */
export async function storeTogether(places: DraftPlace[]): Promise<void> {
  const { model: before, drafts } = store();
  const open = places.filter((place) => draftAt(drafts, place));
  for (const place of open) await storeNow(place);
  const { past, squashUndoSince } = store();
  if (past.lastIndexOf(before) === past.length - open.length) squashUndoSince(before);
}

/** Data typed into a form that goes: edits of a data set stay such, and others become one. */
export function keepAnalysisData(): void {
  const { model, drafts, setDraft, putDataTable } = store();
  const typed = draftAt(drafts, ANALYSIS_DATA) as DataTable | undefined;
  if (!typed) return;
  setDraft(ANALYSIS_DATA);
  if (model.dataTables?.some(({ id }) => id === typed.id)) setDraft({ table: typed.id }, typed);
  else putDataTable({ ...typed, name: uniqueTableName(model, typed.name) });
}

async function storeTable(edited: DataTable) {
  const names = await saveDataTableAndRebuild(withoutBlankSteps(store().model, edited), edited);
  if (!names.length) return 'Saved.';
  const [which, them] = names.length > 1 ? [`${names.length} analyses`, 'them'] : ['the analysis', 'it'];
  return `Saved. Updated ${which}: ${names.join(', ')} - calculate ${them} to see the new results.`;
}

/** What was typed for the steps ahead is a setting of the network. */
function storeForecast(networkId: string, edited: DataTable) {
  const { model, setDbnSettings, setDraft } = store();
  const network = networkById(model, networkId)!;
  const naming = timeTableColumns(network, timeTableOf(model, network));
  const inputs = inputNodesOf(model, network);
  const steps = forecastFromTable(edited, inputs, naming, network.dbn?.futureInputs);
  if (steps.horizon > MOST_FORECAST_STEPS) throw new Error(TOO_MANY_STEPS);
  setDbnSettings(networkId, steps);
  setDraft({ network: networkId, field: FORECAST_STEPS });
  return 'Saved.';
}
