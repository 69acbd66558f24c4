import type { DataFileInfo } from '../../../common/bridge/bridgeTypes';
import type { DataTable } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { DelimitedTable } from '../../../common/files/delimitedText';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { type FollowedData, networksBuilt, toldOf } from '../../engine/constructs/networksBuilt';
import { storeWithReaders } from '../../engine/constructs/rebuildFromTables';
import { newDataTableId, uniqueTableName } from '../../model/dataTables/dataTables';
import { setLinkedFileReader, unreadLinkedTables } from '../../model/dataTables/linkedFiles';
import { calculationEnded, refusedWhileCalculating } from '../../model/modelEdits/replaceModel';
import { notify } from '../../model/notices/notifications';
import { useModelStore } from '../../model/store/modelStore';
import type { DataLinkState } from '../../model/store/storeRecords';
import {
  base64ToBytes,
  readInfo,
  readLinkedTable,
  readParquetTable,
  UNREADABLE,
} from '../files/readDataFiles';
import { dataFileName, encodeDataTable, readsBackAs, type WrittenFormat } from '../files/writeDataFiles';
import {
  isKnownPlace,
  linkCandidatePaths,
  linkFormat,
  modelSavePath,
  newDataLink,
  noteAskedFor,
} from './dataLinks';

/*
 * Tables whose rows stay in a file. They are read when the model opens; the model keeps a link only.
 */

const store = useModelStore.getState;

const tableById = (id: string) => store().model.dataTables?.find((table) => table.id === id);
const setState = (id: string, state: DataLinkState | null, rows = tableById(id)?.rows) =>
  store().setDataLinkState(id, state && { ...state, rows });

/** Lets the user choose a file and adds a table linked to it; answers its id, or null when none was added. */
export async function linkDataFile(): Promise<string | null> {
  if (!window.desktop?.pickDataFile) throw new Error('Linking a data file needs the desktop app.');
  if (refusedWhileCalculating()) return null;
  const modelId = store().model.id;
  const info = readInfo(await window.desktop.pickDataFile());
  if (!info) return null;
  const cells = await readLinkedTable(info);
  if (store().model.id !== modelId || refusedWhileCalculating()) return null;
  const name = (info.name || 'Data').replace(/\.[^.]*$/, '') || 'Data';
  const table: DataTable = {
    ...{ id: newDataTableId(), name: uniqueTableName(store().model, name), ...cells },
    link: newDataLink(info, modelSavePath()),
  };
  store().putDataTable(table);
  setState(table.id, { status: 'ok', path: info.path });
  return table.id;
}

/**
 * Reads a linked file again. Whatever happens is told by the table's state; its rows stay where reading fails. Ends when
 * the networks that read it are built.
 */
export async function reloadLinkedTable(tableId: string, candidates?: string[]): Promise<void> {
  const link = tableById(tableId)?.link;
  for (const place of candidates ?? (link ? linkCandidatePaths(link, modelSavePath()) : []))
    noteAskedFor(place);
  const changed = await readLinkedFile(tableId, candidates);
  await changed?.told;
}

/** Ends when the model has the file's rows. */
async function readLinkedFile(
  tableId: string,
  candidates?: string[],
): Promise<{ told: Promise<void> } | undefined> {
  const link = tableById(tableId)?.link;
  if (!link) return undefined;
  if (!window.desktop?.readDataFile) {
    setState(tableId, { status: 'unsupported', message: 'Linked data files are read by the desktop app.' });
    return undefined;
  }
  const { opening } = store();
  setState(tableId, { status: 'reading' });
  let path: string | undefined;
  try {
    const places = candidates ?? linkCandidatePaths(link, modelSavePath());
    const info = await window.desktop.readDataFile(places.filter(isKnownPlace));
    path = info.path;
    const unasked = places.find((place) => !isKnownPlace(place));
    if (!info.ok && info.missing && unasked)
      throw new Error(`“${unasked}” is on another computer. “Reload” reads it.`);
    if (!info.ok && info.missing) {
      const message = `File not found: ${link.path || link.absPath}`;
      setState(tableId, { status: 'missing', path: link.absPath, message });
      return undefined;
    }
    const cells = await readLinkedTable(readInfo(info)!);
    await calculationEnded();
    // Another model may have been opened while the file was read.
    if (store().opening !== opening) return undefined;
    const changed = await applyLinkedFileRead(tableId, cells, info as DataFileInfo);
    if (store().opening !== opening) return undefined;
    setState(tableId, { status: 'ok', path }, cells.rows);
    return changed && { told: tellChangedFile(tableId, changed) };
  } catch (error) {
    if (store().opening === opening)
      setState(tableId, { status: 'error', message: (error as Error).message || UNREADABLE, path });
    return undefined;
  }
}

/** What the networks that read a changed file were built from before. */
interface ChangedFile {
  rows: DataTable['rows'];
  built: string;
  /** Networks that its new data do not fit. */
  refused: FollowedData[];
}

/**
 * Puts what a linked file holds into its table. When that is new, the networks that were made from other data follow it.
 */
async function applyLinkedFileRead(
  tableId: string,
  cells: DelimitedTable,
  info: DataFileInfo,
): Promise<ChangedFile | undefined> {
  const table = tableById(tableId);
  if (!table?.link) return undefined;
  const { hash, built = hash } = table.link.fingerprint;
  const { fingerprint } = newDataLink(info, undefined);
  const isNew = !!hash && hash !== info.hash;
  const link = {
    ...table.link,
    absPath: info.path || table.link.absPath,
    format: linkFormat(info.format || table.link.format),
    fingerprint,
  };
  const { columns, rows, unclear } = cells;
  const read: DataTable = { ...table, columns, rows, unclear, link };
  if (!built || built === info.hash) {
    store().putLinkedData(read, { isNew });
    return undefined;
  }
  const refused = await storeWithReaders(read, (readers, refused) => {
    // Large data take a moment, in which the table may get another name, or go.
    const now = tableById(tableId);
    const changed = now && { ...read, name: now.name };
    return (
      !!changed &&
      store().putLinkedData(refused.length ? notBuilt(changed, built) : changed, { isNew: true, readers })
    );
  });
  return refused ? { rows: read.rows, built, refused } : undefined;
}

