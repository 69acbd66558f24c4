import { factorise, solveLower } from '../../numeric/linear';
import { inverse } from '../../numeric/optimise';
import { randomStream } from '../../numeric/random';

export interface FactorLoadings {
  /** By variable, on each factor. */
  loadings: number[][];
  /** The variance of each variable that the factors leave. */
  own: number[];
}

/** Sides from which the maximum is sought, and steps from each: the best of them is close enough for Newton's. */
const [SIDES, STEPS] = [12, 400];
const LEAST_OWN = 1e-4;

/** Where factors explain correlations about as well as they can. `likelihood`: of loadings and own variances. */
export function likelyFactors(
  correlations: Float64Array,
  { size, factors }: { size: number; factors: number },
  likelihood: (found: FactorLoadings) => number,
): FactorLoadings {
  const { normal } = randomStream({ seed: 1 });
  const found = Array.from({ length: factors ? SIDES : 1 }, () => {
    let place: FactorLoadings = {
      loadings: Array.from({ length: size }, () => Array.from({ length: factors }, () => normal() / 2)),
      own: Array.from({ length: size }, () => 0.5),
    };
    for (let step = 0; step < STEPS; step++) place = improved(correlations, place);
    const turned = { ...place, loadings: turnedToFirst(place.loadings, factors) };
    return { turned, value: likelihood(turned) };
  });
  return found.reduce((a, b) => (b.value > a.value ? b : a)).turned;
}

/** Expectation and maximisation (Rubin and Thayer, 1982), which never lower the likelihood: the loadings on the factors as the present ones make them out. */
function improved(correlations: Float64Array, { loadings, own }: FactorLoadings): FactorLoadings {
  const size = own.length;
  const factors = loadings[0].length;
  const cells = (of: (a: number, b: number) => number) =>
    Float64Array.from({ length: factors ** 2 }, (_, at) => of(Math.floor(at / factors), at % factors));
  const sum = (of: (i: number) => number) => {
    let all = 0;
    for (let i = 0; i < size; i++) all += of(i);
    return all;
  };
  const left = inverse(
    cells((a, b) => Number(a === b) + sum((i) => (loadings[i][a] * loadings[i][b]) / own[i])),
    factors,
  );
  const weights = loadings.map((row, i) =>
    row.map((_, a) => row.reduce((all, each, b) => all + left[a * factors + b] * each, 0) / own[i]),
  );
  const shared = own.map((_, i) =>
    weights[0].map((__, a) => sum((j) => correlations[i * size + j] * weights[j][a])),
  );
  const spread = inverse(
    cells((a, b) => left[a * factors + b] + sum((i) => weights[i][a] * shared[i][b])),
    factors,
  );
  const next = shared.map((row) =>
    row.map((_, a) => row.reduce((all, each, b) => all + each * spread[b * factors + a], 0)),
  );
  return {
    loadings: next,
    own: next.map((row, i) =>
      Math.max(
        LEAST_OWN,
        row.reduce((all, each, a) => all - each * shared[i][a], correlations[i * (size + 1)]),
      ),
    ),
  };
}

/** The same factors turned so that the first variable reads the first one alone, the second two, and each its own upwards. */
function turnedToFirst(loadings: number[][], factors: number): number[][] {
  const product = (a: number[], b: number[]) => a.reduce((sum, each, k) => sum + each * b[k], 0);
  const first = loadings.slice(0, factors);
  const lower = Float64Array.from(first.flatMap((a) => first.map((b) => product(a, b))));
  factorise(lower, factors);
  return loadings.map((row, i) => {
    const turned = Float64Array.from(first, (each) => product(each, row));
    solveLower(lower, factors, turned);
    return Array.from(turned, (each, k) => (k > i ? 0 : each));
  });
}
