import { groupedBy } from '../lists/groupedBy';
import type { CrossNetworkMode, Model, Network, NetworkLink } from './documentTypes';
import { ddTpxMismatch, isDynamicNetwork, resolvedNetworkEngine } from './engineChoice';

/** How the particle engine groups the networks, and which links pass values between the groups. */
export interface CrossNetworkPlan {
  mode: CrossNetworkMode;
  particle: boolean;
  groups: NetworkBlock[];
  passes: {
    link: NetworkLink;
    /** Positions in `groups`. */
    sourceGroup: number;
    targetGroup: number;
    /** The whole distribution is passed, and nothing flows back. */
    oneWay: boolean;
  }[];
}

/** Networks that are calculated as one. */
interface NetworkBlock {
  networkIds: string[];
  networkNames: string[];
  nodeCount: number;
  joined: boolean;
}

/** Two networks of which some links join them and others pass values. */
interface MixedJoinPassPair {
  /** "folded": the joining link takes the others with it; "separate": a statistic keeps the two apart. */
  resolution: 'folded' | 'separate';
  aNet: string;
  aName: string;
  bNet: string;
  bName: string;
  joinCount: number;
  passCount: number;
  links: NetworkLink[];
  /** The type that would make all links alike. */
  unifyType?: 'MarginalForward';
}

/** A network on DD that both reads and feeds networks on the particle engine. */
interface DdBetweenParticles {
  netId: string;
  netName: string;
  upstreamNames: string[];
  downstreamNames: string[];
}

export function planCrossNetworkCalculation(model: Model, particle: boolean): CrossNetworkPlan {
  const onParticles = networksOnParticles(model, particle);
  const groups = groupsOn(model, onParticles);
  const groupOf = new Map(groups.flatMap(({ networkIds }, i) => networkIds.map((id) => [id, i])));
  const passes = linksBetweenNetworks(model)
    .map((link) => ({
      link,
      sourceGroup: groupOf.get(link.sourceNetwork)!,
      targetGroup: groupOf.get(link.targetNetwork)!,
      oneWay: !isStatisticLink(link),
    }))
    .filter(({ sourceGroup, targetGroup }) => sourceGroup !== targetGroup);
  const mode = onParticles.size ? crossNetworkModeOf(model) : 'passResults';
  return { mode, particle, groups, passes };
}

/** The ids of the networks that the particle engine calculates. Only these can be combined. */
export function networksOnParticles(model: Model, particle: boolean): ReadonlySet<string> {
  if (ddTpxMismatch(model, particle)) return new Set();
  const found = model.networks.filter((each) => resolvedNetworkEngine(model, each, particle) === 'particle');
  return new Set(found.map(({ id }) => id));
}

/** What keeps the two networks of a Combined link apart, so that it acts as One-way. */
export type KeptApart = 'run' | 'engine' | 'setting' | 'statistic';

/** For links that would combine their networks: what keeps these apart, if anything does. */
export function whatKeepsApart(model: Model, particle: boolean): (link: LinkEnds) => KeptApart | undefined {
  const onParticles = networksOnParticles(model, particle);
  const [mode, pairs, runs] = [crossNetworkModeOf(model), statisticLinkPairs(model), runsOverTime(model)];
  return (link) => {
    if (passesToOrFromRun(link, runs)) return 'run';
    if (!isBetween(onParticles, link)) return 'engine';
    if (mode === 'passResults') return 'setting';
    return mode === 'automatic' && pairs.has(pairKey(link)) ? 'statistic' : undefined;
  };
}

function isBetween(networkIds: ReadonlySet<string>, { sourceNetwork, targetNetwork }: LinkEnds) {
  return networkIds.has(sourceNetwork) && networkIds.has(targetNetwork);
}

type LinkEnds = Pick<NetworkLink, 'sourceNetwork' | 'targetNetwork' | 'step'>;

/**
 * A network over time runs by itself: others are given its results, and what is fixed for the run is read from the
 * results of others. Only ordinary networks that it reads step by step hear of its data.
 */
export function passesToOrFromRun(link: LinkEnds, runs: ReadonlySet<string>): boolean {
  return runs.has(link.sourceNetwork) || passesIntoRun(link, runs);
}

function passesIntoRun({ sourceNetwork, targetNetwork, step = 0 }: LinkEnds, runs: ReadonlySet<string>) {
  return runs.has(targetNetwork) && !(step >= 1 && !runs.has(sourceNetwork));
}

/** The ids of the networks over time. */
export function runsOverTime({ networks }: Pick<Model, 'networks'>): ReadonlySet<string> {
  return new Set(networks.filter(isDynamicNetwork).map(({ id }) => id));
}

/** Those who read the same step of a run have it in common; the run is calculated without them. */
function fromOneStep(link: NetworkLink): NetworkLink {
  return { ...link, sourceNetwork: `${link.sourceNetwork}\0${link.step ?? ''}` };
}

/** The networks that the engine calculates as one, by id. Dynamic discretisation joins none. */
export function jointNetworks(model: Model, onParticles: ReadonlySet<string>): string[][] {
  return groupsOn(model, onParticles).map(({ networkIds }) => networkIds);
}

export function crossNetworkModeOf(model: Model): CrossNetworkMode {
  const particle = model.settings?.particle;
  return particle?.crossNetwork ?? (particle?.forceFullJoin ? 'combineAll' : 'automatic');
}

