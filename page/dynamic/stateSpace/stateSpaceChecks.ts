/*
 * Checks a state space model written as formula texts and returns what it finds as a list. Cell
 * texts come first, and one that cannot be read ends the check there, because the later steps need
 * numbers. Those steps evaluate the matrices at example values, try the covariances over several
 * time gaps with choleskyFactor, and follow which states reach a series. The simulation of example
 * data uses the same factor to draw its noise.
 */
import { cellFormulaError } from '../../../common/learning/cellFormula';
import { OWN_NODE_NAMES, type StateSpaceModel } from '../../../common/learning/matricesText';
import { listMatrixCells, matrixReader, modelParameters } from './stateSpaceModel';

export interface MatrixModelCheck {
  severity: 'error' | 'warning';
  /** The place in words. */
  where: string;
  message: string;
}

interface CheckOptions {
  /** Names that are set each row rather than learned. */
  inputColumns?: readonly string[];
  /** Time gaps of the data. */
  gaps?: readonly number[];
}

/**
 * Each gap means evaluating and factoring up to three matrices, so distinct gaps beyond the first
 * 50 are not tried.
 */
const MOST_GAPS = 50;
const WHY_NOT_A_NUMBER = 'check for a division by 0 or ln of a negative.';

/** What keeps the model from being built, and what looks odd in it. */
export function validateStateSpaceModel(
  model: StateSpaceModel,
  { inputColumns, gaps = [] }: CheckOptions = {},
): MatrixModelCheck[] {
  const names = nameChecks(model);
  const cells = listMatrixCells(model).flatMap(({ where, text }) => {
    const message = cellFormulaError(text);
    return message === undefined ? [] : [errorAt(where, message)];
  });
  // Bad names do not stop the check, but a bad cell does: matrixReader below parses without
  // catching errors.
  if (cells.length) return [...names, ...cells];

  const { parameters, inputs } = modelParameters(model, inputColumns);
  // A parameter without an example value is tried at 1, and so is each input column.
  const example = Object.fromEntries([
    ...parameters.map((name) => [name, model.example[name] ?? 1]),
    ...inputs.map((name) => [name, 1]),
  ]);
  // dt and t come last so that an example value of the same name cannot replace them.
  const valuesAt = (gap: number) => ({ ...example, dt: gap, t: 1 });
  // The gap 1 comes first even if the data never have it; repeats, zero, negative and infinite
  // gaps drop out. Gaps of 0.5, 1, 0 and 0.5 become 1 and 0.5.
  const tried = [...new Set([1, ...gaps.filter((gap) => Number.isFinite(gap) && gap > 0)])].slice(
    0,
    MOST_GAPS,
  );
  const covariances = [
    ['Q', model.Q],
    ['H', model.H],
    ['The first state covariance', model.P0],
  ] as const;
  return [
    ...names,
    ...parameters
      .filter((name) => OWN_NODE_NAMES.test(name))
      .map((name) =>
        warningAt(
          'Parameters',
          `“${name}” looks like a name the network uses for itself; it will be renamed in the network.`,
        ),
      ),
    ...readAsColumn(model, inputs),
    ...covariances.flatMap(([name, matrix]) =>
      matrix ? covarianceCheck(name, matrix, tried, valuesAt) : [],
    ),
    ...movementChecks(model, valuesAt(1)),
  ];
}

/**
 * States and series share one set of taken names, and the states go first, so a clash between the
 * two is reported at the series. Case and outer spaces do not count: a series “level” clashes with
 * a state “Level”.
 */
function nameChecks({ states, series }: StateSpaceModel): MatrixModelCheck[] {
  const taken = new Set<string>();
  const check = (word: string) => (name: string) => {
    const plain = name.trim().toLowerCase();
    const isTaken = taken.has(plain);
    taken.add(plain);
    const where = `The ${word} names`;
    if (!plain || /[,;[\]=]/.test(plain))
      return [errorAt(where, `“${name}” cannot be a name (no commas, semicolons, brackets or =).`)];
    return isTaken ? [errorAt(where, `“${name.trim()}” is used twice.`)] : [];
  };
  return [...states.flatMap(check('state')), ...series.flatMap(check('series'))];
}

/** In the network, a column feeds every node of its name. */
function readAsColumn({ states }: StateSpaceModel, inputs: string[]): MatrixModelCheck[] {
  const columns = new Set(inputs.map((name) => name.toLowerCase()));
  return states
    .filter((name) => columns.has(name.trim().toLowerCase()))
    .map((name) =>
      errorAt(
        'The state names',
        `“${name.trim()}” is also a column that the formulas read: use another name.`,
      ),
    );
}

