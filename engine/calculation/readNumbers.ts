/*
 * Turns figures of solved nodes, such as a mean or a probability, into numbers that other nodes
 * take in a case. A solved variable or a stored result first becomes a reading: the figure from
 * all runs and, where it has errors, the same figure with one part of the runs left out.
 * `withNumber` then writes the first into the case's setting and the others into the parallel
 * settings of the doubts, so errors travel on with the number. Callers must pass the returned
 * setting and doubts to the next call, as arguments of later figures may use constants set by
 * earlier ones.
 */
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { type Formula, FormulaError } from '../../common/expressions/formula';
import { toldShareErrors } from '../../common/results/toldShareErrors';
import type { GroupAnswer } from '../document/groupAnswer';
import type { CaseSetting, Finding, HardFinding, ModelNode, Variable } from '../document/networkModel';
import { nodeKey } from '../document/networkModel';
import { asKnown } from '../document/numberSetting';
import type { ReadNumber } from '../document/preparedGroup';
import { stateHolding } from '../document/states';
import { errorWithoutParts, leastCounted, movedBy, movedShares, withoutPart } from '../results/errors';
import { figureOf, type ReadableNode } from '../results/figures';
import { distributionOf, sharesOf, stateShares, variableResult } from '../results/nodeResult';
import { Refusal } from '../work/refusal';
import { byPart, type Doubts, doubtedSource } from './doubts';
import type { Solved } from './solveInStages';
import type { Source } from './sources';

/** A node of which others read figures. */
export interface Reading {
  whole: ReadableNode;
  /** The same figure as it would be without a part of the runs that it rests on; absent where it rests on none. */
  withoutPart?(figure: (read: ReadableNode) => number, part: number): number;
  /** The least error of a probability that is counted among its draws. */
  leastError?: number;
}

/** `node`: the one that is read, where several are the same variable. */
export function readingOf(
  { task, answer, doubts }: Solved,
  of: Variable,
  node = of.as[0] ?? of.node,
): Reading {
  const variable = asKnown(of, task);
  // Shares and distribution come from the variable, but the node is the one asked for, which
  // matters where several nodes are one variable.
  const readable = (from: Readable) => ({ ...readableVariable(variable, from), node });
  const whole = readable(answer);
  const parts = answersWithoutParts(variable, answer)?.map(readable);
  const { draws } = answer;
  // At 0 the floor that `withNumber` puts under the error has no effect; weighted draws and nodes
  // with states get none here.
  const leastError = parts && draws && !draws.weights && !variable.node.states ? leastCounted(draws) : 0;
  if (!doubts)
    return { whole, leastError, ...(parts && { withoutPart: (figure, part) => figure(parts[part]) }) };
  // Variables are looked up by the same index, so these tasks must number the group's variables
  // alike.
  const [still, ...moved] = [doubts.whole, ...doubts.without].map(({ task, answer: known }) => ({
    ...readableVariable(task.group.variables[variable.index], known),
    node,
  }));
  return {
    whole,
    leastError,
    // Adds two shifts: that of the node's own draws and that of what was read before. With a whole
    // of 5, 5.2 without the part, and doubted answers of 4.8 against 5.1, the result is 5.2 + 4.8
    // - 5.1 = 4.9. Subtracting `still` and not `whole` keeps other differences between the two
    // solutions out.
    withoutPart: (figure, part) => figure(parts?.[part] ?? whole) + figure(moved[part]) - figure(still),
  };
}

/** As `doubtedSource`, for readers that take a law from draws, and not the draws with their errors. */
export function sourceWithoutParts(source: Source): ReturnType<typeof doubtedSource> {
  const doubted = doubtedSource(source);
  const { node } = source;
  // With no doubts from further up, each part starts from the source itself, and only its own
  // draws are left out.
  const { whole, without } = doubted ?? { whole: source, without: byPart(() => source) };
  const parts = without.map(({ solved }, part) => {
    if (!solved) return undefined;
    const { variables, positions } = solved.task.group;
    const { answer } = solved;
    const left = answersWithoutParts(variables[positions.get(nodeKey(node))!], answer)?.[part];
    return left && { ...source, solved: { ...solved, answer: { ...answer, ...left } } };
  });
  // The first part decides for all. A part without an answer of its own keeps the doubted source,
  // and undefined means that there are no errors to pass on.
  return parts[0] ? { whole, without: without.map((each, part) => parts[part] ?? each) } : doubted;
}

