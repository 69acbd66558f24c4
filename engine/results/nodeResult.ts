import type {
  MixtureComponent,
  NodeResult,
  ResultValue,
  SummaryStatistics,
} from '../../common/document/resultTypes';
import { keptFor } from '../../common/lists/keptFor';
import type { Distribution } from '../../common/results/distribution';
import { exactDistribution } from '../../common/results/exactForm';
import type { GroupAddress, GroupAnswer, GroupTask, Marginal } from '../document/groupAnswer';
import { groupTaskAt } from '../document/groupTask';
import type { ModelNode, ModelTable, NodeStates, Variable } from '../document/networkModel';
import { asKnown } from '../document/numberSetting';
import { isEndless, isNumber } from '../document/states';
import type { RouteContext } from '../work/routeContext';
import { spread } from '../work/spread';
import type { TaskContext } from '../work/taskContext';
import { knownOf, lawOfKnown } from './calculatedNode';
import { rangesOfStates, statesDistribution } from './distribution';
import { drawnValues, rangeLabel } from './drawnRanges';
import {
  drawnErrors,
  drawnShares,
  effectiveSize,
  runLaws,
  samplingErrors,
  sortedRuns,
  stateErrors,
  statelessShare,
  unreachedBound,
} from './errors';
import { sharesIn, statesHolding, statesOfNumber } from './numberStates';
import { pictureOfDraws, pictureOfMarginal, pictureOfStates } from './picture';
import { drawsDistribution, infiniteShare, type SortedDraws, sortDraws } from './sortedDraws';
import { numericStatistics } from './statistics';

/** The results of all nodes of a group, network by network. `known`: figures made before, by variable. */
export function nodeResults(
  task: GroupTask,
  answer: GroupAnswer,
  known: ReadonlyMap<number, Figures> = new Map(),
): NodeResult[] {
  const { group } = task;
  const { networks } = group.model;
  const byNode = new Map<ModelNode, NodeResult>();
  for (const variable of group.variables) {
    // The state of a number is told with it.
    if (!variable.as.length || variable.as[0].index < 0) continue;
    const { resultValues, ...others } =
      known.get(variable.index) ?? variableResult(asKnown(variable, task), answer);
    for (const node of variable.as) {
      // Joined nodes of equal states may call them differently.
      const values = node.states
        ? resultValues.map((each, state) => ({ ...each, label: node.states!.labels[state] }))
        : resultValues;
      const { id, nodes } = networks[node.network];
      byNode.set(nodes[node.index], { network: id, node: node.id, resultValues: values, ...others });
    }
  }
  return group.group.networks.flatMap((network) => networks[network].nodes.map((node) => byNode.get(node)!));
}

/** Draws in all columns from which on other workers are worth asking. */
const WORTH_SPREADING = 1_000_000;

/** The same, with the help of other workers where there are many draws. `work`: what it counts in the run's progress. */
export async function spreadNodeResults(
  task: GroupTask,
  answer: GroupAnswer,
  { workers, run }: Pick<TaskContext, 'run'> & { workers?: RouteContext },
  work: number,
): Promise<NodeResult[]> {
  const { variables, draws, mode } = answer;
  const drawn = task.group.variables.filter(({ index }) => variables[index].marginal.kind === 'draws');
  if (!workers || workers.threads < 2 || drawn.length * (draws?.count ?? 0) < WORTH_SPREADING) {
    const results = nodeResults(task, answer);
    run.done(work);
    return results;
  }
  const blocks = Math.min(drawn.length, 2 * workers.threads);
  const inputs = Array.from({ length: blocks }, (_, block): FiguresInput => {
    const indices = drawn.filter((_, i) => i % blocks === block).map(({ index }) => index);
    return { address: task.address, indices, answer: { variables, draws, mode }, work: work / drawn.length };
  });
  const found = await spread(workers, 'variableFigures', inputs);
  const figures = found.flatMap((each, block) =>
    each.map((figure, i) => [inputs[block].indices[i], figure] as const),
  );
  return nodeResults(task, answer, new Map(figures));
}

export type Figures = Omit<NodeResult, 'node' | 'network'>;
export type Told = Pick<GroupAnswer, 'variables' | 'draws' | 'mode'>;

