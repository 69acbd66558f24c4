import { isTrueFirstBoolean } from '../../../common/document/booleanStates';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { CellRefs, NodeTable } from '../../../common/document/tableTypes';
import { changeInSteps, changePlaces } from '../document/changePlaces';
import { columnPermutation, gridOfColumns, permuteRows } from './tableShapes';

// A permutation gives each old state its new place.

/** How the same labels changed places; nothing when they did not, or when other labels came in. */
export function statePermutation(before: string[], after: string[]): number[] | undefined {
  if (before.length !== after.length || before.every((label, i) => label === after[i])) return undefined;
  const taken = new Set<number>();
  const places = before.map((label) => {
    const place = after.findIndex((each, i) => each === label && !taken.has(i));
    taken.add(place);
    return place;
  });
  return places.includes(-1) ? undefined : places;
}

/** Each element at the place that the permutation gives it; a place that gets none keeps its element. */
export function permuteArray<T>(list: T[], permutation: number[]): T[] {
  const moved = [...list];
  list.forEach((element, i) => {
    moved[permutation[i] ?? i] = element;
  });
  return moved;
}

/** The network after a node's states changed places: rows of its own table and columns of its children's follow. */
export function reorderNodeStates(network: Network, nodeId: string, permutation: number[]): Network {
  if (!network.nodes.some(({ id }) => id === nodeId)) return network;
  return changePlaces(network, ['nodes.*'], (value) => {
    const node = value as Node;
    return changePlaces(node, ['configuration.table'], (table) => {
      if (!table) return table;
      const own = node.id === nodeId ? reorderRows(table as NodeTable, permutation) : (table as NodeTable);
      return reorderColumns(network, node, own, nodeId, permutation);
    });
  });
}

/** Lists with an entry per state of the node. */
const STATE_LISTS = [
  'rules.rules.*.outcome.probs',
  'rules.otherwise.probs',
  'asymmetric.fragments.*.probs',
  'asymmetric.fragments.*.probRefs',
  'elicitation.answers.*.probabilities',
];

function reorderRows(table: NodeTable, permutation: number[]): NodeTable {
  const rows = (grid: unknown) => (Array.isArray(grid) ? permuteRows(grid, permutation) : grid);
  const refs = (cellRefs: unknown) =>
    cellRefs &&
    Object.fromEntries(
      Object.entries(cellRefs as CellRefs).map(([cell, name]) => {
        const [row, column] = cell.split(',').map(Number);
        return [`${permutation[row] ?? row},${column}`, name];
      }),
    );
  const list = (values: unknown) =>
    Array.isArray(values) && values.length === permutation.length
      ? permuteArray(values, permutation)
      : values;
  return changeInSteps(table, [
    [['probabilities', 'manualStash.probabilities', 'initialProbabilities'], rows],
    [['cellRefs', 'manualStash.cellRefs'], refs],
    [STATE_LISTS, list],
  ]);
}

function reorderColumns(
  network: Network,
  child: Node,
  table: NodeTable,
  parentId: string,
  permutation: number[],
): NodeTable {
  const parents = network.links
    .filter((link) => link.child === child.id && network.nodes.some(({ id }) => id === link.parent))
    .map(({ parent }) => parent);
  if (!parents.includes(parentId)) return table;

  /**
   * For each new column, or partition, over the listed parents the old one; nothing when there are not `length` of
   * them. A parent that is linked twice moves in both places.
   */
  const placesOver = (ids: string[], length = 0) => {
    const counts = ids.map((id) => {
      const states = network.nodes.find((node) => node.id === id)?.configuration.states;
      return Math.max(1, states?.length ?? 0);
    });
    if (!ids.includes(parentId) || counts.reduce((total, count) => total * count, 1) !== length)
      return undefined;
    return ids.reduce(
      (places, id, position) =>
        id === parentId
          ? columnPermutation(counts, position, permutation).map((place) => places[place])
          : places,
      Array.from({ length }, (_, place) => place),
    );
  };
  const inGrid = (value: unknown) => {
    const grid = value as NodeTable | undefined;
    const places = placesOver(parents, grid?.probabilities?.[0]?.length);
    return grid && places ? gridOfColumns(grid, places) : grid;
  };
  const inPartitions = (value: unknown) => {
    const { partitions = [] } = (value ?? {}) as NodeTable;
    return changePlaces(value, ['expressions', 'initialExpressions'], (texts) => {
      const places = Array.isArray(texts) ? placesOver(partitions, texts.length) : undefined;
      return places ? places.map((place) => (texts as string[])[place]) : texts;
    });
  };
  const inFirstStep = (probabilities: unknown) => {
    const grid = { probabilities: probabilities as number[][] | undefined };
    const places = placesOver(table.initialParents ?? [], grid.probabilities?.[0]?.length);
    return places ? gridOfColumns(grid, places).probabilities : probabilities;
  };
  const moved = inPartitions(inGrid(table)) as NodeTable;
  return changeInSteps(moved, [
    [['initialProbabilities'], inFirstStep],
    [['manualStash'], inGrid],
    [['partitionStash'], inPartitions],
  ]);
}

/** The model with the states of its Boolean nodes in the order False, True, on which comparisons rely. */
export function booleanStateOrder(model: Model): Model {
  return changePlaces(model, ['networks.*'], (value) => {
    const network = value as Network;
    return network.nodes
      .filter(({ configuration: { type, states = [] } }) => type === 'Boolean' && isTrueFirstBoolean(states))
      .reduce((changed, { id }) => falseFirst(changed, id), network);
  });
}

function falseFirst(network: Network, nodeId: string): Network {
  const nodes = network.nodes.map((node) =>
    node.id === nodeId
      ? { ...node, configuration: { ...node.configuration, states: ['False', 'True'] } }
      : node,
  );
  return reorderNodeStates({ ...network, nodes }, nodeId, [1, 0]);
}
