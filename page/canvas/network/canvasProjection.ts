import type {
  Case,
  Model,
  Network,
  Node,
  NodeChartSettings,
  NodeConfiguration,
  NodeType,
  Observation,
  ParentLink,
  Position,
} from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isContinuousNode, isSummaryNode } from '../../../common/document/nodePredicates';
import { findingText, readFinding } from '../../../common/document/readFinding';
import type {
  CurvePoint,
  CurveShape,
  NodeResult,
  ResultValue,
  SummaryStatistics,
} from '../../../common/document/resultTypes';
import { formatStateLabel } from '../../../common/document/stateIntervals';
import { pointResultValues } from '../../../common/results/marginalBins';
import { type ElicitationStatus, elicitationStatus } from '../../elicitation/record/elicitationStatus';
import { type NodeDefinitionSummary, nodeDefinitionSummary } from '../../inspector/table/nodeDefinition';
import { textWidth } from '../../kit/charts/textMeasure';
import { nodeInCase } from '../../model/cases/constantsInCase';
import { type FigureExactness, figureExactness } from '../../model/cases/figureExactness';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { meaningfulName } from '../../model/document/placeholderNames';
import { layeredNodePositions } from '../../model/layout/layeredPositions';
import { hasPosition } from '../../model/layout/nodePositions';
import { type CountRouting, countRoutingWords } from '../../model/networks/countRouting';
import { nodeGroupColor, nodeGroupsOfNetwork } from '../../model/networks/groups';
import { checkEntryValue, entryCheckMessage } from '../../rules/entries/entryChecks';
import { lostEntriesNote } from '../../rules/entries/lostEntries';
import {
  boundsInCases,
  referenceCaseMarginal,
  structuralEntryBounds,
  type ValueBounds,
} from '../../rules/entries/valueBounds';
import type { ProblemFix } from '../../rules/problems/problemTypes';
import { type ForecastSource, forecastDefinition } from '../cards/definitionWords';
import { bridgeHiddenNodes, type CanvasEdge, interventionValues, networkEdges } from './canvasEdges';
import { keptPerObject, keptWhile } from './keptValues';

/** A case whose figures the cards show. */
export interface ShownCase {
  id: string;
  color: string;
  /** Its last calculation failed. */
  failed: boolean;
}

export interface NodeProblemSummary {
  severity: 'error' | 'warning';
  messages: string[];
  fixes?: ProblemFix[];
}

/** Where the projection reads what is not in the network itself. */
export interface CanvasLookups {
  /** The first of them is the primary case. */
  cases: ShownCase[];
  /** Without a case id, of the active case. */
  result(nodeId: string, caseId?: string): NodeResult | null;
  /** The result of before the last change, while there is no new one. */
  staleResult?(nodeId: string, caseId?: string): NodeResult | null;
  observation(nodeId: string, caseId?: string): Observation | null;
  problems?(nodeId: string): NodeProblemSummary | null;
  showTypes?: boolean;
  /** The cards are names only. */
  compact?: boolean;
}

/** What a card shows of a node in one case. */
type CaseFigures = {
  /** "soft observation" stands for several entries. */
  observed: number | string | null;
  rawMarginals: ResultValue[] | null;
  /** Of a node whose states are ranges: where its number lies. */
  numbers?: ResultValue[];
  stale: boolean;
  summaryStatistics?: SummaryStatistics;
  exactness?: FigureExactness;
  /** Of results that tell no picture. */
  smoothCurve?: CurvePoint[];
  curveShape?: CurveShape | null;
};

export type CanvasNodeCase = ShownCase &
  CaseFigures & {
    /** Why the observed value can hardly be right. */
    outOfRange: string | null;
  };

export type CanvasNodeData = CaseFigures & {
  name: string;
  networkId: string;
  isInput: boolean;
  isOutput: boolean;
  /** A link between networks ends here. */
  ioLinked: boolean;
  continuous: boolean;
  integer: boolean;
  simulated: boolean;
  states: string[];
  countTrue: CountRouting;
  chart?: NodeChartSettings;
  axisBounds?: ValueBounds;
  softEvidence: boolean;
  intervened?: { value: string | number };
  cases: CanvasNodeCase[];
  groupColor?: string;
  groupLabel?: string;
  /** The node's own colour, else its group's. */
  bgColor?: string;
  notes: string;
  problems: NodeProblemSummary | null;
  /** How far its elicitation has come; only for a node that an expert has answered about. */
  elicitation?: ElicitationStatus;
  nodeType: NodeType;
  definition: NodeDefinitionSummary;
  /** The node continues another one after the data. */
  forecast?: ForecastSource;
  /** Some name of the network needs two lines. */
  twoLineNames: boolean;
  /** The node only sums up others. */
  singlePointMarginal: boolean;
};

