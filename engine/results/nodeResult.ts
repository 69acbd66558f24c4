import type {
  MixtureComponent,
  NodeResult,
  ResultValue,
  SummaryStatistics,
} from '../../common/document/resultTypes';
import { keptFor } from '../../common/lists/keptFor';
import { type Distribution, rangesDistribution } from '../../common/results/distribution';
import { exactDistribution } from '../../common/results/exactForm';
import type { GroupAddress, GroupAnswer, GroupTask, Marginal, VariableAnswer } from '../document/groupAnswer';
import { groupTaskAt } from '../document/groupTask';
import type { ModelNode, ModelTable, NodeStates, Variable } from '../document/networkModel';
import { areUneven, closedRange, isEndless } from '../expressions/stateNumbers';
import type { RouteContext } from '../work/routeContext';
import { spread } from '../work/spread';
import type { TaskContext } from '../work/taskContext';
import { statesDistribution } from './distribution';
import { drawnValues, rangeLabel } from './drawnRanges';
import {
  drawnRunLaw,
  drawnShares,
  effectiveSize,
  runLaws,
  samplingErrors,
  sortedRuns,
  stateErrors,
  statelessShare,
  unreachedBound,
  withContentErrors,
} from './errors';
import { pictureOfDraws, pictureOfMarginal, pictureOfStates } from './picture';
import { drawsDistribution, infiniteShare, type SortedDraws, sortDraws } from './sortedDraws';
import { numericStatistics, percentileFigures } from './statistics';

