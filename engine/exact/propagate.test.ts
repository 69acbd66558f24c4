/*
 * Checks the exact solver mainly against `enumerate`, which yields the evidence and marginals of a
 * small network for comparison. Networks and findings come from seeds, so a failing seed can be
 * run again by itself. Hand-made networks cover what random ones may miss: chains long enough to
 * underflow, a tree too large to build, and do() on the child of an input with a flat table. The
 * last test loads the solver a second time under a changed global, so it depends on the order of
 * stubbing, resetting and importing.
 */
import { describe, expect, it, vi } from 'vitest';
import { MOST_BYTES, takeRegion } from '../numeric/kernels';
import { TreeTooLarge } from './factors';
import { exactSolver } from './propagate';
import { enumerate, randomCase, randomNetwork } from './testing/smallNetworks';

describe('exactSolver', () => {
  // With `followZerosFrom: 0` every case that observes or fixes a variable takes the path through
  // a network narrowed to its own possible states, which otherwise needs cliques of 30 million
  // cells or a fixed state that was already ruled out.
  it.each([{ ownTrees: false }, { ownTrees: true }, { followZerosFrom: 0 }])(
    'agrees with the enumeration of all combinations %o',
    (options) => {
      let possible = 0;
      for (let seed = 1; seed <= 300; seed++) {
        const network = randomNetwork(seed);
        const solver = exactSolver(network, options);
        for (let k = 0; k < 4; k++) {
          const findings = k === 0 ? {} : randomCase(network, 100 * seed + k);
          const truth = enumerate(network, findings);
          const solution = solver.solve(findings);
          expect(solution.possible, `seed ${seed}`).toBe(truth.evidence > 0);
          // Both logarithms are -Infinity here; their difference would be NaN and fail the
          // comparison below.
          if (!solution.possible) continue;
          possible++;
          expect(Math.abs(solution.logEvidence - Math.log(truth.evidence)), `seed ${seed}`).toBeLessThan(
            1e-9,
          );
          expectClose(solution.marginals, truth.marginals);

          // The evidence must stay the same although the solver may leave out whatever this one
          // marginal doesn't depend on.
          const wanted = seed % network.sizes.length;
          const part = solver.solve(findings, { wanted: [wanted] });
          expect(Math.abs(part.logEvidence - solution.logEvidence)).toBeLessThan(1e-9);
          expectClose([part.marginals[wanted]], [truth.marginals[wanted]]);
        }
      }
      // Of the 1200 cases at most 300 are without findings, so more than 300 possible ones with
      // findings must have been compared.
      expect(possible).toBeGreaterThan(600);
    },
  );

  it('takes tables that are no probabilities, and variables without a table', () => {
    const plain = randomNetwork(12);
    const factors = plain.factors.map(({ variables, table }) => ({
      variables,
      table: table.map((value) => 3 * value + 0.1),
    }));
    const network = { sizes: [...Array.from(plain.sizes), 3, 2], factors };
    const lone = plain.sizes.length;
    const likelihoods = new Map([
      [0, Array.from({ length: plain.sizes[0] }, (_, i) => i + 1)],
      [lone, [1, 0, 3]],
    ]);
    const truth = enumerate(network, { likelihoods });
    const solution = exactSolver(network).solve({ likelihoods });
    expect(solution.logEvidence).toBeCloseTo(Math.log(truth.evidence), 9);
    expectClose(solution.marginals, truth.marginals);
  });

  it('keeps what is known of an input without probabilities of its own when do() sets its child', () => {
    // Variable 2 has a single possible state, so the network is narrowed, and that drops tables of
    // ones like the one of variable 0. Its likelihood then needs the table that
    // `withLoneVariables` puts back, because do() removes the table of variable 1.
    const factors = [
      { variables: [0], table: Float64Array.of(1, 1), child: 0 },
      { variables: [0, 1], table: Float64Array.of(0.9, 0.1, 0.3, 0.7), child: 1 },
      { variables: [2], table: Float64Array.of(1, 0), child: 2 },
    ];
    // Setting variable 1 says nothing about variable 0: 0.2 / (0.2 + 0.6) = 0.25. Merely observing
    // it would give 0.2 · 0.9 against 0.6 · 0.3, hence 0.5 each.
    const findings = { likelihoods: new Map([[0, [0.2, 0.6]]]), fixed: new Map([[1, 0]]) };
    for (const ownTrees of [false, true]) {
      const { marginals } = exactSolver({ sizes: [2, 2, 2], factors }, { ownTrees }).solve(findings);
      expectClose(marginals, [
        [0.25, 0.75],
        [1, 0],
        [1, 0],
      ]);
    }
  });

  it('keeps its figures in range over long chains of unlikely findings', () => {
    const length = 3000;
    const step = Float64Array.from([0.999999, 1e-6, 1e-6, 0.999999]);
    const factors = Array.from({ length }, (_, i) =>
      i === 0
        ? { variables: [0], table: Float64Array.from([0.5, 0.5]), child: 0 }
        : { variables: [i - 1, i], table: step, child: i },
    );
    const observed = new Map(Array.from({ length: length / 2 }, (_, i) => [2 * i, i % 2]));
    const { logEvidence, marginals } = exactSolver({ sizes: factors.map(() => 2), factors }).solve({
      observed,
    });
    // Observed neighbours, two apart, always differ, so the variable between them switches either
    // before or after it: two paths of equal weight. The 1499 gaps add up to a logarithm near
    // -19670, far below what a double can hold as a plain product.
    const between = Math.log(2 * 1e-6 * 0.999999);
    expect(logEvidence).toBeCloseTo(Math.log(0.5) + (length / 2 - 1) * between, 6);
    expect(marginals[1][0]).toBeCloseTo(0.5, 12);
  });

  it('refuses a tree that is too large before it takes memory, and ends when it is stopped', () => {
    // Each pair shares a table, so one clique must hold all 40 variables: 10 ** 40 cells.
    const count = 40;
    const sizes = new Array<number>(count).fill(10);
    const factors = sizes.flatMap((_, a) =>
      sizes.slice(a + 1).map((_, i) => ({ variables: [a, a + 1 + i], table: new Float64Array(100).fill(1) })),
    );
    expect(() => exactSolver({ sizes, factors }).solve()).toThrow(TreeTooLarge);
    const stop = {
      stopped: true,
      check() {
        throw new Error('stopped');
      },
    };
    expect(() => exactSolver(randomNetwork(3)).solve({}, { stop })).toThrow('stopped');
  });

  it('calculates again when its memory was given to others', () => {
    const network = randomNetwork(5);
    const solver = exactSolver(network);
    const before = solver.solve();
    takeRegion(200 * 2 ** 20);
    takeRegion(200 * 2 ** 20);
    expectClose(solver.solve().marginals, before.marginals);
    expect(() => takeRegion(MOST_BYTES + 1)).toThrow(RangeError);
  });
});

it('calculates the same where the runtime takes no vector instructions', async () => {
  // The kernels choose their code when loaded, so the stub must be in place before the modules are
  // reset and imported again; the `exactSolver` imported above keeps its own.
  vi.stubGlobal('WebAssembly', { Memory: WebAssembly.Memory });
  vi.resetModules();
  const { exactSolver: plainSolver } = await import('./propagate');
  for (let seed = 1; seed <= 40; seed++) {
    const network = randomNetwork(seed);
    const findings = randomCase(network, seed);
    const truth = enumerate(network, findings);
    const solution = plainSolver(network).solve(findings);
    expect(solution.possible).toBe(truth.evidence > 0);
    if (solution.possible) expectClose(solution.marginals, truth.marginals);
  }
  vi.unstubAllGlobals();
});

function expectClose(actual: ArrayLike<number>[], expected: ArrayLike<number>[]) {
  expected.forEach((values, variable) => {
    Array.from(values).forEach((value, state) => {
      expect(Math.abs(actual[variable][state] - value)).toBeLessThan(1e-9);
    });
  });
}
