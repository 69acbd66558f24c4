/** What the engine expects of a model's junction trees before it calculates them. */
export interface JunctionTreeEstimates {
  networks?: NetworkTreeEstimate[];
  /** The engine's memory, when it tells. */
  heapMaxBytes?: number;
  heapMaxMB?: number;
  error?: string;
  /** The states that the estimate assumed for a simulation node. */
  simNodeStates?: number;
  modelMaxCliqueCells?: number;
}

export interface NetworkTreeEstimate {
  id: string;
  name: string;
  maxCliqueCells?: number;
  estimatedBytes?: number;
  estimatedMB?: number;
  /** It does not fit into the engine's memory. */
  infeasible?: boolean;
  cliques?: TreeClique[];
  error?: string;
  /** Nodes that are computed from several of the same parents, and how many parents they share. */
  aggregationRootsSharingParents?: number;
  aggregationSharedParents?: number;
  aggregationRootNames?: string[];
  /** The nodes in the largest clique: of one such node alone, and of all together. */
  soloMaxCliqueMembers?: number;
  maxCliqueMembers?: number;
}

interface TreeClique {
  id: string | number;
  cells: number;
  /** The names of its nodes, and how many states each has. */
  members: string[];
  memberStates: number[];
}

export interface FeasibilityVerdict {
  level: 'block' | 'warn' | 'ok';
  /** Of the largest clique among the networks judged. */
  maxCliqueCells: number;
  cliqueMB: number;
  peakNetworkMB: number;
  heapMaxMB?: number;
  /** The affected networks, the largest clique first. */
  networks: NetworkTreeEstimate[];
  /** For the user; "" when all is well. */
  message: string;
}

/** The states assumed for a simulation node when junction trees are shown. */
export const ESTIMATE_SIM_NODE_STATES = 20;

const CLIQUE_LIMITS = {
  bytesPerCell: 8,
  warnCells: 50_000_000,
  tooLargeCells: 2_000_000_000,
  cliqueShareOfHeap: 0.15,
  networkShareOfHeap: 0.4,
} as const;

/** Convergence and the states that a simulation node then gets, the coarsest first. */
const DD_BINS_BY_CONVERGENCE: readonly [convergence: number, bins: number][] = [
  [0.01, 20],
  [0.005, 23],
  [0.002, 27],
  [0.001, 30],
  [0.0005, 38],
  [0.0001, 50],
  [0.00001, 80],
];

const DD_ADVICE =
  ' To calculate it, run this network on the TRAVEX engine (Model settings → Engine, or its engine chip on the network), or use a coarser DD convergence — a larger tolerance, e.g. 0.01 — so it discretises to fewer bins.';

/** The iterations, and so the states of a simulation node, that a convergence stands for. */
export function iterationsForConvergence(convergence: number | null | undefined): number {
  const [coarsest, finest] = [DD_BINS_BY_CONVERGENCE[0], DD_BINS_BY_CONVERGENCE.at(-1)!];
  if (!convergence || !(convergence > 0) || convergence >= coarsest[0]) return coarsest[1];
  if (convergence <= finest[0]) return finest[1];
  const row = DD_BINS_BY_CONVERGENCE.findIndex(([each]) => each <= convergence);
  const [above, below] = [DD_BINS_BY_CONVERGENCE[row - 1], DD_BINS_BY_CONVERGENCE[row]];
  const share = Math.log(convergence / above[0]) / Math.log(below[0] / above[0]);
  return Math.round(above[1] * (below[1] / above[1]) ** share);
}

/** Whether dynamic discretisation can hold the networks (all, or those listed) in memory. */
export function judgeJunctionTreeFeasibility(
  estimates: JunctionTreeEstimates,
  networkIds?: Iterable<string> | null,
  { engineThreads }: { engineThreads?: number } = {},
): FeasibilityVerdict {
  const listed = networkIds && new Set(networkIds);
  const judged = (estimates.networks ?? []).filter(({ id }) => !listed || listed.has(id));
  const maxCliqueCells = Math.max(0, ...judged.map(cellsOf));
  const peakBytes = Math.max(0, ...judged.map(({ estimatedBytes }) => estimatedBytes ?? 0));
  const cliqueBytes = maxCliqueCells * CLIQUE_LIMITS.bytesPerCell;
  const heap = estimates.heapMaxBytes ?? 0;

  const failed = !!estimates.error || judged.some(({ error }) => error);
  const fillsHeap =
    heap > 0 &&
    (cliqueBytes > heap * CLIQUE_LIMITS.cliqueShareOfHeap ||
      peakBytes > heap * CLIQUE_LIMITS.networkShareOfHeap);
  const large = maxCliqueCells >= CLIQUE_LIMITS.warnCells;
  const level = failed ? 'block' : large || fillsHeap ? 'warn' : 'ok';
  const verdict = {
    level,
    maxCliqueCells,
    cliqueMB: megabytes(cliqueBytes),
    peakNetworkMB: megabytes(peakBytes),
    heapMaxMB: estimates.heapMaxMB,
    networks: judged
      .filter((each) => {
        const cells = cellsOf(each);
        return each.error || cells >= CLIQUE_LIMITS.warnCells || cells === maxCliqueCells;
      })
      .sort((a, b) => cellsOf(b) - cellsOf(a)),
  } as const;
  if (level === 'ok') return { ...verdict, message: '' };

  const largest = verdict.networks[0];
  const heavy = fillsHeap || (heap > 0 && maxCliqueCells >= CLIQUE_LIMITS.tooLargeCells);
  const told =
    level === 'block'
      ? blockText(estimates, largest)
      : heavy
        ? heavyText(verdict, largest, engineThreads)
        : `Large junction tree: the largest clique${largestIn(largest)} is ≈ ${sizeText(verdict)}). This calculation may be slow.`;
  return { ...verdict, message: told + aggregationWhy(largest, estimates.simNodeStates) + DD_ADVICE };
}

