import type { Analysis } from '../../../common/document/analysisTypes';
import type {
  Model,
  Network,
  NetworkLink,
  Node,
  NodeGroup,
  ParentLink,
} from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { changeInSteps, changePlaces, isRecord, mapEntries } from '../document/changePlaces';
import { networkById } from '../document/modelLookUps';
import { timeTableColumns, timeTableOf } from '../document/timeTable';
import { renameNodeInTable } from '../tables/nodeIdsInTables';
import {
  ANALYSIS_KEY_SEPARATOR,
  COLOR_MAP,
  COMPARED_NETWORK_MAPS,
  renameKey,
  renameKeyStarts,
} from './idRenames';

/** Where a network names its own nodes. */
const NODE_ID_PLACES = [
  'nodes.*.id',
  'nodes.*.forecastOf',
  'links.*.parent',
  'links.*.child',
  'confounders.*.a',
  'confounders.*.b',
  'annotations.*.linkedNodeId',
  'elicitationPlan.include.*',
  'elicitationPlan.exclude.*',
  'dbn.overTimeNodes.*',
  'dbn.overlayNodes.*',
  ...inDynamicResults('nodes.*.results.*.node', 'parameters.*.result.node'),
  ...inDynamicResults('forecasts.*.forecastOf', 'forecasts.*.result.node', 'withoutDraws.*'),
  ...inDynamicResults('paths.nodes.*', 'endLaws.nodes.*', 'endLaws.particles.nodes.*'),
  ...inDynamicResults('stepLaws.*.nodes.*', 'stepLaws.*.particles.nodes.*', 'jointLaw.values.*.node'),
];

const NODE_ID_MAPS = [
  'savedLayout',
  'elicitationPlan.experts',
  'derivedFrom.homeOf',
  'dbn.columns',
  'dbn.futureInputs',
  ...inDynamicResults('nodes', 'parameters', 'forecasts', 'paths.values'),
];

function inDynamicResults(...places: string[]) {
  return places.flatMap((place) => [`dbnResult.result.${place}`, `dbnCaseResults.*.result.${place}`]);
}

/** Where the engine's account of a network's run names nodes. */
const RUN_NODE_PLACES = ['components.*.nodes.*', 'couldBuy.*.nodes.*', 'feeds.*.node'];
const RUN_NODE_MAPS = ['observationSurprise', 'routing.nodes'];

/** Records that name a node by its network and its id. */
const NODE_RECORDS = [
  'riskTable.*.questions.*',
  'elicitationArchive.*',
  'constructs.*.data.*',
  'constructs.*.spec.elicitedFrom',
  'constructs.*.next.elicitedFrom',
  'settings.particle.sharpen',
  'settings.particle.requiredNodes.*',
  'settings.particle.ignoredNodes.*',
  'dataSets.*.runStopReason',
  'dataSets.*.sharpen',
];
/** The same, where no network means every network that has the node. */
const CASE_RECORDS = ['observations', 'interventions', 'results'].map((list) => `dataSets.*.${list}.*`);