interface FiguresInput {
  address: GroupAddress;
  /** Variables whose figures are asked for. */
  indices: number[];
  answer: Told;
  /** What each counts in the run's progress. */
  work: number;
}

/** Figures of some variables of a group, on any worker. */
export async function variableFigures(
  { address, indices, answer, work }: FiguresInput,
  { documents, stop, run }: TaskContext,
): Promise<Figures[]> {
  const task = await groupTaskAt(address, documents);
  return indices.map((index) => {
    stop.check();
    const result = variableResult(asKnown(task.group.variables[index], task), answer);
    run.done(work);
    return result;
  });
}

/** The figures of one variable. */
export function variableResult(variable: Variable, answer: Told): Figures {
  const { node, index } = variable;
  const { statistics } = answer.variables[index];
  const whole = node.type === 'IntegerInterval';
  const states = statesOfNumber(variable);
  const result = node.states
    ? statesResult(node, index, answer)
    : states
      ? rangesResult(variable, states, answer)
      : numberResult(answer, index, whole, node);
  return { ...result, summaryStatistics: { ...result.summaryStatistics, ...statistics } };
}

function numberResult(
  answer: Told,
  index: number,
  whole: boolean,
  { table }: ModelNode,
  steps?: ArrayLike<number>,
): Figures {
  const { marginal } = answer.variables[index];
  return marginal.kind === 'draws'
    ? drawnResult(answer, index, whole, table)
    : numericResult(marginal as Computed, whole, answer.mode === 'dd', steps);
}

/** A number that is told by states: all its own figures, and how likely each state is. */
function rangesResult(variable: Variable, states: NodeStates, answer: Told): Figures {
  const { index, node, state } = variable;
  // The density of a number that follows from its state jumps from one to the next.
  const followsState = state !== undefined && state < index;
  const { resultValues: numbers, summaryStatistics } = numberResult(
    answer,
    index,
    node.type === 'IntegerInterval',
    node,
    followsState ? states.lower : undefined,
  );
  const { shares, column } = statesOf(variable, states, answer);
  const { exact, ...errors } = summaryStatistics!;
  const guessed = followsState ? guessedShare(states, shares) : 0;
  return {
    resultValues: states.labels.map((label, i) => ({ label, value: shares[i] })),
    numbers,
    summaryStatistics: {
      ...errors,
      ...(column && stateErrors(answer.draws!, column, shares, states.labels, () => true)),
      ...(guessed ? { guessedWidth: guessed } : exact && { exact }),
    },
  };
}

/**
 * How likely each state of a number is: as its own variable tells, or the number's law; `column`: the state of each draw, where
 * draws are all that is known.
 */
function statesOf(
  { index, node, state }: Variable,
  states: NodeStates,
  answer: Told,
): { shares: Float64Array; column?: Float64Array } {
  const { variables, draws } = answer;
  const size = states.labels.length;
  const own = state === undefined ? undefined : variables[state].marginal;
  if (own?.kind === 'states') return { shares: own.shares };
  if (variables[index].marginal.kind !== 'draws' && !(own && state! < index))
    return { shares: sharesIn(states, distributionOf({ index, node }, answer)!) };
  const column = own ? draws!.columns[state!] : statesHolding(states, node, draws!.columns[index]);
  return { column, shares: drawnShares(column, size, draws!.weights) };
}

/** The probability of each state of a variable's nodes; nothing where they have none. */
export function stateShares(variable: Variable, answer: Told): Float64Array | undefined {
  const { states } = variable.node;
  if (states) return sharesOf(answer, variable.index, states.labels.length);
  const told = statesOfNumber(variable);
  return told && statesOf(variable, told, answer).shares;
}

