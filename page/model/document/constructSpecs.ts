import type { DataTable, Model } from '../../../common/document/documentTypes';
import type { LearningConstruct, LearningSpec } from '../../../common/document/learningTypes';
import { dataTableOfConstruct, injectDataTable } from '../dataTables/constructTables';

/** The construct waits for its data: the linked file of its table could not be read yet. */
export function isSpecFromTable(construct: LearningConstruct): boolean {
  return !!construct.specFromTable;
}

/**
 * The specifications that a file holds without their data, made whole from the data tables. With `tableIds`
 * only those that read these tables.
 */
export function deriveConstructSpecs(model: Model, tableIds?: ReadonlySet<string>): Model {
  if (!model.constructs?.some(isSpecFromTable)) return model;
  const constructs = model.constructs.map((construct) => {
    const table = dataTableOfConstruct(model, construct);
    const isRead = table && !(table.link && !table.rows.length) && (!tableIds || tableIds.has(table.id));
    if (!isSpecFromTable(construct) || !isRead) return construct;
    const { specFromTable, ...whole } = construct;
    return { ...whole, spec: specFrom(construct, construct.spec, table) };
  });
  return constructs.every((each, i) => each === model.constructs![i]) ? model : { ...model, constructs };
}

/** Large tables take long to compare, and most saves find the same construct and table again. */
const written = new WeakMap<LearningConstruct, { table: DataTable; reduced: LearningConstruct }>();

/** The construct for a file, without what its data table gives; as it is when the table does not give just that. */
export function splitSpecFromTable(model: Model, construct: LearningConstruct): LearningConstruct {
  const table = dataTableOfConstruct(model, construct);
  if (!table || isSpecFromTable(construct)) return construct;
  const known = written.get(construct);
  if (known?.table === table) return known.reduced;
  const reduced = withoutTableData(construct, table);
  written.set(construct, { table, reduced });
  return reduced;
}

function withoutTableData(construct: LearningConstruct, table: DataTable): LearningConstruct {
  const { spec } = construct;
  try {
    const empty = specFrom(construct, spec, { ...table, rows: [] });
    const specFromTable = (Object.keys(spec) as (keyof LearningSpec)[]).filter(
      (key) => !sameData(spec[key], empty[key]),
    );
    if (!specFromTable.length) return construct;
    const own = Object.fromEntries(
      Object.entries(spec).filter(([key]) => !specFromTable.some((own) => own === key)),
    );
    const reduced = { ...construct, spec: own, specFromTable };
    return sameData(specFrom(reduced, own, table), spec) ? reduced : construct;
  } catch {
    // Data that cannot be made again from the table are written as they are.
    return construct;
  }
}

function specFrom(construct: LearningConstruct, spec: LearningSpec, table: DataTable) {
  return injectDataTable(construct, spec, table, construct.dataTable?.map ?? {});
}

/** Whether two values are the same in a file; the order of members does not count, nor do absent ones. */
function sameData(a: unknown, b: unknown): boolean {
  if (Object.is(a, b) || a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  if (Array.isArray(a) || Array.isArray(b))
    return (
      Array.isArray(a) &&
      Array.isArray(b) &&
      a.length === b.length &&
      a.every((item, i) => sameData(item, b[i]))
    );
  const [first, second] = [a, b] as Record<string, unknown>[];
  const keys = (record: object) => Object.entries(record).filter(([, value]) => value !== undefined);
  return (
    keys(first).length === keys(second).length &&
    keys(first).every(([key, value]) => Object.hasOwn(second, key) && sameData(value, second[key]))
  );
}
