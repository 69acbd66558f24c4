/*
 * Builds our model from the networks that a reader found in a file. For each network the parents
 * are checked first, then identifiers and states are settled for all nodes, and after that the
 * tables are built from them. The model may order a node's states differently from the file, so
 * States keeps the old positions, and tableOf and columnOrder use them to move rows and columns
 * along. Contradictions in the file end the import through refuseAt, while repairs such as scaling
 * or renaming leave a warning in the shared Reading.
 */
import type { Model, Network, Node, NodeType, ParentLink } from '../../common/document/documentTypes';
import { isReservedName, isValidIdentifier, sanitizeIdentifier } from '../../common/document/identifiers';
import type { NodeTable } from '../../common/document/tableTypes';
import { canvasPositions } from './canvasPositions';
import {
  columnsOf,
  emptyCells,
  type FileNetwork,
  type FileNode,
  nodesByName,
  type Reading,
  refuseAt,
  STATE_LIMIT,
} from './fileNetwork';
import { formulaText } from './foreignFormula';

/** The model that holds the networks of a file. */
export function importedModel(reading: Reading, networks: FileNetwork[], fileName: string): Model {
  const titles = networks.map(({ title }) => title?.replace(/\s+/g, ' ').trim() || fileName);
  const ids = identifiersFor(titles);
  return {
    networks: networks.map((network, i) => importedNetwork(reading, network, ids[i], titles[i])),
    links: [],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  };
}

/** A node's states as the model has them, with the position that each has in the file. */
interface States {
  type: NodeType;
  labels: string[];
  /**
   * For a node given as yes, no the labels are no, yes and this is [1, 0].
   */
  order: number[];
}

function importedNetwork(reading: Reading, { nodes }: FileNetwork, id: string, name: string): Network {
  const byName = nodesByName(reading, nodes);
  // Has to come first: the lookups with `!` further down hold because each parent is known to be a
  // node from here on.
  checkParents(reading, nodes, byName);
  const ids = identifiersFor(nodes.map((node) => node.id));
  const idOf = new Map(nodes.map((node, i) => [node.id, ids[i]]));
  // Settled for all nodes before any table is built, since a node may stand before its parents in
  // the file.
  const states = new Map(nodes.map((node) => [node.id, statesOf(reading, node)]));
  const positions = canvasPositions(nodes.map(({ position }) => position));
  // Filled by tableOf, so that one warning covers the whole network. It names at most three nodes:
  // with 5 it ends in `and 2 more`.
  const scaled: string[] = [];
  const built = nodes.map((node, i): Node => {
    const { type, labels } = states.get(node.id)!;
    const position = positions?.[i];
    return {
      id: ids[i],
      name: node.title?.replace(/\s+/g, ' ').trim() || node.id,
      ...(node.description && { description: node.description }),
      configuration: {
        type,
        ...(labels.length ? { states: labels } : { simulated: true }),
        ...(node.input && { input: true }),
        ...(node.output && { output: true }),
        table: tableOf(reading, node, byName, states, idOf, scaled),
      },
      ...(position && { graphics: { graph: { position } } }),
    };
  });
  if (scaled.length) {
    const more = scaled.length > 3 ? ` and ${scaled.length - 3} more` : '';
    const names = scaled.slice(0, 3).map((each) => `\`${each}\``);
    reading.warnings.push(
      `The probabilities of ${names.join(', ')}${more} did not sum to 1 in every column and were scaled.`,
    );
  }
  // The links of a node follow the order of its parents, which is also the order in which
  // columnOrder nests their states.
  const links = nodes.flatMap(({ parents }, i): ParentLink[] => {
    return parents.map((parent) => ({ parent: idOf.get(parent)!, child: ids[i] }));
  });
  return { id, name, nodes: built, links };
}

