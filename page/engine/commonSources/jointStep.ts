/*
 * Merges the plans of several dynamic networks and the common sources they read into the plan of
 * one step, or tells why that cannot be done. The checks run in a fixed order, and a later one
 * relies on what the earlier ones have ruled out. The sources' nodes, which may be other ones at
 * each step, are folded into regimes by their place in each step's list. The networks' nodes then
 * follow under ids that begin with their network, with all references turned to the new ids.
 * Findings on the sources become columns of the joint table.
 */
import type { Model, Node, Observation } from '../../../common/document/documentTypes';
import { isDiscreteStateType } from '../../../common/document/nodeTypeClasses';
import { endsFound, readFinding } from '../../../common/document/readFinding';
import type { DbnStepPlan, StepNode, StepTable } from '../../../common/routes/dynamicTypes';
import { networkById } from '../../model/document/modelLookUps';
import { dynamicFeedsOf, dynamicSourcesOf, type SharedHubGroup, sharedInputsOf } from './sharedHubs';
import { hubFindings, hubNodesOfRun, withHubsInCase } from './sharedHubsRequest';

/** A node of a common source. */
interface HubNode {
  hub: string;
  node: string;
}

/** One place in the common sources, which another of their nodes takes at each step, or the same one at all. */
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
  /**
   * Holds the networks' own nodes and their forecasts only. Regimes and the nodes made for
   * findings are not in it, which is how they stay out of a network's own answer.
   */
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
  // A feed from outside the group has no node in the joint step that could stand for it.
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

  // The group needs at least one network; the first in order sets the length and the times that
  // the others must match.
  const { table: firstTable, horizon = 0 } = steps[order[0]];
  const rowCount = firstTable.rows.length;
  const isAsLong = ({ table, horizon: own = 0 }: DbnStepPlan) =>
    table.rows.length === rowCount && own === horizon;
  if (!order.every((id) => isAsLong(steps[id])))
    return refused('the networks run over different numbers of steps');
  // Compared as text, so two networks that both have no times agree.
  if (order.some((id) => String(steps[id].table.times) !== String(firstTable.times)))
    return refused('the networks run at different times');
  const ofRun = new Map(order.map((id) => [id, hubNodesOfRun(model, id, steps[id], group.hubs)]));
  // Drawn parameters are fine as long as each is read from a common source, since a regime then
  // takes the place of the draw.
  const isDrawn = (id: string) => steps[id].particlePrior?.names.some((name) => !(name in ofRun.get(id)!));
  if (order.some(isDrawn)) return refused('a network reads parameters drawn from another network');

  const set = withHubsInCase(model, group.hubs, caseId);
  const read = order.flatMap((id) => readNodes(model, id, steps[id], ofRun.get(id)!));
  // Steps beyond the data need sources too: 10 rows with a horizon of 2 ask for 12.
  const sources = sourcesByStep(set, group, read, rowCount + horizon);
  if (sources.problems.length) return refused(...sources.problems);
  const regimes = regimesOf(sources.bySteps);
  const findings = regimeFindings(set, group.hubs, regimes, rowCount, caseId);
  if (findings.problems.length) return refused(...findings.problems);

  // Looking at the first step is enough, as a regime is known by the node it has there. The node
  // must be one that the first step reads.
  const regimeOf = (hub: string, node: string) => {
    const origin = resolveHubNode(set, group.hubs, hub, node);
    return regimes.find(({ at: [first] }) => isSame(first, origin))!.id;
  };
  const joint: JointStep = {
    step: {
      nodes: [...regimes.map((regime) => regimeNode(set, regime, regimes)), ...findings.nodes],
      table: { columns: [], rows: [], ...(firstTable.times && { times: firstTable.times }) },
      horizon,
    },
    regimes,
    nodes: new Map(),
    paths: [],
  };
  // Keeps the order of insertion, which becomes the order of the joint table's columns.
  const columns = new Map<string, StepTable['rows'][number]>();
  for (const id of order) {
    const { inputs } = sharedInputsOf(model, id);
    // Later entries win over the plain renaming. In a network b, x becomes b__x, an input that
    // reads rain_1 of weather becomes weather__rain, and one that reads x of network a becomes
    // a__x.
    const names = new Map([
      ...steps[id].nodes.map((each) => [each.id, joinedId(id, each.id)] as const),
      ...Object.entries(inputs).map(([node, { hub, nodes }]) => [node, regimeOf(hub, nodes[0])] as const),
      ...Object.entries(feeds.get(id)!.inputs).map(
        ([node, { source, node: read }]) => [node, joinedId(source, read)] as const,
      ),
    ]);
    // What is read once for the whole run stays a node of its own network, as a copy of the
    // regime, so it keeps an id under which its result can be handed back.
    const own = steps[id].nodes.map((node) => {
      const from = ofRun.get(id)![node.id];
      return from ? copyOf(node, regimeOf(from.hub, from.node)) : node;
    });
    // Such inputs get no node of their own, because the regime or the feeding network's node
    // stands in for them.
    const isFed = (node: string) => node in inputs || node in feeds.get(id)!.inputs;
    addChain(joint, columns, id, { ...steps[id], nodes: own }, names, isFed);
    for (const link of model.links ?? []) {
      const isRead = link.sourceNetwork === id && !group.chains.includes(link.targetNetwork);
      const path = joinedId(id, link.sourceNode);
      if (isRead && !joint.paths.includes(path)) joint.paths.push(path);
    }
  }
  for (const [id, column] of findings.columns) columns.set(id, column);
  const { table } = joint.step;
  // Turns the columns into rows, with null where a column says nothing at a row.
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
  // A network is added after its sources, but marked as met before them, so a circle ends instead
  // of going round. If a reads b, the order is b, a. Sorting the start makes it independent of the
  // caller's order.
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
    // Only an input node is followed, and only by a link from one of the common sources. Any other
    // node is its own origin.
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

