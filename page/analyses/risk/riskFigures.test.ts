/*
 * Checks the tail figures from stored result to shown text: deriving them, reading them at a
 * level, choosing nodes and engines, naming nodes and drawing the chart's marker. Most tests share
 * one model, in which case A is discretised and has results while case B is on particles and has
 * none. Expected numbers mostly follow from a law that is even on 0 to 10, so they can be worked
 * out by hand.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { binsQuantile, marginalBins } from '../../../common/results/marginalBins';
import type { RiskNodeFigures } from '../../../common/routes/riskReportTypes';
import { forgetModelToken, rememberModelToken } from '../../engine/client/modelToken';
import { answeringEngine } from '../../engine/client/testing/realEngine';
import { resolveParticleScope, WHOLE_MODEL } from '../particles/particleScope';
import { ddRiskFigures, storedMarginal } from './ddRiskFigures';
import { figuresAtLevel } from './levelFigures';
import { riskEligibleNodes } from './riskEligibleNodes';
import { riskValueAt } from './riskLevels';
import { riskNodeLabel, riskNodesOf } from './riskNodes';
import { readRiskFigures } from './riskRead';
import { storedRiskCases } from './riskReport';
import { fewBeyondNote, formatCursorValue, formatRiskFigure } from './riskTexts';
import { isHeldValue, tailCursor } from './TailChart';

/** Even on 0 to 10. */
const EVEN = [{ label: '0 - 10', value: 1 }];
/**
 * All nodes share one name, so labels cannot rely on it. The overrides are spread last and so
 * replace the type or the states.
 */
const numeric = (id: string, more: object = {}) => ({
  id,
  name: 'Loss',
  configuration: { type: 'ContinuousInterval', states: ['0 - 5', '5 - 10'], ...more },
});
const result = (node: string, resultValues: object[]) => ({ network: 'plant', node, resultValues });
/**
 * The id 'loss' occurs in both networks, but only the plant has a result for it. In case A a
 * lookup for the site therefore falls back to the plant's result, as the only one with that id.
 */
const model = {
  id: 'm',
  networks: [
    {
      id: 'plant',
      name: 'Plant',
      links: [],
      nodes: [
        numeric('loss'),
        numeric('fixed'),
        numeric('one', { states: ['1'] }),
        numeric('fed', { states: ['1'], input: true }),
        numeric('seen'),
        numeric('type', { type: 'Labelled' }),
      ],
    },
    { id: 'site', name: 'Site', links: [], nodes: [numeric('loss')] },
  ],
  dataSets: [
    {
      id: 'A',
      engine: 'dd',
      observations: [{ node: 'seen', network: 'plant', entries: [{ value: 3 }] }],
      results: [result('loss', EVEN), result('fixed', [{ label: '4', value: 1 }])],
    },
    { id: 'B', engine: 'particle', observations: [], results: [] },
  ],
} as unknown as Model;
const loss = { node: 'loss', network: 'plant' };

afterEach(() => {
  vi.unstubAllGlobals();
  forgetModelToken();
});

test('tails of a discretised result', () => {
  const [figures] = ddRiskFigures(model, 'A', [loss, { node: 'loss', network: 'site' }]);
  expect(figures).toMatchObject({ mean: 5, median: 5, min: 0, max: 10, n: 0 });
  // On an even law from 0 to 10 the 99.5% value is 9.95, and the mean beyond 90% is the middle of
  // 9 and 10.
  expect(figures.var!['99.5']).toBeCloseTo(9.95);
  expect(figures.cvar!['90']).toBeCloseTo(9.5);
  expect(figures.exceedance![0]).toEqual([0, 1]);
  expect(figures.exceedance!.at(-1)).toEqual([10, 0]);
  // A level between those stored is read from the grid, without the engine.
  const atLevel = figuresAtLevel(figures, { engine: 'dd' }, { level: 97.5, display: 'se' });
  // 97.5 is neither a stored level nor a grid point, so the value is interpolated between 97 and
  // 98, and the tail mean is the middle of 9.75 and 10.
  expect([atLevel.var.value, atLevel.cvar.value]).toEqual([expect.closeTo(9.75), expect.closeTo(9.875)]);
});

