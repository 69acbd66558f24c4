/*
 * Reports on a pair of nodes in the form that their types call for: contours or points for two
 * numbers, boxes for a number by state, a heatmap for two sets of states. The request is checked
 * and the nodes are read before exact results are looked up for the block they share. Exact
 * figures are used where there are any, and the draws fill in for the rest.
 */
import type { BivariateConfig } from '../../common/routes/analysisRouteTypes';
import type { BivariateReport, BoxGroup, PairPoint } from '../../common/routes/pairReportTypes';
import {
  type AnalysisRequest,
  calculatedCase,
  FROM_EXACT_LAW,
  type ReadNode,
  readNodes,
  requireAll,
  requireOneBlock,
  settingsOf,
} from '../calculation/caseForAnalyses';
import { lawOf } from '../results/calculatedNode';
import { drawsDistribution, sortDraws } from '../results/sortedDraws';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { type ExactFigures, errorOf, exactFigures } from './dependency';
import { correlations, dependencyColumns, pairMoments } from './dependencyPairs';
import { type ExactJoints, exactJoints, type LinearLaw } from './exactJoints';
import { countedTable, isNumeric, numbersOf } from './nodeColumns';
import { named } from './nodeLaw';
import { effectiveDraws } from './sweep';

/** How two nodes go together, drawn as their types allow. */
export async function bivariateReport(
  request: AnalysisRequest<BivariateConfig>,
  context: RouteContext,
): Promise<BivariateReport> {
  const { nodes: names } = settingsOf(request);
  // The count is checked before the case is fetched, so a wrong request costs no work.
  if (names?.length !== 2) throw new Refusal('Choose two nodes.');
  const calculated = await calculatedCase(request, context);
  const nodes = requireAll(await readNodes(calculated, names, context), calculated);
  if (nodes.length !== 2) throw new Refusal('One of the two nodes is not in the model.');
  // Both nodes must come from the same block, since a draw of one says something about the other
  // only if they were drawn together. After this the block of either node stands for both.
  requireOneBlock(nodes);
  const exact = await exactJoints(calculated, nodes[0].block.address, context);
  const numeric = nodes.filter(isNumeric);
  const report =
    numeric.length === 2
      ? numbersReport(nodes, exact, context)
      : numeric.length
        ? boxReport(nodes.find((node) => !isNumeric(node))!, numeric[0])
        : statesReport(nodes, exact);
  return { ...report, ...(calculated.sample && FROM_EXACT_LAW) };
}

function namesOf([x, y]: ReadNode[]) {
  return { x: named(x), y: named(y) };
}

function numbersReport(nodes: ReadNode[], exact: ExactJoints, context: RouteContext): BivariateReport {
  const law = exact.linear(nodes);
  const figures = exactFigures(nodes[0], nodes[1], undefined, exact);
  const { pearson, spearman } = figures;
  const regression = exactRegression(nodes, figures, law);
  // At a correlation of 1 or -1 the ellipses collapse into a line, so such a pair is shown as
  // points. An unknown correlation counts as 1 and goes the same way.
  if (law?.normal && Math.abs(pearson ?? 1) < 1 - 1e-9) {
    return {
      kind: 'contour',
      ...namesOf(nodes),
      contours: contoursOf(law),
      regression,
      pearson,
      spearman,
      exact: true,
    };
  }
  const [x, y] = nodes.map((node) => numbersOf(node)!);
  const { block } = nodes[0];
  const sampled = pairMoments(x, y, block.weights);
  const [first, second] = dependencyColumns(
    nodes.map((node, i) => ({ node, numbers: [x, y][i] })),
    context,
  );
  const found = correlations(first, second, block.weights);
  return {
    kind: 'scatter',
    ...namesOf(nodes),
    points: pointsOf(x, y, block),
    regression: regression ?? {
      slope: sampled.slope,
      intercept: sampled.means[1] - sampled.slope * sampled.means[0],
    },
    // What the dependency matrix shows of the pair.
    pearson: pearson ?? found.pearson,
    spearman: spearman ?? found.spearman,
    ...(pearson === undefined && errorOf(found, block)),
    exact: figures.exact,
    independent: figures.independent,
  };
}

/** The line that the draws would show if there were no end of them. */
function exactRegression([, y]: ReadNode[], { independent, pearson }: ExactFigures, law?: LinearLaw) {
  if (independent) {
    const { mean } = lawOf(y);
    // Some distributions have no finite mean. Without a line from here the caller fits one to the
    // draws.
    return Number.isFinite(mean) ? { slope: 0, intercept: mean } : undefined;
  }
  if (!law || pearson === undefined) return undefined;
  // The least squares slope of y on x. With a covariance of 12, a variance of 4 and means 10 and
  // 30 it is 3, and the intercept 30 - 3 · 10 = 0.
  const slope = law.covariance[0][1] / law.covariance[0][0];
  return { slope, intercept: law.means[1] - slope * law.means[0] };
}

