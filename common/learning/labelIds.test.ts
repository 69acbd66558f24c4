/*
 * Tests how node ids and chosen settings carry over when a learning spec is read again. Each test
 * passes a new spec and the one before it to `withLabelIds`, then looks at the ids or settings
 * that come back. Small builders make specs that differ in one respect, so that a changed id
 * points to its cause. Some tests feed the result of one call into the next, because `labelIds` is
 * what remembers labels that have left the rows.
 */
import { expect, test } from 'vitest';
import type { GlmSpec, LearningSpec } from '../document/learningTypes';
import { withLabelIds } from './labelIds';

/**
 * `perGroup` is needed: with any other pooling no node is called after a group, and
 * `labelIds.group` would be missing.
 */
const rates = (...groups: [string, number][]): LearningSpec => ({
  pooling: 'perGroup',
  rows: groups.map(([group, events]) => ({ group, events, exposure: 10 })),
});
/**
 * Has no `labelIds` itself, so its ids are worked out from the row order: "< 50" gets `c50`, and
 * "> 50", which gives the same id, gets `c50x2`.
 */
const older = rates(['< 50', 1], ['> 50', 9], ['Site B', 4]);
const idsOf = (spec: LearningSpec) => Object.entries(spec.labelIds!.group);

// The last member lists only ids that differ from those of `older`. "= 50" stands first in its
// rows and still gets `c50x3`, as the two lower ones are taken. "site b" inherits `SiteB` only
// while "Site B" itself is absent.
test.each<[string, LearningSpec, Record<string, string>]>([
  ['in another order', rates(['> 50', 8], ['Site B', 4], ['< 50', 2]), {}],
  ['before a new one', rates(['= 50', 3], ['> 50', 9], ['< 50', 1]), { '= 50': 'c50x3' }],
  ['in other letter case', rates(['site b', 5], ['> 50', 9]), { 'site b': 'SiteB' }],
  ['beside the other form', rates(['site b', 5], ['Site B', 4]), { 'site b': 'sitebx2' }],
  ['with a corrected name', rates(['< 50', 1], ['over 50', 9], ['Site B', 4]), { 'over 50': 'c50x2' }],
  ['with a name that takes other data along', rates(['< 50', 1], ['over 50', 8]), { 'over 50': 'over50' }],
])('groups %s keep the ids that they have in the network', (_, spec, changes) => {
  const expected = { '< 50': 'c50', '> 50': 'c50x2', 'Site B': 'SiteB', ...changes };
  // Labels that have left the rows are in the result too and are compared as well; one without an
  // expected id fails against undefined.
  for (const [label, id] of idsOf(withLabelIds('eventRate', spec, older)))
    expect([label, id]).toEqual([label, expected[label as keyof typeof expected]]);
});

test('a group that comes back has its old id, which no other got meanwhile', () => {
  const without = withLabelIds('eventRate', rates(['> 50', 9], ['>= 50', 1]), older);
  // Starts from `without`, whose rows lack "< 50": its id can only come from the stored
  // `labelIds`.
  const again = withLabelIds('eventRate', rates(['>= 50', 1], ['< 50', 2], ['> 50', 9]), without);
  expect(again.labelIds!.group).toMatchObject({ '< 50': 'c50', '> 50': 'c50x2', '>= 50': 'c50x3' });
});

/**
 * Both Greek names lead to the stem `c_x`, so the second is numbered, and the input `c_x_pred_2`
 * belongs to π.
 */
const regression = {
  ...{ family: 'ordinal', outcome: 'grade', categories: ['poor', 'fair', 'good'], covariates: ['θ', 'π'] },
  factors: [{ name: 'region', effect: 'fixed', reference: 'South' }],
  rows: [
    { x: [1, 2], y: 'good', levels: ['North'] },
    { x: [3, 1], y: 'poor', levels: ['South'] },
    { x: [2, 2], y: 'fair', levels: ['West'] },
  ],
  predict: { x: [1, 1], levels: ['North'], inputs: { c_x_pred_2: 'Normal(1, 1)' } },
} satisfies GlmSpec;

test('a regressor keeps its nodes, and what was typed there, when one before it is left out', () => {
  const { covariates, rows, predict, ...others } = regression;
  // Dropping the first covariate means cutting the first cell of each `x` as well. Alone, π would
  // be given `c_x_pred`, the id under which the input is written here.
  const spec: GlmSpec = {
    ...others,
    covariates: ['π'],
    rows: rows.map((row) => ({ ...row, x: row.x.slice(1) })),
    // As a form writes it, which knows nothing of the other one.
    predict: { ...predict, x: [1], inputs: { c_x_pred: 'Normal(1, 1)' } },
  };
  const { labelIds, predict: kept } = withLabelIds('glm', spec, regression);
  expect(labelIds).toMatchObject({ term: { π: 'b_c_x_2' }, node: { 'π (new case)': 'c_x_pred_2' } });
  // The key `c_x_pred` was renamed to `c_x_pred_2` along with the node; otherwise the typed
  // distribution would belong to no node.
  expect(kept!.inputs).toEqual(predict.inputs);
});