test('a sampled figure shows its error at the levels that have one', () => {
  // The percentile is off by 1e-11 on purpose: riskValueAt must still match it to 97.5, where its
  // slack is about 1e-7.
  const node: RiskNodeFigures = {
    node: 'loss',
    var: { '95': 7 },
    varSe: { '95': 1 },
    percentiles: [[97.5 + 1e-11, 8]],
  };
  const at = (level: number, exact = false) =>
    figuresAtLevel({ ...node, exact }, { engine: 'tpx' }, { level, display: 'interval' }).var;
  // The standard error of 1 becomes a half-width of 1.645 when errors are shown as intervals.
  expect(at(95)).toEqual({ value: 7, error: 1.645 });
  expect(at(95, true).error).toBeUndefined();
  expect(at(97.5)).toEqual({ value: 8, error: undefined });
  expect(riskValueAt(node, 60)).toBeUndefined();
  // Each percentile equals its own value, so the tail beyond 95 runs evenly to 100 and its mean is
  // 97.5.
  const percentiles: [number, number][] = [0, 95, 100].map((percent) => [percent, percent]);
  const cvarAt95 = (more: object) =>
    figuresAtLevel({ ...node, percentiles, ...more }, {}, { level: 95, display: 'se' }).cvar.value;
  // A stored null says that the mean is not finite, so the percentiles must not fill it in; only
  // an undefined figure is read from them.
  expect([cvarAt95({}), cvarAt95({ cvar: { '95': null } })]).toEqual([expect.closeTo(97.5), undefined]);
  const fill = { var: 5, cvar: 'no finite mean' };
  // Nothing stored reaches level 60, so the fill is used: its number becomes the value and its
  // string the text.
  expect(figuresAtLevel(node, {}, { level: 60, display: 'se', fill })).toMatchObject({
    var: { value: 5 },
    cvar: { text: 'no finite mean' },
  });
});

// The source network feeds a network over time, so its figures come from the stored result and no
// request is sent. The case still counts as 'tpx', because that result rests on particles.
test('figures that rest on draws of another run have their error, and the name of its engine', async () => {
  const source = { ...model.networks[0], id: 'source' };
  const run = { id: 'run', name: 'Run', kind: 'dynamic', dbn: { horizon: 1 }, links: [] };
  const input = { ...numeric('x'), timeRole: 'input', perStepLink: true };
  const percentileSamplingErrors = { 5: 1, 95: 1, '99.99': 5 };
  const drawn = {
    ...result('loss', EVEN),
    network: 'source',
    summaryStatistics: { percentileSamplingErrors },
  };
  const together = {
    ...model,
    settings: { engine: 'particle' },
    networks: [source, { ...run, nodes: [input] }],
    links: [{ sourceNetwork: 'source', sourceNode: 'loss', targetNetwork: 'run', targetNode: 'x', step: 1 }],
    dataSets: [
      {
        ...{ id: 'A', engine: 'particle', observations: [], results: [drawn] },
        diagnostics: { source: { particles: 1000, ess: 90 } },
      },
    ],
  } as unknown as Model;
  const asked = { nodes: [{ node: 'loss', network: 'source' }], caseIds: ['A'] };
  const request = { model: together, signal: new AbortController().signal, calcId: 'c' };
  const { engine, report } = await readRiskFigures(request, asked);
  expect([engine, report.cases[0].engine]).toEqual(['tpx', 'tpx']);
  const [figures] = report.cases[0].nodes;
  const { error } = figuresAtLevel(figures, report.cases[0], { level: 95, display: 'interval' }).var;
  // The stored error is turned into a half-width and divided by INTERVAL_Z, which the interval
  // display multiplies back. The error of 1 thus shows as the half-width for few runs, 2.353 and
  // not 1.645.
  expect(error).toBeCloseTo(2.353, 3);
  // The errors rise from 1 at 95 to 5 at 99.99, and the tail mean averages them over places beyond
  // 95, so its error must be the larger.
  expect(figures.cvarSe!['95']).toBeGreaterThan(figures.varSe!['95']!);
  // The count beyond the level comes from the effective sample size, 90 × 0.01 = 0.9, shown as 1,
  // while the total named is the particle count.
  expect(fewBeyondNote(report.cases, 99)).toContain('lies only 1 of 1,000 particles');
});

test('only what varies in a chosen case has a tail', () => {
  const scope = resolveParticleScope(model, true, WHOLE_MODEL);
  const { eligible, notShown } = riskEligibleNodes(model, scope, ['A']);
  // 'fed' has a single state but is an input, and without a result it is taken to vary. The
  // labelled node appears in neither list.
  expect(eligible.map(({ n, netId }) => `${netId} ${n.id}`)).toEqual([
    'plant loss',
    'plant fed',
    'site loss',
  ]);
  // 'fixed' has one value as its result, 'seen' is observed in the case, and 'one' is ruled out
  // before any case is looked at.
  expect(notShown.map(({ n, reason }) => [n.id, reason.slice(0, 13)])).toEqual([
    ['fixed', 'fixed or sing'],
    ['one', 'is a constant'],
    ['seen', 'fixed or sing'],
  ]);
  // In the other case both may vary.
  expect(riskEligibleNodes(model, scope, ['A', 'B']).notShown.map(({ n }) => n.id)).toEqual(['one']);
});

