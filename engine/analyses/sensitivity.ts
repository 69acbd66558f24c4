import { standardNormalQuantile } from '../../common/laws/standardNormal';
import { SWEPT_STATISTICS } from '../../common/results/statistics';
import type { NodeName, SensitivityConfig, SensitivityFigures } from '../../common/routes/analysisRouteTypes';
import {
  type AnalysisRequest,
  calculatedCase,
  FROM_EXACT_LAW,
  type ReadNode,
  readNodes,
  refuseUnread,
  settingsOf,
} from '../calculation/calculatedCase';
import { record, records, texts } from '../document/foreignRecords';
import { normalInformation, tableInformation } from '../numeric/information';
import { statesDistribution } from '../results/distribution';
import type { RouteContext } from '../work/routeContext';
import { spread } from '../work/spread';
import { categoryLabels, isNumeric, numbersOf } from './columns';
import { type ExactJoints, exactJoints } from './exactJoints';
import { lawOfNode } from './nodeLaw';
import { normalCuts, normalGiven, standardNormalMean } from './normalPairs';
import { informationRows, type SweptInput, sensitivityReport } from './sensitivityReport';
import {
  figuresOf,
  isStatistic,
  placeOf,
  SWEPT_PARTS,
  type Sweep,
  type SweepInput,
  type SweepPoint,
  tablePoints,
  type WantedFigures,
} from './sweep';

/** What a report is asked to show, the mean first. */
export function wantedFigures(settings?: SensitivityFigures): WantedFigures {
  const {
    summaryStats = SWEPT_STATISTICS,
    percentiles,
    sensLowerPercentileValue: lower = 0,
    sensUpperPercentileValue: upper = 100,
    sumsLowerPercentileValue = 25,
    sumsUpperPercentileValue = 75,
  } = record(settings);
  const share = (percent: number) => Math.min(1, Math.max(0, Number(percent) / 100)) || 0;
  const between: [number, number] = [share(lower), share(upper)];
  return {
    statistics: [...new Set(['mean', ...texts(summaryStats).filter(isStatistic)])],
    percents: texts(percentiles)
      .map(Number)
      .filter((percent) => percent >= 0 && percent <= 100),
    chosen: [share(sumsLowerPercentileValue), share(sumsUpperPercentileValue)],
    between: between[0] < between[1] ? between : [0, 1],
  };
}

export function namedInputs({ network, sensitivityNodes }: SensitivityConfig): NodeName[] {
  const named = Array.isArray(sensitivityNodes) ? sensitivityNodes : [];
  return records(named.map((each) => (typeof each === 'string' ? { node: each, network } : each)));
}

/** What moves a node most in a calculated case, read from its exact laws and its particles. */
export async function particleSensitivity(
  request: AnalysisRequest<SensitivityConfig>,
  context: RouteContext,
) {
  const settings = settingsOf(request);
  const { network, targetNetwork = network, targetNode = '', mutualInformationOnly } = settings;
  const calculated = await calculatedCase(request, context);
  const {
    nodes: [target],
  } = await readNodes(calculated, [{ node: targetNode, network: targetNetwork }], context);
  const read = await readNodes(calculated, namedInputs(settings), context);
  const { networks } = calculated.model;
  if (read.networksNotCalculated.length) refuseUnread(read, calculated);
  const inputs = read.nodes.filter(
    ({ block, model }) => block.key === target.block.key && model !== target.model,
  );
  const outside = new Set(
    read.nodes.filter(({ block }) => block.key !== target.block.key).map((node) => node.network),
  );
  const wanted = wantedFigures(settings.reportSettings);
  const exact = await exactJoints(calculated, target.block.address, context);
  const swept = await sweptInputs(target, inputs, exact, mutualInformationOnly ? undefined : wanted, context);

  const notCovered = [
    ...read.notCovered.map(({ node, name, reason }) => ({ node, name, reason })),
    ...(mutualInformationOnly ? [] : stillInputs(swept)),
  ];
  const reportSummary = {
    driversNotCovered: notCovered.map(({ name }) => name),
    driversNotCoveredDetail: notCovered,
    networksOutOfScope: networks.filter(({ id }) => outside.has(id)).map(({ id, name }) => ({ id, name })),
  };
  const { quantile } = isNumeric(target) ? lawOfNode(target) : {};
  const report = mutualInformationOnly
    ? { mutualInformation: informationRows(swept), miEligibleCount: swept.length }
    : sensitivityReport({ ...target, quantile }, swept, wanted);
  return { engine: 'tpx', ...report, reportSummary, ...(calculated.sample && FROM_EXACT_LAW) };
}

/** Inputs that cannot move anything. */
export function stillInputs(swept: SweptInput[]) {
  return swept
    .filter(({ points }) => points.length < 2)
    .map(({ node, name }) => ({ node, name, reason: 'it has no spread of values in this case' }));
}