function statesResult(node: ModelNode, index: number, answer: Told): Figures {
  const { labels } = node.states!;
  const whole = node.type === 'IntegerInterval';
  const { marginal } = answer.variables[index];
  const dd = answer.mode === 'dd';
  const shares = sharesOf(answer, index, labels.length);
  const impossible = impossibleStates(node);
  const numeric = node.type === 'ContinuousInterval' || node.type === 'IntegerInterval';
  const sampled =
    marginal.kind === 'draws' &&
    stateErrors(
      answer.draws!,
      answer.draws!.columns[index],
      shares,
      labels,
      (state) => !impossible.includes(labels[state]),
    );
  const missing =
    marginal.kind === 'draws' ? statelessShare(answer.draws!.columns[index], answer.draws!.weights) : 0;
  const guessed = numeric ? guessedShare(node.states!, shares) : 0;
  const law = numeric && statesDistribution(node.states!, shares, whole);
  return {
    resultValues: labels.map((label, state) => ({ label, value: shares[state] })),
    ...(isNumber(node) && { numbers: numbersWithin(node.states!, shares) }),
    summaryStatistics: {
      ...(missing > 0 && { undefined: missing }),
      ...(guessed > 0 && { guessedWidth: guessed }),
      ...(law && { ...numericStatistics(law, !dd), picture: pictureOfStates(node.states!, shares, whole) }),
      ...(law && sampled && samplingErrors(runLaws(node, answer.draws!, answer.draws!.columns[index]))),
      ...(sampled || (!dd && !guessed && { exact: true })),
      ...(impossible.length && { impossibleStates: impossible }),
    },
  };
}

/** Where the number of a node lies of which the state is all that is known. */
export function numbersWithin(states: NodeStates, shares: Float64Array): ResultValue[] {
  const { lower, upper, shares: values } = rangesOfStates(states, shares);
  return Array.from(values, (value, i) => ({ label: rangeLabel(lower[i], upper[i]), value })).filter(
    ({ value }) => value > 0,
  );
}

/** A smaller probability of states whose width is a guess tells in no figure. */
const LEAST_GUESSED = 2e-3;

/** The probability that lies in states without an end of which nothing else is known. */
export function guessedShare(states: NodeStates, shares: ArrayLike<number>): number {
  const guessed = states.labels.reduce(
    (sum, _, state) => sum + (isEndless(states, state) ? shares[state] : 0),
    0,
  );
  return guessed >= LEAST_GUESSED ? guessed : 0;
}

/** The probability of each state of a variable that has states. */
export function sharesOf({ variables, draws }: Told, index: number, states: number): Float64Array {
  const { marginal } = variables[index];
  if (marginal.kind === 'states') return marginal.shares;
  return drawnShares(draws!.columns[index], states, draws!.weights);
}

/** States that no column of the node's table gives any chance. */
const impossibleStates = keptFor((node: ModelNode): string[] => {
  const { labels } = node.states!;
  const { table } = node;
  const never =
    table.kind === 'grid'
      ? labels.filter((_, state) => {
          for (let cell = state; cell < table.cells.length; cell += labels.length)
            if (table.cells[cell] > 0) return false;
          return true;
        })
      : [];
  return never;
});

function drawnResult(answer: Told, index: number, whole: boolean, table: ModelTable): Figures {
  const draws = answer.draws!;
  const column = draws.columns[index];
  const ordered = sortedRuns(draws, column);
  const sorted = ordered.all;
  const effective = effectiveSize(draws);
  const valueless = sorted.missing + (1 - sorted.missing) * infiniteShare(sorted);
  const law = drawsDistribution(sorted, whole);
  const { distinctFraction = Infinity } = answer.variables[index].statistics ?? {};
  const options = { whole, distinct: distinctFraction * draws.count };
  const figures = numericStatistics(law, true);
  return {
    ...drawnValues(sorted, { whole, effective }),
    summaryStatistics: {
      effective,
      ...figures,
      picture: pictureOfDraws(sorted, { whole, effective, table, ...figures }),
      ...(unseenValues(sorted, draws.count) ?? drawnErrors(draws, ordered, law, options)),
      ...(valueless > 0 && { undefined: valueless }),
    },
  };
}

/**
 * Draws that are all alike say nothing of the values that come more rarely than once in so many, nor how sure their own
 * value is: it may be a figure taken from other draws.
 */
function unseenValues({ values, missing }: SortedDraws, particles: number): SummaryStatistics | undefined {
  const [least, greatest] = [values[0], values[values.length - 1]];
  if (missing || least !== greatest || !Number.isFinite(least)) return undefined;
  return { unresolvedState: { state: 'another value', particles, bound: unreachedBound(particles) } };
}

type Computed = Exclude<Marginal, { kind: 'draws' | 'states' }>;

