import { holds, MOST_BYTES, memoryViews, type Region, run, STEP_WORDS, takeRegion } from '../numeric/kernels';
import { neverStop, type Stop } from '../work/stop';
import { type FactorNetwork, type Findings, TreeTooLarge } from './factors';
import { type EliminationOrder, eliminationOrder } from './order';
import { buildTree, type Leaf, type Tree } from './tree';

/** Calculates a network in clique trees. `exactSolver` gives it the network without its impossible states. */
export interface TreeSolver {
  solve(findings?: Findings, options?: SolveOptions): TreeSolution;
  /** The tree for these findings, without calculating. */
  tree(findings?: Findings, options?: SolveOptions): Tree;
  /** Cells of all cliques, without findings. */
  cliqueCells(stop?: Stop): number;
}

export interface SolverOptions {
  /** Bytes that the tables may take. */
  memoryLimit?: number;
  seed?: number;
  /**
   * Findings always get a tree without the variables of known state. Worth it for very many cases with findings
   * on the same variables; otherwise only large networks do so.
   */
  ownTrees?: boolean;
  /** Clique cells from which on the states that the findings rule out are searched for in each case anew. */
  followZerosFrom?: number;
}

export interface SolveOptions {
  /** Variables whose marginals are asked for; absent = all, empty = only the evidence. */
  wanted?: Iterable<number>;
  stop?: Stop;
}

interface TreeSolution {
  possible: boolean;
  logEvidence: number;
  /** By variable. Empty for those not asked for, and for all when the findings are impossible. */
  marginals: Float64Array[];
  /** Puts the tables of this case back into memory, if others have taken their place. */
  hold(stop?: Stop): HeldTree;
}

/** A tree whose tables stand in memory, summed up- and downwards. */
export interface HeldTree {
  tree: Tree;
  /** Address of the tree's region. */
  base: number;
  facts: ReadonlyMap<number, Fact>;
}

/** Trees kept for the next cases. */
const KEPT_TREES = 8;
/** From this many clique cells for each factor on, findings are worth a tree of their own, without their axes. */
const OWN_TREE_CELLS = 7_000;
/** From this many cells on, such a tree is worth an order of its own. */
const OWN_ORDER_CELLS = 50_000_000;
const CELLS_BETWEEN_CHECKS = 2 ** 22;
const DEFAULT_LIMIT = 3 * 2 ** 30;

export function treeSolver(
  network: FactorNetwork,
  { memoryLimit = DEFAULT_LIMIT, seed = 1, ownTrees = false }: SolverOptions = {},
): TreeSolver {
  const limit = Math.min(memoryLimit, MOST_BYTES);
  const trees = new Map<string, LoadedTree>();
  let whole: EliminationOrder | undefined;

  function wholeOrder(stop: Stop) {
    const domains = () => network.factors.map((factor) => factor.variables);
    whole ??= eliminationOrder(network.sizes, domains(), { seed, stop });
    return whole;
  }

  function treeFor({ facts }: Case, wanted: ReadonlySet<number> | undefined, stop: Stop) {
    const whole = wholeOrder(stop);
    const own =
      ownTrees || whole.cells > OWN_TREE_CELLS * network.factors.length || (facts.size === 0 && !wanted);
    const key = own ? treeKey(facts, wanted) : 'open';
    let loaded = trees.get(key);
    trees.delete(key);
    if (!loaded) {
      const request = own ? requestFor(facts, wanted) : { open: 'all' as const };
      let tree = buildTree(network, { ...request, order: whole.order, limit, stop });
      if (own && tree.work > OWN_ORDER_CELLS && key !== '') {
        const other = buildTree(network, { ...request, seed, limit, stop });
        if (other.work < tree.work) tree = other;
      }
      loaded = { tree, region: undefined, facts: new Map(), stale: new Uint8Array(tree.joins.length) };
    }
    trees.set(key, loaded);
    if (trees.size > KEPT_TREES) trees.delete(trees.keys().next().value!);
    return loaded;
  }

  function solve(findings: Findings = {}, { wanted, stop = neverStop }: SolveOptions = {}): TreeSolution {
    const given = caseOf(findings);
    const asked = wanted && new Set(wanted);
    const loaded = treeFor(given, asked, stop);
    const { tree } = loaded;
    if (tree.bytes > limit) throw new TreeTooLarge(tree.bytes, limit);
    try {
      load(loaded, given.facts);
    } catch (error) {
      if (error instanceof RangeError) throw new TreeTooLarge(tree.bytes, limit); // the machine has no more memory
      throw error;
    }
    const logEvidence = given.logFactor + collect(loaded, stop);
    const possible = logEvidence > -Infinity;
    if (possible && asked?.size !== 0) distribute(loaded, stop);
    const hold = (again: Stop = neverStop): HeldTree => {
      load(loaded, given.facts);
      collect(loaded, again);
      return { tree, base: loaded.region!.address, facts: given.facts };
    };
    return { possible, logEvidence, marginals: possible ? readMarginals(loaded, given, asked) : [], hold };
  }

  function readMarginals(
    { tree, region }: LoadedTree,
    { facts }: Case,
    asked: ReadonlySet<number> | undefined,
  ) {
    const from = (region!.address + tree.marginalsAt) / 8;
    const values = memoryViews().doubles.slice(from, from + tree.marginalCells);
    const marginals: Float64Array[] = new Array(network.sizes.length).fill(NOTHING);
    for (const { rank, at } of tree.marginals) {
      const variable = tree.variables[rank];
      if (asked && !asked.has(variable)) continue;
      const end = at + network.sizes[variable];
      let sum = 0;
      for (let i = at; i < end; i++) sum += values[i];
      for (let i = at; i < end; i++) values[i] /= sum;
      marginals[variable] = values.subarray(at, end);
    }
    for (const [variable, { state }] of facts) {
      if (state < 0 || (asked && !asked.has(variable))) continue;
      marginals[variable] = new Float64Array(network.sizes[variable]);
      marginals[variable][state] = 1;
    }
    return marginals;
  }

  return {
    solve,
    cliqueCells: (stop = neverStop) => wholeOrder(stop).cells,
    tree: (findings = {}, { wanted, stop = neverStop } = {}) =>
      treeFor(caseOf(findings), wanted && new Set(wanted), stop).tree,
  };
}