/** What a node of the group reads of the common sources: a node for each step, or one for the whole run. */
interface ReadNode {
  chain: string;
  reader: StepNode;
  hub: string;
  nodes: string[] | string;
}

/** Steps come first, as a dynamic network reads them, then what it reads for the whole run. */
function readNodes(
  model: Model,
  chain: string,
  { nodes: own }: DbnStepPlan,
  ofRun: Readonly<Record<string, HubNode>>,
): ReadNode[] {
  // Sorted by id, as the order of reading decides the places in each step's list and so the order
  // of the regimes.
  const byId = <V>(record: Readonly<Record<string, V>>) =>
    Object.entries(record).sort(([a], [b]) => (a < b ? -1 : 1));
  const readerOf = (id: string) => own.find((node) => node.id === id)!;
  return [
    ...byId(sharedInputsOf(model, chain).inputs).map(([id, from]) => ({
      chain,
      reader: readerOf(id),
      ...from,
    })),
    ...byId(ofRun).map(([id, { hub, node }]) => ({ chain, reader: readerOf(id), hub, nodes: node })),
  ];
}

/** The common sources' nodes that are read at each step, parents first. Every step must repeat the first. */
function sourcesByStep(model: Model, { hubs }: SharedHubGroup, inputs: ReadNode[], steps: number) {
  const refused = (...problems: string[]) => ({ bySteps: [], problems });
  // A single id covers the whole run, so only lists can be too short.
  const short = inputs.find(({ nodes }) => Array.isArray(nodes) && nodes.length < steps);
  if (short) return refused(`${nameOf(model, short.chain)}: ${short.reader.id} has no link for some steps`);
  // Reader and source must have the same states in the same order, because states are matched by
  // their position in the tables.
  const other = inputs.find(({ reader: { states }, hub, nodes }) =>
    [nodes].flat().some((node) => {
      const { type, states: own } = nodeAt(model, { hub, node })!.configuration;
      return !isDiscreteStateType(type) || String(own) !== String(states);
    }),
  );
  if (other)
    return refused(
      `${nameOf(model, other.chain)}: ${other.reader.id} has other values than what it reads of ${nameOf(model, other.hub)}`,
    );
  const origin = ({ hub, node }: HubNode) => resolveHubNode(model, hubs, hub, node);
  // Lists what each step needs, going up to the parents before adding a node. With a climate
  // behind the rain, step 0 gives climate, rain_1 and step 1 gives climate, rain_2, so place 1 is
  // the rain of every step.
  const bySteps = Array.from({ length: steps }, (_, t) => {
    const listed: HubNode[] = [];
    const visit = (from: HubNode) => {
      const at = origin(from);
      if (listed.some((each) => isSame(each, at))) return;
      for (const parent of parentsOf(model, at)) visit(parent);
      listed.push(at);
    };
    for (const { hub, nodes } of inputs) visit({ hub, node: Array.isArray(nodes) ? nodes[t] : nodes });
    return listed;
  });
  // Describes a step without its node ids, which may change from year to year. Parents are given
  // by their place in the list: rain_1 and rain_2 both have the parents [0] and so look alike.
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
  // The first step always matches itself, so this is -1 or at least 1. Index 2 is reported as year
  // 3.
  const unlike = bySteps.findIndex((listed) => signature(listed) !== signature(first));
  const namesAt = (listed: HubNode[]) => [...new Set(listed.map(({ hub }) => nameOf(model, hub)))].join(', ');
  // Checking the first step is enough, as a step with other tables is refused anyway.
  const problems = first
    .filter((at) => {
      const { type, probabilities } = nodeAt(model, at)?.configuration.table ?? {};
      return type !== 'Manual' || !probabilities?.length;
    })
    .map(({ hub, node }) => `${nameOf(model, hub)}: ${node} is not a table of probabilities`);
  if (unlike > 0)
    problems.unshift(
      `the common sources' year ${unlike + 1} differs from year 1 (${namesAt(bySteps[unlike])}): each year must repeat its states and tables`,
    );
  if (problems.length) return refused(...problems);
  // What some years share would be another one in each.
  const stepsAt = new Map<string, Set<string>>();
  for (const [step, listed] of bySteps.entries())
    for (const [place, { hub, node }] of listed.entries()) {
      // Notes each place and step at which a node is listed, as a text like "1 0".
      const key = JSON.stringify([hub, node]);
      stepsAt.set(key, (stepsAt.get(key) ?? new Set()).add(`${place} ${step}`));
    }
  // A node may be used once, or at every step in the same place. Over three steps, "0 0", "0 1",
  // "0 2" passes, while "1 0", "1 1" is refused.
  const isOwn = (at: HubNode) => {
    const places = [...stepsAt.get(JSON.stringify([at.hub, at.node]))!];
    const ofRun = places.length === steps && new Set(places.map((place) => place.split(' ')[0])).size === 1;
    return places.length === 1 || ofRun;
  };
  const shared = bySteps.flat().find((at) => !isOwn(at));
  if (shared)
    return refused(`${nameOf(model, shared.hub)}: ${shared.node} is read at some steps, not at one or all`);
  // Each node of the sources must be reached, by itself or through its origin. The findings below
  // look up a regime for any of them and count on finding one.
  const left = hubs
    .flatMap((hub) => networkById(model, hub)!.nodes.map(({ id }) => ({ hub, node: id })))
    .find((at) => !stepsAt.has(JSON.stringify([origin(at).hub, origin(at).node])));
  if (left) return refused(`${nameOf(model, left.hub)}: ${left.node} is read at no step`);
  return { bySteps, problems: [] };
}

