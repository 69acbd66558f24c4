/*
 * Finds how the figures of one target node change as each input of its network is known in turn.
 * The network is solved once, and joint tables of the target with each input give the target's
 * figures for every part of that input. Where bins are too rough for an input and the parts are
 * few enough, those figures are replaced by ones from separate calculations. The swept inputs stay
 * in the order of the inputs and are changed in place, so this replacement has to come after the
 * tables are read and before the report is built.
 */
import type { Case, Model } from '../../common/document/documentTypes';
import { rangesDistribution, storedDistribution } from '../../common/results/distribution';
import type { NodeName, SensitivityConfig } from '../../common/routes/analysisRouteTypes';
import type { SensitivityReport } from '../../common/routes/sensitivityReportTypes';
import { type AnalysisRequest, settingsOf } from '../calculation/caseForAnalyses';
import type { Solved } from '../calculation/solveInStages';
import { type CaseState, planOf, solvePlaces } from '../calculation/solvePlaces';
import type { DiscretisedAnswer } from '../discretise/answer';
import { momentsOf } from '../discretise/binMoments';
import type { Axis } from '../discretise/bins';
import { discretisedModel } from '../discretise/inspect';
import { readCase } from '../document/findings';
import { overlaps } from '../document/foundRanges';
import type { GroupAnswer, GroupTask } from '../document/groupAnswer';
import {
  type EngineModel,
  type Finding,
  type ModelNetwork,
  type ModelNode,
  nodeKey,
  type Variable,
  type WeighedRange,
} from '../document/networkModel';
import { nextTo, rangesOf as rangesFound } from '../document/numberSetting';
import { stateHolding } from '../document/states';
import { discreteSolver } from '../exact/discreteGroup';
import { jointTables } from '../exact/pairs';
import { tableInformation } from '../numeric/information';
import { samplingOf } from '../particles/sampling';
import { statesDistribution } from '../results/distribution';
import { nodeResults } from '../results/nodeResult';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { figureMover, stateTeller } from './exactJoints';
import { categoryLabels, isNumeric } from './nodeColumns';
import { lawsGiven, MOST_SOLVED, mostSolved } from './ownStates';
import { namedInputs, stillInputs, wantedFigures } from './sensitivity';
import { type SweptInput, sensitivityReport } from './sensitivityReport';
import {
  figuresOf,
  isClipped,
  placeOf,
  SWEPT_PARTS,
  type SweepPoint,
  tablePoints,
  type WantedFigures,
} from './sweep';

/** What moves a node most, calculated anew by dynamic discretisation: each input is known in turn. */
export async function discretisedSensitivity(
  request: AnalysisRequest<SensitivityConfig>,
  context: RouteContext,
): Promise<SensitivityReport> {
  const settings = settingsOf(request);
  const { network = settings.targetNetwork, targetNode = '' } = settings;
  const { token, model: document } = await context.documents.of(request);
  const model = discretisedModel(document);
  const node = nodeOf(model, { node: targetNode, network });
  const home = model.networks[node.network];
  // Names are looked up in the target's own network, and the target itself is dropped, as it can't
  // be an input to itself.
  const inputs = namedInputs({ ...settings, network: home.id })
    .map((name) => nodeOf(model, name))
    .filter((input) => input !== node && input.network === node.network);
  const data = caseOf(document, settings.dataSet);
  const solved = await solvedNetwork({ token, document, model, data }, home, context);

  const wanted = wantedFigures(settings.reportSettings);
  const swept = sweptInputs(solved, node, inputs, wanted, context);
  // Overwrites figures inside `swept`, so the report and the list of still inputs below must be
  // made from it afterwards.
  await calculateParts(solved.task, node, inputs, swept, wanted, context);
  const result = nodeResults(solved.task, solved.answer).find(
    (each) => each.node === node.id && each.network === home.id,
  )!;
  // Quantiles are read from the stored result only for a numeric target; otherwise the report gets
  // none.
  const { quantile } = (isNumeric(node) && storedDistribution(result, { type: node.type })) || {};
  const { sensitivityCurves: _, ...report } = sensitivityReport(
    { node: node.id, network: home.id, name: node.name, result, quantile },
    swept,
    wanted,
  );
  const still = stillInputs(swept);
  const reportSummary: SensitivityReport['reportSummary'] = {
    driversNotCovered: still.map(({ name }) => name),
    driversNotCoveredDetail: still,
    networksOutOfScope: [],
  };
  return { engine: 'dd', ...report, reportSummary };
}

