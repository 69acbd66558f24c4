/*
 * Tells whether a dynamic network could run, and what stops it, before its sources have results.
 * planProblems asks dbnStepPlan for a preview plan on a model cut down to the network and the
 * networks it reads, with results that resultOfTarget makes up to suit the reading nodes. The
 * problems are kept per network object and used again while its time table, the link list and the
 * source networks are the same objects. canBePlanned asks only whether that list is empty.
 */
import type { DataTable, Model, Network } from '../../../common/document/documentTypes';
import type { NodeResult } from '../../../common/document/resultTypes';
import { timeTableOf } from '../document/timeTable';
import { dbnStepPlan } from '../dynamic/stepPlan';

interface Planned {
  table: DataTable | undefined;
  links: Model['links'];
  sources: Network[];
  problems: PlanProblem[];
}

interface PlanProblem {
  /** For the user. */
  message: string;
  /** The node that it is about. */
  nodeId?: string;
}

/**
 * Keyed by the network object: a network replaced by an edited copy is planned anew, while one
 * changed in place would keep its old problems.
 */
const planned = new WeakMap<Network, Planned>();

/** Whether a dynamic network is drawn well enough to run, once all that it reads has been calculated. */
export function canBePlanned(model: Model, network: Network): boolean {
  return !planProblems(model, network).length;
}

/** What keeps the network from running. */
export function planProblems(model: Model, network: Network): PlanProblem[] {
  const { links } = model;
  const table = timeTableOf(model, network);
  const read = new Set(
    links?.flatMap(({ sourceNetwork, targetNetwork }) =>
      targetNetwork === network.id ? [sourceNetwork] : [],
    ),
  );
  const sources = model.networks.filter(({ id }) => read.has(id));
  const known = planned.get(network);
  if (
    known?.table === table &&
    known?.links === links &&
    sources.length === known?.sources.length &&
    sources.every((source, i) => source === known.sources[i])
  )
    return known.problems;
  // Any dynamic source counts as answered too.
  const networks = [network, ...sources.map(({ kind, ...source }) => source)];
  const calculated = { ...model, networks };
  const plan = dbnStepPlan(calculated, network.id, resultOfTarget(calculated, network), 'preview');
  const problems = plan.problems.map((message) => ({ message, nodeId: plan.concerns?.get(message) }));
  planned.set(network, { table, links, sources, problems });
  return problems;
}

/** Results that every node which reads them can take. */
function resultOfTarget({ links = [] }: Model, network: Network) {
  const statesOf = new Map(network.nodes.map(({ id, configuration }) => [id, configuration.states ?? []]));
  const labels = new Map<string, Set<string>>();
  for (const { sourceNetwork, sourceNode, targetNetwork, targetNode } of links) {
    if (targetNetwork !== network.id) continue;
    const key = `${sourceNetwork}\0${sourceNode}`;
    labels.set(key, new Set([...(labels.get(key) ?? []), ...(statesOf.get(targetNode) ?? [])]));
  }
  // A source node read by one target with the states yes and no and another with no and maybe gets
  // the labels yes, no and maybe, each with value 1. A node that no link into this network reads
  // gets no labels.
  return (sourceNetwork: string, node: string): NodeResult => ({
    network: sourceNetwork,
    node,
    resultValues: [...(labels.get(`${sourceNetwork}\0${node}`) ?? [])].map((label) => ({ label, value: 1 })),
    summaryStatistics: {
      mean: 0,
      variance: 1,
      exact: true,
      exactForm: { kind: 'mixture', components: [{ family: 'Normal', params: [0, 1], weight: 1 }] },
    },
  });
}