function regimesOf(bySteps: HubNode[][]): Regime[] {
  const taken = new Set<string>();
  return (bySteps[0] ?? []).map(({ hub, node }, place) => {
    // The number at the end is cut off, so rain_1 of weather gives weather__rain. A name of digits
    // alone leaves nothing and is called R with its place. A name already taken gets the place
    // added until it is free.
    let id = joinedId(hub, node.replace(/_?\d+$/, '') || `R${place + 1}`);
    while (taken.has(id)) id += `_${place + 1}`;
    taken.add(id);
    return { id, at: bySteps.map((listed) => listed[place]) };
  });
}

function isOfRun({ at }: Regime) {
  // With a single step this holds for every regime.
  return at.every((each) => isSame(each, at[0]));
}

/** A node that has the value of another one, of equal states, for the whole run. */
function copyOf({ id, states = [], nodeType }: StepNode, parent: string): StepNode {
  // Row and column are the states of the copy and of its parent. Two states give [[1, 0], [0, 1]],
  // so the copy has the parent's state for certain.
  const probabilities = states.map((_, state) => states.map((__, column) => Number(column === state)));
  return { id, role: 'static', states, nodeType, parents: [parent], probabilities };
}

function regimeNode(model: Model, regime: Regime, regimes: Regime[]): StepNode {
  const { id, at } = regime;
  const [first] = at;
  // The first step's table serves for all steps, since steps that differ have been refused before.
  const { type, states, table } = nodeAt(model, first)!.configuration;
  const hubs = [...new Set(regimes.map((each) => each.at[0].hub))];
  const parents = parentsOf(model, first).map((parent) => {
    const origin = resolveHubNode(model, hubs, parent.hub, parent.node);
    return regimes.find((each) => isSame(each.at[0], origin))!.id;
  });
  const role = isOfRun(regime) ? 'static' : 'dynamic';
  return { id, role, states, nodeType: type, parents, probabilities: table!.probabilities };
}

/**
 * The order matters: the rows of the tables made below follow it, and the second text is the one
 * entered as found.
 */
const SEEN = ['no', 'yes'];

