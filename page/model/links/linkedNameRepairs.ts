import type { Model, NetworkLink } from '../../../common/document/documentTypes';
import {
  DYNAMIC_NAME_PATTERN,
  dynamicLinkNames,
  isValueLink,
} from '../../../common/document/linkedValueNames';
import { networkById, withNetwork } from '../document/modelLookUps';
import { renameIdentifiers } from '../tables/identifierRenames';
import { incomingLinksOf } from './linkRoles';

/** A name of a passed value that a node's expressions were to read in place of another. */
export interface LinkedNameRepair {
  networkId: string;
  nodeId: string;
  from: string;
  to: string;
}

/** The node reads one name that nothing gives, and one of its links gives a value that it does not read. */
export function dynamicNameRepairFor(
  model: Model,
  networkId: string,
  nodeId: string,
): { from: string; to: string } | null {
  const node = networkById(model, networkId)?.nodes.find(({ id }) => id === nodeId);
  const expressions = node?.configuration.table?.expressions ?? [];
  const links = incomingLinksOf(model, networkId, nodeId).filter(isValueLink);
  if (!expressions.length || !links.length) return null;
  const read = new Set(expressions.flatMap((text) => text?.match(DYNAMIC_NAME_PATTERN) ?? []));
  const known = new Set([
    ...links.flatMap((link) => dynamicLinkNames(model, link)),
    ...(node!.configuration.variables ?? []).map(({ name }) => name),
  ]);
  const unknown = [...read].filter((name) => !known.has(name));
  const unread = links.filter((link) => !dynamicLinkNames(model, link).some((name) => read.has(name)));
  return unknown.length === 1 && unread.length === 1
    ? { from: unknown[0], to: writtenName(model, unread[0]) }
    : null;
}

/** The model with names replaced in the expressions of one node's table. */
function renameInExpressions(
  model: Model,
  networkId: string,
  nodeId: string,
  renames: ReadonlyMap<string, string>,
): Model {
  return withNetwork(model, networkId, (network) => {
    const node = network.nodes.find(({ id }) => id === nodeId);
    const table = node?.configuration.table;
    const expressions = table?.expressions?.map((text) => text && renameIdentifiers(text, renames));
    if (!node || !expressions?.some((text, i) => text !== table?.expressions?.[i])) return network;
    const renamed = { ...node, configuration: { ...node.configuration, table: { ...table, expressions } } };
    return { ...network, nodes: network.nodes.map((each) => (each === node ? renamed : each)) };
  });
}

/** After a change of what a link passes: its target reads the value under the name that the link now gives. */
export function repairDynamicLinkName(model: Model, networkId: string, nodeId: string): Model {
  const repair = dynamicNameRepairFor(model, networkId, nodeId);
  return repair ? renameInExpressions(model, networkId, nodeId, new Map([[repair.from, repair.to]])) : model;
}

/** For a model that is opened. */
export function repairDynamicNames(model: Model): { model: Model; repairs: LinkedNameRepair[] } {
  const repairs: LinkedNameRepair[] = [];
  let repaired = model;
  for (const { targetNetwork: networkId, targetNode: nodeId } of model.links?.filter(isValueLink) ?? []) {
    if (repairs.some((each) => each.networkId === networkId && each.nodeId === nodeId)) continue;
    const repair = dynamicNameRepairFor(repaired, networkId, nodeId);
    if (!repair) continue;
    repairs.push({ networkId, nodeId, ...repair });
    repaired = renameInExpressions(repaired, networkId, nodeId, new Map([[repair.from, repair.to]]));
  }
  return { model: repaired, repairs };
}

/** After a node got another name or id: the expressions that read the values it passes follow. */
export function renameDynamicNamesAfterSourceChange(
  before: Model,
  after: Model,
  sourceNetworkId: string,
  sourceNodeId: string,
): Model {
  const sameLinks = before.links?.length === after.links?.length;
  return (after.links ?? []).reduce((model, link, i) => {
    if (!isValueLink(link) || link.sourceNetwork !== sourceNetworkId || link.sourceNode !== sourceNodeId)
      return model;
    // A new id stands in the link too, so the old names come from the link as it was.
    const old = dynamicLinkNames(before, sameLinks ? before.links![i] : link);
    const names = dynamicLinkNames(after, link);
    const renames = new Map([
      [old.at(-1)!, names.at(-1)!],
      [old[0], names[0]],
    ]);
    return renameInExpressions(model, link.targetNetwork, link.targetNode, renames);
  }, after);
}

function writtenName(model: Model, link: NetworkLink) {
  return dynamicLinkNames(model, link)[0];
}
