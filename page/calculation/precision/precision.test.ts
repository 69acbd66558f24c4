/*
 * Checks the texts and figures that tell a reader how precise a case's results are, from single
 * errors in words to run summaries, a spreadsheet export and offers of exact routes. Many of the
 * tests build a small model through `calculated`, with one network `n` and one case `Base`, then
 * compare whole sentences. The expected wording is therefore part of what is checked, and a
 * changed text in the code needs the same change here. The offer tests start from a hand-made
 * report per case and merge two of them first.
 */
import { expect, test } from 'vitest';
import type { Case, Model, Node } from '../../../common/document/documentTypes';
import type {
  NetworkDiagnostics,
  PrecisionReport,
  SummaryStatistics,
} from '../../../common/document/resultTypes';
import { wilsonUpperBound } from '../../engine/figures/unreachedStates';
import { offerLineText, takenRoutesText, wholeModelOffer } from '../offers/offerTexts';
import { mergedPrecisionReport, offerToRunRequest, runRequestForOffer } from '../offers/precisionOffers';
import { exactErrorText } from './figureErrorTexts';
import { particleDiagnosticsTsv } from './particleDiagnosticsTsv';
import { climbText, precisionAnalysis, precisionStatusLine } from './precisionAnalysis';
import { nameList, preciseDuration } from './precisionWords';
import { lastAccuracyRun, precisionStaleNote, precisionStatusWords, runSummaryLine } from './runSummary';

/**
 * The name is the id in capitals, so an expected text shows whether a name or an id was printed.
 */
const nodeOf = (id: string): Node => ({
  id,
  name: id.toUpperCase(),
  configuration: { type: 'ContinuousInterval' },
});

/**
 * Builds a model and its case from figures by node id. The returned `dataSet` is the very object
 * inside `model.dataSets`, so a test that changes one changes both. Entries in `diagnostics`
 * replace the defaults, whose equal `particles` and `ess` keep the evidence-weight explanation out
 * unless a test asks for it.
 */
function calculated(figures: Record<string, SummaryStatistics>, diagnostics: NetworkDiagnostics = {}) {
  const dataSet: Case = {
    id: 'Base',
    engine: 'particle',
    observations: [],
    results: Object.entries(figures).map(([node, summaryStatistics]) => ({
      network: 'n',
      node,
      resultValues: [{ label: 'a', value: 0.9 }],
      summaryStatistics,
    })),
    diagnostics: { n: { particles: 1000, ess: 1000, replicates: 4, accuracy: 'fixed', ...diagnostics } },
  };
  const nodes = Object.keys(figures).map(nodeOf);
  const model: Model = { id: 'm', networks: [{ id: 'n', name: 'N', nodes, links: [] }], dataSets: [dataSet] };
  return { model, dataSet };
}

// Rounding has to carry over: 119.7 s is 2 min, not 1 min 60 s. A part that is zero is dropped,
// and below a minute one decimal stays.
test.each([
  [119_700, '2 min'],
  [61_000, '1 min 1 s'],
  [62 * 60_000, '1 h 2 min'],
  [234, '0.2 s'],
  [12_345, '12.3 s'],
])('%d ms take %s', (ms, text) => {
  expect(preciseDuration(ms)).toBe(text);
});

test('long lists of names are cut', () => {
  const names = ['a', 'b', 'c', 'd', 'e'];
  expect([1, 2, 3, 5].map((count) => nameList(names.slice(0, count)))).toEqual([
    'a',
    'a and b',
    'a, b and c',
    'a, b, c and 2 more',
  ]);
});

/**
 * With the defaults the error is measured against 10, the larger of mean and deviation. Four
 * replicates widen an error by about 2.353, so an error of 1 gives a relative half-width of about
 * 0.235.
 */
const mean = (error: number, value = 10, standardDeviation = 1): SummaryStatistics => ({
  mean: value,
  standardDeviation,
  particleSamplingError: error,
});

// `fine` comes to about 0.0024 and falls in the first band. `wide` comes to 0.235 and `zero` to
// 0.118, measured against its deviation of 1, so both pass 0.1 into the last band. The other three
// are not weighed: one is observed, one ignored, one has no sampling error.
test('figures are weighed by their interval against their own size', () => {
  const { model, dataSet } = calculated({
    fine: mean(0.01),
    wide: mean(1),
    zero: mean(0.05, 0.001),
    seen: mean(5),
    left: mean(5),
    exact: { mean: 3, exact: true },
  });
  // The observation names no network, so it has to match the node through the key with an empty
  // network.
  dataSet.observations.push({ node: 'seen', entries: [{ value: 1 }] });
  const ignored = [{ network: 'n', node: 'left' }];
  const analysis = precisionAnalysis(model, dataSet, { target: 0.05, ignored });
  expect(analysis.nodesConsidered).toBe(3);
  expect(analysis.offenders.map(({ nodeId, why }) => [nodeId, why])).toEqual([
    ['wide', ''],
    ['zero', 'mean near zero: error measured against the SD'],
  ]);
  expect(analysis.achieved.bands).toEqual([1, 0, 0, 0, 2]);
  expect(precisionStatusLine(analysis, 0.05, 4000)).toBe(
    'Precision ±5% as requested on 0 of 1 network · 1,000 particles · 2 of 3 nodes wider than ±5%.',
  );
  // After a plain calculation too, what counts as wide is named.
  expect(precisionStatusLine(analysis, 0, 4000)).toMatch(/· 2 of 3 nodes wider than ±5%\.$/);
  // With a target of 0 no positive width is within it, so even `fine` becomes an offender.
  const toMaximum = precisionAnalysis(model, dataSet, { target: 0, ignored });
  expect(toMaximum.offenders).toHaveLength(3);
  expect(precisionStatusLine(toMaximum, 0, 4000)).toMatch(
    /3 of 3 nodes still wider than their own spread\.$/,
  );
  expect(precisionAnalysis(model, null, { target: 0 }).achieved.bands).toEqual([0, 0, 0, 0, 0]);
});

