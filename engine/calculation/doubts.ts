import type { NodeResult, SummaryStatistics } from '../../common/document/resultTypes';
import { formulaNames } from '../../common/expressions/formula';
import { toldShareErrors } from '../../common/results/toldShareErrors';
import type { GroupAddress, GroupTask, SolverContext } from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import type { CaseSetting, EngineModel, Variable } from '../document/networkModel';
import { formulasOf } from '../document/nodeExpression';
import { isNumber } from '../document/states';
import { errorWithoutParts, movedBy, movedShares, PARTS, toldStateErrors } from '../results/errors';
import { distributionOf, stateShares } from '../results/nodeResult';
import { unlessRefused } from '../work/refusal';
import { solveGroup } from './solveGroup';
import type { Solved } from './solveInStages';
import { type Source, sourceFromResult } from './sources';

/*
 * What a calculation takes from draws is an input with an error, and the error goes along. The draws come in independent
 * runs. Whatever is read of them is read again with each part of the runs left out, and the reader is calculated with
 * that, too: how far its figures move is the error that they have from what they read. In the books: a jackknife by groups.
 */

/** Laws that a group reads. */
type Feeds = Pick<GroupAddress, 'feeds'>;

/** What a group reads, each time with another part of the runs left out that it rests on. */
export interface Doubts {
  settings: CaseSetting[];
  /** One of the numbers in them has an error. */
  isMoved: boolean;
  /** Absent where no law that the group reads has such an error. `whole`: by as few draws, but of all runs. */
  feeds?: { whole: Feeds; without: Feeds[] };
}

/** A group as it comes out by that. */
export interface DoubtedAnswers {
  whole: Solved;
  without: Solved[];
}

/** So many draws tell how far a figure moves. */
const MOST_DRAWS = 1000;

export function fewDraws(count: number): number {
  return Math.min(count, MOST_DRAWS);
}

/** For each part of the runs. */
export function byPart<T>(value: (part: number) => T): T[] {
  return Array.from({ length: PARTS }, (_, part) => value(part));
}

/** Solves a group, also by what the errors of all that it reads make of it. */
export async function solveWithDoubts(
  model: EngineModel,
  address: GroupAddress,
  doubts: Doubts | undefined,
  context: SolverContext,
): Promise<Solved> {
  const solved = await solveAt(model, address, context);
  const { settings, isMoved, feeds } = doubts ?? {};
  if (!settings || (!isMoved && !feeds) || !solved.answer.variables.length) return solved;
  const solve = async (setting: CaseSetting, read?: Feeds) => {
    const moved = { ...address, ...read, setting, count: fewDraws(address.count) };
    const found = await unlessRefused(() => solveAt(model, moved, context));
    return found?.answer.variables.length ? found : undefined;
  };
  const whole = await solve(address.setting, feeds?.whole);
  if (!whole) return solved;
  const without: Solved[] = [];
  // What can't be calculated with a number a little beside the right one tells nothing of the error.
  for (const [part, setting] of settings.entries())
    without.push((await solve(setting, feeds?.without[part])) ?? whole);
  return { ...solved, doubts: { whole, without } };
}

async function solveAt(model: EngineModel, address: GroupAddress, context: SolverContext): Promise<Solved> {
  const task = groupTask(model, address);
  return { task, answer: await solveGroup(task, context) };
}

/** The source as its readers see it by few draws, and with each part of the runs left out; nothing where none is known to matter. */
export function doubtedSource(source: Source): { whole: Source; without: Source[] } | undefined {
  const { node, solved, stored, draws } = source;
  if (solved) {
    const { doubts } = solved;
    return (
      doubts && {
        whole: { ...source, solved: doubts.whole },
        without: doubts.without.map((each) => ({ ...source, solved: each })),
      }
    );
  }
  // Draws that are still held bring their runs along.
  if (draws || !stored || !hasErrors(stored.summaryStatistics)) return undefined;
  return {
    whole: source,
    without: byPart((part) => ({ ...source, ...movedResult(source, stored, part), node })),
  };
}

/** Whether a figure rests on draws; one without any error may rest on a guess all the same. */
export function hasErrors(statistics: SummaryStatistics = {}): boolean {
  const { exact, stateSamplingErrors, particleSamplingError, unresolvedState } = statistics;
  const errors = [particleSamplingError, unresolvedState?.bound, ...(stateSamplingErrors ?? [])];
  return !exact && errors.some((error) => !!error);
}

