import type { Distribution } from '../../common/results/distribution';
import type { ReadNode } from '../calculation/caseForAnalyses';
import { solveInStages } from '../calculation/solveInStages';
import { engineModelOf } from '../document/engineModel';
import type { GroupAddress, GroupTask, Marginal, SolverContext } from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import { isLearning } from '../document/learningGroups';
import {
  type EngineModel,
  type Finding,
  type ModelNode,
  type NodeStates,
  nodeKey,
} from '../document/networkModel';
import { tableInformation } from '../numeric/information';
import { ancestorsOf } from '../particles/solving';
import { lawOf } from '../results/calculatedNode';
import { effectiveSize } from '../results/errors';
import { distributionOf, sharesOf } from '../results/nodeResult';
import { unlessRefused } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { sharedColumn } from '../work/sharedColumns';
import { spread } from '../work/spread';
import type { TaskContext } from '../work/taskContext';
import { calculatedTask, figureReaders } from './exactJoints';
import { isNumeric } from './nodeColumns';
import {
  effectiveDraws,
  errorsOf,
  figuresOf,
  placeOf,
  RULED_OUT,
  type Sweep,
  type SweepPoint,
  shareError,
  type WantedFigures,
} from './sweep';

/** What a target does in a state of an input, calculated for that state alone. */
interface OwnState {
  state: number;
  /** How likely the input is in it. */
  share: number;
  law: TargetLaw;
  /** So many draws tell it; Infinity: it was computed. */
  draws: number;
}

/** Of a target on the number line its distribution, else the probability of each state. */
type TargetLaw = Distribution | Float64Array;

/** A state that fewer draws are in is calculated by itself, with so many of its own. */
const ENOUGH = 10;
const OWN_DRAWS = 2000;
/** So many states are calculated by themselves where one figure is read anew, half as many where two are, and all where none is. */
export const MOST_SOLVED = 40;

/** Each calculation finds out what the figures are that formulas read. */
export function mostSolved(task: GroupTask): number {
  return MOST_SOLVED / figureReaders(task).length;
}

interface StatesAsked {
  input: ReadNode;
  targets: readonly ReadNode[];
  /** Also those states that the draws show well enough, where they can be computed. */
  every?: boolean;
}

/** By input, then by target. */
export type OwnStates = ReadonlyMap<ReadNode, ReadonlyMap<ReadNode, OwnState[]>>;

/** Calculates the case anew for states that happen, but too seldom for the draws. All nodes are of one block. */
export async function ownStates(asked: readonly StatesAsked[], context: RouteContext): Promise<OwnStates> {
  const address = asked[0]?.input.block.address;
  const task = await calculatedTask(address, context);
  if (!address || !task || isLearning(task)) return new Map();
  // The draws of all states were made with the figures that formulas read of these all.
  const readsFigures = figureReaders(task).length > 0;
  const all = asked.flatMap(({ input, targets, every }) => {
    const { drawn, result, block } = input;
    if (!drawn.states || !targets.length) return [];
    const draws = effectiveDraws(drawn.column, drawn.states.length, block);
    return result.resultValues.flatMap(({ value: share }, state) => {
      const isSeldom = readsFigures || draws[state] < ENOUGH;
      return share > RULED_OUT && (every || isSeldom) ? { input, targets, state, share, isSeldom } : [];
    });
  });
  const most = mostSolved(task);
  const seldom = () => all.filter(({ isSeldom }) => isSeldom).sort((a, b) => b.share - a.share);
  const states = all.length <= most ? all : seldom().slice(0, most);
  const found = await spread(
    context,
    'targetsGiven',
    states.map(({ input, targets, state }) => ({
      address,
      targets: targets.map(({ model }) => nodeKey(model)),
      input: nodeKey(input.model),
      found: { kind: 'state' as const, state },
    })),
  );
  const byInput = new Map<ReadNode, Map<ReadNode, OwnState[]>>();
  states.forEach(({ input, targets, state, share, isSeldom }, i) => {
    const byTarget = byInput.get(input) ?? new Map<ReadNode, OwnState[]>();
    found[i]?.forEach((given, place) => {
      const target = targets[place];
      if (isSeldom || given.marginal.kind !== 'draws')
        byTarget.set(target, [...(byTarget.get(target) ?? []), { state, share, ...givenLaw(target, given) }]);
    });
    if (byTarget.size) byInput.set(input, byTarget);
  });
  return byInput;
}

interface GivenInput {
  address: GroupAddress;
  /** Keys of the nodes. */
  targets: string[];
  input: string;
  found: Finding;
}

interface GivenTarget {
  marginal: Marginal;
  /** Where it was drawn. */
  column?: Float64Array;
  weights?: Float64Array;
  /** If its variable has states. */
  states?: NodeStates;
}

/** What becomes of nodes by a finding on another one; nothing when it can't be. On any worker. */
export async function targetsGiven(
  given: GivenInput,
  context: TaskContext,
): Promise<GivenTarget[] | undefined> {
  const { address } = given;
  const { model } = await context.documents.read(address.token);
  return targetsIn(engineModelOf(model, address.particle), given, context);
}