/** The link makes its two networks one calculation. */
export function linkJoins(link: NetworkLink, mode: CrossNetworkMode, statisticPairs: Set<string>): boolean {
  return linkCombinesUnderMode(link, mode) && !(mode === 'automatic' && statisticPairs.has(pairKey(link)));
}

export function linkCombinesUnderMode(link: NetworkLink, mode: CrossNetworkMode): boolean {
  if (mode === 'automatic') return (link.type ?? 'Marginals') === 'Marginals';
  return mode === 'combineAll';
}

/** The link passes one number in place of a distribution. */
export function isStatisticLink({ type = 'Marginals' }: Pick<NetworkLink, 'type'>): boolean {
  return type !== 'Marginals' && type !== 'MarginalForward';
}

/** The pairs of networks, in either direction, that a statistic link keeps apart; see `linkJoins`. */
export function statisticLinkPairs({ links = [] }: Pick<Model, 'links'>): Set<string> {
  return new Set(links.filter(isStatisticLink).map(pairKey));
}

function pairKey({ sourceNetwork, targetNetwork }: LinkEnds) {
  return [sourceNetwork, targetNetwork].sort().join('\0');
}

function linksBetweenNetworks(model: Model) {
  const ids = new Set(model.networks.map(({ id }) => id));
  return (model.links ?? []).filter((link) => ids.has(link.sourceNetwork) && ids.has(link.targetNetwork));
}

function groupsOn(model: Model, onParticles: ReadonlySet<string>): NetworkBlock[] {
  const [mode, runs] = [crossNetworkModeOf(model), runsOverTime(model)];
  const seen = linksBetweenNetworks(model)
    .filter((link) => isBetween(onParticles, link) && !passesIntoRun(link, runs))
    .map((link) => (runs.has(link.sourceNetwork) ? fromOneStep(link) : link));
  const pairs = statisticLinkPairs({ links: seen });
  return joinedGroups(
    model,
    seen.filter((link) => linkJoins(link, mode, pairs)),
  );
}

/** The joined groups first, then the larger; equals keep the order of the model. */
function joinedGroups(model: Model, joins: NetworkLink[]): NetworkBlock[] {
  const above = new Map<string, string>();
  const rootOf = (id: string): string => {
    const next = above.get(id);
    if (next === undefined) return id;
    const root = rootOf(next);
    above.set(id, root);
    return root;
  };
  for (const { sourceNetwork, targetNetwork } of joins) {
    const [source, target] = [rootOf(sourceNetwork), rootOf(targetNetwork)];
    if (source !== target) above.set(source, target);
  }
  return [...groupedBy(model.networks, ({ id }) => rootOf(id)).values()]
    .map((networks) => ({
      networkIds: networks.map(({ id }) => id),
      networkNames: networks.map(nameOf),
      nodeCount: networks.reduce((count, { nodes }) => count + nodes.length, 0),
      joined: networks.length > 1,
    }))
    .sort((a, b) => Number(b.joined) - Number(a.joined) || b.nodeCount - a.nodeCount);
}

function nameOf(network: Network) {
  return network.name || network.id;
}

/** Pairs whose mixed links are easily misread: one kind of link decides for both. */
export function findMixedJoinPassPairs(model: Model, particle: boolean): MixedJoinPassPair[] {
  if (crossNetworkModeOf(model) !== 'automatic') return [];
  const onParticles = networksOnParticles(model, particle);
  const networks = new Map(model.networks.map((network) => [network.id, network]));
  const between = linksBetweenNetworks(model).filter((link) => isBetween(onParticles, link));
  return [...groupedBy(between, pairKey)].flatMap(([key, links]) => {
    const joinCount = links.filter((link) => linkCombinesUnderMode(link, 'automatic')).length;
    const passCount = links.length - joinCount;
    if (!joinCount || !passCount) return [];
    const [aNet, bNet] = key.split('\0');
    const names = { aNet, aName: nameOf(networks.get(aNet)!), bNet, bName: nameOf(networks.get(bNet)!) };
    const counted = { ...names, joinCount, passCount, links };
    return links.some(isStatisticLink)
      ? { resolution: 'separate' as const, ...counted }
      : { resolution: 'folded' as const, ...counted, unifyType: 'MarginalForward' as const };
  });
}

export function findDdBetweenParticleNetworks(model: Model, particle: boolean): DdBetweenParticles[] {
  if (!particle) return [];
  const engines = new Map(
    model.networks.map((each) => [each.id, resolvedNetworkEngine(model, each, particle)]),
  );
  const names = new Map(model.networks.map((each) => [each.id, nameOf(each)]));
  const links = linksBetweenNetworks(model);
  const particleNames = (ids: string[]) =>
    [...new Set(ids)].filter((id) => engines.get(id) === 'particle').map((id) => names.get(id)!);
  return model.networks
    .filter(({ id }) => engines.get(id) === 'dd')
    .map(({ id }) => ({
      netId: id,
      netName: names.get(id)!,
      upstreamNames: particleNames(links.filter((l) => l.targetNetwork === id).map((l) => l.sourceNetwork)),
      downstreamNames: particleNames(links.filter((l) => l.sourceNetwork === id).map((l) => l.targetNetwork)),
    }))
    .filter(({ upstreamNames, downstreamNames }) => upstreamNames.length && downstreamNames.length);
}
