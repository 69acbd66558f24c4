/*
 * Parses the text in two passes. The first collects the variables and only notes where the
 * probability blocks begin; the second reads those blocks once all variables are known, so a table
 * may stand before the variables that it names. Names and states are cut at commas and bars, and
 * at blanks where the counts or the known names call for it. Cells are stored column by column
 * with the node's states changing fastest, and a last step brings bare `table` lists into that
 * order, judging all tables of the text together.
 */
import type { Position } from '../../common/document/documentTypes';
import {
  emptyCells,
  type FileNetwork,
  type FileNode,
  nodesByName,
  numberFrom,
  type Reading,
  refuseAt,
  shortened,
} from './fileNetwork';
import { endOfQuoted, isComment, nextToken, skipBlanks, tokenText } from './tokens';

/** `.bif`: `variable X { … }` and `probability (X | A, B) { … }`. Names may hold nearly any character. */
export function readBif(reading: Reading): FileNetwork[] {
  let title: string | undefined;
  const nodes: FileNode[] = [];
  // Where each `probability` word stands; the second pass starts reading there again.
  const tables: number[] = [];
  let token = nextToken(reading, 0);
  while (token.kind !== 'end') {
    const { at, end } = token;
    const word = tokenText(reading, token);
    let body: number;
    if (word === 'probability') {
      tables.push(at);
      body = expectSign(reading, headOf(reading, end).end, '{');
    } else if (word === 'network' || word === 'variable') {
      const head = piecesUntil(reading, end, '{');
      const name = head.pieces[0]?.text;
      if (word === 'network') title = name;
      else nodes.push(readVariable(reading, at, name, head.end));
      // `readVariable` gives a node and not a place, so the body is walked a second time below to
      // find its closing brace.
      body = head.end;
    } else body = refuseAt(reading, at, `“variable” or “probability” expected, not “${shortened(word)}”.`);
    token = nextToken(reading, endOfBody(reading, body));
  }
  const byName = nodesByName(reading, nodes);
  const plain = tables.flatMap((at) => readProbability(reading, at, byName) ?? []);
  // Has to wait for all tables, because those that fit both orders follow the majority.
  arrangePlainTables(plain);
  return [{ title: title === 'unknown' ? undefined : title, nodes }];
}

function expectSign(reading: Reading, from: number, sign: string): number {
  const { at, end } = nextToken(reading, from);
  return reading.text[at] === sign ? end : refuseAt(reading, at, `“${sign}” expected.`);
}

/** "(X | A, B)" */
function headOf(reading: Reading, from: number) {
  return piecesUntil(reading, expectSign(reading, from, '('), ')');
}

/** A name or state between brackets. */
interface Piece {
  /** With single blanks between its words. */
  text: string;
  /**
   * Kept apart so that a piece can still be cut at its blanks when the commas alone do not give
   * the expected count.
   */
  words: string[];
}

/** What stands before a closing sign, cut at commas and bars outside inner brackets. */
function piecesUntil(reading: Reading, from: number, close: string): { pieces: Piece[]; end: number } {
  const { text } = reading;
  const pieces: Piece[] = [];
  let words: string[] = [];
  // Commas, bars and the closing sign count only at depth 0. Thus `a(1,2), b` gives the two pieces
  // `a(1,2)` and `b`.
  let depth = 0;
  let at = skipBlanks(reading, from);
  const finish = () => {
    // Nothing between two separators makes no piece: `a,,b` gives two.
    if (words.length) pieces.push({ text: words.join(' '), words });
    words = [];
  };
  for (; ; at = skipBlanks(reading, at)) {
    if (at >= text.length) refuseAt(reading, from, `“${close}” expected.`);
    // A quoted text is one word, whatever commas or brackets it holds.
    if (text[at] === '"') {
      const end = endOfQuoted(reading, at);
      words.push(tokenText(reading, { kind: 'text', at, end }));
      at = end;
      continue;
    }
    if (!depth && text[at] === close) {
      finish();
      return { pieces, end: at + 1 };
    }
    if (!depth && ',|'.includes(text[at])) {
      finish();
      at++;
      continue;
    }
    const start = at;
    for (; at < text.length && text.charCodeAt(at) > 32 && !isComment(reading, at); at++) {
      const char = text[at];
      // At depth 0 the checks above have already taken these signs at the start of a word, so this
      // break cannot leave an empty one.
      if (!depth && (char === close || char === ',' || char === '|' || char === '"')) break;
      if (char === '(' || char === '[') depth++;
      // A stray closing bracket must not take the depth below 0: separators and the closing sign
      // would then no longer be seen.
      if ((char === ')' || char === ']') && depth) depth--;
    }
    words.push(text.slice(start, at));
  }
}

