/*
 * Runs small specs with their rows through regressionTerms and compares the node ids, spreads,
 * categories and levels that come out. Ids are written out in full because their numbers depend on
 * the order in which names are claimed: terms first, then references. The Cyrillic names reduce to
 * c_x, which forces the clashes.
 */
import { expect, it } from 'vitest';
import type { GlmSpec } from '../document/learningTypes';
import { coefficientId, regressionTerms } from './regressionTerms';

/**
 * One list per equation: the term ids are the same in each, and only the suffix differs.
 */
const idsOf = (spec: Partial<GlmSpec>) => {
  const { terms, equations } = regressionTerms(spec);
  return equations.map((equation) => terms.map((term) => coefficientId(term, equation)));
};

it('gives names that make the same identifier a node each, the first of them the plain one', () => {
  const rows = ['м', 'ж', 'а'].map((level, i) => ({ x: [i, 1, 2, 3], y: i, levels: [level] }));
  const spec = {
    covariates: ['возраст', 'вес', 'a b', 'a-b'],
    factors: [{ name: 'пол', effect: 'fixed' as const }],
    rows,
  };
  expect(idsOf(spec)).toEqual([['b0', 'b_c_x', 'b_c_x_2', 'b_a_b', 'b_a_b_2', 'u_c_x_c_x', 'u_c_x_c_x_2']]);
  const { inputs, references } = regressionTerms(spec);
  expect(inputs.covariates).toEqual(['c_x_pred', 'c_x_pred_2', 'a_b_pred', 'a_b_pred_2']);
  expect(inputs.factors).toEqual(['c_x_pred_3']);
  // 'м' comes first in the rows and so is the reference, but references are numbered after the
  // terms: it gets _3 and leaves the ids of 'ж' and 'а' as they are.
  expect(references).toMatchObject([{ level: 'м', id: 'u_c_x_c_x_3' }]);
});

it('tells the levels of “site” from those of “site type”, and the spread of a factor “b” from the slopes’ own', () => {
  const { terms, spreads } = regressionTerms({
    covariates: ['x'],
    coefPrior: { treatment: 'learned', scalePrior: '' },
    factors: [
      { name: 'site', effect: 'random' },
      { name: 'site type', effect: 'random' },
      { name: 'b', effect: 'random', slopes: ['x'] },
    ],
    rows: [{ x: [1], y: 1, levels: ['type a', 'a', 'q'] }],
  });
  const nodeOf = (factor: string) => terms.filter((term) => term.factor === factor).map(({ id }) => id);
  expect(nodeOf('site')).toEqual(['u_site_type_a']);
  expect(nodeOf('site type')).toEqual(['u_site_type_a_2']);
  // The scale shared by all slopes claims tau_b first, so the spread of factor 'b' moves on to
  // tau_b_2, while tau_b_x is still free.
  expect(spreads.map(({ id, factor }) => [id, factor])).toEqual([
    ['tau_b', undefined],
    ['tau_site', 'site'],
    ['tau_site_type', 'site type'],
    ['tau_b_2', 'b'],
    ['tau_b_x', 'b'],
  ]);
  expect(terms.filter(({ factor }) => factor === 'b').map(({ spread }) => spread)).toEqual([
    'tau_b_2',
    'tau_b_x',
  ]);
});

it('has an equation for each category but the first that occurs, and crosses only levels that meet', () => {
  const levels = ['a1 b1', 'a2 b1', 'a2 b2', 'a3 b1', 'a1 b3'].map((text) => text.split(' '));
  const spec: Partial<GlmSpec> = {
    family: 'categorical',
    categories: ['never', 'да', 'нет'],
    covariates: [],
    factors: [
      { name: 'A', effect: 'fixed' },
      { name: 'B', effect: 'fixed' },
      { name: 'AB', effect: 'fixed', interaction: ['A', 'B'] },
    ],
    rows: levels.map((own, i) => ({ x: [], y: ['нет', 'да', 'да', 'может', ''][i], levels: own })),
  };
  // The last row has a blank outcome and is dropped, taking level b3 with it; a3 never meets b2,
  // so a2 × b2 is the only crossing left beyond the first levels.
  const own = ['b0', 'u_A_a2', 'u_A_a3', 'u_B_b2', 'u_AB_a2_x_b2'];
  expect(idsOf(spec)).toEqual([own.map((id) => `${id}_c_x`), own.map((id) => `${id}_c_x_2`)]);
  expect(regressionTerms(spec).categories).toEqual(['да', 'нет', 'может']);
});

it('tells apart nested levels of the same text, however deep, and stands a nesting that goes in a circle', () => {
  const levelsOf = (parents: Record<string, string>) => {
    const factors = ['pupil', 'class', 'school'].map((name) => ({
      ...{ name, effect: 'random' as const },
      ...(parents[name] && { nestedIn: parents[name] }),
    }));
    const rows = ['1 1 North', '1 1 South'].map((text) => ({ x: [], y: 1, levels: text.split(' ') }));
    return regressionTerms({ factors, rows }).levels.get('pupil');
  };
  expect(levelsOf({ pupil: 'class', class: 'school' })).toEqual(['North / 1 / 1', 'South / 1 / 1']);
  // Each factor in the circle counts as having no parent, since following the parents would never
  // end; both pupils then read '1' and merge into one level.
  expect(levelsOf({ pupil: 'class', class: 'school', school: 'pupil' })).toEqual(['1']);
});
