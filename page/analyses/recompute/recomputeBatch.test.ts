/*
 * Recomputes stale analyses with the test engine and checks which get new data, which keep the
 * old, and what the closing notice says. Most tests load a small rain, wind and cost model into
 * the shared store, call `recomputeStaleAnalyses` and read the store again. One calls
 * `recomputeAnalyses` directly with its own callbacks, to see which cases are calculated and which
 * results are handed over. The others cover a cancel, an edit during the run, a learned network
 * and a network with an error.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Network, Node } from '../../../common/document/documentTypes';
import type { LearningConstruct } from '../../../common/document/learningTypes';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { networkUncalculated } from '../../engine/constructs/learningNetworks';
import { parseModelText } from '../../model/document/readModelText';
import { analysisNeedsRecompute } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import type { RiskReport } from '../risk/riskReport';
import type { SensitivityData } from '../sensitivity/sensitivityTypes';
import { recomputeAnalyses, recomputeStaleAnalyses } from './recomputeBatch';
import { cancelRecomputeAll } from './recomputeCancel';

/**
 * The getter itself, so each `store()` reads the current state; a state kept in a variable would
 * miss later changes.
 */
const store = useModelStore.getState;

engineForTests();

const numeric = (id: string, expression: string) => ({
  ...{ id, name: id },
  configuration: {
    ...{ type: 'ContinuousInterval', simulated: true },
    table: { type: 'Expression', expressions: [expression] },
  },
});
const ref = (node: string) => ({ node, network: 'site' });
/**
 * Marks data that no recompute has touched: an analysis still equal to this was skipped, failed or
 * cancelled.
 */
const OLD = { note: 'old' };
/**
 * Stale from the start, as its fingerprint is that of another network. `more` is spread last, so a
 * test can replace the engine, the scope or the time of computing.
 */
const analysis = (id: string, kind: string, settings: object, more: object = {}) => ({
  ...{ id, kind, title: id, settings: { dataSetId: 'open', ...settings }, engine: 'tpx', data: OLD },
  scope: { networkId: 'site', dataSetId: 'open' },
  // Computed from a network that was another one then.
  ...{ computedAt: '2026-01-01T00:00:00.000Z', provenance: { fp: { site: 'other' }, obs: {} } },
  ...more,
});
const pair = { nodes: [ref('rain'), ref('cost')] };
/**
 * Names a node that the model lacks. The sweep is expected to go on without it, unlike the pair of
 * 'gone' below, which fails.
 */
const sweep = {
  ...{ targetNode: 'cost', targetNetwork: 'site', sensitivityNodes: ['rain', 'wind', 'removed'] },
  reportSettings: { percentiles: [5, 95] },
};

function open(analyses: object[]) {
  // The means are easy to follow: cost is 10 + 6 = 16, or 14 + 6 = 20 in the case 'wet', where the
  // rain is observed as 14.
  const nodes = [
    numeric('rain', 'Normal(10, 4)'),
    numeric('wind', 'Normal(6, 1)'),
    numeric('cost', 'rain + wind'),
  ];
  const links = ['rain', 'wind'].map((parent) => ({ parent, child: 'cost' }));
  const dataSets = [
    { id: 'open', observations: [], results: [] },
    { id: 'wet', observations: [{ ...ref('rain'), entries: [{ value: 14, weight: 1 }] }], results: [] },
  ];
  const settings = { particle: { count: 500 } };
  const model = {
    id: 'm',
    networks: [{ id: 'site', name: 'Site', nodes, links }],
    dataSets,
    settings,
    analyses,
  };
  // Goes through JSON and the reader, so the model has the form that one read from text would
  // have.
  store().setModel(parseModelText(JSON.stringify(model)), {});
}

const stored = (id: string) => store().model.analyses!.find((each) => each.id === id) as Analysis;
const notice = () => store().appDialog;

