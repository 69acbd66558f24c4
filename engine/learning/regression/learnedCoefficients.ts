import type { CoefficientFigures, LearnedNode } from '../../../common/document/resultTypes';
import { rawScale } from './classical';
import type { Design } from './design';
import { parametersOf, suffixesOf } from './equations';

/** The coefficients on the data's own scale and on the standardised one. */
export function learnedRegression(design: Design, drawn: ReadonlyMap<string, Float64Array>, exact: boolean) {
  const { terms, standardised, standardisation, rows } = design;
  const { mean, sd } = standardisation;
  const covariates = terms.flatMap(({ kind, name }) => (kind === 'slope' ? [name] : []));
  const equations = suffixesOf(design).flatMap((suffix) => terms.map(({ id }) => `${id}${suffix}`));
  const cuts = [...drawn.keys()].filter((id) => id.startsWith('cut_'));
  const ids = [...equations, ...cuts];
  const coefficients = ids.flatMap((id, position) => {
    const term = position < equations.length ? terms[position % terms.length] : undefined;
    if (term?.kind === 'level') return [];
    const own = drawn.get(id)!;
    const turn = rawScale(design, position, ids.length);
    const other = new Float64Array(own.length);
    turn?.forEach((factor, k) => {
      const column = factor ? drawn.get(ids[k])! : undefined;
      if (column) for (let i = 0; i < other.length; i++) other[i] += factor * column[i];
    });
    const figures = figuresOf(own);
    if (turn) return [{ id, raw: figuresOf(other), standardised: figures }];
    return [
      { id, raw: figures, standardised: standardised ? figures : standardisedFigures(design, id, drawn) },
    ];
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
        if (!column) return [];
        const { mean: average, sd: deviation, median, lo, hi } = figuresOf(column);
        return [{ id, mean: average, sd: deviation, median, q025: lo, q975: hi }];
      }),
    },
    coefficients,
    standardisation: { covariates, mean, sd },
  } satisfies Omit<LearnedNode, 'node'>;
}

/** Of a regression on the data's own scale. */
function standardisedFigures(
  design: Design,
  id: string,
  drawn: ReadonlyMap<string, Float64Array>,
): CoefficientFigures {
  const { terms, standardisation } = design;
  const own = drawn.get(id)!;
  const suffix = suffixesOf(design).find((each) => terms.some((term) => `${term.id}${each}` === id)) ?? '';
  const term = terms.find((each) => `${each.id}${suffix}` === id);
  if (term?.kind === 'slope')
    return figuresOf(own.map((value) => value * standardisation.sd[term.covariate!]));
  const shifted = own.slice();
  for (const { id: slope, kind, covariate } of terms) {
    const column = kind === 'slope' ? drawn.get(`${slope}${suffix}`) : undefined;
    const shift = standardisation.mean[covariate ?? 0] * (term ? 1 : -1);
    if (column) for (let i = 0; i < shifted.length; i++) shifted[i] += shift * column[i];
  }
  return figuresOf(shifted);
}

function figuresOf(values: Float64Array): CoefficientFigures {
  const sorted = values.slice().sort();
  const n = sorted.length;
  const mean = sorted.reduce((sum, each) => sum + each, 0) / n;
  const sd = Math.sqrt(sorted.reduce((sum, each) => sum + (each - mean) ** 2, 0) / n);
  const at = (share: number) => sorted[Math.min(n - 1, Math.max(0, Math.round(share * n - 0.5)))];
  return { mean, sd, median: at(0.5), lo: at(0.025), hi: at(0.975) };
}
