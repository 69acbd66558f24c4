/*
 * Tells for pairs of nodes how strongly they depend on one another, by correlation and by shared
 * information. What can be known exactly is taken first, from independence, joint tables or a
 * linear law; the remaining pairs of a block are then measured from its draws in tasks spread over
 * workers. The cells are filled in place, so the exact step has to run before the sampled one,
 * which picks its pairs by the missing `exact`. Pairs across blocks get figures only when the
 * blocks are unrelated.
 */
import type { DependencyConfig } from '../../common/routes/analysisRouteTypes';
import type {
  Association,
  DependencyCell,
  DependencyEstimate,
  DependencyReport,
} from '../../common/routes/pairReportTypes';
import {
  type AnalysisRequest,
  type Block,
  type CalculatedCase,
  calculatedCase,
  FROM_EXACT_LAW,
  type ReadNode,
  readNodes,
  settingsOf,
} from '../calculation/caseForAnalyses';
import { related } from '../calculation/feeds';
import { stateNumbers } from '../expressions/stateNumbers';
import { entropy, normalInformation, tableInformation } from '../numeric/information';
import type { RouteContext } from '../work/routeContext';
import { spread } from '../work/spread';
import { type Correlations, informationFigures, type PairFigures } from './dependencyPairs';
import { type ExactJoints, exactJoints } from './exactJoints';
import { drawnOnLine, numbersOf, scaleOf } from './nodeColumns';
import { hasComputedLaw } from './nodeLaw';
import { informationWith, type OwnStates, ownStates, withoutStates } from './ownStates';

/**
 * `a` and `b` are places in the list of nodes. The figures are optional because later steps fill
 * them in, and a pair of related but separate blocks keeps none.
 */
type Cell = Pick<
  DependencyCell,
  'a' | 'b' | 'sameBlock' | 'exact' | 'pearsonExact' | 'independent' | 'sampledFromExactLaw'
> &
  Partial<PairFigures>;

/** A report that takes no longer is given at once. */
const AT_ONCE_SECONDS = 2;
/** What a pair takes, on one thread. */
const SECONDS_PER_DRAW = 6e-9;
const SECONDS_PER_PAIR = 3e-4;

/** How strongly each pair of nodes depends on one another. */
export async function dependencyReport(
  request: AnalysisRequest<DependencyConfig>,
  context: RouteContext,
): Promise<DependencyReport | DependencyEstimate> {
  const { nodes: names, estimate } = settingsOf(request);
  const calculated = await calculatedCase(request, context);
  const read = await readNodes(calculated, names, context);
  const { nodes } = read;
  // Each pair occurs once, with `a` below `b`: three nodes give (0, 1), (0, 2) and (1, 2).
  const cells = nodes.flatMap((_, a) => nodes.slice(a + 1).map((_, i) => ({ a, b: a + 1 + i })));
  const { length: pairs } = cells;
  const particles = Math.max(...nodes.map(({ block }) => block.count));
  // With 4950 pairs and 100000 particles a pair takes 3e-4 + 6e-4 seconds, so 4.5 seconds on one
  // thread and 1.1 on four. Only the first would be answered by an estimate, and only if the
  // request asks for one.
  const seconds = (pairs * (SECONDS_PER_PAIR + particles * SECONDS_PER_DRAW)) / context.threads;
  if (estimate && seconds > AT_ONCE_SECONDS) return { estimate: { seconds, pairs, particles } };
  return {
    nodes: nodes.map((node) => ({
      node: node.node,
      network: node.network,
      name: node.name,
      type: scaleOf(node),
      exactMarginal: node.result.summaryStatistics?.exact,
    })),
    cells: await pairCells(calculated, nodes, cells, context),
    reportSummary: {
      networksNotCalculated: read.networksNotCalculated,
      nodesNotCoveredDetail: read.notCovered.map(({ node, name, reason }) => ({ node, name, reason })),
    },
  };
}

/** What the calculation tells of each pair, which names its nodes by their places. */
export async function pairCells(
  calculated: CalculatedCase,
  nodes: ReadNode[],
  pairs: readonly Pick<Cell, 'a' | 'b'>[],
  context: RouteContext,
): Promise<Cell[]> {
  const cells = pairs.map(({ a, b }): Cell => {
    const [one, other] = [nodes[a].block, nodes[b].block];
    const sameBlock = one.key === other.key;
    // Both blocks need an address before independence is claimed; without one the pair is left
    // open.
    const isApart = one.address && other.address && !related(calculated.model, one.address, other.address);
    return { a, b, sameBlock, ...(!sameBlock && isApart && independentFigures(nodes[a], nodes[b])) };
  });
  // Nodes of one block share its key, so the map leaves one turn for each block.
  const blocks = new Map(nodes.map(({ block }) => [block.key, block]));
  for (const block of blocks.values()) {
    const own = cells.filter(({ a, sameBlock }) => sameBlock && nodes[a].block.key === block.key);
    if (!own.length) continue;
    addExact(nodes, own, await exactJoints(calculated, block.address, context), context);
    await addSampled(
      nodes,
      own.filter(({ exact }) => !exact),
      block,
      context,
    );
  }
  if (!calculated.sample) return cells;
  // Marks the pairs that were left to the draws although both nodes have a computed law. It has to
  // wait until `exact` is settled for all blocks.
  const fromLaw = ({ a, b, sameBlock, exact }: Cell) =>
    sameBlock && !exact && hasComputedLaw(nodes[a]) && hasComputedLaw(nodes[b]);
  return cells.map((cell) => (fromLaw(cell) ? { ...cell, ...FROM_EXACT_LAW } : cell));
}