type Size = Pick<FeasibilityVerdict, 'maxCliqueCells' | 'cliqueMB' | 'heapMaxMB'>;

function blockText({ error }: JunctionTreeEstimates, largest: NetworkTreeEstimate | undefined) {
  const why =
    error || largest?.error || `a junction-tree structure${largestIn(largest)} exceeds what can be allocated`;
  return `This model is too large to calculate — ${why}.`;
}

function heavyText(size: Size, largest: NetworkTreeEstimate | undefined, engineThreads?: number) {
  const { heapMaxMB = 0 } = size;
  const heap = heapMaxMB > 0 ? ` on this machine's ~${Math.round(heapMaxMB)} MB heap` : '';
  const threads =
    engineThreads === 1
      ? ''
      : ' If it does, reducing the engine thread count (Settings) lowers peak memory by running fewer networks at once.';
  return `Heavy Dynamic Discretisation: the largest junction-tree clique${largestIn(largest)} is estimated at ≈ ${sizeText(size)} as one table)${heap}. This is an upper-bound estimate — the calculation may still complete — but it could be slow or run out of memory.${threads}`;
}

/** "60.0M cells (~458 MB", for the caller to end. */
function sizeText({ maxCliqueCells, cliqueMB }: Size) {
  return `${formatCount(maxCliqueCells)} cells (~${Math.round(cliqueMB)} MB`;
}

function largestIn(network: NetworkTreeEstimate | undefined) {
  return network ? ` (largest in “${network.name}”)` : '';
}

/** Why a network's cliques grow: nodes that share parents are joined into one tree. "" when that is not it. */
function aggregationWhy(
  network: NetworkTreeEstimate | undefined,
  simNodeStates = ESTIMATE_SIM_NODE_STATES,
): string {
  const { aggregationRootsSharingParents: roots = 0, aggregationSharedParents: shared = 0 } = network ?? {};
  if (!network || roots < 2 || shared < 1) return '';
  const { name, aggregationRootNames = [], maxCliqueMembers = 0, soloMaxCliqueMembers } = network;
  const named = aggregationRootNames.map((each) => `“${each}”`);
  const names = named.length ? ` (${[...named, ...(roots > named.length ? ['…'] : [])].join(', ')})` : '';
  const solo = soloMaxCliqueMembers || 3;
  const growth =
    maxCliqueMembers > solo
      ? ` the largest such group grows to ${maxCliqueMembers} nodes, where one on its own would need ${solo}.`
      : ' their branches join together.';
  return `\n\nWhy: in “${name}”, ${roots} nodes${names} are each computed from several of the same parents (${shared} shared). Binary factorisation gives each node its own small tree, but because they share parents those trees merge when the junction tree is built —${growth} (Sizes assume ${simNodeStates} states per simulation node — a typical count, not a maximum, so treat them as indicative.)`;
}

const COUNT_UNITS = [
  [1e12, 'T'],
  [1e9, 'B'],
  [1e6, 'M'],
  [1e3, 'K'],
] as const;

/** A count in compact form: "1.2M". */
export function formatCount(count: number): string {
  if (!Number.isFinite(count)) return '∞';
  const unit = COUNT_UNITS.find(([size]) => count >= size);
  if (!unit) return String(Math.round(count));
  return `${(Math.round((count / unit[0]) * 10) / 10).toFixed(1)}${unit[1]}`;
}

function cellsOf({ maxCliqueCells = 0 }: NetworkTreeEstimate) {
  return maxCliqueCells;
}

function megabytes(bytes: number) {
  return bytes / 1024 ** 2;
}