export interface CanvasNode {
  id: string;
  type: 'bnNode';
  position: Position;
  data: CanvasNodeData;
}

/** A network as the canvas draws it; the model's first network when there is none of the id. */
export function projectNetworkCanvas(
  model: Model,
  networkId: string,
  lookups: CanvasLookups,
): { nodes: CanvasNode[]; edges: CanvasEdge[] } {
  const network = networkById(model, networkId) ?? model.networks[0];
  if (!network) return { nodes: [], edges: [] };
  const hidden = new Set(
    network.nodes.flatMap(({ id, graphics }) => (graphics?.visible === false ? [id] : [])),
  );
  const visible = network.nodes.filter(({ id }) => !hidden.has(id));
  const bridges = bridgeHiddenNodes(
    visible.map(({ id }) => id),
    network.links ?? [],
    (id) => hidden.has(id),
  );
  const primary = model.dataSets.find(({ id }) => id === lookups.cases[0]?.id);
  const intervened = interventionValues(primary, network.id);
  const positions = positionsOf(visible, bridges);
  const counted = primary ?? model.dataSets[0];
  const routing = Object.values(entryOf(counted?.diagnostics, network.id)?.routing?.nodes ?? {});
  const context: NetworkContext = {
    model,
    network,
    lookups,
    primary,
    intervened,
    ...familyOf(network),
    linked: linkedEnds(model, network.id),
    groups: groupsByMember(model, network.id),
    twoLineNames: needTwoLines(visible, lookups),
    counted: routing.some(({ countTrue, summed }) => countTrue || summed) ? counted : undefined,
  };
  return {
    nodes: visible.map((node) => ({
      id: node.id,
      type: 'bnNode',
      position: positions(node),
      data: keptNodeData(node, context),
    })),
    edges: networkEdges(network, bridges, intervened),
  };
}

interface NetworkContext {
  model: Model;
  network: Network;
  lookups: CanvasLookups;
  primary?: Case;
  intervened: Map<string, string | number>;
  /** The nodes that a node's table names, linked or not. */
  named(node: Node): Node[];
  linksInto: Map<string, ParentLink[]>;
  linked: Set<string>;
  groups: Map<string, { color: string; label: string }>;
  twoLineNames: boolean;
  /** The case whose calculation counted units, if one did. */
  counted?: Case;
}

/** What the lookups say of a node in a case. */
interface CaseSources {
  shown?: ShownCase;
  observation: Observation | null;
  current: NodeResult | null;
  /** In place of a missing current one. */
  earlier: NodeResult | null;
}

const keepData = keptWhile<CanvasNodeData>();

/** Most edits change one node: the data of all others is not even put together again. */
function keptNodeData(node: Node, context: NetworkContext): CanvasNodeData {
  const { model, network, lookups, intervened, linked, groups, named, twoLineNames, counted } = context;
  const shownCases = lookups.cases.length ? lookups.cases : [undefined];
  const sources = shownCases.map((shown): CaseSources => {
    const current = lookups.result(node.id, shown?.id);
    return {
      shown,
      observation: lookups.observation(node.id, shown?.id),
      current,
      earlier: current?.resultValues ? null : (lookups.staleResult?.(node.id, shown?.id) ?? null),
    };
  });
  const problems = lookups.problems?.(node.id) ?? null;
  const group = groups.get(node.id);
  const isObserved = sources.some(({ observation }) => observation);
  const hasConstants = !!node.configuration.variables?.length;
  const told = [
    ...[network.id, linked.has(node.id), intervened.get(node.id), group?.color, group?.label, twoLineNames],
    ...[problems, counted && network, (isObserved || hasConstants) && model.dataSets],
    isObserved && network.entryValidation,
    ...named(node),
    // An expert's answers may name any of them.
    !!node.configuration.table?.elicitation?.answers.length && network.nodes,
    ...sources.flatMap(({ shown, observation, current, earlier }) => {
      const diagnostics = model.dataSets.find(({ id }) => id === shown?.id)?.diagnostics;
      // How exact a figure is may rest on nodes further up, which are named.
      const isNamed = entryOf(entryOf(diagnostics, network.id)?.routing?.nodes, node.id)?.upstream;
      return [
        ...[shown?.id, shown?.color, shown?.failed, observation, current, earlier],
        ...[diagnostics, isNamed && model.networks],
      ];
    }),
  ];
  return keepData(node, told, () => nodeData(node, sources, problems, context));
}