// Of the nine analyses five succeed and two fail. The locked one and the one that was never
// computed are not attempted, so they appear in neither count.
test('analyses that are out of date are computed anew from what they store, in all their cases', async () => {
  open([
    analysis('matrix', 'dependency', { selNodes: [ref('rain'), ref('cost')] }),
    analysis('drivers', 'sensitivity', { ...sweep, selCases: ['open', 'wet'] }),
    analysis('all drivers', 'sensitivity', { ...sweep, sensitivityNodes: ['rain'], mode: 'auto' }),
    analysis('plain drivers', 'sensitivity', sweep, { engine: 'dd' }),
    analysis('tails', 'risk', { selNodes: [ref('cost')], selCases: ['open', 'wet'] }, { engine: 'dd' }),
    analysis('gone', 'bivariate', { nodes: [ref('rain'), ref('removed')] }),
    analysis('known target', 'sensitivity', { ...sweep, targetNode: 'rain', dataSetId: 'wet' }),
    analysis('baseline', 'bivariate', pair, { locked: true }),
    analysis('never run', 'bivariate', pair, { computedAt: '' }),
  ]);
  // Kept to compare by identity afterwards: the cases in the store must still be the same array,
  // untouched by the calculations made for the analyses.
  const { dataSets } = store().model;
  await recomputeStaleAnalyses();

  expect(stored('matrix').data).toMatchObject({ cells: [expect.anything()] });
  // One row per case: its id, then the nodes of the first tornado graph in the order of the bars.
  const driversOf = (id: string) =>
    Object.entries((stored(id).data as SensitivityData).byCase!).map(([caseId, { tornadoGraphs }]) => [
      caseId,
      ...tornadoGraphs![0].graphBars.map(({ sensitivityNode }) => sensitivityNode),
    ]);
  // What is known of the rain leaves it nothing to move.
  expect(driversOf('drivers')).toEqual([
    ['open', 'rain', 'wind'],
    ['wet', 'wind'],
  ]);
  // Only the rain was chosen, yet the wind is there too: in the mode 'auto' the stored choice does
  // not limit the drivers.
  expect(driversOf('all drivers')).toEqual([['open', 'rain', 'wind']]);
  // The engine an analysis was computed with is used again, rather than the default of the others.
  expect(stored('plain drivers')).toMatchObject({ engine: 'dd', data: { engine: 'dd' } });
  const { cases } = stored('tails').data as RiskReport;
  // Rounded means of the cost, 16 and 20, show that each case was computed with its own findings.
  expect(cases.map((each) => [each.caseId, each.engine, Math.round(each.nodes[0].mean!)])).toEqual([
    ['open', 'dd', 16],
    ['wet', 'dd', 20],
  ]);
  for (const id of ['matrix', 'drivers', 'plain drivers', 'tails'])
    expect(analysisNeedsRecompute(store().model, stored(id))).toBe(false);
  // 'known target' fails because the rain is observed in 'wet', the case its settings name,
  // although its scope says 'open'.
  for (const id of ['gone', 'known target', 'baseline', 'never run']) expect(stored(id).data).toEqual(OLD);
  expect(store().model.dataSets).toBe(dataSets);
  // The progress state has to be cleared even though some analyses failed.
  expect(store()).toMatchObject({ recompute: null, calcProgress: null });
  expect(notice()).toMatchObject({
    title: 'Analyses: 5 recomputed, 2 failed',
    message: expect.stringMatching(
      /^Could not recompute:\n• gone — .*not in the model.*\n• known target — The target is fixed/,
    ),
  });
}, 60_000);

test('a cancel keeps what is stored; an edit in the middle leaves the new results out of date', async () => {
  open([analysis('first', 'bivariate', pair), analysis('second', 'bivariate', pair)]);
  // Changes the store from within its own listener, which calls the listener again; the comparison
  // of `recompute` ends that second call at once. The edit comes while the cases are being
  // calculated, and the cancel as soon as one analysis is done, so the second never gets its
  // result.
  const stop = useModelStore.subscribe(({ recompute }, before) => {
    if (recompute === before.recompute) return;
    if (recompute?.calculating) store().setNodeExpression('wind', ['Normal(7, 1)'], 'site');
    if (recompute?.done === 1) cancelRecomputeAll();
  });
  await recomputeStaleAnalyses();
  // The store outlives the test, so the listener must go before later tests run.
  stop();
  expect(stored('first').data).toHaveProperty('kind');
  // The first result is kept, but it was computed from the model before the edit of the wind and
  // so still counts as out of date.
  expect(analysisNeedsRecompute(store().model, stored('first'))).toBe(true);
  expect(stored('second').data).toEqual(OLD);
  expect(notice()).toMatchObject({ title: 'Analyses: 1 recomputed, cancelled' });
}, 60_000);

