import type { Factor } from './factors';
import { exactSolver } from './propagate';

/**
 * Calculates a made-up network for about 100 ms, so that the runtime has compiled these loops before the first
 * real one. For a worker with nothing to do.
 */
export function warmUp() {
  const count = 80;
  const sizes = Array.from({ length: count }, (_, i) => 2 + (i % 4));
  const factors = sizes.map((size, child): Factor => {
    const parents = [child - 1, child - 2, child - 6].filter(
      (parent) => parent >= 0 && (parent + child) % 5 > 0,
    );
    const cells = parents.reduce((product, parent) => product * sizes[parent], size);
    return { variables: [...parents, child], table: new Float64Array(cells).fill(1 / size), child };
  });
  const end = performance.now() + 100;
  for (let i = 0; performance.now() < end; i++) {
    const solver = exactSolver({ sizes, factors }, { seed: i });
    solver.solve();
    solver.solve({ observed: new Map([[i % count, 0]]) });
  }
}