type Readable = Pick<GroupAnswer, 'variables' | 'draws' | 'mode'>;

function readableVariable(variable: Variable, answer: Readable): ReadableNode {
  const { node, index } = variable;
  const distribution = distributionOf(variable, answer);
  // The node's own figures may be closer than those of its bins.
  const { mean, variance } = answer.variables[index].statistics ?? {};
  // A missing statistic leaves the distribution's figure in place, while null replaces it with
  // NaN.
  return {
    node,
    shares: stateShares(variable, answer),
    distribution: distribution && {
      ...distribution,
      ...(mean !== undefined && { mean: mean ?? Number.NaN }),
      ...(variance !== undefined && { variance: variance ?? Number.NaN }),
    },
  };
}

/** What is known of a variable with each part of the runs left out; nothing where it was not drawn. */
function answersWithoutParts(variable: Variable, answer: Readable): Readable[] | undefined {
  const { node, index, state } = variable;
  const { marginal, statistics } = answer.variables[index];
  const isDrawn = marginal.kind === 'draws';
  if (!isDrawn && !statistics?.stateSamplingErrors) return undefined;
  const rest = (part: number): Readable => {
    const { weights, columns, ...draws } = answer.draws!;
    // Only the variable's own places are filled.
    const known: Float64Array[] = [];
    // Weights are cut by the same part as the columns, or they would no longer belong to the same
    // draws.
    for (const own of [index, state ?? index]) known[own] = withoutPart(draws, columns[own], part);
    return {
      ...answer,
      draws: {
        ...draws,
        columns: known,
        count: known[index].length,
        ...(weights && { weights: withoutPart(draws, weights, part) }),
      },
    };
  };
  // Without draws of its own the variable gets the same answer for each part; their spread is then
  // nil, and the told errors must supply the shifts below.
  const parts = byPart((part) => (isDrawn ? rest(part) : answer));
  if (!node.states) return parts;
  const { labels } = node.states;
  const shares = sharesOf(answer, index, labels.length);
  const drawn = parts.map((part) => sharesOf(part, index, labels.length));
  const errors = toldShareErrors(variableResult(variable, answer));
  // The error that the parts themselves show for a state. If it is under half the told one for
  // even one state, as 0.008 against 0.02, shifted shares replace those of all parts.
  const errorOf = (state: number) => {
    const without = drawn.map((each) => each[state]);
    return errorWithoutParts(shares[state], without);
  };
  // All runs may agree by chance, or show none of a state.
  if (errors.every((error, state) => 2 * errorOf(state) >= error)) return parts;
  return parts.map((each, part) => {
    const marginal = { kind: 'states', shares: movedShares(shares, errors, part, index) } as const;
    return { ...each, variables: answer.variables.with(index, { ...answer.variables[index], marginal }) };
  });
}

