import type { Model, NodeRef } from '../../common/document/documentTypes';
import type { CaseConfig, NodeName, SampledFromExactLaw } from '../../common/routes/analysisRouteTypes';
import { engineModelOf } from '../document/engineModel';
import { record, records } from '../document/foreignRecords';
import type { GroupAddress } from '../document/groupAnswer';
import type { EngineModel, ModelNode } from '../document/networkModel';
import type { CalculatedNode } from '../results/calculatedNode';
import { effectiveSize } from '../results/errors';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import type { HeldValues, TaskContext } from '../work/taskContext';
import { type DrawnNode, drawsOf, type HeldDraws, heldNetwork, heldNetworkIds } from './populations';

/** What every analysis of a calculated case is asked by: the settings stand in `config` or beside the token. */
export type AnalysisRequest<Settings> = Partial<Settings & CaseConfig> & {
  model?: Model;
  modelToken?: string;
  config?: Partial<Settings & CaseConfig>;
};

/** A case as its last calculation left it. */
export interface CalculatedCase {
  modelId: string;
  id: string;
  model: EngineModel;
  /** Networks whose results are held. */
  networks: ReadonlySet<string>;
  sample: boolean;
}

/** What an answer says of figures that were to be read from draws although their laws are known. */
export const FROM_EXACT_LAW: SampledFromExactLaw = {
  sampledFromExactLaw: true,
  label: 'sampled from the exact law',
};

/** A node with its joint draws. */
export interface ReadNode extends NodeRef, CalculatedNode {
  name: string;
  node: string;
  type: ModelNode['type'];
  model: ModelNode;
  drawn: DrawnNode;
  /** Nodes of one block have draws in common. */
  block: Block;
}

export interface Block extends Pick<HeldDraws, 'count' | 'weights' | 'index' | 'replicates'> {
  /** Names the calculation. */
  key: string;
  /** So many draws of equal weight would tell as much. */
  effective: number;
  address?: GroupAddress;
}

/** The settings of a request, wherever they stand. */
export function settingsOf<Settings>({ config, ...body }: AnalysisRequest<Settings>) {
  return { ...body, ...record(config) } as Partial<Settings & CaseConfig>;
}

export async function calculatedCase<Settings>(
  request: AnalysisRequest<Settings>,
  { documents, held }: TaskContext,
): Promise<CalculatedCase> {
  const { model: document } = await documents.of(request);
  const modelId = String(document.id ?? '');
  const { dataSet, bases, sample = false } = settingsOf(request);
  const id = dataSet || (await firstCase(modelId, held));
  const networks = new Set(id === undefined ? [] : await heldNetworkIds(held, modelId, id, bases));
  if (id === undefined || !networks.size)
    throw new Refusal('This case has not been calculated with the particle engine: calculate it first.', {
      reason: 'not_calculated',
    });
  return { modelId, id, model: engineModelOf(document, true), networks, sample };
}

async function firstCase(modelId: string, held: HeldValues) {
  const key = (await held.keys(modelId)).find((each) => each.startsWith('network '));
  return key && (JSON.parse(key.slice('network '.length)) as [string, string])[0];
}

interface ReadNodes {
  nodes: ReadNode[];
  /** Networks of the nodes asked for that the last calculation left out. */
  networksNotCalculated: string[];
  notCovered: { node: string; network: string; name: string; reason: string }[];
}

