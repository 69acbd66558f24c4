import type { DataTable, Model, Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { timeRoleOf } from '../../../common/document/nodePredicates';
import { timeTableColumns, timeTableOf } from '../document/timeTable';
import { type ColumnNaming, columnNameOf, columnTypeOfNode, FORECAST_STEP_COLUMN } from './forecastTable';
import { isFedInput } from './lagRules';

/** The nodes that the user sets at each step: no other network feeds them. */
export function inputNodesOf(model: Model, network: Network): Node[] {
  return network.nodes.filter((node) => timeRoleOf(node) === 'input' && !isFedInput(model, network.id, node));
}

/** The nodes that the time table could hold observations of but does not. */
export function unobservedNodesOf(model: Model, network: Network, naming: ColumnNaming): Node[] {
  return network.nodes.filter(
    (node) =>
      !['static', 'forecast'].includes(timeRoleOf(node)) &&
      !naming.has(node.id) &&
      !isFedInput(model, network.id, node),
  );
}

export function forecastStepsOf({ dbn }: Network): number {
  return Math.max(0, Math.floor(dbn?.horizon ?? 0));
}

/** The steps after the time table as a table of their own: a row for each, a column for each input. */
export function buildForecastStepsTable(
  network: Network,
  inputs: readonly Node[],
  naming: ColumnNaming,
  types: DataTable['types'] = {},
): DataTable {
  const { id, name, dbn } = network;
  const columns = inputs.map((node) => columnNameOf(node, naming));
  const typeOf = (node: Node, i: number) => entryOf(types, columns[i]) ?? columnTypeOfNode(node);
  return {
    id: `${id}__forecast`,
    name: `${name} forecast steps`,
    columns: [FORECAST_STEP_COLUMN, ...columns],
    types: {
      [FORECAST_STEP_COLUMN]: 'integer',
      ...Object.fromEntries(inputs.map((node, i) => [columns[i], typeOf(node, i)])),
    },
    rows: Array.from({ length: forecastStepsOf(network) }, (_, step) => [
      String(step + 1),
      ...inputs.map((node) => futureText(entryOf(dbn?.futureInputs, node.id)?.[step])),
    ]),
  };
}

function futureText(value: number | string | null | undefined) {
  if (typeof value === 'number') return Number.isFinite(value) ? String(value) : '';
  return value ?? '';
}

/** Node id → the numbers that an input is set to at each step, through the data and the forecast. */
export function collectFutureInputs(
  model: Model,
  network: Network,
  steps: number,
): Map<string, (number | null)[]> {
  const table = timeTableOf(model, network);
  const rows = table?.rows ?? [];
  const naming = timeTableColumns(network, table);
  const numberIn = (value: number | string | null | undefined) => {
    const text = String(value ?? '').trim();
    return text && Number.isFinite(Number(text)) ? Number(text) : null;
  };
  const entries = inputNodesOf(model, network).map((node) => {
    const place = table?.columns.indexOf(naming.get(node.id) ?? '') ?? -1;
    const future = entryOf(network.dbn?.futureInputs, node.id) ?? [];
    const values = Array.from({ length: steps }, (_, step) =>
      numberIn(step < rows.length ? rows[step][place] : future[step - rows.length]),
    );
    return [node.id, values] as const;
  });
  return new Map(entries.filter(([, values]) => values.some((value) => value !== null)));
}
