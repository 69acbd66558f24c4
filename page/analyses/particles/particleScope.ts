import { planCrossNetworkCalculation } from '../../../common/document/crossNetworkPlan';
import type { Model, Network, Node } from '../../../common/document/documentTypes';
import { isCombineAll, isDynamicNetwork } from '../../../common/document/engineChoice';
import { nodeKey } from '../../../common/document/ids';
import { isSimulationNode, stateCount } from '../../../common/document/nodePredicates';
import type { NodeResult } from '../../../common/document/resultTypes';
import { storedDistribution } from '../../../common/results/distribution';
import { knownInCase } from '../../model/cases/knownInCase';
import { caseById } from '../../model/document/modelLookUps';
import type { Renames } from '../../widgets/useFollowed';

/** The choice of all networks that are calculated as one. */
export const WHOLE_MODEL = '*';

/** Between the network's id and the node's in the keys of a whole model. */
export const KEY_SEP = '\u0001';

/** A node, and the network in which it is read. */
export interface ScopeEntry {
  n: Node;
  netId: string;
}

/** The networks and nodes that a page may read for its choice of network. */
export interface ParticleScope {
  wholeModel: boolean;
  /** Every network is part of one calculation. */
  combineAll: boolean;
  /** The networks that a page on the whole model reads. */
  joinedNetIds: Set<string>;
  canWholeModel: boolean;
  netById: Map<string, Network>;
  /** The networks calculated together with one. */
  groupNetIds(netId: string): string[];
  /** The first network with the node; the page's own choice when there is none. */
  netOfNode(nodeId: string): string;
  /** A node's key in a selection: its id, on the whole model with its network. */
  keyOf(netId: string, nodeId: string): string;
  entryKey(entry: ScopeEntry): string;
  entriesFor(netIds: readonly string[]): ScopeEntry[];
  /** The nodes that a case fixes: by observations and, unless left out, by what follows from them. */
  observedKeys(caseId: string, observationsOnly?: boolean): Set<string>;
  KEY_SEP: string;
}

/** `particle`: the model calculates with the particle engine. `networkId`: a network, or `WHOLE_MODEL`. */
export function resolveParticleScope(model: Model, particle: boolean, networkId: string): ParticleScope {
  const wholeModel = networkId === WHOLE_MODEL;
  const combineAll = isCombineAll(model);
  const allIds = model.networks.map(({ id }) => id);
  const { groups } = planCrossNetworkCalculation(model, particle);
  const joinedNetIds = new Set(
    combineAll ? allIds : groups.filter(({ joined }) => joined).flatMap(({ networkIds }) => networkIds),
  );
  const netById = new Map(model.networks.map((network) => [network.id, network]));
  const netOfNode = (nodeId: string) =>
    model.networks.find(({ nodes }) => nodes.some(({ id }) => id === nodeId))?.id ?? networkId;
  const keyOf = (netId: string, nodeId: string) => (wholeModel ? netId + KEY_SEP + nodeId : nodeId);
  const entriesFor = (netIds: readonly string[]) =>
    netIds.flatMap((netId) => {
      const network = netById.get(netId);
      // The engine holds no particles of a network over time.
      return !network || isDynamicNetwork(network) ? [] : network.nodes.map((n) => ({ n, netId }));
    });
  return {
    wholeModel,
    combineAll,
    joinedNetIds,
    canWholeModel: particle && joinedNetIds.size > 1,
    netById,
    groupNetIds(netId) {
      if (combineAll) return allIds;
      return (
        groups.find(({ networkIds }) => networkIds.includes(netId))?.networkIds ?? (netId ? [netId] : [])
      );
    },
    netOfNode,
    keyOf,
    entryKey: ({ netId, n }) => keyOf(netId, n.id),
    entriesFor,
    observedKeys(caseId, observationsOnly = false) {
      const data = caseById(model, caseId);
      const { certain } = knownInCase(model, data);
      const results = new Map(
        (observationsOnly ? [] : (data?.results ?? [])).map((each) => [
          nodeKey(each.network ?? netOfNode(each.node), each.node),
          each,
        ]),
      );
      // Where one network is read, a key is the node's id alone, which nodes of others may have too.
      const read = wholeModel ? allIds : [networkId];
      return new Set(
        entriesFor(read)
          .filter(({ n, netId }) => {
            const key = nodeKey(netId, n.id);
            const result = results.get(key);
            return certain.has(key) || (result && isFixedResult(result, n));
          })
          .map(({ n, netId }) => keyOf(netId, n.id)),
      );
    },
    KEY_SEP,
  };
}

