import type { DataTable, Model } from '../../../common/document/documentTypes';
import { isExampleTable } from './dataToAnalyse';
import { renamedColumns, withRenamedColumns } from './renamedColumns';
import { withCountsNamed } from './tableReaders';

/** The model with the table in place of the one of its id, or added. What reads a column follows its new name. */
export function withTable(model: Model, changed: DataTable): Model {
  const tables = model.dataTables ?? [];
  const before = tables.find(({ id }) => id === changed.id);
  if (!before) return { ...model, dataTables: [...tables, changed] };
  const isOwnNow = isExampleTable(changed) && changed.rows !== before.rows;
  const table: DataTable = isOwnNow ? { ...changed, origin: { kind: 'dialog' } } : changed;
  const nameNow = renamedColumns(before, table);
  return {
    ...model,
    ...(nameNow && { networks: withCountsNamed(model.networks, before.name, nameNow) }),
    dataTables: tables.map((each) => (each === before ? table : each)),
    ...(model.constructs && {
      constructs: model.constructs.map((construct) => {
        const { dataTable } = construct;
        const read = dataTable?.id === table.id && withRenamedColumns(dataTable, before, table);
        return read && read !== dataTable ? { ...construct, dataTable: read } : construct;
      }),
    }),
  };
}
