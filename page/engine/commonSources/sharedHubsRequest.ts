import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type {
  Intervention,
  Model,
  Network,
  NetworkLink,
  Node,
  Observation,
} from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isLabelType } from '../../../common/document/nodeTypeClasses';
import type { NodeTable } from '../../../common/document/tableTypes';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { caseById, networkById } from '../../model/document/modelLookUps';
import { valuesOf } from '../../model/dynamic/stepPlanNodes';
import { nodeOf } from '../../model/dynamic/stepPlanSources';
import { modelInCase } from '../client/caseConstants';
import { changingNodes, fixedNodes } from '../dynamicRun/dynamicRunOptions';
import { type MustMeetNode, mustMeetNodes } from '../routes/dbnRoutes';
import { type SharedHubGroup, type SharedInputs, sharedInputsOf } from './sharedHubs';

/** How many joint draws of the common sources are made unless a request says otherwise. */
const SHARED_OUTER = 1000;

/** The body of `dbn/shared`. */
export interface SharedHubsRequest {
  hubs: HubRequest[];
  chains: ChainRequest[];
  /** Between two common sources. */
  hubLinks?: HubLink[];
  /** Joint draws of the common sources. */
  outer: number;
  particles?: number;
  rows?: number;
  precision?: DbnPrecisionRequest & { mustMeet?: (MustMeetNode & { chain: string })[] };
  seed?: number;
}

/** A common source, with its findings. */
interface HubRequest extends Pick<Network, 'id' | 'name' | 'nodes' | 'links'> {
  observations?: Pick<Observation, 'node' | 'entries'>[];
}

/** A dynamic network. */
interface ChainRequest {
  id: string;
  step: DbnStepPlan;
  inputs: SharedInputs['inputs'];
  /** Node id → the source's node that it reads for the whole run. */
  fixed?: Record<string, { hub: string; node: string }>;
  /** The nodes whose value at every step is asked for. */
  paths: string[];
  oneWay?: true;
}

interface HubLink {
  sourceHub: string;
  sourceNode: string;
  targetHub: string;
  targetNode: string;
}

interface SharedOptions extends Partial<Pick<SharedHubsRequest, 'outer' | 'particles' | 'rows' | 'seed'>> {
  dataSetId?: string | null;
  precision?: DbnPrecisionRequest;
}

/** `steps` holds the plan of each dynamic network of the group. */
export function sharedHubsRequest(
  model: Model,
  { hubs, chains }: SharedHubGroup,
  steps: Readonly<Record<string, DbnStepPlan>>,
  { dataSetId, outer = SHARED_OUTER, particles, rows, precision, seed }: SharedOptions = {},
): SharedHubsRequest {
  const set = withHubsInCase(model, hubs, dataSetId);
  const hubLinks = hubLinksOf(set, hubs);
  return {
    hubs: hubs.map((id) => hubForRequest(set, id, dataSetId)),
    chains: chains.map((id) => chainForRequest(model, id, steps[id], hubs)),
    ...(hubLinks.length && { hubLinks }),
    outer,
    ...(particles !== undefined && { particles }),
    ...(rows !== undefined && { rows }),
    ...(precision && { precision: withMustMeet(precision, model, chains, steps) }),
    ...(seed !== undefined && { seed }),
  };
}

/**
 * The model whose common sources are as the case sets them: constants and do() stand in their tables, and what is set takes
 * nothing from elsewhere.
 */
export function withHubsInCase(model: Model, hubs: readonly string[], caseId?: string | null): Model {
  const dataSet = caseById(model, caseId) ?? model.dataSets[0];
  const settingOf = (network: string, node: string) =>
    dataSet?.interventions?.findLast((each) => (each.network ?? network) === network && each.node === node);
  const isSet = (network: string, node: string) => hubs.includes(network) && !!settingOf(network, node);
  const networks = modelInCase(model, dataSet).networks.map((network) => {
    if (!hubs.includes(network.id)) return network;
    const nodes = network.nodes.map((node) => {
      const setting = settingOf(network.id, node.id);
      return setting ? nodeSetTo(node, setting) : node;
    });
    return { ...network, nodes, links: network.links.filter(({ child }) => !isSet(network.id, child)) };
  });
  const links = model.links?.filter(({ targetNetwork, targetNode }) => !isSet(targetNetwork, targetNode));
  return { ...model, networks, ...(links && { links }) };
}