/** The place behind the "}" of a body, which holds no inner braces but that of a state list. */
function endOfBody(reading: Reading, from: number): number {
  // Starts at 1 because `from` lies behind the opening brace. In `{ type discrete [2] { a, b }; }`
  // it goes to 2 and back to 1 at the state list, and reaches 0 at the last brace.
  let depth = 1;
  for (let token = nextToken(reading, from); ; token = nextToken(reading, token.end)) {
    if (token.kind === 'end') return refuseAt(reading, token.at, '“}” expected.');
    // Passes over quoted text, so a brace within it does not count.
    if (token.kind !== 'sign') continue;
    const sign = reading.text[token.at];
    if (sign === '{') depth++;
    if (sign === '}' && --depth === 0) return token.end;
  }
}

function readVariable(reading: Reading, at: number, id: string | undefined, from: number): FileNode {
  if (!id) return refuseAt(reading, at, 'the variable has no name.');
  const node: FileNode = { id, at, states: [], parents: [] };
  for (let next = from; ; ) {
    const token = nextToken(reading, next);
    const word = tokenText(reading, token);
    if (token.kind === 'end' || word === '}') return node;
    // A continuous variable keeps its empty list of states, by which `readProbability` later knows
    // to leave its table out.
    const isType = word === 'type' && tokenText(reading, nextToken(reading, token.end)) !== 'continuous';
    // Starts at the word itself and not behind it. After a state list the next token is a lone
    // ";", and starting behind that would swallow the following statement. `readStates` takes the
    // brace of its own list along, so the next "}" seen here closes the variable.
    next = isType ? readStates(reading, node, token.end) : endOfStatement(reading, token.at);
    // The first property that holds a position wins; for other properties `positionIn` gives
    // undefined.
    if (word === 'property') node.position ??= positionIn(reading.text.slice(token.end, next));
  }
}

/** "discrete [ 2 ] { a, b }". The count tells whether blanks part the states or belong to them. */
function readStates(reading: Reading, node: FileNode, from: number): number {
  const head = piecesUntil(reading, from, '{');
  const { pieces, end } = piecesUntil(reading, head.end, '}');
  // Without a count in brackets the number of pieces is taken, so the commas decide.
  const count = Number(/\[\s*(\d+)\s*\]/.exec(head.pieces[0]?.text ?? '')?.[1] ?? pieces.length);
  const states = piecesOrWords(pieces, count);
  if (!states) {
    refuseAt(reading, from, `“${node.id}” should have ${count} states, but ${pieces.length} are named.`);
  }
  node.states = states;
  return end;
}

/**
 * Pieces are tried before words. `very low, high` stays two names when 2 are expected and becomes
 * three when 3 are; with another count the answer is undefined and the caller refuses. Rows of
 * parent states are cut by the same rule.
 */
function piecesOrWords(pieces: Piece[], count: number): string[] | undefined {
  if (pieces.length === count) return pieces.map(({ text }) => text);
  const words = pieces.flatMap((piece) => piece.words);
  return words.length === count ? words : undefined;
}

function endOfStatement(reading: Reading, from: number): number {
  let token = nextToken(reading, from);
  while (token.kind !== 'end' && reading.text[token.at] !== ';') token = nextToken(reading, token.end);
  return token.end;
}

/**
 * `position = (73, 165)` gives x 73 and y 165; text without such a pair gives undefined.
 */
export function positionIn(text: string): Position | undefined {
  const [, x, y] = /position\s*=\s*\(\s*([-+.\de]+)\s*,\s*([-+.\de]+)\s*\)/i.exec(text) ?? [];
  return y === undefined ? undefined : { x: Number(x), y: Number(y) };
}

function readProbability(reading: Reading, at: number, nodes: Map<string, FileNode>): PlainTable | undefined {
  const { pieces, end } = headOf(reading, nextToken(reading, at).end);
  // If every piece is a known variable, names with blanks stay whole. Otherwise all pieces are cut
  // at blanks, so that `(X | A B)` reads as X with the parents A and B.
  const known = pieces.every(({ text }) => nodes.has(text));
  const [name = '', ...parents] = known
    ? pieces.map(({ text }) => text)
    : pieces.flatMap(({ words }) => words);
  const node = nodes.get(name) ?? refuseAt(reading, at, `“${name}” has a table but is not a variable.`);
  if (node.cells) reading.warnings.push(`\`${name}\` has several tables; the last one holds.`);
  node.parents = parents;
  node.cells = undefined;
  if (!node.states.length) return undefined;

  const cells = emptyCells(reading, { ...node, at }, nodes);
  const count = node.states.length;
  const columns = cells.length / count;
  const columnOf = columnFinder(reading, node, nodes);
  // Marks the columns that have numbers of their own, which `default` must not overwrite.
  const given = new Uint8Array(columns);
  let others: Float64Array | undefined;
  let plain: PlainTable | undefined;
  for (let next = expectSign(reading, end, '{'); ; ) {
    const token = nextToken(reading, next);
    // Quoted text counts as no keyword, whatever it says.
    const word = token.kind === 'text' ? '' : tokenText(reading, token);
    if (token.kind === 'end' || word === '}') break;
    if (word === '(') {
      const row = piecesUntil(reading, token.end, ')');
      const column = columnOf(row.pieces, token.at);
      given[column] = 1;
      // `subarray` is a view, so the row is written straight into `cells`. With 2 states, column 3
      // covers cells 6 and 7.
      next = readRow(reading, node, row.end, cells.subarray(column * count, (column + 1) * count));
    } else if (word === 'default') {
      // Kept aside until the loop is over, since rows may still follow it.
      others = new Float64Array(count);
      next = readRow(reading, node, token.end, others);
    } else if (word === 'table') {
      given.fill(1);
      next = readRow(reading, node, token.end, cells);
      // Without parents there is one column and both orders are the same, so there is nothing to
      // arrange.
      if (parents.length) plain = { node, cells, columns };
    } else next = endOfStatement(reading, token.at);
  }
  for (let column = 0; others && column < columns; column++) {
    if (!given[column]) cells.set(others, column * count);
  }
  node.cells = cells;
  return plain;
}