/** Valid identifiers, unique in any letter case. Names that are valid already stay, whatever stands before them. */
function identifiersFor(names: string[]): string[] {
  const taken = new Set<string>();
  // Claims the name as well as testing it, so a name can be taken once.
  const take = (id: string) => {
    const free = !isReservedName(id) && !taken.has(id.toLowerCase());
    if (free) taken.add(id.toLowerCase());
    return free;
  };
  // This pass runs over all names before any is made up. From `a-b` and `a_b` the second keeps its
  // name here, and the first becomes a_b_2 below.
  const kept = names.map((name) => (isValidIdentifier(name) && take(name) ? name : undefined));
  // Remembers the last number tried for a base, so that many equal names do not each start again
  // from 2.
  const counts = new Map<string, number>();
  return names.map((name, i) => {
    if (kept[i]) return kept[i];
    const base = sanitizeIdentifier(name);
    let id = base;
    let n = counts.get(base) ?? 1;
    while (!take(id)) id = `${base}_${++n}`;
    counts.set(base, n);
    return id;
  });
}

/** Every parent is a node, named once, and no node is its own ancestor. */
function checkParents(reading: Reading, nodes: FileNode[], byName: Map<string, FileNode>) {
  const children = new Map<FileNode, FileNode[]>(nodes.map((node) => [node, []]));
  const waiting = new Map<FileNode, number>();
  for (const node of nodes) {
    // The result is dropped, so the call matters here for what it refuses.
    columnsOf(reading, node, byName);
    if (new Set(node.parents).size < node.parents.length) {
      refuseAt(reading, node.at, `“${node.id}” has the same parent twice.`);
    }
    waiting.set(node, node.parents.length);
    for (const parent of node.parents) children.get(byName.get(parent)!)!.push(node);
  }
  const ready = nodes.filter(({ parents }) => !parents.length);
  // `ready` grows while the loop runs, and the loop reaches what is pushed. A node joins once its
  // last parent has been visited, and as there is no recursion, a long chain of nodes cannot
  // exhaust the stack.
  for (const node of ready) {
    for (const child of children.get(node)!) {
      const left = waiting.get(child)! - 1;
      waiting.set(child, left);
      if (!left) ready.push(child);
    }
  }
  // Nodes in a circle, and those descending from one, still wait for a parent. The first of them
  // in file order is named.
  const caught = nodes.find((node) => waiting.get(node)! > 0);
  if (caught) refuseAt(reading, caught.at, `the parents of “${caught.id}” lead round in a circle.`);
}

/**
 * The false word leads each pair, because the labels of a Boolean node are put in this order.
 */
const FALSE_AND_TRUE = [
  ['no', 'yes'],
  ['false', 'true'],
];

function statesOf(reading: Reading, { id, at, states, ranges }: FileNode): States {
  if (states.length > STATE_LIMIT) {
    refuseAt(reading, at, `“${id}” has ${states.length} states, and a node can have at most ${STATE_LIMIT}.`);
  }
  // The order of the file, which the cases below keep unless the states are a false and true pair.
  const order = states.map((_, i) => i);
  if (!states.length) return { type: 'ContinuousInterval', labels: [], order };
  if (ranges) return { type: 'ContinuousInterval', labels: states, order };
  const lowerCased = states.map((state) => state.trim().toLowerCase());
  // Takes exactly two states, in either order and any letter case; `yes` with `true` is no pair.
  const truth = FALSE_AND_TRUE.find(
    (pair) => states.length === 2 && pair.every((word) => lowerCased.includes(word)),
  );
  if (truth) {
    // For `Yes`, `No` this is [1, 0], which gives the labels No, Yes in the spelling of the file.
    const falseFirst = truth.map((word) => lowerCased.indexOf(word));
    return { type: 'Boolean', labels: falseFirst.map((state) => states[state].trim()), order: falseFirst };
  }
  // A blank name would turn into 0 by Number, so it becomes NaN and rules out a numeric node. The
  // set also catches equal values in different spellings: `1` and `1.0` leave one entry for two
  // states, and the node becomes Labelled.
  const numbers = new Set(states.map((state) => (state.trim() ? Number(state) : Number.NaN)));
  if (numbers.size === states.length && [...numbers].every(Number.isFinite)) {
    return { type: 'DiscreteReal', labels: states.map((state) => state.trim()), order };
  }
  return { type: 'Labelled', labels: uniqueLabels(reading, id, states), order };
}

