import type { Design } from './design';
import { suffixesOf } from './equations';

/**
 * A coefficient on the scale on which the network does not hold it, as a sum over those that it holds: the data's own
 * scale of a standardised regression, and the other way round. Nothing where both are the same.
 */
export function otherScale(design: Design, position: number, size: number): Float64Array | undefined {
  const { terms, standardised, standardisation } = design;
  if (!terms.some(({ kind }) => kind === 'slope')) return undefined;
  const equation = Math.floor(position / terms.length);
  const isCut = equation >= suffixesOf(design).length;
  const term = terms[position % terms.length];
  if (!isCut && term.kind === 'level') return undefined;
  const { mean, sd } = standardisation;
  const scaleOf = (covariate: number) => (standardised ? 1 / sd[covariate] : sd[covariate]);
  const row = new Float64Array(size);
  if (!isCut && term.kind === 'slope') {
    row[position] = scaleOf(term.covariate!);
    return row;
  }
  // The covariates' means move what stands at 0.
  row[position] = 1;
  const sign = isCut === standardised ? 1 : -1;
  terms.forEach(({ kind, covariate }, k) => {
    if (kind !== 'slope') return;
    const shift = standardised ? mean[covariate!] / sd[covariate!] : mean[covariate!];
    row[isCut ? k : equation * terms.length + k] = sign * shift;
  });
  return row;
}
