import { standardNormalDensity, standardNormalMass } from '../../../common/laws/standardNormal';
import type { Design } from './regressionDesign';
import { rowLikelihood, type SparseRow } from './regressionLikelihoods';

/**
 * How a row's log likelihood rises and bends at its predictors, and at the cut points below and above its outcome after
 * them. `bends`: minus the second derivatives, in flat rows.
 */
type RowShape = (
  predictors: Float64Array,
  row: SparseRow,
  cuts: Float64Array,
  slopes: Float64Array,
  bends: Float64Array,
) => void;

const NO_CUTS = new Float64Array(0);
const STEP = 1e-3;

export function rowShape(design: Pick<Design, 'family' | 'link'>): RowShape {
  if (design.family === 'categorical') return softmax;
  if (design.family === 'ordinal') return ordered;
  if (design.family === 'poisson') return counted;
  if (design.link !== 'probit') return logistic;
  const likelihood = rowLikelihood(design);
  const beside = new Float64Array(1);
  return (predictors, row, _, slopes, bends) => {
    const [below, middle, above] = [-STEP, 0, STEP].map((step) => {
      beside[0] = predictors[0] + step;
      return likelihood(beside, row, NO_CUTS);
    });
    slopes[0] = (above - below) / (2 * STEP);
    bends[0] = Math.max(0, (2 * middle - above - below) / STEP ** 2);
  };
}

const counted: RowShape = (predictors, { outcome, exposure }, _, slopes, bends) => {
  const expected = exposure * Math.exp(predictors[0]);
  slopes[0] = outcome - expected;
  bends[0] = expected;
};

const logistic: RowShape = (predictors, { outcome, trials }, _, slopes, bends) => {
  const chance = 1 / (1 + Math.exp(-predictors[0]));
  slopes[0] = outcome - trials * chance;
  bends[0] = trials * chance * (1 - chance);
};

const softmax: RowShape = (predictors, { outcome, weight }, _, slopes, bends) => {
  const size = predictors.length;
  const highest = predictors.reduce((a, b) => Math.max(a, b), 0);
  const chances = predictors.map((each) => Math.exp(each - highest));
  const sum = chances.reduce((a, b) => a + b, Math.exp(-highest));
  for (let i = 0; i < size; i++) {
    chances[i] /= sum;
    slopes[i] = weight * (Number(outcome === i + 1) - chances[i]);
    for (let j = 0; j <= i; j++)
      bends[i * size + j] = bends[j * size + i] = weight * chances[i] * (Number(i === j) - chances[j]);
  }
};

const ordered: RowShape = ([predictor], { outcome, weight }, cuts, slopes, bends) => {
  const [from, to] = [cuts[outcome - 1] ?? -Infinity, cuts[outcome] ?? Infinity].map(
    (cut) => cut - predictor,
  );
  const mass = Math.max(1e-300, standardNormalMass(from, to));
  const [low, high] = [from, to].map((end) => standardNormalDensity(end) / mass);
  const below = low ? low * (low - from) : 0;
  const above = high ? high * (high + to) : 0;
  const both = -low * high;
  slopes.set([low - high, -low, high].map((each) => weight * each));
  bends.set(
    [
      [below + above + 2 * both, -below - both, -above - both],
      [-below - both, below, both],
      [-above - both, both, above],
    ]
      .flat()
      .map((each) => weight * each),
  );
};
