/*
 * Works out how strongly each input of a calculated case moves one target node, as bits of mutual
 * information and, unless those alone are asked for, as the target's figures at points along the
 * input. Exact laws are asked first: independence, then a table of joint states, then a normal
 * covariance. Inputs they leave without bits or without points go on to sweeps of the draws, in
 * batches, and some of their states may get a calculation of their own. Exact and drawn results
 * are then joined input by input, an exact value going before a drawn one, and handed to the
 * report.
 */
import { standardNormalQuantile } from '../../common/laws/standardNormal';
import { SWEPT_STATISTICS } from '../../common/results/statistics';
import type {
  LeftOutNode,
  NodeName,
  SensitivityConfig,
  SensitivityFigures,
} from '../../common/routes/analysisRouteTypes';
import type { SensitivityReport } from '../../common/routes/sensitivityReportTypes';
import {
  type AnalysisRequest,
  calculatedCase,
  FROM_EXACT_LAW,
  type ReadNode,
  readNodes,
  refuseUnread,
  settingsOf,
} from '../calculation/caseForAnalyses';
import { record, records, texts } from '../document/foreignRecords';
import { nodeKey } from '../document/networkModel';
import { normalInformation, tableInformation } from '../numeric/information';
import { lawOf } from '../results/calculatedNode';
import { statesDistribution } from '../results/distribution';
import type { RouteContext } from '../work/routeContext';
import { spread } from '../work/spread';
import { calculatedTask, type ExactJoints, exactJoints } from './exactJoints';
import { categoryLabels, drawnOnLine, isNumeric, numbersOf } from './nodeColumns';
import { hasComputedLaw } from './nodeLaw';
import { normalCuts, normalGiven, standardNormalMean } from './normalPairs';
import { ownStates, withOwnStates, withoutStates } from './ownStates';
import { informationRows, type SweptInput, sensitivityReport } from './sensitivityReport';
import {
  figuresOf,
  isClipped,
  isStatistic,
  placeOf,
  RULED_OUT,
  SWEPT_PARTS,
  type Sweep,
  type SweepInput,
  type SweepPoint,
  tablePoints,
  type WantedFigures,
} from './sweep';

/** What a report is asked to show, the mean first. */
export function wantedFigures(settings?: SensitivityFigures): WantedFigures {
  // The sens percentiles clip the range of the input, the sums percentiles choose two shares of
  // the target to report. The defaults 0 and 100 clip nothing.
  const {
    summaryStats = SWEPT_STATISTICS,
    percentiles,
    sensLowerPercentileValue: lower = 0,
    sensUpperPercentileValue: upper = 100,
    sumsLowerPercentileValue = 25,
    sumsUpperPercentileValue = 75,
  } = record(settings);
  // Clamped to 0 to 1, so 250 gives 1 and -5 gives 0. Text that is no number becomes NaN, which
  // passes through both min and max, and the last step turns it into 0.
  const share = (percent: number) => Math.min(1, Math.max(0, Number(percent) / 100)) || 0;
  const between: [number, number] = [share(lower), share(upper)];
  // The order counts: figures are later found by position, statistics first and percents after
  // them. The set keeps the mean in front and drops a second one. Percents outside 0 to 100 are
  // dropped, not clamped, and NaN fails both comparisons. A range that is empty or reversed, such
  // as 95 to 5, falls back to the whole.
  return {
    statistics: [...new Set(['mean', ...texts(summaryStats).filter(isStatistic)])],
    percents: texts(percentiles)
      .map(Number)
      .filter((percent) => percent >= 0 && percent <= 100),
    chosen: [share(sumsLowerPercentileValue), share(sumsUpperPercentileValue)],
    between: between[0] < between[1] ? between : [0, 1],
  };
}

/**
 * A plain string is a node of the config's own network: 'a' with network 'n' becomes { node: 'a',
 * network: 'n' }. Anything but an array counts as no names.
 */
export function namedInputs({ network, sensitivityNodes }: SensitivityConfig): NodeName[] {
  const named = Array.isArray(sensitivityNodes) ? sensitivityNodes : [];
  return records(named.map((each) => (typeof each === 'string' ? { node: each, network } : each)));
}