/** What the stored result would say if it were off by its error. */
function movedResult(
  { node, readable, marginal }: Source,
  stored: NodeResult,
  part: number,
): Partial<Source> {
  const { resultValues } = stored;
  const known = resultValues.map(({ value }) => value);
  const shares = node.states && movedShares(known, toldShareErrors(stored), part, node.index);
  const moved = shares && resultValues.map((each, state) => ({ ...each, value: shares[state] }));
  const byStates = moved && sourceFromResult(node, { ...stored, resultValues: moved });
  if (byStates && !isNumber(node)) return byStates;
  const by = movedBy(stored.summaryStatistics?.particleSamplingError ?? 0, part, node.index);
  const { distribution } = readable!;
  return {
    ...byStates,
    marginal:
      marginal?.kind === 'bins'
        ? {
            ...marginal,
            lower: marginal.lower.map((x) => x + by),
            upper: marginal.upper.map((x) => x + by),
          }
        : marginal,
    readable: {
      node,
      shares,
      distribution: distribution && {
        ...distribution,
        mean: distribution.mean + by,
        mode: distribution.mode + by,
        cdf: (x) => distribution.cdf(x - by),
        above: (x) => distribution.above(x - by),
        quantile: (share) => distribution.quantile(share) + by,
        tailMean: (share) => distribution.tailMean(share) + by,
      },
    },
  };
}

/** The results with the errors that they have from what their networks have read. */
export function withReadErrors(
  { networks }: EngineModel,
  results: readonly NodeResult[],
  solved: Iterable<Solved>,
): NodeResult[] {
  const moved = new Map<string, { variable: Variable; solved: Solved }>();
  for (const each of solved) {
    const { task, doubts } = each;
    // Dynamic discretisation tells no errors.
    if (!doubts || task.group.group.engine === 'dd') continue;
    // The state of a number is told with it.
    for (const variable of task.group.variables.filter((one) => hasMoved(one, doubts)))
      for (const { network, id } of variable.as.filter(({ index }) => index >= 0))
        moved.set(`${networks[network].id}|${id}`, { variable, solved: each });
  }
  return results.map((result) => {
    const known = moved.get(`${result.network}|${result.node}`);
    return known ? withErrorsOf(result, known.variable, known.solved) : result;
  });
}

/** Draws by the same random numbers stay the same, unless something that they rest on moves. */
function hasMoved({ index }: Variable, { whole, without }: DoubtedAnswers): boolean {
  const told = ({ answer: { variables, draws } }: Solved) => {
    const { marginal } = variables[index];
    return {
      column: marginal.kind === 'draws' ? draws!.columns[index] : undefined,
      rest: JSON.stringify(marginal),
    };
  };
  const still = told(whole);
  return without.some((each) => {
    const { column, rest } = told(each);
    if (rest !== still.rest) return true;
    return (
      !!column &&
      (!!each.answer.draws!.weights || column.some((value, i) => !Object.is(value, still.column![i])))
    );
  });
}

function withErrorsOf(result: NodeResult, variable: Variable, { task, doubts }: Solved): NodeResult {
  const { exact: _, computed: __, unresolvedState, ...statistics } = result.summaryStatistics ?? {};
  const { whole, without } = doubts!;
  const [still, ...moved] = [whole, ...without].map(({ answer }) => ({
    law: distributionOf(variable, answer),
    shares: stateShares(variable, answer),
  }));
  const readError = (figure: (known: typeof still) => number | undefined) => {
    const [value, ...others] = [still, ...moved].map((known) => figure(known) ?? Number.NaN);
    return errorWithoutParts(value, others) || 0;
  };
  const { mean, percentiles, stateSamplingErrors } = statistics;
  const percentileReadErrors =
    still.law &&
    mapValues(percentiles, (_, percent) => readError(({ law }) => law?.quantile(Number(percent) / 100)));
  const shares = result.resultValues.map(({ value }) => value);
  return {
    ...result,
    summaryStatistics: {
      ...statistics,
      ...(unresolvedState && !isOfNumbers(task, variable) && { unresolvedState }),
      ...(percentileReadErrors && {
        ...(typeof mean === 'number' && {
          particleSamplingError: Math.hypot(
            statistics.particleSamplingError ?? 0,
            readError(({ law }) => law?.mean),
          ),
        }),
        percentileSamplingErrors: mapValues(percentileReadErrors, (error, percent) =>
          Math.hypot(statistics.percentileSamplingErrors?.[percent] ?? 0, error),
        ),
        percentileReadErrors,
      }),
      ...(still.shares &&
        toldStateErrors(
          shares,
          shares.map((_, state) =>
            Math.hypot(
              stateSamplingErrors?.[state] ?? 0,
              readError((known) => known.shares?.[state]),
            ),
          ),
        )),
    },
  };
}

function mapValues(figures: Record<string, number> = {}, change: (value: number, key: string) => number) {
  return Object.fromEntries(Object.entries(figures).map(([key, value]) => [key, change(value, key)]));
}

/** A formula of numbers read, and of what is calculated from such alone: that its draws are alike hides no other value. */
function isOfNumbers(task: GroupTask, { index, node, names, parents, copies }: Variable): boolean {
  const { group, feeds } = task;
  const { table } = node;
  if (copies || feeds.has(index) || table.kind !== 'expressions' || table.partitions.length) return false;
  if (table.expressions.some(({ kind }) => kind !== 'value')) return false;
  return table.expressions
    .flatMap(formulasOf)
    .flatMap(formulaNames)
    .flatMap((name) => names.get(name) ?? [])
    .every((position) => isOfNumbers(task, group.variables[parents[position]]));
}
