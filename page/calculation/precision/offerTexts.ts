/*
 * Turns a run's precision report into sentences about what could still be made exact, at what
 * cost, and what the run already took. For the offer, wholeModelOffer first gathers the report's
 * totals into one plain object and offerLineText then words it, so the numbers are settled before
 * any text is built. takenRoutesText works on the taken entries of the report directly. Nothing is
 * kept between calls.
 */
import type { PrecisionOffer, PrecisionReport, TakenRoute } from '../../../common/document/resultTypes';
import {
  casesOf,
  coveredNodes,
  type ExactOfferTotals,
  exactOfferTotals,
  groupedByKey,
  staySampledCount,
} from './precisionOffers';
import { countOf, grouped, percentWords, preciseDuration } from './precisionWords';

/**
 * Supplied by the caller, so these texts need no access to the model itself.
 */
export type NodeNameOf = (nodeId: string, networkId?: string) => string;

/** The names of an entry's nodes, else its route. */
export function offerNodeNames(
  { nodes = [], network, route = '' }: Pick<PrecisionOffer | TakenRoute, 'nodes' | 'network' | 'route'>,
  nameOf: NodeNameOf,
): string {
  if (!nodes.length) return route;
  // At most three names are written out and the rest counted: five nodes give "A, B, C and 2
  // more".
  const names = nodes.slice(0, 3).map((node) => nameOf(node, network));
  return names.join(', ') + (nodes.length > 3 ? ` and ${nodes.length - 3} more` : '');
}

/** The offer to make every offered route exact. */
export interface WholeModelOffer {
  key: 'all';
  take: string;
  label: string;
  footing: string;
  /** Null when no route has a price. */
  priceMs: number | null;
  /** Some routes have no price. */
  atLeast: boolean;
  /**
   * Summed over the offered routes: the time that sampling would need for the same precision.
   */
  samplingMs: number;
  /**
   * The largest count among the routes, not their sum.
   */
  particles: number;
  nodes: number;
  /**
   * Nodes that stay sampled even if the offer is taken; worded as an upper limit when stayDiffers
   * is set.
   */
  stay: number;
  stayDiffers: boolean;
  /** The run already made some route exact. */
  fresh: boolean;
}

/**
 * An entry without the flag counts as built; only an explicit false marks a route that could not
 * be built.
 */
const isBuilt = ({ exact }: TakenRoute) => exact !== false;

/**
 * Null when there are no totals to offer. With 2 of 3 routes priced, priceMs is the known total
 * and atLeast is true; with none priced, priceMs is null and atLeast false. The footing goes empty
 * as soon as the run took any route, even one that failed, whereas fresh needs a built one.
 */
export function wholeModelOffer(report: PrecisionReport): WholeModelOffer | null {
  const totals = exactOfferTotals(report);
  if (!totals) return null;
  const { routes, covered, stay, differs, priced, ms } = totals;
  const fresh = (report.taken ?? []).some(isBuilt);
  return {
    key: 'all',
    take: 'Make exact',
    label: `${fresh ? 'Also offerable' : 'Exact where possible'}: ${offerScope(totals)}`,
    footing: report.taken?.length ? '' : precisionThen(report),
    priceMs: priced ? ms : null,
    atLeast: priced > 0 && priced < routes.length,
    samplingMs: routes.reduce((sum, { samplingMs }) => sum + samplingMs, 0),
    particles: Math.max(...routes.map(({ particles }) => particles)),
    nodes: covered,
    stay,
    stayDiffers: differs,
    fresh,
  };
}

/**
 * Reads the precision from the first entry of the first route and words it for the whole offer, so
 * `routes` must not be empty. A precision with `words` is told as a multiple of the standard
 * deviation, any other as a percentage.
 */
function offerScope({ routes, covered, stay, differs }: ExactOfferTotals) {
  const { words, value = 0 } = routes[0].first.precision ?? {};
  const precision = words ? `within ${value} of their standard deviation` : `within ${percentWords(value)}`;
  const left = stay > 0 ? `; ${differs ? 'up to ' : ''}${countOf(stay, 'node')} stay sampled` : '';
  return `${countOf(routes.length, 'route')}, covering ${countOf(covered, 'node')} (${precision})${left}`;
}

/** The precision that the run estimates for the rest. */
function precisionThen({ summary: { cases = [] }, reached = [] }: PrecisionReport) {
  // A case's own estimate comes first, then that of the `reached` entry with the same case id. A
  // case with neither is dropped, not shown as zero.
  const figures = cases.flatMap(({ case: caseId = '', ifAllTaken }) => {
    const then = ifAllTaken ?? reached.find((entry) => entry.case === caseId)?.ifAllTaken;
    return then ? [{ caseId, words: percentWords(then.precision) }] : [];
  });
  if (!figures.length) return '';
  // A single figure stands without its case id; several each need theirs to be told apart.
  const list =
    figures.length === 1
      ? figures[0].words
      : figures.map(({ caseId, words }) => `${caseId} ${words}`).join(', ');
  return `precision then about ${list} (estimated from this run)`;
}

/** "Make 3 nodes exact (1.2 s; …). The other 5 stay at 4,000 particles." */
export function offerLineText(offer: WholeModelOffer, particles?: number): string {
  const { fresh, nodes, priceMs, atLeast, samplingMs, stay, stayDiffers } = offer;
  // Number() drops a trailing zero, so 1200 ms reads "1.2 s" and 3000 ms "3 s". From 60,000 ms on,
  // preciseDuration words the time.
  const time =
    priceMs === null
      ? 'its time is not known'
      : `${atLeast ? 'at least ' : ''}${priceMs < 60_000 ? `${Number((priceMs / 1000).toFixed(1))} s` : preciseDuration(priceMs)}`;
  const sampling =
    samplingMs > 0
      ? `; sampling ${nodes === 1 ? 'it' : 'them'} to the same precision would need ~${preciseDuration(samplingMs)}`
      : '';
  const others = stayDiffers ? `Up to ${stay} others stay` : `The other ${stay} stay`;
  const how = particles ? `at ${grouped(particles)} particles` : 'sampled';
  const rest = stay > 0 ? ` ${others} ${how}.` : '';
  return `${fresh ? 'Also make' : 'Make'} ${countOf(nodes, 'node')} exact (${time}${sampling}).${rest}`;
}

/** What the run took of the offers, and what it could not build; null when it took none. */
export function takenRoutesText(report: PrecisionReport, nameOf: NodeNameOf): string | null {
  const { taken = [] } = report;
  if (!taken.length) return null;
  const built = taken.filter(isBuilt);
  // Entries that share a key count as one route, whose cases are then listed in brackets after its
  // name.
  const failed = groupedByKey(taken.filter((entry) => !isBuilt(entry)));
  const made = built.length
    ? `Made exact: ${countOf(groupedByKey(built).length, 'route')}, covering ${countOf(coveredNodes(built), 'node')}.`
    : 'No route was made exact.';
  const list = failed.map((group) => `${offerNodeNames(group[0], nameOf)} (${casesOf(group).join(' and ')})`);
  const notMade = `${countOf(failed.length, 'route')} could not be built: ${list.join(', ')}, so ${failed.length === 1 ? 'it stays' : 'they stay'} sampled.`;
  const { stay, differs } = staySampledCount(report);
  const left = `${differs ? 'Up to' : 'In each case'} ${countOf(stay, 'node')} stay sampled.`;
  // notMade and left are worded even when they don't apply, with counts of zero, so the conditions
  // here must stay.
  return [made, ...(failed.length ? [notMade] : []), ...(stay > 0 ? [left] : [])].join(' ');
}
