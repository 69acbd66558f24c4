import type { PrecisionOffer, PrecisionReport, TakenRoute } from '../../../common/document/resultTypes';
import { countOf, grouped } from '../../../common/text/countTexts';
import { percentWords, preciseDuration } from '../precision/precisionWords';
import {
  casesOf,
  coveredNodes,
  type ExactOfferTotals,
  exactOfferTotals,
  groupedByKey,
  staySampledCount,
} from './precisionOffers';

export type NodeNameOf = (nodeId: string, networkId?: string) => string;

/** The names of an entry's nodes, else its route. */
function offerNodeNames(
  { nodes = [], network, route = '' }: Pick<PrecisionOffer | TakenRoute, 'nodes' | 'network' | 'route'>,
  nameOf: NodeNameOf,
): string {
  if (!nodes.length) return route;
  const names = nodes.slice(0, 3).map((node) => nameOf(node, network));
  return names.join(', ') + (nodes.length > 3 ? ` and ${nodes.length - 3} more` : '');
}

/** The same with two names as in a sentence. */
export function offerNodesOrRoute(entry: PrecisionOffer, nameOf: NodeNameOf): string {
  const { nodes = [], network } = entry;
  return nodes.length === 2
    ? nodes.map((node) => nameOf(node, network)).join(' and ')
    : offerNodeNames(entry, nameOf);
}

/** Marks of texts that the engine writes for its own log. */
const ENGINE_LOG_WORDS = /\b(?:E\d{2,}|item \d+|admitted|declined|verdict|T_match)\b|route@|#|@\[/i;

export function engineWordsOr(words: string | undefined, fallback: string): string {
  const text = words?.trim() ?? '';
  return text && !ENGINE_LOG_WORDS.test(text) ? text : fallback;
}

/** What sampling would have to do for the same precision; "" when that is not known. */
export function samplingAloneWords(
  priceMs: number | null | undefined,
  { particles = 0, ms = 0 }: NonNullable<PrecisionOffer['samplingEquivalent']> = {},
): string {
  if (particles <= 0 && ms <= 0) return '';
  const count = particles > 0 ? `${grouped(particles)} particles` : '';
  const sampling = ms > 0 ? `~${preciseDuration(ms)}${count && ` (${count})`}` : count;
  const saves = typeof priceMs === 'number' && ms > priceMs;
  return saves
    ? `saves sampling that would need ${sampling} for the same precision`
    : `sampling alone would need ${sampling} for the same precision`;
}

/** The offer to make every offered route exact. */
interface WholeModelOffer {
  key: 'all';
  take: string;
  label: string;
  footing: string;
  /** Null when no route has a price. */
  priceMs: number | null;
  /** Some routes have no price. */
  atLeast: boolean;
  samplingMs: number;
  particles: number;
  nodes: number;
  stay: number;
  stayDiffers: boolean;
  /** The run already made some route exact. */
  fresh: boolean;
}

const isBuilt = ({ exact }: TakenRoute) => exact !== false;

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

function offerScope({ routes, covered, stay, differs }: ExactOfferTotals) {
  const { words, value = 0 } = routes[0].first.precision ?? {};
  const precision = words ? `within ${value} of their standard deviation` : `within ${percentWords(value)}`;
  const left = stay > 0 ? `; ${differs ? 'up to ' : ''}${countOf(stay, 'node')} stay sampled` : '';
  return `${countOf(routes.length, 'route')}, covering ${countOf(covered, 'node')} (${precision})${left}`;
}

/** The precision that the run estimates for the rest. */
function precisionThen({ summary: { cases = [] }, reached = [] }: PrecisionReport) {
  const figures = cases.flatMap(({ case: caseId = '', ifAllTaken }) => {
    const then = ifAllTaken ?? reached.find((entry) => entry.case === caseId)?.ifAllTaken;
    return then ? [{ caseId, words: percentWords(then.precision) }] : [];
  });
  if (!figures.length) return '';
  const list =
    figures.length === 1
      ? figures[0].words
      : figures.map(({ caseId, words }) => `${caseId} ${words}`).join(', ');
  return `precision then about ${list} (estimated from this run)`;
}

