import { standardNormalCdf, standardNormalDensity } from '../../../common/laws/standardNormal';
import type { ClassicalRows } from '../../../common/routes/learningRouteTypes';
import { Refusal } from '../../work/refusal';
import { predicted, solveSquares } from './classicalRegression';
import { independentTerms } from './independentTerms';
import type { Design, Term } from './regressionDesign';

/** Residuals beyond it are outliers. */
const OUTLIER = 3;
const MOST_STEPS = 50;

/** How each row stands to a classical fit: how far off it lies, and how much it moves the fit. */
export function classicalRows(design: Design): ClassicalRows {
  const { family, positions, rows } = design;
  if (family === 'categorical' || family === 'ordinal')
    throw new Refusal('Outliers are told for numeric, yes/no and count outcomes only.');
  // Levels of random factors are taken as fixed; with the intercept one of them says nothing new.
  const { terms } = independentTerms(design.terms.filter(({ slopeOf }) => slopeOf === undefined));
  if (rows.length <= terms.length) throw new Refusal('There are too few rows for a classical fit.');
  const gaussian = family === 'gaussian';
  const { fitted, weights, unscaled, deviances } = gaussian
    ? squaresFit(terms, design)
    : weighedFit(terms, design);
  const size = terms.length;
  const variance = gaussian ? deviances.reduce((sum, each) => sum + each ** 2, 0) / (rows.length - size) : 1;
  const threshold = 4 / rows.length;
  return {
    method: gaussian ? 'least squares' : 'maximum likelihood',
    residualKind: gaussian ? 'standardised' : 'deviance',
    thresholds: { residual: OUTLIER, cooks: threshold },
    rows: positions.map((row, i) => {
      let leverage = 0;
      for (let a = 0; a < size; a++)
        for (let b = 0; b < size; b++)
          leverage += terms[a].values[i] * unscaled[a * size + b] * terms[b].values[i] * weights[i];
      const free = Math.max(1e-12, 1 - leverage);
      const residual = deviances[i] / Math.sqrt(variance * free);
      const cooks = (residual ** 2 * leverage) / (free * size);
      return {
        row,
        fitted: fitted[i],
        residual,
        leverage,
        cooks,
        outlier: Math.abs(residual) > OUTLIER,
        influential: cooks > threshold,
      };
    }),
  };
}

interface RowFit {
  fitted: ArrayLike<number>;
  weights: ArrayLike<number>;
  unscaled: Float64Array;
  /** Residuals, or signed roots of what each row adds to the deviance. */
  deviances: number[];
}

function squaresFit(terms: Term[], { outcome }: Design): RowFit {
  const { estimates, unscaled } = solveSquares(terms, outcome);
  const fitted = Float64Array.from(outcome, (_, row) => predicted(terms, estimates, row));
  return {
    fitted,
    weights: outcome.map(() => 1),
    unscaled,
    deviances: Array.from(outcome, (y, i) => y - fitted[i]),
  };
}

/** Iteratively reweighted least squares, with the weights and slopes of the last fit. */
function weighedFit(terms: Term[], { family, link, outcome, trials, offset }: Design): RowFit {
  const exposure = offset.map(Math.exp);
  const size = family === 'poisson' ? exposure : trials;
  const inverse = (predictor: number) =>
    family === 'poisson'
      ? Math.exp(predictor)
      : link === 'probit'
        ? standardNormalCdf(predictor)
        : 1 / (1 + Math.exp(-predictor));
  const slope = (predictor: number, mean: number) =>
    family === 'poisson' ? mean : link === 'probit' ? standardNormalDensity(predictor) : mean * (1 - mean);
  let estimates: ArrayLike<number> = new Float64Array(terms.length);
  let unscaled = new Float64Array();
  const weights = new Float64Array(outcome.length);
  const working = new Float64Array(outcome.length);
  const fitted = new Float64Array(outcome.length);
  for (let step = 0; step < MOST_STEPS; step++) {
    for (let i = 0; i < outcome.length; i++) {
      // Rows that are certain would weigh nothing, and leave the fit without an end.
      const predictor = Math.max(-12, Math.min(12, predicted(terms, estimates, i)));
      const mean = inverse(predictor);
      const rise = Math.max(1e-9, slope(predictor, mean));
      const variance = family === 'poisson' ? mean : Math.max(1e-9, mean * (1 - mean));
      weights[i] = (size[i] * rise ** 2) / variance;
      working[i] = predictor + (outcome[i] / size[i] - mean) / rise;
      fitted[i] = mean * size[i];
    }
    const next = solveSquares(terms, working, weights);
    unscaled = next.unscaled as Float64Array<ArrayBuffer>;
    const moved = next.estimates.reduce((most, each, k) => Math.max(most, Math.abs(each - estimates[k])), 0);
    estimates = next.estimates;
    if (moved < 1e-8) break;
  }
  const part = (y: number, mean: number) => (y > 0 ? y * Math.log(y / mean) : 0);
  const deviances = Array.from(outcome, (y, i) => {
    const [mean, all] = [fitted[i], trials[i]];
    const deviance =
      family === 'poisson'
        ? part(y, mean) - (y - mean)
        : part(y, mean) + part(all - y, Math.max(1e-12, all - mean));
    return Math.sign(y - mean) * Math.sqrt(Math.max(0, 2 * deviance));
  });
  return { fitted, weights, unscaled, deviances };
}
