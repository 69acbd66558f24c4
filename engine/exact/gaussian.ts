import { factorise, solveLower, solveUpper } from '../numeric/linear';

/*
 * Normal variables that are sums of multiples of one another: x = Bx + c + e, e ~ N(0, D). All of c, B and D may differ
 * by configuration, the states of the discrete variables above: a conditional linear Gaussian network. Each configuration
 * is conditioned as one joint normal law, without a tree.
 */
export interface LinearNode {
  /** Positions of its parents among the nodes, all before it. */
  parents: number[];
  /** By configuration: the constant, the multiples of each parent, the variance of its own noise. */
  constant: Float64Array;
  factors: Float64Array[];
  variance: Float64Array;
  observed?: number;
}

export interface LinearSolution {
  /** By node, then by configuration. */
  means: Float64Array[];
  variances: Float64Array[];
  /** By configuration: the logarithm of the density of what was observed. */
  logLikelihood: Float64Array;
  /**
   * By configuration: how much each node (rows) follows each observed one (columns), which turns draws made without
   * the observations into draws with them. Absent without observations.
   */
  gains?: Float64Array[];
}

const LOG_TWO_PI = Math.log(2 * Math.PI);
/** Relative to the spread: an observation that follows from others may differ from them by rounding alone. */
const ROUNDING = 1e-6;

export function solveLinear(nodes: LinearNode[], configurations: number): LinearSolution {
  const size = nodes.length;
  const observed = nodes.flatMap(({ observed: value }, i) => (value === undefined ? [] : [i]));
  const solution: LinearSolution = {
    means: nodes.map(() => new Float64Array(configurations)),
    variances: nodes.map(() => new Float64Array(configurations)),
    logLikelihood: new Float64Array(configurations),
    ...(observed.length && { gains: [] }),
  };
  const mean = new Float64Array(size);
  const covariance = new Float64Array(size * size);
  const left: Float64Array[] = [];
  for (let configuration = 0; configuration < configurations; configuration++) {
    moments(nodes, configuration, mean, covariance);
    if (observed.length) {
      const { gain, logLikelihood, spreads } = condition(nodes, observed, mean, covariance);
      solution.gains!.push(gain);
      solution.logLikelihood[configuration] = logLikelihood;
      // A wide law above may hide how much is left of one with noise of its own.
      left.push(spreads.map((own, k) => own || Math.sqrt(nodes[observed[k]].variance[configuration])));
    }
    for (let i = 0; i < size; i++) {
      solution.means[i][configuration] = mean[i];
      solution.variances[i][configuration] = Math.max(0, covariance[i * size + i]);
    }
  }
  addCertainty(solution.logLikelihood, left);
  return solution;
}

/** Of its spread in other configurations a value may be off where it follows for certain. */
const CERTAIN = 1e-8;

/**
 * A value that follows for certain in some configurations has a probability of its own there, beside which its density in
 * others is next to nothing. `spreads`: by configuration that of each observation, given those before it.
 */
function addCertainty(logLikelihood: Float64Array, spreads: readonly Float64Array[]) {
  spreads[0]?.forEach((_, k) => {
    const widest = spreads.reduce((most, own) => Math.max(most, own[k]), 0);
    if (!widest) return;
    for (const [configuration, own] of spreads.entries())
      if (!own[k]) logLikelihood[configuration] -= Math.log(CERTAIN * widest);
  });
}

/** The covariances of all nodes in a configuration, given the observations: flat rows. */
export function solvedCovariance(
  nodes: LinearNode[],
  { gains }: LinearSolution,
  configuration: number,
): Float64Array {
  const size = nodes.length;
  const before = new Float64Array(size * size);
  moments(nodes, configuration, new Float64Array(size), before);
  if (!gains) return before;
  const observed = nodes.flatMap(({ observed: value }, i) => (value === undefined ? [] : [i]));
  const gain = gains[configuration];
  const after = before.slice();
  for (let i = 0; i < size; i++) {
    observed.forEach((other, k) => {
      const factor = gain[i * observed.length + k];
      for (let j = 0; j < size; j++) after[i * size + j] -= factor * before[other * size + j];
    });
  }
  return after;
}

/** Mean and covariance without observations, parents first. */
function moments(nodes: LinearNode[], configuration: number, mean: Float64Array, covariance: Float64Array) {
  const size = nodes.length;
  nodes.forEach(({ parents, constant, factors, variance }, i) => {
    const row = covariance.subarray(i * size, (i + 1) * size).fill(0);
    mean[i] = constant[configuration];
    parents.forEach((parent, k) => {
      const factor = factors[k][configuration];
      mean[i] += factor * mean[parent];
      for (let other = 0; other < i; other++) row[other] += factor * covariance[parent * size + other];
    });
    let own = variance[configuration];
    parents.forEach((parent, k) => {
      own += factors[k][configuration] * row[parent];
    });
    row[i] = own;
    for (let other = 0; other < i; other++) covariance[other * size + i] = row[other];
  });
}

/** Changes mean and covariance to what they are given the observations. */
function condition(nodes: LinearNode[], observed: number[], mean: Float64Array, covariance: Float64Array) {
  const size = mean.length;
  const count = observed.length;
  const lower = new Float64Array(count * count);
  const surprise = new Float64Array(count);
  observed.forEach((a, i) => {
    surprise[i] = nodes[a].observed! - mean[a];
    observed.forEach((b, j) => {
      lower[i * count + j] = covariance[a * size + b];
    });
  });
  const deviations = observed.map((a) => Math.sqrt(covariance[a * size + a]));
  const dependent = new Set(factorise(lower, count));
  let logLikelihood = 0;
  const whitened = surprise.slice();
  solveLower(lower, count, whitened);
  for (let i = 0; i < count; i++) {
    if (dependent.has(i)) {
      let expected = 0;
      for (let k = 0; k < i; k++) expected += lower[i * count + k] * whitened[k];
      const scale = deviations[i] + Math.abs(nodes[observed[i]].observed!);
      if (Math.abs(surprise[i] - expected) > ROUNDING * scale) logLikelihood = -Infinity;
    } else {
      logLikelihood -= 0.5 * (LOG_TWO_PI + whitened[i] ** 2) + Math.log(lower[i * count + i]);
    }
  }
  const gain = new Float64Array(size * count);
  const row = new Float64Array(count);
  const halves = new Float64Array(size * count);
  for (let i = 0; i < size; i++) {
    observed.forEach((a, k) => {
      row[k] = covariance[i * size + a];
    });
    solveLower(lower, count, row);
    halves.set(row, i * count);
    solveUpper(lower, count, row);
    gain.set(row, i * count);
  }
  for (let i = 0; i < size; i++) {
    for (let k = 0; k < count; k++) mean[i] += gain[i * count + k] * surprise[k];
    let taken = 0;
    for (let k = 0; k < count; k++) taken += halves[i * count + k] ** 2;
    covariance[i * size + i] -= taken;
  }
  observed.forEach((a) => {
    mean[a] = nodes[a].observed!;
    covariance[a * size + a] = 0;
  });
  return { gain, logLikelihood, spreads: Float64Array.from(observed, (_, i) => lower[i * count + i]) };
}
