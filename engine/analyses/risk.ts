import type { Distribution } from '../../common/results/distribution';
import { percentileGrid } from '../../common/results/percentileGrid';
import { gridValueAt, linearQuantile } from '../../common/results/percentileReading';
import type { RiskConfig } from '../../common/routes/analysisRouteTypes';
import type { RiskAnswer, RiskNodeFigures } from '../../common/routes/riskReportTypes';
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
export async function riskReport(
  request: AnalysisRequest<RiskConfig>,
  context: RouteContext,
): Promise<RiskAnswer> {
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

function riskOf(node: ReadNode, alphas: number[]): RiskNodeFigures {
  const law = lawOfNode(node);
  const exact = isExact(node);
  const { exactForm, distinctDraws = Infinity } = node.result.summaryStatistics ?? {};
  const effective = exact ? Infinity : Math.min(node.block.effective, distinctDraws);
  const atLevels = (figures: number[]) =>
    Object.fromEntries(alphas.map((level, i) => [String(level), figures[i]]));
  const errors = exact ? undefined : withReadErrors(node, alphas, effective);
  return {
    node: node.node,
    network: node.network,
    name: node.name,
    n: node.block.count,
    mean: law.mean,
    var: atLevels(alphas.map((alpha) => law.quantile(alpha / 100))),
    cvar: atLevels(alphas.map((alpha) => law.tailMean(alpha / 100))),
    varSe: errors && atLevels(errors.quantile),
    cvarSe: errors && atLevels(errors.tailMean),
    percentiles: percentilesOf(law, effective),
    exceedance: exceedanceOf(law, effective),
    exact: exact || undefined,
    exactForm: exact ? exactForm : undefined,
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

/** With what comes from numbers that the node's network has read: all there is where its law is known given these. */
function withReadErrors(node: ReadNode, alphas: number[], effective: number): TailErrors {
  const { exactForm, percentileReadErrors = {} } = node.result.summaryStatistics ?? {};
  const none = alphas.map(() => 0);
  const own = exactForm ? { quantile: none, tailMean: none } : tailErrors(node, alphas, effective);
  const read = percentileGrid({ percentiles: percentileReadErrors });
  if (!read.length) return own;
  const errorAt = (percent: number) => gridValueAt(read, percent);
  const errorBeyond = (alpha: number) => {
    const places = Array.from({ length: STEPS }, (_, i) => alpha + ((100 - alpha) * (i + 0.5)) / STEPS);
    return places.reduce((sum, percent) => sum + errorAt(percent), 0) / STEPS;
  };
  return {
    quantile: own.quantile.map((error, i) => Math.hypot(error, errorAt(alphas[i]))),
    tailMean: own.tailMean.map((error, i) => Math.hypot(error, errorBeyond(alphas[i]))),
  };
}

interface TailErrors {
  quantile: number[];
  tailMean: number[];
}

/** Errors of quantiles and tail means, level by level. */
function tailErrors(node: ReadNode, alphas: number[], effective: number): TailErrors {
  const { weights, effective: all } = node.block;
  const draws = sortDraws(numbersOf(node)!, weights);
  const whole = node.type === 'IntegerInterval';
  // Of draws that stand for fewer different ones nobody knows which of them weigh.
  return weights && effective >= all
    ? weighedErrors(draws, alphas, whole)
    : evenErrors(draws, alphas, { node, effective, whole });
}

/** Rare losses are drawn more often than they come and weigh the less, so each draw counts with its own weight. */
function weighedErrors(draws: SortedDraws, alphas: number[], whole: boolean): TailErrors {
  const { values } = draws;
  const errorOf = (part: (x: number) => number) =>
    Math.sqrt(values.reduce((sum, x, i) => sum + (drawShare(draws, i) * part(x)) ** 2, 0));
  const errors = alphas.map((alpha) => {
    const beyond = 1 - alpha / 100;
    const quantile = drawsQuantile(draws, 1 - beyond, whole);
    const excess = (x: number) => Math.max(0, x - quantile) / beyond;
    const mean = values.reduce((sum, x, i) => sum + drawShare(draws, i) * excess(x), 0);
    const share = errorOf((x) => Number(x > quantile) - beyond);
    const [low, high] = [-share, share].map((by) => drawsQuantile(draws, 1 - beyond + by, whole));
    return { quantile: (high - low) / 2, tailMean: errorOf((x) => excess(x) - mean) };
  });
  return {
    quantile: errors.map(({ quantile }) => quantile),
    tailMean: errors.map(({ tailMean }) => tailMean),
  };
}

const SAMPLES = 200;
/** Sets these random numbers apart from all others. */
const TAILS = 104;

/**
 * How much quantiles and tail means would differ from one set of so many draws to the next. Of each set only the shares
 * beyond which its greatest values lie are drawn, level by level, and the mean between two levels: a parametric bootstrap.
 */
function evenErrors(
  drawn: SortedDraws,
  alphas: number[],
  { node, effective, whole }: { node: ReadNode; effective: number; whole: boolean },
): TailErrors {
  const draws = withFittedTail(drawn, effective, whole);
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
      quantiles[i].push(drawsQuantile(draws, 1 - beyond, whole));
      tailMeans[i].push(sum / tail);
    }
  }
  return { quantile: quantiles.map(deviation), tailMean: tailMeans.map(deviation) };
}

/** The greatest tenth tells how a tail goes on, or fewer draws where they are many. */
const FITTED_SHARE = 0.1;
const FITTED_DRAWS = { least: 20, most: 1000 };
/** So finely, and so far beyond the last draw, the tail is told. */
const FITTED_STEPS = 400;
const BEYOND_LAST = 1e-3;

/**
 * The draws with their greatest ones replaced by the generalised Pareto law that fits them: other draws would have
 * reached farther than these did. Fitted by probability-weighted moments (Hosking and Wallis, 1987).
 */
function withFittedTail(draws: SortedDraws, effective: number, whole: boolean): SortedDraws {
  const { values } = draws;
  const { least, most } = FITTED_DRAWS;
  const wanted = Math.max(Math.min(FITTED_SHARE, most / effective), Math.min(0.5, least / effective));
  let first = values.length;
  let share = 0;
  while (first > 1 && share < wanted) share += drawShare(draws, --first);
  const start = values[first - 1];
  // A tail begins above a heap of equal values, such as all the years without a loss.
  while (first < values.length && values[first] === start) share -= drawShare(draws, first++);
  // By moments that weigh the smaller ones more: a single far one then does not decide.
  let mean = 0;
  let weighed = 0;
  let above = share;
  for (let i = first; i < values.length; i++) {
    const own = drawShare(draws, i);
    const excess = (own / share) * (values[i] - start);
    mean += excess;
    weighed += (excess * (above - own / 2)) / share;
    above -= own;
  }
  if (!(mean > 0 && mean < Infinity)) return draws;
  const shape = Math.min(0.9, Math.max(-0.5, 2 - mean / (mean - 2 * weighed)));
  const scale = mean * (1 - shape);
  const reach = (part: number) =>
    Math.abs(shape) < 1e-6 ? -scale * Math.log(part) : (scale / shape) * (part ** -shape - 1);
  const smallest = BEYOND_LAST / (effective * share);
  const parts = Array.from({ length: FITTED_STEPS + 1 }, (_, i) => smallest ** (i / FITTED_STEPS));
  const fitted = new Float64Array(first + FITTED_STEPS);
  const upTo = new Float64Array(fitted.length).fill(1);
  fitted.set(values.subarray(0, first));
  for (let i = 0; i < first; i++) upTo[i] = draws.upTo?.[i] ?? (i + 1) / values.length;
  for (let i = 0; i < FITTED_STEPS; i++) {
    const value = start + reach((parts[i] + parts[i + 1]) / 2);
    fitted[first + i] = whole ? Math.round(value) : value;
    if (i < FITTED_STEPS - 1) upTo[first + i] = 1 - share * parts[i + 1];
  }
  return { values: fitted, upTo, missing: draws.missing };
}

/** A number of the Gamma law with this shape, from a standard normal one, by Wilson and Hilferty's cube root (1931). */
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

/** The middle 90 % of a normal law reach so many standard deviations to each side. */
const REACH = 1.645;

/** From where the middle 90 % lie: a few far ones don't decide. */
function deviation(values: number[]) {
  const sorted = Float64Array.from(values).sort();
  const [low, high] = [0.05, 0.95].map((share) => linearQuantile(sorted, share));
  return (high - low) / (2 * REACH);
}