function numericResult(marginal: Computed, whole: boolean, dd: boolean, steps?: ArrayLike<number>): Figures {
  const distribution = lawOfKnown(marginal, whole)!;
  const exact: SummaryStatistics = dd ? {} : { exact: true };
  if (!dd && marginal.kind === 'form') exact.exactForm = marginal.form;
  return {
    resultValues: computedValues(marginal, distribution, whole),
    summaryStatistics: {
      ...numericStatistics(distribution, !dd),
      ...exact,
      picture: pictureOfMarginal(marginal, whole, steps),
    },
  };
}

/** Ranges in which an exact law is told. */
const EXACT_RANGES = 50;
const MOST_POINTS = 1000;

function computedValues(marginal: Computed, distribution: Distribution, whole: boolean): ResultValue[] {
  if (marginal.kind === 'value') return [{ label: String(marginal.value), value: 1 }];
  if (marginal.kind === 'bins') {
    const { lower, upper, shares } = marginal;
    return Array.from(shares, (value, i) => ({ label: rangeLabel(lower[i], upper[i]), value }));
  }
  const { form } = marginal;
  if (form.kind === 'pmf' && form.values.length <= MOST_POINTS) {
    return form.values
      .map((value, i) => ({ label: String(value), value: form.probs[i] }))
      .sort((a, b) => Number(a.label) - Number(b.label));
  }
  if (whole || form.kind === 'pmf')
    return wholeRanges(
      distribution,
      Math.floor(distribution.quantile(0.0005)),
      Math.ceil(distribution.quantile(0.9995)),
    );
  const total = form.components.reduce((sum, { weight }) => sum + weight, 0);
  const isPoint = ({ family }: MixtureComponent) => family === 'Atom';
  const points = new Map<number, number>();
  for (const { params, weight } of form.components.filter(isPoint))
    if (weight > 0) points.set(params[0], (points.get(params[0]) ?? 0) + weight / total);
  const entries = [...points].map(([place, value]) => ({ place, label: String(place), value }));
  // What is rare beside a single value still shows where it lies.
  const spread = form.components.filter((each) => !isPoint(each) && each.weight > 0);
  if (spread.length) {
    const share = spread.reduce((sum, { weight }) => sum + weight, 0) / total;
    const { cdf, quantile } = points.size ? exactDistribution({ ...form, components: spread }) : distribution;
    const [low, high] = [quantile(0.0005), quantile(0.9995)];
    const even = Array.from({ length: EXACT_RANGES + 1 }, (_, i) => low + (i * (high - low)) / EXACT_RANGES);
    const inside = [...points.keys()].filter((place) => place > low && place < high);
    const edges = [...new Set([...even, ...inside])].sort((one, other) => one - other);
    edges.slice(1).forEach((end, i) => {
      // What lies beyond the outer edges is told with the outer ranges.
      const below = i === 0 ? 0 : cdf(edges[i]);
      const upTo = i === edges.length - 2 ? 1 : cdf(end);
      const value = share * Math.max(0, upTo - below);
      // A single value at its lower end stands before the range.
      entries.push({ place: edges[i] + (end - edges[i]) / 2, label: rangeLabel(edges[i], end), value });
    });
  }
  return entries.sort((one, other) => one.place - other.place).map(({ label, value }) => ({ label, value }));
}

function wholeRanges({ cdf }: Distribution, first: number, last: number): ResultValue[] {
  // Beyond 2^53 a step of 1 leads nowhere.
  const least = Number.EPSILON * Math.max(-first, last);
  const size = Math.ceil(Math.max(1, least, (last - first + 1) / MOST_POINTS));
  const entries: ResultValue[] = [];
  for (let from = first; from <= last; from += size) {
    const to = from + size - 1;
    const below = from === first ? 0 : cdf(from - 1);
    const upTo = to >= last ? 1 : cdf(to);
    entries.push({ label: rangeLabel(from, to), value: Math.max(0, upTo - below) });
  }
  return entries;
}

/** What the figures of a variable on the number line, or of states that are numbers, are read from. */
export function distributionOf(
  { node, index }: Pick<Variable, 'node' | 'index'>,
  answer: Told,
): Distribution | undefined {
  const { marginal } = answer.variables[index];
  const known = knownOf(node, marginal, (states) => sharesOf(answer, index, states));
  return lawOfKnown(known, node.type === 'IntegerInterval', () =>
    sortDraws(answer.draws!.columns[index], answer.draws!.weights),
  );
}
