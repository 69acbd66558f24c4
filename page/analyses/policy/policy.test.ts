/*
 * Runs policy searches on the test engine against a small shop model whose best price can be
 * worked out by hand. The model goes into the shared store, `search` computes one case and writes
 * the answer back, and the expectations read it from the stored analysis. Other tests stay short
 * of the engine and check how typed settings become a request or a reason for having none. The
 * last one searches an example file from the library in each of its cases.
 */
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { AnalysisOf } from '../../../common/document/analysisTypes';
import type { Case, Model, Node } from '../../../common/document/documentTypes';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { parseModelText } from '../../model/document/readModelText';
import { isAnalysisStale } from '../../model/store/analysisStaleness';
import { useModelStore } from '../../model/store/modelStore';
import { caseDataOf } from '../causal/causalCases';
import { answerCausal } from '../causal/testing/answerCausal';
import type { PolicySearchSettings } from './policyKind';
import { policyQuestion } from './policyQuestion';
import { calculatePolicy, type PolicyCaseData } from './policyRun';
import { policyCaveats, responseShapeText } from './policyTexts';

engineForTests();
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

/**
 * A constant is added only when `k` is given. The test is against undefined, so a constant of 0
 * would count as well.
 */
const number = (id: string, expression: string, k?: number): Node => ({
  ...{ id, name: id },
  configuration: {
    ...{ type: 'ContinuousInterval', simulated: true, states: [] },
    table: { type: 'Expression', expressions: [expression] },
    ...(k !== undefined && { variables: [{ name: 'k', value: k }] }),
  },
});

/** Profit is best at a price that its constant says. */
function shop(settings: PolicySearchSettings, ...dataSets: Partial<Case>[]): Model {
  // With `k` at 4 the squared term vanishes at a price of 4, and profit is then 9 less the rent.
  // Every price further off loses the square of its distance, so expected figures can be worked
  // out without the engine.
  const nodes = [
    number('price', 'Normal(5, 1)'),
    number('rent', 'Normal(2, 1)'),
    number('profit', '9 - (price - k) * (price - k) - rent', 4),
    {
      ...{ id: 'sunny', name: 'sunny' },
      configuration: {
        ...{ type: 'Boolean' as const, states: ['False', 'True'] },
        table: { type: 'Manual' as const, probabilities: [[0.5], [0.5]] },
      },
    },
  ];
  const links = ['price', 'rent'].map((parent) => ({ parent, child: 'profit' }));
  // Cases get the ids c0, c1 and so on by position, and what a test passes is spread last so that
  // it replaces the empty defaults. The analysis refers to c0, so a test that searches has to pass
  // at least one case, if only `{}`.
  return {
    id: 'm',
    networks: [{ id: 'shop', name: 'Shop', kind: 'causal', nodes, links }],
    links: [],
    dataSets: dataSets.map((each, i) => ({
      id: `c${i}`,
      uid: `c${i}`,
      observations: [],
      results: [],
      ...each,
    })),
    analyses: [
      {
        ...{ id: 'p', kind: 'policySearch', title: 'Price', settings: { ...settings } },
        scope: { networkId: 'shop', dataSetId: 'c0' },
      },
    ],
  };
}

/**
 * Seven values from 2 to 8 lie one apart, so the optima 4 and 7 used below are among those tried.
 */
const price = { node: 'price', min: '2', max: '8', steps: '7' };
const best: PolicySearchSettings = { outcomeNode: 'profit', levers: [price] };
const store = () => useModelStore.getState();
/**
 * Read anew on each call, because a search puts its results into the model of the store. An
 * analysis kept from before the search would not show them.
 */
const analysis = () => store().model.analyses![0] as AnalysisOf<'policySearch'>;

async function search(caseId: string) {
  const { signal } = new AbortController();
  await calculatePolicy({ caseId, calcId: caseId, model: store().model, signal }, analysis());
  // The calculation returns nothing itself, so its answer is taken from where it was stored. This
  // also checks the storing.
  return caseDataOf<PolicyCaseData>(analysis(), caseId)!.results;
}

test('each case is searched with its own findings, do() and constants, and ages by itself', async () => {
  // An observation with a `constantName` sets that constant for the case, here `k` to 7, which
  // moves the best price from 4 to 7.
  const k = { network: 'shop', node: 'profit', constantName: 'k', entries: [{ value: 7, weight: 1 }] };
  const rent = { network: 'shop', node: 'rent' };
  store().setModel(
    shop(
      best,
      { observations: [{ ...rent, entries: [{ value: 1, weight: 1 }] }] },
      { observations: [k], interventions: [{ ...rent, value: 3 }] },
    ),
  );
  const recommended = async (caseId: string) => {
    const { policy, figure } = (await search(caseId)).recommended;
    return [policy[0].value, figure];
  };
  // The rent is observed as 1, so a price of 4 gives 9 - 0 - 1 = 8.
  expect(await recommended('c0')).toEqual([4, 8]);
  // Here `k` is 7 and the rent is forced to 3, so a price of 7 gives 9 - 0 - 3 = 6.
  expect(await recommended('c1')).toEqual([7, 6]);

  // The edit concerns the network that both cases were computed from, so both age. Searching c0
  // again then refreshes that case and leaves c1 stale.
  store().setNodeExpression('rent', ['Normal(4, 1)'], 'shop');
  const isStale = (caseId: string) => isAnalysisStale(store().model, analysis(), caseId);
  expect([isStale('c0'), isStale('c1')]).toEqual([true, true]);
  await search('c0');
  expect([isStale('c0'), isStale('c1')]).toEqual([false, true]);
}, 60_000);

