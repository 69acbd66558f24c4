/*
 * Runs regressions through the real engine to check that leaving out a regressor and bringing it
 * back keeps the user's edits to the others, and that a column with blanks is refused with advice.
 * Each test puts a small model straight into the store and then calls the same functions as the
 * interface. The first test also needs updateConstruct, since its network starts without nodes.
 */
import { expect, test } from 'vitest';
import type { GlmSpec } from '../../../common/document/learningTypes';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { buildConstructSubgraph } from '../../engine/routes/constructRoutes';
import { useModelStore } from '../../model/store/modelStore';
import { compareWithAlternatives } from './compareAlternatives';
import { compareWithoutRegressor, restoreRegressor } from './regressionInPlace';

engineForTests();

const store = useModelStore.getState;

test('a regressor that is left out and comes back leaves the others with all that was done to them', async () => {
  // The covariates' order sets the number at the end of the node ids: θ is 1 and π is 2. For i = 1
  // the row is x = [3, 3] and y = 2 · 3 + 1 = 7.
  const spec: GlmSpec = {
    ...{ family: 'gaussian', outcome: 'loss', covariates: ['θ', 'π'], sigmaPrior: 'Uniform(0, 10)' },
    rows: [1, 3, 2, 5, 4, 7].map((x, i) => ({ x: [x, (i * 3) % 5], y: 2 * x + (i % 3) })),
    predict: { x: [1, 2] },
  };
  useModelStore.setState({
    model: {
      networks: [{ id: 'net', name: 'Losses', nodes: [], links: [] }],
      dataSets: [{ id: 'Case 1', observations: [], results: [] }],
      constructs: [{ id: 'construct1', kind: 'glm', network: 'net', group: '', spec }],
    },
  });
  store().updateConstruct('construct1', await buildConstructSubgraph({ construct: 'glm', spec }), spec);
  // The edits touch π only, as a note on its coefficient and a new name and expression on its
  // prediction node, because θ is the one to be left out.
  store().setNodeNotes('net', 'b_c_x_2', 'Checked');
  store().renameNode('c_x_pred_2', 'Pressure', 'net');
  store().setNodeExpression('c_x_pred_2', ['Normal(9, 1)'], 'net');
  const before = new Map(store().model.networks[0].nodes.map((node) => [node.id, node]));
  // Takes coefficient and prediction nodes, but only those whose ids were there before, so a node
  // that came back under a new id would be missed and fail the count below.
  const regressors = () =>
    store().model.networks[0].nodes.filter(({ id }) => /^b_c_x|^c_x_pred/.test(id) && before.has(id));

  await compareWithoutRegressor('net', 'θ');
  const left = regressors();
  expect(left.map(({ name, description }) => [name, description])).toEqual([
    ['π', 'Checked'],
    ['Pressure', undefined],
  ]);
  expect(left[1].configuration.table!.expressions).toEqual(['Normal(9, 1)']);

  // All four nodes must be back under their old ids and names: a coefficient and a prediction node
  // for each of the two regressors.
  await restoreRegressor('net', 'with:θ');
  for (const { id, name } of regressors()) expect(name).toBe(before.get(id)!.name);
  expect(regressors()).toHaveLength(4);
});

test('a column with blanks cannot come back among the same rows, and says what to do', async () => {
  // The column left out has a blank in its second row, while the regression itself uses all four
  // rows.
  const spec: GlmSpec = {
    ...{ family: 'gaussian', outcome: 'loss', covariates: ['x'] },
    rows: [1, 3, 2, 5].map((x) => ({ x: [x], y: 2 * x })),
    leftOut: [{ name: 'load', values: [1, null, 4, 2] }],
  };
  useModelStore.setState({
    model: {
      networks: [{ id: 'net', name: 'Losses', nodes: [], links: [] }],
      dataSets: [{ id: 'Case 1', observations: [], results: [] }],
      constructs: [{ id: 'construct1', kind: 'glm', network: 'net', group: '', spec }],
    },
  });
  const reason = 'have no value of load. Tick it in Settings';
  // Both ways of bringing the column back, in place and as a version to compare with, must be
  // refused with the same advice.
  await expect(restoreRegressor('net', 'with:load')).rejects.toThrow(reason);
  await expect(compareWithAlternatives('net', { ids: ['with:load'] })).rejects.toThrow(reason);
});
