/** A linear-Gaussian state-space model; every cell is the text of a formula. */
export interface StateSpaceModel extends StateSpaceMatrices {
  /** Names of the hidden states. */
  states: string[];
  /** Names of the measured series. */
  series: string[];
  /** Parameter → example number; one without an entry counts as 1. */
  example: Record<string, number>;
}

interface StateSpaceMatrices {
  /** How each state follows from the states at the step before. */
  T: string[][];
  /** Covariance of the states' noise; the cells above the diagonal mirror those below. */
  Q: string[][];
  /** How each series reads the states. */
  Z: string[][];
  /** Covariance of the measurement noise, symmetric as `Q`. */
  H: string[][];
  /** Mean and covariance of the first state: both or neither. */
  a0?: string[];
  P0?: string[][];
}

/** Names that the network of such a model gives to nodes of its own; a parameter of that name gets another there. */
export const OWN_NODE_NAMES = /^(s|y|w|u|l|lq|lh|lp|hu)\d+$/;

/** What a symmetric matrix holds at a cell. */
export function symmetricCell<T>(matrix: readonly T[][], row: number, column: number): T {
  return column > row ? matrix[column][row] : matrix[row][column];
}

/** The matrices as the engine reads them: "T = [[1, dt], [0, 1]]; Z = [1, 0]; …". */
export function stateSpaceMatricesText(model: StateSpaceMatrices, inputs: readonly string[] = []): string {
  const { T, Q, Z, H, a0, P0 } = model;
  const square = (matrix: string[][]) =>
    matrix.length === 1 ? matrix[0][0] : listText(matrix.map(listText));
  const mirrored = (matrix: string[][]) =>
    square(matrix.map((row, i) => row.map((_, j) => symmetricCell(matrix, i, j))));
  return [
    inputs.length && `inputs = ${inputs.join(', ')}`,
    `T = ${square(T)}`,
    `Z = ${Z.length === 1 ? listText(Z[0]) : listText(Z.map(listText))}`,
    `Q = ${mirrored(Q)}`,
    `H = ${mirrored(H)}`,
    a0 && `a0 = ${listText(a0)}`,
    P0 && `P0 = ${mirrored(P0)}`,
  ]
    .filter(Boolean)
    .join('; ');
}

function listText(cells: readonly string[]) {
  return `[${cells.join(', ')}]`;
}

/** The inputs that a text declares, and its matrices without that part. */
export function inputsOfMatrices(text: string): { inputs: string[]; matrices: string } {
  const parts = text.split(';').map((part) => part.trim());
  const declared = parts.flatMap((part) => INPUTS.exec(part)?.[1].split(',') ?? []);
  return {
    inputs: declared.map((name) => name.trim()).filter(Boolean),
    matrices: parts.filter((part) => part && !INPUTS.test(part)).join('; '),
  };
}

const INPUTS = /^inputs\s*=(.*)$/is;
const MATRIX_NAMES = ['inputs', 'T', 'Z', 'Q', 'H', 'c', 'd', 'a0', 'P0'];

/** The matrices as people write them. */
export interface WrittenMatrices extends StateSpaceMatrices {
  inputs: string[];
  /** Added to the states at each step. */
  c?: string[];
  /** Added to each measured value. */
  d?: string[];
}

/** Throws an error in words where the matrices do not fit together. */
export function parseMatricesText(text: string): WrittenMatrices {
  const parts = new Map(
    text
      .split(';')
      .filter((part) => part.trim())
      .map((part) => {
        const [, name, value] = /^\s*(\w+)\s*=(.*)$/s.exec(part) ?? [];
        if (!name) throw new Error(`“${part.trim()}” is not a matrix: write its name, = and its cells.`);
        if (!MATRIX_NAMES.includes(name))
          throw new Error(`There is no matrix ${name}: the model is written as T, Z, Q, H, c, d, a0 and P0.`);
        return [name, value.trim()] as const;
      }),
  );
  const matrix = (name: string) => {
    const value = parts.get(name);
    if (value === undefined) throw new Error(`The matrix ${name} is missing.`);
    return rowsOf(value);
  };
  const [T, Z, Q, H] = ['T', 'Z', 'Q', 'H'].map(matrix);
  const [c, d, a0, P0] = ['c', 'd', 'a0', 'P0'].map((name) => (parts.has(name) ? matrix(name) : undefined));
  const [n, m] = [T.length, Z.length];
  const sizes = [
    ['T', T, n, n],
    ['Z', Z, m, n],
    ['Q', Q, n, n],
    ['H', H, m, m],
    ['c', c, 1, n],
    ['d', d, 1, m],
    ['a0', a0, 1, n],
    ['P0', P0, n, n],
  ] as const;
  for (const [name, cells, rows, columns] of sizes) {
    if (cells && (cells.length !== rows || cells.some(({ length }) => length !== columns)))
      throw new Error(`The matrix ${name} needs ${rows} × ${columns} cells.`);
  }
  const inputs = (parts.get('inputs') ?? '')
    .split(',')
    .map((name) => name.trim())
    .filter(Boolean);
  return {
    ...{ inputs, T, Q, Z, H },
    ...(c && { c: c[0] }),
    ...(d && { d: d[0] }),
    ...(a0 && { a0: a0[0] }),
    ...(P0 && { P0 }),
  };
}

/** "[[a, b], [c, d]]", one row "[a, b]", a diagonal "diag(a, b)" or a single cell. */
function rowsOf(text: string): string[][] {
  const diagonal = /^diag\s*\((.*)\)$/s.exec(text);
  if (diagonal) {
    const cells = splitAtCommas(diagonal[1]);
    return cells.map((cell, i) => cells.map((_, j) => (i === j ? cell : '0')));
  }
  const whole = insideBrackets(text);
  if (whole === undefined) return [[text]];
  const parts = splitAtCommas(whole);
  const rows = parts.map(insideBrackets);
  return rows.every((row) => row !== undefined) ? rows.map(splitAtCommas) : [parts];
}

function insideBrackets(text: string): string | undefined {
  return /^\[(.*)\]$/s.exec(text.trim())?.[1];
}

/** Commas inside brackets of any kind part nothing. */
function splitAtCommas(text: string): string[] {
  const cells = [''];
  let depth = 0;
  for (const char of text) {
    if ('[('.includes(char)) depth++;
    if ('])'.includes(char)) depth--;
    if (char === ',' && !depth) cells.push('');
    else cells[cells.length - 1] += char;
  }
  return cells.map((cell) => cell.trim());
}