const NOTHING = new Float64Array(0);

/** What is known of one variable. */
export interface Fact {
  /** -1: only weights are known. */
  state: number;
  fixed: boolean;
  weights: ArrayLike<number>;
}

interface Case {
  facts: ReadonlyMap<number, Fact>;
  /** What findings on variables of known state add to the log evidence. */
  logFactor: number;
}

function caseOf({ observed, likelihoods, fixed }: Findings): Case {
  let logFactor = 0;
  const facts = new Map<number, Fact>();
  for (const [variable, state] of fixed ?? []) facts.set(variable, { state, fixed: true, weights: NOTHING });
  for (const [variable, state] of observed ?? []) {
    const other = facts.get(variable);
    if (!other) facts.set(variable, { state, fixed: false, weights: NOTHING });
    else if (other.state !== state) logFactor = -Infinity;
  }
  for (const [variable, weights] of likelihoods ?? []) {
    const known = facts.get(variable);
    if (known) logFactor += Math.log(weights[known.state]);
    else facts.set(variable, { state: -1, fixed: false, weights });
  }
  return { facts, logFactor };
}

function requestFor(facts: ReadonlyMap<number, Fact>, wanted: ReadonlySet<number> | undefined) {
  const chosen = (test: (fact: Fact) => boolean) =>
    new Set([...facts].filter(([, fact]) => test(fact)).map(([variable]) => variable));
  const known = chosen(({ state }) => state >= 0);
  return { known, fixed: chosen(({ fixed }) => fixed), open: chosen(({ state }) => state < 0), wanted };
}

/** Cases of equal keys share a tree. */
function treeKey(facts: ReadonlyMap<number, Fact>, wanted: ReadonlySet<number> | undefined) {
  const kinds = [...facts].map(
    ([variable, { state, fixed }]) => `${variable}${fixed ? 'f' : state < 0 ? 'w' : ''}`,
  );
  return kinds.sort().join() + (wanted ? `;${[...wanted].sort().join()}` : '');
}

interface LoadedTree {
  tree: Tree;
  region: Region | undefined;
  /** The facts whose tables stand in the region. */
  facts: ReadonlyMap<number, Fact>;
  /** By join: a table below has changed since it was summed. */
  stale: Uint8Array;
}

/** Writes those tables that differ from the case that was calculated last. */
function load(loaded: LoadedTree, facts: ReadonlyMap<number, Fact>) {
  const { tree, stale } = loaded;
  const fresh = !holds(loaded.region);
  if (fresh) {
    loaded.region = takeRegion(tree.bytes);
    writeFrame(tree, loaded.region.address);
  }
  const changed = new Set<number>();
  for (const [variable, fact] of facts)
    if (!sameFact(fact, loaded.facts.get(variable))) changed.add(variable);
  for (const variable of loaded.facts.keys()) if (!facts.has(variable)) changed.add(variable);
  loaded.facts = facts;
  if (!fresh && changed.size === 0) return;
  const { doubles } = memoryViews();
  for (const leaf of tree.leaves) {
    const differs =
      leaf.open.some((variable) => changed.has(variable)) || leaf.given.some((g) => changed.has(g.variable));
    if (!fresh && !differs) continue;
    fill(leaf, tree, facts, doubles, (loaded.region!.address + tree.tables[leaf.table].at) / 8);
    for (
      let { into } = tree.tables[leaf.table];
      into >= 0 && !stale[into];
      into = tree.tables[tree.joins[into].z].into
    ) {
      stale[into] = 1;
    }
  }
}