/** Draws that one task goes through. */
const DRAWS_PER_TASK = 4_000_000;

async function sweptInputs(
  target: ReadNode,
  inputs: ReadNode[],
  exact: ExactJoints,
  wanted: WantedFigures | undefined,
  context: RouteContext,
): Promise<SweptInput[]> {
  const computed = exactSweeps(target, inputs, exact, wanted);
  const open = inputs.filter((_, i) => !computed[i]?.exact?.points);
  const plain = ({ drawn, type, block: { address: _, ...block } }: ReadNode) => ({ drawn, type, block });
  const size = Math.max(1, Math.floor(DRAWS_PER_TASK / target.block.count));
  const common: Omit<SweepInput, 'inputs'> = {
    target: plain(target),
    numbers: isNumeric(target) ? numbersOf(target) : undefined,
    wanted,
  };
  const tasks = Array.from({ length: Math.ceil(open.length / size) }, (_, i) => ({
    ...common,
    inputs: open.slice(i * size, (i + 1) * size).map(plain),
  }));
  const sampled = (await spread(context, 'sweepInputs', tasks)).flat();
  const byNode = new Map(open.map((node, i) => [node, sampled[i]]));
  const still = wanted && marginalFigures(target, wanted);
  return inputs.map((input, i): SweptInput => {
    const { node, network, name } = input;
    const { exact: source, ...known } = computed[i] ?? {};
    const drawn = byNode.get(input) ?? { bits: 0, points: [] };
    // Where nothing moves, what the draws show would be chance.
    const points =
      source?.source === 'independent'
        ? drawn.points.map(({ errors: _, ...point }) => ({ ...point, figures: still! }))
        : drawn.points;
    return {
      node,
      network,
      name,
      bits: known.bits ?? drawn.bits,
      points: known.points ?? points,
      exact: source,
    };
  });
}

type Computed = Partial<Sweep> & Pick<SweptInput, 'exact'>;

/** What the exact laws say; nothing for inputs that are known from draws alone. */
function exactSweeps(
  target: ReadNode,
  inputs: ReadNode[],
  exact: ExactJoints,
  wanted?: WantedFigures,
): (Computed | undefined)[] {
  const tables = target.model.states ? exact.tables(target, inputs) : [];
  return inputs.map((input, i): Computed | undefined => {
    if (exact.independent(target, input)) return { bits: 0, exact: { source: 'independent', points: false } };
    if (tables[i]) return tableSweep(target, input, tables[i], wanted);
    const law = exact.linear([input, target]);
    if (!law?.normal || !(law.covariance[0][0] > 0 && law.covariance[1][1] > 0)) return undefined;
    const [[own, both], [, other]] = law.covariance;
    const correlation = both / Math.sqrt(own * other);
    return {
      bits: normalInformation(correlation),
      ...(wanted && { points: normalPoints(law, wanted) }),
      exact: { source: 'gaussian', points: !!wanted, regressionCoefficient: both / own, correlation },
    };
  });
}

function tableSweep(
  target: ReadNode,
  input: ReadNode,
  table: Float64Array,
  wanted?: WantedFigures,
): Computed {
  const { labels } = input.model.states!;
  const { bits } = tableInformation(table, labels.length);
  const given = (shares: Float64Array) =>
    isNumeric(target)
      ? figuresOf(
          statesDistribution(target.model.states!, shares, target.type === 'IntegerInterval'),
          wanted!,
        )
      : Array.from(shares);
  const parts = labels.map((label) => ({ label, x: placeOf({ label }) }));
  return {
    bits,
    points: wanted && tablePoints(table, parts, given),
    exact: { source: 'discreteJoint', points: !!wanted },
  };
}

function normalPoints(law: Parameters<typeof normalGiven>[0], wanted: WantedFigures): SweepPoint[] {
  const [lower, upper] = wanted.between;
  const cuts = normalCuts(SWEPT_PARTS, wanted.between);
  const place = (z: number) => law.means[0] + z * Math.sqrt(law.covariance[0][0]);
  const parts = cuts.slice(1).map((to, i) => {
    const middle = lower + ((i + 0.5) * (upper - lower)) / SWEPT_PARTS;
    return { lo: place(cuts[i]), hi: place(to), mid: place(standardNormalQuantile(middle)) };
  });
  const labels = categoryLabels(parts);
  return parts.map(({ mid }, i) => ({
    label: labels[i],
    x: mid,
    mean: place(standardNormalMean(cuts[i], cuts[i + 1])),
    figures: figuresOf(normalGiven(law, cuts[i], cuts[i + 1]), wanted),
  }));
}

/** The target's figures as they are without knowing anything of an input. */
function marginalFigures(target: ReadNode, wanted: WantedFigures): number[] {
  return isNumeric(target)
    ? figuresOf(lawOfNode(target), wanted)
    : target.result.resultValues.map(({ value }) => value);
}
