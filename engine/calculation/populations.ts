import type { Case, EngineName } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import type { NetworkDiagnostics } from '../../common/document/resultTypes';
import { standardNormalCdf } from '../../common/laws/standardNormal';
import { engineModelOf } from '../document/engineModel';
import type { GroupAddress, GroupAnswer, GroupTask, JointDraws } from '../document/groupAnswer';
import { groupTask } from '../document/groupTask';
import type { Variable } from '../document/networkModel';
import { asKnown } from '../document/numberSetting';
import { isNumber } from '../document/states';
import { numbersInside } from '../expressions/stateNumbers';
import { fillNoise } from '../particles/noise';
import type { CalculatedNode } from '../results/calculatedNode';
import { equalWeightIndex } from '../results/equalWeights';
import { statesHolding, statesOfNumber } from '../results/numberStates';
import { Refusal } from '../work/refusal';
import { sharedColumn } from '../work/sharedColumns';
import type { HeldValues, TaskContext } from '../work/taskContext';
import type { NetworkWidth } from './climb';
import { solveGroup } from './solveGroup';

/** What stays of a network in a case. */
interface HeldNetwork {
  engine: EngineName;
  /** By node id. */
  nodes: ReadonlyMap<string, CalculatedNode>;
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
  states?: string[];
  /** The very number of each draw, where the states are ranges. */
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
  return ids.filter((id, i) => known[i] === entryOf(bases, id));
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
export function populationsOf(task: GroupTask, draws: JointDraws) {
  const { group, address } = task;
  const { model, variables } = group;
  const index = equalWeightIndex(draws, model.settings.particle.seed, address.place);
  const nodes = new Map(group.group.networks.map((network) => [network, new Map<string, DrawnNode>()]));
  for (const variable of variables) {
    // The state of a number is held with it.
    const told = variable.as.filter((node) => node.index >= 0);
    const drawn = told.length ? drawnNode(task, variable, draws) : undefined;
    for (const { network, id, states } of told)
      nodes.get(network)!.set(id, { ...drawn!, states: states?.labels });
  }
  const { count, weights, replicates } = draws;
  return new Map(
    [...nodes].map(([network, drawn]): [string, HeldDraws] => [
      model.networks[network].id,
      { count, nodes: drawn, weights, replicates, index, address },
    ]),
  );
}

const INSIDE = 1;

/** The draws of a variable; of a number that is told by states both. Where only the state was drawn, the number lies evenly in it. */
function drawnNode(
  task: GroupTask,
  variable: Variable,
  { columns }: JointDraws,
): Pick<DrawnNode, 'column' | 'numbers'> {
  const { index, node, state } = variable;
  const drawn = columns[index];
  const states = statesOfNumber(variable);
  if (states)
    return {
      column: state === undefined ? statesHolding(states, node, drawn) : columns[state],
      numbers: drawn,
    };
  if (!isNumber(node)) return { column: drawn };
  const numbers = sharedColumn(drawn.length);
  const { group, address } = task;
  const key = { seed: group.model.settings.particle.seed, group: address.place };
  fillNoise([numbers], { variable, noises: 1 }, key, INSIDE);
  for (let i = 0; i < numbers.length; i++) numbers[i] = standardNormalCdf(numbers[i]);
  numbersInside(numbers, drawn, numbers, asKnown(variable, task).node, numbers.length);
  return { column: drawn, numbers };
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
