import type { Term } from './regressionDesign';

/** Of a column's own length, so much must be new beside those before it. */
const LEAST_NEW = 1e-7;

/** Without the terms whose columns follow from those before them; `basis`: directions at right angles, one for each. */
export function independentTerms(terms: readonly Term[]): { terms: Term[]; basis: Float64Array[] } {
  const basis: Float64Array[] = [];
  const independent = terms.filter(({ values }) => {
    const rest = values.slice();
    // Twice, as the first pass leaves the rounding errors of long columns.
    for (let pass = 0; pass < 2; pass++) for (const each of basis) takeAway(rest, each);
    const length = lengthOf(rest);
    if (!(length > LEAST_NEW * lengthOf(values))) return false;
    basis.push(rest.map((each) => each / length));
    return true;
  });
  return { terms: independent, basis };
}

/** Leaves of the values what lies at right angles to the direction. */
export function takeAway(values: Float64Array, direction: Float64Array): void {
  let along = 0;
  for (let i = 0; i < values.length; i++) along += values[i] * direction[i];
  for (let i = 0; i < values.length; i++) values[i] -= along * direction[i];
}

export function lengthOf(values: Float64Array): number {
  let sum = 0;
  for (const each of values) sum += each * each;
  return Math.sqrt(sum);
}