test('a corrected name is corrected wherever the settings say it', () => {
  const corrected = new Map([
    ['North', 'Northern'],
    ['South', 'Southern'],
    ['fair', 'medium'],
  ]);
  const own = (text: string) => corrected.get(text) ?? text;
  // Only the rows get the new names. `predict.levels` and the reference in `read` still say
  // "North" and "South", so the call has to correct them.
  const rows = regression.rows.map((row) => ({ ...row, y: own(row.y), levels: row.levels.map(own) }));
  // New labels stand in the order of the rows.
  const read = { ...regression, rows, categories: ['good', 'poor', 'medium'] };
  const { predict, factors, categories, labelIds } = withLabelIds<GlmSpec>('glm', read, regression);
  expect([predict!.levels, factors![0].reference, categories]).toEqual([
    ['Northern'],
    'Southern',
    ['poor', 'medium', 'good'],
  ]);
  // The id keeps the old spelling, since only the label was corrected.
  expect(labelIds!.term['region: Northern']).toBe('u_region_North');
});

test('a form that corrects a name says the prior counts and the order of grades itself', () => {
  const catches = { categories: ['Seal', 'Crab'], alpha: [40, 1], counts: [3, 4] };
  // The counts are those of `catches`; only one name and its prior count differ, 10 in place of
  // 40.
  const typed = { ...catches, categories: ['Seals', 'Crab'], alpha: [10, 1] };
  const grades = (fair: string) =>
    regression.rows.map(({ y, ...row }) => ({ ...row, y: y === 'fair' ? fair : y }));
  const ordered = { ...regression, rows: grades('medium'), categories: ['good', 'medium', 'poor'] };
  const form = { fromForm: true };
  expect(withLabelIds('multinomial', typed, catches, form)).toMatchObject({
    ...typed,
    labelIds: { category: { Seals: 'Seal' } },
  });
  expect(withLabelIds<GlmSpec>('glm', ordered, regression, form).categories).toEqual(ordered.categories);
  // Data that changed by themselves say neither.
  expect(withLabelIds('multinomial', typed, catches).alpha).toEqual(catches.alpha);
});

test('effects go on telling the difference from one level, also when the chosen one has gone', () => {
  const rowsOf = (...regions: string[]) =>
    regions.map((region, i) => ({ x: [i, 1], y: 'good', levels: [region] }));
  const without = withLabelIds<GlmSpec>('glm', { ...regression, rows: rowsOf('North', 'West') }, regression);
  // "North" stands last in these rows, so it can't be the reference by its place; it has to come
  // from `without`.
  const turned = withLabelIds<GlmSpec>('glm', { ...without, rows: rowsOf('West', 'East', 'North') }, without);
  expect(turned.factors![0].reference).toBe('North');
});

test('a level is corrected in its own column, though another one has the same', () => {
  // `i >> 1` gives 0, 0, 1, 1 against 0, 1, 0, 1 for smoking, so each pair of answers occurs once
  // and the two columns can be told apart.
  const answers = (smokes: string[], drinks: string[]): GlmSpec => ({
    ...{ family: 'gaussian', outcome: 'y', covariates: [] },
    factors: ['smokes', 'drinks'].map((name) => ({ name, effect: 'fixed', reference: 'no' })),
    rows: [0, 1, 0, 1].map((smoker, i) => ({ x: [], y: i, levels: [smokes[smoker], drinks[i >> 1]] })),
    predict: { x: [], levels: ['yes', 'yes'] },
  });
  const before = answers(['no', 'yes'], ['no', 'yes']);
  // The new spec still says "yes" and "no" for both factors. One list of corrections for all
  // columns would fail here, as "yes" must become "oui" in one and "ja" in the other.
  const { predict, factors, labelIds } = withLabelIds('glm', answers(['non', 'oui'], ['nein', 'ja']), before);
  expect(predict!.levels).toEqual(['oui', 'ja']);
  expect(factors!.map(({ reference }) => reference)).toEqual(['non', 'nein']);
  expect(labelIds!.term).toMatchObject({ 'smokes: oui': 'u_smokes_yes', 'drinks: ja': 'u_drinks_yes' });
});
