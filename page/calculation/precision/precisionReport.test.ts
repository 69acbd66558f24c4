/*
 * Checks how precision reports are fetched, tied to their cases and turned into table rows, and
 * how a node's precision mark is kept in the settings. The network is replaced by a stubbed
 * `fetch`, so each fetching test first sets the answer through `answers`. The row tests skip
 * fetching: `caseReport` builds a report stamped with its case, and some merge several before
 * asking for rows.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { PrecisionReport } from '../../../common/document/resultTypes';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import { exactRouteRows, precisionBandRows } from '../offers/offerRows';
import { caseSummaryRow, engineWordsOr, reachedPrecisionWords } from '../offers/offerTexts';
import { mergedPrecisionReport } from '../offers/precisionOffers';
import { precisionMark, withPrecisionMark } from './precisionMarks';
import { attachPrecisionReports, fetchPrecisionReport, stampReportCase } from './precisionReport';

// Takes the stubbed `fetch` away again, so that an answer set for one test can't serve the next.
afterEach(() => vi.unstubAllGlobals());

/**
 * A string goes out as it is, which allows a body that is not JSON. The response is made anew for
 * each call because its body can be read only once.
 */
const answers = (status: number, body: unknown) =>
  vi.stubGlobal(
    'fetch',
    vi.fn(async () => new Response(typeof body === 'string' ? body : JSON.stringify(body), { status })),
  );

// Whatever goes wrong, the result is a reason to show and not an exception. The engine's own words
// are used where it sent suitable ones; the 404 rows show that a bare code like `no_such_endpoint`
// is replaced by a sentence.
test.each([
  [404, 'nothing here', 'This engine does not give precision reports yet.'],
  [404, { reason: 'no_such_endpoint' }, 'This engine does not give precision reports yet.'],
  [200, { available: false, reason: 'Not sampled.' }, 'Not sampled.'],
  [200, { available: false }, 'No precision report for this case.'],
  [500, { messages: ['One.', 'Two.'] }, 'One. Two.'],
  [200, {}, 'The engine sent no precision report for this case.'],
  [502, 'bad gateway', 'The engine could not give the report (HTTP 502).'],
])('status %i with %j gives a reason', async (status, body, reason) => {
  answers(status, body);
  expect(await fetchPrecisionReport('Base', { token: 't' }, '')).toEqual({ available: false, reason });
});

test('only cases calculated with particles get a report, and every entry names its case', async () => {
  // Carries the name of a different case on purpose: the stamp has to overwrite it with the case
  // that was asked for.
  const reached = [{ case: 'another', precision: 0.02 }];
  answers(200, { precisionReport: { reached, summary: { cases: [{ precision: 0.02 }] } } });
  const results = [
    { id: 'A & B', engine: 'particle', results: [] },
    { id: 'Late', engine: 'dd', results: [] },
  ] as CaseCalcResult[];
  // Without a token nothing can be asked, so the results come back unchanged and no request is
  // made.
  expect(await attachPrecisionReports(results, null, '')).toEqual(results);
  expect(fetch).not.toHaveBeenCalled();
  const [first, second] = await attachPrecisionReports(results, 't', '');
  // One call only, for the case calculated with particles. Its name holds spaces and an ampersand,
  // which must be encoded to stay within one parameter.
  expect(vi.mocked(fetch).mock.calls.map(([url]) => url)).toEqual([
    '/public/v1/precisionTable?case=A+%26+B&modelToken=t',
  ]);
  expect(first.precisionReport).toMatchObject({
    reached: [{ case: 'A & B' }],
    offers: [],
    summary: { cases: [{ case: 'A & B', precision: 0.02 }] },
  });
  // The very same object, not a copy: a case without a report passes through untouched.
  expect(second).toBe(results[1]);
});

/**
 * `changes` may replace the default summary too. The stamp comes last, so it also reaches entries
 * given there.
 */
const caseReport = (id: string, changes: Partial<PrecisionReport>) =>
  stampReportCase({ summary: { cases: [{ precision: 0.03 }] }, ...changes }, id);