test('more policies than a search may try are searched within its budget', async () => {
  // The 61 prices and 41 rents make 2501 combinations, far beyond the 60 runs of the budget.
  const rent = { node: 'rent', min: '0', max: '4', steps: '41' };
  store().setModel(shop({ ...best, levers: [{ ...price, steps: '61' }, rent] }, {}));
  const found = await search('c0');
  expect(found).toMatchObject({ route: 'coordinate-ascent', provenOptimum: false, gridSize: 61 * 41 });
  expect(found.evaluations).toBeLessThanOrEqual(60);
  // The best possible is 9, at price 4 and rent 0. One rent step of 0.1 already costs 0.1, so the
  // search must find rent 0 and a price within 0.3 of 4, where the loss is 0.09.
  expect(found.recommended.figure).toBeGreaterThan(8.9);
}, 60_000);

test('a policy that is best at the end of what was tried is told to be so', async () => {
  store().setModel(shop({ ...best, objective: 'min' }, {}));
  await search('c0');
  const record = caseDataOf<PolicyCaseData>(analysis(), 'c0')!;
  // Minimising favours the price furthest from 4: at 8 the square is 16, at 2 it is just 4.
  expect(record.results.recommended.policy[0].value).toBe(8);
  // The profit rises and falls, and is least at an end.
  expect(responseShapeText(record)).toBe('The outcome rises and falls across the range.');
  // The list has to match as a whole, so a caveat about ties or an unproven result would fail here
  // too.
  expect(policyCaveats(policyQuestion(store().model, 'shop', best), record)).toEqual([
    expect.stringContaining('price lies at the end of the values tried'),
  ]);
}, 60_000);

/**
 * Each row pairs the start of a message with settings that lack one thing. A `max` of 2 equals the
 * `min`, a percentile of 99.95 is over the limit of 99.9, and an emptied steps field is not
 * replaced by the default.
 */
const INCOMPLETE: [string, PolicySearchSettings][] = [
  ['Pick an outcome.', { levers: [price] }],
  ['Pick the utility node.', { ...best, statistic: 'utility' }],
  ['The outcome must be a numeric node', { ...best, outcomeNode: 'sunny' }],
  ['Add at least one policy variable.', { outcomeNode: 'profit' }],
  ['The outcome cannot be a policy variable too.', { ...best, outcomeNode: 'price' }],
  ['Give the percentile', { ...best, statistic: 'quantile' }],
  ['Give the percentile', { ...best, statistic: 'quantile', pct: '99.95' }],
  ['Give the threshold', { ...best, statistic: 'exceedance', t: ' ' }],
  ['Give each continuous variable', { ...best, levers: [{ ...price, max: '2' }] }],
  ['Give each continuous variable', { ...best, levers: [{ ...price, steps: '1' }] }],
  ['Give each continuous variable', { ...best, levers: [{ ...price, steps: '' }] }],
  ['Give each continuous variable', { ...best, levers: [{ ...price, min: '' }] }],
];

test.each(INCOMPLETE)('an unfinished question says "%s"', (reason, settings) => {
  const { incomplete, request } = policyQuestion(shop(settings), 'shop', settings);
  expect(incomplete).toContain(reason);
  expect(request).toBeUndefined();
});

test('what was typed is asked as numbers', () => {
  const asked = (settings: PolicySearchSettings) =>
    policyQuestion(shop(best), 'shop', { ...best, ...settings }).request;
  // 2.6 steps round to 3. A node with states is asked by its states and needs no range.
  expect(asked({ levers: [{ ...price, steps: '2.6' }, { node: 'sunny' }] })!.policy).toEqual([
    { node: 'price', network: 'shop', domain: [2, 8], steps: 3 },
    { node: 'sunny', network: 'shop', states: ['False', 'True'] },
  ]);
  expect(asked({ statistic: 'quantile', pct: '90%' })!.objective).toMatchObject({ q: 0.9 });
  // The share 0.07 passes through per cent text and back, hence a comparison within a tolerance.
  expect(asked({ statistic: 'quantile', q: 0.07 })!.objective.q).toBeCloseTo(0.07, 12);
  // A threshold of 0 is a real threshold and must not be taken for a missing one.
  expect(asked({ statistic: 'exceedance', t: '0' })!.objective).toMatchObject({ t: 0 });
});

test('the story of the library tells when to drill', async () => {
  const file = join(import.meta.dirname, '../../../library/examples/drill/Drill here.cmpx');
  const model = parseModelText(readFileSync(file, 'utf8'));
  useModelStore.getState().setModel(model, {});
  const { data } = await answerCausal(model.analyses![0]);
  // One row per case of the file, in its order: the recommended state and its figure to one
  // decimal.
  const told = model.dataSets.map(({ id }) => {
    const { policy, figure } = caseDataOf<PolicyCaseData>({ data }, id)!.results.recommended;
    return [policy[0].state, figure.toFixed(1)];
  });
  expect(told).toEqual([
    ['True', '20.0'],
    ['False', '0.0'],
    ['True', '32.9'],
    ['True', '87.5'],
  ]);
}, 60_000);
