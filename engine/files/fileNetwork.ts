import type { Position } from '../../common/document/documentTypes';
import type { Formula } from '../../common/expressions/formula';
import { Refusal } from '../work/refusal';

/** One network as its file describes it, whatever the format. */
export interface FileNetwork {
  /** What people call it; the file's name when absent. */
  title?: string;
  nodes: FileNode[];
}

export interface FileNode {
  /** By this name other nodes of the file refer to it. */
  id: string;
  /** Where the file describes it: an offset in its text. */
  at: number;
  title?: string;
  description?: string;
  /** None for a continuous node. */
  states: string[];
  /** The states are ranges of numbers, "lo - hi", in rising order. */
  ranges?: boolean;
  parents: string[];
  /**
   * Its probabilities: the node's states change fastest, then the last parent, the first parent slowest.
   * Without them all states are equally likely.
   */
  cells?: Float64Array;
  /** In place of cells: one for each combination of the parents that have states, in the same order. */
  formulas?: Formula[];
  /** On a canvas whose y runs downwards. */
  position?: Position;
  input?: boolean;
  output?: boolean;
}

/** A file while it is read. */
export interface Reading {
  text: string;
  /** How its comments begin; "//" stands for "/*" too. */
  comments?: '%' | '//';
  /** What does not convert as it was, one sentence each; names stand in backquotes. */
  warnings: string[];
  /** The cells of all tables so far. */
  cells: number;
}

/** More would not fit into the answer. A short text can ask for any amount, by default rows or noisy tables. */
const CELL_LIMIT = 20_000_000;

export const STATE_LIMIT = 10_000;
const NODE_LIMIT = 100_000;

/** Gives the file up with a sentence that names the line. */
export function refuseAt({ text }: Pick<Reading, 'text'>, at: number, sentence: string): never {
  let line = 1;
  for (let end = text.indexOf('\n'); end >= 0 && end < at; end = text.indexOf('\n', end + 1)) line++;
  throw unreadableFile(`Line ${line}: ${sentence}`);
}

export function unreadableFile(sentence: string) {
  return new Refusal(sentence, { reason: 'unreadable_model_file' });
}

/** The nodes by their names in the file, which must differ. */
export function nodesByName(reading: Reading, nodes: FileNode[]): Map<string, FileNode> {
  const byName = new Map<string, FileNode>();
  if (nodes.length > NODE_LIMIT) {
    refuseAt(reading, nodes[NODE_LIMIT].at, `more than ${NODE_LIMIT} nodes are too many to be opened.`);
  }
  for (const node of nodes) {
    if (byName.has(node.id)) refuseAt(reading, node.at, `there already is a node “${node.id}”.`);
    byName.set(node.id, node);
  }
  return byName;
}

/** How many columns the node's parents make: one for each combination of their states. */
export function columnsOf(reading: Reading, node: FileNode, nodes: Map<string, FileNode>): number {
  return node.parents.reduce((columns, name) => {
    const parent = nodes.get(name);
    if (!parent)
      refuseAt(reading, node.at, `“${name}” is a parent of “${node.id}”, but not a node of the file.`);
    return columns * Math.max(1, parent.states.length);
  }, 1);
}

/** Room for the node's table, empty. */
export function emptyCells(reading: Reading, node: FileNode, nodes: Map<string, FileNode>): Float64Array {
  const size = columnsOf(reading, node, nodes) * node.states.length;
  reading.cells += size;
  if (reading.cells > CELL_LIMIT) {
    const count = size < 1e15 ? size.toLocaleString('en') : 'countless';
    refuseAt(
      reading,
      node.at,
      `with the ${count} cells of “${node.id}” the tables are too large to be opened.`,
    );
  }
  return new Float64Array(size);
}

/** The node's table from numbers that stand in the order of `cells`. */
export function cellsFrom(
  reading: Reading,
  node: FileNode,
  nodes: Map<string, FileNode>,
  words: Iterable<string>,
  at = node.at,
): Float64Array {
  const cells = emptyCells(reading, node, nodes);
  let count = 0;
  for (const word of words) cells[count++] = numberFrom(reading, at, word);
  if (count !== cells.length) {
    refuseAt(
      reading,
      at,
      `the table of “${node.id}” has ${count} numbers, but its states and parents need ${cells.length}.`,
    );
  }
  return cells;
}

export function numberFrom(reading: Reading, at: number, word: string): number {
  const number = Number(word);
  if (!word.trim() || Number.isNaN(number))
    refuseAt(reading, at, `a number expected, not “${shortened(word)}”.`);
  return number;
}

export function shortened(text: string): string {
  return text.length > 60 ? `${text.slice(0, 59)}…` : text;
}

/** The cells of a node whose state follows from its parents': one state for each column. */
export function cellsOfStates(
  reading: Reading,
  node: FileNode,
  nodes: Map<string, FileNode>,
  states: number[],
): Float64Array {
  const cells = emptyCells(reading, node, nodes);
  const columns = cells.length / node.states.length;
  if (states.length !== columns || states.some((state) => !(state in node.states))) {
    refuseAt(reading, node.at, `“${node.id}” needs one of its states for each of ${columns} combinations.`);
  }
  states.forEach((state, column) => {
    cells[column * node.states.length + state] = 1;
  });
  return cells;
}
