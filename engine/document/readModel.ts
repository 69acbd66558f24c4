/*
 * Turns a document into a model in which nodes and networks refer to each other by position
 * instead of id. The document is completed first, then its settings are settled, then each network
 * is read with its nodes, and links and groups are worked out from the finished networks. Settings
 * fall back from the network to the document and from there to fixed defaults. A node that cannot
 * be read keeps its place and carries a sentence in its table.
 */
import { crossNetworkModeOf } from '../../common/document/crossNetworkPlan';
import type { DataTable, DdSettings, Model, Network, Node } from '../../common/document/documentTypes';
import { modelDefaultEngine, resolvedNetworkEngine } from '../../common/document/engineChoice';
import { DISCRETE_STATE_TYPES, INTERVAL_TYPES } from '../../common/document/nodeTypeClasses';
import { completeModel } from './completeModel';
import { dataColumns } from './dataTables';
import { records } from './foreignRecords';
import { groupsOf } from './groups';
import { linksOf, nodesFedBy } from './links';
import type { EngineModel, ModelNetwork, ModelNode, ModelSettings } from './networkModel';
import { statesOf } from './states';
import { tableOfNode } from './tables';
import { orderTriangles } from './triangles';

const NODE_TYPES: readonly string[] = [...DISCRETE_STATE_TYPES, ...INTERVAL_TYPES];

/**
 * The document as calculations read it. `particle`: the engine of networks that name none, where the request says it.
 * What is wrong with a single table waits in `table.problem`, so that the other networks can be calculated.
 */
export function readModel(document: Model, particle?: boolean): EngineModel {
  // Has to come first, since the steps below walk the nodes and links of each network without
  // checking that they are there.
  const model = completeModel(document);
  // An explicit `false` counts as an answer and selects `dd`; the document's default engine is
  // asked only when the argument is left out.
  const settings = settingsOf(model, particle ?? modelDefaultEngine(model) === 'particle');
  const networks = model.networks.map((network, index) => networkOf(model, network, index, settings));
  const links = linksOf(model, networks);
  const groups = groupsOf(model, networks, links);
  // Called for its effect alone, after the links are known.
  nodesFedBy(networks, links);
  const dataTables = new Map(
    (model.dataTables ?? []).map((table: DataTable) => [table.name, dataColumns(table)]),
  );
  return {
    id: String(model.id ?? ''),
    networks,
    links,
    groups,
    settings,
    dataTables,
    constructs: model.constructs,
  };
}

function networkOf(model: Model, network: Network, index: number, settings: ModelSettings): ModelNetwork {
  const positions = new Map(network.nodes.map(({ id }, position) => [id, position]));
  const nodes = nodesOf(network, index, positions);
  const engine = resolvedNetworkEngine(model, network, settings.engine === 'particle');
  return {
    index,
    id: network.id,
    name: network.name || network.id,
    kind: network.kind,
    engine,
    settings: ddSettingsOf(network.settings, settings),
    nodes,
    positions,
    warnings: engine === 'dd' ? orderTriangles(nodes) : [],
    confounders: records(network.confounders).flatMap(({ a, b }) => {
      // Position 0 is a real node, so the test is for undefined. A pair that names an unknown node
      // is dropped.
      const [first, second] = [positions.get(a), positions.get(b)];
      return first === undefined || second === undefined ? [] : [[first, second] as [number, number]];
    }),
  };
}