const LEVELS = [0.5, 0.8, 0.95];
const CORNERS = 72;

/** Ellipses that hold these shares of a normal pair, the innermost first. */
function contoursOf({ means, covariance: [[own, both], [, other]] }: LinearLaw) {
  // Writes y as a part that follows x and an independent rest. For variances 4 and 100 and
  // covariance 12 the factor is 12/2 = 6 and the rest √(100 - 36) = 8.
  const factor = both / Math.sqrt(own);
  // Rounding can push the difference slightly below zero for strongly correlated pairs, and the
  // root would then be NaN.
  const rest = Math.sqrt(Math.max(0, other - factor * factor));
  return LEVELS.map((level) => {
    // For two independent standard normal values, the circle of radius r holds a share of 1 -
    // exp(-r²/2). Solved for r, the level 0.5 gives 1.18 and 0.95 gives 2.45.
    const radius = Math.sqrt(-2 * Math.log(1 - level));
    const points = Array.from({ length: CORNERS }, (_, i): PairPoint => {
      // The corners are 5 degrees apart and the first is not repeated at the end, so whoever draws
      // the ellipse has to close it.
      const angle = (2 * Math.PI * i) / CORNERS;
      const [u, v] = [radius * Math.cos(angle), radius * Math.sin(angle)];
      return [means[0] + Math.sqrt(own) * u, means[1] + factor * u + rest * v];
    });
    return { level, points };
  });
}

const MOST_POINTS = 2000;

/** Some draws of equal weight. */
function pointsOf(x: Float64Array, y: Float64Array, { count, index }: ReadNode['block']) {
  const size = Math.min(count, MOST_POINTS);
  return Array.from({ length: size }, (_, i): PairPoint => {
    // Spreads the picks evenly over all draws: of 40,000 it takes 0, 20, 40 and so on. With 2,000
    // or fewer it takes each one once.
    const draw = Math.floor((i * count) / size);
    // With an index, a draw is a reference to a position in the columns, and one position can be
    // referred to more than once.
    const position = index ? index[draw] : draw;
    // Points that are not finite are dropped afterwards and not replaced, so fewer than the chosen
    // number can come back.
    return [x[position], y[position]];
  }).filter((point) => point.every(Number.isFinite));
}

function boxReport(states: ReadNode, numbers: ReadNode): BivariateReport {
  const { weights } = states.block;
  const values = numbersOf(numbers)!;
  const whole = numbers.type === 'IntegerInterval';
  const { column, states: labels } = states.drawn;
  const draws = effectiveDraws(column, labels!.length, states.block);
  const groups = labels!.flatMap((state, place): BoxGroup[] => {
    // Draws of weight zero are ruled out by the findings. Left in, they could still set the
    // minimum or maximum of a box.
    const positions = Array.from(column.keys()).filter(
      (i) => column[i] === place && (!weights || weights[i] > 0),
    );
    const own = sortDraws(
      Float64Array.from(positions, (i) => values[i]),
      weights && Float64Array.from(positions, (i) => weights[i]),
    );
    // A state that no draw supports gets no box, so there can be fewer groups than states.
    if (!own.values.length || !draws[place]) return [];
    const { mean, quantile } = drawsDistribution(own, whole);
    const [min, q1, median, q3, max] = [0, 0.25, 0.5, 0.75, 1].map(quantile);
    // The count is the effective number of draws, which uneven weights make smaller than the
    // number of values in the group.
    return [{ state, min, q1, median, q3, max, mean, count: Math.round(draws[place]) }];
  });
  return { kind: 'box', ...namesOf([states, numbers]), groups };
}

function statesReport(nodes: ReadNode[], exact: ExactJoints): BivariateReport {
  const [x, y] = nodes;
  const [xStates, yStates] = nodes.map(({ drawn }) => drawn.states!);
  const [computed] = exact.tables(x, [y]);
  const parts = ({ drawn }: ReadNode) => ({
    of: Int16Array.from(drawn.column),
    parts: drawn.states!.map((label) => ({ label })),
  });
  // Without a computed table the weighted draws are counted into one of the same layout.
  const table = computed ?? countedTable(parts(x), parts(y), x.block.weights);
  const sum = table.reduce((a, b) => a + b, 0);
  // The table is flat, with the states of y running fastest: for three of them, the row of the
  // second state of x is made of entries 3 to 5. Dividing by the sum makes the shares add up to 1,
  // whatever the weights add up to.
  const joint = xStates.map((_, i) =>
    Array.from(table.subarray(i * yStates.length, (i + 1) * yStates.length), (share) => share / sum),
  );
  // For a counted table exact is undefined rather than false.
  return { kind: 'heatmap', ...namesOf(nodes), xStates, yStates, joint, exact: computed && true };
}
