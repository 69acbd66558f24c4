/*
 * Works out how the networks of a model are calculated together. calcArchitecture takes the plan
 * and the mechanism of each link from the shared rules, then counts the links and looks for common
 * sources, series and unequal particle counts among them. The helpers get the same list of links,
 * each with its mechanism, and a function for names. The sentences come last, as they are written
 * from all the other facts. Nothing in the model is changed.
 */
import { networksOnParticles, planCrossNetworkCalculation } from '../../../common/document/crossNetworkPlan';
import type { Case, Model, NetworkLink } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import { isBetweenParticles, type LinkMechanism, linkMechanisms } from '../../rules/links/linkMechanism';
import { linkTypeLabel } from '../../rules/links/linkWords';
import { architectureSentences } from './architectureTexts';
import type { CalcArchitecture, CommonSource, NetworkSeries, ParticleMismatch } from './architectureTypes';

/**
 * Counted in different target networks, not in links.
 */
const COMMON_SOURCE_MIN_TARGETS = 3;
const SERIES_MIN_NETWORKS = 3;

/** A link with what it does. */
interface CountedLink {
  link: NetworkLink;
  mechanism: LinkMechanism;
}

type NameOf = (networkId: string) => string;

/** `activeCase` tells the particle counts of the last run. */
export function calcArchitecture(
  model: Model,
  particle: boolean,
  activeCase?: Case | null,
): CalcArchitecture {
  const plan = planCrossNetworkCalculation(model, particle);
  const mechanismOf = linkMechanisms(model, particle);
  // Its keys also tell which networks exist. A network with an empty name goes by its id.
  const names = new Map(model.networks.map(({ id, name }) => [id, name || id]));
  const nameOf: NameOf = (id) => names.get(id) ?? id;
  // Links from or to a network that is gone are left out of the counts and lists.
  const links = (model.links ?? [])
    .filter(({ sourceNetwork, targetNetwork }) => names.has(sourceNetwork) && names.has(targetNetwork))
    .map((link) => ({ link, mechanism: mechanismOf(link) }));

  const onParticles = networksOnParticles(model, particle);
  const discretised = new Map([...names].filter(([id]) => !onParticles.has(id)));
  // Starts all three at 0, so that the increment works and a mechanism that does not occur still
  // has a count.
  const counts = { join: 0, feed: 0, statistic: 0 };
  const statisticTypes = new Map<string, number>();
  for (const { link, mechanism } of links) {
    counts[mechanism]++;
    if (mechanism !== 'statistic') continue;
    const type = linkTypeLabel(link);
    statisticTypes.set(type, (statisticTypes.get(type) ?? 0) + 1);
  }
  // `particle` is true also for a model on dynamic discretisation by default, once some of its
  // networks are joined; the texts follow this value.
  const architecture = {
    particle: particle || plan.groups.some(({ joined }) => joined),
    mode: plan.mode,
    plan,
    counts,
    discretised,
    marginalLinks: links.filter(
      ({ link, mechanism }) => mechanism === 'feed' && !isBetweenParticles(model, particle, link),
    ).length,
    hubs: commonSources(links, nameOf),
    chains: networkSeries(model.links ?? [], links, nameOf),
    statisticTypes,
    mismatches: particleMismatches(links, activeCase, nameOf),
  };
  return { ...architecture, sentences: architectureSentences(architecture) };
}

