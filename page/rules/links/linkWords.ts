/*
 * Puts links between networks into words for lists, input nodes and notes. The wording follows
 * what a link does in the calculation, as linkMechanism works it out, and not just its stored
 * type: a link stored as Combined can read as one-way. Links that run step by step are grouped
 * into bundles first, and a bundle is described by its first link. Names fall back to ids, so a
 * link whose end is gone still gets a text. linkRoutingNote differs in that it reads the
 * diagnostics of a calculated case.
 */
import { isStatisticLink } from '../../../common/document/crossNetworkPlan';
import type { Case, Model, NetworkLink, NetworkLinkType } from '../../../common/document/documentTypes';
import { isDynamicNetwork } from '../../../common/document/engineChoice';
import { entryOf } from '../../../common/document/entryOf';
import { networkById } from '../../model/document/modelLookUps';
import { firstIncomingLink } from '../../model/links/linkRoles';
import {
  bundleNamesAndSteps,
  groupStepLinks,
  incomingStepLinkBundle,
  isStepLinkBundle,
  remoteNetworkOf,
  type StepLinkBundle,
  stepLinkBundleText,
} from '../../model/links/stepLinkBundles';
import {
  isLostStepLink,
  isStepLink,
  stepLabel,
  stepUnitWord,
  timeWithUnit,
} from '../../model/links/stepLinks';
import { isBetweenParticles, LINK_MECHANISM_LABELS, linkMechanisms } from './linkMechanism';

const LINK_TYPE_LABELS: Record<NetworkLinkType, string> = {
  Marginals: 'Combined',
  MarginalForward: 'One-way',
  Mean: 'Mean',
  Median: 'Median',
  Mode: 'Mode',
  Variance: 'Variance',
  StandardDeviation: 'Standard deviation',
  LowerPercentile: 'Lower percentile',
  UpperPercentile: 'Upper percentile',
  State: 'State',
};

type TypedLink = Pick<NetworkLink, 'type' | 'percentile' | 'passState'>;

/**
 * A link without a type counts as Marginals, and a type without a label is shown as it is.
 * Percentile 0 is finite and so is shown as “Percentile 0”; an unset one leaves the bare word.
 */
export function linkTypeLabel({ type = 'Marginals', percentile }: TypedLink): string {
  if (isPercentileType(type)) return Number.isFinite(percentile) ? `Percentile ${percentile}` : 'Percentile';
  return LINK_TYPE_LABELS[type] ?? type;
}

/** What the link does in a calculation, in a word or two. */
export function linkActsAs(model: Model, particle: boolean, link: NetworkLink): string {
  // “Statistic” alone would not say which one, so such a link is named by its type: a Mean link
  // reads “Mean”, while a joining one reads “Combined”.
  const mechanism = linkMechanisms(model, particle)(link);
  return mechanism === 'statistic' ? linkTypeLabel(link) : LINK_MECHANISM_LABELS[mechanism];
}

/** What a link passes, but for percentiles and states. */
const PASSING: Partial<Record<NetworkLinkType, string>> = {
  Marginals: 'the full marginal distribution',
  MarginalForward: 'the full distribution one-way (correlation preserved)',
  Mean: 'the mean',
  Median: 'the median',
  Mode: 'the mode',
  Variance: 'the variance',
  StandardDeviation: 'the standard deviation',
};

/**
 * Percentiles and states are worded here because their text depends on a setting of the link; the
 * fixed phrases come from PASSING.
 */
export function linkPassingText({ type = 'Marginals', percentile, passState }: TypedLink): string {
  if (isPercentileType(type))
    return Number.isFinite(percentile) ? `percentile ${percentile}` : 'a percentile';
  if (type === 'State') return passState ? `the probability of state “${passState}”` : 'a state probability';
  return PASSING[type] ?? type;
}

function isPercentileType(type: NetworkLinkType) {
  return type === 'LowerPercentile' || type === 'UpperPercentile';
}

