/*
 * Puts the facts of a calculation architecture into English. architectureSentences gives the
 * sentences in a fixed order: the engine and its links, common sources, series, then unequal
 * particle counts. calcArchitectureMarkdown works on the finished architecture, so it repeats
 * those sentences as they are and adds the blocks, sources and series as lists. The functions keep
 * no state and depend only on what they are given. The sentences name a limited number of items,
 * while the Markdown lists have a line for each one.
 */
import type { CrossNetworkMode } from '../../../common/document/documentTypes';
import { countOf, grouped } from '../../../common/text/countTexts';
import { LINK_MECHANISM_LABELS } from '../../rules/links/linkMechanism';
import type { CalcArchitecture, CommonSource, NetworkSeries, ParticleMismatch } from './architectureTypes';

/**
 * The Record type makes the compiler ask for words when a mode is added.
 */
const MODE_WORDS: Record<CrossNetworkMode, string> = {
  automatic: 'As linked',
  combineAll: 'Combine everything',
  passResults: 'Nothing combined',
};

/** The most of each kind that the sentences name. */
const NAMED = { blocks: 4, hubs: 6, mismatches: 4, networks: 12 };

/**
 * The sentences are made from these facts, so they cannot be among them yet.
 */
type Facts = Omit<CalcArchitecture, 'sentences'>;

/**
 * Hubs, series and mismatches are told under either engine; only the opening part depends on
 * `particle`. The cuts keep the first items, so for hubs, which arrive sorted, those are the ones
 * with the most targets.
 */
export function architectureSentences(facts: Facts): string[] {
  return [
    ...(facts.particle
      ? particleSentences(facts)
      : [
          "Dynamic discretisation: nothing combined. Every network is calculated on its own and each link passes the source's whole marginal, or a statistic, with no shared draw. No correlation is carried between networks beyond what a passed marginal holds, and no observation flows back across a link.",
        ]),
    ...facts.hubs.slice(0, NAMED.hubs).map((hub) => hubSentence(hub, facts.discretised)),
    ...seriesSentences(facts.chains),
    ...facts.mismatches.slice(0, NAMED.mismatches).map(mismatchSentence),
  ];
}

/**
 * One sentence on the whole plan, then one for each kind of link that occurs.
 */
function particleSentences(facts: Facts): string[] {
  const { mode, plan, counts, statisticTypes, discretised, marginalLinks } = facts;
  const blocks = plan.groups.filter(({ joined }) => joined);
  const sizes = blocks
    .slice(0, NAMED.blocks)
    .map(
      ({ networkIds, nodeCount }) => `${grouped(networkIds.length)} networks, ${grouped(nodeCount)} nodes`,
    );
  // With five blocks the brackets hold four sizes and then "…", so that the count before them does
  // not seem to disagree.
  if (blocks.length > NAMED.blocks) sizes.push('…');
  // A group that is not joined is one network by itself, so the groups left over are the networks
  // alone. Groups BC and A with one block leave 1.
  const alone = countOf(plan.groups.length - blocks.length, 'network');
  const types = [...statisticTypes].map(([type, count]) => `${type} ${grouped(count)}`).join(', ');
  const { join, statistic } = counts;
  // The links at the border of dynamic discretisation are counted as feeds too, but pass a
  // marginal without shared draws. They get their own sentence and are taken out here, so no link
  // is told of twice. With one feed that is also a marginal link, 0 is left and the One-way
  // sentence drops out.
  const feed = counts.feed - marginalLinks;
  // A count of 0 makes `&&` yield the number 0 instead of a sentence; the filter at the end keeps
  // the strings only.
  return [
    `Particle engine, ${MODE_WORDS[mode]}: ${countOf(plan.groups.length, 'calculation')} - ${countOf(blocks.length, 'combined block')} (${sizes.join('; ')}) and ${alone} calculated alone.`,
    join &&
      `${countOf(join, 'Combined link')}: one calculation - an observation anywhere informs everything in the block, and every correlation is carried.`,
    feed &&
      `${countOf(feed, 'One-way link')}: the source is calculated first and its particles are passed forward, each target updates its own copy of what it reads, networks fed from one source keep their shared value, matched draw by draw, and nothing flows back into the source.`,
    marginalLinks &&
      `${countOf(marginalLinks, 'link')} from or to networks on dynamic discretisation (${namesOf([...discretised.values()])}): One-way, also where the link is a Combined one - the target receives the whole marginal of the source after it has calculated, with no shared draw, and nothing flows back into the source.`,
    statistic &&
      `${countOf(statistic, 'Statistic link')} (${types}): a single value enters the target, so no distribution and no correlation crosses that link.`,
  ].filter((sentence) => typeof sentence === 'string');
}

/**
 * Up to twelve names are given in full; a thirteenth turns into ", …".
 */
function namesOf(names: readonly string[]): string {
  return names.slice(0, NAMED.networks).join(', ') + (names.length > NAMED.networks ? ', …' : '');
}

/**
 * Tells what a common source does to the networks it feeds: whether they end up correlated with
 * each other through it.
 */