/** "Make 3 nodes exact (1.2 s; …). The other 5 stay at 4,000 particles." */
export function offerLineText(offer: WholeModelOffer, particles?: number): string {
  const { fresh, nodes, priceMs, atLeast, samplingMs, stay, stayDiffers } = offer;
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
  const failed = groupedByKey(taken.filter((entry) => !isBuilt(entry)));
  const made = built.length
    ? `Made exact: ${countOf(groupedByKey(built).length, 'route')}, covering ${countOf(coveredNodes(built), 'node')}.`
    : 'No route was made exact.';
  const list = failed.map((group) => `${offerNodeNames(group[0], nameOf)} (${casesOf(group).join(' and ')})`);
  const notMade = `${countOf(failed.length, 'route')} could not be built: ${list.join(', ')}, so ${failed.length === 1 ? 'it stays' : 'they stay'} sampled.`;
  const { stay, differs } = staySampledCount(report);
  const left = `${differs ? 'Up to' : 'In each case'} ${countOf(stay, 'node')} stay sampled.`;
  return [made, ...(failed.length ? [notMade] : []), ...(stay > 0 ? [left] : [])].join(' ');
}

/** What a case reached; its summary tells it better than the list. */
function reachedBy({ summary: { cases = [] }, reached = [] }: PrecisionReport, caseId: string) {
  const summary = cases.find((each) => each.case === caseId);
  const entry = reached.find((each) => each.case === caseId);
  return {
    precision: summary?.precision ?? entry?.precision,
    halfWidth: summary?.halfWidth ?? entry?.halfWidth,
    relSe: summary?.relSe ?? entry?.relSe,
  };
}

/** The precision that a case reached, in words; nothing when its report does not tell. */
export function reachedPrecisionWords(
  report: PrecisionReport,
  caseId: string,
  hasMustMeet: boolean,
): string | undefined {
  const { precision, halfWidth, relSe } = reachedBy(report, caseId);
  if (precision !== undefined) {
    const figures = `9 in 10 figures${hasMustMeet ? ' and every Must-meet node' : ''}`;
    return precision <= 0 ? `${figures} exact` : `${figures} within ${percentWords(precision)}`;
  }
  if (halfWidth !== undefined) return `widest figure ${percentWords(halfWidth)}`;
  return relSe === undefined ? undefined : `standard error ${percentWords(relSe)}`;
}

/** The one figure that says best how precise a case is. */
export function casePrecisionFigure(report: PrecisionReport, caseId: string): number | undefined {
  const { precision, halfWidth, relSe } = reachedBy(report, caseId);
  return precision ?? halfWidth ?? relSe;
}

/** What the run made exact in a case, and what it could not, a line for each route. */
export function caseSummaryRow({ taken = [] }: PrecisionReport, caseId: string, nameOf: NodeNameOf) {
  const own = taken.filter((entry) => entry.case === caseId);
  return {
    taken: own.filter(isBuilt).map((entry) => {
      const { words, priceMs, tMatchMs } = entry;
      const price = typeof priceMs === 'number' ? `: exact in ${preciseDuration(priceMs)}` : '';
      const against =
        typeof tMatchMs === 'number' ? `, against ${preciseDuration(tMatchMs)} of sampling` : '';
      return engineWordsOr(words, `${offerNodeNames(entry, nameOf)} made exact`) + price + against;
    }),
    notMade: own
      .filter((entry) => !isBuilt(entry))
      .map((entry) =>
        engineWordsOr(
          entry.words,
          `${offerNodeNames(entry, nameOf)} could not be made exact at your request, so it stays sampled`,
        ),
      ),
  };
}

const SCOPES = {
  summary: ['Each case, then both', 'Each case, then all'],
  costs: ['Per case', 'Per case'],
  detail: ['This case', 'This case'],
  conditions: ['Both cases', 'Every case'],
} as const;

/** What a section of the report covers; with one case there is nothing to say. */
export function scopeLabel(section: keyof typeof SCOPES, cases: number): string | undefined {
  return cases > 1 ? SCOPES[section][cases === 2 ? 0 : 1] : undefined;
}

/** How the report's times were measured. */
export function reportTimesNote(footing: string | undefined): string | undefined {
  if (!footing) return undefined;
  const threads = Number(/(\d+)\s*thread/.exec(footing)?.[1] ?? 0);
  const at = threads ? ` at ${countOf(threads, 'thread')}` : '';
  const together = footing.includes('side by side') ? ", with the model's networks run side by side" : '';
  return `Times are the wall time you wait${at}${together}.`;
}