function commonSources(links: CountedLink[], nameOf: NameOf): CommonSource[] {
  const bySource = new Map<string, CountedLink[]>();
  for (const each of links) {
    // The ends of a Combined link are one calculation, so it makes no source and target.
    if (each.mechanism === 'join') continue;
    const { sourceNetwork } = each.link;
    bySource.set(sourceNetwork, [...(bySource.get(sourceNetwork) ?? []), each]);
  }
  // One feed among a source's links is enough to call it a feed. Targets are made unique by id
  // before they are named, so two networks of the same name stay two, while `linkCount` counts
  // parallel links too.
  return [...bySource]
    .map(
      ([networkId, own]): CommonSource => ({
        networkId,
        networkName: nameOf(networkId),
        mechanism: own.some(({ mechanism }) => mechanism === 'feed') ? 'feed' : 'statistic',
        targets: [...new Set(own.map(({ link }) => link.targetNetwork))].map(nameOf),
        linkCount: own.length,
      }),
    )
    .filter(({ targets }) => targets.length >= COMMON_SOURCE_MIN_TARGETS)
    .sort((a, b) => b.targets.length - a.targets.length);
}

/**
 * Follows links of one type and one source node id from network to network. `all` also holds the
 * links to networks that are gone.
 */
function networkSeries(all: NetworkLink[], links: CountedLink[], nameOf: NameOf): NetworkSeries[] {
  // A missing type equals "Marginals", so both can belong to the same series.
  const typeOf = ({ type = 'Marginals' }: NetworkLink) => type;
  // JSON keeps the parts apart whatever characters the ids contain.
  const key = (network: string, link: NetworkLink) =>
    JSON.stringify([network, link.sourceNode, typeOf(link)]);
  const continued = new Set(all.map((link) => key(link.targetNetwork, link)));
  const leaving = new Map<string, CountedLink[]>();
  for (const each of links) {
    const place = key(each.link.sourceNetwork, each.link);
    leaving.set(place, [...(leaving.get(place) ?? []), each]);
  }
  return links.flatMap(({ link: start, mechanism }) => {
    // Something of the same kind arrives here, so this link is not the beginning. A ring such as
    // A>B, B>C, C>A has no beginning and gives no series.
    if (continued.has(key(start.sourceNetwork, start))) return [];
    const series = new Set([start.sourceNetwork, start.targetNetwork]);
    const mechanisms = new Set([mechanism]);
    // A set also goes through what is added to it on the way.
    for (const network of series) {
      // The start link has already added the step out of this network; searching here could add a
      // side branch.
      if (network === start.sourceNetwork) continue;
      // Takes the first link to a network not yet in the series. That ends loops and keeps one
      // path: Y>A, A>B and B>C grow the set from Y, A to Y, A, B, C.
      const next = leaving.get(key(network, start))?.find(({ link }) => !series.has(link.targetNetwork));
      if (!next) continue;
      series.add(next.link.targetNetwork);
      mechanisms.add(next.mechanism);
    }
    if (series.size < SERIES_MIN_NETWORKS) return [];
    // The start's own mechanism holds only when the other steps share it.
    return {
      mechanism: mechanisms.size > 1 ? 'partly' : mechanism,
      carried: start.sourceNode,
      networkNames: [...series].map(nameOf),
      linkType: linkTypeLabel(start),
    };
  });
}

function particleMismatches(
  links: CountedLink[],
  activeCase: Case | null | undefined,
  nameOf: NameOf,
): ParticleMismatch[] {
  // Keyed by both names, so parallel links between two networks are reported once.
  const found = new Map<string, ParticleMismatch>();
  for (const { link, mechanism } of links) {
    const [source, target] = [link.sourceNetwork, link.targetNetwork];
    const sourceParticles = entryOf(activeCase?.diagnostics, source)?.particles;
    const targetParticles = entryOf(activeCase?.diagnostics, target)?.particles;
    // Without a last run, or with a count of 0, there is nothing to compare.
    if (mechanism !== 'feed' || !sourceParticles || !targetParticles) continue;
    // Equal counts pass, and so does a source with more particles; 1000 feeding 4000 is kept.
    if (sourceParticles >= targetParticles) continue;
    const [sourceName, targetName] = [nameOf(source), nameOf(target)];
    found.set(JSON.stringify([sourceName, targetName]), {
      sourceName,
      targetName,
      sourceParticles,
      targetParticles,
    });
  }
  return [...found.values()];
}
