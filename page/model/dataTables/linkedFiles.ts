import type { DataTable, Model, Network } from '../../../common/document/documentTypes';
import { effectiveEngine } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { isSpecFromTable } from '../document/constructSpecs';
import { networkById } from '../document/modelLookUps';
import { upstreamNetworks } from '../networks/networkOrder';
import { useModelStore } from '../store/modelStore';
import type { DataLinkState } from '../store/storeRecords';
import type { StoreState } from '../store/storeState';
import { tablesNamedBy } from './tableReaders';

/*
 * The rows of a linked table stand in a file. A model begins without them, and so does one that Undo or an older
 * version brings back: until the file was read, nobody may take the table for an empty one.
 */

type Links = Pick<StoreState, 'model' | 'dataLinkStates'>;

/** Whether the state tells of the rows that the table has now. */
function isToldOf({ rows }: DataTable, state: DataLinkState | undefined): boolean {
  return !!state && state.rows === rows;
}

/** The linked tables whose file has to be read. */
export function unreadLinkedTables({ model, dataLinkStates }: Links): DataTable[] {
  return (model.dataTables ?? []).filter((table) => {
    const state = entryOf(dataLinkStates, table.id);
    return table.link && state?.status !== 'reading' && !isToldOf(table, state);
  });
}

let readFiles: (() => Promise<void>) | undefined;

/** Reading is done by a room above this one, since it builds learned networks again. */
export function setLinkedFileReader(reader: () => Promise<void>): void {
  readFiles = reader;
}

/**
 * To be awaited before a calculation takes the model: ends when every linked file was read, or could not be. False when
 * another model was opened meanwhile, which waits for no file of this one.
 */
export async function linkedFilesRead(): Promise<boolean> {
  const { opening } = useModelStore.getState();
  let stop = () => {};
  const left = new Promise<void>((resolve) => {
    stop = useModelStore.subscribe((now) => now.opening !== opening && resolve());
  });
  await Promise.race([readFiles?.(), left]).finally(stop);
  return useModelStore.getState().opening === opening;
}

/** Why the networks (all, without a list) cannot be calculated: a file that they read is not there. */
export function missingDataProblem(networkIds?: readonly string[] | null): string | undefined {
  const { model, dataLinkStates, particle } = useModelStore.getState();
  const missing = (model.dataTables ?? []).filter((table) => {
    const state = entryOf(dataLinkStates, table.id);
    const isRead = isToldOf(table, state) && (state!.status === 'ok' || state!.status === 'changed');
    return table.link && !table.rows.length && !isRead;
  });
  if (!missing.length) return undefined;
  const ids = networkIds ?? model.networks.map(({ id }) => id);
  // Samples of what a network reads are drawn anew with it.
  const sampled = ids.filter((id) => {
    const network = networkById(model, id);
    return network && effectiveEngine(network, particle, model) === 'particle';
  });
  const read = new Set([...ids, ...sampled.flatMap((id) => [...upstreamNetworks(model, id)])]);
  const networks = model.networks.filter(({ id }) => read.has(id));
  const needed = missing.filter((table) => networks.some((network) => readsTable(model, network, table)));
  return needed.length
    ? needed.map((table) => missingText(table, entryOf(dataLinkStates, table.id))).join(' ')
    : undefined;
}

function readsTable(model: Model, { id, dbn, nodes }: Network, table: DataTable): boolean {
  return (
    dbn?.tableId === table.id ||
    nodes.some((node) => tablesNamedBy(node).includes(table.name)) ||
    !!model.constructs?.some(
      (construct) =>
        construct.network === id && construct.dataTable?.id === table.id && isSpecFromTable(construct),
    )
  );
}

function missingText({ name, link }: DataTable, state: DataLinkState | undefined) {
  const isThere = state?.status === 'error' && state.message;
  const why = isThere ? `cannot be read: ${isThere.replace(/\.$/, '')}` : `is missing: ${link!.absPath}`;
  return `The file of the data set “${name}” ${why}. Show where it is now under Data, Data sets.`;
}
