import type { Stop } from '../work/stop';

export interface OrderOptions {
  seed?: number;
  /** Tries for each part of the network, at most. */
  tries?: number;
  /** Steps of search that one clique cell is worth. */
  share?: number;
  stop?: Stop;
}

export interface EliminationOrder {
  order: number[];
  /** Sum of the cells of the cliques that arise. */
  cells: number;
  tries: number;
}

/** The graph as rows of bits, which one elimination uses up. */
interface Graph {
  count: number;
  words: number;
  rows: Uint32Array;
  sizes: Float64Array;
}

/**
 * An order in which to sum the variables out that keeps the tables small. Variables whose neighbours are all
 * linked go first; the rest is searched greedily in several ways and with chance, for as long as the search
 * costs less than the calculation that it shortens. Work is counted, not timed: equal input, equal order.
 * Simplicial nodes first, then min-fill, plain and weighted (Koller and Friedman, 2009), with random ties on restarts.
 */
export function eliminationOrder(
  sizes: ArrayLike<number>,
  domains: readonly (readonly number[])[],
  { seed = 1, tries = 64, share = SEARCH_SHARE, stop }: OrderOptions = {},
): EliminationOrder {
  const variables = [...new Set(domains.flat())].sort((a, b) => a - b);
  const graph = graphOf(sizes, variables, domains);
  const easy = search(graph, { freeOnly: true, stop });
  const order = easy.order.map((node) => variables[node]);
  if (order.length === variables.length) return { order, cells: easy.cells, tries: 1 };

  let cells = easy.cells;
  let most = 1;
  for (const members of parts(graph, easy.order)) {
    const core = within(graph, members);
    const found = bestSearch(core, { seed, tries, share, stop });
    for (const node of found.order) order.push(variables[members[node]]);
    cells += found.cells;
    most = Math.max(most, found.tries);
  }
  return { order, cells, tries: most };
}

function bestSearch(
  graph: Graph,
  { seed, tries, share, stop }: Required<Omit<OrderOptions, 'stop'>> & OrderOptions,
) {
  const random = generator(seed);
  let best = search(graph, { ...MANNERS[0], stop });
  let { work } = best;
  let tried = 1;
  const goesOn = () => tried < MANNERS.length || best.cells < HOPELESS_CELLS;
  while (tried < tries && work < share * best.cells && goesOn()) {
    stop?.check();
    const manner = MANNERS[tried % MANNERS.length];
    const found = search(graph, {
      ...manner,
      random: tried < MANNERS.length ? undefined : random,
      limit: best.cells,
      stop,
    });
    tried++;
    work += found.work;
    if (found.cells < best.cells) best = found;
  }
  return { ...best, tries: tried };
}

/** Steps of search that one clique cell is worth. */
const SEARCH_SHARE = 0.1;
/** No luck brings so many cells down to what fits into memory. */
const HOPELESS_CELLS = 1e12;

/** How the next variable is chosen: by the links that its neighbours miss. */
interface Manner {
  /** A missing link counts by the states of its ends, to this power. */
  power: number;
  /** How much the size of the clique counts beside. */
  size: number;
}

/** No manner is best for all networks; each of these is near the best for some. */
const MANNERS: Manner[] = [
  { power: 0.5, size: 0 },
  { power: 0, size: 0.3 },
  { power: 1, size: 0 },
  { power: 0, size: 0 },
];

interface Search {
  order: number[];
  cells: number;
  work: number;
}

interface SearchOptions extends Partial<Manner> {
  /** Only eliminate what costs no new link. */
  freeOnly?: boolean;
  random?: () => number;
  /** Give up when the cells exceed this. */
  limit?: number;
  stop?: Stop;
}

