/*
 * Finds observations that cannot inform a network although a Combined link leads from it towards
 * them, because that link acts as One-way. It first collects such links with their reasons, then
 * follows the nodes below each link's target through everything calculated together, and reports
 * the first observed node it meets. Links and findings meet through node keys made of network id
 * and node id.
 */
import {
  type KeptApart,
  networksOnParticles,
  whatKeepsApart,
} from '../../../common/document/crossNetworkPlan';
import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { nodeKey } from '../../../common/document/ids';
import { linkMechanisms } from '../links/linkMechanism';
import { notCombinedText } from '../links/notCombined';
import { networkIndex } from './networkIndex';
import type { ModelProblem } from './problemTypes';
import { neighbours, observingCases, reachedFrom } from './readerChecks';

/** So many cases are named. */
const NAMED_CASES = 3;

/** Findings from which a network learns nothing, though a Combined link leads from it to them; one for two networks. */
export function checkBlockedFindings(model: Model, particle: boolean): ModelProblem[] {
  const forward = forwardCombinedLinks(model, particle);
  if (!forward.length) return [];
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  const findings = findingsByNode(model);
  // The graph is built only when there are findings to look for.
  const children = findings.size ? childrenInBlocks(model, particle) : new Map<string, string[]>();
  const told = new Set<string>();
  return forward.flatMap(({ link, reason }) => {
    const [source, target] = [networks.get(link.sourceNetwork), networks.get(link.targetNetwork)];
    // The separator keeps pairs of ids distinct: “a” with “bc” and “ab” with “c” would otherwise
    // give the same key. Direction counts, so links the other way form another pair.
    const pair = `${link.sourceNetwork}\0${link.targetNetwork}`;
    // What an analysis has made for itself is nobody's to change.
    if (!source || !target || target.derivedFrom || told.has(pair)) return [];
    const below = reachedFrom([nodeKey(target.id, link.targetNode)], children);
    // One observed node is enough for the warning, so the rest are not named.
    const found = [...below].map((key) => findings.get(key)).find(Boolean);
    if (!found) return [];
    // Marked only once something is reported: a link without findings below it must not silence a
    // later link between the same networks.
    told.add(pair);
    const [from, to] = [source, target].map(({ id, name }) => name || id);
    const { nodeName, caseIds } = found;
    // Five cases show as the first three followed by “, …”; exactly three show without it.
    const cases = caseIds.slice(0, NAMED_CASES).join(', ') + (caseIds.length > NAMED_CASES ? ', …' : '');
    // Changing the engine is suggested only where the engine is what keeps the networks apart.
    const remedy = reason === 'engine' ? 'Calculate both with TRAVEX, or make' : 'Make';
    return {
      code: 'link.finding-kept-back',
      severity: 'warning',
      message: `The observation of “${nodeName}” (${cases}) does not reach “${from}”: its Combined link to “${to}” acts as One-way here, as ${notCombinedText(model, particle, link, reason)}. ${remedy} the link One-way if that is what you mean.`,
      networkId: target.id,
      networkName: to,
      nodeId: link.targetNode,
      nodeName: networkIndex(target).nodeById.get(link.targetNode)?.name || link.targetNode,
      target: { kind: 'link' },
    };
  });
}

/** Combined links that act as One-way without anybody having chosen that for the model, or for the two networks. */
function forwardCombinedLinks(model: Model, particle: boolean): { link: NetworkLink; reason: KeptApart }[] {
  const onParticles = networksOnParticles(model, particle);
  const keptApart = whatKeepsApart(model, particle);
  return (model.links ?? []).flatMap((link) => {
    const ends = [link.sourceNetwork, link.targetNetwork];
    // With particles off and neither end on them, one-way passing is the ordinary behaviour of the
    // whole calculation and not worth a warning.
    const isUsual = !particle && !ends.some((id) => onParticles.has(id));
    const reason = (link.type ?? 'Marginals') === 'Marginals' && !isUsual && keptApart(link);
    // The reasons “setting” and “statistic” come from choices in the model, so they are left out.
    // Links of other types end up as false here and drop out too.
    return reason === 'engine' || reason === 'run' ? { link, reason } : [];
  });
}

interface Finding {
  nodeName: string;
  caseIds: string[];
}

/** Findings of networks over time stand in their time tables. */
function findingsByNode(model: Model): Map<string, Finding> {
  // observingCases must yield only nodes of this network, as the lookup of the name does not allow
  // for a missing one.
  const ofNetwork = (network: Network) =>
    [...observingCases(model, network)].map(([nodeId, caseIds]): [string, Finding] => [
      nodeKey(network.id, nodeId),
      { nodeName: networkIndex(network).nodeById.get(nodeId)!.name || nodeId, caseIds },
    ]);
  return new Map(model.networks.filter((network) => !isDynamicNetwork(network)).flatMap(ofNetwork));
}

/** Node key → the nodes below it in all that is calculated together. */
function childrenInBlocks(model: Model, particle: boolean): ReturnType<typeof neighbours> {
  const mechanismOf = linkMechanisms(model, particle);
  // Only joining links extend the graph. Following one-way links as well would count findings that
  // lie outside the target's joint calculation.
  const joins = (model.links ?? []).filter((link) => mechanismOf(link) === 'join');
  // Links inside a network and joins between networks become the same kind of parent and child
  // pair, so a search can cross from one network into the next.
  return neighbours([
    ...model.networks.flatMap(({ id, links }) =>
      links.map(({ parent, child }) => [nodeKey(id, parent), nodeKey(id, child)]),
    ),
    ...joins.map((link) => [
      nodeKey(link.sourceNetwork, link.sourceNode),
      nodeKey(link.targetNetwork, link.targetNode),
    ]),
  ]);
}