/** Why an analysis has no nodes of these networks; nothing where none of them is dynamic. */
export function overTimeNote(networks: readonly (Network | undefined)[]): string | undefined {
  const names = networks.flatMap((each) => (each && isDynamicNetwork(each) ? each.name || each.id : []));
  return names.length
    ? `Not offered: ${names.join(', ')}. A node of a dynamic network has values at every step: link the step you mean to a node of an ordinary network, and choose that one here.`
    : undefined;
}

/** Shares below it are rounding. */
const NOTHING = 1e-15;

/** Only one value is possible. Draws that are all alike don't say that: a rarer value may just be missing among them. */
function isFixedResult(result: NodeResult, { configuration }: Node): boolean {
  const { resultValues = [], summaryStatistics } = result;
  if (summaryStatistics?.unresolvedState) return false;
  const law = configuration.states?.length ? undefined : storedDistribution(result, configuration);
  return law ? !(law.upper > law.lower) : resultValues.filter(({ value }) => value > NOTHING).length <= 1;
}

/** Nothing can depend on a node with a single state. */
export function isConstantNode(node: Node): boolean {
  return !isSimulationNode(node) && Array.isArray(node.configuration.states) && stateCount(node) <= 1;
}

/** The nodes of the networks that may still vary in a case; what an input brings is not known before. */
export function readableEntries(
  scope: ParticleScope,
  netIds: readonly string[],
  caseId: string,
): ScopeEntry[] {
  const observed = scope.observedKeys(caseId, true);
  return scope
    .entriesFor(netIds)
    .filter(
      (entry) =>
        !observed.has(scope.entryKey(entry)) && (entry.n.configuration.input || !isConstantNode(entry.n)),
    );
}

/** The network of a key is empty where the key names none. */
function partsOfKey(key: string): [network: string, node: string] {
  const at = key.indexOf(KEY_SEP);
  const network = key.slice(0, Math.max(0, at));
  return [network === WHOLE_MODEL ? '' : network, key.slice(at < 0 ? 0 : at + KEY_SEP.length)];
}

/** The key as it is after renames; `home`: the network of keys that name none. */
export function followedKey(key: string, home: string, { networkId, nodeId }: Renames): string {
  const [network, node] = partsOfKey(key);
  const now = nodeId(network || home, node);
  return network ? networkId(network) + KEY_SEP + now : key.slice(0, key.length - node.length) + now;
}

/**
 * A selection in the keys of the page's scope. One that was made in the other form of scope stands for the one node
 * that it can mean; what can't be read now keeps its key.
 */
export function boundKeys(
  eligible: readonly ScopeEntry[],
  selected: ReadonlySet<string>,
  entryKey: (entry: ScopeEntry) => string,
): Set<string> {
  const keys = new Set(eligible.map(entryKey));
  const bound = (key: string) => {
    if (keys.has(key)) return key;
    const [network, node] = partsOfKey(key);
    const meant = eligible.filter(({ n, netId }) => n.id === node && (!network || netId === network));
    return meant.length === 1 ? entryKey(meant[0]) : key;
  };
  return new Set([...selected].map(bound));
}

/** The chosen entries that can be read, in their order. */
export function chosenEntries(
  eligible: readonly ScopeEntry[],
  selected: ReadonlySet<string>,
  entryKey: (entry: ScopeEntry) => string,
): ScopeEntry[] {
  const bound = boundKeys(eligible, selected, entryKey);
  return eligible.filter((entry) => bound.has(entryKey(entry)));
}
