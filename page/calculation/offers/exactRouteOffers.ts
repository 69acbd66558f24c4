/*
 * Gathers the exact routes that the last run left open, words them with their prices, and starts
 * the run that takes them. Offers are read from the routing of each network and counted once per
 * block, while the engine's own totals come from the cases and go before a sum of single offers.
 * The particle maximum worked out for the offers is of the kind that the function from
 * `useRunToPrecision` expects. That function builds its request according to what the engine can
 * be asked for. Prices are kept in seconds and multiplied by 1000 where they are put into words.
 */
import { useCallback, useEffect, useState } from 'react';
import type { Model } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { ExactRouteOffer, ModelOfferTotal, RoutingNode } from '../../../common/document/resultTypes';
import { counted, countOf } from '../../../common/text/countTexts';
import { engineCaps } from '../../engine/routes/engineCaps';
import { useModelStore } from '../../model/store/modelStore';
import type { RunRequest } from '../../model/store/storeRecords';
import { nameList, particleCountWords, roughDuration, twoDigitCount } from '../precision/precisionWords';
import { isSampledEntry } from '../routing/computationKinds';
import { mergedRouting, offerKey, roundedSeconds } from '../routing/routingRecords';
import { runToPrecisionOffer } from '../run/calcButtonState';
import { useCalculate } from '../run/calculateCommand';
import { offerCovers, offerParticles, offerPrice, purchasableOffers, takenAtMaximumOf } from './offerReading';

/**
 * `typeof` alone would let NaN and the infinities through.
 */
const isNumber = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value);
const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, each) => sum + each, 0);

/**
 * An offer without a price adds 0. The sum is rounded at the end, not each price.
 */
function summedPrice(offers: readonly ExactRouteOffer[]) {
  return roundedSeconds(sumOf(offers.map((offer) => offerPrice(offer) ?? 0)));
}

interface SummedOfferTotal {
  /**
   * True when the engine priced every total, not just some of them.
   */
  priced: boolean;
  text: string;
  /**
   * The difference from the run as it was; below zero means that exact is quicker.
   */
  seconds?: number;
  exactSeconds?: number;
}

/** What the engine says that everything exact would cost, over all cases. */
export function modelOfferTotal({ dataSets }: Pick<Model, 'dataSets'>): SummedOfferTotal | null {
  // One flat list over all cases; a case without totals adds nothing.
  const totals = dataSets.flatMap(({ modelCouldBuyTotal }) => modelCouldBuyTotal ?? []);
  if (!totals.length) return null;
  // Keeps totals with a finite difference that are either fully priced or have at least a part
  // priced, as a positive `exactSeconds` shows.
  const priced = totals.filter(
    ({ seconds, priced, exactSeconds = 0 }) => isNumber(seconds) && (priced || exactSeconds > 0),
  );
  if (!priced.length) {
    // Without a usable price the first text that the engine gave has to do.
    const said = totals.find(({ text }) => text)?.text;
    return { priced: false, text: said ?? 'exact available; its price known only by running it' };
  }
  const seconds = roundedSeconds(sumOf(priced.map((total) => total.seconds!)));
  const exactSeconds = roundedSeconds(sumOf(priced.map((total) => total.exactSeconds ?? 0)));
  // Tested over all totals, including those filtered out above, so a single unpriced one turns the
  // sum into a lower bound.
  const all = totals.every((total) => total.priced);
  // The sign becomes a word: -12.3 reads "12.3 s less", and with an unpriced total "at least" goes
  // before it.
  const difference = `${Math.abs(seconds).toFixed(1)} s ${seconds < 0 ? 'less' : 'more'}`;
  const text = `exact for ${all ? '' : 'at least '}${difference}${samplingAlone(totals)}`;
  return { seconds, exactSeconds, priced: all, text };
}

/** What sampling would need for the same, each case brought to the largest count. */
function samplingAlone(totals: readonly ModelOfferTotal[]) {
  // Pairs of count and time; a total lacking either is dropped, which also keeps the division
  // below from meeting a zero.
  const known = totals.flatMap(({ samplingParticles = 0, samplingSeconds = 0 }) =>
    samplingParticles > 0 && samplingSeconds > 0 ? [[samplingParticles, samplingSeconds]] : [],
  );
  if (!known.length) return '';
  const particles = Math.max(...known.map(([count]) => count));
  // Time is taken to grow in proportion to the count. Cases of 10,000 particles in 2 s and 40,000
  // in 5 s are both brought to 40,000: 8 s and 5 s, together 13 s.
  const seconds = sumOf(known.map(([count, time]) => (time * particles) / count));
  const time = roughDuration(1000 * seconds).replace(/^about /, '~');
  return `; sampling alone would need ${particleCountWords(particles)} / ${time} for the same precision`;
}

