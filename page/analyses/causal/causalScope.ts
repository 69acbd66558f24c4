import {
  crossNetworkModeOf,
  linkJoins,
  planCrossNetworkCalculation,
  statisticLinkPairs,
} from '../../../common/document/crossNetworkPlan';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { isContinuousNode } from '../../../common/document/nodePredicates';
import { formatStateLabel } from '../../../common/document/stateIntervals';
import { networkById } from '../../model/document/modelLookUps';
import { isGeneratedNetwork } from '../../model/networks/generatedNetworks';
import { upstreamNetworks } from '../../model/networks/networkOrder';
import { KEY_SEP, type ScopeEntry } from '../particles/particleScope';

/** A node, and the network that has it. */
export interface CausalReferenceInFull {
  network: string;
  node: string;
}

/** A node with what it is forced to, or was seen to be. */
export interface CausalSetting extends CausalReferenceInFull {
  state?: string;
  value?: number;
}

export interface CausalNodeEntry extends ScopeEntry {
  /** Inputs of other networks that take over its value. */
  alsoInputs?: CausalReferenceInFull[];
}

/** The nodes that a causal question may name: of one network, or of all that are calculated together with it. */
export interface CausalScope {
  networkId: string;
  wholeModel: boolean;
  canWholeModel: boolean;
  /** The causal networks of the scope. */
  networks: Network[];
  /** Networks calculated together with them that are not causal. */
  otherNetworks: Network[];
  /** The nodes of `networks` that a question may name. */
  entries: CausalNodeEntry[];
  /** All nodes of the scope. */
  allEntries: ScopeEntry[];
  /** Of the whole model. */
  netById: Map<string, Network>;
  /** The nodes' keys in the settings. */
  keyOf(networkId: string, nodeId: string): string;
  entryKey(entry: ScopeEntry): string;
  refOf(key: string): CausalReferenceInFull;
  node(key: string): Node | undefined;
  /** "Rain", on the whole model "Rain (Weather)". */
  nameOf(key: string): string;
  /** A state of the node as it is shown: "3" for the range "3 - 3" of whole numbers. */
  stateText(key: string, state: string): string;
  /** Whether the question can be asked of the node. */
  offers(key: string | undefined): key is string;
}

export function isCausalNetwork(network: Network | null | undefined): boolean {
  return network?.kind === 'causal';
}

export function causalNodeEntries(model: Model, networkId: string, wantsWholeModel = false): CausalScope {
  const group = networksTogether(model, networkId);
  const canWholeModel = group.length > 1;
  const wholeModel = wantsWholeModel && canWholeModel;
  const own = group.filter(({ id }) => id === networkId);
  const networks = wholeModel ? group.filter(isCausalNetwork) : own;
  const all = wholeModel ? group.filter((network) => !isDynamicNetwork(network)) : own;
  const sourceOf = wholeModel ? inputSources(model, group) : new Map<string, string>();
  const inputsOf = new Map<string, CausalReferenceInFull[]>();
  for (const input of sourceOf.keys()) {
    const source = lastSource(sourceOf, input);
    inputsOf.set(source, [...(inputsOf.get(source) ?? []), referenceOf(input)]);
  }

  const keyOf = (netId: string, nodeId: string) => (wholeModel ? netId + KEY_SEP + nodeId : nodeId);
  const entryKey = ({ netId, n }: ScopeEntry) => keyOf(netId, n.id);
  const entries = entriesOf(networks).flatMap((entry): CausalNodeEntry[] => {
    const key = entry.netId + KEY_SEP + entry.n.id;
    const alsoInputs = inputsOf.get(key);
    return sourceOf.has(key) ? [] : [{ ...entry, ...(alsoInputs && { alsoInputs }) }];
  });
  const allEntries = entriesOf(all);
  const offered = new Set(entries.map(entryKey));
  const netById = new Map(model.networks.map((network) => [network.id, network]));
  // What was stored may name nodes as the other kind of scope does.
  const refOf = (key: string) =>
    key.includes(KEY_SEP) ? referenceOf(key) : { network: networkId, node: key };
  const node = (key: string) => {
    const reference = refOf(key);
    return netById.get(reference.network)?.nodes.find(({ id }) => id === reference.node);
  };
  return {
    networkId,
    wholeModel,
    canWholeModel,
    networks,
    otherNetworks: all.filter((network) => !networks.includes(network)),
    entries,
    allEntries,
    netById,
    keyOf,
    entryKey,
    refOf,
    node,
    nameOf(key) {
      const { network } = refOf(key);
      const name = node(key)?.name || refOf(key).node;
      const isElsewhere = wholeModel || network !== networkId;
      return isElsewhere ? `${name} (${netById.get(network)?.name || network})` : name;
    },
    stateText(key, state) {
      const found = node(key);
      if (!found?.configuration.states?.length || !isContinuousNode(found)) return state;
      return formatStateLabel(state, found.configuration.type === 'IntegerInterval');
    },
    offers: (key): key is string => key !== undefined && offered.has(key),
  };
}

