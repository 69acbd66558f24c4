import { type SparseFactor, type SparsePattern, sparsePattern } from '../../numeric/sparse';
import { neverStop, type Stop } from '../../work/stop';
import { cutStep } from './cutPoints';
import { suffixesOf } from './equations';
import type { Design } from './regressionDesign';
import { rowLikelihood, type SparseRow } from './regressionLikelihoods';
import { rowShape } from './rowShapes';

/** Laplace's approximation: the most likely places, with the normal law that fits there. */
export interface Peak {
  centre: Float64Array;
  factor: SparseFactor;
  /** What the factor is of: cells of the finder's pattern. */
  precision: Float64Array;
  logWeight: number;
}

export interface ModeFinder {
  pattern: SparsePattern;
  /** The predictors of a row, in a list that is used again. */
  predict(row: number, place: Float64Array): Float64Array;
  cutsAt(place: Float64Array): Float64Array;
  /** How the likelihood rises along each place. */
  slopesAt(place: Float64Array): Float64Array;
  mode(start: Float64Array, precision: number[]): Peak;
  /** One step from a mode to that with somewhat other priors. */
  near(peak: Pick<Peak, 'centre'>, precision: number[]): Pick<Peak, 'centre' | 'factor'>;
}

const MOST_STEPS = 60;
/** Over which cut points are differentiated. */
const STEP = 1e-3;

/**
 * Newton's steps to the most likely coefficients, equation by equation, and places of the cut points after them.
 * `offsets`: of the predictors, row by row; `units`: what a coefficient's place is multiplied by; `precision`: of the
 * coefficients' priors around 0; `first`: coefficients that stand before the others in the factor.
 */
