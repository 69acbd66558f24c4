import type { DataTable, Model } from '../../../common/document/documentTypes';
import type { LearningConstruct, LearningSpec } from '../../../common/document/learningTypes';
import { withDefaultPriors, withTypedPriors } from '../../../common/learning/defaultPriors';
import { dataTableOfConstruct, injectDataTable } from '../dataTables/constructTables';

/** The construct waits for its data: the linked file of its table could not be read yet. */
export function isSpecFromTable(construct: LearningConstruct): boolean {
  return !!construct.specFromTable;
}

/**
 * The specs that a file holds without their data, made whole from the data tables. With `tableIds`
 * only those that read these tables.
 */
export function deriveConstructSpecs(model: Model, tableIds?: ReadonlySet<string>): Model {
  if (!model.constructs?.some(isSpecFromTable)) return model;
  const constructs = model.constructs.map((construct) => {
    const table = dataTableOfConstruct(model, construct);
    const isRead = table && !isUnread(table) && (!tableIds || tableIds.has(table.id));
    return isRead ? withSpecFrom(construct, table) : construct;
  });
  return constructs.every((each, i) => each === model.constructs![i]) ? model : { ...model, constructs };
}

/** The rows of a linked table are not there yet. */
export function isUnread({ link, rows }: DataTable): boolean {
  return !!link && !rows.length;
}

export function withSpecFrom(construct: LearningConstruct, table: DataTable): LearningConstruct {
  if (!isSpecFromTable(construct)) return construct;
  const { specFromTable, ...whole } = construct;
  return { ...whole, spec: specFrom(construct, { spec: construct.spec, specFromTable }, table) };
}

/** What a file holds of a spec whose other members its data table gives. */
type SplitSpec = Pick<LearningConstruct, 'spec' | 'specFromTable'>;

/**
 * Large tables take long to compare, and most saves find the same spec and table again: a construct changes
 * with its name and its nodes.
 */
const written = new WeakMap<
  LearningSpec,
  { table: DataTable; binding: LearningConstruct['dataTable']; split: SplitSpec | undefined }
>();

/** The construct for a file, without what its data table gives; as it is when the table does not give just that. */
export function splitSpecFromTable(model: Model, construct: LearningConstruct): LearningConstruct {
  const table = dataTableOfConstruct(model, construct);
  if (!table || isSpecFromTable(construct)) return construct;
  const { spec, dataTable: binding } = construct;
  let known = written.get(spec);
  if (known?.table !== table || known.binding !== binding) {
    known = { table, binding, split: withoutTableData(construct, table) };
    written.set(spec, known);
  }
  return known.split ? { ...construct, ...known.split } : construct;
}

function withoutTableData(construct: LearningConstruct, table: DataTable): SplitSpec | undefined {
  const { spec, kind } = construct;
  try {
    const empty = injectDataTable(construct, spec, { ...table, rows: [] }, construct.dataTable?.map ?? {});
    const fromRows = (Object.keys(spec) as (keyof LearningSpec)[]).filter(
      (key) => !sameData(spec[key], empty[key]),
    );
    if (!fromRows.length) return undefined;
    // A linked file may hold other data on opening: priors that nobody typed are made for what it holds then.
    const typed = table.link ? withTypedPriors(kind, spec) : spec;
    const own: LearningSpec = Object.fromEntries(
      Object.entries(typed).filter(([key]) => !fromRows.some((own) => own === key)),
    );
    const specFromTable = (Object.keys(spec) as (keyof LearningSpec)[]).filter(
      (key) => !sameData(spec[key], own[key]),
    );
    const split = { spec: own, specFromTable };
    return sameData(specFrom(construct, split, table), spec) ? split : undefined;
  } catch {
    // Data that cannot be made again from the table are written as they are.
    return undefined;
  }
}

function specFrom(construct: LearningConstruct, { spec, specFromTable = [] }: SplitSpec, table: DataTable) {
  const read = injectDataTable(construct, spec, table, construct.dataTable?.map ?? {});
  const whole = Object.entries(withDefaultPriors(construct.kind, read));
  const made = whole.filter(([key]) => specFromTable.some((own) => own === key));
  return { ...read, ...Object.fromEntries(made) };
}

/** Whether two values are the same in a file; the order of members does not count, nor do absent ones. */
function sameData(a: unknown, b: unknown): boolean {
  if (a === b || Object.is(a, b)) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  if (Array.isArray(a) || Array.isArray(b)) {
    if (!Array.isArray(a) || !Array.isArray(b) || a.length !== b.length) return false;
    for (let i = 0; i < a.length; i++) if (!sameData(a[i], b[i])) return false;
    return true;
  }
  const [first, second] = [a, b] as Record<string, unknown>[];
  // Large data have many small records, so no lists of their members are made.
  for (const key in first) if (!sameData(first[key], second[key])) return false;
  for (const key in second) if (second[key] !== undefined && first[key] === undefined) return false;
  return true;
}
