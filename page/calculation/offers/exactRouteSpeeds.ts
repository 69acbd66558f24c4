/*
 * Tells, for nodes that were sampled, what an exact route would have cost, and words it for
 * display. `exactRouteSpeeds` picks the sampled nodes from the routing record and passes them to
 * one of two sources: the record's structured offers when it has a `couldBuy` list, else the
 * prices parsed out of the engine's log lines. Both sources return the cheapest route found per
 * node, in order of price, and `speedText` turns one such record into a sentence.
 */
import type { Network } from '../../../common/document/documentTypes';
import { entryOf } from '../../../common/document/entryOf';
import type { RoutingRecord } from '../../../common/document/resultTypes';
import { roughDuration, twoDigitCount } from '../precision/precisionWords';
import { computationClass } from '../routing/computationKinds';
import { offerCovers, takenAtMaximumOf } from './offerReading';

/** A node that was sampled only because its exact route would have taken longer. */
export interface SpeedRecord {
  node: string;
  name: string;
  /** The price of the exact route. */
  ms?: number;
  /** "a Rao-Blackwell gate". */
  route: string;
  /** From this maximum on the engine takes the route by itself. */
  particles?: number;
}

type NamedNodes = Pick<Network, 'nodes'>;

export function exactRouteSpeeds(
  { nodes }: NamedNodes,
  record: RoutingRecord | null | undefined,
): SpeedRecord[] {
  if (!record) return [];
  const sampled = nodes.filter(({ id }) => {
    const entry = entryOf(record.nodes, id);
    return entry && !entry.unlawed && computationClass(entry.kind) === 'sampled';
  });
  const named = sampled.map(({ id, name }) => ({ node: id, name: name || id }));
  // An empty `couldBuy` list still counts as present, so it gives no speeds and the log is not
  // read.
  return record.couldBuy ? offeredSpeeds(named, record) : declinedSpeeds(named, { nodes }, record);
}

type Named = Pick<SpeedRecord, 'node' | 'name'>;

const byPrice = (a: SpeedRecord, b: SpeedRecord) => (a.ms ?? 0) - (b.ms ?? 0);

function offeredSpeeds(named: readonly Named[], { couldBuy = [] }: RoutingRecord): SpeedRecord[] {
  return named
    .flatMap((each): SpeedRecord[] => {
      // The finite test is what lets the code below assert `seconds!`: an offer without a usable
      // price never gets past it.
      const offers = couldBuy.filter(
        (offer) => !offer.taken && Number.isFinite(offer.seconds) && offerCovers(offer)?.includes(each.node),
      );
      if (!offers.length) return [];
      const best = offers.reduce((least, offer) => (offer.seconds! < least.seconds! ? offer : least));
      const particles = takenAtMaximumOf(best);
      return [
        { ...each, ms: 1000 * best.seconds!, route: routeWords(best.route), ...(particles && { particles }) },
      ];
    })
    .sort(byPrice);
}

function routeWords(route: string) {
  return `${/gate$/i.test(route) ? 'a' : 'the'} ${route}`;
}

/**
 * Captures the node's name up to the first colon, and the price with its thousands separators:
 * "…cost: X: … (anticipated 1,250 ms" gives "X" and "1,250".
 */
const GATE_DECLINED =
  /^Rao-Blackwell gate declined on cost: ([^:]+):.*\(anticipated ([\d,]*\.?\d+(?:e[+-]?\d+)?) ms/i;
const AXES_PRICED =
  /^function axes priced at run start: anticipated ([\d,]*\.?\d+(?:e[+-]?\d+)?) ms .*making \d+ reader(?:\(s\)|s)? exact \[([^\]]*)\].*: declined/i;

/** A record without offers still tells the prices in the engine's log of its decisions. */
function declinedSpeeds(
  named: readonly Named[],
  { nodes }: NamedNodes,
  record: RoutingRecord,
): SpeedRecord[] {
  // A log line may call a node by its id, its name or the record's `as` text, so all three lead to
  // the id. Where two nodes share a text, the later node holds it.
  const ids = new Map<string, string>();
  for (const { id, name } of nodes)
    for (const text of [id, name, entryOf(record.nodes, id)?.as]) if (text?.trim()) ids.set(text.trim(), id);
  const found = new Map<string, { ms?: number; route: string }>();
  const price = (name: string, milliseconds: string, route: string) => {
    const id = ids.get(name.trim());
    const ms = Number(milliseconds.replaceAll(',', ''));
    // Keeps the lowest price per node: after 1,250 a price of 900 replaces it, while an equal or
    // higher one changes nothing.
    if (id && !((found.get(id)?.ms ?? Number.POSITIVE_INFINITY) <= ms)) found.set(id, { ms, route });
  };
  for (const line of record.decisions ?? []) {
    const [, gated, gatePrice] = GATE_DECLINED.exec(line) ?? [];
    if (gated) price(gated, gatePrice, 'a Rao-Blackwell gate');
    const [, axesPrice, readers] = AXES_PRICED.exec(line) ?? [];
    for (const reader of readers?.split(',') ?? []) price(reader, axesPrice, 'the function axes');
  }
  // Runs after the log lines so that a route without a price fills only the nodes that have none
  // yet.
  for (const { kind, nodes: declined = [], route } of record.verifier?.deviations ?? [])
    for (const name of kind === 'cost' && route ? declined : []) {
      const id = ids.get(name.trim());
      if (id && !found.has(id)) found.set(id, { route: route! });
    }
  const speeds = named.flatMap((each) => {
    const speed = found.get(each.node);
    return speed ? [{ ...each, ...speed }] : [];
  });
  // `byPrice` counts a missing price as 0, which would put unpriced nodes first; they are split
  // off and appended instead.
  return [
    ...speeds.filter(({ ms }) => ms !== undefined).sort(byPrice),
    ...speeds.filter(({ ms }) => ms === undefined),
  ];
}

export function speedText({ ms, route, particles }: SpeedRecord): string {
  if (ms === undefined)
    return 'sampled for speed - an exact route was declined on cost (no price recorded for this node)';
  const when = particles
    ? `; the engine takes it when the maximum is at least ${twoDigitCount(particles)} particles`
    : '';
  return `sampled for speed - exact available in ${roughDuration(ms)} (${route})${when}`;
}
