import { factorise, solveLower, solveUpper } from '../../numeric/linear';
import { neverStop, type Stop } from '../../work/stop';
import { cutStep } from './cutPoints';
import type { Design } from './design';
import { suffixesOf } from './equations';
import { rowLikelihood, type SparseRow } from './likelihoods';
import { rowShape } from './rowShapes';

/** The most likely places, with the normal law that fits there. */
export interface Peak {
  centre: Float64Array;
  /** L with L·Lᵀ = the precision. */
  lower: Float64Array;
  logDeterminant: number;
  logWeight: number;
}

const MOST_STEPS = 60;
/** Over which cut points are differentiated. */
const STEP = 1e-3;

/**
 * Newton's steps to the most likely coefficients, equation by equation, and places of the cut points after them.
 * `offsets`: of the predictors, row by row; `units`: what a coefficient's place is multiplied by; `precision`: of the
 * coefficients' priors around 0.
 */
export function modeFinder(
  design: Design,
  rows: SparseRow[],
  offsets: ArrayLike<number>,
  units: number[],
  stop: Stop = neverStop,
) {
  const equations = suffixesOf(design).length;
  const cutCount = design.family === 'ordinal' ? design.categories.length - 1 : 0;
  const size = units.length + cutCount;
  const likelihood = rowLikelihood(design);
  const shape = rowShape(design);
  const parts = rows.map((row) => partsOf(row, design, units, cutCount));
  const predictors = new Float64Array(equations);
  const predict = (i: number, place: Float64Array) => {
    const { parameters, inputs, factors } = parts[i];
    for (let k = 0; k < equations; k++) predictors[k] = offsets[i * equations + k];
    for (let k = 0; k < parameters.length; k++)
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
  /** Of the likelihood, by coefficients and cut points; of the second derivatives minus the lower triangle. */
  const derivatives = (place: Float64Array) => {
    const gradient = new Float64Array(size);
    const matrix = new Float64Array(size * size);
    const cuts = cutsAt(place);
    for (let i = 0; i < rows.length; i++) {
      shape(predict(i, place), rows[i], cuts, slopes, bends);
      const { parameters, inputs, factors } = parts[i];
      for (let a = 0; a < parameters.length; a++) {
        gradient[parameters[a]] += slopes[inputs[a]] * factors[a];
        for (let b = 0; b <= a; b++)
          matrix[parameters[a] * size + parameters[b]] +=
            bends[inputs[a] * read + inputs[b]] * factors[a] * factors[b];
      }
    }
    return { gradient, matrix };
  };
  return (start: Float64Array, precision: number[]): Peak => {
    let centre = start;
    let value = height(centre, precision);
    for (let step = 0; ; step++) {
      stop.check();
      const { gradient, matrix: lower } = derivatives(centre);
      for (let i = 0; i < size; i++) for (let j = 0; j < i; j++) lower[j * size + i] = lower[i * size + j];
      if (cutCount) byPlaces(gradient, lower, centre, units.length);
      for (let k = 0; k < size; k++) {
        const own = precision[k] ?? 1;
        gradient[k] -= own * centre[k];
        lower[k * size + k] += own;
      }
      factorise(lower, size, 0);
      const direction = gradient.slice();
      solveLower(lower, size, direction);
      solveUpper(lower, size, direction);
      const gain = direction.reduce((sum, each, k) => sum + each * gradient[k], 0);
      let length = gain > 1e-6 && step < MOST_STEPS ? 1 : 0;
      for (; length > 1e-6; length /= 2) {
        const next = centre.map((place, k) => place + length * direction[k]);
        const reached = height(next, precision);
        if (!(reached > value)) continue;
        [centre, value] = [next, reached];
        break;
      }
      if (length > 1e-6) continue;
      let logDeterminant = 0;
      for (let k = 0; k < size; k++) logDeterminant += Math.log(lower[k * size + k]);
      const scale = precision.reduce((sum, each) => sum + 0.5 * Math.log(each), 0);
      return { centre, lower, logDeterminant, logWeight: value + scale - logDeterminant };
    }
  };
}

/** What a row reads: which parameters, ascending, in which of its predictors, or as the cut below or above its outcome. */
function partsOf(row: SparseRow, design: Design, units: number[], cutCount: number) {
  const terms = design.terms.length;
  const equations = suffixesOf(design).length;
  const parts: [parameter: number, input: number, factor: number][] = [];
  for (let equation = 0; equation < equations; equation++)
    row.terms.forEach((term, k) => {
      const parameter = equation * terms + term;
      parts.push([parameter, equation, row.values[k] * units[parameter]]);
    });
  [row.outcome - 1, row.outcome].forEach((cut, k) => {
    if (cut >= 0 && cut < cutCount) parts.push([units.length + cut, equations + k, 1]);
  });
  return {
    parameters: Int32Array.from(parts, ([parameter]) => parameter),
    inputs: Int32Array.from(parts, ([, input]) => input),
    factors: Float64Array.from(parts, ([, , factor]) => factor),
  };
}

/** Turns derivatives by the cut points into those by their places: each moves all cuts from its own on. */
function byPlaces(gradient: Float64Array, matrix: Float64Array, place: Float64Array, first: number) {
  const size = gradient.length;
  for (let k = size - 2; k >= first; k--) {
    gradient[k] += gradient[k + 1];
    for (let j = 0; j < size; j++) matrix[k * size + j] += matrix[(k + 1) * size + j];
  }
  for (let k = size - 2; k >= first; k--)
    for (let j = 0; j < size; j++) matrix[j * size + k] += matrix[j * size + k + 1];
  for (let k = first; k < size; k++) {
    const [below, middle, above] = [-STEP, 0, STEP].map((step) => cutStep(k - first, place[k] + step));
    const slope = (above - below) / (2 * STEP);
    const bend = (gradient[k] * (above + below - 2 * middle)) / STEP ** 2;
    gradient[k] *= slope;
    for (let j = 0; j < size; j++) {
      matrix[k * size + j] *= slope;
      matrix[j * size + k] *= slope;
    }
    matrix[k * size + k] -= Math.min(bend, matrix[k * size + k] / 2);
  }
}