function hubSentence(
  { networkId, networkName, mechanism, targets }: CommonSource,
  discretised: Facts['discretised'],
): string {
  const count = grouped(targets.length);
  // Has to come before the general One-way case. A source on dynamic discretisation has no
  // particles to share, so the promise of correlation made below would not hold for it.
  if (mechanism === 'feed' && discretised.has(networkId))
    return `${networkName} feeds ${count} networks One-way, their common source: it runs on dynamic discretisation, so each receives its distribution by itself, and they are not correlated with each other through it.`;
  return mechanism === 'feed'
    ? `${networkName} feeds ${count} networks One-way, their common source: those networks are correlated with each other through it, and their observations do not reach it.`
    : `${networkName} feeds ${count} networks a Statistic, their common source: each receives a constant, so they are not correlated with each other through it.`;
}

/**
 * The second half of a series sentence. Each begins with a space, as it is put straight after the
 * closing bracket.
 */
const SERIES_ENDS: Record<NetworkSeries['mechanism'], (linkType: string) => string> = {
  join: () =>
    ' are combined: the whole series is one calculation, every stage carries the full distribution of the one before it, and an observation anywhere in it reaches every stage.',
  feed: () =>
    ' are one-way at each step: every stage carries the full distribution of the one before it, and no observation flows back to an earlier stage.',
  // For a series whose links differ in mechanism, such as a One-way step followed by a Combined
  // one.
  partly: () =>
    ' are combined in part: every stage carries the full distribution of the one before it, and an observation reaches earlier stages only through links that do combine.',
  // The only ending that uses the link type. It stands in the middle of the sentence, so "Mean"
  // becomes "mean".
  statistic: (linkType) =>
    ` pass a ${linkType.toLowerCase()} at each step: every stage starts from a single value, so uncertainty in earlier stages is not carried forward along the series.`,
};

/**
 * Gives one sentence per mechanism and not per series, so many parallel series of one kind stay
 * one sentence.
 */
function seriesSentences(chains: NetworkSeries[]): string[] {
  if (!chains.length) return [];
  const mechanisms = [...new Set(chains.map(({ mechanism }) => mechanism))];
  const sentences = mechanisms.map((mechanism) => {
    // Not empty, because the mechanisms were taken from these same chains. The minimum, the
    // maximum and the example below rely on that.
    const own = chains.filter((each) => each.mechanism === mechanism);
    const lengths = own.map(({ networkNames }) => networkNames.length);
    const [shortest, longest] = [Math.min(...lengths), Math.max(...lengths)].map(grouped);
    // Series of 3 and 3 networks read "3"; series of 3 and 5 read "3 to 5".
    const length = shortest === longest ? shortest : `${shortest} to ${longest}`;
    // The first series serves as the example, and its link type stands for the whole group.
    const [{ networkNames, carried, linkType }] = own;
    return `${countOf(own.length, 'serial connection')} of ${length} networks (e.g. ${networkNames[0]} → … → ${networkNames.at(-1)}, carrying ${carried})${SERIES_ENDS[mechanism](linkType)}`;
  });
  // Said once, after the sentences of all mechanisms.
  return [
    ...sentences,
    'Which of these is appropriate depends on what the series represents; the tool reports the mechanism, not the meaning.',
  ];
}

/**
 * Expects a target with more particles than its source; calcArchitecture collects no other pairs.
 */
function mismatchSentence(mismatch: ParticleMismatch): string {
  const { sourceName, targetName, sourceParticles, targetParticles } = mismatch;
  return `In the last run ${targetName} ran at ${grouped(targetParticles)} particles but its one-way source ${sourceName} at ${grouped(sourceParticles)}: across that difference the source's particles are bootstrapped, so ${targetName}'s correlation with other networks fed from ${sourceName} was not carried.`;
}

/**
 * Without a title the heading stands alone, with no dash. "partly" is no link mechanism but a mix
 * of them, so its words are written out here and not looked up in the labels.
 */
export function calcArchitectureMarkdown(architecture: CalcArchitecture, title?: string): string {
  const { sentences, plan, hubs, chains } = architecture;
  // An empty list gives no lines at all, so its heading is left out as well. The last empty string
  // sets a blank line before the next heading.
  const section = (heading: string, lines: string[]) =>
    lines.length ? [`## ${heading}`, '', ...lines.map((line) => `- ${line}`), ''] : [];
  const blocks = plan.groups.filter(({ joined }) => joined);
  return [
    `# Calculation architecture${title ? ` - ${title}` : ''}`,
    '',
    ...sentences.map((sentence) => `- ${sentence}`),
    '',
    ...section(
      'Combined blocks',
      blocks.map(({ networkNames, nodeCount }) => {
        // The number covers the whole block even where its names are cut after twelve.
        return `${grouped(networkNames.length)} networks, ${grouped(nodeCount)} nodes: ${namesOf(networkNames)}`;
      }),
    ),
    ...section(
      'Common sources',
      hubs.map(
        ({ networkName, mechanism, targets, linkCount }) =>
          `${networkName}: the common source of ${grouped(targets.length)} networks, ${LINK_MECHANISM_LABELS[mechanism]} (${grouped(linkCount)} links)`,
      ),
    ),
    ...section(
      'Networks in series',
      chains.map(
        ({ networkNames, linkType, mechanism, carried }) =>
          `${networkNames.join(' → ')}: ${linkType}, ${mechanism === 'partly' ? 'Combined in part' : LINK_MECHANISM_LABELS[mechanism]} (carrying ${carried})`,
      ),
    ),
  ].join('\n');
}