/** The model with a node, and all that refers to it, under its new id; expressions included. */
export function renameNodeId(model: Model, networkId: string, from: string, to: string): Model {
  const renamed = (id: unknown) => (id === from ? to : id);
  const inMap = (map: unknown) => renameKey(map, from, to);
  /** `elsewhere` is the network of a record that names none. */
  const inRecord = (record: unknown, elsewhere?: string) =>
    isRecord(record) && record.node === from && (record.network || elsewhere) === networkId
      ? { ...record, node: to }
      : record;
  const groupIds = model.nodeGroups?.filter(({ network }) => network === networkId).map(({ id }) => id);

  const inNetwork = (network: Network) =>
    network.id === networkId ? renameNodeInNetwork(network, from, to) : network;
  const inLink = (link: NetworkLink) => {
    const ends = (['source', 'target'] as const).filter((end) => link[`${end}Network`] === networkId);
    return changePlaces(
      link,
      ends.map((end) => `${end}Node`),
      renamed,
    );
  };
  const inGroup = (group: NodeGroup) =>
    group.network === networkId
      ? changePlaces(group, ['members.*'], (key) => renameMemberKey(key as string, from, to))
      : group;
  const inConstruct = (construct: LearningConstruct) =>
    construct.network === networkId || groupIds?.includes(construct.group)
      ? changePlaces(construct, ['roles'], inMap)
      : construct;
  const inRun = (run: unknown) =>
    changeInSteps(run, [
      [RUN_NODE_PLACES.map((place) => `routing.${place}`), renamed],
      [RUN_NODE_MAPS, inMap],
      // The strengths of links are a list.
      [['*.parent', '*.child'], renamed],
    ]);

  return changeInSteps(renameFeedingColumn(model, networkId, from, to), [
    [['networks.*'], (network) => inNetwork(network as Network)],
    [['links.*'], (link) => inLink(link as NetworkLink)],
    [['nodeGroups.*'], (group) => inGroup(group as NodeGroup)],
    [['constructs.*'], (construct) => inConstruct(construct as LearningConstruct)],
    [CASE_RECORDS, (record) => inRecord(record, networkId)],
    [NODE_RECORDS, (record) => inRecord(record)],
    [
      ['dataSets.*.diagnostics', 'dataSets.*.arcStrengths'],
      (byNetwork) => mapEntries(byNetwork, (run, id) => (id === networkId ? inRun(run) : run)),
    ],
    [['analyses.*'], (analysis) => renameNodeInAnalysis(analysis as Analysis, networkId, from, to)],
  ]);
}

function renameNodeInNetwork(network: Network, from: string, to: string) {
  const inTable = (node: Node) =>
    changePlaces(node, ['configuration.table'], (table) =>
      isRecord(table) ? renameNodeInTable(table, from, to) : table,
    );
  return changeInSteps(network, [
    [
      ['nodes.*'],
      (node) => (isOwnConstant(from, node as Node, network.links) ? node : inTable(node as Node)),
    ],
    [NODE_ID_PLACES, (id) => (id === from ? to : id)],
    [NODE_ID_MAPS, (map) => renameKey(map, from, to)],
  ]);
}

/** In the node's expressions the name is that of its own constant: no parent has it. */
export function isOwnConstant(name: string, { id, configuration }: Node, links: readonly ParentLink[]) {
  return (
    !!configuration.variables?.some((constant) => constant.name === name) &&
    !links.some(({ parent, child }) => parent === name && child === id)
  );
}

/**
 * A column of the time table feeds the node whose id or name it bears. One that fed the node by its old id
 * takes the new one, unless the table belongs to a file or others read it too.
 */
function renameFeedingColumn(model: Model, networkId: string, from: string, to: string): Model {
  const network = networkById(model, networkId);
  const table = timeTableOf(model, network);
  if (!network || !table || table.link || table.columns.includes(to)) return model;
  if (timeTableColumns(network, table).get(from) !== from) return model;
  const name = network.nodes.find(({ id }) => id === from)?.name;
  const readers =
    model.networks.filter(({ dbn }) => dbn?.tableId === table.id).length +
    (model.constructs ?? []).filter(({ dataTable }) => dataTable?.id === table.id).length;
  if (readers > 1 || name?.trim().toLowerCase() === from.toLowerCase()) return model;
  const renamed = changeInSteps(table, [
    [['columns.*'], (column) => (column === from ? to : column)],
    [['types', 'levels'], (map) => renameKey(map, from, to)],
  ]);
  return { ...model, dataTables: model.dataTables!.map((each) => (each === table ? renamed : each)) };
}

/** A node group names a node, or a constant of a node as "<node id> <constant name>". */
export function renameMemberKey(key: string, from: string, to: string): string {
  return key === from || key.startsWith(`${from} `) ? to + key.slice(from.length) : key;
}

/** Whether the analysis is of the node, or its result speaks of it. */
export function analysisNamesNode(analysis: Analysis, networkId: string, nodeId: string): boolean {
  return renameNodeInAnalysis(analysis, networkId, nodeId, `${nodeId}_`) !== analysis;
}