/**
 * Pairs are grouped by their first node, so that one call fetches its tables with all its
 * partners. Pairs that get no `exact` here are left for addSampled.
 */
function addExact(nodes: ReadNode[], cells: Cell[], exact: ExactJoints, { stop }: RouteContext) {
  for (const a of new Set(cells.map((cell) => cell.a))) {
    stop.check();
    const own = cells.filter((cell) => cell.a === a);
    const others = own.map(({ b }) => nodes[b]);
    const tables = exact.tables(nodes[a], others);
    own.forEach((cell, i) => {
      // Without its table, a pair that `moves` can still be told by independence or by the linear
      // law in exactFigures.
      const table = exact.moves(nodes[a], others[i]) ? undefined : tables[i];
      Object.assign(cell, exactFigures(nodes[a], others[i], table, exact));
    });
  }
}

export type ExactFigures = Pick<Cell, 'exact' | 'pearsonExact' | 'independent'> & Partial<PairFigures>;

/** What is known exactly of a pair of one block. */
export function exactFigures(
  a: ReadNode,
  b: ReadNode,
  table: Float64Array | undefined,
  exact: ExactJoints,
): ExactFigures {
  // The order matters: independence settles everything, a table gives all figures, and a linear
  // law may give the correlation alone. An empty answer sends the pair to the draws.
  if (exact.independent(a, b)) return independentFigures(a, b);
  if (table) {
    // The table runs row by row over the states of `a`, so the row length is the number of states
    // of `b`.
    const found = tableInformation(table, b.model.states!.labels.length);
    return { ...tableCorrelations(a, b, table), ...informationFigures(found, false), exact: true };
  }
  const law = exact.linear([a, b]);
  // Written as a negation so that a variance of NaN is turned away as well as zero, before the
  // division.
  if (!law || !(law.covariance[0][0] > 0 && law.covariance[1][1] > 0)) return {};
  const pearson = law.covariance[0][1] / Math.sqrt(law.covariance[0][0] * law.covariance[1][1]);
  // Covariances fix Pearson's correlation whatever the law, but not the ranks or the information.
  // Without `exact` the pair is still drawn, and addSampled keeps this correlation.
  if (!law.normal) return { pearson, pearsonExact: true };
  const bits = normalInformation(pearson);
  // For two normal variables the rank correlation follows from Pearson's: 0.5 gives about 0.483,
  // and 1 gives 1.
  return {
    pearson,
    spearman: (6 / Math.PI) * Math.asin(pearson / 2),
    ...informationFigures({ bits, error: 0, entropies: [0, 0] }, true),
    exact: true,
  };
}

function independentFigures(a: ReadNode, b: ReadNode): ExactFigures {
  // Labelled nodes have no numbers to correlate, so such a pair gets only its zero information.
  const none = scaleOf(a) !== 'labelled' && scaleOf(b) !== 'labelled' && { pearson: 0, spearman: 0 };
  return { ...none, mi: 0, normalisedMi: 0, exact: true, independent: true };
}

/** Of the numbers that stand for states, and of their ranks. */
function tableCorrelations(a: ReadNode, b: ReadNode, table: Float64Array): Correlations {
  const [first, second] = [a, b].map(({ model }) => stateNumbers(model));
  if (!first || !second) return {};
  const rows = new Float64Array(first.length);
  const columns = new Float64Array(second.length);
  // With three columns, cell 7 lies in row 2 and column 1. The sums are the shares of each node
  // alone.
  table.forEach((share, cell) => {
    rows[Math.floor(cell / columns.length)] += share;
    columns[cell % columns.length] += share;
  });
  const correlation = (x: Float64Array, y: Float64Array) => {
    const centred = (values: Float64Array, shares: Float64Array) => {
      const mean = values.reduce((sum, value, i) => sum + value * shares[i], 0);
      return values.map((value) => value - mean);
    };
    const [u, v] = [centred(x, rows), centred(y, columns)];
    const squares = (values: Float64Array, shares: Float64Array) =>
      values.reduce((sum, value, i) => sum + value * value * shares[i], 0);
    const products = table.reduce(
      (sum, share, cell) => sum + share * u[Math.floor(cell / columns.length)] * v[cell % columns.length],
      0,
    );
    const size = squares(u, rows) * squares(v, columns);
    // A node whose whole share lies on one number has no spread, and its correlation is undefined
    // rather than zero.
    return size > 0 ? products / Math.sqrt(size) : undefined;
  };
  // A state's rank is the middle of its stretch of the cumulative shares: 0.2, 0.5 and 0.3 give
  // 0.1, 0.45 and 0.85. The draws rank equal values in the same way.
  const ranks = (shares: Float64Array) => {
    let below = 0;
    return shares.map((share) => {
      below += share;
      return below - share / 2;
    });
  };
  return { pearson: correlation(first, second), spearman: correlation(ranks(rows), ranks(columns)) };
}

