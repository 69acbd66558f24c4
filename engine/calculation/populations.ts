import type { Case, EngineName, NodeType } from '../../common/document/documentTypes';
import type { ExactForm, NetworkDiagnostics, NodeResult } from '../../common/document/resultTypes';
import { engineModelOf } from '../document/engineModel';
import type { GroupAddress, GroupAnswer, GroupTask, JointDraws } from '../document/groupAnswer';
import { groupTask, groupTaskAt } from '../document/groupTask';
import type { NodeStates } from '../document/networkModel';
import { stateHolding } from '../document/states';
import { equalWeightIndex } from '../results/equalWeights';
import { Refusal, unlessRefused } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { sharedColumn } from '../work/sharedColumns';
import type { HeldValues, TaskContext } from '../work/taskContext';
import type { NetworkWidth } from './climb';
import { solveGroup } from './solveGroup';
import { solveOnLine } from './solveOnLine';

/** What stays of a network in a case. */
interface HeldNetwork {
  engine: EngineName;
  /** By node id. */
  results: ReadonlyMap<string, NodeResult>;
  /** The laws of numbers that are told by states, by node id. */
  forms?: ReadonlyMap<string, ExactForm>;
}

/** The joint draws of a network in a case. All networks that were calculated as one share positions. */
export interface HeldDraws {
  count: number;
  /** By node id. */
  nodes: ReadonlyMap<string, DrawnNode>;
  weights?: Float64Array;
  replicates: number;
  /** Positions of draws that weigh alike; absent when all do. */
  index?: Int32Array;
  /** The calculation that they come from, the same for all networks of a group. */
  address?: GroupAddress;
}

export interface DrawnNode {
  /** State positions for a node with states; NaN is no value. */
  column: Float64Array;
  type: NodeType;
  states?: string[];
  /** The very number of each draw, where others decide what lies in a state. */
  numbers?: Float64Array;
}

/** In place of draws that nobody has asked for yet: how to make them. */
interface Unmade {
  address: GroupAddress;
}

/** How long a case took, and how precise it came out. */
export interface CaseRun {
  ms: number;
  widths: NetworkWidth[];
  /** By network id. */
  diagnostics?: Record<string, NetworkDiagnostics>;
  /** What the case had set. */
  data?: Pick<Case, 'observations' | 'interventions'>;
}

export function holdRun(held: HeldValues, modelId: string, caseId: string, run: CaseRun): Promise<void> {
  return held.put(modelId, `run ${caseId}`, run);
}

export function heldRun(held: HeldValues, modelId: string, caseId: string): Promise<CaseRun | undefined> {
  return held.get<CaseRun>(modelId, `run ${caseId}`);
}

const networkKey = (caseId: string, network: string) => `network ${JSON.stringify([caseId, network])}`;
const basisKey = (caseId: string, network: string) => `basis ${JSON.stringify([caseId, network])}`;
const drawsKey = (caseId: string, network: string) => `draws ${JSON.stringify([caseId, network])}`;
const numberedKey = (caseId: string, network: string) => `numbered ${JSON.stringify([caseId, network])}`;

/** Both are sent at once, so that they arrive before the answer of the run that held them. */
export function holdNetwork(
  held: HeldValues,
  modelId: string,
  caseId: string,
  network: string,
  { basis, ...value }: HeldNetwork & { basis: string },
) {
  return Promise.all([
    held.put(modelId, basisKey(caseId, network), basis),
    held.put(modelId, networkKey(caseId, network), value),
  ]);
}

/** What a network's results were calculated from; read for many networks, which their results are too large for. */
export function heldBasis(held: HeldValues, modelId: string, caseId: string, network: string) {
  return held.get<string>(modelId, basisKey(caseId, network));
}

export function heldNetwork(held: HeldValues, modelId: string, caseId: string, network: string) {
  return held.get<HeldNetwork>(modelId, networkKey(caseId, network));
}

export async function dropNetwork(held: HeldValues, modelId: string, caseId: string, network: string) {
  await held.remove(modelId, basisKey(caseId, network));
  await held.remove(modelId, networkKey(caseId, network));
  await held.remove(modelId, drawsKey(caseId, network));
  await held.remove(modelId, numberedKey(caseId, network));
}

/** The networks of which results are held in a case; with `bases` only those that were calculated from these. */
export async function heldNetworkIds(
  held: HeldValues,
  modelId: string,
  caseId: string,
  bases?: Readonly<Record<string, string>>,
): Promise<string[]> {
  const keys = await held.keys(modelId);
  const ids = keys
    .filter((key) => key.startsWith('network '))
    .map((key) => JSON.parse(key.slice('network '.length)) as [string, string])
    .filter(([id]) => id === caseId)
    .map(([, network]) => network);
  if (!bases) return ids;
  const known = await Promise.all(ids.map((id) => heldBasis(held, modelId, caseId, id)));
  return ids.filter((id, i) => known[i] === bases[id]);
}

/**
 * Keeps a group's draws, or how to make them when it was solved exactly; a group without any loses those of a run
 * before.
 */
