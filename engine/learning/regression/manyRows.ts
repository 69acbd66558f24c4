/*
 * Replaces a sum over rows by a Taylor polynomial in the coefficients' places. One pass gathers
 * derivatives at the centre into a flat list, which is divided by factorials and then read by the
 * new likelihood for each draw. Gathering, dividing and reading walk that list in the same nested
 * order, so a change to one loop has to be made in all three. Draws from the proposal decide at
 * the end whether the polynomial is close enough to the full likelihood.
 */
import type { GlmSpec } from '../../../common/document/learningTypes';
import type { RandomStream } from '../../numeric/random';
import { columnsOf } from '../posteriorPlaces';
import type { Proposal } from '../proposal';
import type { Design } from './regressionDesign';
import { rowsOf } from './regressionLikelihoods';
import { coefficientLines, type RegressionModel } from './regressionModel';

/** Fewer rows are soon summed, and more coefficients have too many products. */
const [FEWEST_ROWS, MOST_TERMS] = [2000, 8];
/** How far the sum may be off, at so many draws. */
const [TOLERANCE, TRIED] = [0.01, 40];
/** So far down, only its direction matters. */
const FAR = -300;

/**
 * The same model with the likelihood of its many rows as a polynomial of the fourth degree around the highest place, which
 * takes one pass over them. Nothing where that is no quicker, or where it is off.
 */
export function summedRows(
  model: RegressionModel,
  proposal: Proposal,
  { spec, design, centre }: { spec: GlmSpec; design: Design; centre: Float64Array },
  random: RandomStream,
): RegressionModel | undefined {
  const derivatives = derivativesOf(design);
  const rows = rowsOf(design);
  const size = centre.length;
  // The centre must hold one place for each term and nothing else, as the polynomial has no room
  // for other parameters. At 8 coefficients it already has 495 sums.
  if (!derivatives || rows.length < FEWEST_ROWS || size > MOST_TERMS || size !== design.terms.length)
    return undefined;
  const priors = coefficientLines(spec, design, []);
  const sums = new Float64Array(1 + countOf(size));
  const factors = new Float64Array(size);
  for (const { terms, values, outcome, trials, exposure } of rows) {
    factors.fill(0);
    let predictor = 0;
    for (let k = 0; k < terms.length; k++) {
      // A coefficient is mean + sd * place, so the predictor changes by value * sd for each unit
      // of a place. Terms that a row lacks keep the factor 0.
      const { mean, sd } = priors[terms[k]];
      factors[terms[k]] = values[k] * sd;
      predictor += values[k] * (mean + sd * centre[terms[k]]);
    }
    const [value, first, second, third, fourth] = derivatives(predictor, outcome, trials, exposure);
    sums[0] += value;
    let at = 1;
    // The predictor is linear in the places, so each mixed derivative is the predictor's
    // derivative of that order times the factors. Only a <= b <= c <= d is visited, which stores
    // each product once.
    for (let a = 0; a < size; a++) {
      const one = factors[a];
      sums[at++] += first * one;
      for (let b = a; b < size; b++) {
        const two = one * factors[b];
        sums[at++] += second * two;
        for (let c = b; c < size; c++) {
          const three = two * factors[c];
          sums[at++] += third * three;
          for (let d = c; d < size; d++) sums[at++] += fourth * three * factors[d];
        }
      }
    }
  }
  divideByOrders(sums, size);

  const away = new Float64Array(size);
  const likelihood: RegressionModel['likelihood'] = (places, count) => {
    const result = new Float64Array(count);
    for (let i = 0; i < count; i++) {
      for (let k = 0; k < size; k++) away[k] = places[k][i] - centre[k];
      let at = 1;
      let straight = 0;
      let bent = 0;
      let rest = 0;
      for (let a = 0; a < size; a++) {
        const one = away[a];
        straight += one * sums[at++];
        for (let b = a; b < size; b++) {
          const two = one * away[b];
          bent += two * sums[at++];
          for (let c = b; c < size; c++) {
            const three = two * away[c];
            // The third-order sum and the fourth-order ones that share its product are gathered
            // first, then multiplied by it once.
            let own = sums[at++];
            for (let d = c; d < size; d++) own += away[d] * sums[at++];
            rest += three * own;
          }
        }
      }
      // Far from the centre the third and fourth orders can outgrow the second and lift the
      // polynomial again, so there they are dropped.
      result[i] = sums[0] + straight + bent + (bent > FAR ? rest : 0);
    }
    return result;
  };

  const places = columnsOf(size, TRIED);
  proposal.draw(places, random);
  const whole = model.likelihood(places, TRIED);
  // A difference that is NaN fails this comparison too, and the caller then gets nothing.
  const isRight = likelihood(places, TRIED).every((each, i) => Math.abs(each - whole[i]) < TOLERANCE);
  return isRight ? { ...model, likelihood, terms: sums.length } : undefined;
}

/** Products of up to four of so many factors. */
function countOf(size: number): number {
  // Counts the products of order one to four: for size 2 it runs 3, 6, 10, 15 and gives 14, the
  // constant being left out.
  let count = 1;
  for (let order = 1; order <= 4; order++) count = (count * (size + order)) / order;
  return count - 1;
}

/** By how many ways lead to the same product. */
function divideByOrders(sums: Float64Array, size: number): void {
  let at = 1;
  // Multiplies the factorials of the runs of equal indices, which stand side by side because the
  // loops ascend. For (0, 0, 1, 1) the runs give 1, 2, 1, 2, so the sum is divided by 4.
  const ways = (...own: number[]) => {
    let product = 1;
    let run = 0;
    own.forEach((each, i) => {
      run = each === own[i - 1] ? run + 1 : 1;
      product *= run;
    });
    return product;
  };
  for (let a = 0; a < size; a++) {
    at++;
    for (let b = a; b < size; b++) {
      sums[at++] /= ways(a, b);
      for (let c = b; c < size; c++) {
        sums[at++] /= ways(a, b, c);
        for (let d = c; d < size; d++) sums[at++] /= ways(a, b, c, d);
      }
    }
  }
}

type Derivatives = (predictor: number, outcome: number, trials: number, exposure: number) => number[];

/** A row's log likelihood and its first four derivatives by the predictor. */
function derivativesOf({ family, link }: Design): Derivatives | undefined {
  if (family === 'poisson')
    return (predictor, outcome, _, exposure) => {
      const expected = exposure * Math.exp(predictor);
      // What does not depend on the predictor is left out, so the full likelihood must leave out
      // the same for the two to agree.
      return [outcome * predictor - expected, outcome - expected, -expected, -expected, -expected];
    };
  if (link !== 'logit' || !(family === 'bernoulli' || family === 'binomial')) return undefined;
  return (predictor, outcome, trials) => {
    const chance = 1 / (1 + Math.exp(-predictor));
    const spread = trials * chance * (1 - chance);
    // This is log(1 + exp(predictor)) in a form that does not overflow: at 1000 it gives 1000, not
    // infinity.
    const rest = Math.max(0, predictor) + Math.log1p(Math.exp(-Math.abs(predictor)));
    return [
      outcome * predictor - trials * rest,
      outcome - trials * chance,
      -spread,
      -spread * (1 - 2 * chance),
      -spread * (1 - 6 * chance * (1 - chance)),
    ];
  };
}