/** The link remembers what could not be built, and the next reading tries it again. */
function notBuilt(table: DataTable, built: string): DataTable {
  const { fingerprint, ...link } = table.link!;
  return { ...table, link: { ...link, fingerprint: { ...fingerprint, built } } };
}

/** Says which networks follow the changed file. */
async function tellChangedFile(tableId: string, { rows, built, refused }: ChangedFile): Promise<void> {
  const ended = (await networksBuilt(refused)).filter(({ table }) => table?.id === tableId);
  const table = tableById(tableId);
  if (!ended.length || table?.rows !== rows) return;
  const told = toldOf(ended);
  if (told.failed) store().putLinkedData(notBuilt(table, built), { isNew: false });
  const { path } = entryOf(store().dataLinkStates, tableId) ?? {};
  setState(tableId, { status: 'changed', message: changedFileText(told), path });
  notify({
    ...{ id: `data link ${tableId}`, intent: 'warning', timeout: 0 },
    title: `Data set “${table.name}” changed`,
    body: noticeText(told),
  });
}

const FILE_CHANGED = 'has changed since this model was saved';

/** What the table's state says. */
function changedFileText({ changed, failed }: ReturnType<typeof toldOf>): string {
  const [was, needs] = changed.length > 1 ? ['were', 'need'] : ['was', 'needs'];
  const rebuilt = `: ${changed.join(', ')} ${was} rebuilt from it and ${needs} calculating`;
  return `The file ${FILE_CHANGED}${changed.length ? rebuilt : ''}.${failed && ` ${failed}`}`;
}

function noticeText({ changed, failed }: ReturnType<typeof toldOf>): string {
  const rebuilt = ` Rebuilt from it: ${changed.join(', ')} - calculate to update the results.`;
  return `Its file ${FILE_CHANGED}.${changed.length ? rebuilt : ''}${failed && ` ${failed}`}`;
}

/** Reads the linked files whose rows the open model does not have, one after the other. */
export function readAllLinkedTables(): Promise<void> {
  const { opening } = store();
  const nextTable = () => (store().opening === opening ? unreadLinkedTables(store())[0] : undefined);
  const reading = (readings.get(opening) ?? Promise.resolve()).then(async () => {
    for (let next = nextTable(); next; next = nextTable()) await readLinkedFile(next.id);
  });
  readings.set(opening, reading);
  return reading;
}

/** By model: the files of one that was open before keep no other waiting. */
const readings = new WeakMap<object, Promise<void>>();

const networksFollowing = async () => void (await networksBuilt());

/** The same before a calculation, for which a file that was missing may be there now. The networks have to follow it. */
setLinkedFileReader(() => {
  const { model, dataLinkStates } = store();
  for (const { id, link, rows } of model.dataTables ?? []) {
    const { status } = entryOf(dataLinkStates, id) ?? {};
    if (link && !rows.length && (status === 'missing' || status === 'error')) setState(id, null);
  }
  return readAllLinkedTables().then(networksFollowing);
});

/** Lets the user say where a linked file is now. */
export async function relocateLinkedFile(tableId: string): Promise<void> {
  if (refusedWhileCalculating()) return;
  const info = readInfo((await window.desktop?.pickDataFile?.()) ?? null);
  const table = tableById(tableId);
  if (!info?.path || !table || refusedWhileCalculating()) return;
  if (table.link) {
    const { path: _old, ...link } = table.link;
    const format = linkFormat(info.format || link.format);
    store().putDataTable({ ...table, link: { ...link, absPath: info.path, format } });
  }
  await reloadLinkedTable(tableId, [info.path]);
}

/** Writes a table to a file of its own and links it; false when no file was written. */
export async function saveDataTableToFile(tableId: string, format: WrittenFormat): Promise<boolean> {
  const table = tableById(tableId);
  if (!table || !window.desktop?.saveDataFile || refusedWhileCalculating()) return false;
  const double = table.columns.find((name, i) => table.columns.indexOf(name) !== i);
  if (double !== undefined)
    throw new Error(`Two columns are named “${double}”. Give each a name of its own first.`);
  const payload = await encodeDataTable(table, format);
  const { text, base64 } = payload;
  // The rows leave the model with the next save, so the file has to give back the same ones.
  const read = base64 ? await readParquetTable(base64ToBytes(base64)) : parseDelimitedText(text ?? '');
  if (!read || !readsBackAs(table, read))
    throw new Error(
      `The file does not read back the same. ${base64 ? 'The data stay in the model.' : 'Choose Parquet.'}`,
    );
  const info = await window.desktop.saveDataFile(dataFileName(table.name, format), payload);
  if (!info || refusedWhileCalculating()) return false;
  // An edit made meanwhile is not in the file.
  if (tableById(tableId) !== table)
    throw new Error('The data set changed while the file was written, so it was not linked. Save it again.');
  store().putDataTable({ ...table, link: { ...newDataLink(info, modelSavePath()), format } });
  setState(tableId, { status: 'ok', path: info.path });
  return true;
}

/** Makes the rows of a linked table the model's own. The file stays as it is. */
export function embedLinkedTable(tableId: string): void {
  const table = tableById(tableId);
  if (!table?.link || refusedWhileCalculating()) return;
  const { link, ...own } = table;
  store().putDataTable(own);
  setState(tableId, null);
}
