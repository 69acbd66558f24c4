/*
 * Reads a Netica network into one `FileNetwork`. Utility nodes are dropped with a warning, and the
 * others are built in two passes: first names, states and parents, then the tables, since these
 * need the states of parents that may be declared later. States come from names, levels or a mere
 * count, and a node left with none is taken as continuous and gets its law from its equation.
 * Tables hold either probabilities or, for functions, the state that each column leads to.
 */
import { type Block, inner, numbersOf, readBlocks, textOf, type Value, wordsOf } from './blocks';
import {
  cellsFrom,
  cellsOfStates,
  columnsOf,
  type FileNetwork,
  type FileNode,
  nodesByName,
  type Reading,
  refuseAt,
  STATE_LIMIT,
} from './fileNetwork';
import { translatedFormula } from './foreignFormula';

/** `.dne`: `bnet N { node X { … }; … };` */
export function readNetica(reading: Reading): FileNetwork[] {
  const network = inner(readBlocks(reading), 'bnet');
  if (!network) return refuseAt(reading, 0, '“bnet” expected.');
  const blocks = network.blocks.filter(({ head }) => head[0] === 'node');
  const utilities = blocks.filter((block) => kindOf(reading, block) === 'UTILITY');
  for (const { head } of utilities) {
    reading.warnings.push(`\`${head[1]}\` was left out: utility nodes have no counterpart.`);
  }
  // Decisions stay in this list. `nodes` keeps its order, which the second pass relies on when it
  // pairs block and node by index.
  const chances = blocks.filter((block) => !utilities.includes(block));
  const nodes = chances.map((block) => nodeOf(reading, block));
  const byName = nodesByName(reading, nodes);
  chances.forEach((block, i) => {
    readTable(reading, block, nodes[i], byName);
  });
  return [{ title: textOf(reading, network.values.get('title')) ?? network.head[1], nodes }];
}

function kindOf(reading: Reading, { values }: Block) {
  // Without a `kind` this is undefined, which counts as neither utility nor decision.
  return textOf(reading, values.get('kind'))?.toUpperCase();
}

function nodeOf(reading: Reading, block: Block): FileNode {
  const { head, at, values } = block;
  const [x, y] = numbersOf(reading, inner(block, 'visual')?.values.get('center'));
  const decision = kindOf(reading, block) === 'DECISION';
  if (decision) {
    reading.warnings.push(
      `The decision \`${head[1]}\` became an ordinary node whose states are equally likely.`,
    );
  }
  // Just the presence of a key counts; its value is not read.
  if (['evidence', 'finding', 'likelihood'].some((key) => values.has(key))) {
    reading.warnings.push(`The finding on \`${head[1]}\` was left out.`);
  }
  return {
    id: head[1] ?? refuseAt(reading, at, 'the node has no name.'),
    at,
    title: textOf(reading, values.get('title')),
    description: textOf(reading, values.get('comment')),
    ...statesOf(reading, block),
    parents: decision ? [] : [...wordsOf(reading, values.get('parents'))],
    position: y === undefined ? undefined : { x, y },
  };
}

/** Their names; without names the values or ranges of `levels`, or as many as `numstates` says. */
function statesOf(reading: Reading, { at, values }: Block): Pick<FileNode, 'states' | 'ranges'> {
  const names = [...wordsOf(reading, values.get('states'))];
  if (names.length) return { states: names };
  const levels = levelsOf(reading, values.get('levels'));
  if (levels.length) {
    // Discrete levels are values, one for each state; otherwise they are borders, with one state
    // fewer than levels.
    if (isDiscrete(reading, values)) return { states: levels.map(String) };
    // Levels 0, 1, 5 give "0 - 1" and "1 - 5". As the slice starts at the second level,
    // `levels[i]` is the one before `level`.
    const ranges = levels.slice(1).map((level, i) => `${levels[i]} - ${level}`);
    // Falling, repeated or unreadable borders still name the states, but they are not marked as
    // ranges.
    return { states: ranges, ranges: levels.every((level, i) => i === 0 || level > levels[i - 1]) };
  }
  const [count = 0] = numbersOf(reading, values.get('numstates'));
  // Written as a negation so that a count that is not a number is refused too, as NaN fails every
  // comparison.
  if (!(count <= STATE_LIMIT)) refuseAt(reading, at, `a node can have at most ${STATE_LIMIT} states.`);
  // A count of 3 gives state0, state1 and state2. Zero or no count gives no states, and
  // `readTable` then looks for an equation.
  return { states: Array.from({ length: Math.max(0, count) }, (_, i) => `state${i}`) };
}

function isDiscrete(reading: Reading, values: Map<string, Value>) {
  // A node that does not say is taken as discrete.
  return textOf(reading, values.get('discrete'))?.toUpperCase() !== 'FALSE';
}

function levelsOf(reading: Reading, levels: Value | undefined) {
  // `Number` knows just the spelling "Infinity", so "-infinity" would become NaN without this.
  return [...wordsOf(reading, levels)].map((word) =>
    Number(word.replace(/^([+-]?)infinity$/i, '$1Infinity')),
  );
}

function readTable(reading: Reading, { values }: Block, node: FileNode, nodes: Map<string, FileNode>) {
  const probabilities = values.get('probs');
  const functions = values.get('functable');
  const equation = textOf(reading, values.get('eqn'));
  if (!node.states.length) {
    // The left side goes up to the first "=": "X (Y) = Y + 1" leaves "Y + 1".
    const formula = equation && translatedFormula(equation.replace(/^[^=]*=/, ''), 'deviation');
    // A single equation can fill a single column, so a node whose parents make several keeps no
    // formula.
    if (formula && typeof formula !== 'string' && columnsOf(reading, node, nodes) === 1)
      node.formulas = [formula];
    else
      reading.warnings.push(
        `The equation of \`${node.id}\` could not be translated; it is Normal(0, 1) now.`,
      );
  } else if (probabilities) {
    node.cells = cellsFrom(reading, node, nodes, wordsOf(reading, probabilities), probabilities.at);
  } else if (functions) {
    // The levels are read again because `node.states` holds them just as text.
    const levels = levelsOf(reading, values.get('levels'));
    const states = [...wordsOf(reading, functions)].map((word) => stateOf(node, levels, word));
    node.cells = cellsOfStates(reading, node, nodes, states);
  }
}

/** A state's name, its position as "#2", or a value among the levels. */
function stateOf({ states }: FileNode, levels: number[], word: string): number {
  // Names go first, so a state that is itself called "1" is found by name before 1 is taken as a
  // value.
  const named = states.indexOf(word);
  if (named >= 0) return named;
  // Positions count from 0, as `indexOf` does: "#2" is the third state.
  if (word.startsWith('#')) return Number(word.slice(1));
  const value = Number(word);
  // As many levels as states means single values; a value that is not among them gives -1.
  if (levels.length === states.length) return levels.indexOf(value);
  return states.findIndex((_, i) => {
    // Sorting lets falling borders work. Both ends belong to a range and the first match wins:
    // with levels 0, 1, 5 the value 1 falls in the first state.
    const [lower, upper] = [levels[i], levels[i + 1]].sort((a, b) => a - b);
    return value >= lower && value <= upper;
  });
}