test('states that no particle reached are listed apart, unless the run was for them', () => {
  const unresolvedState = { state: 'rare', particles: 1000, bound: 0.0038 };
  // The figure has neither a mean nor a relative error. It is weighed as a node of states, counts
  // as within the target and enters no band.
  const { model, dataSet } = calculated({ s: { unresolvedState } });
  const plain = precisionAnalysis(model, dataSet, { target: 0.05 });
  expect(plain).toMatchObject({ nodesConsidered: 1, offenders: [], networks: [{ nodes: 1, within: 1 }] });
  expect(plain.unresolved).toMatchObject([{ state: 'rare', bound: 0.0038 }]);
  expect(plain.achieved.bands).toEqual([0, 0, 0, 0, 0]);
  // The sharpened reference names no state, so it matches whichever state of the node was not
  // reached. The state then moves from `unresolved` to the offenders.
  const sharpened = precisionAnalysis(model, dataSet, {
    target: 0.05,
    sharpened: { network: 'n', node: 's' },
  });
  expect(sharpened.offenders).toMatchObject([{ rel: Number.POSITIVE_INFINITY, unresolved: true }]);
  expect(sharpened.unresolved).toEqual([]);
});

test('few effective particles explain a wide figure, and a reached target counts at the ceiling', () => {
  // 50 effective particles are under a tenth of 1,000, which brings in the evidence reason. The
  // network stopped at its ceiling, but its `relCi` equals the target, and that counts as met.
  const { model, dataSet } = calculated({ a: mean(1) }, { ess: 50, accuracy: 'ceiling', relCi: 0.05 });
  const analysis = precisionAnalysis(model, dataSet, { target: 0.05 });
  expect(analysis).toMatchObject({ met: 1, ceiling: 0 });
  expect(analysis.offenders[0].why).toBe('evidence weight: about 50 effective of 1,000 particles');
});

test('errors in words', () => {
  // No hit in 1,000 still leaves room for a probability of about 0.0038. With no particles at all
  // there is no bound, hence NaN below.
  expect(wilsonUpperBound(0, 1000)).toBeCloseTo(0.003827, 6);
  expect(wilsonUpperBound(0.5, 0)).toBeNaN();
  expect(exactErrorText(1e-13, 1)).toBe('exact - closed form');
  // 0.00034 is about 1/29 of 0.01, and both numbers are told rounded: ±0.0003 and 1/30.
  expect(exactErrorText(3.4e-4, 0.01)).toBe(
    'exact - numerical error at most ±0.0003 (about 1/30 of the sampling error at 1,000 particles)',
  );
  expect(exactErrorText(2.5e-8)).toBe('exact - numerical error at most ±3e-8');
  expect(precisionStatusWords({ accuracy: 'met', relCi: 0.034, targetSe: 0.05 })).toBe(
    'as requested (3.4% within 5.0%)',
  );
});

/**
 * The steps are 1.5 and 2.67 times the count before, which the summary line gives as 1.5–2.7×.
 */
const attempts = [1000, 1500, 4000].map((particles, i) => ({ particles, relCi: [0.2, 0.11, 0.05][i] }));

test('the last run in a line: how it climbed, or that there was nothing to sample', () => {
  const { model, dataSet } = calculated({ a: mean(1) }, { particles: 4000, attempts });
  const run = { at: 0, dataSetId: 'Base', target: 0.05, max: 16_000, elapsedMs: 1200, seed: 7 };
  expect(runSummaryLine(model, run)).toBe(
    'Run to precision ±5% · 1 case · 4,000 particles · 1.2 s · started at 1,000, raised 1.5–2.7× per attempt until ±5% was reached · maximum 16,000 · seed 7',
  );
  // The last attempt stands at 5%, short of 1%, so the climb is told to end at a count and not at
  // a precision.
  expect(runSummaryLine(model, { ...run, target: 0.01 })).toContain('2.7× per attempt until 4,000 · maximum');
  expect(climbText(dataSet)).toBe("1,000 → 1,500 → 4,000: worst network's p90 node 20% → 11% → 5.0%");
  // Without a sampled figure the line names no particle count, although the default diagnostics
  // still hold 1,000.
  const exact = calculated({ a: { mean: 1, exact: true } });
  expect(runSummaryLine(exact.model, { ...run, plain: true })).toBe(
    'Calculate · 1 case · every figure exact, no sampling error · 1.2 s',
  );
});