function renameNodeInAnalysis(analysis: Analysis, networkId: string, from: string, to: string): Analysis {
  const wholeModel = analysis.scope.networkId === '*';
  const scope = wholeModel ? '' : analysis.scope.networkId;
  const targetNetwork = wholeModel ? analysis.settings.targetNetwork : scope;
  const renamed = (id: unknown) => (id === from ? to : id);
  const inValue = (value: unknown) => rewriteNodeIdsInValue(value, networkId, from, to, scope);
  /** A node of the network, or a record of one, in a list of networks or a map by their ids. */
  const inCompared = (entry: unknown) =>
    isRecord(entry)
      ? changePlaces(entry, ['node', 'assertion.node', 'granted.node'], renamed)
      : renamed(entry);
  return changeInSteps(analysis, [
    [
      COMPARED_NETWORK_MAPS,
      (map) => mapEntries(map, (entry, id) => (id === networkId ? inCompared(entry) : entry)),
    ],
    [
      ['data.asked.networks.*', 'data.candidates.*'],
      (each) => (isRecord(each) && (each.network ?? each.id) === networkId ? inCompared(each) : each),
    ],
    [['settings.target'], (target) => rewriteNodeRef(target, networkId, from, to, scope)],
    [targetNetwork === networkId ? ['settings.targetNode'] : [], renamed],
    [scope === networkId ? ['scope.nodeIds.*', 'scope.targetNode'] : [], renamed],
    [scope === networkId && analysis.kind === 'hypothesis' ? TESTED_NODE_PLACES : [], renamed],
    [['settings', 'data'], inValue],
    [
      [COLOR_MAP],
      (map) => {
        const start = (id: string) => `${networkId}·${id}${ANALYSIS_KEY_SEPARATOR}`;
        return renameKeyStarts(map, start(from), start(to));
      },
    ],
  ]);
}

/** Tests name the nodes of a pair, and what was added to the parameters, each in a way of its own. */
const TESTED_NODE_PLACES = ['data.pairwise.*.a', 'data.pairwise.*.b', 'data.overall.*.id'];

/** A node as analyses keep it: its id in the analysis's network, or a record with its network. */
function rewriteNodeRef(
  reference: unknown,
  networkId: string,
  from: string,
  to: string,
  scope: string,
): unknown {
  if (!isRecord(reference)) return reference === from && scope === networkId ? to : reference;
  const { network = scope, node } = reference;
  return network === networkId && node === from ? { ...reference, node: to } : reference;
}

/** Fields whose lists hold nodes of the analysis's network, and fields that hold one node. */
const NODE_LIST_KEYS = ['nodes', 'selNodes', 'sensitivityNodes', 'levers'];
const NODE_ID_KEYS = [
  'node',
  'nodeId',
  'targetNode',
  'interventionNode',
  'outcomeNode',
  'outcome',
  'crossFixedNode',
];

/** The value with the node's new id; a node without a network lies in the network `scope`. */
function rewriteNodeIdsInValue<T>(value: T, networkId: string, from: string, to: string, scope: string): T {
  const key = networkId + ANALYSIS_KEY_SEPARATOR;
  const rewrite = (entry: unknown, fields: string[], field: string, network: unknown): unknown => {
    if (entry === key + from) return key + to;
    if (typeof entry === 'string')
      return entry === from && network === networkId && fields.includes(field) ? to : entry;
    if (Array.isArray(entry))
      return mapEntries(entry, (inner) => rewrite(inner, NODE_LIST_KEYS, field, scope));
    if (!isRecord(entry)) return entry;
    const { network: own = scope, sensitivityNetwork = scope } = entry;
    return mapEntries(entry, (inner, name) =>
      name === 'sensitivityNode'
        ? rewrite(inner, [name], name, sensitivityNetwork)
        : rewrite(inner, NODE_ID_KEYS, name, own),
    );
  };
  return rewrite(value, [], '', scope) as T;
}
