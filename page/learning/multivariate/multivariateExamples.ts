import type { DelimitedTable } from '../../../common/files/delimitedText';
import { seededRandom } from '../../../common/learning/seededRandom';

// Made-up data that the forms start with, so that an analysis can be tried at once. They are the same on every run.

/** Marks of pupils: maths and physics go together, English less so. */
export const MULTIVARIATE_EXAMPLE = exampleTable(['maths', 'physics', 'english'], () => {
  const { gauss } = seededRandom(20261011);
  const mark = (value: number) => Math.round(Math.min(100, Math.max(0, value)));
  return Array.from({ length: 60 }, () => {
    const [h, f] = [gauss(), gauss()];
    const maths = mark(62 + 11 * h + 5 * gauss());
    const physics = mark(58 + 10 * h + 6 * gauss());
    return [maths, physics, mark(65 + 3 * h + 9 * f + 5 * gauss())];
  });
});

/** How much of the two hidden factors is in each of the marks. */
const LOADINGS = {
  ...{ english: [8, 1], reading: [7, 0], vocabulary: [9, 2] },
  ...{ maths: [1, 9], physics: [0, 8], logic: [2, 6] },
};

export const FACTOR_EXAMPLE = exampleTable(Object.keys(LOADINGS), () => {
  const { gauss } = seededRandom(1939);
  const loadings = Object.values(LOADINGS);
  return Array.from({ length: 120 }, () => {
    const [f1, f2] = [gauss(), gauss()];
    return loadings.map(([a, b]) => Math.round(50 + a * f1 + b * f2 + 4 * gauss()));
  });
});

const CLINICS = ['Ashford', 'Bexley', 'Croydon', 'Dartford', 'Epsom', 'Farnham'];
const DOSES = [0, 5, 10, 20];

/** Blood pressures by age and dose, in six clinics that differ. */
export const MULTI_RESPONSE_EXAMPLE = exampleTable(['clinic', 'age', 'dose', 'systolic', 'diastolic'], () => {
  const { rnd, gauss } = seededRandom(20261012);
  return CLINICS.flatMap((clinic) => {
    const [s, t] = [5 * gauss(), 3 * gauss()];
    return Array.from({ length: 15 }, () => {
      const age = Math.round(35 + 40 * rnd());
      const dose = DOSES[Math.floor(4 * rnd())];
      const e = gauss();
      const e2 = 0.6 * e + 0.8 * gauss();
      const systolic = Math.round(120 + 0.6 * (age - 50) - 0.4 * dose + s + 10 * e);
      return [clinic, age, dose, systolic, Math.round(80 + 0.25 * (age - 50) - 0.25 * dose + t + 7 * e2)];
    });
  });
});

function exampleTable(columns: string[], rows: () => (string | number)[][]): DelimitedTable {
  return { columns, rows: rows().map((row) => row.map(String)) };
}

/** Not a number when one of the lists does not vary. */
export function pearsonCorrelation(a: readonly number[], b: readonly number[]): number {
  const fromMean = (values: readonly number[]) => {
    const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
    return values.map((value) => value - mean);
  };
  const [x, y] = [fromMean(a), fromMean(b)];
  const products = (p: number[], q: number[]) => p.reduce((sum, value, i) => sum + value * q[i], 0);
  return products(x, y) / Math.sqrt(products(x, x) * products(y, y));
}
