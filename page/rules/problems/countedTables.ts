import type { DataTable, Model, Network, Node } from '../../../common/document/documentTypes';
import { parseExpressionCall } from '../../../common/expressions/expressionCall';
import { unquoteState } from '../../../common/expressions/quotedStates';
import { keptFor } from '../../../common/lists/keptFor';
import { nodesOfColumns } from '../../model/networks/unitColumns';
import { isExpressionTable } from '../../model/tables/compiledTables';
import { networkIndex } from './networkIndex';
import { PROBLEM_TEXTS } from './problemTexts';
import { type NetworkProblem, onNode } from './problemTypes';

/** A formula that counts the units of a data table, or sums their losses. */
interface Count {
  node: Node;
  index: number;
  table: string;
  column: string;
  /** The nodes whose laws are drawn for each unit. */
  read: string[];
}

/** Data sets that formulas count the units of: what is not found there, and columns that tell nothing of a node. */
export function checkCountedTables({ dataTables = [], ...model }: Model, network: Network): NetworkProblem[] {
  return countsIn(network).flatMap((count) => {
    const { node, index, column } = count;
    const problem = (
      severity: NetworkProblem['severity'],
      code: string,
      message: string,
    ): NetworkProblem[] => [
      { code, severity, message, ...onNode(node), target: { kind: 'expression', index } },
    ];
    const table = dataTables.find(({ name }) => name === count.table);
    if (!table) return problem('error', 'expr.no-data-set', PROBLEM_TEXTS.missingDataSet(count.table));
    // A linked file is read some time after the model.
    if (!table.columns.length && table.link) return [];
    if (!table.columns.includes(column))
      return problem('error', 'expr.no-column', PROBLEM_TEXTS.missingColumn(count.table, column));
    return unreadColumns({ ...model, dataTables }, network, table, count).flatMap(([title, unread]) =>
      problem(
        'warning',
        'expr.unread-column',
        PROBLEM_TEXTS.unreadColumn(count.table, title, unread.name || unread.id),
      ),
    );
  });
}

const countsIn = keptFor((network: Network): Count[] => network.nodes.flatMap(countsOf));

function countsOf(node: Node): Count[] {
  if (!isExpressionTable(node)) return [];
  return (node.configuration.table?.expressions ?? []).flatMap((text, index) => {
    const { token = '', args = [] } = text?.includes('Aggregate') ? (parseExpressionCall(text) ?? {}) : {};
    if (!/^Aggregate(Count|Loss)$/.test(token)) return [];
    const [table, column] = args.map(unquoteState);
    const read = [args[2], args[4]].filter(Boolean);
    return table === undefined || column === undefined ? [] : [{ node, index, table, column, read }];
  });
}

/** Columns that hold the states of a node on which the units depend, but bear another name than any such node. */
function unreadColumns(model: Model, network: Network, table: DataTable, { column, read }: Count) {
  const { nodeById, linksInto } = networkIndex(network);
  const above = new Set(read);
  for (const id of above) for (const { parent } of linksInto.get(id) ?? []) above.add(parent);
  const named = nodesOfColumns(model, network, table);
  const told = new Set(named.flat().map(({ id }) => id));
  const open = [...above].flatMap((id) => (told.has(id) ? [] : (nodeById.get(id) ?? [])));
  return table.columns.flatMap((title, place): [string, Node][] => {
    if (title === column || named[place].length) return [];
    const node = open.find((each) => holdsStates(table, place, each));
    return node ? [[title, node]] : [];
  });
}

/** Numbers may be anything: only names tell whose states they are. */
function holdsStates({ rows }: DataTable, place: number, { configuration: { states = [] } }: Node) {
  const names = new Set(
    states.map((state) => state.trim().toLowerCase()).filter((state) => Number.isNaN(Number(state))),
  );
  const isState = (cell = '') => !cell.trim() || names.has(cell.trim().toLowerCase());
  return rows.some((row) => row[place]?.trim()) && rows.every((row) => isState(row[place]));
}