test('each case is read from its own engine', async () => {
  rememberModelToken('', '{}', 'token', 'm');
  const reportSummary = { networksNotCalculated: ['site'], nodesSkippedDiscrete: ['Type'] };
  const answer = { nodes: [loss], reportSummary };
  const requests = answeringEngine({ 'tools/risk': () => ({ status: 'success', results: answer }) });
  const run = { model, signal: new AbortController().signal, calcId: 'c' };
  const read = await readRiskFigures(run, { nodes: [loss], caseIds: ['A', 'B'] });
  // Only case B asks the engine; case A is read from its stored result.
  expect(requests).toHaveLength(1);
  expect(read).toMatchObject({ engine: 'tpx', isNetworkMissing: true, report: { engine: 'mixed' } });
  expect(read.report.cases.map(({ caseId, engine }) => [caseId, engine])).toEqual([
    ['A', 'dd'],
    ['B', 'tpx'],
  ]);
  // The engine's stub answers with this same object, so emptying it changes the next answer. With
  // no figures in any case, the read fails with the notes on left-out nodes.
  answer.nodes = [];
  await expect(readRiskFigures(run, { nodes: [loss], caseIds: ['B'] })).rejects.toThrow(
    'Not on a numeric scale, so it has no tail figures: Type.',
  );
});

test('nodes of one name are told apart, also in the answer for a single case', () => {
  // The older form without a case list is put under the case id passed in.
  const cases = storedRiskCases({ nodes: [loss, { ...loss, network: 'site' }, { node: 'other' }] }, 'A');
  expect(cases[0].caseId).toBe('A');
  // Passing the cases twice shows that repeated nodes merge by key. Two nodes share the label
  // 'loss' and get their network added; 'other' is unique and does not.
  const nodes = riskNodesOf([...cases, ...cases], (id) => id.toUpperCase());
  expect([...nodes.values()].map(riskNodeLabel)).toEqual(['loss · PLANT', 'loss · SITE', 'other']);
  expect(storedRiskCases({ cases: [{ caseId: 'A', nodes: [] }] }, 'A')).toEqual([]);
});

test('what a tail chart reads', () => {
  const bins = marginalBins(EVEN)!;
  expect(tailCursor({ bins, pct: 90 })).toEqual({ value: 9, text: '9' });
  // Of a count, or of a loss that often is 0, the tail begins within the value.
  const counts = marginalBins([{ label: '3', value: 1 }], true)!;
  const mostlyNone = marginalBins([{ label: '0', value: 0.98 }, ...EVEN])!;
  // 9 lies inside a range, which holds no probability at a single value, whereas the count 3 and
  // the loss of 0 do.
  expect([isHeldValue(bins, 9), isHeldValue(counts, 3), isHeldValue(mostlyNone, 0)]).toEqual([
    false,
    true,
    true,
  ]);
  const statistics = { percentiles: { 5: 1, 95: 8 } };
  // The statistics end at 95, so level 99 gets the last value only as a bound, and the text says
  // so.
  expect(tailCursor({ bins, statistics, pct: 99 })).toEqual({ value: 8, text: 'beyond P95' });
  expect([0.00001234, 123456, 2_000_000].map(formatRiskFigure)).toEqual(['1.23e-5', '123460', '2.00e+6']);
  expect([0.005, 1.23456, Number.NaN].map(formatCursorValue)).toEqual(['5.00e-3', '1.235', '—']);
});

test('the figures alone tell the distribution that they were read from', () => {
  const { vmin, vmax, ...marginal } = storedMarginal({
    ...{ node: 'x', min: -3, max: 12 },
    percentiles: [5, 50, 95].map((percent, i) => [percent, [-1, 4, 9][i]]),
  })!;
  expect([vmin, vmax]).toEqual([-3, 12]);
  // Half of the mass lies below 4, made up of 0.05 from -3 to -1 and 0.45 from -1 to 4.
  expect(binsQuantile({ ...marginal, vmin, vmax }, 50)).toBeCloseTo(4, 9);
  expect(storedMarginal({ node: 'x' })).toBeNull();
  // A loss that is 0 in most years.
  const { bins } = storedMarginal({
    node: 'x',
    min: 0,
    max: 12,
    percentiles: [
      [5, 0],
      [50, 0],
      [95, 9],
    ],
  })!;
  // The 5% entry equals both neighbours and is dropped, so 0% to 50% becomes one point at 0 with
  // mass 0.5. The rest is 0.45 up to 9 and 0.05 up to 12.
  expect(bins.map(({ lo, hi, mass, point }) => [lo, hi, mass, point])).toEqual([
    [0, 0, 0.5, true],
    [0, 9, expect.closeTo(0.45, 9), false],
    [9, 12, expect.closeTo(0.05, 9), false],
  ]);
});
