import { isTrueFirstBoolean } from '../../../common/document/booleanStates';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import type { CellRefs, NodeTable } from '../../../common/document/tableTypes';
import { changeInSteps, changePlaces } from '../document/changePlaces';
import { withMarksKept } from '../elicitation/elicitedTableMark';
import { choiceModelAfter } from './choiceModels';
import { isReorder, movedCombinations, movedEntries, type StateMoves } from './stateMoves';
import { gridOfColumns } from './tableShapes';

/**
 * The network after states of a node changed places, came or went: what tables say by state stays with its state.
 * A grid that was typed only follows states that changed places.
 */
export function moveNodeStates(network: Network, nodeId: string, moves: StateMoves): Network {
  if (!network.nodes.some(({ id }) => id === nodeId)) return network;
  return changePlaces(network, ['nodes.*'], (value) => {
    const node = value as Node;
    return changePlaces(node, ['configuration.table'], (table) => {
      if (!table) return table;
      const own = node.id === nodeId ? moveRows(table as NodeTable, moves) : (table as NodeTable);
      return withMarksKept(table as NodeTable, moveColumns(network, node, own, nodeId, moves));
    });
  });
}

const EXPRESSIONS = ['expressions.*', 'initialExpressions.*', 'partitionStash.expressions.*'];

/** Probabilities by state in the records of forms. */
const SHARE_LISTS = ['rules.rules.*.outcome.probs', 'rules.otherwise.probs', 'asymmetric.fragments.*.probs'];

function moveRows(table: NodeTable, moves: StateMoves): NodeTable {
  const inList = (fresh: unknown) => (list: unknown) =>
    Array.isArray(list) ? movedEntries(list, moves, () => fresh) : list;
  const carried = changeInSteps(table, [
    [EXPRESSIONS, (text) => (typeof text === 'string' ? choiceModelAfter(text, moves) : text)],
    [SHARE_LISTS, inList(0)],
    [['asymmetric.fragments.*.probRefs'], inList(null)],
    [
      ['initialProbabilities'],
      (grid) => {
        if (!Array.isArray(grid) || !grid.length) return grid;
        return movedEntries(grid as number[][], moves, () => grid[0].map(() => 0));
      },
    ],
  ]);
  if (!isReorder(moves)) return carried;
  const refs = (cellRefs: unknown) =>
    cellRefs &&
    Object.fromEntries(
      Object.entries(cellRefs as CellRefs).map(([cell, name]) => {
        const [row, column] = cell.split(',').map(Number);
        return [`${moves.from.indexOf(row)},${column}`, name];
      }),
    );
  return changeInSteps(carried, [
    [['probabilities', 'manualStash.probabilities', 'elicitation.answers.*.probabilities'], inList(0)],
    [['cellRefs', 'manualStash.cellRefs'], refs],
  ]);
}

function moveColumns(
  network: Network,
  child: Node,
  table: NodeTable,
  parentId: string,
  moves: StateMoves,
): NodeTable {
  const parents = network.links
    .filter((link) => link.child === child.id && network.nodes.some(({ id }) => id === link.parent))
    .map(({ parent }) => parent);
  if (!parents.includes(parentId)) return table;

  /** For each new column, or partition, over the listed parents the old one; nothing when there were not `length`. */
  const placesOver = (ids: string[], length = 0) => {
    const counts = ids.map((id) => {
      if (id === parentId) return Math.max(1, moves.before);
      const states = network.nodes.find((node) => node.id === id)?.configuration.states;
      return Math.max(1, states?.length ?? 0);
    });
    const fits = ids.includes(parentId) && counts.reduce((total, count) => total * count, 1) === length;
    return fits
      ? movedCombinations(
          counts,
          ids.map((id) => (id === parentId ? moves : undefined)),
        )
      : undefined;
  };
  const inGrid = (value: unknown) => {
    const grid = value as NodeTable | undefined;
    const places = isReorder(moves) && placesOver(parents, grid?.probabilities?.[0]?.length);
    return grid && places ? gridOfColumns(grid, places as number[]) : grid;
  };
  const inPartitions = (value: unknown) => {
    const { partitions = [] } = (value ?? {}) as NodeTable;
    return changePlaces(value, ['expressions', 'initialExpressions'], (texts) => {
      const places = Array.isArray(texts) ? placesOver(partitions, texts.length) : undefined;
      return places ? places.map((place) => (place === undefined ? '' : (texts as string[])[place])) : texts;
    });
  };
  const inFirstStep = (probabilities: unknown) => {
    const grid = { probabilities: probabilities as number[][] | undefined };
    const places =
      isReorder(moves) && placesOver(table.initialParents ?? [], grid.probabilities?.[0]?.length);
    return places ? gridOfColumns(grid, places as number[]).probabilities : probabilities;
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
  return moveNodeStates({ ...network, nodes }, nodeId, { before: 2, from: [1, 0] });
}
