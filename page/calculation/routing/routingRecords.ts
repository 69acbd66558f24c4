/*
 * Condenses the routing records of all cases into one view per network, and corrects or describes
 * single records. The merged view is cached per model and network; on a miss, the records are
 * gathered, node entries are combined with sampled ones winning, and offers and totals are summed.
 * Offers meet under a key of route and nodes, and are folded pairwise. The functions after that
 * work on one record at a time and do not touch the cache.
 */
import type { Model, Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type {
  ExactRouteOffer,
  NodeResult,
  RoutingNode,
  RoutingRecord,
} from '../../../common/document/resultTypes';
import { offerCovers, offerPrice, purchasableOffers, takenAtMaximumOf } from '../offers/offerReading';
import { computationClass, effectiveKind, isExactEntry, isSampledEntry, kindTexts } from './computationKinds';

interface MergedRouting {
  nodes: Record<string, RoutingNode>;
  couldBuy: ExactRouteOffer[];
  couldBuyTotal?: RoutingRecord['couldBuyTotal'];
  /** Every case was run to a precision. */
  precisionRun: boolean;
}

/**
 * Keyed by the model object itself, so entries can go when the model does. A model changed in
 * place would keep its old answer: changes must arrive as a new object. Callers share the cached
 * result and must not alter it.
 */
const merges = new WeakMap<Model, Map<string, MergedRouting>>();

/** How a network was calculated, over all cases: a node that any case sampled counts as sampled. */
export function mergedRouting(model: Model, networkId: string): MergedRouting {
  const known = merges.get(model) ?? new Map<string, MergedRouting>();
  merges.set(model, known);
  const merged = known.get(networkId) ?? merge(model, networkId);
  known.set(networkId, merged);
  return merged;
}

function merge({ dataSets }: Model, networkId: string): MergedRouting {
  // Cases without routing for this network drop out here and have no say in the precision flag
  // below.
  const records = dataSets.flatMap(({ id, diagnostics }) => {
    const routing = entryOf(diagnostics, networkId)?.routing;
    return routing ? [{ caseId: id, routing }] : [];
  });
  // The first entry stays unless a later one is sampled, and the last sampled one wins. With
  // exact, sampled, exact over three cases, the second case's entry is kept.
  const nodes: Record<string, RoutingNode> = {};
  for (const { routing } of records)
    for (const [id, entry] of Object.entries(routing.nodes ?? {}))
      if (!Object.hasOwn(nodes, id) || isSampledEntry(entry)) nodes[id] = entry;
  const couldBuyTotal = mergedTotal(records);
  return {
    nodes,
    couldBuy: mergedOffers(records.flatMap(({ routing }) => purchasableOffers(routing))),
    ...(couldBuyTotal && { couldBuyTotal }),
    precisionRun: records.length > 0 && records.every(({ routing }) => !!routing.precisionRun),
  };
}

/**
 * Sorts a copy, so the offer's own list keeps its order while "b, a" and "a, b" give the same key.
 */
export function offerKey({ route, nodes }: ExactRouteOffer): string {
  return `${route}|${[...nodes].sort().join(',')}`;
}

/** Asked for, and so already paid. */
const isTakenOutright = ({ taken, takenUnderPrecision }: ExactRouteOffer) => !!taken && !takenUnderPrecision;

/** The same route over the same nodes is one offer, with the price of all cases that did not take it. */
function mergedOffers(offers: readonly ExactRouteOffer[]): ExactRouteOffer[] {
  // A Map keeps the order in which the offers were first seen.
  const merged = new Map<string, ExactRouteOffer>();
  for (const offer of offers) {
    const known = merged.get(offerKey(offer));
    merged.set(offerKey(offer), known ? joinedOffer(known, offer) : firstOffer(offer));
  }
  return [...merged.values()];
}

/**
 * Starts the sum for one key. The price moves into seconds and exactSeconds is dropped, so that
 * joinedOffer has a single field to add to. The lists are copied to keep the merged offer apart
 * from the record.
 */
function firstOffer(offer: ExactRouteOffer): ExactRouteOffer {
  const { exactSeconds: _, nodes, covers, ...rest } = offer;
  const seconds = isTakenOutright(offer) ? 0 : offerPrice(offer);
  return { ...rest, seconds, nodes: [...nodes], ...(covers && { covers: [...covers] }) };
}

/**
 * Adds one more case to the running offer. Prices of 1.5 and 2.25 give 3.75, and a case that took
 * the offer outright adds 0. One unknown price makes the sum unknown, and it stays so for all
 * later cases. The offer counts as taken only if every case took it, but as taken under precision
 * if one did.
 */
function joinedOffer(known: ExactRouteOffer, next: ExactRouteOffer): ExactRouteOffer {
  const price = isTakenOutright(next) ? 0 : offerPrice(next);
  // Missing maxima are dropped; the length check below keeps Math.max from giving -Infinity for an
  // empty list.
  const maxima = [known, next].flatMap((each) => takenAtMaximumOf(each) ?? []);
  return {
    ...known,
    ...(next.covers && { covers: [...new Set([...offerCovers(known), ...next.covers])] }),
    seconds:
      known.seconds === undefined || price === undefined ? undefined : roundedSeconds(known.seconds + price),
    particles: larger(known.particles, next.particles),
    takenAtMaximum: maxima.length ? Math.max(...maxima) : undefined,
    taken: !!known.taken && !!next.taken,
    takenUnderPrecision: !!known.takenUnderPrecision || !!next.takenUnderPrecision,
    unresolved: known.unresolved ?? next.unresolved,
    climbSeconds: larger(known.climbSeconds, next.climbSeconds),
  };
}

/**
 * An undefined side yields to the other; the result is undefined only if both are.
 */
function larger(a: number | undefined, b: number | undefined) {
  return a === undefined ? b : b === undefined ? a : Math.max(a, b);
}

/** Sums of prices without the noise of their last digits. */
export function roundedSeconds(seconds: number): number {
  // 0.1 + 0.2 comes out as 0.3 instead of 0.30000000000000004.
  return Number(seconds.toFixed(6));
}

function mergedTotal(records: readonly { caseId: string; routing: RoutingRecord }[]) {
  const totals = records.flatMap(({ caseId, routing }) =>
    routing.couldBuyTotal ? [{ caseId, ...routing.couldBuyTotal }] : [],
  );
  // None or one total is passed on as it stands, with no case name before its text.
  if (totals.length <= 1) return records.find(({ routing }) => routing.couldBuyTotal)?.routing.couldBuyTotal;
  const seconds = totals.map(({ exactSeconds }) => exactSeconds);
  const texts = totals.map(({ text = '' }) => text);
  const same = texts.every((text) => text === texts[0]);
  // The sum appears only if every total has a finite number, since a partial sum would look like
  // the whole price. Equal texts are told once; different ones become "A: x · B: y" with the ids
  // of their cases.
  return {
    ...(seconds.every(Number.isFinite) && {
      exactSeconds: roundedSeconds(seconds.reduce<number>((sum, each) => sum + each!, 0)),
    }),
    text: same ? texts[0] : totals.map(({ caseId }, i) => `${caseId}: ${texts[i]}`).join(' · '),
  };
}

/** The record with its exact claims taken back where the result itself does not confirm them. */
export function demoteUnconfirmedExact(
  record: RoutingRecord,
  results: readonly NodeResult[],
  networkId: string,
  confirm: (result: NodeResult) => boolean = ({ summaryStatistics }) => summaryStatistics?.exact === true,
): RoutingRecord {
  // Without results there is nothing to hold against the claims.
  if (!record.nodes || !results.length) return record;
  let changed = false;
  const nodes = Object.entries(record.nodes).map(([id, entry]) => {
    const claimed = effectiveKind(entry)!;
    // A result that names no network matches by node alone.
    const result = results.find(
      ({ node, network }) => node === id && (network === undefined || network === networkId),
    );
    if (claimed === 'observed' || computationClass(claimed) !== 'exact') return [id, entry] as const;
    // A missing result or one without statistics is no contradiction, so the claim stands.
    if (!result?.summaryStatistics || confirm(result)) return [id, entry] as const;
    changed = true;
    // The marks that belonged to the exact claim go with it; recordSaid keeps what was claimed.
    const { unlawed: _, vetoed: __, ...rest } = entry;
    return [id, { ...rest, kind: 'sampled', recordSaid: claimed }] as const;
  });
  // An unchanged record is returned as the same object, so callers can compare by identity.
  return changed ? { ...record, nodes: Object.fromEntries(nodes) } : record;
}

/** Whether the record tells of a calculation that joined the network with others. */
export function isJoinedRecord(network: Pick<Network, 'nodes'>, record: RoutingRecord | null | undefined) {
  if (!record) return false;
  if (Object.values(record.nodes ?? {}).some((entry) => entry.as)) return true;
  // Counts over more nodes than the network has point to a join: 12 counted for a network of 8.
  // Equal counts do not.
  return (record.exactAfterSampler?.of ?? 0) > network.nodes.length;
}

const NOTHING_EXACT = 'Sampled as one network: no route took it or any part of it.';

/** The sentence for a network that no route took. */
export function sampledNetworkText(
  nodes: Record<string, RoutingNode> = {},
  after?: RoutingRecord['exactAfterSampler'],
): string {
  const entries = Object.values(nodes);
  // Counts over zero nodes are treated as if there were none.
  const said = (after?.of ?? 0) > 0 ? after : undefined;
  // Without the engine's own counts every entry is counted; with them only what its check changed.
  const counted = entries.filter((entry) =>
    said ? entry.unlawed && effectiveKind(entry) !== entry.kind && isExactEntry(entry) : isExactEntry(entry),
  );
  const exact = (said?.exact ?? 0) + counted.length;
  if (!exact) return NOTHING_EXACT;
  // Keyed by the short wording, so kinds that read the same are added up into one figure.
  const counts = new Map<string, number>();
  const add = (of: string, count: number) => {
    const { short } = kindTexts(of);
    counts.set(short, (counts.get(short) ?? 0) + count);
  };
  for (const [of, count] of Object.entries(said?.byKind ?? {})) if (count > 0) add(of, count);
  for (const entry of counted) add(effectiveKind(entry)!, 1);
  // Largest count first; equal counts stay in the order they were added.
  const list = [...counts].sort((a, b) => b[1] - a[1]).map(([short, count]) => `${count} ${short}`);
  const words = list.length ? ` (${list.join(', ')})` : '';
  return `Sampled as one network (no route took it); ${exact} of ${said?.of ?? entries.length} nodes exact after the sampler's passes${words}.`;
}