test('a level of precision is reached, costs something, or is out of reach', () => {
  const memory = { maxFeasibleParticles: 50_000 };
  // The price is the sum of its parts, 500 ms for the exact routes and 1,500 ms for the climb,
  // against 9 s of sampling alone.
  const open = { ms: 2000, exactMs: 500, climbMs: 1500, samplingAloneMs: 9000 };
  const report = mergedPrecisionReport([
    caseReport('Base', {
      reached: [{ memory }],
      rows: [
        { band: 5, reached: true },
        { band: 2, particles: 20_000, ...open },
        { band: 1, particles: 80_000, ...open },
      ],
    }),
    caseReport('Late', {
      reached: [{ memory }],
      rows: [
        { band: 1, reached: true },
        { band: 2, reached: true },
        { band: 5, reached: true },
      ],
    }),
  ])!;
  // `Late` lists its bands in another order than `Base`, so rows have to be matched by band and
  // not by position. ±1% needs 80,000 particles in `Base` but only 50,000 fit, and that makes it
  // unreachable although `Late` has it already.
  const rows = precisionBandRows(report, 0.05);
  expect(rows).toEqual([
    {
      level: '±5%',
      reached: true,
      time: 'Reached in every case',
      footing: 'asked for ±5%; Base ±3%, Late ±3%',
    },
    {
      level: '±2%',
      reached: false,
      time: 'Costs about 2 s more: exact 0.5 s + sampling 1.5 s',
      footing:
        'saves sampling that would need ~9 s (20,000 particles) for the same precision · already reached in Late',
      offerKey: 'band:2',
      take: 'Take ±2%',
    },
    {
      level: '±1%',
      reached: false,
      time: "Not reachable within this engine's memory",
      footing: 'Base needs ~80,000 particles; the run can use ~50,000',
    },
  ]);
  // A figure that lasts at 1.2% can't be brought to 1%, so the row explains this and offers
  // nothing to take.
  const [behindRun] = precisionBandRows(caseReport('Base', { rows: [{ band: 1, lasting: 0.012 }] }));
  expect(behindRun.take).toBeUndefined();
  expect(behindRun.footing).toContain('stay at ±1.2%');
});

test('routes are named by their nodes, and the log words of the engine stay out of sight', () => {
  const nameOf = (id: string) => id.toUpperCase();
  const exact = { kind: 'exact' as const, value: 0.01 };
  const route = { key: 'r', network: 'n', nodes: ['a', 'b'] };
  // The route has no `priceMs`, and the row must say that the price is unknown and not show it as
  // zero.
  const report = caseReport('Base', {
    offers: [{ ...route, precision: exact, samplingEquivalent: { particles: 4000 } }],
  });
  expect(exactRouteRows(report, nameOf)).toMatchObject([
    {
      time: 'A and B exact (within ±1%), Base',
      footing: 'Price not known · sampling alone would need 4,000 particles for the same precision',
    },
  ]);
  // The first route carries words from the engine's log. The summary must be built from the times
  // instead, and the second route shows the text for a request that failed.
  const taken = caseReport('Base', {
    taken: [
      { ...route, words: 'Gate declined by E12', priceMs: 1200, tMatchMs: 40_000 },
      { ...route, exact: false },
    ],
  });
  expect(caseSummaryRow(taken, 'Base', nameOf)).toEqual({
    taken: ['A, B made exact: exact in 1.2 s, against 40 s of sampling'],
    notMade: ['A, B could not be made exact at your request, so it stays sampled'],
  });
  expect(engineWordsOr(' The items were solved. ', 'x')).toBe('The items were solved.');
  // The ±3% comes from the default summary in `caseReport`.
  expect(reachedPrecisionWords(taken, 'Base', true)).toBe(
    '9 in 10 figures and every Must-meet node within ±3%',
  );
});

test('a node has one mark, and the last one taken away leaves nothing behind', () => {
  const node = { network: 'n', node: 'a' };
  const left = withPrecisionMark({ count: 500 }, node, 'ignore');
  // Setting a mark removes the node from the other list, and a list that becomes empty loses its
  // key. That is why `ignoredNodes` is absent below, while the unrelated `count` stays.
  const must = withPrecisionMark(left, node, 'must');
  expect(must).toEqual({ count: 500, requiredNodes: [node] });
  expect(precisionMark(must, node)).toBe('must');
  expect(withPrecisionMark(must, node, 'none')).toEqual({ count: 500 });
});