/** What moves a node most in a calculated case, read from its exact laws and its particles. */
export async function particleSensitivity(
  request: AnalysisRequest<SensitivityConfig>,
  context: RouteContext,
): Promise<SensitivityReport> {
  const settings = settingsOf(request);
  const { network, targetNetwork = network, targetNode = '', mutualInformationOnly } = settings;
  const calculated = await calculatedCase(request, context);
  const {
    nodes: [target],
  } = await readNodes(calculated, [{ node: targetNode, network: targetNetwork }], context);
  const read = await readNodes(calculated, namedInputs(settings), context);
  const { networks } = calculated.model;
  if (read.networksNotCalculated.length) refuseUnread(read, calculated);
  // Inputs are compared with the target within its own block. The networks of the others are
  // gathered in outside and reported as out of scope.
  const together = read.nodes.filter(({ block }) => block.key === target.block.key);
  const inputs = await distinctInputs(target, together, context);
  const outside = new Set(
    read.nodes.filter(({ block }) => block.key !== target.block.key).map((node) => node.network),
  );
  const wanted = wantedFigures(settings.reportSettings);
  const exact = await exactJoints(calculated, target.block.address, context);
  // Without wanted no exact step below makes points, and the figures are not worked out.
  const swept = await sweptInputs(target, inputs, exact, mutualInformationOnly ? undefined : wanted, context);

  // With information alone asked for, exact sweeps carry no points, and stillInputs would take
  // that for a lack of spread. So it is left out then.
  const notCovered = [
    ...read.notCovered.map(({ node, name, reason }) => ({ node, name, reason })),
    ...(mutualInformationOnly ? [] : stillInputs(swept)),
  ];
  const reportSummary: SensitivityReport['reportSummary'] = {
    driversNotCovered: notCovered.map(({ name }) => name),
    driversNotCoveredDetail: notCovered,
    networksOutOfScope: networks.filter(({ id }) => outside.has(id)).map(({ id, name }) => ({ id, name })),
  };
  // A target off the number line leaves quantile undefined, and by that the report knows to follow
  // the probability of each state instead of statistics.
  const { quantile } = isNumeric(target) ? lawOf(target) : {};
  const report: SensitivityReport = mutualInformationOnly
    ? { mutualInformation: informationRows(swept), miEligibleCount: swept.length }
    : sensitivityReport({ ...target, quantile }, swept, wanted);
  return { engine: 'tpx', ...report, reportSummary, ...(calculated.sample && FROM_EXACT_LAW) };
}

/** Linked copies of a node are told once: by the one in the target's network, else by the first. */
async function distinctInputs(target: ReadNode, nodes: ReadNode[], context: RouteContext) {
  const task = await calculatedTask(target.block.address, context);
  // Follows a copy to its first parent until a variable is reached that is no copy, so that linked
  // nodes share one key. A node that the task's group does not hold looks up place -1, finds
  // nothing and is known by its own key.
  const keyOf = ({ model }: ReadNode) => {
    const { variables, positions } = task?.group ?? {};
    let variable = variables?.[positions!.get(nodeKey(model)) ?? -1];
    while (variable?.copies) variable = variables![variable.parents[0]];
    return variable?.index ?? nodeKey(model);
  };
  // Starting with the target keeps a linked copy of it from being listed as an input that moves
  // it.
  const told = new Map([[keyOf(target), target]]);
  // Nodes of the target's network are offered first and so win their key. They come round again in
  // the second list, where the key is taken already. The filter below keeps the order in which the
  // inputs were asked for.
  for (const node of [...nodes.filter(({ network }) => network === target.network), ...nodes])
    if (!told.has(keyOf(node))) told.set(keyOf(node), node);
  return nodes.filter((node) => told.get(keyOf(node)) === node);
}

/** Inputs of which nothing can be told. */
export function stillInputs(swept: SweptInput[]): (LeftOutNode & { name: string })[] {
  // One point leaves nothing to compare with. Whether the input could vary at all decides which
  // reason is told.
  return swept
    .filter(({ points }) => points.length < 2)
    .map(({ node, name, unseen }) => ({
      node,
      name,
      reason: unseen ? 'too few particles show its other values' : 'it has no spread of values in this case',
    }));
}

/** Draws that one task goes through. */
const DRAWS_PER_TASK = 4_000_000;

async function sweptInputs(
  target: ReadNode,
  read: ReadNode[],
  exact: ExactJoints,
  wanted: WantedFigures | undefined,
  context: RouteContext,
): Promise<SweptInput[]> {
  // Where to find an input changes what formulas read, only its states can be calculated anew.
  const isByState = (input: ReadNode) =>
    (!isClipped(wanted) && exact.byState(input, target)) || (exact.moves(input, target) && varies(input));
  // Inputs that do not go by their states are replaced by new objects. The map of drawn sweeps has
  // these objects as its keys, so all the steps below must use inputs and not read, or the lookup
  // would miss.
  const inputs = read.map((input) => (isByState(input) ? input : { ...input, drawn: drawnOnLine(input) }));
  const computed = exactSweeps(target, inputs, exact, wanted);
  // An input stays open when no exact law is known for it, and also when its bits are known but
  // points are wanted and could not be computed, as for an independent number.
  const open = inputs.filter((_, i) => !computed[i] || (wanted && !computed[i].points));
  const drawn = await drawnSweeps(target, open, exact, wanted, context);
  const still = wanted && marginalFigures(target, wanted);
  return inputs.map((input, i): SweptInput => {
    const { node, network, name } = input;
    // Exact bits win even when they are 0, as ?? gives way to null and undefined alone.
    const { exact: source, ...known } = computed[i] ?? {};
    const { bits, points, byState }: Sweep = drawn.get(input) ?? { bits: 0, points: [] };
    const told =
      // Where nothing moves, what the draws show would be chance.
      source?.source === 'independent'
        ? points.map(({ errors: _, ...point }) => ({ ...point, figures: still! }))
        : points;
    return {
      node,
      network,
      name,
      bits: known.bits ?? bits,
      points: known.points ?? told,
      exact: source,
      byState,
      ...(varies(input) && { unseen: true }),
    };
  });
}