function nodeData(
  node: Node,
  sources: CaseSources[],
  problems: NodeProblemSummary | null,
  context: NetworkContext,
): CanvasNodeData {
  const { model, network, intervened, linked, groups, counted } = context;
  const { configuration, graphics, chart, name } = node;
  const integer = isInteger(node);
  const continuous = isContinuousNode(node);
  const entries = sources[0].observation?.entries ?? [];
  const group = groups.get(node.id);
  const bounds = configuration.variables?.length
    ? boundsInCases(
        network,
        node,
        sources.flatMap(({ shown }) => caseById(model, shown?.id ?? '') ?? []),
      )
    : boundsOf(node);
  const figures = sources.map((source) => figuresOf(node, source, context));
  const cases = sources.flatMap(({ shown }, i): CanvasNodeCase[] =>
    shown
      ? [
          {
            ...shown,
            ...figures[i],
            outOfRange:
              entryWarning(figures[i].observed, node, shown.id, context) ??
              lostEntriesNote(node, sources[i].observation?.entries ?? NONE),
          },
        ]
      : [],
  );
  const { observed, rawMarginals, numbers, stale, summaryStatistics, exactness, smoothCurve, curveShape } =
    figures[0];
  const set = intervened.get(node.id);
  const forecast =
    node.timeRole === 'forecast' && node.forecastOf
      ? { of: node.forecastOf, step: node.forecastStep ?? 1 }
      : undefined;
  const isSummary =
    !!configuration.table?.expressions?.length &&
    isSummaryNode({ ...network, links: context.linksInto.get(node.id) ?? NONE }, node);
  return {
    observed,
    rawMarginals,
    numbers,
    stale,
    summaryStatistics,
    exactness,
    smoothCurve,
    curveShape,
    name,
    networkId: network.id,
    isInput: configuration.input === true,
    isOutput: configuration.output === true,
    ioLinked: linked.has(node.id),
    continuous,
    integer,
    simulated: configuration.simulated === true,
    states: continuous ? shownStates(configuration, integer) : (configuration.states ?? NONE),
    countTrue: counted ? countRoutingWords(model, counted, network.id, node.id) : NOTHING_COUNTED,
    chart,
    axisBounds: bounds && (bounds.min !== null || bounds.max !== null) ? bounds : undefined,
    softEvidence: entries.length > 1,
    intervened: set === undefined ? undefined : { value: set },
    cases,
    groupColor: group?.color,
    groupLabel: group?.label,
    bgColor: graphics?.appearance?.backgroundColor || group?.color,
    notes: meaningfulName(node.description, name),
    problems,
    elicitation: configuration.table?.elicitation?.answers.length
      ? elicitationStatus(network, node)
      : undefined,
    nodeType: configuration.type,
    definition: forecast ? forecastDefinition(forecast) : definitionOf(node, context),
    forecast,
    twoLineNames: context.twoLineNames,
    singlePointMarginal: isSummary,
  };
}

const NONE: never[] = [];
const NOTHING_COUNTED: CountRouting = { marks: [], count: null };

function figuresOf(node: Node, source: CaseSources, { model, network }: NetworkContext): CaseFigures {
  const { shown, observation, current, earlier } = source;
  const observed = observedValue(node, observation);
  const point = pointResultValues(node, observed);
  if (point) return { observed, rawMarginals: point, stale: false };

  const result = earlier ?? current;
  const values = result?.resultValues ?? null;
  const figures = {
    observed,
    rawMarginals: values,
    numbers: result?.numbers,
    stale: !!earlier,
    summaryStatistics: result?.summaryStatistics,
    smoothCurve: result?.smoothCurve,
    curveShape: result?.curveShape,
  };
  if (figures.stale) return figures;
  const each = model.dataSets.find(({ id }) => id === shown?.id);
  return {
    ...figures,
    exactness: each && figureExactness(model, each, network.id, node.id, current?.summaryStatistics),
  };
}

/** The number that was observed, or the finding's words. */
function observedValue(node: Node, observation: Observation | null): number | string | null {
  if (!observation?.entries.length) return null;
  const found = readFinding(node, observation);
  return found?.kind === 'value' ? found.value : findingText(observation.entries);
}

