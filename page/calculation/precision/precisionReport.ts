/*
 * Fetches the engine's precision report for a case and puts such reports on calculated results.
 * Each way a request can end is turned into either a report or a reason in words, and callers tell
 * the two apart by which key is present. attachPrecisionReports asks for results that were drawn
 * with particles and drops the reason, so a result without a report comes back unchanged. A
 * fetched report passes through stampReportCase before it is returned.
 */
import type { PrecisionReport } from '../../../common/document/resultTypes';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { askRoute } from '../../engine/routes/routeClient';
import { apiRoot } from '../../model/bridge/engineAddress';

type PrecisionReportAnswer =
  | { precisionReport: PrecisionReport }
  /** A sentence for the user. */
  | { available: false; reason: string };

const none = (reason: string): PrecisionReportAnswer => ({ available: false, reason });

/** Asks the engine how precise a case of its last calculation is. Never fails. */
export async function fetchPrecisionReport(
  caseId: string,
  { token }: { token?: string | null },
  server = apiRoot(),
): Promise<PrecisionReportAnswer> {
  if (!token) return none('No calculation of this model is held by the engine.');
  const query = new URLSearchParams({ case: caseId, modelToken: token });
  // A rejected request becomes null here, so a failed connection ends as a reason and one case
  // can't reject the Promise.all in attachPrecisionReports.
  const reply = await askRoute(`precisionTable?${query}`, undefined, { server }).catch(() => null);
  if (!reply) return none('The engine could not be reached.');
  const { ok, status, answer } = reply;
  // A 404 that carries another reason falls through, so that its own messages can still be shown.
  if (status === 404 && (!answer || answer.reason === 'no_such_endpoint'))
    return none('This engine does not give precision reports yet.');
  if (answer?.precisionReport) return { precisionReport: stampReportCase(answer.precisionReport, caseId) };
  if (answer?.available === false) return none(answer.reason || 'No precision report for this case.');
  if (answer?.messages?.length) return none(answer.messages.join(' '));
  return none(
    ok
      ? 'The engine sent no precision report for this case.'
      : `The engine could not give the report (HTTP ${status}).`,
  );
}

/** The report with every entry marked as the case's, so that reports of several cases can be put together. */
export function stampReportCase(report: PrecisionReport, caseId: string): PrecisionReport {
  // The case comes after the spread and so replaces one that the entry already has; a list left
  // out becomes an empty one.
  const stamped = <Entry extends { case?: string }>(entries: Entry[] = []) =>
    entries.map((entry) => ({ ...entry, case: caseId }));
  return {
    ...report,
    reached: stamped(report.reached),
    rows: stamped(report.rows),
    offers: stamped(report.offers),
    taken: stamped(report.taken),
    summary: { ...report.summary, cases: stamped(report.summary?.cases) },
  };
}

/** The answers of a calculation with the report of each case that was calculated with particles. */
export async function attachPrecisionReports(
  results: CaseCalcResult[],
  token: string | null,
  server = apiRoot(),
): Promise<CaseCalcResult[]> {
  // The requests run side by side, and the results keep their order.
  return Promise.all(
    results.map(async (result) => {
      // A token retained with the result wins over the one passed for the whole run.
      const own = result.retained?.token ?? token;
      const isDrawn = result.engine === 'particle' || Object.keys(result.diagnostics ?? {}).length > 0;
      if (!isDrawn || !own) return result;
      const answer = await fetchPrecisionReport(result.id, { token: own }, server);
      return 'precisionReport' in answer ? { ...result, precisionReport: answer.precisionReport } : result;
    }),
  );
}
