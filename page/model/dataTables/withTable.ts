import type { DataTable, Model } from '../../../common/document/documentTypes';
import { withMovedSteps } from '../dynamic/movedSteps';
import { withCodes } from './columnCodes';
import { isExampleTable } from './dataToAnalyse';
import { renamedColumns, withRenamedColumns } from './renamedColumns';
import { withCountsNamed } from './tableReaders';

/** The model with the table in place of the one of its id, or added. What reads a column follows its new name. */
export function withTable(model: Model, changed: DataTable): Model {
  const tables = model.dataTables ?? [];
  const before = tables.find(({ id }) => id === changed.id);
  if (!before) return { ...model, dataTables: [...tables, stored(changed)] };
  const isOwnNow = isExampleTable(changed) && changed.rows !== before.rows;
  const table: DataTable = isOwnNow ? { ...changed, origin: { kind: 'dialog' } } : changed;
  const nameNow = renamedColumns(before, table);
  const moved = withMovedSteps(model, before, table);
  return {
    ...moved,
    ...(nameNow && { networks: withCountsNamed(moved.networks, before.name, nameNow) }),
    dataTables: tables.map((each) => (each === before ? stored(table) : each)),
    ...(model.constructs && {
      constructs: model.constructs.map((construct) => {
        const { dataTable } = construct;
        if (dataTable?.id !== table.id) return construct;
        const read = withRenamedColumns(withCodes(dataTable, before), before, table);
        return read === dataTable ? construct : { ...construct, dataTable: read };
      }),
    }),
  };
}

/** What an edited copy notes of its edits goes with them. */
function stored(table: DataTable): DataTable {
  const { columnsBefore, isOther, ...plain } = table;
  return columnsBefore || isOther ? plain : table;
}