const PAIRS_PER_TASK = 200;

async function addSampled(nodes: ReadNode[], cells: Cell[], block: Block, context: RouteContext) {
  if (!cells.length) return;
  const { address: _, ...plain } = block;
  const used = [...new Set(cells.flatMap(({ a, b }) => [a, b]))];
  // Partners are gathered from both sides, since a node may be first in one pair and second in
  // another.
  const partnersOf = (place: number) =>
    cells.flatMap(({ a, b }) => (a === place ? nodes[b] : b === place ? nodes[a] : []));
  const states = await ownStates(
    used.map((place) => ({ input: nodes[place], targets: partnersOf(place) })),
    context,
  );
  // Each node is an input of its own, so after flattening a column stands at the same position as
  // its node in `used`. States set aside here come back into the information through
  // withSeldomStates.
  const inputs = used.map((place) => {
    const node = nodes[place];
    const [own] = states.get(node)?.values() ?? [];
    const drawn = drawnOnLine(own ? withoutStates(node, own) : node);
    return [{ node: { drawn, type: node.type, block: plain }, numbers: numbersOf(node) }];
  });
  const columns = (await spread(context, 'dependencyColumns', inputs)).flat();
  const positions = new Map(used.map((place, i) => [place, i]));
  const tasks = Array.from({ length: Math.ceil(cells.length / PAIRS_PER_TASK) }, (_, i) =>
    cells.slice(i * PAIRS_PER_TASK, (i + 1) * PAIRS_PER_TASK),
  );
  // A task carries only the columns its pairs need, and the pairs are renumbered to match: for (2,
  // 5) and (5, 7) the columns are 2, 5, 7 and the pairs become (0, 1) and (1, 2).
  const found = await spread(
    context,
    'dependencyPairs',
    tasks.map((own) => {
      const places = [...new Set(own.flatMap(({ a, b }) => [a, b]))];
      return {
        columns: places.map((place) => columns[positions.get(place)!]),
        block: plain,
        pairs: own.map(({ a, b }): [number, number] => [places.indexOf(a), places.indexOf(b)]),
      };
    }),
  );
  // Tasks are consecutive slices of the cells, so the flattened answers line up with them by
  // index.
  found.flat().forEach((figures, i) => {
    // The exact correlation is read before the assignment overwrites it, then put back without a
    // standard error.
    const { a, b, pearson, pearsonExact } = cells[i];
    const told = withSeldomStates(nodes[a], nodes[b], figures, states);
    Object.assign(cells[i], told, pearsonExact ? { pearson } : errorOf(figures, block));
  });
}

/** The figures of a pair with what its seldom states tell, which hardly a draw shows. */
function withSeldomStates(a: ReadNode, b: ReadNode, figures: PairFigures, states: OwnStates): PairFigures {
  // The states may be kept under either node of the pair, so both directions are tried.
  const [input, other] = states.get(a)?.get(b) ? [a, b] : [b, a];
  const own = states.get(input)?.get(other);
  if (!own) return figures;
  // These stay in the order of `a` and `b` even if the input is `b`. Infinity stands for a node
  // told in numbers.
  const entropies = [a, b].map(({ drawn, result }) =>
    drawn.states && !drawn.numbers ? entropy(result.resultValues.map(({ value }) => value)) : Infinity,
  );
  const bits = informationWith(other, own, figures.mi);
  return {
    ...figures,
    ...informationFigures(
      { bits, error: 0, entropies: [entropies[0], entropies[1]] },
      entropies.every((each) => each === Infinity),
    ),
  };
}

/**
 * A correlation of 0.6 with 101 effective draws gives 0.64 / 10 = 0.064. The floor of 1 prevents a
 * division by zero for very few draws, and the `false` for an undefined correlation adds nothing
 * when assigned.
 */
export function errorOf(
  { pearson }: Correlations,
  { effective }: Pick<Block, 'effective'>,
): Pick<Association, 'pearsonSe'> | false {
  return (
    pearson !== undefined && { pearsonSe: (1 - pearson * pearson) / Math.sqrt(Math.max(1, effective - 1)) }
  );
}