/** A node's key wherever it lies: for those of networks outside the scope too. */
export function fullKeyOf({ network, node }: CausalReferenceInFull, scope: CausalScope): string {
  return network === scope.networkId ? scope.keyOf(network, node) : network + KEY_SEP + node;
}

/** A key of one scope in another: nothing where that does not have the node. */
export function keyInScope(key: string, from: CausalScope, to: CausalScope): string | undefined {
  const { network, node } = from.refOf(key);
  return to.allEntries.some(({ netId, n }) => netId === network && n.id === node)
    ? to.keyOf(network, node)
    : undefined;
}

/** The networks whose findings can count for a question: those calculated together, and all that they read. */
export function networksThatCount(model: Model, networkId: string): ReadonlySet<string> {
  const group = networksTogether(model, networkId).map(({ id }) => id);
  return new Set(group.flatMap((id) => [id, ...upstreamNetworks(model, id)]));
}

/** The network with those of the user that the particle engine calculates as one with it. */
function networksTogether(model: Model, networkId: string): Network[] {
  const { groups } = planCrossNetworkCalculation(model, true);
  const group = groups.find(({ networkIds }) => networkIds.includes(networkId));
  return (group?.networkIds ?? []).flatMap((id) => {
    const network = networkById(model, id)!;
    return id !== networkId && isGeneratedNetwork(network) ? [] : [network];
  });
}

function entriesOf(networks: readonly Network[]): ScopeEntry[] {
  return networks.flatMap(({ id, nodes }) => nodes.map((n) => ({ n, netId: id })));
}

function referenceOf(key: string): CausalReferenceInFull {
  const at = key.indexOf(KEY_SEP);
  return { network: key.slice(0, at), node: key.slice(at + KEY_SEP.length) };
}

/** Inputs that joining links feed, with the node that feeds each. */
function inputSources(model: Model, group: readonly Network[]): Map<string, string> {
  const ids = new Set(group.map(({ id }) => id));
  const [mode, pairs] = [crossNetworkModeOf(model), statisticLinkPairs(model)];
  const joining = (model.links ?? []).filter(
    (link) => ids.has(link.sourceNetwork) && ids.has(link.targetNetwork) && linkJoins(link, mode, pairs),
  );
  return new Map(
    joining.map(({ sourceNetwork, sourceNode, targetNetwork, targetNode }) => [
      targetNetwork + KEY_SEP + targetNode,
      sourceNetwork + KEY_SEP + sourceNode,
    ]),
  );
}

/** Links may lead in a circle. */
const MOST_STEPS = 16;

function lastSource(sourceOf: ReadonlyMap<string, string>, input: string): string {
  let source = input;
  for (let step = 0; step < MOST_STEPS && sourceOf.has(source); step++) source = sourceOf.get(source)!;
  return source;
}