interface ModelExactOffer {
  /** Sampled nodes that would become exact. */
  nodes: number;
  seconds?: number;
  text?: string;
  /** The particle maximum at which the engine takes the routes by itself. */
  maximum: number;
  why?: string;
  /**
   * Names of sampled nodes that none of the offers covers.
   */
  staySampled?: string[];
}

/** The offer to take every exact route that the last run left open. */
export function modelExactOffer(model: Model): ModelExactOffer | null {
  // Keyed by block and offer, so an offer met again through another network of the same block
  // replaces itself instead of counting twice.
  const kept = new Map<string, ExactRouteOffer>();
  const sampled = new Map<string, string>();
  const covered = new Set<string>();
  let [fallback, why] = ['', ''];
  for (const network of model.networks) {
    const { nodes, couldBuy } = mergedRouting(model, network.id);
    const block = blockOf(model, network.id);
    const entries: [string, RoutingNode][] = Object.entries(nodes);
    // Without any routing entries nothing is known of the nodes, and all count as sampled;
    // otherwise their offers would be filtered away.
    const isSampled = (id: string) => !entries.length || isSampledEntry(entryOf(nodes, id));
    const names = new Map(network.nodes.map(({ id, name }) => [id, name || id]));
    for (const [id, entry] of entries)
      if (isSampledEntry(entry)) sampled.set(`${block}|${id}`, names.get(id) ?? id);
    for (const offer of purchasableOffers({ couldBuy })) {
      if (offer.taken) continue;
      // An offer that names no nodes cannot be counted, but its text is kept in case nothing else
      // turns up.
      if (!offer.nodes.length && offer.text) fallback ||= offer.text;
      // Nodes that are exact already do not count, and an offer that covers no others is skipped.
      const makesExact = offerCovers(offer).filter(isSampled);
      if (!makesExact.length) continue;
      kept.set(`${block}|${offerKey(offer)}`, offer);
      why ||= offer.why ?? '';
      for (const id of makesExact) covered.add(`${block}|${id}`);
    }
  }
  const offers = [...kept.values()];
  const total = modelOfferTotal(model);
  if (!total && !offers.length) return fallback ? { nodes: 0, maximum: 0, text: fallback } : null;
  // If A, B and C are sampled and the offers cover A and B, then `nodes` is 2 and C is left to
  // stay sampled.
  const left = [...sampled].filter(([key]) => !covered.has(key)).map(([, name]) => name);
  const staySampled = offers.length ? [...new Set(left)] : [];
  // A total that is just a lower bound gives no seconds, so that it is not shown as the price. The
  // offers are summed when there is no total at all.
  const seconds = total ? (total.priced ? total.exactSeconds : undefined) : summedPrice(offers);
  return {
    nodes: covered.size,
    ...(seconds !== undefined && { seconds }),
    ...(total && { text: total.text }),
    maximum: Math.max(0, ...offers.map(offerParticles)),
    ...(why && { why }),
    ...(staySampled.length && { staySampled }),
  };
}

/** Networks calculated as one block share its name, so that their offers count once. */
function blockOf({ dataSets }: Model, networkId: string) {
  // The cases are asked in order and the first that names a block decides; without one the network
  // is a block of its own.
  const names = dataSets.map(({ diagnostics }) => entryOf(diagnostics, networkId)?.routing?.network);
  return names.find(Boolean) ?? networkId;
}

export function modelExactOfferText({
  nodes,
  seconds,
  text,
  why,
  staySampled = [],
}: ModelExactOffer): string {
  const stays =
    staySampled.length === 1
      ? `; ${staySampled[0]} stays sampled (its precision won't change)`
      : staySampled.length
        ? `; ${nameList(staySampled)} stay sampled (their precision won't change)`
        : '';
  const tail = stays + (why ? ` - ${why}` : '');
  const count = countOf(nodes, 'node');
  if (text) {
    // Takes the price out of the engine's phrase to put the node count before it: from "exact for
    // 3.2 s more" it keeps "3.2 s more". A text that starts otherwise is shown unchanged.
    const price = /^exact for (.*)$/s.exec(text)?.[1];
    return (nodes > 0 && price ? `exact for ${count}, ${price}` : text) + tail;
  }
  const time = seconds === undefined ? 'an unknown time' : roughDuration(1000 * seconds);
  return `Make exact: ${count} in ${time}${tail}`;
}