/**
 * The case's findings on the common sources: columns of the regimes' own, and of nodes that say whether a regime has one of
 * several states, or which state it has for the whole run.
 */
function regimeFindings(
  model: Model,
  hubs: readonly string[],
  regimes: Regime[],
  rowCount: number,
  caseId?: string | null,
) {
  const columns = new Map<string, (string | null)[]>();
  const nodes: StepNode[] = [];
  const problems: string[] = [];
  const found = hubs.flatMap((hub) => hubFindings(model, hub, caseId));
  for (const observation of found) {
    const { network = '', node: id, constantName } = observation;
    const name = nameOf(model, network);
    const origin = resolveHubNode(model, hubs, network, id);
    const regime = regimes.find(({ at }) => at.some((each) => isSame(each, origin)))!;
    // The first step that reads the node. For a node of the whole run that is row 0.
    const row = regime.at.findIndex((each) => isSame(each, origin));
    const node = nodeAt(model, origin)!;
    const states = statesFound(node, observation);
    if (constantName) problems.push(`${name} has constants in ${caseId ?? model.dataSets[0].id}`);
    else if (!states.length)
      problems.push(`${name} has a soft observation in ${caseId ?? model.dataSets[0].id}`);
    // Such a finding would be lost, as no row of the joint step could hold it.
    else if (row >= rowCount)
      problems.push(`${name} has an observation on ${id}, which no step of the data reads`);
    else {
      // A single state of a regime that changes by step goes straight into the regime's own
      // column. A range, or any finding on a regime of the whole run, is told through an extra
      // node instead.
      const isNamed = states.length === 1 && !isOfRun(regime);
      // The count of nodes so far keeps two findings on one regime apart.
      const seen = `${regime.id}__seen_${nodes.length}`;
      if (!isNamed) {
        const own = node.configuration.states!;
        // For the states 1, 2, 5 with 2 and 5 possible this is [0, 1, 1], and the table is [[1, 0,
        // 0], [0, 1, 1]]. Finding "yes" then rules out state 1 and leaves the ratio of the others
        // as it was.
        const inside = own.map((state) => Number(states.includes(state)));
        const probabilities = [inside.map((share) => 1 - share), inside];
        const parents = [regime.id];
        nodes.push({ id: seen, role: 'dynamic', states: SEEN, nodeType: 'Labelled', parents, probabilities });
      }
      const key = isNamed ? regime.id : seen;
      // Findings on several steps of one regime share its column, each in its own row.
      const column = columns.get(key) ?? Array<string | null>(rowCount).fill(null);
      column[row] = isNamed ? states[0] : SEEN[1];
      columns.set(key, column);
    }
  }
  return { columns, nodes, problems: [...new Set(problems)] };
}

/** The states that a finding leaves possible; none where it says another thing of them. */
function statesFound(node: Node, observation: Observation): string[] {
  const { type, states = [] } = node.configuration;
  const found = readFinding(node, observation);
  if (!found || found.kind === 'likelihood') return [];
  // A negative index means that the finding does not name one state.
  if (found.state >= 0) return [states[found.state]];
  if (type !== 'DiscreteReal' || found.kind === 'state') return [];
  // Both ends belong to the range: from 2 to 5 leaves 2 and 5 of the states 1, 2, 5.
  const [from, to] = endsFound(found);
  return states.filter((state) => Number(state) >= from && Number(state) <= to);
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
  // Puts a record under the joint ids and leaves out the inputs that another node stands for.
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
  // Each network adds to what the ones before it have put there. A member that stays empty is not
  // set at all.
  for (const member of ['inputLaws', 'initialLaws', 'futureInputs', 'inputErrors'] as const) {
    const entries = { ...joint[member], ...own<unknown>(step[member]) };
    if (Object.keys(entries).length) Object.assign(joint, { [member]: entries });
  }
  // Forecast nodes go into the map too, so that their results find the way back to their network.
  const forecasts = (step.forecastNodes ?? []).map(({ id, of, step: ahead }) => {
    joined.set(joinedId(network, id), { network, node: id });
    return { id: joinedId(network, id), of: joinedId(network, of), step: ahead };
  });
  if (forecasts.length) joint.forecastNodes = [...(joint.forecastNodes ?? []), ...forecasts];
}

function renamedNode(node: StepNode, renamed: (text: string) => string): StepNode {
  // A shallow copy whose changed members are replaced, not edited, so the plan handed in stays as
  // it was.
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
  // All names are replaced in one pass, so a new name is not renamed again. What the map does not
  // know stays as written.
  return text.replace(QUOTED_OR_NODE, (piece) => names.get(piece) ?? piece);
}