function search(graph: Graph, options: SearchOptions): Search {
  const { freeOnly = false, power = 0, size = 0, random, limit = Infinity, stop } = options;
  const { count, words, sizes } = graph;
  const rows = graph.rows.slice();
  const weights = Float64Array.from(sizes, (states) => states ** power);
  const logs = Float64Array.from(sizes, Math.log2);
  const missing = new Float64Array(count);
  const clique = new Float64Array(count);
  /** By which the next is chosen; -1: to be computed again. */
  const price = new Float64Array(count).fill(-1);
  /** Nodes that remain, and where each stands among them. */
  const left = Int32Array.from(price, (_, node) => node);
  const place = left.slice();
  /** Nodes whose neighbours are all linked. */
  const free: number[] = [];
  const neighbours = new Int32Array(count);
  const order: number[] = [];
  let remaining = count;
  let work = 0;
  let cells = 0;

  /** Weights of the nodes that are linked to a but not to b, b itself left out. */
  const apart = (a: number, b: number) => {
    let sum = 0;
    work += words;
    for (let w = 0; w < words; w++) {
      let bits = rows[a * words + w] & ~rows[b * words + w];
      if (w === b >>> 5) bits &= ~(1 << (b & 31));
      while (bits) {
        const bit = 31 - Math.clz32(bits & -bits);
        sum += weights[w * 32 + bit];
        bits &= bits - 1;
        work++;
      }
    }
    return sum;
  };

  const list = (node: number) => {
    let degree = 0;
    for (let w = 0; w < words; w++) {
      let bits = rows[node * words + w];
      while (bits) {
        neighbours[degree++] = w * 32 + 31 - Math.clz32(bits & -bits);
        bits &= bits - 1;
      }
    }
    work += words + degree;
    return degree;
  };

  const link = (a: number, b: number) => {
    for (let w = 0; w < words; w++) {
      let bits = rows[a * words + w] & rows[b * words + w];
      while (bits) {
        const node = w * 32 + 31 - Math.clz32(bits & -bits);
        bits &= bits - 1;
        price[node] = -1;
        missing[node] -= weights[a] * weights[b];
        if (missing[node] < 0.5) free.push(node);
      }
    }
    missing[a] += weights[b] * apart(a, b);
    missing[b] += weights[a] * apart(b, a);
    clique[a] += logs[b];
    clique[b] += logs[a];
    rows[a * words + (b >>> 5)] |= 1 << (b & 31);
    rows[b * words + (a >>> 5)] |= 1 << (a & 31);
  };

  for (let node = 0; node < count; node++) {
    const degree = list(node);
    clique[node] = logs[node];
    for (let i = 0; i < degree; i++) {
      clique[node] += logs[neighbours[i]];
      missing[node] += (weights[neighbours[i]] * apart(node, neighbours[i])) / 2;
    }
  }

  for (let node = 0; node < count; node++) if (missing[node] < 0.5) free.push(node);

  const cheapest = () => {
    let found = -1;
    let least = Infinity;
    let second = Infinity;
    work += remaining;
    for (let i = 0; i < remaining; i++) {
      const node = left[i];
      if (price[node] < 0) price[node] = missing[node] * (size === 0 ? 1 : 2 ** (size * clique[node]));
      if (price[node] > least) continue;
      const tie = random ? random() : clique[node];
      if (price[node] === least && tie >= second) continue;
      found = node;
      least = price[node];
      second = tie;
    }
    return found;
  };

  while (remaining > 0) {
    stop?.check();
    const isFree = free.length > 0;
    if (!isFree && freeOnly) break;
    const node = isFree ? free.pop()! : cheapest();
    if (place[node] < 0) continue;
    left[place[node]] = left[--remaining];
    place[left[remaining]] = place[node];
    place[node] = -1;
    order.push(node);
    cells += 2 ** clique[node];
    if (cells > limit) break;
    const degree = list(node);
    for (let i = 0; i < degree && !isFree; i++) {
      const a = neighbours[i];
      for (let j = i + 1; j < degree; j++) {
        const b = neighbours[j];
        if (!((rows[a * words + (b >>> 5)] >>> (b & 31)) & 1)) link(a, b);
      }
    }
    for (let i = 0; i < degree; i++) {
      const other = neighbours[i];
      if (missing[other] >= 0.5) {
        missing[other] -= weights[node] * apart(other, node);
        if (missing[other] < 0.5) free.push(other);
      }
      clique[other] -= logs[node];
      price[other] = -1;
      rows[other * words + (node >>> 5)] &= ~(1 << (node & 31));
    }
  }
  return { order, cells, work };
}

function graphOf(
  sizes: ArrayLike<number>,
  variables: number[],
  domains: readonly (readonly number[])[],
): Graph {
  const count = variables.length;
  const words = Math.ceil(count / 32);
  const rows = new Uint32Array(count * words);
  const place = new Map(variables.map((variable, i) => [variable, i]));
  for (const domain of domains) {
    const nodes = domain.map((variable) => place.get(variable)!);
    for (const a of nodes) {
      for (const b of nodes) if (a !== b) rows[a * words + (b >>> 5)] |= 1 << (b & 31);
    }
  }
  return { count, words, rows, sizes: Float64Array.from(variables, (variable) => sizes[variable]) };
}

/** The connected parts of what is left when some nodes are gone. Those were simplicial, so no link has to be added. */
function parts({ count, words, rows }: Graph, done: number[]): number[][] {
  const seen = new Uint8Array(count);
  for (const node of done) seen[node] = 1;
  const found: number[][] = [];
  for (let start = 0; start < count; start++) {
    if (seen[start]) continue;
    const members = [start];
    seen[start] = 1;
    for (const node of members) {
      for (let w = 0; w < words; w++) {
        for (let bits = rows[node * words + w]; bits; bits &= bits - 1) {
          const other = w * 32 + 31 - Math.clz32(bits & -bits);
          if (!seen[other]) members.push(other);
          seen[other] = 1;
        }
      }
    }
    found.push(members);
  }
  return found;
}

function within({ words, rows, sizes }: Graph, members: number[]): Graph {
  const count = members.length;
  const few = Math.ceil(count / 32);
  const place = new Map(members.map((node, i) => [node, i]));
  const links = new Uint32Array(count * few);
  members.forEach((node, a) => {
    for (let w = 0; w < words; w++) {
      for (let bits = rows[node * words + w]; bits; bits &= bits - 1) {
        const b = place.get(w * 32 + 31 - Math.clz32(bits & -bits));
        if (b !== undefined) links[a * few + (b >>> 5)] |= 1 << (b & 31);
      }
    }
  });
  return { count, words: few, rows: links, sizes: Float64Array.from(members, (node) => sizes[node]) };
}

function generator(seed: number) {
  let state = (seed ^ 0x9e3779b9) | 0 || 1;
  return () => {
    state ^= state << 13;
    state ^= state >>> 17;
    state ^= state << 5;
    return (state >>> 0) / 2 ** 32;
  };
}