/** What the case has found of the source's nodes, but for those that it sets. */
export function hubFindings(model: Model, hubId: string, caseId?: string | null): Observation[] {
  const { observations = [], interventions = [] } = caseById(model, caseId) ?? model.dataSets[0] ?? {};
  return observations.filter(
    ({ network, node }) =>
      network === hubId &&
      !interventions.some((each) => (each.network ?? hubId) === hubId && each.node === node),
  );
}

function hubForRequest(set: Model, hubId: string, caseId?: string | null): HubRequest {
  const { id, name, nodes, links } = networkById(set, hubId)!;
  const observations = hubFindings(set, hubId, caseId)
    .filter(({ constantName }) => !constantName)
    .map(({ node, entries }) => ({ node, entries }));
  return { id, name, nodes, links, ...(observations.length && { observations }) };
}

/** The node with a table that gives nothing but the value. */
function nodeSetTo(node: Node, { state, value }: Intervention): Node {
  const { states = [], type } = node.configuration;
  const at = states.indexOf(String(state ?? value));
  const table: NodeTable =
    at >= 0
      ? { type: 'Manual', probabilities: states.map((_, i) => [i === at ? 1 : 0]) }
      : {
          type: 'Expression',
          expressions: [`${isLabelType(type) ? 'Comparative' : 'Arithmetic'}(${value ?? state})`],
        };
  return { ...node, configuration: { ...node.configuration, table } };
}

function hubLinksOf({ links = [] }: Model, hubs: readonly string[]): HubLink[] {
  const isBetween = ({ sourceNetwork: source, targetNetwork: target }: NetworkLink) =>
    source !== target && hubs.includes(source) && hubs.includes(target);
  return links.filter(isBetween).map(({ sourceNetwork, sourceNode, targetNetwork, targetNode }) => ({
    sourceHub: sourceNetwork,
    sourceNode,
    targetHub: targetNetwork,
    targetNode,
  }));
}

/** Node id → the common source's node that it reads for the whole run. */
export function hubNodesOfRun(
  { links = [] }: Model,
  networkId: string,
  step: DbnStepPlan,
  hubs: readonly string[],
): Record<string, { hub: string; node: string }> {
  const ofRun = new Set(fixedNodes(step));
  const read = links.filter(
    (link) =>
      link.targetNetwork === networkId &&
      hubs.includes(link.sourceNetwork) &&
      link.step === undefined &&
      !isStatisticLink(link) &&
      ofRun.has(link.targetNode),
  );
  return Object.fromEntries(
    read.map((link) => [link.targetNode, { hub: link.sourceNetwork, node: link.sourceNode }]),
  );
}

function chainForRequest(model: Model, id: string, step: DbnStepPlan, hubs: readonly string[]): ChainRequest {
  const { inputs, oneWay } = sharedInputsOf(model, id);
  const { inputLaws = {}, ...rest } = step;
  // What the sources' draws will say needs no law.
  const kept = Object.entries(inputLaws).filter(([node]) => !entryOf(inputs, node));
  const fixed = hubNodesOfRun(model, id, step, hubs);
  const nodes = rest.nodes.map((node) => {
    const isRead = node.id in inputs || node.id in fixed;
    return isRead ? { ...node, ...valuesOf(nodeOf(model, id, node.id)!) } : node;
  });
  return {
    id,
    step: { ...rest, nodes, ...(kept.length && { inputLaws: Object.fromEntries(kept) }) },
    inputs,
    ...(Object.keys(fixed).length && { fixed }),
    paths: [...changingNodes(step), ...fixedNodes(step)],
    ...(oneWay && { oneWay }),
  };
}

function withMustMeet(
  precision: DbnPrecisionRequest,
  model: Model,
  chains: readonly string[],
  steps: Readonly<Record<string, DbnStepPlan>>,
) {
  const mustMeet = chains.flatMap((chain) =>
    mustMeetNodes(model, chain, steps[chain]).map((each) => ({ ...each, chain })),
  );
  return { ...precision, ...(mustMeet.length && { mustMeet }) };
}
