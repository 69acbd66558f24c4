/*
 * Checks how the analyses list groups, filters, sorts and words its entries, and that deleting
 * several makes one undo step. The tests share one small model whose analyses each stand for a
 * different situation: computed, never computed, spanning two networks, or left without their
 * network. Most go through a helper that turns the groups into short strings; the last one loads a
 * copy of the model into the real store.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { analysisTitleLine } from '../catalogue/learningNetworkAnalyses';
import { deleteAnalysesConfirmed } from '../generated/deleteAnalysesConfirmed';
import type { AnalysesViewSettings } from './analysisRecordStatus';
import { analysisScopeText, analysisSubtitle, resultAgeText } from './analysisTexts';
import { analysisRows, groupAnalyses } from './groupAnalyses';

/**
 * The overrides come last and replace whole fields: a scope given without a dataSetId has no case,
 * it does not inherit "wet". With the empty computedAt an analysis counts as not computed until a
 * test gives a date.
 */
const analysis = (id: string, more: Partial<Analysis>): Analysis => ({
  ...{ id, kind: 'risk', title: id, settings: {}, computedAt: '', data: {} },
  ...{ scope: { networkId: 'dam', dataSetId: 'wet' } },
  ...more,
});
const nodes = 'abcdefghi'.split('').map((id) => ({ id, name: id.toUpperCase(), configuration: {} }));
/**
 * "lost" is locked and its network is gone, which shows which of the two states wins.
 */
const model = {
  id: 'm',
  networks: [
    { id: 'river', name: 'River', nodes: [], links: [] },
    { id: 'dam', name: 'Dam', nodes, links: [] },
  ],
  dataSets: ['wet', 'dry'].map((id) => ({ id, observations: [], results: [] })),
  analyses: [
    analysis('old', { computedAt: '2026-01-01' }),
    analysis('new', { computedAt: '2026-02-01', scope: { networkId: 'dam', dataSetId: 'dry' } }),
    analysis('never', { kind: 'dependency', scope: { networkId: 'river' } }),
    analysis('all', {
      computedAt: '2026-01-01',
      scope: { networkId: '*', scopeNetworkIds: ['dam', 'river'] },
    }),
    analysis('lost', { computedAt: '2026-01-01', locked: true, scope: { networkId: 'gone' } }),
  ],
} as unknown as Model;

/**
 * Gives one string per group, such as "Dam: new old", so that an expectation covers labels, groups
 * and rows in their order.
 */
const listed = (settings: AnalysesViewSettings, active = 'river') =>
  groupAnalyses(model, analysisRows(model), settings, active).groups.map(
    ({ label, items }) => `${label}: ${items.map(({ a }) => a.id).join(' ')}`,
  );

test('analyses stand under their networks in the order of the model, the last computed first', () => {
  // River and Dam have ranks 0 and 1 from their places in the model, several networks come after
  // them with 2, and a removed network is last with 3.
  expect(listed({})).toEqual([
    'River: never',
    'Dam: new old',
    'Several networks: all',
    'gone (removed): lost',
  ]);
  // States without rows make no group. "old" and "all" have the same date, so they keep the order
  // of the model.
  expect(listed({ groupBy: 'state' })).toEqual([
    'Network or case removed: lost',
    'Not computed: never',
    'Up to date: new old all',
  ]);
});

test('the line below a title names the case that the page itself leaves out', () => {
  const lineOf = (kind: Analysis['kind']) => analysisTitleLine(analysis('a', { kind }), model);
  expect(lineOf('hypothesis')).toBe('Hypothesis tests · Dam · case wet');
  expect(lineOf('risk')).toBe('Tail and risk analysis · Dam');
});

test('filters go together, and the active network goes before the chosen ones', () => {
  // Only "new" passes all three: "old" used the wet case, and "all" names no case. The label is
  // empty without grouping, hence the leading colon.
  expect(listed({ groupBy: 'none', networks: ['dam'], kinds: ['risk'], cases: ['dry'] })).toEqual([': new']);
  // River is active here, so the chosen Dam is ignored; "all" passes because River is one of its
  // networks.
  expect(listed({ groupBy: 'none', networks: ['dam'], activeOnly: true })).toEqual([': all never']);
  // Neither the title "never" nor the network's name holds the word, so the match comes from the
  // title of the kind, after trimming and lowering the case.
  expect(listed({ groupBy: 'none', search: ' DEPEND ' })).toEqual([': never']);
});

