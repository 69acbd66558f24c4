/*
 * Draws a random network and findings for it, and solves them by weighing each combination of
 * states in turn. Both generators start a stream of numbers from their seed, so a seed gives the
 * same case again, but an added or moved draw changes those after it. In the tables a factor's
 * last variable changes fastest; the scaling of columns and the lookup during enumeration both
 * rely on this. The work grows with the product of all sizes, up to 4^8 = 65,536 combinations for
 * eight variables.
 */
import type { Factor, FactorNetwork, Findings } from '../factors';

/** Small random networks and their solution by going through every combination, to check others against. */
export function randomNetwork(seed: number, most = 8): FactorNetwork {
  const random = randomNumbers(seed);
  const count = 1 + Math.floor(random() * most);
  const sizes = Array.from({ length: count }, () => 1 + Math.floor(random() * 4));
  const factors: Factor[] = [];
  for (let child = 0; child < count; child++) {
    // Parents have lower numbers than their child, so no cycle can arise.
    const parents = Array.from({ length: child }, (_, i) => i).filter(() => random() < 0.4);
    const variables = [...parents.slice(0, 3), child];
    // About half of the tables are reversed, which puts the child outermost instead of innermost.
    if (random() < 0.5) variables.reverse();
    factors.push(randomTable(variables, child, sizes, random));
  }
  return { sizes, factors };
}

function randomTable(variables: number[], child: number, sizes: number[], random: () => number): Factor {
  const cells = variables.reduce((product, variable) => product * sizes[variable], 1);
  const table = Float64Array.from({ length: cells }, () => (random() < 0.25 ? 0 : random()));
  const at = variables.indexOf(child);
  const stride = variables.slice(at + 1).reduce((product, variable) => product * sizes[variable], 1);
  for (let cell = 0; cell < cells; cell++) {
    // A column starts only where the child is in state 0. With a child of 2 states before a parent
    // of 3, the stride is 3, and cells 0, 1 and 2 start the columns (0, 3), (1, 4) and (2, 5).
    if (Math.floor(cell / stride) % sizes[child] !== 0) continue;
    const column = Array.from({ length: sizes[child] }, (_, state) => cell + state * stride);
    const sum = column.reduce((total, i) => total + table[i], 0);
    // A column of zeros becomes uniform, since dividing by its sum would give NaN.
    for (const i of column) table[i] = sum > 0 ? table[i] / sum : 1 / sizes[child];
  }
  return { variables, table, child };
}

export function randomCase({ sizes }: FactorNetwork, seed: number): Findings {
  const random = randomNumbers(seed);
  const observed = new Map<number, number>();
  const likelihoods = new Map<number, number[]>();
  const fixed = new Map<number, number>();
  for (let variable = 0; variable < sizes.length; variable++) {
    const kind = random();
    const state = Math.floor(random() * sizes[variable]);
    if (kind < 0.2) observed.set(variable, state);
    else if (kind < 0.35) {
      likelihoods.set(
        variable,
        Array.from({ length: sizes[variable] }, () => (random() < 0.3 ? 0 : random())),
      );
    } else if (kind < 0.42) fixed.set(variable, state);
  }
  return { observed, likelihoods, fixed };
}

interface Enumerated {
  evidence: number;
  marginals: number[][];
  /** Probability of a combination of states that agrees with the given ones. */
  probability(states: ReadonlyMap<number, number>): number;
}

/**
 * If the findings are impossible, no combination is kept: the evidence, the marginals and every
 * probability are then 0, so callers check the evidence first.
 */
export function enumerate({ sizes, factors }: FactorNetwork, findings: Findings = {}): Enumerated {
  const { observed = new Map(), likelihoods = new Map(), fixed = new Map() } = findings;
  const count = sizes.length;
  const states = new Array<number>(count).fill(0);
  const joint: { states: number[]; weight: number }[] = [];
  for (let done = false; !done; ) {
    let weight = 1;
    for (const [variable, state] of [...observed, ...fixed]) if (states[variable] !== state) weight = 0;
    for (const [variable, weights] of likelihoods) weight *= weights[states[variable]];
    for (const { variables, table, child } of factors) {
      if (weight === 0) break;
      // A fixed variable keeps its given state, but its own table doesn't count.
      if (child !== undefined && fixed.has(child)) continue;
      weight *= table[variables.reduce((cell, variable) => cell * sizes[variable] + states[variable], 0)];
    }
    if (weight > 0) joint.push({ states: [...states], weight });
    let at = count - 1;
    // Counts up like an odometer: with sizes [2, 3], [0, 2] turns into [1, 0]. Running off the
    // front ends the loop.
    while (at >= 0 && ++states[at] === sizes[at]) states[at--] = 0;
    done = at < 0;
  }
  const evidence = joint.reduce((sum, { weight }) => sum + weight, 0);
  const marginals = Array.from(sizes, (size) => new Array<number>(size).fill(0));
  for (const { states, weight } of joint) {
    states.forEach((state, variable) => {
      marginals[variable][state] += weight / evidence;
    });
  }
  const probability = (given: ReadonlyMap<number, number>) =>
    joint
      .filter(({ states }) => [...given].every(([variable, state]) => states[variable] === state))
      .reduce((sum, { weight }) => sum + weight / evidence, 0);
  return { evidence, marginals, probability };
}

export function randomNumbers(seed: number) {
  let state = seed + 0x6d2b79f5;
  return () => {
    state = (state + 0x6d2b79f5) | 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 2 ** 32;
  };
}