test('a learned network without results is calculated with the analyses that are about it', async () => {
  open([analysis('pairs', 'bivariate', pair)]);
  const construct = { id: 'k', kind: 'normal' as const, network: 'site', group: '', spec: {} };
  store().setModel({ ...store().model, constructs: [construct] as LearningConstruct[] }, {});
  // Confirms the starting point; without it, the same check after the run would prove nothing.
  expect(networkUncalculated(store().model, 'site')).toBe(true);
  await recomputeStaleAnalyses();
  expect(networkUncalculated(store().model, 'site')).toBe(false);
  expect(analysisNeedsRecompute(store().model, stored('pairs'))).toBe(false);
  expect(notice()).toMatchObject({
    title: 'Analyses: 1 recomputed',
    message: 'Also calculated: Site',
  });
}, 60_000);

test('a case that cannot be calculated fails its own analyses alone', async () => {
  const wet = { scope: { networkId: 'site', dataSetId: 'wet' } };
  open([
    analysis('a', 'bivariate', pair),
    analysis('b', 'bivariate', { ...pair, dataSetId: 'wet' }, wet),
    analysis('c', 'sensitivity', sweep, { engine: 'dd' }),
    analysis('d', 'dependency', { selNodes: pair.nodes }),
  ]);
  // Filled by the callbacks below: the case ids of each calculation, and the ids of the analyses
  // whose results were handed over.
  const calculated: string[][] = [];
  const taken: string[] = [];
  const { model } = store();
  const { failed, done } = await recomputeAnalyses(model, model.analyses!, {
    ...{ signal: new AbortController().signal, calcId: 'x', isCancelled: () => false, onProgress() {} },
    async calculate(given, caseIds) {
      // Recorded before the error is thrown, so the failing case shows up in the list as well.
      calculated.push(caseIds);
      if (caseIds.includes('open')) throw new Error('Error: too large');
      await calculatePerCase(given, { particle: true, dataSetIds: caseIds });
      return given;
    },
    // Reports success without storing anything, so the model in the store stays as it was opened.
    async setResult({ id }) {
      taken.push(id);
      return true;
    },
  });
  // 'a' and 'd' share the case 'open', which is calculated once for both. 'c' is in that case too
  // but uses the engine 'dd', and gets its result in spite of the failure. The count of 4 includes
  // the failed ones.
  expect({ calculated, taken, done }).toEqual({
    calculated: [['open'], ['wet']],
    taken: ['b', 'c'],
    done: 4,
  });
  // The leading "Error: " of the thrown message is dropped from the reason.
  const reason = 'case calculation failed: too large';
  expect(failed).toEqual(['a', 'd'].map((id) => ({ id, title: id, reason })));
}, 60_000);

test('a network with a problem keeps its own analyses and those of its readers from being computed, and no others', async () => {
  const at = (networkId: string) => ({ scope: { networkId, dataSetId: 'open' } });
  const wholeOf = (network: string) => ({ selNodes: pair.nodes.map((each) => ({ ...each, network })) });
  // The networks 'draft' and 'plan' do not exist yet; they are added to the model further down,
  // before the recompute.
  open([
    analysis('sound', 'dependency', wholeOf('site')),
    analysis('unfinished', 'dependency', wholeOf('draft'), at('draft')),
    analysis('reader', 'dependency', wholeOf('plan'), at('plan')),
  ]);
  const { model } = store();
  const [site] = model.networks;
  // `with` returns a new array, so replacing the first node, the rain, leaves the nodes of 'site'
  // as they are.
  const copy = (id: string, first: string): Network => ({
    ...site,
    ...{ id, name: id, nodes: site.nodes.with(0, numeric('rain', first) as Node) },
  });
  // Makes 'plan' a reader of 'draft': its wind comes from the cost there. The expression in
  // 'draft' names an unknown node, so 'plan' cannot be calculated either, while 'site' has no link
  // to them and is computed.
  const link = { sourceNetwork: 'draft', sourceNode: 'cost', targetNetwork: 'plan', targetNode: 'wind' };
  const networks = [site, copy('draft', 'Normal(nosuch, 1)'), copy('plan', 'Normal(1, 1)')];
  store().setModel({ ...model, networks, links: [{ ...link, type: 'Marginals' }] }, {});
  await recomputeStaleAnalyses();
  expect(stored('sound').data).toHaveProperty('cells');
  expect(notice()).toMatchObject({
    title: 'Analyses: 1 recomputed, 2 failed',
    message: expect.stringMatching(
      /• unfinished — Cannot calculate — fix \d problems? first.*\n• reader — Cannot calculate/,
    ),
  });
}, 60_000);
