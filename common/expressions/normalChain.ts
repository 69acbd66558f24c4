import { joinCall } from './expressionCall';

/** How several normal values go together. */
export interface NormalJointLaw {
  means: number[];
  covariance: number[][];
}

/** A variance below this share of a value's own is rounding: the values before it say all. */
const ROUNDING = 1e-10;

/** An expression for each value: a sum of multiples of the ones before it, with what they leave open as noise. */
export function normalChain(ids: readonly string[], { means, covariance }: NormalJointLaw): string[] {
  let left = covariance;
  const known: number[] = [];
  return ids.map((_, i) => {
    const terms = known
      .filter((place) => left[i][place] !== 0)
      .map((place) => `(${left[i][place]}) * (${ids[place]} - (${means[place]}))`);
    const mean = [String(means[i]), ...terms].join(' + ');
    if (!(left[i][i] > ROUNDING * covariance[i][i])) return joinCall('Arithmetic', [mean]);
    const expression = joinCall('Normal', [mean, String(left[i][i])]);
    left = swept(left, i);
    known.push(i);
    return expression;
  });
}

/**
 * The matrix once the value at the place is known: by rows what of it the others follow, elsewhere the covariances that it
 * leaves them.
 */
function swept(matrix: number[][], place: number): number[][] {
  const own = matrix[place];
  return matrix.map((row, i) =>
    row.map((value, j) => {
      if (i === place) return j === place ? -1 / own[place] : own[j] / own[place];
      return j === place ? row[place] / own[place] : value - (row[place] * own[j]) / own[place];
    }),
  );
}