function nodesOf(network: Network, index: number, positions: Map<string, number>): ModelNode[] {
  // `parents` and `lags` run in step: entry i of both comes from the same link. The order of the
  // links thus sets the order of the parents, and with it the meaning of the columns in a
  // probability table.
  const parents: number[][] = network.nodes.map(() => []);
  const lags: number[][] = network.nodes.map(() => []);
  for (const { parent, child, lag } of network.links) {
    const [from, to] = [positions.get(parent), positions.get(child)];
    // A link with an unknown end is skipped in both lists, which keeps them in step.
    if (from === undefined || to === undefined) continue;
    parents[to].push(from);
    lags[to].push(lag ?? 0);
  }
  const states = network.nodes.map(readStates);
  const nodes = network.nodes.map((node, position): ModelNode => {
    const { configuration } = node;
    const own = states[position];
    return {
      network: index,
      index: position,
      id: node.id,
      name: node.name || node.id,
      type: configuration?.type,
      states: typeof own === 'string' ? undefined : own,
      parents: parents[position],
      lags: lags[position],
      table: { kind: 'unreadable', problem: '' },
      constants: constantsOf(node),
      passed: new Map(),
      input: configuration?.input === true,
      output: configuration?.output === true,
      latent: node.latent === true,
      convergence: positive(configuration?.simulationConvergence),
    };
  });
  // A second pass, because a table depends on the states of the parents, and a parent may stand
  // later in the list than its child. The configuration is read unchecked below, since a node
  // without one already has a sentence in `states`.
  nodes.forEach((node, position) => {
    const wrong = states[position];
    node.table =
      typeof wrong === 'string'
        ? { kind: 'unreadable', problem: `The node “${node.name}” cannot be read: ${wrong}.` }
        : tableOfNode(node, nodes, network.nodes[position].configuration.table);
  });
  return nodes;
}

function readStates(node: Node) {
  const type = node.configuration?.type;
  // Catches a missing configuration too, before `statesOf` takes it apart.
  if (!NODE_TYPES.includes(type)) return `its type “${type ?? ''}” is not known`;
  return statesOf(node);
}

function constantsOf({ configuration }: Node) {
  const variables = records(configuration?.variables);
  return new Map(variables.map(({ name, value }) => [String(name), constantValue(value)]));
}

/** A number where the text is one. */
export function constantValue(value: unknown): number | string {
  if (typeof value === 'number') return value;
  const text = String(value ?? '');
  // Blank text is tested first because `Number` would turn it into 0: “2.50” becomes 2.5, while “
  // ” stays text and null becomes empty text.
  return text.trim() && !Number.isNaN(Number(text)) ? Number(text) : text;
}

function settingsOf({ settings = {}, ...model }: Model, particle: boolean): ModelSettings {
  const chosen = settings.particle ?? {};
  // Counts are rounded after the check for positive numbers, so 0.3 becomes 0 and `|| 1` lifts it
  // to 1. The sample size also has a ceiling: 5000 becomes 1000, and a missing one is 5.
  return {
    engine: particle ? 'particle' : 'dd',
    ...ddSettingsOf(settings),
    sampleSizeRanked: Math.min(1000, Math.round(positive(settings.sampleSizeRanked) ?? 5)) || 1,
    particle: {
      count: Math.round(positive(chosen.count) ?? 1000) || 1,
      seed: typeof chosen.seed === 'number' ? chosen.seed : 7,
      crossNetwork: crossNetworkModeOf({ settings, ...model }),
      calculationMode: chosen.calculationMode ?? 'auto',
      evenDraws: chosen.evenDraws,
      targetSe: positive(chosen.targetSe),
      startCount: positive(chosen.startCount),
      sharpen: chosen.sharpen,
      requiredNodes: chosen.requiredNodes ?? [],
      ignoredNodes: chosen.ignoredNodes ?? [],
    },
  };
}

function ddSettingsOf(own: DdSettings = {}, others: DdSettings = {}): Required<DdSettings> {
  // An unusable number counts as missing: with -3 iterations in the network and 20 in the document
  // the result is 20, and with neither usable it is 50. `others` is not checked here, so it must
  // come from an earlier call.
  return {
    iterations: positive(own.iterations) ?? others.iterations ?? 50,
    convergence: positive(own.convergence) ?? others.convergence ?? 0.01,
    tolerance: positive(own.tolerance) ?? others.tolerance ?? 1,
    splitMetric: own.splitMetric ?? others.splitMetric ?? 'entropy',
  };
}

function positive(value: unknown) {
  // NaN fails the first comparison, and numbers written as text are not converted; undefined lets
  // the caller's `??` choose the default.
  return typeof value === 'number' && value > 0 && value < Infinity ? value : undefined;
}