/** How an input node is fed; "combined with …" where both networks are one calculation. */
export function incomingLinkText(
  model: Model,
  particle: boolean,
  networkId: string,
  nodeId: string,
): string | undefined {
  // Bundles are asked for first: the lookup of a single link below would describe a node that is
  // fed at many steps by one of them.
  const bundle = incomingStepLinkBundle(model, networkId, nodeId);
  if (bundle) {
    const [first] = bundle.links;
    // The first link speaks for the whole bundle. Statistics have to be told apart here, as
    // stepLinkBundleKind knows only combined and one-way.
    const what = isStatisticLink(first)
      ? `${linkPassingText(first)} at each step`
      : `its distribution ${stepLinkBundleKind(model, particle, bundle)}`;
    return `${what}, ${stepLinkBundleText(model, bundle)}`;
  }
  const link = firstIncomingLink(model, networkId, nodeId);
  if (!link) return undefined;
  const network = networkOf(model, link.sourceNetwork);
  const place = network ? ` in “${network.name || network.id}”` : '';
  const source = `“${nodeName(model, link.sourceNetwork, link.sourceNode)}”${place}`;
  const mechanism = linkMechanisms(model, particle)(link);
  if (mechanism === 'join') return `combined with ${source}`;
  if (mechanism === 'statistic') return `${linkPassingText(link)} of ${source}`;
  // The link's own type is not used: a Combined link that was kept apart also ends up here. What
  // counts is whether both networks run on particles; if one does not, the text speaks of the
  // marginal distribution, without the words on correlation.
  const type = isBetweenParticles(model, particle, link) ? 'MarginalForward' : 'Marginals';
  return `${linkPassingText({ type })} of ${source}`;
}

/**
 * Anything that does not join counts as one-way, so a caller that cares about statistics must sort
 * them out beforehand.
 */
export function stepLinkBundleKind(model: Model, particle: boolean, { links }: StepLinkBundle): string {
  const isCombined = linkMechanisms(model, particle)(links[0]) === 'join';
  return isCombined ? 'combined at each step' : 'one-way at each step';
}

/** What an input node is fed by as the end of a sentence: "receives the mean of …", or "is combined with …". */
export function receivesText(supply: string, verb = 'receives'): string {
  // “combined with “Sales”” becomes “is combined with “Sales””, whatever the verb; “the mean of
  // “Sales”” becomes “receives the mean of “Sales””. This depends on the exact opening words that
  // incomingLinkText gives to joins.
  return `${supply.startsWith('combined with') ? 'is' : verb} ${supply}`;
}

/** At which step of its dynamic network the link acts; "" when neither end is dynamic. */
export function linkStepText(model: Model, link: NetworkLink): string {
  const target = networkOf(model, link.targetNetwork);
  // The target comes first in the list, so it sets the unit and the step labels where both
  // networks are dynamic.
  const network = [target, networkOf(model, link.sourceNetwork)].find(isDynamicNetwork);
  if (!network) return '';
  // Step 0 gets its own words before any label is looked up, and must be compared with 0 since it
  // is falsy.
  if (link.step === 0) return 'at the first step';
  const unit = stepUnitWord(network);
  // Answered before the label, because a deleted step has none to show.
  if (isLostStepLink(link)) return `at a ${unit} that was deleted`;
  if (isStepLink(link)) return `at ${timeWithUnit(unit, stepLabel(model, network, link.step!))}`;
  // Without a step, a link into a dynamic network holds throughout its run, while one out of it
  // reads the end: “shop” to “year” gives “at the last month”.
  return network === target ? 'for the whole run' : `at the last ${unit}`;
}

/** A row of a node's list of links between networks. */
export interface NodeLinkItem {
  /** The other end; the first one of several steps. */
  networkId: string;
  nodeId: string;
  direction: 'to' | 'from';
  link: NetworkLink;
  /** The links of several steps that the row stands for. */
  family?: StepLinkBundle;
  networkName: string;
  nodeName: string;
}

/**
 * Outgoing rows come before incoming ones. The two lists are grouped separately, since the far end
 * that a bundle is named after lies on a different side in each.
 */
export function crossLinksOfNode(model: Model, networkId: string, nodeId: string): NodeLinkItem[] {
  const links = model.links ?? [];
  const from = links.filter((link) => link.sourceNetwork === networkId && link.sourceNode === nodeId);
  const into = links.filter((link) => link.targetNetwork === networkId && link.targetNode === nodeId);
  return [
    ...groupStepLinks(from, 'out').map((item) => linkItem(model, item, 'to')),
    ...groupStepLinks(into, 'in').map((item) => linkItem(model, item, 'from')),
  ];
}

