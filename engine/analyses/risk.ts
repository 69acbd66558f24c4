import type { Distribution } from '../../common/results/distribution';
import type { RiskConfig } from '../../common/routes/analysisRouteTypes';
import {
  type AnalysisRequest,
  calculatedCase,
  type ReadNode,
  readNodes,
  settingsOf,
} from '../calculation/calculatedCase';
import { texts } from '../document/foreignRecords';
import { randomStream } from '../numeric/random';
import { drawShare, drawsQuantile, type SortedDraws, sortDraws } from '../results/sortedDraws';
import type { RouteContext } from '../work/routeContext';
import { isNumeric, numbersOf } from './columns';
import { isExact, lawOfNode } from './nodeLaw';

const ALPHAS = [90, 95, 99, 99.5, 99.9];

/** What the upper tail of each node holds. */
export async function riskReport(request: AnalysisRequest<RiskConfig>, context: RouteContext) {
  const { nodes: names, alphas = ALPHAS } = settingsOf(request);
  const calculated = await calculatedCase(request, context);
  const read = await readNodes(calculated, names, context);
  const levels = texts(alphas)
    .map(Number)
    .filter((alpha) => alpha >= 0 && alpha < 100);
  const numeric = read.nodes.filter(isNumeric);
  return {
    engine: 'tpx',
    nodes: numeric.map((node) => {
      context.stop.check();
      return riskOf(node, levels);
    }),
    reportSummary: {
      networksNotCalculated: read.networksNotCalculated,
      nodesNotCovered: read.notCovered.map(({ name }) => name),
      nodesNotCoveredDetail: read.notCovered.map(({ node, name, reason }) => ({ node, name, reason })),
      nodesSkippedDiscrete: read.nodes.filter((node) => !isNumeric(node)).map(({ name }) => name),
    },
  };
}

function riskOf(node: ReadNode, alphas: number[]) {
  const law = lawOfNode(node);
  const exact = isExact(node);
  const { exactForm, distinctDraws = Infinity } = node.result.summaryStatistics ?? {};
  const effective = exact ? Infinity : Math.min(node.block.effective, distinctDraws);
  const atLevels = (figures: number[]) =>
    Object.fromEntries(alphas.map((alpha, i) => [String(alpha), figures[i]]));
  const errors = exact ? undefined : tailErrors(node, alphas, effective);
  return {
    node: node.node,
    network: node.network,
    name: node.name,
    n: node.block.count,
    mean: law.mean,
    var: atLevels(alphas.map((alpha) => law.quantile(alpha / 100))),
    cvar: atLevels(alphas.map((alpha) => law.tailMean(alpha / 100))),
    ...(errors && { varSe: atLevels(errors.quantile), cvarSe: atLevels(errors.tailMean) }),
    percentiles: percentilesOf(law, effective),
    exceedance: exceedanceOf(law, effective),
    ...(exact && { exact, ...(exactForm && { exactForm }) }),
  };
}

/** Beyond the whole per cents: told where enough draws lie outside. The ends, where finite, close the last tail. */
const OUTER = [0.1, 0.5, 99.1, 99.5, 99.9, 99.95, 99.99];

function percentilesOf({ quantile }: Distribution, effective: number): [number, number][] {
  const reached = OUTER.filter((percent) => (Math.min(percent, 100 - percent) / 100) * effective >= 1);
  const whole = Array.from({ length: 99 }, (_, i) => i + 1);
  const ends = [0, 100].filter((percent) => Number.isFinite(quantile(percent / 100)));
  return [...whole, ...reached, ...ends]
    .sort((a, b) => a - b)
    .map((percent) => [percent, quantile(percent / 100)]);
}

const STEPS = 40;
const TAIL_STEPS = 20;
/** An exact tail is drawn to here. */
const LEAST_SHARE = 1e-4;