function entryWarning(
  value: CaseFigures['observed'],
  node: Node,
  caseId: string,
  { model, network }: NetworkContext,
) {
  if (typeof value !== 'number') return null;
  const reference = referenceCaseMarginal(model, network, node.id);
  const check = checkEntryValue(
    value,
    nodeInCase(network, node, caseById(model, caseId)),
    network.entryValidation,
    reference?.values,
    reference?.caseId,
    reference?.statistics,
  );
  const place = { value, nodeName: node.name, caseId, networkName: network.name || network.id };
  return check && entryCheckMessage(check, place);
}

function isInteger({ configuration }: Node) {
  return configuration.type === 'IntegerInterval';
}

// What takes time is worked out once for each object of the model, which is never changed in place.

const shownStates = keptPerObject(({ states = [] }: NodeConfiguration, integer: boolean) =>
  states.map((label) => formatStateLabel(label, integer)),
);

const keepBounds = keptWhile<ValueBounds | null>();

/** They follow from the definition alone; the node changes with each calculation. */
const boundsOf = (node: Node) => keepBounds(node.configuration, NONE, () => structuralEntryBounds(node));

const keepDefinition = keptWhile<NodeDefinitionSummary>();

/** The definition reads the node's own configuration, and the names and states of the nodes that it names. */
function definitionOf(node: Node, { network, named, linksInto }: NetworkContext): NodeDefinitionSummary {
  const others = named(node);
  const told = others.flatMap(({ id, name, configuration }) => [id, name, configuration]);
  return keepDefinition(node.configuration, told, () =>
    // In a large network it would take long to look for each node's family.
    nodeDefinitionSummary(node, {
      ...network,
      nodes: [node, ...others],
      links: linksInto.get(node.id) ?? NONE,
    }),
  );
}

function familyOf({ nodes, links = [] }: Network) {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const linksInto = new Map<string, ParentLink[]>();
  for (const link of links) {
    const known = linksInto.get(link.child);
    if (known) known.push(link);
    else linksInto.set(link.child, [link]);
  }
  const named = ({ id, configuration }: Node) => {
    const parents = linksInto.get(id)?.map(({ parent }) => parent) ?? NONE;
    const ids = new Set([...parents, ...(configuration.table?.partitions ?? NONE)]);
    return [...ids].flatMap((each) => byId.get(each) ?? NONE);
  };
  return { linksInto, named };
}

function linkedEnds({ links = [] }: Model, networkId: string): Set<string> {
  return new Set(
    links.flatMap(({ sourceNetwork, sourceNode, targetNetwork, targetNode }) => [
      ...(sourceNetwork === networkId ? [sourceNode] : []),
      ...(targetNetwork === networkId ? [targetNode] : []),
    ]),
  );
}

function groupsByMember(model: Model, networkId: string) {
  const groups = new Map<string, { color: string; label: string }>();
  nodeGroupsOfNetwork(model, networkId).forEach((group, i) => {
    for (const member of group.members)
      if (!groups.has(member)) groups.set(member, { color: nodeGroupColor(group, i), label: group.label });
  });
  return groups;
}

/** A node without a place of its own gets one for the drawing only. */
function positionsOf(nodes: Node[], edges: { source: string; target: string }[]): (node: Node) => Position {
  const layout = nodes.every(hasPosition)
    ? undefined
    : layeredNodePositions(
        nodes.map(({ id }) => id),
        edges,
      );
  return (node) =>
    hasPosition(node) ? node.graphics!.graph!.position! : (layout?.get(node.id) ?? { x: 0, y: 0 });
}

const NAME_FONT = "'Segoe UI', system-ui, -apple-system, sans-serif";

function needTwoLines(nodes: Node[], { compact, showTypes, result, staleResult }: CanvasLookups): boolean {
  const font = `600 ${compact ? 14 : 12}px ${NAME_FONT}`;
  return nodes.some(({ id, name, configuration }) => {
    // What the chips beside the name leave.
    const accepted = configuration.table?.elicitation?.answers.length ? 54 : 0;
    const port = configuration.input ? 17 : configuration.output ? 26 : 0;
    const exact = (result(id) ?? staleResult?.(id))?.summaryStatistics?.exact ? 34 : 0;
    const room = (showTypes ? 122 : 162) - accepted - port - exact;
    // No letter is wider than it is high, so short names need not be measured.
    return name.length * 14 > room && textWidth(name, font) > room;
  });
}