async function targetsIn(
  model: EngineModel,
  { address, targets, input, found }: GivenInput,
  context: SolverContext,
): Promise<GivenTarget[] | undefined> {
  const findings = new Map(address.setting.findings).set(input, found);
  const known = {
    ...address,
    setting: { ...address.setting, findings },
    count: Math.min(address.count, OWN_DRAWS),
  };
  const { group } = groupTask(model, known);
  const needed = ancestorsOf(
    group.variables,
    [...targets, ...findings.keys()].flatMap((key) => group.positions.get(key) ?? []),
  );
  const without = group.variables.flatMap(({ index }) => (needed.has(index) ? [] : index));
  const task = groupTask(model, without.length ? { ...known, without } : known);
  // Draws that an earlier calculation passes on are no more in that state than they were.
  if ([...task.feeds.values()].some(({ draws }) => draws)) return undefined;
  const solved = await unlessRefused(() => solveInStages(model, task.address, context));
  if (!solved?.answer.variables.length) return undefined;
  const { variables, draws } = solved.answer;
  const after = solved.task.group;
  return targets.map((target) => {
    const place = after.positions.get(target)!;
    const { marginal } = variables[place];
    const { states } = after.variables[place].node;
    return marginal.kind === 'draws'
      ? { marginal, states, column: draws!.columns[place], weights: draws!.weights }
      : { marginal, states };
  });
}

/** The law of one node by each of several findings on another one. */
export async function lawsGiven(
  { group, address }: GroupTask,
  target: ModelNode,
  input: ModelNode,
  findings: readonly Finding[],
  context: SolverContext,
): Promise<(TargetLaw | undefined)[]> {
  const laws: (TargetLaw | undefined)[] = [];
  for (const found of findings) {
    const given = { address, targets: [nodeKey(target)], input: nodeKey(input), found };
    const [law] = (await targetsIn(group.model, given, context)) ?? [];
    laws.push(law && givenLaw({ model: target, type: target.type }, law).law);
  }
  return laws;
}

function givenLaw(
  { model, type }: Pick<ReadNode, 'model' | 'type'>,
  { marginal, states, column, weights }: GivenTarget,
): Pick<OwnState, 'law' | 'draws'> {
  const variable = { node: { ...model, states }, index: 0 };
  const draws = column && { count: column.length, columns: [column], weights, replicates: 1 };
  const answer = { variables: [{ marginal, routing: { kind: 'closed' } }], draws, mode: 'sampled' as const };
  return {
    law: isNumeric({ type })
      ? distributionOf(variable, answer)!
      : sharesOf(answer, 0, model.states!.labels.length),
    draws: draws ? effectiveSize(draws) : Infinity,
  };
}

/** The input without its draws in these states. */
export function withoutStates(input: ReadNode, own: readonly OwnState[]): ReadNode {
  const { drawn } = input;
  const left = new Set(own.map(({ state }) => state));
  const column = sharedColumn(drawn.column.length);
  drawn.column.forEach((state, i) => {
    column[i] = left.has(state) ? Number.NaN : state;
  });
  const numbers = drawn.numbers && sharedColumn(column.length);
  numbers?.set(drawn.numbers!.map((number, i) => (left.has(drawn.column[i]) ? Number.NaN : number)));
  return { ...input, drawn: { ...drawn, column, numbers } };
}

/** What the draws of the other states show, with these states in their places. */
export function withOwnStates(
  target: ReadNode,
  { drawn: { states } }: ReadNode,
  { bits, points }: Sweep,
  own: readonly OwnState[],
  wanted?: WantedFigures,
): Sweep {
  const all = [...points, ...(wanted ? own.map((each) => pointOf(each, states!, wanted)) : [])];
  const place = ({ label }: SweepPoint) => states!.indexOf(label);
  return {
    bits: informationWith(target, own, bits),
    points: all.sort((a, b) => place(a) - place(b)),
    ...(!points.length && own.every(({ draws }) => draws === Infinity) && { byState: true }),
  };
}

function pointOf({ state, law, draws }: OwnState, states: string[], wanted: WantedFigures): SweepPoint {
  const figures = 'mean' in law ? figuresOf(law, wanted) : Array.from(law);
  const errors =
    'mean' in law ? errorsOf(law, wanted, draws) : figures.map((share) => shareError(share, draws));
  const label = states[state];
  return { label, x: placeOf({ label }), figures, ...(draws < Infinity && { errors }) };
}

/** What a target and an input tell of each other; `bits`: where the input is in none of these states. */
export function informationWith(target: ReadNode, own: readonly OwnState[], bits: number): number {
  const others = 1 - own.reduce((sum, { share }) => sum + share, 0);
  return stateInformation(target, own) + Math.max(0, others) * bits;
}

const CUTS = 20;

/** What the target tells of whether an input is in one of the states, and in which. */
function stateInformation(target: ReadNode, own: readonly OwnState[]): number {
  const whole: TargetLaw = isNumeric(target)
    ? lawOf(target)
    : Float64Array.from(target.result.resultValues, ({ value }) => value);
  const laws = [whole, ...own.map(({ law }) => law)];
  // Cut where each of the laws has its middle and its tails.
  const cuts = laws.flatMap((law) =>
    'mean' in law ? Array.from({ length: CUTS - 1 }, (_, i) => law.quantile((i + 1) / CUTS)) : [],
  );
  const ends = [...new Set(cuts)].sort((a, b) => a - b);
  const [all, ...given] = laws.map((law) => ('mean' in law ? partsOf(law, ends) : Array.from(law)));
  const rows = given.map((parts, i) => parts.map((part) => own[i].share * part));
  const rest = all.map((part, j) => Math.max(0, part - rows.reduce((sum, row) => sum + row[j], 0)));
  return tableInformation([rest, ...rows].flat(), all.length).bits;
}

/** The share that lies up to each end, and beyond the last. */
function partsOf({ cdf }: Distribution, ends: readonly number[]): number[] {
  const upTo = [...ends.map(cdf), 1];
  return upTo.map((share, i) => share - (i ? upTo[i - 1] : 0));
}
