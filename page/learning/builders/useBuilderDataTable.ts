import { useMemo, useState } from 'react';
import type { DataTable } from '../../../common/document/documentTypes';
import type { DataSourceInfo } from '../../../common/document/learningTypes';
import { dataRolesOf } from '../../model/dataTables/dataRoles';
import { newDataTableId, rowsFilterProblem, uniqueTableName } from '../../model/dataTables/dataTables';
import { EXAMPLE_ORIGIN } from '../../model/dataTables/dataToAnalyse';
import { type NameNow, renamedColumns } from '../../model/dataTables/renamedColumns';
import { useModelStore } from '../../model/store/modelStore';
import type { DataSetChoice } from '../data/ColumnRolesTable';
import { isNumericColumn, withKnownNumbers } from '../data/columnProfile';
import {
  type BuilderData,
  bindBuilderData,
  dataOfConstruct,
  hasOtherColumns,
  tableToRead,
  takeDataSetHandoff,
  withSeparateCopy,
} from './builderData';

interface BuilderDataOptions {
  /** The construct that is edited; null for a new network. */
  editId: string | null;
  /** Shown until the user brings data. The same object as long as it is the same example. */
  example: Pick<DataTable, 'columns' | 'rows'>;
  /** Called when other data take the place of these: what was chosen for their columns no longer holds. */
  onOtherData(): void;
  /** Called when columns join the data, or an example becomes the user's own: what was found of the others stays. */
  onJoined?(added: string[]): void;
  /** Called then when columns are called otherwise: what was chosen for them follows. */
  onRenamed(nameNow: NameNow): void;
}

export interface BuilderDataTable extends BuilderData {
  /** What the chooser shows. */
  data: DataSetChoice;
  /** The rows to learn from, with the columns' stated types, levels and roles. */
  table: DataTable;
  /** Why it is not clear which rows are meant. */
  problem?: string;
  /** The user has not brought data yet. */
  isExample: boolean;
  source?: DataSourceInfo;
  clearSource(): void;
  choose(data: DataSetChoice): void;
  /** Reads a copy of the construct's data set, which no other network reads. */
  separate(constructId: string): void;
  /** Takes the edits that are not saved yet. */
  edit(draft: DataTable | undefined): void;
  /** Changes the data for this network only: a data set of the model stays as it is, and a copy is read. */
  changeRows(change: (rows: string[][]) => string[][]): void;
  /**
   * Binds the construct to the data. Roles whose column bears their name are found; `roles` says which columns the
   * others have, or with `undefined` that a role has none.
   */
  commit(
    constructId: string,
    networkName: string,
    roles?: Record<string, string | undefined>,
  ): Promise<string[]>;
}

interface Held extends BuilderData {
  source?: DataSourceInfo;
}

/** The data of a form that reads a table: those of the edited network, the data set it was started from, or an example. */
export function useBuilderDataTable(options: BuilderDataOptions): BuilderDataTable {
  const { editId, example, onOtherData, onJoined, onRenamed } = options;
  const [held, setHeld] = useState<Held>(() => openedData(editId));
  const [exampleId] = useState(newDataTableId);
  const shownExample = useMemo(
    (): DataSetChoice => ({
      table: { id: exampleId, name: 'Example data', ...example, origin: { kind: 'dialog' } },
      map: {},
    }),
    [exampleId, example],
  );
  const { draft, source } = held;
  const data = held.data ?? shownExample;
  const table = useMemo(() => {
    const read = tableToRead({ data, draft });
    const isOwn = data.table.rows !== example.rows;
    return draft && isOwn ? withKnownNumbers(read, numericColumns(data.table)) : read;
  }, [data, draft, example]);

  const isExample = !draft && data.table.rows === example.rows;
  const hold = (next: Held, shown: DataTable) => {
    setHeld(next);
    const isSame = shown.id === data.table.id;
    const nameNow = isSame ? renamedColumns(draft ?? data.table, shown) : undefined;
    // In place of an example other data may have columns of the same names.
    const isOther =
      (isExample && (!isSame || shown.isOther)) || hasOtherColumns(table.columns, shown.columns);
    if (isOther && !nameNow) return onOtherData();
    const before = nameNow ? table.columns.map(nameNow) : table.columns;
    const added = shown.columns.filter((name) => !before.includes(name));
    if (isExample || (added.length && table.rows.length)) onJoined?.(added);
    if (nameNow) onRenamed(nameNow);
  };
  return {
    ...{ data, draft, table, source },
    problem: rowsFilterProblem(draft ?? data.table, data.rows),
    isExample,
    clearSource: () => setHeld({ ...held, source: undefined }),
    choose(next) {
      // Another choice of rows leaves the edits that are not saved yet.
      if (next.table === data.table) setHeld({ ...held, data: next });
      else hold({ data: next }, next.table);
    },
    separate: (constructId) => setHeld({ source, ...withSeparateCopy(constructId, held) }),
    edit(edited) {
      const isExample = data.table.rows === example.rows;
      // It is the user's own from now on, also when another example would be shown.
      const own = isExample ? { ...data, table: { ...data.table, name: 'New data' } } : data;
      if (edited) hold({ data: own, draft: edited, source }, edited);
      else if (draft) hold({ data: isExample ? undefined : data, source }, data.table);
    },
    changeRows(change) {
      const { link: _file, ...before } = draft ?? data.table;
      const isStored = useModelStore.getState().model.dataTables?.some(({ id }) => id === before.id);
      const copy: DataTable = {
        ...before,
        rows: change(before.rows),
        ...(isStored && {
          id: newDataTableId(),
          name: uniqueTableName(useModelStore.getState().model, `${before.name} (copy)`),
          origin: { kind: 'copy', from: before.name },
        }),
      };
      setHeld({ data: { ...data, table: copy }, source });
    },
    commit(constructId, networkName, roles = {}) {
      const { model } = useModelStore.getState();
      const construct = model.constructs!.find(({ id }) => id === constructId)!;
      const { columns } = table;
      const named = dataRolesOf(construct).map(({ key, label }) => [key, label] as const);
      const all: Record<string, string | undefined> = { ...Object.fromEntries(named), ...roles };
      const map = Object.entries(all).flatMap(([key, column]) =>
        column !== undefined && columns.includes(column) ? [[key, column]] : [],
      );
      const chosen = draft ?? data.table;
      const isStored = model.dataTables?.some(({ id }) => id === chosen.id);
      const origin = chosen.rows === example.rows ? EXAMPLE_ORIGIN : chosen.origin;
      const toBind = isStored ? chosen : { ...chosen, origin, name: nameFor(chosen, networkName) };
      return bindBuilderData(constructId, {
        data: { ...data, table: toBind, map: Object.fromEntries(map) },
      });
    },
  };
}

const numericColumns = (table: DataTable) => table.columns.filter((name) => isNumericColumn(table, name));

function openedData(editId: string | null): Held {
  const { model } = useModelStore.getState();
  const edited = model.constructs?.find(({ id }) => id === editId);
  if (edited) return { data: dataOfConstruct(model, edited), source: edited.spec.dataSource };
  const handoff = takeDataSetHandoff();
  return handoff ? { data: { table: handoff.table, map: {} }, source: handoff.source } : {};
}

/** A new data set bears the name of the network that it was made for. */
function nameFor({ origin }: DataTable, networkName: string) {
  const name = origin?.kind === 'copy' ? `${origin.from} (${networkName})` : `${networkName} data`;
  return uniqueTableName(useModelStore.getState().model, name);
}
