import type { Model, Node } from '../../../common/document/documentTypes';
import { findingCell } from '../../../common/document/readFinding';
import type { DbnStepPlan, StepNode, StepTable } from '../../../common/routes/dynamicTypes';
import { caseById, networkById } from '../../model/store/storeModelHelpers';
import { dynamicFeedsOf, dynamicSourcesOf, type SharedHubGroup, sharedInputsOf } from './sharedHubs';

/** A node of a common source. */
interface HubNode {
  hub: string;
  node: string;
}

/** One place in the common sources, which another of their nodes takes at each step. */
export interface Regime {
  id: string;
  /** The node in this place at each step. */
  at: HubNode[];
}

/** Where the nodes of a joint step come from, by their id in it. */
type JoinedNodes = Map<string, { network: string; node: string }>;

/** Dynamic networks and what they read in common, as the step of one dynamic network. */
export interface JointStep {
  step: DbnStepPlan;
  regimes: Regime[];
  nodes: JoinedNodes;
  /** Nodes that networks outside the group read step by step. */
  paths: string[];
}

type Chains = Readonly<Record<string, DbnStepPlan>>;

/** Joins the group into one step, or says why that cannot be done. */
export function buildJointStep(
  model: Model,
  group: SharedHubGroup,
  steps: Chains,
  caseId?: string | null,
): { joint: JointStep | null; problems: string[] } {
  const refused = (...problems: string[]) => ({ joint: null, problems });
  const feeds = new Map(group.chains.map((id) => [id, dynamicFeedsOf(model, id)]));
  const order = chainsInFeedOrder(model, group.chains);
  const feedProblems = order.flatMap((id) => [
    ...feeds.get(id)!.problems,
    ...Object.entries(feeds.get(id)!.inputs)
      .filter(([, { source }]) => !group.chains.includes(source))
      .map(
        ([node, { source }]) =>
          `${nameOf(model, id)}: ${node} reads ${nameOf(model, source)}, which is not calculated with it`,
      ),
  ]);
  if (feedProblems.length) return refused(...feedProblems);

  const { table: firstTable, horizon = 0 } = steps[order[0]];
  const rowCount = firstTable.rows.length;
  const isAsLong = ({ table, horizon: own = 0 }: DbnStepPlan) =>
    table.rows.length === rowCount && own === horizon;
  if (!order.every((id) => isAsLong(steps[id])))
    return refused('the networks run over different numbers of steps');
  if (order.some((id) => steps[id].particlePrior))
    return refused('a network reads parameters drawn from another network');

  const sources = sourcesByStep(model, group, order, rowCount + horizon);
  if (sources.problems.length) return refused(...sources.problems);
  const regimes = regimesOf(sources.bySteps);
  const findings = regimeFindings(model, group.hubs, regimes, rowCount, caseId);
  if (findings.problems.length) return refused(...findings.problems);

  const regimeOf = (hub: string, node: string) => {
    const origin = resolveHubNode(model, group.hubs, hub, node);
    return regimes.find(({ at: [first] }) => isSame(first, origin))!.id;
  };
  const joint: JointStep = {
    step: {
      nodes: regimes.map((regime) => regimeNode(model, regime, regimes)),
      table: { columns: [], rows: [], ...(firstTable.times && { times: firstTable.times }) },
      horizon,
    },
    regimes,
    nodes: new Map(),
    paths: [],
  };
  const columns = new Map<string, StepTable['rows'][number]>();
  for (const id of order) {
    const { inputs } = sharedInputsOf(model, id);
    const names = new Map([
      ...steps[id].nodes.map((each) => [each.id, joinedId(id, each.id)] as const),
      ...Object.entries(inputs).map(([node, { hub, nodes }]) => [node, regimeOf(hub, nodes[0])] as const),
      ...Object.entries(feeds.get(id)!.inputs).map(
        ([node, { source, node: read }]) => [node, joinedId(source, read)] as const,
      ),
    ]);
    addChain(joint, columns, id, steps[id], names, (node) => node in inputs || node in feeds.get(id)!.inputs);
    for (const link of model.links ?? []) {
      const isRead = link.sourceNetwork === id && link.step && !group.chains.includes(link.targetNetwork);
      const path = joinedId(id, link.sourceNode);
      if (isRead && !joint.paths.includes(path)) joint.paths.push(path);
    }
  }
  for (const [id, column] of findings.columns) columns.set(id, column);
  const { table } = joint.step;
  table.columns = [...columns.keys()];
  table.rows = Array.from({ length: rowCount }, (_, row) =>
    [...columns.values()].map((column) => column[row] ?? null),
  );
  return { joint, problems: [] };
}

