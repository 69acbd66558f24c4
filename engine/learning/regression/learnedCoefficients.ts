/*
 * Turns posterior draws, or exact laws where there are some, into the reported summary of a
 * regression. Each coefficient is summarised on the scale it was fitted on and, through a weighted
 * sum of coefficients, on the other one; `standardised` decides which of the two is called raw. An
 * exact law takes precedence over the draws of the same id.
 */
import type { CoefficientFigures, ExactForm, LearnedNode } from '../../../common/document/resultTypes';
import { exactDistribution } from '../../../common/results/exactForm';
import { parametersOf, suffixesOf } from './equations';
import type { Design } from './regressionDesign';
import type { ExactRegression } from './regressionModel';
import { shownScales, sumOfColumns, turnedTo } from './scales';

/** The coefficients on the data's own scale and on the standardised one, from their laws where these are known. */
export function learnedRegression(
  design: Design,
  drawn: ReadonlyMap<string, Float64Array>,
  exact?: ExactRegression,
) {
  const { terms, spreads, standardised, standardisation, rows } = design;
  const { mean, sd } = standardisation;
  const covariates = terms.flatMap(({ kind, name }) => (kind === 'slope' ? [name] : []));
  // One block of all terms per equation, with the cuts after the blocks. The order matters:
  // `position` picks the term and also the factors from `turnedTo`. With 3 terms, position 4 is
  // the second term of the second equation.
  const equations = suffixesOf(design).flatMap((suffix) => terms.map(({ id }) => `${id}${suffix}`));
  const cuts = [...drawn.keys()].filter((id) => id.startsWith('cut_'));
  const ids = [...equations, ...cuts];
  const { shown, hidden } = shownScales(design);
  const coefficients = ids.flatMap((id, position) => {
    const term = position < equations.length ? terms[position % terms.length] : undefined;
    // Effects of levels are the same on both scales, but for those on slopes.
    if (term?.kind === 'level' && term.slopeOf === undefined) return [];
    const held = figuresOf(exact?.forms.get(id) ?? drawn.get(id)!);
    const factors = turnedTo(design, [shown, hidden], position, ids.length);
    // The other scale mixes coefficients, so its figures come from summing whole columns draw by
    // draw, not from converting finished quantiles.
    const turned = figuresOf(exact?.turned.get(id) ?? sumOfColumns(factors, ids, drawn));
    return [standardised ? { id, raw: turned, standardised: held } : { id, raw: held, standardised: turned }];
  });
  const slopeSpreads = spreads.flatMap(({ id, slopeOf }) => {
    const column = slopeOf === undefined ? undefined : drawn.get(id);
    if (!column) return [];
    // A spread of slopes only stretches with the covariate's deviation and needs no shift: 28.2753
    // per deviation of 2.87678 is 9.829 per unit.
    const unit = standardised ? 1 / sd[slopeOf!] : sd[slopeOf!];
    const [held, turned] = [figuresOf(column), figuresOf(column.map((each) => each * unit))];
    return [standardised ? { id, raw: turned, standardised: held } : { id, raw: held, standardised: turned }];
  });
  const method = exact
    ? 'conjugate regression, the residual spread summed over'
    : 'weighted draws around the posterior mode';
  return {
    model: `${design.family}, link ${design.link}`,
    rows: rows.length,
    method,
    ...(exact && { exact: 'exact: normal coefficients given the residual spread, which is summed over' }),
    summary: {
      method,
      parameters: parametersOf(design).flatMap(({ id }) => {
        const column = drawn.get(id);
        // Parameters without a drawn column are left out of the summary.
        if (!column) return [];
        const { mean: average, sd: deviation, median, lo, hi } = figuresOf(exact?.forms.get(id) ?? column);
        return [{ id, mean: average, sd: deviation, median, q025: lo, q975: hi }];
      }),
    },
    coefficients: [...coefficients, ...slopeSpreads],
    standardisation: { covariates, mean, sd },
  } satisfies Omit<LearnedNode, 'node'>;
}

function figuresOf(values: Float64Array | ExactForm): CoefficientFigures {
  if (!(values instanceof Float64Array)) {
    const { mean, variance, quantile } = exactDistribution(values);
    return {
      mean,
      sd: Math.sqrt(variance),
      median: quantile(0.5),
      lo: quantile(0.025),
      hi: quantile(0.975),
    };
  }
  // Sorts a copy, because the columns of `drawn` belong together row by row and are still to be
  // summed with each other.
  const sorted = values.slice().sort();
  const n = sorted.length;
  const mean = sorted.reduce((sum, each) => sum + each, 0) / n;
  const sd = Math.sqrt(sorted.reduce((sum, each) => sum + (each - mean) ** 2, 0) / n);
  // Takes the nearest draw without interpolating, clamped to the ends. With 10 draws the median is
  // index 5, `lo` index 0 and `hi` index 9.
  const at = (share: number) => sorted[Math.min(n - 1, Math.max(0, Math.round(share * n - 0.5)))];
  return { mean, sd, median: at(0.5), lo: at(0.025), hi: at(0.975) };
}
