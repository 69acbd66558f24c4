/*
 * Compares the exact solver's answers with results found independently: enumeration for pair
 * tables and joint draws, closed formulas for gates, and a small graph worked out by hand for
 * cliques. The random tests use the seed for both network and findings, and skip seeds whose
 * findings have probability 0, for which there is nothing to compare. Failures can be repeated, as
 * no unseeded randomness enters.
 */
import { expect, it } from 'vitest';
import { cliquesOf } from './cliques';
import type { Factor } from './factors';
import { type GateKind, gateFactors } from './gates';
import { jointTables } from './pairs';
import { exactSolver } from './propagate';
import { enumerate, randomCase, randomNetwork, randomNumbers } from './testing/smallNetworks';
import { drawStates } from './treeDraws';

it('gives the joint tables of pairs', () => {
  for (let seed = 1; seed <= 60; seed++) {
    const network = randomNetwork(seed);
    const findings = randomCase(network, seed);
    const truth = enumerate(network, findings);
    if (truth.evidence === 0) continue;
    const solver = exactSolver(network);
    const { sizes } = network;
    const [a, b] = [0, sizes.length - 1];
    if (a === b) continue;
    const [table] = jointTables(solver, findings, b, [a]);
    table.forEach((value, cell) => {
      // The asked variable a changes fastest: with 3 states of a, cell 5 is state 1 of b and state
      // 2 of a.
      const [j, i] = [Math.floor(cell / sizes[a]), cell % sizes[a]];
      const expected = truth.probability(new Map([[a, i], [b, j]])); // biome-ignore format: a pair of pairs
      expect(Math.abs(value - expected)).toBeLessThan(1e-9);
    });
  }
});

it('draws jointly with the right frequencies, only what is possible', () => {
  const count = 40_000;
  for (let seed = 1; seed <= 25; seed++) {
    const network = randomNetwork(seed, 6);
    const findings = randomCase(network, seed);
    const truth = enumerate(network, findings);
    if (truth.evidence === 0) continue;
    const random = randomNumbers(seed);
    const solver = exactSolver(network);
    const solution = solver.solve(findings);
    // The draws get their tables through the solution's hold, which must still yield the first
    // case after this one.
    solver.solve({}); // another case in between
    const columns = drawStates(solution, count, () => Float64Array.from({ length: count }, random));
    const counts = new Map<string, number>();
    for (let i = 0; i < count; i++) {
      const key = columns.map((column) => column[i]).join();
      counts.set(key, (counts.get(key) ?? 0) + 1);
    }
    for (const [key, found] of counts) {
      const chance = truth.probability(
        new Map(key.split(',').map((state, variable) => [variable, Number(state)])),
      );
      expect(chance, `seed ${seed}: ${key}`).toBeGreaterThan(0);
      // Allows five standard deviations, about 0.011 for a chance of 0.25. The added 2 / count
      // leaves room for a very rare combination that happens to be drawn once.
      expect(Math.abs(found / count - chance)).toBeLessThan(
        5 * Math.sqrt((chance * (1 - chance)) / count) + 2 / count,
      );
    }
  }
});

it('builds gates as chains that equal their whole tables', () => {
  const strengths = [0.9, 0.3, 0, 1, 0.55];
  const leak = 0.07;
  // Multiplies 1 - leak by 1 - strength for each parent whose truth equals acting. With only the
  // first two parents true, noisyor leaves 0.93 * 0.1 * 0.7 = 0.0651, so its chance is 0.9349.
  const survive = (parents: boolean[], acting: boolean) =>
    parents.reduce((left, truth, i) => (truth === acting ? left * (1 - strengths[i]) : left), 1 - leak);
  const trueOnes = (parents: boolean[]) => parents.filter(Boolean).length;
  const expected: Record<GateKind, (parents: boolean[]) => number> = {
    and: (p) => Number(p.every(Boolean)),
    or: (p) => Number(p.some(Boolean)),
    nand: (p) => Number(!p.every(Boolean)),
    nor: (p) => Number(!p.some(Boolean)),
    xor: (p) => trueOnes(p) % 2,
    xnor: (p) => 1 - (trueOnes(p) % 2),
    mfromn: (p) => Number(trueOnes(p) >= 3),
    noisyor: (p) => 1 - survive(p, true),
    noisyand: (p) => survive(p, false),
  };
  for (const kind of Object.keys(expected) as GateKind[]) {
    const parents = strengths.map((_, i) => i);
    const sizes = [...parents.map(() => 2), 2];
    // The priors cancel out because every parent is observed below; they only have to be above 0.
    const priors: Factor[] = parents.map((i) => ({
      variables: [i],
      table: Float64Array.of(0.6, 0.4),
      child: i,
    }));
    const gate = { kind, child: parents.length, parents, strengths, leak, least: 3 };
    // The callback appends a helper variable's size and returns its index, the first being 6. The
    // solver must therefore be made after this line, when sizes is complete.
    const factors = [...priors, ...gateFactors(gate, (states) => sizes.push(states) - 1)];
    const solver = exactSolver({ sizes, factors });
    for (let mask = 0; mask < 32; mask++) {
      const truths = parents.map((i) => ((mask >> i) & 1) === 1);
      const observed = new Map(truths.map((truth, i) => [i, Number(truth)]));
      const chance = solver.solve({ observed }).marginals[parents.length][1];
      expect(chance, `${kind} ${truths}`).toBeCloseTo(expected[kind](truths), 12);
    }
  }
});

it('lists the cliques of a tree', () => {
  const ring = [[0, 1], [1, 2], [2, 3], [3, 0], [3, 4]]; // biome-ignore format: links
  const cliques = cliquesOf([2, 3, 2, 3, 5], ring);
  // The ring of four needs a chord. Joining 0 and 2 gives two cliques of 2 * 3 * 2 = 12 cells,
  // while joining 1 and 3 would give two of 18. The link from 3 to 4 adds 3 * 5 = 15.
  expect(cliques.map(({ members, cells }) => [members.length, cells])).toEqual([[2, 15], [3, 12], [3, 12]]); // biome-ignore format: pairs
});