type NameOf = (nodeId: string) => string;

function priceWords(offer: ExactRouteOffer) {
  const price = offerPrice(offer);
  return price === undefined ? 'an unknown time' : roughDuration(1000 * price);
}

/** What an offer says of one node that a run to a precision took it for. */
export function takenNodeOfferText(offer: ExactRouteOffer, nodeId: string, nameOf: NameOf): string {
  return `${nameOf(nodeId)} will be computed exactly (${priceWords(offer)}): sampling could not resolve it at this maximum.`;
}

export function nodeOfferText(offer: ExactRouteOffer, nodeId: string, nameOf: NameOf): string {
  // The node asked about is named itself, so it is not among the "more" ones.
  const others = offer.nodes.filter((id) => id !== nodeId).length;
  const more = others ? ` (and ${counted(others, 'more node')})` : '';
  // The engine's own sentence goes first; an empty one counts as missing.
  const sentence =
    offer.text ||
    `${nameOf(nodeId)}${more} could be computed exactly, with no sampling error, in ${priceWords(offer)}.`;
  const maximum = takenAtMaximumOf(offer);
  return maximum
    ? `${sentence} The engine takes that route when the maximum is at least ${twoDigitCount(maximum)} particles.`
    : sentence;
}

export function unresolvedNodeOfferText(offer: ExactRouteOffer, nodeId: string, nameOf: NameOf): string {
  const { climbSeconds } = offer;
  // What running up to the maximum would take, in brackets; left out when it is not a finite
  // number.
  const climb = isNumber(climbSeconds) ? ` (${roughDuration(1000 * climbSeconds)})` : '';
  const maximum = takenAtMaximumOf(offer);
  const when = maximum
    ? `; the engine takes the exact route when the maximum is at least ${twoDigitCount(maximum)} particles`
    : '';
  return `Sampling cannot resolve ${nameOf(nodeId)} at this maximum, and computing it exactly (${priceWords(offer)}) costs more than running to it${climb}${when}.`;
}

/** 0 without any particle result. */
export function maxParticlesUsed({ dataSets }: Pick<Model, 'dataSets'>): number {
  const networks = dataSets.flatMap(({ diagnostics }) => Object.values(diagnostics ?? {}));
  // The largest count over all networks of all cases; a network without a count adds 0.
  return networks.reduce((most, { particles = 0 }) => Math.max(most, particles), 0);
}

/** Runs again with the offered exact routes. An engine that can't be asked for them climbs to where it takes them. */
export function runToPrecisionRequest(
  last: RunRequest | null,
  takesOffered: boolean,
  maximum: number,
  startCount: number,
  used = 0,
): RunRequest {
  if (!takesOffered) return { refine: { startCount }, maxParticles: maximum };
  // Covers a last run without refinement and no last run at all, since spreading null adds
  // nothing. With refinement, the climb starts at the larger of the old start and the count
  // already used: 1000 and 64,000 give 64,000.
  if (!last?.refine) return { ...last, takeOffered: true };
  // The last run's target is not asked for again.
  return {
    ...last,
    refine: { startCount: Math.max(last.refine.startCount ?? 0, used) },
    takeOffered: true,
  };
}

export function useRunToPrecision(): (maximum: number) => void {
  const calculate = useCalculate();
  // False until the engine has answered, and it stays so if the question fails; a run started
  // meanwhile climbs to the maximum instead.
  const [takesOffered, setTakesOffered] = useState(false);
  useEffect(() => {
    // Keeps an answer that arrives after unmounting from setting state.
    let shown = true;
    engineCaps().then(
      (caps) => shown && setTakesOffered(!!caps.takeOffered),
      () => {},
    );
    return () => {
      shown = false;
    };
  }, []);
  return useCallback(
    (maximum: number) => {
      // Read at the moment of the call, so the request rests on the latest run and model, and the
      // callback need not change with them.
      const { model, activeCaseId, lastRunRequest } = useModelStore.getState();
      const { startCount } = runToPrecisionOffer(model, activeCaseId, false);
      void calculate(
        runToPrecisionRequest(lastRunRequest, takesOffered, maximum, startCount, maxParticlesUsed(model)),
      );
    },
    [calculate, takesOffered],
  );
}
