import { factorise, solveLower } from '../numeric/linear';
import type { Stop } from '../work/stop';

/** Where draws lie: the normal law that moves are proposed from. */
export interface Shape {
  /** Coordinates as that law measures them: independent standard normal numbers, if it were theirs. */
  whiten(coordinates: Float64Array[]): Float64Array[];
  /** From measured coordinates back to plain ones. */
  unwhiten(from: Float64Array[], to: Float64Array[]): void;
}

/** Above so many coordinates their correlations are left out. */
const MOST_CORRELATED = 200;

/** About so many columns are gone through to measure so many coordinates, and to propose others once. */
export function columnsInShape(size: number): number {
  return size > MOST_CORRELATED ? 4 * size : 1.5 * size * size;
}

/** The normal law with the draws' mean and covariance, somewhat wider so that their tails are reached too. */
export function shapeOf(coordinates: Float64Array[], stop: Stop): Shape {
  const size = coordinates.length;
  const count = coordinates[0].length;
  const wider = 1 + 0.8 / Math.sqrt(size);
  const means = coordinates.map((column) => column.reduce((sum, each) => sum + each, 0) / count);
  const centred = coordinates.map((column, k) => column.map((each) => each - means[k]));
  const spreads = centred.map(
    (column) => wider * Math.sqrt(column.reduce((sum, each) => sum + each * each, 0) / count + 1e-10),
  );
  if (size > MOST_CORRELATED) {
    return {
      whiten: (from) => from.map((column, k) => column.map((each) => (each - means[k]) / spreads[k])),
      unwhiten(from, to) {
        to.forEach((out, k) => {
          for (let i = 0; i < count; i++) out[i] = means[k] + spreads[k] * from[k][i];
        });
      },
    };
  }
  const lower = covarianceOf(centred, spreads, wider, stop);
  factorise(lower, size);
  return {
    whiten(from) {
      const whitened = from.map((column, k) => column.map((each) => each - means[k]));
      const row = new Float64Array(size);
      for (let i = 0; i < count; i++) {
        if (i % 1024 === 0) stop.check();
        for (let k = 0; k < size; k++) row[k] = whitened[k][i];
        solveLower(lower, size, row);
        for (let k = 0; k < size; k++) whitened[k][i] = row[k];
      }
      return whitened;
    },
    unwhiten(from, to) {
      to.forEach((out, a) => {
        stop.check();
        out.fill(means[a]);
        for (let b = 0; b <= a; b++) {
          const factor = lower[a * size + b];
          if (factor) for (let i = 0; i < count; i++) out[i] += factor * from[b][i];
        }
      });
    },
  };
}

/** Few draws know little of correlations: these are taken back in part. */
function covarianceOf(centred: Float64Array[], spreads: number[], wider: number, stop: Stop): Float64Array {
  const size = centred.length;
  const count = centred[0].length;
  const trust = wider * wider * (1 - Math.min(1, (2 * size) / count));
  const cells = new Float64Array(size * size);
  for (let a = 0; a < size; a++) {
    stop.check();
    cells[a * size + a] = spreads[a] ** 2;
    for (let b = 0; b < a && trust > 0; b++) {
      let sum = 0;
      for (let i = 0; i < count; i++) sum += centred[a][i] * centred[b][i];
      cells[a * size + b] = (trust * sum) / count;
    }
  }
  return cells;
}

/** The logarithm of the first draws' density over that of the proposals, up to a constant. */
export function heights(coordinates: Float64Array[], whitened: Float64Array[]): Float64Array {
  const sum = new Float64Array(coordinates[0].length);
  coordinates.forEach((column, k) => {
    const other = whitened[k];
    for (let i = 0; i < sum.length; i++) sum[i] += 0.5 * (other[i] * other[i] - column[i] * column[i]);
  });
  return sum;
}
