import type { Distribution } from '../../common/results/distribution';
import { percentileGrid } from '../../common/results/percentileGrid';
import { gridValueAt } from '../../common/results/percentileReading';
import type { RiskConfig } from '../../common/routes/analysisRouteTypes';
import type { RiskAnswer, RiskNodeFigures } from '../../common/routes/riskReportTypes';
import {
  type AnalysisRequest,
  calculatedCase,
  type ReadNode,
  readNodes,
  settingsOf,
} from '../calculation/caseForAnalyses';
import { texts } from '../document/foreignRecords';
import { lawOf } from '../results/calculatedNode';
import { intervalFactor, PARTS } from '../results/errors';
import { sortDraws } from '../results/sortedDraws';
import { tailErrors, worthFrom } from '../results/tailErrors';
import type { RouteContext } from '../work/routeContext';
import { isNumeric, numbersOf } from './nodeColumns';
import { hasComputedLaw } from './nodeLaw';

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
  const law = lawOf(node);
  const computed = hasComputedLaw(node);
  const effective = computed ? Infinity : Math.min(node.block.effective, distinctDraws(node));
  const atLevels = (figure: (share: number) => number) =>
    Object.fromEntries(alphas.map((alpha) => [String(alpha), figure(alpha / 100)]));
  const uncertain = computed ? undefined : uncertaintyOf(node, law);
  return {
    node: node.node,
    network: node.network,
    name: node.name,
    // Particles tell nothing of a law that is known.
    n: uncertain && !uncertain.beyond ? undefined : node.block.count,
    mean: law.mean,
    var: atLevels(law.quantile),
    cvar: atLevels(law.tailMean),
    varSe: uncertain && atLevels(uncertain.quantile),
    cvarSe: uncertain && atLevels(uncertain.tailMean),
    beyond: uncertain?.beyond && atLevels(uncertain.beyond),
    percentiles: percentilesOf(law, effective),
    exceedance: exceedanceOf(law, effective),
    exact: node.result.summaryStatistics?.exact,
    exactForm: computed && node.known.kind === 'form' ? node.known.form : undefined,
  };
}

/** So many different draws there are, where some are copies. */
function distinctDraws({ result, block }: ReadNode): number {
  const { distinctDraws: brought = Infinity, distinctFraction = Infinity } = result.summaryStatistics ?? {};
  return Math.min(brought, distinctFraction * block.count);
}

interface Uncertainty {
  /** Standard errors. */
  quantile(share: number): number;
  tailMean(share: number): number;
  /** So many draws of equal weight lie beyond the quantile; absent where none were needed. */
  beyond?(share: number): number;
}

/** Where the whole law beyond a level is asked for, it is looked at in so many places. */
const PLACES = 40;

/** A value at risk has the error that its percentile has on the node's card. */
function uncertaintyOf(node: ReadNode, law: Distribution): Uncertainty {
  const { type, result, known, block } = node;
  const { percentileSamplingErrors, percentileReadErrors } = result.summaryStatistics ?? {};
  // The client makes an interval of these as of a normal law, and of the card's by the number of runs.
  const runs = block.replicates > 1 ? block.replicates : PARTS;
  const [ofRuns, ofNormal] = [intervalFactor(runs), intervalFactor(Infinity)];
  const errorsOf = (percentiles?: Record<string, number>) => {
    const grid = percentileGrid({ percentiles });
    return (share: number) => (gridValueAt(grid, 100 * share) * ofRuns) / ofNormal;
  };
  const readError = errorsOf(percentileReadErrors);
  const readBeyond = (share: number) => {
    const places = Array.from({ length: PLACES }, (_, i) => 1 - ((1 - share) * (i + 0.5)) / PLACES);
    return percentileReadErrors ? places.reduce((sum, each) => sum + readError(each), 0) / PLACES : 0;
  };
  const quantile = errorsOf(percentileSamplingErrors);
  // Its law is known, given the numbers that its network has read.
  if (known.kind === 'form') return { quantile, tailMean: readBeyond };
  const draws = sortDraws(numbersOf(node)!, block.weights);
  const distinct = distinctDraws(node);
  const tail = tailErrors(draws, law, { whole: type === 'IntegerInterval', distinct });
  return {
    quantile: percentileSamplingErrors ? quantile : (share) => tail.quantile(share) / ofNormal,
    tailMean: (share) => Math.hypot(tail.tailMean(share) / ofNormal, readBeyond(share)),
    beyond: (share) => worthFrom(draws, law.quantile(share)) * Math.min(1, distinct / block.effective),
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