export function modeFinder(
  design: Design,
  rows: SparseRow[],
  offsets: ArrayLike<number>,
  units: number[],
  { stop = neverStop, first }: { stop?: Stop; first?: ReadonlySet<number> } = {},
): ModeFinder {
  const equations = suffixesOf(design).length;
  const cutCount = design.family === 'ordinal' ? design.categories.length - 1 : 0;
  const size = units.length + cutCount;
  const likelihood = rowLikelihood(design);
  const shape = rowShape(design);
  const { starts, parameters, inputs, factors } = partsOf(rows, design, { units, equations, cutCount });
  const pattern = sparsePattern(size, { starts, columns: parameters }, first);
  const predictors = new Float64Array(equations);
  const predict = (i: number, place: Float64Array) => {
    for (let k = 0; k < equations; k++) predictors[k] = offsets[i * equations + k];
    for (let k = starts[i]; k < starts[i + 1]; k++)
      if (inputs[k] < equations) predictors[inputs[k]] += factors[k] * place[parameters[k]];
    return predictors;
  };
  const cutsAt = (place: Float64Array) => {
    let cut = 0;
    return Float64Array.from({ length: cutCount }, (_, k) => (cut += cutStep(k, place[units.length + k])));
  };
  const height = (place: Float64Array, precision: number[]) => {
    const cuts = cutsAt(place);
    let sum = 0;
    for (let i = 0; i < rows.length; i++) sum += likelihood(predict(i, place), rows[i], cuts);
    return place.reduce((total, each, k) => total - 0.5 * (precision[k] ?? 1) * each ** 2, sum);
  };

  const read = equations + (cutCount && 2);
  const slopes = new Float64Array(read);
  const bends = new Float64Array(read * read);
  /** Of the likelihood, by coefficients and places of cut points; of the second derivatives minus the cells. */
  const derivatives = (place: Float64Array) => {
    const gradient = new Float64Array(size);
    const matrix = new Float64Array(pattern.cells.first.length);
    const cuts = cutsAt(place);
    // A place moves all cut points from its own on.
    const steps = Array.from({ length: cutCount }, (_, k) => {
      const [below, middle, above] = [-STEP, 0, STEP].map((step) =>
        cutStep(k, place[units.length + k] + step),
      );
      return { slope: (above - below) / (2 * STEP), bend: (above + below - 2 * middle) / STEP ** 2 };
    });
    for (let k = 0; k < parameters.length; k++)
      if (inputs[k] >= equations) factors[k] = steps[parameters[k] - units.length].slope;
    for (let i = 0; i < rows.length; i++) {
      shape(predict(i, place), rows[i], cuts, slopes, bends);
      const own = pattern.pairs[i];
      let pair = 0;
      for (let a = starts[i]; a < starts[i + 1]; a++) {
        gradient[parameters[a]] += slopes[inputs[a]] * factors[a];
        for (let b = starts[i]; b <= a; b++) {
          const product = bends[inputs[a] * read + inputs[b]] * factors[a] * factors[b];
          // A cut point's place may be read twice.
          matrix[own[pair++]] += a !== b && parameters[a] === parameters[b] ? 2 * product : product;
        }
      }
    }
    for (const [k, { slope, bend }] of steps.entries()) {
      const cell = pattern.diagonal[units.length + k];
      matrix[cell] -= Math.min((gradient[units.length + k] / slope) * bend, matrix[cell] / 2);
    }
    return { gradient, matrix };
  };
  const newtonStep = (centre: Float64Array, precision: number[]) => {
    const { gradient, matrix } = derivatives(centre);
    for (let k = 0; k < size; k++) {
      const own = precision[k] ?? 1;
      gradient[k] -= own * centre[k];
      matrix[pattern.diagonal[k]] += own;
    }
    const factor = pattern.factorise(matrix);
    const direction = factor.upper(factor.lower(gradient));
    const gain = direction.reduce((sum, each, k) => sum + each * gradient[k], 0);
    return { factor, matrix, direction, gain };
  };
  const mode = (start: Float64Array, precision: number[]): Peak => {
    let centre = start;
    let value = height(centre, precision);
    for (let step = 0; ; step++) {
      stop.check();
      const { factor, matrix, direction, gain } = newtonStep(centre, precision);
      let length = gain > 1e-6 && step < MOST_STEPS ? 1 : 0;
      for (; length > 1e-6; length /= 2) {
        const next = centre.map((place, k) => place + length * direction[k]);
        const reached = height(next, precision);
        if (!(reached > value)) continue;
        [centre, value] = [next, reached];
        break;
      }
      if (length > 1e-6) continue;
      const scale = precision.reduce((sum, each) => sum + 0.5 * Math.log(each), 0);
      return { centre, factor, precision: matrix, logWeight: value + scale - factor.logDeterminant };
    }
  };
  const near = ({ centre }: Pick<Peak, 'centre'>, precision: number[]) => {
    const { factor, direction } = newtonStep(centre, precision);
    return { centre: centre.map((place, k) => place + direction[k]), factor };
  };
  const slopesAt = (place: Float64Array) => derivatives(place).gradient;
  return { pattern, predict, cutsAt, slopesAt, mode, near };
}

/**
 * What the rows read, one after another: which parameters, in which of their predictors or as part of the cut point below
 * or above their outcome, multiplied by what.
 */
function partsOf(
  rows: SparseRow[],
  { terms }: Design,
  { units, equations, cutCount }: { units: number[]; equations: number; cutCount: number },
) {
  const starts = new Int32Array(rows.length + 1);
  const parameters: number[] = [];
  const inputs: number[] = [];
  const factors: number[] = [];
  const put = (parameter: number, input: number, factor: number) => {
    parameters.push(parameter);
    inputs.push(input);
    factors.push(factor);
  };
  for (let i = 0; i < rows.length; i++) {
    const { terms: own, values, outcome } = rows[i];
    for (let equation = 0; equation < equations; equation++)
      for (let k = 0; k < own.length; k++) {
        const parameter = equation * terms.length + own[k];
        put(parameter, equation, values[k] * units[parameter]);
      }
    // The last outcome has no cut point above it.
    for (let k = 0; k < 2 && outcome + k <= cutCount; k++)
      for (let cut = 0; cut < outcome + k; cut++) put(units.length + cut, equations + k, 1);
    starts[i + 1] = parameters.length;
  }
  return {
    starts,
    parameters: Int32Array.from(parameters),
    inputs: Int32Array.from(inputs),
    factors: Float64Array.from(factors),
  };
}