function linkItem(
  model: Model,
  item: NetworkLink | StepLinkBundle,
  direction: NodeLinkItem['direction'],
): NodeLinkItem {
  // `||` and not `??`, so that an empty name also gives way to the id.
  const named = (networkId: string) => networkOf(model, networkId)?.name || networkId;
  // A bundle has several far nodes. The row points to the first of them and carries its link,
  // while the name covers all: “Units, months 1-12” leads to “u1”.
  if (isStepLinkBundle(item)) {
    const networkId = remoteNetworkOf(item);
    return {
      networkId,
      nodeId: item.remoteNodes[0],
      direction,
      link: item.links[0],
      family: item,
      networkName: named(networkId),
      nodeName: bundleNamesAndSteps(model, item),
    };
  }
  // The far end is the target for an outgoing link and the source for an incoming one.
  const [networkId, nodeId] =
    direction === 'to' ? [item.targetNetwork, item.targetNode] : [item.sourceNetwork, item.sourceNode];
  return {
    networkId,
    nodeId,
    direction,
    link: item,
    networkName: named(networkId),
    nodeName: nodeName(model, networkId, nodeId),
  };
}

/** What the engine notes of a link that was to be combined. */
interface LinkRouting extends Partial<NetworkLink> {
  /**
   * Only an explicit false leads to a note; a missing value does not count as a failure.
   */
  combined?: boolean;
  /**
   * Takes the place of the usual opening words of the note.
   */
  nothingCombined?: string;
  reason?: string;
  /** A sentence for the pairs in `sourceNodes` and `targetNodes`. */
  jointNotCarried?: string;
  /**
   * Runs parallel to `targetNodes`: the same index in both makes one pair.
   */
  sourceNodes?: string[];
  targetNodes?: string[];
}

/** Why a link that joins its networks was not combined in the case's calculation. */
export function linkRoutingNote(each: Case | null | undefined, link: NetworkLink): string | undefined {
  // Without a case, diagnostics or routing the list is empty, so the note comes out undefined.
  const routingOf = (networkId: string) =>
    (entryOf(each?.diagnostics, networkId)?.routing?.links ?? []) as LinkRouting[];
  const sameNetworks = (entry: LinkRouting) =>
    entry.sourceNetwork === link.sourceNetwork && entry.targetNetwork === link.targetNetwork;

  // Both networks' diagnostics are searched, the target's first, and the first entry that fits
  // wins.
  const entry = [...routingOf(link.targetNetwork), ...routingOf(link.sourceNetwork)].find(
    (found) =>
      found.combined === false &&
      sameNetworks(found) &&
      found.sourceNode === link.sourceNode &&
      found.targetNode === link.targetNode,
  );
  // The reason “too large” gives “Combined link not combined here: too large”. Without an entry
  // the note stays undefined.
  const note =
    entry &&
    (entry.nothingCombined || 'Combined link not combined here') + (entry.reason ? `: ${entry.reason}` : '');
  const sentences = routingOf(link.targetNetwork).flatMap((found) => {
    // Comparing by index matters: the link's two nodes may both occur in the entry and still
    // belong to different pairs.
    const isPair = found.targetNodes?.some(
      (node, i) => node === link.targetNode && found.sourceNodes?.[i] === link.sourceNode,
    );
    return found.jointNotCarried && sameNetworks(found) && isPair ? [found.jointNotCarried] : [];
  });
  if (!sentences.length) return note;
  // The pattern takes an optional full stop at the end and puts one back, so “too large” and “too
  // large.” both end in exactly one before the next sentence. The Set drops sentences that several
  // entries repeat.
  return [...(note ? [note.replace(/\.?$/, '.')] : []), ...new Set(sentences)].join(' ');
}

function networkOf(model: Model, networkId: string) {
  return networkById(model, networkId);
}

function nodeName(model: Model, networkId: string, nodeId: string) {
  return networkOf(model, networkId)?.nodes.find(({ id }) => id === nodeId)?.name || nodeId;
}
