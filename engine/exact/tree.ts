import type { Stop } from '../work/stop';
import { type Factor, type FactorNetwork, TreeTooLarge } from './factors';
import { Joiner } from './joins';
import { type Layout, layOut } from './layout';
import { eliminationOrder } from './order';

/** A clique tree ready to be calculated: see joins.ts for how it is put together, layout.ts for how it lies in memory. */
export interface Tree extends Layout {
  /** Place of each variable in the order of the axes (-1: not in the tree). The highest lies innermost. */
  ranks: Int32Array;
  /** Variables by rank. */
  variables: Int32Array;
  sizes: Int32Array;
  leaves: Leaf[];
}

export interface Leaf {
  table: number;
  factor: Factor;
  /** Strides of the factor for the table's axes, and for its observed variables. */
  strides: number[];
  given: { variable: number; stride: number }[];
  /** Variables whose findings are multiplied into this table. */
  open: number[];
}

interface TreeRequest {
  /** Variables with one known state: they have no axis. */
  known?: ReadonlySet<number>;
  /** Those of them whose own table doesn't count. */
  fixed?: ReadonlySet<number>;
  /** Other variables that findings may be given for, or all. */
  open?: ReadonlySet<number> | 'all';
  /** Variables asked about; absent = all. */
  wanted?: ReadonlySet<number>;
  /** An order found before, for more variables or the same. */
  order?: readonly number[];
  seed?: number;
  /** Bytes that the tables may take. */
  limit?: number;
  stop?: Stop;
}

export function buildTree(network: FactorNetwork, request: TreeRequest): Tree {
  const { known = NO_VARIABLES, open = NO_VARIABLES, limit = Infinity, stop } = request;
  const factors = relevantFactors(network, request);
  const domains = factors.map((factor) => factor.variables.filter((variable) => !known.has(variable)));
  const order = request.order ?? eliminationOrder(network.sizes, domains, { seed: request.seed, stop }).order;
  const present = new Set(domains.flat());
  const summed = order.filter((variable) => present.has(variable));

  const ranks = new Int32Array(network.sizes.length).fill(-1);
  const variables = axisOrder(summed, network.sizes);
  variables.forEach((variable, rank) => {
    ranks[variable] = rank;
  });
  const sizes = Int32Array.from(variables, (variable) => network.sizes[variable]);

  const sites = openSites(factors, domains, open);
  const owned = new Set(factors.map((factor) => factor.child));
  const builder = new Joiner(sizes);
  const leaves = factors.map((factor, i): Leaf => {
    const { child } = factor;
    const strides = new Map<number, number>();
    const given: Leaf['given'] = [];
    let stride = 1;
    for (let k = factor.variables.length - 1; k >= 0; k--) {
      const variable = factor.variables[k];
      if (known.has(variable)) given.push({ variable, stride });
      else strides.set(ranks[variable], stride);
      stride *= network.sizes[variable];
    }
    const axes = [...strides.keys()].sort((a, b) => a - b);
    const own = axes.map((rank) => variables[rank] === child);
    const informed =
      child === undefined ||
      known.has(child) ||
      sites[i].length > 0 ||
      domains[i].some((variable) => !owned.has(variable));
    const table = builder.addLeaf(axes, own, informed);
    return { table, factor, strides: axes.map((rank) => strides.get(rank)!), given, open: sites[i] };
  });
  builder.sumOut(
    summed.map((variable) => ranks[variable]),
    stop,
  );
  const bytes = 16 * builder.tables.reduce((sum, table) => sum + table.cells, 0);
  if (bytes > limit) throw new TreeTooLarge(bytes, limit);
  const asked = Array.from(variables, (variable) => !request.wanted || request.wanted.has(variable));
  return { ranks, variables, sizes, leaves, ...layOut(builder, asked) };
}

/**
 * The order of the axes in all tables, so that any two can be gone through side by side: variables of many states
 * innermost, where they make long runs, then those that are summed out last.
 */
function axisOrder(summed: number[], sizes: ArrayLike<number>) {
  return Int32Array.from([...summed].sort((a, b) => sizes[a] - sizes[b]));
}

const NO_VARIABLES: ReadonlySet<number> = new Set();

/** For each factor the variables whose findings it takes in: its own, and those that have no table of their own. */
function openSites(factors: Factor[], domains: number[][], open: ReadonlySet<number> | 'all') {
  const sites = factors.map((): number[] => []);
  const place = new Map<number, number>();
  domains.forEach((domain, i) => {
    for (const variable of domain) {
      if (open !== 'all' && !open.has(variable)) continue;
      const now = place.get(variable);
      const better = now === undefined || factors[i].table.length < factors[now].table.length;
      if (factors[i].child === variable || (better && factors[now ?? i].child !== variable))
        place.set(variable, i);
    }
  });
  for (const [variable, i] of place) sites[i].push(variable);
  return sites;
}

/** Leaves out what has no influence on the findings and the variables asked about: barren nodes (Shachter, 1986). */
function relevantFactors({ factors }: FactorNetwork, request: TreeRequest): Factor[] {
  const { known = NO_VARIABLES, fixed = NO_VARIABLES, open = NO_VARIABLES, wanted } = request;
  const kept = new Set(factors.filter((factor) => factor.child === undefined || !fixed.has(factor.child)));
  if (!wanted || open === 'all') return [...kept];
  const holders = new Map<number, Set<Factor>>();
  for (const factor of kept) {
    for (const variable of factor.variables) {
      if (!holders.has(variable)) holders.set(variable, new Set());
      holders.get(variable)!.add(factor);
    }
  }
  const idle = (factor: Factor) =>
    factor.child !== undefined &&
    !known.has(factor.child) &&
    !open.has(factor.child) &&
    !wanted.has(factor.child) &&
    holders.get(factor.child)!.size === 1;
  const queue = [...kept].filter(idle);
  for (let factor = queue.pop(); factor; factor = queue.pop()) {
    if (!kept.delete(factor)) continue;
    for (const variable of factor.variables) {
      const others = holders.get(variable)!;
      others.delete(factor);
      for (const other of others) if (other.child === variable && idle(other)) queue.push(other);
    }
  }
  return [...kept];
}