/** The column that belongs to states of the parents, which a row names in their order. */
function columnFinder(reading: Reading, node: FileNode, nodes: Map<string, FileNode>) {
  const positions = node.parents.map((parent) => {
    const { states } = nodes.get(parent)!;
    return { count: states.length, of: new Map(states.map((state, i) => [state, i])) };
  });
  return (pieces: Piece[], at: number) => {
    const states = piecesOrWords(pieces, positions.length);
    if (!states) refuseAt(reading, at, `one state for each parent of “${node.id}” expected.`);
    // Counts like a number whose last digit is the last parent. With parents of 2 and 3 states,
    // the second state of the first and the third of the second give 1 * 3 + 2 = 5.
    return states.reduce((column, state, i) => {
      const position = positions[i].of.get(state);
      if (position === undefined) refuseAt(reading, at, `“${state}” is not a state of “${node.parents[i]}”.`);
      return column * positions[i].count + position;
    }, 0);
  };
}

/** Fills a part of a table with the numbers up to the next ";" and gives the place behind it. */
function readRow(reading: Reading, { id }: FileNode, from: number, row: Float64Array): number {
  let count = 0;
  for (let token = nextToken(reading, from); ; token = nextToken(reading, token.end)) {
    const word = tokenText(reading, token);
    if (word === ',') continue;
    if (word === ';' || word === '}' || token.kind === 'end') {
      // Numbers beyond the end of a typed array are dropped silently, but `count` goes on, so the
      // refusal tells how many there really are.
      if (count !== row.length) {
        refuseAt(reading, from, `${row.length} numbers expected for “${id}”, but there are ${count}.`);
      }
      // A "}" is not passed over, so that the caller's loop meets it and ends the body.
      return word === ';' ? token.end : token.at;
    }
    row[count++] = numberFrom(reading, token.at, word);
  }
}

/** A `table` of a node with parents. Its order shows only in the numbers. */
interface PlainTable {
  node: FileNode;
  cells: Float64Array;
  columns: number;
}

/**
 * Writers disagree whether the node's states change slowest, as the parents do in the table's head, or fastest. A
 * table says it by columns that sum to 1; one that fits both ways follows the others of its file.
 */
function arrangePlainTables(tables: PlainTable[]) {
  // Measures both readings. For 2 states and 2 columns, the numbers 0.9 0.2 0.1 0.8 sum to 1 in
  // steps of two (0.9 + 0.1), whereas neighbours give 1.1 and 0.9. The misfits are 0 for slowest
  // and 0.1 for fastest.
  const misfits = tables.map(({ node, cells, columns }) => {
    const count = node.states.length;
    return {
      slowest: greatestMisfit(cells, columns, count, 1, columns),
      fastest: greatestMisfit(cells, columns, count, count, 1),
    };
  });
  // A vote in which each table that fits one order better has one voice, whatever its size.
  const lead = misfits.reduce((sum, misfit) => sum + Math.sign(preference(misfit)), 0);
  tables.forEach(({ node, cells, columns }, i) => {
    // The table's own numbers go before the vote. If both are 0, the table is taken as having the
    // node's states slowest and is rearranged.
    if ((preference(misfits[i]) || lead) < 0) return;
    const count = node.states.length;
    // Cell 1 of the example above (state 1 of column 0) comes from place 1 * 2 + 0 = 2, and the
    // whole becomes 0.9 0.1 0.2 0.8.
    node.cells = cells.map((_, cell) => cells[(cell % count) * columns + Math.floor(cell / count)]);
  });
}

/** Above 0: the node's states change slowest; below: fastest; 0: either. */
function preference({ slowest, fastest }: { slowest: number; fastest: number }) {
  // Differences this small come from rounding and must not decide.
  return Math.abs(fastest - slowest) < 1e-6 ? 0 : fastest - slowest;
}

/** How far a column's sum is from 1 at most, when columns and states lie so far apart. */
function greatestMisfit(cells: Float64Array, columns: number, states: number, column: number, state: number) {
  let greatest = 0;
  for (let c = 0; c < columns; c++) {
    let sum = 0;
    // The two steps make one loop serve both orders: `column` leads to the next column, `state` to
    // the next state.
    for (let s = 0; s < states; s++) sum += cells[c * column + s * state];
    greatest = Math.max(greatest, Math.abs(sum - 1));
  }
  return greatest;
}