/** The case with a number that a node takes from another: as a constant, or as the node's own value. */
export function withNumber(
  setting: CaseSetting,
  doubts: Doubts | undefined,
  number: ReadNumber,
  { whole, withoutPart, leastError = 0 }: Reading,
): { setting: CaseSetting; doubts?: Doubts } {
  const { figure, target } = number;
  const args = figure.args.map((arg) => argumentOf(arg, setting, target));
  const read = (node: ReadableNode) => figureOf(node, figure.function, args);
  const value = read(whole);
  if (Number.isNaN(value)) {
    const reads = `“${target.name}” reads the ${WORDS[figure.function] ?? figure.function}`;
    throw new Refusal(
      typeof args[0] === 'string'
        ? `${reads} “${args[0]}” of “${whole.node.name}”, which has no such state.`
        : `${reads} of “${whole.node.name}”, which has none.`,
    );
  }
  const known = withValue(setting, number, value);
  if (!doubts) return { setting: known };
  // A reading without parts repeats the value, so this number adds no doubt.
  let moved = byPart((part) => withoutPart?.(read, part) ?? value);
  if (CHANCES.includes(figure.function)) {
    // If all draws lie above the limit of a `pgt`, the value and all parts are 1 and their error
    // is 0. Shifts of the least error then stand in, and the next step cuts them back to between 0
    // and 1.
    if (errorWithoutParts(value, moved) < leastError)
      moved = byPart((part) => value + movedBy(leastError, part, whole.node.index));
    moved = moved.map((chance) => Math.min(1, Math.max(0, chance)));
  }
  return {
    setting: known,
    doubts: {
      ...doubts,
      isMoved: doubts.isMoved || moved.some((each) => each !== value),
      settings: doubts.settings.map((each, part) =>
        withValue(each, number, isPossible(number, moved[part]) ? moved[part] : value),
      ),
    },
  };
}

/** Figures that lie between 0 and 1. */
const CHANCES = ['pstate', 'pTrue', 'pFalse', 'pgt', 'plt', 'pbetween'];

/**
 * Spares a part the refusal of `fixedAt`: with states from 0 to 10 and a value of 9.9, a part at
 * 10.2 falls back to 9.9. A named constant need only be finite.
 */
function isPossible({ name, target: { states } }: ReadNumber, value: number) {
  return Number.isFinite(value) && (name !== undefined || !states || stateHolding(states, value) >= 0);
}

function withValue(setting: CaseSetting, { target, name }: ReadNumber, value: number): CaseSetting {
  const key = nodeKey(target);
  if (name === undefined) {
    // What the case already fixes wins over the number read.
    if (isNumberFound(target, setting.findings.get(key)) || setting.interventions.has(key)) return setting;
    return { ...setting, interventions: new Map(setting.interventions).set(key, fixedAt(target, value)) };
  }
  // Both levels of maps are copied, as the settings of the parts may share them.
  const constants = new Map(setting.constants);
  constants.set(key, new Map(constants.get(key)).set(name, value));
  return { ...setting, constants };
}

/** A number found of the node itself takes the place of the one passed; a range only says whether that can be. */
function isNumberFound({ states }: ModelNode, finding: Finding | undefined): boolean {
  if (finding?.kind !== 'state') return finding?.kind === 'value';
  const { state, value } = finding;
  // Equal bounds, such as 3 and 3, amount to a number, and so does a state without bounds; a range
  // from 3 to 5 needs a value with it.
  return value !== undefined || states?.lower?.[state] === states?.upper?.[state];
}

const WORDS: Record<string, string> = {
  sd: 'standard deviation',
  pstate: 'probability of the state',
  pTrue: 'probability of a true state',
  pFalse: 'probability of a false state',
  pgt: 'probability of greater values',
  plt: 'probability of smaller values',
  pbetween: 'probability of a range',
  valueAtRisk: 'value at risk',
  condValueAtRisk: 'conditional value at risk',
  nps: 'Net Promoter Score',
};

function fixedAt({ states, name }: ModelNode, value: number): HardFinding {
  if (!states) return { kind: 'value', value };
  const state = stateHolding(states, value);
  if (state >= 0) return { kind: 'state', state, value };
  throw new Refusal(
    `“${name}” takes the value ${value} from another network, but none of its states holds it.`,
  );
}

function argumentOf(formula: Formula, { constants }: CaseSetting, target: ModelNode): number | string {
  // Later entries win: a constant that is 2 in the node and 5 in the case counts as 5.
  const named = Object.fromEntries([...target.constants, ...(constants.get(nodeKey(target)) ?? [])]);
  try {
    return evaluateFormula(formula, named);
  } catch (error) {
    if (!(error instanceof FormulaError)) throw error;
    throw new Refusal(`The node “${target.name}” cannot be calculated: ${error.message}`);
  }
}