/** The first gap at which the matrix is no covariance. */
function covarianceCheck(
  name: string,
  matrix: string[][],
  gaps: number[],
  valuesAt: (gap: number) => Record<string, number>,
): MatrixModelCheck[] {
  const read = matrixReader(matrix, true);
  for (const gap of gaps) {
    const values = read(valuesAt(gap));
    const note = ` (dt = ${gap})`;
    // Has to come before the factor, which also refuses NaN and would lead to a message about
    // variances instead.
    if (!values.flat().every(Number.isFinite)) {
      const at = gap === 1 ? '' : note;
      return [errorAt(name, `A cell is not a number at the example values${at}: ${WHY_NOT_A_NUMBER}`)];
    }
    if (!choleskyFactor(values)) {
      const at = gaps.length > 1 ? note : '';
      return [
        errorAt(
          name,
          `${name} is not a covariance at the example values${at}: a variance (on the diagonal) is negative, or a covariance is larger than its two variances allow.`,
        ),
      ];
    }
  }
  return [];
}

/**
 * T and Z are tried only where dt and t are 1, so a factor that is 0 there counts as no link. Q is
 * judged by its texts on and below the diagonal: only a plain '0' counts as zero, not a formula
 * that comes to 0.
 */
function movementChecks(model: StateSpaceModel, values: Record<string, number>): MatrixModelCheck[] {
  const { states, Q } = model;
  const [T, Z] = [model.T, model.Z].map((matrix) => matrixReader(matrix)(values));
  const isNumeric = [...T, ...Z].flat().every(Number.isFinite);
  const read = reachedStates(T, Z);
  return [
    ...(isNumeric
      ? []
      : [errorAt('T or Z', `A cell is not a number at the example values: ${WHY_NOT_A_NUMBER}`)]),
    ...states
      .filter((_, state) => !read.has(state))
      .map((name) =>
        warningAt(
          'Z',
          `No series reads ${name}, directly or through the other states: the data say nothing about it.`,
        ),
      ),
    ...(Q.every((row, i) => row.slice(0, i + 1).every((cell) => cell.trim() === '0'))
      ? [warningAt('Q', 'Q is all 0: the states never move except as T moves them.')]
      : []),
  ];
}

/** The states that a series reads, and those that feed them. */
function reachedStates(T: number[][], Z: number[][]): Set<number> {
  // Starts from the states with a factor other than 0 in Z; NaN counts as one too. The loop below
  // adds to the set while walking it, which a Set allows, and visits each state once, so states
  // that feed each other cannot keep it going. For Z = [1, 0] and a first row of T of [1, 1],
  // state 0 brings in state 1.
  const reached = new Set(T.map((_, state) => state).filter((state) => Z.some((row) => row[state] !== 0)));
  for (const state of reached) {
    T[state].forEach((factor, source) => {
      if (factor !== 0) reached.add(source);
    });
  }
  return reached;
}

/** The lower factor of a covariance, which may be singular; nothing for a matrix that is none. */
export function choleskyFactor(matrix: readonly number[][]): number[][] | undefined {
  const size = matrix.length;
  // Rounding is judged against the largest diagonal cell. The tiny floor keeps the tolerance above
  // 0 for a matrix of zeros, which would otherwise fail the strict comparison below.
  const tolerance = 1e-9 * Math.max(1e-300, ...matrix.map((row, i) => Math.abs(row[i])));
  const factor = matrix.map(() => new Array<number>(size).fill(0));
  // What is left of a cell once the finished columns before j are taken off. It needs those
  // columns complete, so the loop must go column by column; cells above the diagonal are never
  // read.
  const rest = (i: number, j: number) =>
    factor[j].slice(0, j).reduce((sum, value, k) => sum - factor[i][k] * value, matrix[i][j]);
  for (let j = 0; j < size; j++) {
    const variance = rest(j, j);
    // The negated comparison refuses NaN as well. With a largest variance of 1, -1e-12 passes and
    // counts as 0, while [[1, 2], [2, 1]] leaves 1 - 4 = -3 and is refused.
    if (!(variance > -tolerance)) return undefined;
    factor[j][j] = variance > 0 ? Math.sqrt(variance) : 0;
    for (let i = j + 1; i < size; i++) {
      const covariance = rest(i, j);
      // Something that does not vary cannot vary together with anything else, so a variance of 0
      // requires covariances of 0 and leaves its column at 0, which also avoids a division by 0.
      if (factor[j][j]) factor[i][j] = covariance / factor[j][j];
      else if (!(Math.abs(covariance) <= tolerance)) return undefined;
    }
  }
  return factor;
}

function errorAt(where: string, message: string): MatrixModelCheck {
  return { severity: 'error', where, message };
}

function warningAt(where: string, message: string): MatrixModelCheck {
  return { severity: 'warning', where, message };
}