/** How a node of one network is called inside the joint step. */
function joinedId(network: string, node: string) {
  return `${network}__${node}`;
}

function nameOf(model: Model, networkId: string) {
  return networkById(model, networkId)?.name || networkId;
}

function isSame(a: HubNode, b: HubNode) {
  return a.hub === b.hub && a.node === b.node;
}

/** Each network after those that it reads, otherwise by id. */
export function chainsInFeedOrder(model: Model, chains: readonly string[]): string[] {
  const ordered = new Set<string>();
  const met = new Set<string>();
  const take = (id: string) => {
    if (met.has(id) || !chains.includes(id)) return;
    met.add(id);
    for (const source of dynamicSourcesOf(model, id)) take(source);
    ordered.add(id);
  };
  for (const id of [...chains].sort()) take(id);
  return [...ordered];
}

/** The node that an input node of a common source stands for. */
function resolveHubNode(model: Model, hubs: readonly string[], network: string, node: string): HubNode {
  let at: HubNode = { hub: network, node };
  // Networks that read each other in a circle have no origin.
  for (let hop = 0; hop < 16; hop++) {
    const link = nodeAt(model, at)?.configuration.input
      ? model.links?.find(
          ({ sourceNetwork, targetNetwork, targetNode }) =>
            targetNetwork === at.hub && targetNode === at.node && hubs.includes(sourceNetwork),
        )
      : undefined;
    if (!link) break;
    at = { hub: link.sourceNetwork, node: link.sourceNode };
  }
  return at;
}

function nodeAt(model: Model, { hub, node }: HubNode): Node | undefined {
  return networkById(model, hub)?.nodes.find(({ id }) => id === node);
}

function parentsOf(model: Model, { hub, node }: HubNode): HubNode[] {
  const links = networkById(model, hub)?.links ?? [];
  return links.filter(({ child }) => child === node).map(({ parent }) => ({ hub, node: parent }));
}

/** The common sources' nodes that are read at each step, parents first. Every step must repeat the first. */
function sourcesByStep(model: Model, { hubs }: SharedHubGroup, chains: string[], steps: number) {
  const inputs = chains.flatMap((id) =>
    Object.entries(sharedInputsOf(model, id).inputs)
      .sort(([a], [b]) => (a < b ? -1 : 1))
      .map(([node, source]) => ({ chain: id, node, ...source })),
  );
  const short = inputs.find(({ nodes }) => nodes.length < steps);
  if (short)
    return {
      bySteps: [],
      problems: [`${nameOf(model, short.chain)}: ${short.node} has no link for some steps`],
    };
  const origin = ({ hub, node }: HubNode) => resolveHubNode(model, hubs, hub, node);
  const bySteps = Array.from({ length: steps }, (_, t) => {
    const listed: HubNode[] = [];
    const visit = (from: HubNode) => {
      const at = origin(from);
      if (listed.some((each) => isSame(each, at))) return;
      for (const parent of parentsOf(model, at)) visit(parent);
      listed.push(at);
    };
    for (const { hub, nodes } of inputs) visit({ hub, node: nodes[t] });
    return listed;
  });
  const signature = (listed: HubNode[]) =>
    JSON.stringify(
      listed.map((at) => {
        const { type, states, table } = nodeAt(model, at)?.configuration ?? {};
        const parents = parentsOf(model, at).map((parent) =>
          listed.findIndex((each) => isSame(each, origin(parent))),
        );
        return [at.hub, type, states, table?.type, table?.probabilities, parents];
      }),
    );
  const [first = []] = bySteps;
  const other = bySteps.findIndex((listed) => signature(listed) !== signature(first));
  const namesAt = (listed: HubNode[]) => [...new Set(listed.map(({ hub }) => nameOf(model, hub)))].join(', ');
  const problems = first
    .filter((at) => {
      const { type, probabilities } = nodeAt(model, at)?.configuration.table ?? {};
      return type !== 'Manual' || !probabilities?.length;
    })
    .map(({ hub, node }) => `${nameOf(model, hub)}: ${node} is not a table of probabilities`);
  if (other > 0)
    problems.unshift(
      `the common sources' year ${other + 1} differs from year 1 (${namesAt(bySteps[other])}): each year must repeat its states and tables`,
    );
  return { bySteps, problems };
}

function regimesOf(bySteps: HubNode[][]): Regime[] {
  const taken = new Set<string>();
  return (bySteps[0] ?? []).map(({ hub, node }, place) => {
    let id = joinedId(hub, node.replace(/_?\d+$/, '') || `R${place + 1}`);
    while (taken.has(id)) id += `_${place + 1}`;
    taken.add(id);
    return { id, at: bySteps.map((listed) => listed[place]) };
  });
}

