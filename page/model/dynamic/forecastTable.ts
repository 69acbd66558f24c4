import type {
  DataColumnType,
  DataTable,
  DbnSettings,
  Network,
  Node,
} from '../../../common/document/documentTypes';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { isDiscreteNode } from '../../../common/document/nodeTypeClasses';
import { stateInCell } from '../document/stateNames';

/** Node id → the column of a time table that holds its values; a node without an entry uses its name. */
export type ColumnNaming = ReadonlyMap<string, string>;

/** The first column of a table of forecast steps. */
export const FORECAST_STEP_COLUMN = 'Forecast step';
/** More steps would only be a mistyped number, and would fill the memory. */
export const MOST_FORECAST_STEPS = 10_000;
export const TOO_MANY_STEPS = `At most ${MOST_FORECAST_STEPS.toLocaleString('en-GB')} steps can be added.`;

/** The whole number of steps that a text asks for, 0 when it is none. */
export function stepsInText(text: string): number {
  return Math.max(0, Math.floor(Number(text)) || 0);
}

export function columnNameOf({ id, name }: Node, naming: ColumnNaming): string {
  return naming.get(id) ?? name;
}

const COLUMN_TYPES: Partial<Record<Node['configuration']['type'], DataColumnType>> = {
  IntegerInterval: 'integer',
  Labelled: 'labelled',
  Boolean: 'boolean',
  Ranked: 'ranked',
};

export function columnTypeOfNode({ configuration: { type } }: Node): DataColumnType {
  return COLUMN_TYPES[type] ?? 'continuous';
}

/** The table with a type for each column that is read as a node; the types it has win. */
export function withNodeColumnTypes(table: DataTable, { nodes }: Network, naming: ColumnNaming): DataTable {
  const types = { ...table.types };
  for (const node of nodes) {
    const column = naming.get(node.id);
    if (column !== undefined) types[column] ??= columnTypeOfNode(node);
  }
  return Object.keys(types).length > Object.keys(table.types ?? {}).length ? { ...table, types } : table;
}

type ForecastInputs = Required<Pick<DbnSettings, 'horizon' | 'futureInputs'>>;

/** What an edited table of forecast steps says of the inputs; those without a column keep their values. */
export function forecastFromTable(
  { columns, rows: edited }: DataTable,
  inputs: readonly Node[],
  naming: ColumnNaming,
  current: DbnSettings['futureInputs'] = {},
): ForecastInputs {
  const sets = inputs.some((node) => columns.includes(columnNameOf(node, naming)));
  const last = edited.findLastIndex((row) => row.some((cell) => cell?.trim()));
  // Enter in the last row adds a blank one, which sets no input.
  const rows = sets ? edited.slice(0, last + 1) : edited;
  const read = inputs.flatMap((node) => {
    const place = columns.indexOf(columnNameOf(node, naming));
    return place < 0 ? [] : [[node.id, rows.map((row) => futureCell(node, row[place] ?? ''))] as const];
  });
  return { horizon: rows.length, futureInputs: { ...current, ...Object.fromEntries(read) } };
}

/** A discrete input keeps the state that it is set to. */
function futureCell(node: Node, cell: string): number | string {
  const text = cell.trim();
  if (!text) return Number.NaN;
  return (isDiscreteNode(node) ? stateInCell(node, text) : null) ?? Number(text);
}

/** "2001, 2004 and 3 more" */
export function missingStepsText({ missing }: { missing: readonly (number | string)[] }): string {
  const more = missing.length - 5;
  return missing.slice(0, 5).join(', ') + (more > 0 ? ` and ${more} more` : '');
}

/** The series with an empty record for each time that it skips. */
export function specWithMissingSteps(
  spec: SeriesSpec,
  { missing }: { missing: readonly number[] },
): SeriesSpec {
  const { times = [], series } = spec;
  const [first] = series;
  const y = Array.isArray(first?.y) ? first.y.map(() => null) : null;
  const readsTime = series.some(({ t }) => t !== undefined);
  const records = [
    ...series.map((row, i) => ({ time: Number((times[i] ?? '').trim()), label: times[i], row })),
    ...missing.map((time) => ({
      time,
      label: String(time),
      row: { y, ...(readsTime && { t: time }) },
    })),
  ].sort((a, b) => a.time - b.time);
  return { ...spec, times: records.map(({ label }) => label), series: records.map(({ row }) => row) };
}

/** A forecast node past the new end of the series would have nothing to show. */
export function specWithHorizon(spec: SeriesSpec, horizon: number): SeriesSpec {
  if (!spec.forecastNodes) return { ...spec, horizon };
  const kept = spec.forecastNodes.filter((step) => step <= horizon);
  // Without any step ahead there is nothing to forecast.
  const forecastNodes = kept.length || !horizon ? kept : [horizon];
  return { ...spec, horizon, forecastNodes };
}
