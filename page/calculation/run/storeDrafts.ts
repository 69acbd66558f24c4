import type { DataTable, Model } from '../../../common/document/documentTypes';
import { countOf } from '../../../common/text/countTexts';
import { networkNameOf, storeDataTable } from '../../engine/constructs/rebuildFromTables';
import { leaveField } from '../../kit/controls/leaveField';
import { constructsReadingTable } from '../../model/dataTables/constructTables';
import { listRowValueErrors } from '../../model/dataTables/dataChecks';
import { newDataTableId, uniqueTableName } from '../../model/dataTables/dataTables';
import { networkById } from '../../model/document/modelLookUps';
import { timeTableColumns, timeTableOf, withoutBlankSteps } from '../../model/document/timeTable';
import { inputNodesOf } from '../../model/dynamic/forecastSteps';
import { forecastFromTable, MOST_FORECAST_STEPS, TOO_MANY_STEPS } from '../../model/dynamic/forecastTable';
import { automaticRunEnded, calculationEnded } from '../../model/modelEdits/replaceModel';
import {
  ANALYSIS_DATA,
  type Draft,
  type DraftPlace,
  draftAt,
  FORECAST_STEPS,
  tableAt,
} from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';

const store = useModelStore.getState;

/** Puts all that was typed into the model, with the analyses that are built from it. Before the model is saved. */
export async function storeDrafts(): Promise<void> {
  leaveField();
  const { model, drafts } = store();
  // Storing a table waits for a calculation; half an answer, which stays a draft, is no reason to.
  await storeEach(drafts.flatMap(({ place }) => (tableAt(model, place) ? place : [])));
}

export async function storeEach(places: DraftPlace[]): Promise<void> {
  for (const place of places) await storeNow(place);
}

useModelStore.subscribe(({ drafts }, before) => {
  if (drafts === before.drafts) return;
  const again = drafts.filter((draft) => draft.isStored && !before.drafts.includes(draft));
  if (again.length) void storeEach(again.map(({ place }) => place));
});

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
 * Stores the edits of one table, after those that are being stored, and after a calculation that the user started.
 * `tell` learns what to say of it, and once more when the networks that read the table are built.
 */
export function storeDraft(place: DraftPlace, tell: (text: string) => void = () => {}): Promise<void> {
  const turn = last.then(async () => {
    if (!(await automaticRunEnded())) await calculationEnded();
    const { model, drafts } = store();
    const edited = draftAt(drafts, place) as DataTable | undefined;
    if (!edited || !tableAt(model, place)) return;
    // The steps ahead were typed for the rows that the table still has.
    const ahead = drafts.filter((draft) => isAheadOf(model, draft, place.table));
    for (const draft of ahead) storeForecast(draft.place, draft.value as DataTable);
    if (place.network) storeForecast(place, edited);
    const stored = place.network
      ? undefined
      : await storeDataTable(withoutBlankSteps(model, edited), { draft: edited });
    // A calculation that began just then refuses it, and says so.
    if (place.table ? !stored : draftAt(store().drafts, place) === edited) return;
    tell('Saved.');
    void stored?.built.then((names) => {
      if (names.length) tell(`${updatedText(names)}${leftOutText(tableAt(model, place)!, names)}`);
    });
  });
  last = turn.catch(() => {});
  return turn;
}

/** Data typed into a form that goes: edits of a data set stay such, and others, also pasted over one, become one. */
export function keepAnalysisData(): void {
  const { model, drafts, setDraft, putDataTable } = store();
  const typed = draftAt(drafts, ANALYSIS_DATA) as DataTable | undefined;
  if (!typed) return;
  setDraft(ANALYSIS_DATA);
  const isStored = model.dataTables?.some(({ id }) => id === typed.id);
  if (isStored && !typed.isOther) {
    setDraft({ table: typed.id }, typed);
    return;
  }
  const own: DataTable = isStored ? { ...typed, id: newDataTableId(), origin: { kind: 'dialog' } } : typed;
  putDataTable({ ...own, name: uniqueTableName(model, typed.name) });
}

function updatedText(names: string[]) {
  const [which, them] = names.length > 1 ? [`${names.length} analyses`, 'them'] : ['the analysis', 'it'];
  return `Saved. Updated ${which}: ${names.join(', ')} - calculate ${them} to see the new results.`;
}

/** Rows that were read until a cell was typed that no number can be read from. */
function leftOutText({ id, rows: before }: DataTable, names: string[]): string {
  const { model } = store();
  const table = model.dataTables?.find((each) => each.id === id);
  if (!table) return '';
  const known = new Set(before);
  const updated = constructsReadingTable(model, id).filter(({ network }) =>
    names.includes(networkNameOf(network)),
  );
  const problems = updated
    .flatMap((construct) => listRowValueErrors(construct, table, construct.dataTable?.map ?? {}))
    .filter(({ row }) => !known.has(table.rows[row]));
  const rows = new Set(problems.map(({ row }) => row));
  if (!rows.size) return '';
  const [{ row, reason }] = problems;
  const others = rows.size > 1 ? ` and ${countOf(rows.size - 1, 'more row')}` : '';
  return ` Left out: row ${row + 1} (${reason})${others}.`;
}

function isAheadOf(model: Model, { place }: Draft, tableId: string | undefined) {
  const { dbn } = networkById(model, place.network) ?? {};
  return !!tableId && place.field === FORECAST_STEPS && dbn?.tableId === tableId;
}

/** What was typed for the steps ahead is a setting of the network. */
function storeForecast(place: DraftPlace, edited: DataTable) {
  const { model, setDbnSettings } = store();
  const network = networkById(model, place.network)!;
  const naming = timeTableColumns(network, timeTableOf(model, network));
  const inputs = inputNodesOf(model, network);
  const steps = forecastFromTable(edited, inputs, naming, network.dbn?.futureInputs);
  if (steps.horizon > MOST_FORECAST_STEPS) throw new Error(TOO_MANY_STEPS);
  setDbnSettings(network.id, steps, { place, value: edited });
}
