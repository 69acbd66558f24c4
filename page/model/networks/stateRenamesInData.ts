/*
 * Carries a node's renamed states into the cells that name them, first in the inputs given for
 * future steps, then in the data tables. For each table it finds which nodes read which column,
 * and rewrites the columns that the renamed node reads. Cells are matched against the states as
 * they were before the rename, since the data still holds the old words. Whatever has nothing to
 * change is handed back as the same object.
 */
import type { DataTable, Model, Network, Node } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { tablesNamedBy } from '../dataTables/tableReaders';
import { changePlaces, mapEntries } from '../document/changePlaces';
import { networkById, withNetwork } from '../document/modelLookUps';
import { matchStateName } from '../document/stateNames';
import { timeTableColumns } from '../document/timeTable';
import type { StateRenames } from '../tables/stateLabelRewriters';
import { nodesOfColumns } from './unitColumns';

/**
 * The model with a node's renamed states in the data tables whose cells name them: those over time, with what is given
 * for the steps ahead, and those whose units a formula counts. `node` has the new states already. A cell that another
 * node reads too keeps its word, as do tables that a file gives or something was learned from.
 */
export function renameStatesInData(
  model: Model,
  networkId: string,
  node: Node,
  renames: StateRenames,
): Model {
  if (isContinuousNode(node)) return model;
  // The node has the new states already, so the renames are turned round to rebuild the old ones.
  // With High → Top, the states Low, Top become Low, High again, and a cell 'High' can be matched
  // and turned into 'Top'.
  const oldNames = new Map([...renames].map(([old, renamed]) => [renamed, old]));
  const states = node.configuration.states?.map((state) => oldNames.get(state) ?? state);
  const before: Node = { ...node, configuration: { ...node.configuration, states } };
  // A cell that matches no old state, or one that was not renamed, comes back untouched.
  const renamed = (cell: unknown) => renames.get(matchStateName(before, String(cell ?? '')) ?? '') ?? cell;
  const given = withNetwork(model, networkId, (network) =>
    changePlaces(network, ['dbn.futureInputs'], (inputs) =>
      mapEntries(inputs, (values, id) => (id === node.id ? mapEntries(values, renamed) : values)),
    ),
  );
  return changePlaces(given, ['dataTables.*'], (value) => {
    const table = value as DataTable;
    if (table.link || model.constructs?.some(({ dataTable }) => dataTable?.id === table.id)) return table;
    // One rewrite of a column changes neither the number nor the order of columns, so these places
    // hold through the whole reduction.
    const readers = readersOfColumns(model, table);
    const isNode = (each: Reader) => each.node.id === node.id && each.networkId === networkId;
    return readers.reduce<DataTable>((changed, reading, place) => {
      if (!reading.some(isNode)) return changed;
      const others = reading.filter((each) => !isNode(each)).map((each) => each.node);
      // If another node reading the column also has a state High, the cell 'High' stays, as
      // changing it would take that node's value away.
      const isShared = (cell: unknown) => others.some((other) => matchStateName(other, String(cell ?? '')));
      return withColumn(changed, place, (cell) => (isShared(cell) ? cell : renamed(cell)));
    }, table);
  });
}

/**
 * Node ids can repeat across networks, so a reader is known by both ids together.
 */
interface Reader {
  networkId: string;
  node: Node;
}

/** For each column the nodes whose states its cells name. */
function readersOfColumns(model: Model, table: DataTable): Reader[][] {
  const readers = table.columns.map((): Reader[] => []);
  const add = (place: number, { id: networkId, nodes }: Network, nodeId: string) => {
    const node = nodes.find(({ id }) => id === nodeId);
    // A column that is not in the table has place -1, where there is no list, and is passed over.
    if (node && readers[place]) readers[place].push({ networkId, node });
  };
  for (const network of model.networks) {
    if (network.dbn?.tableId === table.id)
      for (const [id, column] of timeTableColumns(network, table))
        add(table.columns.indexOf(column), network, id);
    if (network.nodes.some((node) => tablesNamedBy(node).includes(table.name)))
      nodesOfColumns(model, network, table).forEach((found, place) => {
        // The node may lie in a network upstream of the one that counts, so it is looked up in its
        // own network.
        for (const { networkId, id } of found) add(place, networkById(model, networkId)!, id);
      });
  }
  return readers;
}

function withColumn(table: DataTable, place: number, change: (cell: unknown) => unknown): DataTable {
  const column = table.columns[place];
  const levels = entryOf(table.levels, column);
  const rows = table.rows.map((row) => {
    const cell = change(row[place]) as string;
    // An unchanged row stays the same object, which is how the check below sees that nothing
    // changed.
    return cell === row[place] ? row : row.with(place, cell);
  });
  if (rows.every((row, i) => row === table.rows[i])) return table;
  // The column's declared levels go through the same change as its cells, so that both keep using
  // the same words.
  const changed = levels && { levels: { ...table.levels, [column]: levels.map(change) as string[] } };
  return { ...table, rows, ...changed };
}