test('a causal analysis belongs to every case, whichever was active when it was made', () => {
  // Its case is not in the model, yet it must pass a filter on "dry" and must not count as a
  // problem.
  const effects = analysis('effects', {
    kind: 'causalEffects',
    scope: { networkId: 'dam', dataSetId: 'gone' },
  });
  const withEffects = { ...model, analyses: [...model.analyses!, effects] };
  const grouped = (settings: AnalysesViewSettings) =>
    groupAnalyses(withEffects, analysisRows(withEffects), { kinds: ['causalEffects'], ...settings }, '')
      .groups;
  expect(grouped({ groupBy: 'case', cases: ['dry'] }).map(({ label }) => label)).toEqual(['Every case']);
  expect(grouped({ groupBy: 'state' }).map(({ label }) => label)).toEqual(['Not computed']);
});

test('cards name the nodes, of many only the first', () => {
  // Eight nodes in both accepted forms, a plain id and an object with its network. Six are named,
  // B to G, which leaves two others.
  const sensitivityNodes = ['b', ...'cdefghi'.split('').map((node) => ({ node, network: 'dam' }))];
  const settings = { targetNode: 'a', sensitivityNodes };
  expect(analysisSubtitle(model, analysis('s', { kind: 'sensitivity', settings }))?.text).toBe(
    'A ← B, C, D, E, F, G +2 others',
  );
  expect(analysisScopeText(analysis('x', { scope: { networkId: 'gone' } }), model.networks).missing).toBe(
    true,
  );
});

test('a comparison names a favourite only where the data tell it from the others', () => {
  const favoured = (posterior: number, bfBestOverThis: number) => {
    // Dam is always the best by the data; the posterior may still put River ahead.
    const candidates = [
      { network: 'dam', posterior, bfBestOverThis: 1 },
      { network: 'river', posterior: 1 - posterior, bfBestOverThis },
    ];
    const data = { bestNetwork: 'dam', candidates };
    return analysisSubtitle(model, analysis('c', { kind: 'modelComparison', data }))?.text;
  };
  // A share this near to one is given as a bound, as rounding to one decimal would say 100.0%.
  expect(favoured(0.9996, 2500)).toBe('Favoured: Dam (> 99.9%)');
  expect(favoured(0.6, 1.5)).toBeUndefined();
  // River has the larger posterior, 1 - 0.28 = 0.72, so both are named and the percentage is
  // River's.
  expect(favoured(0.28, 4)).toBe('Favoured: Dam by the data, River with the priors (72.0%)');
});

test.each([
  [59, 'just now'],
  [61, '1m ago'],
  [3600, '1h ago'],
  [90_000, '1d ago'],
])('a result of %i seconds ago', (seconds, text) => {
  // A fixed time keeps the ages independent of the clock. The row with 3600 sits right on the
  // border and already counts as an hour.
  const now = Date.parse('2026-03-01T12:00:00Z');
  expect(resultAgeText(new Date(now - seconds * 1000).toISOString(), now)).toBe(text);
  expect(resultAgeText('soon', now)).toBe('');
});

test('several analyses are deleted in one undo step', async () => {
  // The store gets its own copy, so the deletion cannot reach the model that the other tests
  // share.
  useModelStore.getState().setModel(structuredClone(model));
  const { model: before, past } = useModelStore.getState();
  await deleteAnalysesConfirmed(['old', 'new', 'never'], { confirmed: true });
  const after = useModelStore.getState();
  expect(after.model.analyses!.map(({ id }) => id)).toEqual(['all', 'lost']);
  // The lengths must match too, so exactly one entry was added, and it holds the model from before
  // the deletion.
  expect(after.past).toMatchObject([...past, { model: before }]);
});
