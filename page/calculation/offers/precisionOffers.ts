/*
 * Works on the offers in precision reports: merges the reports of several cases, finds which
 * offers are still open, totals their costs, and turns a chosen offer into the request for the
 * next run. Offers of the same route share a key across cases, so most totals go through
 * `untakenExactOffersByKey`, which yields one group per key. Taking an offer has two steps:
 * `offerToRunRequest` reads the key into an `OfferChoice`, or null when it cannot be taken, and
 * `runRequestForOffer` combines that choice with the last run's request.
 */
import type { Model } from '../../../common/document/documentTypes';
import type {
  PrecisionBandRow,
  PrecisionOffer,
  PrecisionReport,
  TakenRoute,
} from '../../../common/document/resultTypes';
import { groupedBy } from '../../../common/lists/groupedBy';
import type { RunRequest } from '../../model/store/storeRecords';
import { maxParticlesUsed } from './exactRouteOffers';

/** The reports of all cases as one; null without any. */
export function mergedPrecisionReport(reports: readonly PrecisionReport[]): PrecisionReport | null {
  if (!reports.length) return null;
  // Reports without a total drop out here; if none has one, the merged summary has no `total` at
  // all rather than a total of 0.
  const totals = reports.flatMap(({ summary }) => summary.total ?? []);
  return {
    reached: reports.flatMap(({ reached = [] }) => reached),
    rows: reports.flatMap(({ rows = [] }) => rows),
    offers: reports.flatMap(({ offers = [] }) => offers),
    taken: reports.flatMap(({ taken = [] }) => taken),
    summary: {
      cases: reports.flatMap(({ summary }) => summary.cases ?? []),
      bestOfferKey: reports.find(({ summary }) => summary.bestOfferKey)?.summary.bestOfferKey,
      ...(totals.length && {
        total: {
          ms: totals.reduce((sum, { ms = 0 }) => sum + ms, 0),
          plainSum: true,
          words: 'sum over the cases; shared work not deducted',
        },
      }),
    },
    footing: reports.find(({ footing }) => footing)?.footing,
  };
}

/**
 * Matches by key alone, so a route taken in one case is no longer open in the others either.
 */
function untakenOffers({ offers = [], taken = [] }: PrecisionReport): PrecisionOffer[] {
  const keys = new Set(taken.map(({ key }) => key));
  return offers.filter(({ key }) => !keys.has(key));
}

/** An exact route of the case that would compute the node. */
export function exactOfferCovering(
  { offers = [] }: PrecisionReport,
  caseId: string,
  nodeId: string,
): PrecisionOffer | undefined {
  // Searches all offers, including those whose key was already taken.
  return offers.find(
    (offer) =>
      offer.case === caseId && offer.precision?.kind === 'exact' && (offer.nodes ?? []).includes(nodeId),
  );
}

/** The same route, offered in several cases. */
interface OfferGroup {
  key: string;
  first: PrecisionOffer;
  cases: string[];
  /** Null once the route has no price in some case. */
  priceMs: number | null;
  samplingMs: number;
  particles: number;
}

const exactOffers = (report: PrecisionReport) =>
  untakenOffers(report).filter(({ precision }) => precision?.kind === 'exact');

export function untakenExactOffersByKey(report: PrecisionReport): OfferGroup[] {
  return groupedByKey(exactOffers(report)).map(([first, ...others]) => {
    const all = [first, ...others];
    // The price is a sum only if every case has one: 200 and 300 ms give 500, while 200 and a
    // missing price give null, since a partial sum would look like the full cost. Sampling figures
    // treat a missing value as 0 instead.
    const prices = all.map(({ priceMs }) => priceMs);
    const sampling = all.map(({ samplingEquivalent }) => samplingEquivalent);
    return {
      key: first.key,
      first,
      cases: casesOf(all),
      priceMs: prices.every((price) => typeof price === 'number') ? sumOf(prices as number[]) : null,
      samplingMs: sumOf(sampling.map((each) => each?.ms ?? 0)),
      particles: Math.max(0, ...sampling.map((each) => each?.particles ?? 0)),
    };
  });
}

export function groupedByKey<Entry extends { key: string }>(entries: readonly Entry[]): Entry[][] {
  return [...groupedBy(entries, ({ key }) => key).values()];
}

export function casesOf(entries: readonly { case?: string }[]): string[] {
  return [...new Set(entries.flatMap((entry) => entry.case ?? []))];
}

const sumOf = (numbers: readonly number[]) => numbers.reduce((sum, each) => sum + each, 0);

/** How many different nodes the routes cover. */
export function coveredNodes(entries: readonly (PrecisionOffer | TakenRoute)[]): number {
  // The network is part of the identity, so equal node ids in two networks count twice. The `\0`
  // between them keeps "a" + "bc" apart from "ab" + "c".
  return new Set(
    entries.flatMap(({ network = '', nodes = [] }) => nodes.map((node) => `${network}\0${node}`)),
  ).size;
}

/** The nodes that stay sampled with every offer taken; `differs` when the cases have not the same. */
export function staySampledCount(report: PrecisionReport): { stay: number; differs: boolean } {
  const open = exactOffers(report);
  // Each case subtracts its own open routes: 8 sampled with 3 covered leaves 5, and 6 with none
  // covered leaves 6, so `stay` is 6 and `differs` is true. Cases without `sampledNodes` are left
  // out, and a count never falls below 0.
  const counts = (report.reached ?? []).flatMap(({ case: caseId, sampledNodes }) =>
    sampledNodes === undefined
      ? []
      : Math.max(0, sampledNodes - coveredNodes(open.filter((offer) => offer.case === caseId))),
  );
  return { stay: Math.max(0, ...counts), differs: counts.some((count) => count !== counts[0]) };
}

