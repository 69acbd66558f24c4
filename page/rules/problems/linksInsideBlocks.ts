/*
 * Finds links that make a set of combined networks wait for its own result. The calculation plan
 * says which networks form a joined group and which links pass values between groups. Two cases
 * are told: a link that isn't combined although both its networks lie in the same block, and a
 * link into a block from a network that itself depends on that block. Both become errors at the
 * target node.
 */
import {
  type CrossNetworkPlan,
  passesToOrFromRun,
  planCrossNetworkCalculation,
  runsOverTime,
} from '../../../common/document/crossNetworkPlan';
import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { LINK_MECHANISM_LABELS, linkMechanisms } from '../links/linkMechanism';
import type { ModelProblem } from './problemTypes';

/** Links that would ask for the result of combined networks before these are calculated. */
export function linksInsideBlocks(model: Model, particle: boolean): ModelProblem[] {
  if (!model.links?.length) return [];
  const plan = planCrossNetworkCalculation(model, particle);
  // Holds networks of joined groups only. An id without an entry is in no block, which is why
  // `undefined` is ruled out below before two blocks are compared.
  const blockOf = new Map(
    plan.groups.flatMap(({ joined, networkIds }, i) =>
      joined ? networkIds.map((id) => [id, i] as const) : [],
    ),
  );
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  const mechanismOf = linkMechanisms(model, particle);
  const runs = runsOverTime(model);
  const inside = model.links.flatMap((link): ModelProblem[] => {
    const mechanism = mechanismOf(link);
    const [source, target] = [networks.get(link.sourceNetwork), networks.get(link.targetNetwork)];
    const block = blockOf.get(link.sourceNetwork);
    // A joining link is what makes a block, so it can't contradict it. Links to or from a run over
    // time are left out here as well.
    if (mechanism === 'join' || passesToOrFromRun(link, runs) || !source || !target) return [];
    if (block === undefined || block !== blockOf.get(link.targetNetwork)) return [];
    const [from, to] = [source.name || source.id, target.name || target.id];
    const message = `The ${LINK_MECHANISM_LABELS[mechanism]} link from ${from} (${link.sourceNode}) runs between networks that are already Combined into one calculation through other Combined links, so the block would have to be calculated before itself. Make this link Combined, make the Combined links between ${from} and ${to} One-way, or set the cross-network mode to "Nothing combined".`;
    return [problemOf(link, target, message)];
  });
  const around = linksBackIntoBlocks(plan).map((link) => {
    const [source, target] = [networks.get(link.sourceNetwork)!, networks.get(link.targetNetwork)!];
    const from = source.name || source.id;
    // The entry exists because only passes into joined groups are kept in `linksBackIntoBlocks`.
    const block = plan.groups[blockOf.get(target.id)!].networkNames.join(', ');
    const label = LINK_MECHANISM_LABELS[mechanismOf(link)];
    const message = `The ${label} link from ${from} (${link.sourceNode}) leads into networks that are Combined into one calculation (${block}), and ${from} itself takes values from them, so neither can be calculated first. Make this link Combined, or the Combined links between those networks One-way.`;
    return problemOf(link, target, message);
  });
  return [...inside, ...around];
}

/** Links into a block from networks that the block feeds. */
function linksBackIntoBlocks({ groups, passes }: CrossNetworkPlan): NetworkLink[] {
  // Follows the passes from group to group, also over several steps. With passes 0 to 1 and 1 to
  // 2, group 0 feeds group 2. A group enters the set once, so the walk ends even when the passes
  // form a circle.
  const feeds = (from: number, to: number) => {
    const reached = new Set([from]);
    // A set also goes through what is added to it on the way.
    for (const group of reached)
      for (const pass of passes) if (pass.sourceGroup === group) reached.add(pass.targetGroup);
    return reached.has(to);
  };
  // The question is asked backwards: if the block reaches the source of a link that leads into it,
  // the two wait for each other.
  return passes
    .filter(({ sourceGroup, targetGroup }) => groups[targetGroup].joined && feeds(targetGroup, sourceGroup))
    .map(({ link }) => link);
}

function problemOf(link: NetworkLink, { id, name, nodes }: Network, message: string): ModelProblem {
  const node = nodes.find((each) => each.id === link.targetNode);
  return {
    code: 'arch.link-inside-combined-block',
    severity: 'error',
    message,
    networkId: id,
    networkName: name || id,
    nodeId: link.targetNode,
    nodeName: node?.name || link.targetNode,
    target: { kind: 'link' },
  };
}