function uniqueLabels(reading: Reading, id: string, states: string[]) {
  const taken = new Set<string>();
  const labels = states.map((state, i) => {
    const label = state.trim() || `State ${i + 1}`;
    let unique = label;
    // Made-up labels count as taken too. The states `a`, `a` and a blank one become `a`, `a (2)`
    // and `State 3`.
    for (let n = 2; taken.has(unique); n++) unique = `${label} (${n})`;
    taken.add(unique);
    return unique;
  });
  // Compared with the trimmed name, so cutting blanks at the ends alone gives no warning.
  if (labels.some((label, i) => label !== states[i].trim())) {
    reading.warnings.push(`States of \`${id}\` without a name of their own were renamed.`);
  }
  return labels;
}

function tableOf(
  reading: Reading,
  node: FileNode,
  byName: Map<string, FileNode>,
  states: Map<string, States>,
  idOf: Map<string, string>,
  scaled: string[],
): NodeTable {
  const parents = node.parents.map((parent) => states.get(parent)!);
  if (!node.states.length) {
    const expressions = node.formulas?.map((formula) =>
      formulaText(formula, (name) => idOf.get(name) ?? name),
    );
    // A node without formulas gets the placeholder law Normal(0, 1), and a single formula needs no
    // partitions even when there are discrete parents.
    if (!expressions || expressions.length === 1) {
      return { type: 'Expression', expressions: expressions ?? ['Normal(0, 1)'] };
    }
    // Parents without labels are continuous and split nothing. columnOrder skips the same ones, so
    // partitions and expressions match.
    const partitions = node.parents.filter((parent) => states.get(parent)!.labels.length);
    return {
      type: 'Partitioned',
      partitions: partitions.map((parent) => idOf.get(parent)!),
      expressions: Array.from(columnOrder(parents), (column) => expressions[column]),
    };
  }
  // A table that the file does not give becomes even.
  const cells = node.cells ?? emptyCells(reading, node, byName).fill(1 / node.states.length);
  // Scales `cells` in place, so it has to run before they are copied into rows below.
  if (!sumToOne(reading, node, cells)) scaled.push(node.id);
  const columns = columnOrder(parents);
  const { order } = states.get(node.id)!;
  // The file keeps the states of a column side by side, the model has one row for each state. With
  // 3 states, state 1 of column 5 is cell 5 * 3 + 1 = 16.
  return {
    type: 'Manual',
    probabilities: order.map((state) =>
      Array.from(columns, (column) => cells[column * order.length + state]),
    ),
  };
}

/** The columns of the file's table in the order in which the model has the parents' states. */
function columnOrder(parents: States[]): Int32Array {
  // The last parent changes fastest. Take a first parent with the order [1, 0] and a second with
  // [0, 1, 2]: the columns go from [0] to [1, 0] and then to [3, 4, 5, 0, 1, 2].
  return parents.reduce((columns, { order }) => {
    // A continuous parent has no states and must not multiply the columns by 0.
    if (!order.length) return columns;
    const next = new Int32Array(columns.length * order.length);
    columns.forEach((column, i) => {
      order.forEach((state, j) => {
        next[i * order.length + j] = column * order.length + state;
      });
    });
    return next;
  }, new Int32Array(1));
}

/** Scales columns that miss 1 by more than rounding; false when there were any. Those without mass become even. */
function sumToOne(reading: Reading, { id, at, states }: FileNode, cells: Float64Array): boolean {
  const count = states.length;
  let fit = true;
  for (let start = 0; start < cells.length; start += count) {
    let sum = 0;
    for (let cell = start; cell < start + count; cell++) {
      // Written as a negation so that NaN, which fails both comparisons, is refused too. An
      // infinite number would turn into NaN when divided by the sum.
      if (!(cells[cell] >= 0 && cells[cell] < Infinity)) {
        refuseAt(reading, at, `“${id}” has the probability ${cells[cell]}.`);
      }
      sum += cells[cell];
    }
    // Rounded numbers such as 0.3333333 three times pass unchanged and count as fitting.
    if (Math.abs(sum - 1) <= 1e-6) continue;
    fit = false;
    // A column of 0.5 and 0.4 is divided by 0.9. If all its numbers are 0, a division would give
    // NaN, so each state gets 1 / count.
    for (let cell = start; cell < start + count; cell++)
      cells[cell] = sum > 0 ? cells[cell] / sum : 1 / count;
  }
  return fit;
}
