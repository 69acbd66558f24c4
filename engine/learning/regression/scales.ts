import { suffixesOf } from './equations';
import type { Design } from './regressionDesign';

/** "solved": as the columns of the design have it. */
type Scale = 'solved' | 'raw' | 'standardised';

/** How the network shows the coefficients, and how it does not. */
export function shownScales({ standardised }: Design): { shown: Scale; hidden: Scale } {
  return standardised ? { shown: 'standardised', hidden: 'raw' } : { shown: 'raw', hidden: 'standardised' };
}

/** Where each covariate is 0, and how long its unit is. */
function placesOf({ standardisation: { mean, sd }, centre }: Design, scale: Scale) {
  if (scale === 'raw') return { zeros: mean.map(() => 0), units: sd.map(() => 1) };
  return { zeros: scale === 'solved' ? centre : mean, units: sd };
}

/** A coefficient of one scale as a sum over those of another; `size`: with the cut points, which come last. */
export function turnedTo(
  design: Design,
  [from, to]: [from: Scale, to: Scale],
  position: number,
  size: number,
): Float64Array {
  const { terms } = design;
  const [before, after] = [from, to].map((scale) => placesOf(design, scale));
  const equation = Math.floor(position / terms.length);
  const isCut = equation >= suffixesOf(design).length;
  const { kind, covariate, slopeOf } = (!isCut && terms[position % terms.length]) || {};
  const row = new Float64Array(size);
  const scaled = covariate ?? slopeOf;
  row[position] = scaled === undefined ? 1 : after.units[scaled] / before.units[scaled];
  if (!isCut && kind !== 'intercept') return row;
  // What holds where all covariates are 0 moves with that place.
  terms.forEach((term, k) => {
    if (term.kind !== 'slope') return;
    const own = term.covariate!;
    const moved = (after.zeros[own] - before.zeros[own]) / before.units[own];
    if (moved) row[isCut ? k : equation * terms.length + k] = isCut ? -moved : moved;
  });
  return row;
}

/** What a sum over the solved coefficients of one equation is over those that the network shows. */
export function shownFactors({ terms, standardised, centre }: Design, factors: Float64Array): Float64Array {
  if (standardised) return factors;
  const intercept = terms.findIndex(({ kind }) => kind === 'intercept');
  return factors.map(
    (factor, k) =>
      factor * terms[k].unit +
      (terms[k].kind === 'slope' && intercept >= 0 ? factors[intercept] * centre[terms[k].covariate!] : 0),
  );
}

/** Draws of the solved coefficients, cut points and spreads, turned into those that the network shows. */
export function asShown(design: Design, columns: Map<string, Float64Array>): Map<string, Float64Array> {
  if (design.standardised) return columns;
  const { terms, spreads } = design;
  const cuts = [...columns.keys()].filter((id) => id.startsWith('cut_'));
  const ids = [...suffixesOf(design).flatMap((suffix) => terms.map(({ id }) => `${id}${suffix}`)), ...cuts];
  const turned = ids.map((id, position) => {
    const factors = turnedTo(design, ['solved', 'raw'], position, ids.length);
    return [id, sumOfColumns(factors, ids, columns)] as const;
  });
  const scaled = spreads.map(
    ({ id, unit }) =>
      [id, unit === 1 ? columns.get(id)! : columns.get(id)!.map((each) => each / unit)] as const,
  );
  return new Map([...columns, ...turned, ...scaled]);
}

export function sumOfColumns(
  factors: Float64Array,
  ids: readonly string[],
  columns: ReadonlyMap<string, Float64Array>,
): Float64Array {
  const sum = new Float64Array(columns.get(ids[0])!.length);
  factors.forEach((factor, k) => {
    const column = factor ? columns.get(ids[k])! : undefined;
    if (column) for (let i = 0; i < sum.length; i++) sum[i] += factor * column[i];
  });
  return sum;
}
