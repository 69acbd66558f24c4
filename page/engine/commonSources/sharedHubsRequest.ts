import type { Model, Network, NetworkLink, Observation } from '../../../common/document/documentTypes';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { caseById, networkById } from '../../model/store/storeModelHelpers';
import { resolveNodeConstants } from '../client/caseConstants';
import { changingNodes } from '../dynamicRun/dynamicRunOptions';
import { type MustMeetNode, mustMeetNodes } from '../routes/dbnRoutes';
import { type SharedHubGroup, type SharedInputs, sharedInputsOf } from './sharedHubs';

/** How many joint draws of the common sources are made unless a request says otherwise. */
export const SHARED_OUTER = 1000;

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
export interface HubRequest extends Pick<Network, 'id' | 'name' | 'nodes' | 'links'> {
  observations?: Pick<Observation, 'node' | 'entries'>[];
}

/** A dynamic network. */
export interface ChainRequest {
  id: string;
  step: DbnStepPlan;
  inputs: SharedInputs['inputs'];
  /** The nodes whose value at every step is asked for. */
  paths: string[];
  oneWay?: true;
}

export interface HubLink {
  sourceHub: string;
  sourceNode: string;
  targetHub: string;
  targetNode: string;
}

export interface SharedOptions
  extends Partial<Pick<SharedHubsRequest, 'outer' | 'particles' | 'rows' | 'seed'>> {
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
  const hubLinks = hubLinksOf(model, hubs);
  return {
    hubs: hubs.map((id) => hubForRequest(model, id, dataSetId)),
    chains: chains.map((id) => chainForRequest(model, id, steps[id])),
    ...(hubLinks.length && { hubLinks }),
    outer,
    ...(particles !== undefined && { particles }),
    ...(rows !== undefined && { rows }),
    ...(precision && { precision: withMustMeet(precision, model, chains, steps) }),
    ...(seed !== undefined && { seed }),
  };
}

/** The source as the case sets it: its constants among the nodes' own, its findings beside them. */
export function hubForRequest(model: Model, hubId: string, caseId?: string | null): HubRequest {
  const network = networkById(model, hubId)!;
  const dataSet = caseById(model, caseId) ?? model.dataSets[0];
  const own = (dataSet?.observations ?? []).filter((each) => each.network === hubId);
  const withConstants = new Set(own.filter(({ constantName }) => constantName).map(({ node }) => node));
  const observations = own
    .filter(({ constantName, entries }) => !constantName && entries.length === 1)
    .map(({ node, entries: [{ value }] }) => ({ node, entries: [{ value }] }));
  const nodes = network.nodes.map((node) => {
    if (!withConstants.has(node.id)) return node;
    const values = [...resolveNodeConstants(network, node, dataSet)];
    const variables = values.map(([name, value]) => ({ name, value }));
    return { ...node, configuration: { ...node.configuration, variables } };
  });
  return {
    id: hubId,
    name: network.name,
    nodes,
    links: network.links,
    ...(observations.length && { observations }),
  };
}

export function hubLinksOf({ links = [] }: Model, hubs: readonly string[]): HubLink[] {
  const isBetween = ({ sourceNetwork: source, targetNetwork: target }: NetworkLink) =>
    source !== target && hubs.includes(source) && hubs.includes(target);
  return links.filter(isBetween).map(({ sourceNetwork, sourceNode, targetNetwork, targetNode }) => ({
    sourceHub: sourceNetwork,
    sourceNode,
    targetHub: targetNetwork,
    targetNode,
  }));
}

function chainForRequest(model: Model, id: string, step: DbnStepPlan): ChainRequest {
  const { inputs, oneWay } = sharedInputsOf(model, id);
  const { inputLaws = {}, ...rest } = step;
  // What the sources' draws will say needs no law.
  const kept = Object.entries(inputLaws).filter(([node]) => !inputs[node]);
  return {
    id,
    step: kept.length ? { ...rest, inputLaws: Object.fromEntries(kept) } : rest,
    inputs,
    paths: [...changingNodes(step)],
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