export function holdDraws(
  held: HeldValues,
  modelId: string,
  caseId: string,
  task: GroupTask,
  { draws, drawJointly, mode }: Pick<GroupAnswer, 'draws' | 'drawJointly' | 'mode'>,
): Promise<void>[] {
  const { model, group } = task.group;
  if (draws) {
    return [...populationsOf(task, draws)].map(([network, population]) =>
      held.put(modelId, drawsKey(caseId, network), population, { spare: true }),
    );
  }
  const unmade: Unmade | undefined = drawJointly && mode !== 'dd' ? { address: task.address } : undefined;
  return group.networks.map((network) => {
    const key = drawsKey(caseId, model.networks[network].id);
    return unmade ? held.put(modelId, key, unmade) : held.remove(modelId, key);
  });
}

/** Keeps draws that no calculation here has made. */
export function holdPopulation(
  held: HeldValues,
  modelId: string,
  caseId: string,
  network: string,
  population: HeldDraws,
): Promise<void> {
  return held.put(modelId, drawsKey(caseId, network), population, { spare: true });
}

/** A group's draws by network id. */
export function populationsOf({ group: { model, group, variables }, address }: GroupTask, draws: JointDraws) {
  const index = equalWeightIndex(draws, model.settings.particle.seed, address.place);
  const nodes = new Map(group.networks.map((network) => [network, new Map<string, DrawnNode>()]));
  for (const { as, node, index: position } of variables) {
    for (const { network, id, type, states } of as) {
      const drawn = draws.columns[position];
      const isOnLine = states && !node.states;
      const numbers = draws.numbers?.[position];
      nodes.get(network)!.set(id, {
        column: isOnLine ? statesHolding(states, drawn) : drawn,
        type,
        states: states?.labels,
        ...((isOnLine || numbers) && { numbers: numbers ?? drawn }),
      });
    }
  }
  const { count, weights, replicates } = draws;
  return new Map(
    [...nodes].map(([network, drawn]): [string, HeldDraws] => [
      model.networks[network].id,
      { count, nodes: drawn, weights, replicates, index, address },
    ]),
  );
}

/** The position of the state that holds each number; NaN for none. */
export function statesHolding(states: NodeStates, numbers: Float64Array): Float64Array {
  const column = sharedColumn(numbers.length);
  for (let i = 0; i < column.length; i++) {
    const state = stateHolding(states, numbers[i]);
    column[i] = state < 0 ? Number.NaN : state;
  }
  return column;
}

/** The calculation that a network's results in a case come from; nothing where it left no draws nor a way to them. */
export async function heldAddress(held: HeldValues, modelId: string, caseId: string, network: string) {
  return (await held.get<HeldDraws | Unmade>(modelId, drawsKey(caseId, network)))?.address;
}

/** The draws of a network in a case, made now if it was solved exactly. Refuses in words when there are none. */
export async function drawsOf(
  context: TaskContext,
  modelId: string,
  caseId: string,
  network: string,
): Promise<HeldDraws> {
  const { held, documents } = context;
  const value = await held.get<HeldDraws | Unmade>(modelId, drawsKey(caseId, network));
  if (!value)
    throw new Refusal(
      'The last calculation of this case did not include that network, or it was calculated without samples.',
    );
  if ('nodes' in value) return value;
  const document = await documents.read(value.address.token);
  const task = groupTask(engineModelOf(document.model, value.address.particle), value.address);
  const answer = await solveGroup(task, context);
  const draws = answer.draws ?? answer.drawJointly!(task.count);
  await Promise.all(holdDraws(held, modelId, caseId, task, { draws, mode: answer.mode }));
  return populationsOf(task, draws).get(network)!;
}

/** Draws that were made anew from a calculation. */
interface Numbered {
  /** Tells the calculation from others of the network in this case. */
  from: string;
  draws: HeldDraws;
}

/** So many draws at least tell how nodes go together. */
const LEAST_NUMBERED = 16_000;

/**
 * The draws of a network for whoever asks what becomes of a node given another one. Where the numbers in a node's states
 * hang on others, they are drawn anew, and that node on the number line.
 */
export async function numberedDraws(
  context: RouteContext,
  modelId: string,
  caseId: string,
  network: string,
): Promise<HeldDraws> {
  const { held, documents } = context;
  const address = await heldAddress(held, modelId, caseId, network);
  const from = address ? nameOf(address) : '';
  const known = address && (await held.get<Numbered>(modelId, numberedKey(caseId, network)));
  if (known?.from === from) return known.draws;
  // Its document may be gone.
  const task = address && (await unlessRefused(() => groupTaskAt(address, documents)));
  const count = Math.max(task?.count ?? 0, LEAST_NUMBERED);
  const solved = task && (await solveOnLine(task, context, { count }));
  const draws = solved?.answer.draws ?? solved?.answer.drawJointly?.(count);
  if (!draws) return drawsOf(context, modelId, caseId, network);
  const populations = populationsOf({ ...solved!.task, address: task!.address }, draws);
  await Promise.all(
    [...populations].map(([id, each]) =>
      held.put(modelId, numberedKey(caseId, id), { from, draws: each } satisfies Numbered, { spare: true }),
    ),
  );
  return populations.get(network)!;
}

function nameOf({ token, place, count, setting: { findings, interventions, constants } }: GroupAddress) {
  const named = [...constants].map(([node, values]) => [node, [...values]]);
  return JSON.stringify([token, place, count, [...findings], [...interventions], named]);
}