/** Even steps through the values, then ever smaller ones into the upper tail. */
function exceedanceOf({ quantile, above }: Distribution, effective: number): [number, number][] {
  const last = Math.max(LEAST_SHARE, Math.min(0.01, 1 / effective));
  const beyond = [
    ...Array.from({ length: STEPS }, (_, i) => 1 - (i + 0.5) / (STEPS + 1)),
    ...Array.from({ length: TAIL_STEPS }, (_, i) => (1 / STEPS) * (last * STEPS) ** (i / (TAIL_STEPS - 1))),
  ];
  const places = beyond.map((share) => quantile(1 - share)).filter(Number.isFinite);
  // Between two heaps of values no share has its place, and the curve must stay level there.
  const [low, high] = [Math.min(...places), Math.max(...places)];
  const between = Array.from({ length: STEPS }, (_, i) => low + ((i + 0.5) / STEPS) * (high - low));
  const all = [...new Set(high > low ? [...places, ...between] : places)].sort((a, b) => a - b);
  return all.map((x) => [x, above(x)]);
}

const SAMPLES = 200;
/** Sets these random numbers apart from all others. */
const TAILS = 104;

/**
 * How much quantiles and tail means would differ from one set of so many draws to the next. Of each set only the shares
 * beyond which its greatest values lie are drawn, level by level, and the mean between two levels.
 */
function tailErrors(node: ReadNode, alphas: number[], effective: number) {
  const draws = sortDraws(numbersOf(node)!, node.block.weights);
  const size = Math.max(2, effective);
  const random = randomStream({ seed: node.model.network, node: node.model.index, purpose: TAILS });
  const momentsBeyond = tailMoments(draws);
  const order = alphas.map((_, i) => i).sort((a, b) => alphas[b] - alphas[a]);
  const quantiles = alphas.map((): number[] => []);
  const tailMeans = alphas.map((): number[] => []);
  for (let sample = 0; sample < SAMPLES; sample++) {
    let [beyond, taken, sum] = [0, 0, 0];
    for (const i of order) {
      const tail = Math.min(size, Math.max(1, (1 - alphas[i] / 100) * size));
      const between = tail - taken;
      if (between > 0) {
        const own = gammaDraw(between, random.normal());
        const rest = gammaDraw(Math.max(0.5, size - tail + 1), random.normal());
        const next = beyond + ((1 - beyond) * own) / (own + rest);
        const [from, to] = [momentsBeyond(beyond), momentsBeyond(next)];
        const share = next - beyond;
        const mean = (to[0] - from[0]) / share;
        const variance = Math.max(0, (to[1] - from[1]) / share - mean * mean);
        sum += between * mean + Math.sqrt(between * variance) * random.normal();
        beyond = next;
        taken = tail;
      }
      quantiles[i].push(drawsQuantile(draws, 1 - beyond, node.type === 'IntegerInterval'));
      tailMeans[i].push(sum / tail);
    }
  }
  return { quantile: quantiles.map(deviation), tailMean: tailMeans.map(deviation) };
}

/** A number of the Gamma law with this shape, from a standard normal one. */
function gammaDraw(shape: number, normal: number) {
  const root = 1 - 1 / (9 * shape) + normal / (3 * Math.sqrt(shape));
  return shape * Math.max(1e-3, root) ** 3;
}

/** The sums of values and of their squares over the greatest ones that make a share of all. */
function tailMoments(draws: SortedDraws): (share: number) => [sum: number, squares: number] {
  const { values, upTo } = draws;
  const count = values.length;
  const sums = new Float64Array(count + 1);
  const squares = new Float64Array(count + 1);
  for (let i = count - 1; i >= 0; i--) {
    const share = drawShare(draws, i);
    sums[i] = sums[i + 1] + share * values[i];
    squares[i] = squares[i + 1] + share * values[i] * values[i];
  }
  const beyond = (i: number) => (i === 0 ? 1 : 1 - (upTo ? upTo[i - 1] : i / count));
  return (share) => {
    // The last value that lies wholly among them, then a part of the one before.
    let low = 0;
    let high = count;
    while (low < high) {
      const half = (low + high) >> 1;
      if (beyond(half) <= share) high = half;
      else low = half + 1;
    }
    const part = low > 0 ? share - beyond(low) : 0;
    const value = low > 0 ? values[low - 1] : 0;
    return [sums[low] + part * value, squares[low] + part * value * value];
  };
}

function deviation(values: number[]) {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  return Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / (values.length - 1));
}