export interface ExactOfferTotals {
  routes: OfferGroup[];
  covered: number;
  stay: number;
  differs: boolean;
  /** How many of the routes have a price. */
  priced: number;
  ms: number;
}

export function exactOfferTotals(report: PrecisionReport): ExactOfferTotals | null {
  const routes = untakenExactOffersByKey(report);
  if (!routes.length) return null;
  const prices = routes.flatMap(({ priceMs }) => priceMs ?? []);
  // The report's own total covers its offers as a whole, so it is used only while none of them is
  // taken. After that the prices of the open routes are summed, where routes with a null price add
  // nothing.
  const nothingTaken = untakenOffers(report).length === (report.offers ?? []).length;
  const total = nothingTaken ? report.summary.total?.ms : undefined;
  return {
    routes,
    covered: coveredNodes(routes.map(({ first }) => first)),
    ...staySampledCount(report),
    priced: prices.length,
    ms: total ?? sumOf(prices),
  };
}

/** Undefined without any particle result. */
export function largestParticleCount(model: Pick<Model, 'dataSets'>): number | undefined {
  return maxParticlesUsed(model) || undefined;
}

/** The most particles that the engine's memory allows in every one of the rows' cases. */
export function memoryLimit(
  { reached = [] }: PrecisionReport,
  rows: readonly PrecisionBandRow[],
): number | undefined {
  const cases = new Set(rows.map((row) => row.case));
  // Only the cases of the given rows count, and the smallest limit wins: 400,000 and 250,000 give
  // 250,000. A case that states no limit does not restrict the others.
  const limits = reached.flatMap((entry) =>
    cases.has(entry.case) ? (entry.memory?.maxFeasibleParticles ?? []) : [],
  );
  return limits.length ? Math.min(...limits) : undefined;
}

export function rowsBeyondMemory(
  report: PrecisionReport,
  rows: readonly PrecisionBandRow[],
): PrecisionBandRow[] {
  const limit = memoryLimit(report, rows);
  // An unknown limit rules nothing out, and a row that needs exactly the limit still fits.
  return limit === undefined ? [] : rows.filter(({ particles = 0 }) => particles > limit);
}

/** What taking an offer means for the next run. */
export interface OfferChoice {
  /** "" for every case. */
  case: string;
  key: string;
  kind: string;
  /** The precision asked for, as a fraction. */
  value?: number;
  maxParticles?: number;
  takeAll?: boolean;
  takeOffers?: string[];
}

/** Null for an offer that cannot be taken. Keys: "all", "band:5", or that of one route. */
export function offerToRunRequest(report: PrecisionReport, key: string): OfferChoice | null {
  // "all" and the band form are tested before the lookup among the offers, so a route whose key
  // had one of these forms could not be reached.
  if (key === 'all') return { case: '', key, kind: 'all', value: 0 };
  const band = /^band:(\d+)$/.exec(key)?.[1];
  if (band) return bandChoice(report, key, Number(band));
  const offer = report.offers?.find((each) => each.key === key);
  // Where several cases offer the route, the case and precision come from the first offer with
  // this key.
  return offer
    ? { case: offer.case ?? '', key, kind: offer.precision?.kind ?? 'exact', value: offer.precision?.value }
    : null;
}

function bandChoice(report: PrecisionReport, key: string, band: number): OfferChoice | null {
  const rows = (report.rows ?? []).filter((row) => row.band === band && !row.reached);
  // Nothing can be taken when no row is open, when a figure has a lasting limit, or when a row
  // needs more particles than memory allows.
  if (!rows.length || rows.some(({ lasting }) => lasting) || rowsBeyondMemory(report, rows).length)
    return null;
  const needed = Math.max(0, ...rows.map(({ particles = 0 }) => particles));
  const takeOffers = [...new Set(rows.flatMap(({ routeKeys = [] }) => routeKeys))];
  // Half as many particles again are allowed as a margin, capped by memory: 10,001 needed gives
  // 15,002, or 12,000 under a limit of 12,000. `takeAll` applies only if the rows have an exact
  // cost but name no route keys.
  return {
    case: '',
    key,
    kind: 'relSe',
    value: band / 100,
    maxParticles: Math.min(Math.ceil(1.5 * needed), memoryLimit(report, rows) ?? Number.POSITIVE_INFINITY),
    takeAll: !takeOffers.length && rows.some(({ exactMs = 0 }) => exactMs > 0),
    ...(takeOffers.length && { takeOffers }),
  };
}

/** The run that takes the choice, going on from the last one. */
export function runRequestForOffer(
  last: RunRequest | null,
  { kind, key, value, maxParticles = 0, takeAll, takeOffers }: OfferChoice,
  defaultStart: number,
  used = 0,
): RunRequest {
  // The start count never drops below `used`, nor below the last run's own start when it had one.
  const startCount = Math.max(last?.refine?.startCount ?? defaultStart, used);
  if (kind === 'relSe') {
    // A band request is built anew from the last one's start count and maximum, and the maximum
    // can only grow. At 0 the field is left out. Named routes take precedence over `takeAll`.
    const maximum = Math.max(last?.maxParticles ?? 0, maxParticles);
    return {
      refine: { startCount, target: value },
      ...(maximum > 0 && { maxParticles: maximum }),
      ...(takeOffers?.length ? { takeOffers } : takeAll && { takeOffered: true }),
    };
  }
  // Exact routes keep the rest of the last request, including its precision target; the later
  // spreads must stay last to override it. `refine` is only adjusted, not added, when the last run
  // had none.
  return {
    ...last,
    ...(last?.refine && { refine: { ...last.refine, startCount } }),
    ...(kind === 'all' ? { takeOffered: true } : { takeOffers: [key] }),
  };
}
