/*
 * Resizes state space models and reads their formula cells as lists, names and numbers, without
 * changing the model passed in. listMatrixCells decides which cells count, and modelParameters
 * gathers names from just those. matrixReader keeps parsing apart from evaluating, so that one
 * matrix can be worked out cheaply for many gaps or time steps.
 */
import {
  cellFormulaNames,
  evaluateCellFormula,
  parseCellFormula,
} from '../../../common/learning/cellFormula';
import { type StateSpaceModel, symmetricCell } from '../../../common/learning/matricesText';

/** The model with so many states and series; cells that existed stay, new ones are 0. */
export function resizeStateSpaceModel(
  model: StateSpaceModel,
  states: number,
  series: number,
): StateSpaceModel {
  // The first mean `a0` is a single list, so it is resized as a matrix of one row. It and `P0` are
  // added only if the model has them, so an absent one stays absent.
  const { T, Q, Z, H, a0, P0 } = model;
  return {
    ...model,
    states: resizedNames(model.states, states, 'State'),
    series: resizedNames(model.series, series, 'Series'),
    T: resized(T, states, states),
    Q: resized(Q, states, states),
    Z: resized(Z, series, states),
    H: resized(H, series, series),
    ...(a0 && { a0: resized([a0], 1, states)[0] }),
    ...(P0 && { P0: resized(P0, states, states) }),
  };
}

/**
 * Only a missing cell becomes '0'; one that was emptied keeps its empty text.
 */
function resized(matrix: string[][], rows: number, columns: number): string[][] {
  return Array.from({ length: rows }, (_, i) =>
    Array.from({ length: columns }, (_, j) => matrix[i]?.[j] ?? '0'),
  );
}

/**
 * A new name carries its place: two names grown to three states add “State 3”.
 */
function resizedNames(names: string[], count: number, word: string) {
  return Array.from({ length: count }, (_, i) => names[i] ?? `${word} ${i + 1}`);
}

export interface MatrixCell {
  /** The cell's place in words. */
  where: string;
  text: string;
}

/** Every cell that can be edited, matrix by matrix. */
export function listMatrixCells({ states, series, T, Q, Z, H, a0, P0 }: StateSpaceModel): MatrixCell[] {
  const cells = (label: string, matrix: string[][], rows: string[], columns: string[]) =>
    matrix.flatMap((row, i) =>
      row.map((text, j) => ({ where: `${label}: ${rows[i]}, ${columns[j]}`, text, isUpper: j > i })),
    );
  // Q, H and P0 are symmetric, so the cells above the diagonal are left out: a 2 by 2 matrix gives
  // three cells, not four.
  const lower = (label: string, matrix: string[][], names: string[]) =>
    cells(label, matrix, names, names).filter(({ isUpper }) => !isUpper);
  return [
    ...cells('T', T, states, states),
    ...lower('Q', Q, states),
    ...cells('Z', Z, series, states),
    ...lower('H', H, series),
    ...(a0 ?? []).map((text, i) => ({ where: `First state mean: ${states[i]}`, text })),
    ...(P0 ? lower('First state covariance', P0, states) : []),
  ].map(({ where, text }) => ({ where, text }));
}

/** What the formulas read: columns that are set each row, and parameters to learn. */
export function modelParameters(
  model: StateSpaceModel,
  inputColumns: readonly string[] = [],
): { parameters: string[]; inputs: string[] } {
  // Sorting fixes the order whatever cell a name stands in; the input values of a series row
  // follow the order of `inputs`.
  const names = [...new Set(listMatrixCells(model).flatMap(({ text }) => namesOf(text)))].sort();
  return {
    parameters: names.filter((name) => !inputColumns.includes(name)),
    inputs: names.filter((name) => inputColumns.includes(name)),
  };
}

function namesOf(text: string): string[] {
  try {
    return cellFormulaNames(parseCellFormula(text));
  } catch {
    // An unreadable cell adds no names, so this also works on a model that is still being typed.
    return [];
  }
}

/** The matrix as numbers for given values of its names; its formulas are parsed once. */
export function matrixReader(matrix: string[][], symmetric = false) {
  // Parsing happens when the reader is made, so an unreadable cell fails here and not at the first
  // evaluation.
  const formulas = matrix.map((row, i) =>
    row.map((text, j) => parseCellFormula(symmetric ? symmetricCell(matrix, i, j) : text)),
  );
  return (values: Record<string, number>): number[][] =>
    formulas.map((row) => row.map((formula) => evaluateCellFormula(formula, values)));
}