test('a run that the page did not see is told from the history, but never a discretised one', () => {
  const { model } = calculated({ a: mean(1) });
  const record = { at: '2026-03-01T10:00:00.000Z', source: 'user', particles: 2000, ms: 5 };
  // Only the engine differs between this record and the next, so the engine alone decides whether
  // the history counts as a run with particles.
  expect(lastAccuracyRun({ ...model, runHistory: [{ ...record, engine: 'dd' }] }, null)).toBeNull();
  expect(lastAccuracyRun({ ...model, runHistory: [{ ...record, engine: 'particle' }] }, null)).toMatchObject({
    plain: true,
    max: 2000,
    dataSetId: 'Base',
  });
  const failure = { at: 50_000, reason: 'was cancelled' };
  // The note appears only if the failure is not older than the results shown: one millisecond
  // later and it is gone. The clock times are matched by pattern, since they depend on the local
  // time zone.
  expect(precisionStaleNote(50_001, failure)).toBeUndefined();
  expect(precisionStaleNote(50_000, failure)).toMatch(
    /^From the run at \d\d:\d\d; the latest run \(\d\d:\d\d\) was cancelled\.$/,
  );
});

test('diagnostics for a spreadsheet', () => {
  const { model, dataSet } = calculated(
    { a: mean(0.1), b: { mean: 2, exact: true } },
    { logEvidence: -1.234 },
  );
  const lines = particleDiagnosticsTsv(model, dataSet, 'n').split('\n');
  expect(lines.slice(0, 4)).toEqual([
    'Network\tN',
    'Engine\tTRAVEX',
    'Case\tBase',
    'Evidence log-density\t-1.23',
  ]);
  // Numbers go out unrounded, floating-point tail included, so that a spreadsheet can go on
  // calculating with them. An exact node says so in both error columns, and its unknown deviation
  // stays an empty cell.
  expect(lines.slice(-3)).toEqual([
    'Node\tMean\t± sampling error\t± 90% interval\tStd dev',
    'A\t10\t0.1\t0.23530000000000004\t1',
    'B\t2\texact\texact\t',
  ]);
  const blank = { ...dataSet, engine: undefined, diagnostics: {} };
  expect(particleDiagnosticsTsv(model, blank, 'n')).toMatch(/\n\tNo results — calculate the case first\.$/);
});

/**
 * A report for one case: three of its eight sampled nodes can be made exact for 600 ms, where
 * sampling would take 20 s. The band row needs 20,000 particles, below the 50,000 that fit.
 */
const report = (caseId: string): PrecisionReport => ({
  reached: [{ case: caseId, sampledNodes: 8, memory: { maxFeasibleParticles: 50_000 } }],
  rows: [{ case: caseId, band: 5, particles: 20_000, exactMs: 10 }],
  offers: [
    {
      ...{ case: caseId, key: 'grid', network: 'n', nodes: ['a', 'b', 'c'], priceMs: 600 },
      precision: { kind: 'exact', value: 0.01 },
      samplingEquivalent: { ms: 20_000, particles: 90_000 },
    },
  ],
  summary: { total: { ms: 600 } },
});

test('the exact routes of all cases are one offer, and taking it goes on from the last run', () => {
  // Both cases offer the same three nodes, so times add up (2 × 600 ms, 2 × 20 s) while the nodes
  // are counted once, which leaves 8 − 3 = 5 sampled.
  const merged = mergedPrecisionReport([report('1'), report('2')])!;
  expect(offerLineText(wholeModelOffer(merged)!, 4000)).toBe(
    'Make 3 nodes exact (1.2 s; sampling them to the same precision would need ~40 s). The other 5 stay at 4,000 particles.',
  );
  const last = { refine: { startCount: 2000, target: 0.05 } };
  // The target of the last run is kept, but its start count of 2,000 gives way to the 8,000 passed
  // in.
  expect(runRequestForOffer(last, offerToRunRequest(merged, 'all')!, 1000, 8000)).toEqual({
    refine: { startCount: 8000, target: 0.05 },
    takeOffered: true,
  });
  expect(offerToRunRequest(merged, 'band:5')).toMatchObject({
    value: 0.05,
    maxParticles: 30_000,
    takeAll: true,
  });
  // One case needing more than its 50,000 feasible particles is enough to withdraw the band for
  // all. This changes `merged` in place, so it has to come after the check that the band can be
  // run.
  merged.rows![1].particles = 60_000;
  expect(offerToRunRequest(merged, 'band:5')).toBeNull();
  expect(offerToRunRequest(merged, 'gone')).toBeNull();

  // The route exists in one of the two cases only, which is the (1) in the text. The identity
  // function leaves ids as names.
  const taken = [{ case: '1', key: 'grid', network: 'n', nodes: ['a', 'b'], exact: false }];
  expect(takenRoutesText({ ...merged, taken }, (id) => id)).toBe(
    'No route was made exact. 1 route could not be built: a, b (1), so it stays sampled. In each case 8 nodes stay sampled.',
  );
});
