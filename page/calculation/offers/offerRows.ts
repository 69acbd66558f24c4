/*
 * Builds the rows of a table that shows what more precision would cost: one per precision band,
 * one for everything exact, and one per open exact route. The figures come from the precision
 * report through the helpers of `precisionOffers`, and the words mostly from `offerTexts`. A row
 * that can be taken carries an `offerKey`, which `offerToRunRequest` later reads back to find the
 * choice, so the key formats on both sides must agree.
 */
import type { PrecisionBandRow, PrecisionReport } from '../../../common/document/resultTypes';
import { grouped } from '../../../common/text/countTexts';
import { percentWords, preciseDuration } from '../precision/precisionWords';
import {
  casePrecisionFigure,
  type NodeNameOf,
  offerLineText,
  offerNodesOrRoute,
  samplingAloneWords,
  wholeModelOffer,
} from './offerTexts';
import { memoryLimit, rowsBeyondMemory, untakenExactOffersByKey } from './precisionOffers';

/** A line of what more precision would cost. */
export interface OfferRow {
  /** "±5%", "Exact". */
  level: string;
  reached: boolean;
  time: string;
  footing: string;
  /** What can be taken, and the words of its button. */
  offerKey?: string;
  take?: string;
}

/**
 * Drops false, undefined and empty parts, so callers can write `condition && text` without leaving
 * stray joints.
 */
const joined = (parts: (string | false | undefined)[], joint: string) => parts.filter(Boolean).join(joint);

/** One row for each level of precision, the widest first. `asked`: what the run aimed at. */
export function precisionBandRows(report: PrecisionReport, asked = 0): OfferRow[] {
  const bands = new Map<number, PrecisionBandRow[]>();
  for (const row of report.rows ?? []) bands.set(row.band, [...(bands.get(row.band) ?? []), row]);
  return [...bands]
    .sort(([a], [b]) => b - a)
    .map(([band, rows]) => {
      // A band counts as reached only when none of its rows is open; one case that falls short
      // keeps the whole band open.
      const open = rows.filter(({ reached }) => !reached);
      const level = `±${band}%`;
      if (!open.length) return { level, reached: true, ...reachedBand(report, rows, asked) };
      // The order of the tests matters: a lasting limit is told before a memory limit, and both
      // return without an `offerKey`. `bandChoice` refuses bands on the same two grounds, so a
      // change here needs the same change there.
      const lasting = Math.max(...open.map((row) => row.lasting ?? 0));
      if (lasting) return { level, reached: false, ...lastingBand(lasting) };
      const beyond = rowsBeyondMemory(report, open);
      if (beyond.length) return { level, reached: false, ...unreachableBand(report, open, beyond) };
      return {
        level,
        reached: false,
        ...openBand(rows, open),
        offerKey: `band:${band}`,
        take: `Take ±${band}%`,
      };
    });
}

function reachedBand(report: PrecisionReport, rows: PrecisionBandRow[], asked: number) {
  // A figure of 0 reads "exact", and an unknown one gives empty words. With several cases such a
  // case is then listed by its id alone; with a single case the "reached" part falls away.
  const figures = (report.summary.cases ?? []).map(({ case: caseId = '' }) => {
    const figure = casePrecisionFigure(report, caseId);
    return { caseId, words: figure === undefined ? '' : figure > 0 ? percentWords(figure) : 'exact' };
  });
  const reached =
    figures.length > 1
      ? figures.map(({ caseId, words }) => joined([caseId, words], ' ')).join(', ')
      : figures[0]?.words && `reached ${figures[0].words}`;
  return {
    time: rows.length > 1 ? 'Reached in every case' : 'Reached in this run',
    footing: joined([asked > 0 && `asked for ${percentWords(asked)}`, reached], '; '),
  };
}

function lastingBand(lasting: number) {
  return {
    time: 'Not reachable with more particles',
    footing: `figures that rest on the draws of a dynamic network stay at ${percentWords(lasting)}`,
  };
}

function unreachableBand(report: PrecisionReport, open: PrecisionBandRow[], beyond: PrecisionBandRow[]) {
  const needs = beyond.map(
    ({ case: caseId = '', particles = 0 }) => `${caseId} needs ~${grouped(particles)} particles`,
  );
  // Some row lies beyond the limit here, so `memoryLimit` has a value for these same open rows and
  // the 0 is only a fallback for the type.
  return {
    time: "Not reachable within this engine's memory",
    footing: `${needs.join('; ')}; the run can use ~${grouped(memoryLimit(report, open) ?? 0)}`,
  };
}

type Cost = 'ms' | 'exactMs' | 'climbMs' | 'samplingAloneMs';

function openBand(rows: PrecisionBandRow[], open: PrecisionBandRow[]) {
  // Costs add up over the open cases while particles take the maximum: two cases of 2,000 ms and
  // 3,000 ms needing 10,000 and 40,000 particles show 5,000 ms and 40,000 particles. A missing
  // cost counts as 0.
  const sum = (cost: Cost) => open.reduce((total, row) => total + (row[cost] ?? 0), 0);
  const particles = Math.max(0, ...open.map((row) => row.particles ?? 0));
  const done = rows.flatMap((row) => (row.reached ? (row.case ?? []) : []));
  return {
    time: `Costs about ${preciseDuration(sum('ms'))} more: exact ${preciseDuration(sum('exactMs'))} + sampling ${preciseDuration(sum('climbMs'))}`,
    footing: joined(
      [
        samplingAloneWords(sum('ms'), { particles, ms: sum('samplingAloneMs') }),
        done.length > 0 && `already reached in ${done.join(' and ')}`,
      ],
      ' · ',
    ),
  };
}

/** The row for everything exact; null when no exact route is open. */
export function wholeModelOfferRow(report: PrecisionReport, particles?: number): OfferRow | null {
  const offer = wholeModelOffer(report);
  return (
    offer && {
      level: 'Exact',
      reached: false,
      offerKey: offer.key,
      take: offer.take,
      time: offerLineText(offer, particles),
      footing: joined([offer.label, offer.footing], ' · '),
    }
  );
}

/** One row for each exact route that is open. */
export function exactRouteRows(report: PrecisionReport, nameOf: NodeNameOf): OfferRow[] {
  const cases = report.summary.cases?.length ?? 0;
  return untakenExactOffersByKey(report).map(({ key, first, cases: own, priceMs, samplingMs, particles }) => {
    // With `words` present the value is told as a share of the standard deviation; without them it
    // is a fraction shown as a percentage.
    const { words, value = 0 } = first.precision ?? {};
    const precision = words ? `within ${value} of its standard deviation` : `within ${percentWords(value)}`;
    // "every case" needs more than one case in the report and the route offered in as many;
    // otherwise the route's own cases are named.
    const scope = cases > 1 && own.length === cases ? 'every case' : own.join(' and ');
    return {
      level: 'Exact',
      reached: false,
      offerKey: key,
      take: 'Make this route exact',
      time: `${offerNodesOrRoute(first, nameOf)} exact (${precision}), ${scope}`,
      footing: joined(
        [
          priceMs === null ? 'Price not known' : `Costs about ${preciseDuration(priceMs)} more`,
          samplingAloneWords(priceMs, { particles, ms: samplingMs }),
        ],
        ' · ',
      ),
    };
  });
}
