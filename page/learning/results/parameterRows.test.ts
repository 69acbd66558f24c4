/*
 * Checks the path from a learned network to its table: which nodes become rows, what they are
 * called, how they are copied as text and which of them belong together. The first two tests build
 * a whole model with results; the others need only bare rows.
 */
import { expect, test } from 'vitest';
import { figure, learnedModel } from '../../engine/constructs/testing/learnedModel';
import { credibleRows, parameterTableTsv, siblingRows } from './parameterRows';

const states = {
  resultValues: [
    { label: 'A', value: 0.25 },
    { label: 'B', value: 0.75 },
  ],
};

test('what was learned stands in its block; working nodes, inputs and other steps on the way do not show', () => {
  // p_a and q_a differ only in their prefix: for a multinomial, a transform is a result when its
  // id begins with "p_". p_hidden has that prefix too, but the working mark is tested first. mu
  // has no result and still gets a row, without figures.
  const { model, construct } = learnedModel({
    kind: 'multinomial',
    spec: {},
    roles: {
      mu: { role: 'hyperparameter' },
      p_a: { role: 'transform' },
      q_a: { role: 'transform' },
      p_hidden: { role: 'transform', working: true },
      n_pred: { role: 'input' },
      next: { role: 'prediction' },
    },
    results: { p_a: figure(0.4, 0.05), next: states },
  });
  // The lower end is written as 0.4 - 0.1 because the match is exact and that difference is not
  // quite 0.3 in floating point.
  expect(credibleRows(model, construct)).toMatchObject([
    { nodeId: 'mu', block: 'population', exact: false },
    { nodeId: 'p_a', block: 'parameters', mean: 0.4, lo: 0.4 - 0.1, hi: 0.5 },
    { nodeId: 'next', block: 'predictions', states: [{ label: 'A', p: 0.25 }, { p: 0.75 }] },
  ]);
  // The stored percentiles do not hold this interval, and none is made up.
  expect(credibleRows(model, construct, 0.9)[1]).not.toHaveProperty('lo');
});

test('a regression says which figures are those of standardised covariates', () => {
  const namesWith = (scale: 'raw' | 'standardised', covariates: string[]) => {
    const roles = { b0: { role: 'parameter', scale }, b_x: { role: 'parameter', scale } };
    const results = { b0: figure(1), b_x: figure(1) };
    const { model, construct } = learnedModel({ kind: 'glm', spec: { covariates }, roles, results });
    return credibleRows(model, construct).map(({ name }) => name);
  };
  // The names on the raw scale serve as the base, so the test holds whatever the nodes are called.
  const [intercept, effect] = namesWith('raw', ['x']);
  expect(namesWith('standardised', ['x'])).toEqual([`${intercept} at the averages`, `${effect}, per SD`]);
  // Without covariates there are no averages to speak of, so the intercept keeps its plain name
  // even when standardised.
  expect(namesWith('standardised', [])[0]).toBe(intercept);
});

/**
 * -0.1 + 0.3 gives 0.19999999999999998, which shows whether a figure was rounded on its way into
 * the table.
 */
const row = (nodeId: string, name = nodeId) => ({
  ...{ nodeId, name, role: 'parameter', block: 'parameters' as const },
  ...{ mean: -0.1 + 0.3, sd: 1e-7, exact: false },
});

test('a copied table has every digit, and names that a spreadsheet would calculate stay names', () => {
  // The second row is left out because an empty list of states is still a list. The missing
  // median, interval and sampling error of the first leave empty cells, so the columns stay in
  // line.
  const text = parameterTableTsv([row('b_x', '=1+1'), { ...row('s'), states: [] }], 0.9);
  expect(text.split('\n')).toEqual([
    'block\tparameter\tnode\tmean\tsd\tmedian\t90% lower\t90% upper\texact\tsampling error of the mean',
    "Parameters\t'=1+1\tb_x\t0.19999999999999998\t1e-7\t\t\t\tno\t",
  ]);
});

test('figures of one kind stand side by side, group by group', () => {
  const rows = ['theta_1', 'theta_groupA', 'b_y', 'mu'].map((id) => row(id));
  const ids = rows.map((each) => siblingRows(rows)(each).map(({ nodeId }) => nodeId));
  // b_y has the stem "b" and finds only itself. mu has no separator, hence no stem, and gets an
  // empty list.
  expect(ids).toEqual([['theta_1', 'theta_groupA'], ['theta_1', 'theta_groupA'], ['b_y'], []]);
});