/**
 * States vary when at least two of them are above RULED_OUT. A number varies when its law has any
 * width, whatever the draws happen to show.
 */
function varies(input: ReadNode): boolean {
  if (input.drawn.states)
    return input.result.resultValues.filter(({ value }) => value > RULED_OUT).length > 1;
  const { lower, upper } = lawOf(input);
  return upper > lower;
}

/** What the draws show of each input, and of some of its states a calculation of their own. */
async function drawnSweeps(
  target: ReadNode,
  inputs: ReadNode[],
  exact: ExactJoints,
  wanted: WantedFigures | undefined,
  context: RouteContext,
): Promise<Map<ReadNode, Sweep>> {
  const dependent = inputs.filter((input) => !exact.independent(target, input));
  // Where the target's law is computed, so are its figures in each state: what rare events bring is in all of them.
  const every = exact.wanted && hasComputedLaw(target);
  // Independent inputs are spared this work, since no state of theirs would change the target.
  const states = await ownStates(
    dependent.map((input) => ({ input, targets: [target], every })),
    context,
  );
  const plain = ({ drawn, type, block: { address: _, ...block } }: ReadNode) => ({ drawn, type, block });
  // With 60,000 draws a task takes 66 inputs. Above 4,000,000 draws the quotient rounds down to 0,
  // and the floor of 1 still gives each input a task.
  const size = Math.max(1, Math.floor(DRAWS_PER_TASK / target.block.count));
  const common: Omit<SweepInput, 'inputs'> = {
    target: plain({ ...target, drawn: drawnOnLine(target) }),
    numbers: isNumeric(target) ? numbersOf(target) : undefined,
    wanted,
  };
  // States that have a calculation of their own are taken out before the sweep and joined to its
  // result again below. Both steps look up the same entry of states.
  const swept = inputs.map((input) => {
    const own = states.get(input)?.get(target);
    return plain(own ? withoutStates(input, own) : input);
  });
  const tasks = Array.from({ length: Math.ceil(inputs.length / size) }, (_, i) => ({
    ...common,
    inputs: swept.slice(i * size, (i + 1) * size),
  }));
  // Further down sampled[i] is read as the sweep of inputs[i]. This holds as long as results come
  // back in the order of the tasks, with one sweep for each input.
  const sampled = (await spread(context, 'sweepInputs', tasks)).flat();
  return new Map(
    inputs.map((input, i) => {
      const own = states.get(input)?.get(target);
      return [input, own ? withOwnStates(target, input, sampled[i], own, wanted) : sampled[i]];
    }),
  );
}

/**
 * Bits without points mean that the information is exact while the points must still come from the
 * draws.
 */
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
    if (exact.independent(target, input))
      return {
        bits: 0,
        points: wanted && input.drawn.states && stillPoints(input, marginalFigures(target, wanted)),
        exact: { source: 'independent', points: false },
      };
    if (tables[i]) return tableSweep(target, input, tables[i], wanted);
    // The input comes first, so index 0 is the input and 1 the target. Swapped, the regression
    // coefficient would be divided by the wrong variance.
    const law = exact.linear([input, target]);
    // Both variances must be above 0, as they are divided by below. A constant input or target is
    // left to the draws.
    if (!law?.normal || !(law.covariance[0][0] > 0 && law.covariance[1][1] > 0)) return undefined;
    const [[own, both], [, other]] = law.covariance;
    // For a covariance of [[4, 6], [6, 25]] the correlation is 6 / 10 = 0.6 and the regression
    // coefficient 6 / 4 = 1.5.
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
  // Takes the shares of the target's states and gives its figures, or the shares themselves for a
  // target off the number line. It runs only when points are wanted, which is why wanted may be
  // asserted.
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
  // From the standard scale to the input's own: with mean 20 and variance 9, z = 1 lies at 23.
  const place = (z: number) => law.means[0] + z * Math.sqrt(law.covariance[0][0]);
  const parts = cuts.slice(1).map((to, i) => {
    // The middle is taken in probability, not in value. Were there 10 parts between 0.05 and 0.95,
    // the first middle would be 0.05 + 0.5 * 0.09 = 0.095. This also keeps the outermost parts
    // finite in the middle where their edges are not.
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

/** The states of an input that tells nothing. */
function stillPoints({ result }: ReadNode, figures: number[]): SweepPoint[] {
  // The points share one array of figures, so it must not be changed in place.
  return result.resultValues.flatMap(({ label, value }) =>
    value > RULED_OUT ? { label, x: placeOf({ label }), figures } : [],
  );
}

/** The target's figures as they are without knowing anything of an input. */
function marginalFigures(target: ReadNode, wanted: WantedFigures): number[] {
  // The order must match that of a sweep's figures: statistics and percents for a number, else the
  // states as the result lists them.
  return isNumeric(target)
    ? figuresOf(lawOf(target), wanted)
    : target.result.resultValues.map(({ value }) => value);
}