/** The case named, or else the first one. */
function caseOf({ dataSets = [] }: Model, id = dataSets[0]?.id ?? ''): Case {
  // An id that no data set has gives an empty case, so the network is then solved without
  // observations.
  return dataSets.find((each) => each.id === id) ?? { id, observations: [], results: [] };
}

/** Solves a network, and before it those that it reads and that have no results. */
async function solvedNetwork(
  { token, ...given }: Pick<CaseState, 'document' | 'model' | 'data'> & { token: string },
  { id, index }: ModelNetwork,
  context: RouteContext,
): Promise<Solved> {
  const { model, data } = given;
  const request = { token, particle: false, networkIds: [id] };
  const state: CaseState = { ...given, request, setting: readCase(model, data), solved: new Map() };
  const { count } = model.settings.particle;
  const solved = await solvePlaces(state, planOf(state).places, count, { ...context, workers: context });
  // Results are kept by group, and a group can hold several networks, so the group is found by
  // membership.
  return solved.get(model.groups.findIndex(({ networks }) => networks.includes(index)))!;
}

/**
 * Bins tell roughly what a part of an input does, and to find it may change figures that formulas read. Where such parts are few,
 * each is told by a calculation of its own.
 */
async function calculateParts(
  task: GroupTask,
  target: ModelNode,
  inputs: ModelNode[],
  swept: SweptInput[],
  wanted: WantedFigures,
  context: RouteContext,
) {
  const positionOf = (node: ModelNode) => task.group.positions.get(nodeKey(node))!;
  const moves = figureMover(task);
  // The case names states for such an input, but the group solves it as a number without them.
  const isNumbered = (input: ModelNode) => !task.group.variables[positionOf(input)].node.states;
  // `points` is the same array as in `swept`, not a copy, which is how new figures reach the
  // report.
  const own = inputs.flatMap((input, i) => {
    const isOwn = input.states && (isNumbered(input) || moves(positionOf(input), positionOf(target)));
    return isOwn ? { input, states: input.states!, points: swept[i].points } : [];
  });
  const parts = own.reduce((sum, { points }) => sum + points.length, 0);
  // The limit is on the parts of all these inputs together. Beyond it none is calculated anew, and
  // all keep what the bins told.
  if (parts > Math.min(MOST_SOLVED, mostSolved(task))) return;
  for (const { input, states, points } of own) {
    // Equal weights favour no state, so a part is bounded by its ranges alone.
    const weights = new Float64Array(states.labels.length).fill(1);
    const known = task.address.setting.findings.get(nodeKey(input));
    // What the case says of the input stays true inside a part.
    const within = (range: WeighedRange) =>
      known?.kind === 'likelihood' ? overlaps(rangesFound(known, states), [range]) : [range];
    // A part without a range is a state, found by its label. A range with equal ends becomes an
    // observed value with the state that holds it, and a wider one becomes a likelihood over that
    // range. Each finding stands at the index of its point.
    const findings = points.map(({ label, range }): Finding => {
      if (!range) return { kind: 'state', state: states.labels.indexOf(label) };
      const { lower: value, upper } = range;
      if (value === upper) return { kind: 'state', state: stateHolding(states, value), value };
      return { kind: 'likelihood', weights, ranges: within({ ...range, weight: 1 }) };
    });
    const laws = await lawsGiven(task, target, input, findings, { ...context, workers: context });
    // A point without a law keeps its figures from the bins. A law with a mean is turned into the
    // wanted figures; another is taken as shares of states.
    for (const [i, law] of laws.entries())
      if (law) points[i].figures = 'mean' in law ? figuresOf(law, wanted) : Array.from(law);
  }
}

