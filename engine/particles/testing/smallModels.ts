import type {
  Case,
  Model,
  Node,
  NodeConfiguration,
  Observation,
  ParticleSettings,
} from '../../../common/document/documentTypes';
import { engineModelOf } from '../../document/engineModel';
import { readCase } from '../../document/findings';
import type { GroupSolver } from '../../document/groupAnswer';
import { groupTask } from '../../document/groupTask';
import { nodeResults } from '../../results/nodeResult';
import { neverStop } from '../../work/stop';
import type { Run } from '../../work/taskContext';
import { solveParticles } from '../solveParticles';

/** One network, small enough that tests know its answers. */
export interface SmallModel {
  /** By node id: an expression, or what the node is. A list of expressions is partitioned on the first parent. */
  nodes: Record<
    string,
    string | (Partial<NodeConfiguration> & { expression?: string; each?: string[]; grid?: number[][] })
  >;
  /** "parent child" pairs, each link once. */
  links?: string;
  /** By node id: a value or state, a range "lo - hi", or the weight of each state. */
  findings?: Record<string, number | string | Record<string, number>>;
  settings?: ParticleSettings;
  interventions?: Case['interventions'];
}

export function smallDocument({ nodes, links = '', settings }: SmallModel): Model {
  const pairs = links.split(/[,\s]+/).filter(Boolean);
  const joined = pairs.flatMap((parent, i) => (i % 2 ? [] : [{ parent, child: pairs[i + 1] }]));
  const made = Object.entries(nodes).map(([id, given]): Node => {
    const { expression, each, grid, ...own } = typeof given === 'string' ? { expression: given } : given;
    const partitions = joined.filter(({ child }) => child === id).map(({ parent }) => parent);
    const table: NodeConfiguration['table'] = grid
      ? { type: 'Manual', probabilities: grid }
      : each
        ? { type: 'Partitioned', expressions: each, partitions: partitions.slice(0, 1) }
        : { type: 'Expression', expressions: [expression!] };
    const simulated = !own.states;
    return { id, name: id, configuration: { type: 'ContinuousInterval', simulated, ...own, table } };
  });
  const network = { id: 'net', name: 'Net', nodes: made, links: joined };
  return {
    id: 'small',
    name: 'Small',
    networks: [network],
    dataSets: [],
    settings: { particle: settings },
  } as unknown as Model;
}

export function smallCase({ findings = {}, interventions }: SmallModel): Case {
  const observations = Object.entries(findings).map(([node, value]): Observation => {
    const entries =
      typeof value === 'object'
        ? Object.entries(value).map(([state, weight]) => ({ value: state, weight }))
        : [{ value, weight: 1 }];
    return { network: 'net', node, entries };
  });
  return { id: 'Case 1', observations, interventions, results: [] };
}

/** A run that nobody watches. */
export const quietRun: Run = { stop: neverStop, expect() {}, done() {}, say() {}, report() {} };

/** Solves it in this thread, with its results by node id. */
export async function solveSmall(small: SmallModel, solve: GroupSolver = solveParticles) {
  const model = engineModelOf(smallDocument(small), true);
  const setting = readCase(model, smallCase(small));
  const { count } = model.settings.particle;
  const task = groupTask(model, { token: '', particle: true, place: 0, setting, count, feeds: new Map() });
  const answer = await solve(task, { run: quietRun, stop: neverStop, memoryLimit: 2 ** 32 });
  const told = answer.variables.length ? nodeResults(task, answer) : [];
  return { answer, task, results: new Map(told.map((result) => [result.node, result])) };
}