function regimeNode(model: Model, { id, at: [first] }: Regime, regimes: Regime[]): StepNode {
  const { type, states, table } = nodeAt(model, first)!.configuration;
  const hubs = [...new Set(regimes.map(({ at }) => at[0].hub))];
  const parents = parentsOf(model, first).map((parent) => {
    const origin = resolveHubNode(model, hubs, parent.hub, parent.node);
    return regimes.find(({ at }) => isSame(at[0], origin))!.id;
  });
  return { id, role: 'dynamic', states, nodeType: type, parents, probabilities: table!.probabilities };
}

/** The case's findings on the common sources, as columns of the regimes' own. */
function regimeFindings(
  model: Model,
  hubs: readonly string[],
  regimes: Regime[],
  rowCount: number,
  caseId?: string | null,
) {
  const dataSet = caseById(model, caseId) ?? model.dataSets[0];
  const columns = new Map<string, (string | null)[]>();
  const problems: string[] = [];
  for (const observation of dataSet?.observations ?? []) {
    const { network = '', node, constantName } = observation;
    if (!hubs.includes(network)) continue;
    const observed = networkById(model, network)?.nodes.find(({ id }) => id === node);
    const cell = observed && findingCell(observed, observation);
    const name = nameOf(model, network);
    const origin = resolveHubNode(model, hubs, network, node);
    const places = regimes.flatMap(({ id, at }) =>
      at.flatMap((each, row) => (isSame(each, origin) ? [{ id, row }] : [])),
    );
    if (constantName) problems.push(`${name} has constants in ${dataSet.id}`);
    else if (cell === undefined) problems.push(`${name} has a soft observation in ${dataSet.id}`);
    // Such a finding would be lost, as no row of the joint step could hold it.
    else if (!places.length || places.some(({ row }) => row >= rowCount))
      problems.push(`${name} has an observation on ${node}, which no step of the data reads`);
    else
      for (const { id, row } of places) {
        const column = columns.get(id) ?? Array<string | null>(rowCount).fill(null);
        column[row] = cell;
        columns.set(id, column);
      }
  }
  return { columns, problems: [...new Set(problems)] };
}

/** Puts a dynamic network's own nodes, columns and laws into the joint step. */
function addChain(
  { step: joint, nodes: joined }: JointStep,
  columns: Map<string, StepTable['rows'][number]>,
  network: string,
  step: DbnStepPlan,
  names: ReadonlyMap<string, string>,
  isFed: (id: string) => boolean,
) {
  const renamed = (text: string) => renameStepIdentifiers(text, names);
  const own = <V>(record: Record<string, V> = {}) =>
    Object.fromEntries(
      Object.entries(record)
        .filter(([id]) => !isFed(id))
        .map(([id, value]) => [joinedId(network, id), value]),
    );
  for (const node of step.nodes) {
    if (isFed(node.id)) continue;
    const id = joinedId(network, node.id);
    joined.set(id, { network, node: node.id });
    joint.nodes.push(renamedNode({ ...node, id }, renamed));
  }
  step.table.columns.forEach((column, place) => {
    columns.set(
      joinedId(network, column),
      step.table.rows.map((row) => row[place] ?? null),
    );
  });
  for (const member of ['inputLaws', 'initialLaws', 'futureInputs'] as const) {
    const entries = { ...joint[member], ...own<unknown>(step[member]) };
    if (Object.keys(entries).length) Object.assign(joint, { [member]: entries });
  }
  const forecasts = (step.forecastNodes ?? []).map(({ id, of, step: ahead }) => {
    joined.set(joinedId(network, id), { network, node: id });
    return { id: joinedId(network, id), of: joinedId(network, of), step: ahead };
  });
  if (forecasts.length) joint.forecastNodes = [...(joint.forecastNodes ?? []), ...forecasts];
}

function renamedNode(node: StepNode, renamed: (text: string) => string): StepNode {
  const changed = { ...node };
  for (const member of ['expression', 'initial'] as const) {
    const text = node[member];
    if (typeof text === 'string') changed[member] = renamed(text);
  }
  for (const member of [
    'expressions',
    'initialExpressions',
    'partitions',
    'parents',
    'initialParents',
  ] as const) {
    const texts = node[member];
    if (texts) changed[member] = texts.map(renamed);
  }
  return changed;
}

/** Quoted texts, which stay as they are, or identifiers that call no function. */
const QUOTED_OR_NODE = /"(?:\\.|[^"\\])*"|'(?:\\.|[^'\\])*'|\b[A-Za-z_]\w*\b(?!\s*\()/gs;

function renameStepIdentifiers(text: string, names: ReadonlyMap<string, string>): string {
  return text.replace(QUOTED_OR_NODE, (piece) => names.get(piece) ?? piece);
}