function sameFact(a: Fact, b: Fact | undefined) {
  if (!b || a.state !== b.state || a.fixed !== b.fixed || a.weights.length !== b.weights.length) return false;
  for (let i = 0; i < a.weights.length; i++) if (a.weights[i] !== b.weights[i]) return false;
  return true;
}

/** What is the same for all cases: steps, offsets, ones. */
function writeFrame(tree: Tree, base: number) {
  const { doubles, words } = memoryViews();
  doubles.fill(1, (base + tree.onesAt) / 8, (base + tree.onesAt) / 8 + tree.onesCells);
  words.fill(0, (base + tree.exponentsAt) / 4, (base + tree.exponentsAt) / 4 + tree.joins.length + 1);
  words.set(tree.offsets, (base + tree.offsetsAt) / 4);
  const start = (base + tree.stepsAt) / 4;
  words.set(tree.steps, start);
  for (let p = start; p < start + tree.steps.length; p += STEP_WORDS) {
    words[p + 1] += base;
    words[p + 2] += base;
    words[p + 3] += base;
    words[p + 9] += base;
    words[p + 11] += base;
    if (words[p + 14] !== 0) words[p + 14] += base;
  }
}

/** The position of each axis while `fill` goes through a table; more axes would be too many cells. */
const state = new Int32Array(64);

/** Copies the part of a factor that agrees with the known states, its axes in the tree's order, and weighs it. */
function fill(leaf: Leaf, tree: Tree, facts: ReadonlyMap<number, Fact>, target: Float64Array, at: number) {
  const { axes, cells } = tree.tables[leaf.table];
  const source = leaf.factor.table;
  let from = 0;
  for (const { variable, stride } of leaf.given) from += facts.get(variable)!.state * stride;
  const last = axes.length - 1;
  const run = last < 0 ? 1 : tree.sizes[axes[last]];
  const step = last < 0 ? 0 : leaf.strides[last];
  state.fill(0, 0, Math.max(last, 0));
  for (let to = at; to < at + cells; to += run) {
    for (let i = 0, cell = from; i < run; i++, cell += step) target[to + i] = source[cell];
    for (let axis = last - 1; axis >= 0; axis--) {
      from += leaf.strides[axis];
      if (++state[axis] < tree.sizes[axes[axis]]) break;
      from -= state[axis] * leaf.strides[axis];
      state[axis] = 0;
    }
  }
  for (const variable of leaf.open) {
    const fact = facts.get(variable);
    if (fact) weigh(fact, leaf, variable, tree, target.subarray(at, at + cells));
  }
}

function weigh(
  { state, fixed, weights }: Fact,
  leaf: Leaf,
  variable: number,
  tree: Tree,
  table: Float64Array,
) {
  if (fixed && leaf.factor.child === variable) table.fill(1);
  const { axes } = tree.tables[leaf.table];
  const rank = tree.ranks[variable];
  const size = tree.sizes[rank];
  const stride = axes.reduce((product, axis) => (axis > rank ? product * tree.sizes[axis] : product), 1);
  for (let cell = 0, now = 0; cell < table.length; now = (now + 1) % size) {
    const weight = state < 0 ? weights[now] : now === state ? 1 : 0;
    for (const end = cell + stride; cell < end; cell++) table[cell] *= weight;
  }
}

/** Sums upwards what has changed. Returns the log probability of the findings. */
function collect({ tree, region, stale }: LoadedTree, stop: Stop) {
  const base = region!.address;
  for (let join = 0; join < stale.length; join++) {
    if (!stale[join]) continue;
    const first = join;
    while (stale[join + 1]) join++;
    runSteps(tree, base, tree.joins[first].first, tree.joins[join].end, stop);
    stale.fill(0, first, join + 1);
  }
  const { doubles, words } = memoryViews();
  let exponents = 0;
  const at = (base + tree.exponentsAt) / 4;
  for (let i = 0; i < tree.joins.length; i++) exponents += words[at + i];
  let sum = exponents * Math.LN2;
  for (const root of tree.roots) sum += Math.log(doubles[(base + tree.tables[root].at) / 8]);
  return sum;
}

function distribute({ tree, region }: LoadedTree, stop: Stop) {
  runSteps(tree, region!.address, tree.downFrom, tree.costs.length, stop);
}

function runSteps(tree: Tree, base: number, from: number, to: number, stop: Stop) {
  const at = base + tree.stepsAt;
  const size = 4 * STEP_WORDS;
  for (let step = from; step < to; ) {
    stop.check();
    const start = step;
    for (let cells = 0; step < to && cells < CELLS_BETWEEN_CHECKS; step++) cells += tree.costs[step];
    run(at + start * size, at + step * size);
  }
}
