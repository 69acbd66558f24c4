import { isStatisticLink } from '../../common/document/crossNetworkPlan';
import type { Model } from '../../common/document/documentTypes';
import { dynamicLinkNames, isValueLink } from '../../common/document/linkedValueNames';
import { formulaNames } from '../../common/expressions/formula';
import type { ModelLink, ModelNetwork, ModelNode } from './networkModel';
import { formulasOf } from './nodeExpression';
import { stateNamed } from './states';

/** The links between networks whose two ends exist. */
export function linksOf(model: Model, networks: ModelNetwork[]): ModelLink[] {
  const byId = new Map(networks.map((network) => [network.id, network]));
  return (model.links ?? []).flatMap((link) => {
    const source = byId.get(link.sourceNetwork);
    const target = byId.get(link.targetNetwork);
    const sourceNode = source?.positions.get(link.sourceNode);
    const targetNode = target?.positions.get(link.targetNode);
    if (!source || !target || sourceNode === undefined || targetNode === undefined) return [];
    const state = link.passState === undefined ? -1 : stateNamed(source.nodes[sourceNode], link.passState);
    return {
      sourceNetwork: source.index,
      sourceNode,
      targetNetwork: target.index,
      targetNode,
      type: link.type ?? 'Marginals',
      percentile: link.percentile,
      passState: state < 0 ? undefined : state,
      names: isValueLink(link) ? dynamicLinkNames(model, link) : [],
      inside: false,
    };
  });
}

/** Tells every target of a link by which names it reads the value, or that the value takes the place of its table. */
export function nodesFedBy(networks: ModelNetwork[], links: ModelLink[]) {
  const read = new Map<ModelNode, Set<string>>();
  links.forEach((link, position) => {
    const node = networks[link.targetNetwork].nodes[link.targetNode];
    if (!read.has(node)) read.set(node, namesRead(node));
    const names = link.names.filter((name) => !node.constants.has(name));
    if (names.some((name) => read.get(node)!.has(name))) {
      node.passed = new Map([...names.map((name): [string, number] => [name, position]), ...node.passed]);
    } else node.fedBy ??= position;
  });
}

/** The link gives its target the source's whole distribution, not one number of it. */
export function passesDistribution(link: ModelLink): boolean {
  return !isStatisticLink({ type: link.type } as Parameters<typeof isStatisticLink>[0]);
}

/** The names in a node's expressions. */
function namesRead({ table }: ModelNode): Set<string> {
  if (table.kind !== 'expressions') return new Set();
  return new Set(table.expressions.flatMap(formulasOf).flatMap(formulaNames));
}