/**
 * One call fetches the tables of the target with all inputs. For each input the bins are then put
 * together into parts, and the target's figures are worked out for each part.
 */
function sweptInputs(
  { task, answer }: Solved,
  node: ModelNode,
  inputs: ModelNode[],
  wanted: WantedFigures,
  context: RouteContext,
): SweptInput[] {
  const { variables, positions, model } = task.group;
  const variableOf = (each: ModelNode) => variables[positions.get(nodeKey(each))!];
  const target = variableOf(node);
  const joints = jointsOf(task, answer, context);
  const tables = joints.tables(
    target.index,
    inputs.map((input) => variableOf(input).index),
  );
  const given = (shares: Float64Array) => figuresGiven(target, joints.axes?.[target.index], shares, wanted);
  const isByState = stateTeller(samplingOf(task));
  return inputs.map((input, i): SweptInput => {
    const { index } = variableOf(input);
    // The target has the rows: a table of 12 cells and a target of 4 bins leave 3 bins for the
    // input.
    const size = tables[i].length / joints.sizeOf(target);
    // Telling an input by whole states is possible only when no tails are cut off, since a clipped
    // sweep may end inside a state.
    const byState = !isClipped(wanted) && isByState(index, target.index);
    const { parts, of } = partsOf(input, joints.axes?.[index], tables[i], size, { ...wanted, byState });
    const table = merged(tables[i], of, parts.length);
    // Information comes from the table before merging, so neither the choice of parts nor clipped
    // bins change it.
    const { bits } = tableInformation(tables[i], size);
    return {
      node: input.id,
      network: model.networks[input.network].id,
      name: input.name,
      bits,
      points: tablePoints(table, parts, given),
    };
  });
}

function nodeOf({ networks }: EngineModel, { node, network }: NodeName) {
  // Without a network, the first one that has the node is taken.
  const home = networks.find(({ id, positions }) => (network ? id === network : positions.has(node)));
  const found = home?.nodes[home.positions.get(node) ?? -1];
  if (!found) throw new Refusal(`The model has no node “${node}”.`);
  return found;
}

/** Joint tables of a solved group; `axes` when it was cut into bins. */
function jointsOf(task: GroupTask, answer: GroupAnswer | DiscretisedAnswer, context: RouteContext) {
  const { stop } = context;
  // An answer from bins brings its own joints and axes. Otherwise the group is solved over its
  // states, where the sizes are state counts and there are no axes; a group that discreteSolver
  // can't take ends in a refusal.
  if ('joints' in answer) {
    const { axes, joints } = answer;
    return {
      axes,
      sizeOf: ({ index }: Variable) => axes[index].size,
      tables: (variable: number, others: number[]) => joints(variable, others, stop),
    };
  }
  const discrete = discreteSolver(task, context);
  if (!discrete) throw new Refusal('This network takes particles. Calculate the sensitivity with TRAVEX.');
  const { solver, findings } = discrete;
  return {
    sizeOf: ({ node }: Variable) => node.states!.labels.length,
    tables: (variable: number, others: number[]) => jointTables(solver, findings, variable, others, stop),
  };
}

/**
 * The shares are those of the target's states or bins within one part. Names are given back as
 * shares, numbered states go through a distribution over states, and bins yield quantiles from
 * their ranges and moments from the axis.
 */
function figuresGiven(
  { node }: Variable,
  axis: Axis | undefined,
  shares: Float64Array,
  wanted: WantedFigures,
): number[] {
  if (!isNumeric(node)) return Array.from(shares);
  if (node.states || !axis)
    return figuresOf(statesDistribution(node.states!, shares, node.type === 'IntegerInterval'), wanted);
  const { quantile } = rangesDistribution({ ...rangesOf(axis), shares, whole: axis.whole });
  return figuresOf({ ...momentsOf(axis, shares), quantile }, wanted);
}

/**
 * Bins of whole numbers end halfway between them: 2.5 to 5.5 holds 3, 4 and 5, and becomes 3 to 5.
 * The axis must have ends, so callers handle an observed number first.
 */