/** The results of all nodes of a group, network by network. `known`: figures made before, by variable. */
export function nodeResults(
  { group }: GroupTask,
  answer: GroupAnswer,
  known: ReadonlyMap<number, Figures> = new Map(),
): NodeResult[] {
  const { networks } = group.model;
  const byNode = new Map<ModelNode, NodeResult>();
  for (const variable of group.variables) {
    if (!variable.as.length) continue;
    const { resultValues, ...others } = known.get(variable.index) ?? variableResult(variable, answer);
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

/** The answer as it tells the number of a variable with states, where that was solved on the number line. */
function onLine({ variables, draws, ...answer }: Told, index: number): Told | undefined {
  const { line } = variables[index];
  const numbers = draws?.numbers?.[index];
  return (
    line && {
      ...answer,
      variables: variables.with(index, { ...variables[index], marginal: line }),
      ...(numbers && { draws: { ...draws!, columns: { [index]: numbers } as unknown as Float64Array[] } }),
    }
  );
}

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
  const { group } = await groupTaskAt(address, documents);
  return indices.map((index) => {
    stop.check();
    const result = variableResult(group.variables[index], answer);
    run.done(work);
    return result;
  });
}

/** The figures of one variable. */
export function variableResult({ node, index }: Variable, answer: Told): Figures {
  const { statistics } = answer.variables[index];
  const whole = node.type === 'IntegerInterval';
  const result = node.states ? statesResult(node, index, answer) : numberResult(answer, index, whole, node);
  return { ...result, summaryStatistics: { ...result.summaryStatistics, ...statistics } };
}

function numberResult(answer: Told, index: number, whole: boolean, { table }: ModelNode): Figures {
  const { marginal } = answer.variables[index];
  return marginal.kind === 'draws'
    ? drawnResult(answer, index, whole, table)
    : numericResult(marginal as Computed, whole, answer.mode === 'dd');
}

function statesResult(node: ModelNode, index: number, answer: Told): Figures {
  const { labels } = node.states!;
  const whole = node.type === 'IntegerInterval';
  const lined = onLine(answer, index);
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
  const guessed = numeric && !lined ? guessedShare(node.states!, shares) : 0;
  const isDrawn = numeric && !lined && areContentsDrawn(node);
  const law = numeric && !lined && statesDistribution(node.states!, shares, whole);
  const errors = law && sampled && samplingErrors(runLaws(node, answer.draws!, answer.draws!.columns[index]));
  const isSure = !guessed && !isDrawn && !answer.variables[index].statistics?.outsideStates;
  return {
    resultValues: labels.map((label, state) => ({
      label,
      value: shares[state],
      ...(numeric && node.states!.inside?.[state] && { within: closedRange(node.states!, state) }),
    })),
    summaryStatistics: {
      ...(missing > 0 && { undefined: missing }),
      ...(guessed > 0 && { guessedWidth: guessed }),
      ...(lined && numberStatistics(lined, index, whole, node)),
      ...(law && { ...numericStatistics(law, !dd), picture: pictureOfStates(node.states!, shares, whole) }),
      ...(errors &&
        (isDrawn ? withContentErrors(errors, shares, node.states!, law, answer.draws!.count) : errors)),
      ...(sampled || (!dd && isSure && { exact: true })),
      ...(impossible.length && { impossibleStates: impossible }),
    },
  };
}

/** The figures of its number. Where states are told, nobody can read percentiles from ranges, nor a form. */
function numberStatistics(answer: Told, index: number, whole: boolean, node: ModelNode): SummaryStatistics {
  const {
    exactForm: _,
    exact: __,
    ...statistics
  } = numberResult(answer, index, whole, node).summaryStatistics!;
  if (answer.mode !== 'dd') return statistics;
  const { quantile } = computedDistribution(answer.variables[index].marginal as Computed, whole);
  return { ...statistics, percentiles: percentileFigures(quantile) };
}

/** Draws tell what lies in states that are very wide, where others decide it. */
export function areContentsDrawn({ parents, states }: ModelNode): boolean {
  return parents.length > 0 && !!states?.inside?.some((numbers) => numbers && areUneven(numbers));
}

/** A smaller probability of states whose width is a guess tells in no figure. */
const LEAST_GUESSED = 2e-3;

/** The probability that lies in states without an end of which nothing else is known. */
export function guessedShare(states: NodeStates, shares: ArrayLike<number>): number {
  const guessed = states.labels.reduce(
    (sum, _, state) => sum + (isEndless(states, state) && !states.inside?.[state] ? shares[state] : 0),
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
  const { all: sorted, runs } = sortedRuns(draws, column);
  const effective = effectiveSize(draws);
  const valueless = sorted.missing + (1 - sorted.missing) * infiniteShare(sorted);
  const figures = numericStatistics(drawsDistribution(sorted, whole), true);
  return {
    ...drawnValues(sorted, { whole, effective }),
    summaryStatistics: {
      effective,
      ...figures,
      picture: pictureOfDraws(sorted, { whole, effective, table, ...figures }),
      ...(unseenValues(sorted, draws.count) ?? samplingErrors(runs.map((run) => drawnRunLaw(run, whole)))),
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

function numericResult(marginal: Computed, whole: boolean, dd: boolean): Figures {
  const distribution = computedDistribution(marginal, whole);
  const exact: SummaryStatistics = dd ? {} : { exact: true };
  if (!dd && marginal.kind === 'form') exact.exactForm = marginal.form;
  return {
    resultValues: computedValues(marginal, distribution, whole),
    summaryStatistics: {
      ...numericStatistics(distribution, !dd),
      ...exact,
      picture: pictureOfMarginal(marginal, whole),
    },
  };
}

function computedDistribution(marginal: Computed, whole: boolean): Distribution {
  switch (marginal.kind) {
    case 'form':
      return exactDistribution(marginal.form);
    case 'value':
      return rangesDistribution({ lower: [marginal.value], upper: [marginal.value], shares: [1] });
    case 'bins':
      return rangesDistribution({ ...marginal, whole });
  }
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
  const size = Math.max(1, Math.ceil((last - first + 1) / MOST_POINTS));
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
  const whole = node.type === 'IntegerInterval';
  const { marginal }: VariableAnswer = answer.variables[index];
  const lined = node.states && onLine(answer, index);
  if (lined) return distributionOf({ index, node: { ...node, states: undefined } }, lined);
  if (node.states) {
    if (!node.states.lower) return undefined;
    return statesDistribution(node.states, sharesOf(answer, index, node.states.labels.length), whole);
  }
  if (marginal.kind === 'draws') {
    return drawsDistribution(sortDraws(answer.draws!.columns[index], answer.draws!.weights), whole);
  }
  return marginal.kind === 'states' ? undefined : computedDistribution(marginal, whole);
}