/** Reads the nodes asked for. Refuses when there is nothing to read. */
export async function readNodes(
  calculated: CalculatedCase,
  names: readonly NodeName[] | undefined,
  context: RouteContext,
): Promise<ReadNodes> {
  const { modelId, id, model } = calculated;
  const asked = records(names as NodeName[]);
  // A network that was added since then is not in the model as it was calculated.
  const added = asked.flatMap(({ network }) =>
    network && !model.networks.some((each) => each.id === network) ? [String(network)] : [],
  );
  const read: ReadNodes = { nodes: [], networksNotCalculated: [...new Set(added)], notCovered: [] };
  const found = asked.flatMap((name) => modelNode(calculated, name) ?? []);
  if (!found.length && !added.length) throw new Refusal('None of the nodes asked for is in the model.');
  const sampled = new Map<string, Awaited<ReturnType<typeof readNetwork>>>();
  for (const node of found) {
    const { id: network, name } = model.networks[node.network];
    if (!sampled.has(network)) sampled.set(network, await readNetwork(calculated, network, context));
    const { nodes, draws, block } = sampled.get(network)!;
    if (!nodes) {
      if (!read.networksNotCalculated.includes(network)) read.networksNotCalculated.push(network);
      continue;
    }
    const known = nodes.get(node.id);
    const drawn = draws?.nodes.get(node.id);
    if (known && drawn && block)
      read.nodes.push({
        node: node.id,
        network,
        name: node.name,
        type: node.type,
        model: node,
        ...known,
        drawn,
        block,
      });
    else {
      const reason = draws
        ? 'it has no particles in this case'
        : `“${name}” was not calculated with particles`;
      read.notCovered.push({ node: node.id, network, name: node.name, reason });
    }
  }
  if (!read.nodes.length) refuseUnread(read, calculated);
  return read;

  async function readNetwork({ networks }: CalculatedCase, network: string, from: RouteContext) {
    if (!networks.has(network)) return {};
    const known = await heldNetwork(from.held, modelId, id, network);
    if (known?.engine !== 'particle') return { nodes: known?.nodes };
    const draws = await drawsOf(from, modelId, id, network);
    return { nodes: known.nodes, draws, block: blockOf(draws, model, network) };
  }
}

function modelNode({ model }: CalculatedCase, { node, network }: NodeName): ModelNode | undefined {
  const home = model.networks.find(({ id, positions }) =>
    network ? id === network : positions.has(String(node)),
  );
  return home?.nodes[home.positions.get(String(node)) ?? -1];
}

function blockOf(
  { count, weights, replicates, index, address }: HeldDraws,
  model: EngineModel,
  network: string,
): Block {
  // Loaded draws belong together as they were calculated: by groups.
  const group = model.groups.findIndex(({ networks }) =>
    networks.some((each) => model.networks[each].id === network),
  );
  const key = address ? `${address.token} ${address.place}` : `loaded ${group}`;
  return { key, effective: effectiveSize({ count, weights }), count, weights, replicates, index, address };
}

function notIncluded(networks: string) {
  const reason = 'networks_not_calculated';
  return new Refusal(`The last calculation of this case did not include ${networks}.`, { reason });
}

/** The network as the case was calculated with it. */
export function calculatedNetwork({ model }: CalculatedCase, id: string | undefined) {
  const network = model.networks.find((each) => each.id === id);
  if (!network) throw notIncluded(`“${id}”`);
  return network;
}

/** Says what to calculate, so that the nodes can be read. */
export function refuseUnread(
  { networksNotCalculated, notCovered }: ReadNodes,
  { model }: CalculatedCase,
): never {
  const nameOf = (id: string) => `“${model.networks.find((network) => network.id === id)?.name ?? id}”`;
  if (networksNotCalculated.length) throw notIncluded(networksNotCalculated.map(nameOf).join(', '));
  // Calculating the case again would not help.
  const pinned = model.networks.find(
    ({ id, engine }) => engine === 'dd' && notCovered.some(({ network }) => network === id),
  );
  if (pinned)
    throw new Refusal(
      `“${pinned.name}” is set to DD, which leaves no particles to read. Choose TRAVEX as its engine: Network › Calculation › Engine.`,
    );
  const networks = [...new Set(notCovered.map(({ network }) => network))].map(nameOf);
  throw new Refusal(
    `${networks.join(', ')} ${networks.length > 1 ? 'have' : 'has'} not been calculated with the particle engine in this case.`,
    { reason: 'not_calculated' },
  );
}

/** Refuses when one of the nodes that an analysis can't do without is missing. */
export function requireAll(
  { nodes, networksNotCalculated, notCovered }: ReadNodes,
  calculated: CalculatedCase,
) {
  if (networksNotCalculated.length || notCovered.length)
    refuseUnread({ nodes, networksNotCalculated, notCovered }, calculated);
  return nodes;
}

/** Refuses nodes that were not drawn together. */
export function requireOneBlock(nodes: readonly ReadNode[]) {
  const other = nodes.find(({ block }) => block.key !== nodes[0].block.key);
  if (!other) return;
  throw new Refusal(
    `“${nodes[0].name}” and “${other.name}” were calculated apart, so they have no joint particles. Join their networks to see how they go together.`,
  );
}