function rangesOf({ lower, upper, whole }: Axis) {
  const half = whole ? 0.5 : 0;
  return { lower: lower!.map((end) => end + half), upper: upper!.map((end) => end - half) };
}

/** The parts in which an input is told, and the part of each of its bins; -1 for none. */
function partsOf(
  node: ModelNode,
  axis: Axis | undefined,
  table: Float64Array,
  size: number,
  { between: [from, to], byState }: WantedFigures & { byState: boolean },
): { parts: Omit<SweepPoint, 'figures'>[]; of: number[] } {
  const states = node.states?.labels.map((label) => ({ label, x: placeOf({ label }) })) ?? [];
  // On an axis that isn't free, bins and states are the same, and each state is its own part.
  if (!axis?.free) return { parts: states, of: states.map((_, state) => state) };
  // An observed number has one bin, and no range of values.
  if (!axis.lower) return { parts: [{ label: node.name }], of: new Array(size).fill(0) };
  const shares = new Float64Array(size);
  // Adds up the rows, which leaves the input's own share in each bin.
  table.forEach((share, cell) => {
    shares[cell % size] += share;
  });
  const { lower, upper } = rangesOf(axis);
  const middleOf = (bin: number) => (lower[bin] + upper[bin]) / 2;
  // A bin belongs to the state that holds its middle. States that no bin falls into remain as
  // parts, so the indices still match.
  if (byState)
    return { parts: states, of: Array.from(shares, (_, bin) => stateHolding(node.states!, middleOf(bin))) };
  // A single value at the end of a part may be a bin of its own, beside it.
  const endOf = (end: number, next: number, inward: 1 | -1) =>
    lower[next] === end && upper[next] === end ? nextTo(end, inward) : end;
  const found: { lo: number; hi: number; share: number; mid: number }[] = [];
  let below = 0;
  let last = -1;
  // Bins are visited in ascending order, and each goes whole into the part where the middle of its
  // cumulative share lies. Empty bins and those whose middle is outside the wanted stretch get -1.
  const of = Array.from(shares, (share, bin) => {
    const middle = below + share / 2;
    below += share;
    if (!(share > 0) || middle < from || middle > to) return -1;
    // If there were ten parts from 0 to 1, a middle of 0.37 would fall into part 3. A middle
    // exactly at `to` would come out one too high, hence the cap.
    const part = Math.min(SWEPT_PARTS - 1, Math.floor(((middle - from) / (to - from)) * SWEPT_PARTS));
    const hi = endOf(upper[bin], bin + 1, -1);
    // Middles don't decrease, so a changed number means a new part. Numbers that no bin reaches
    // leave no gap, as the index returned is the position in `found`: one wide bin may skip
    // several.
    if (part !== last) found.push({ lo: endOf(lower[bin], bin - 1, 1), hi, share: 0, mid: 0 });
    last = part;
    const own = found[found.length - 1];
    own.hi = hi;
    // A running mean of the bins' middles, weighed by share, which needs the share from before
    // this bin is added: 2 with share 0.1 and then 4 with 0.3 give 1.4 / 0.4 = 3.5.
    own.mid = (own.mid * own.share + middleOf(bin) * share) / (own.share + share);
    own.share += share;
    return found.length - 1;
  });
  const labels = categoryLabels(found);
  return {
    parts: found.map((part, i) => ({
      label: labels[i],
      x: part.mid,
      mean: part.mid,
      range: { lower: part.lo, upper: part.hi },
    })),
    of,
  };
}

/** The table with the bins of its second variable put together. */
function merged(table: Float64Array, of: number[], parts: number): Float64Array {
  const rows = table.length / of.length;
  const found = new Float64Array(rows * parts);
  // With `of` as -1, 0, 0, 1, a row of 0.1, 0.2, 0.3, 0.4 becomes 0.5 and 0.4. Bins of no part are
  // dropped, so the merged table may sum to less than the first.
  table.forEach((share, cell) => {
    const part = of[cell % of.length];
    if (part >= 0) found[Math.floor(cell / of.length) * parts + part] += share;
  });
  return found;
}
