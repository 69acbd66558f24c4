/*
 * Checks that what stands in a network's input nodes is read back into the construct's spec. typed
 * and shared make the nodes, readBack puts them into a model with one network, and each test
 * compares the spec that comes back. Nodes are matched by id, which is why they can all bear the
 * same name.
 */
import { expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import type { LearningKind, LearningSpec } from '../../../common/document/learningTypes';
import { specWithPredictionInputs } from './predictionInputs';

/** People may call the nodes whatever they like. */
const typed = (id: string, expression: string): Node => ({
  ...{ id, name: 'My own name' },
  configuration: { type: 'ContinuousInterval', table: { type: 'Expression', expressions: [expression] } },
});

/**
 * The order of the keys is the order of the states, and it matters: the first may be a reference
 * level, the last a new group.
 */
const shared = (id: string, shares: Record<string, number>): Node => ({
  ...{ id, name: 'My own name' },
  configuration: {
    type: 'Labelled',
    states: Object.keys(shares),
    table: { type: 'Manual', probabilities: Object.values(shares).map((share) => [share]) },
  },
});

/**
 * Each node gets the input role, because nodes in other roles are not read.
 */
function readBack(kind: LearningKind, spec: LearningSpec, nodes: Node[]) {
  const roles = Object.fromEntries(nodes.map(({ id }) => [id, { role: 'input' }]));
  const model: Model = { networks: [{ id: 'n', name: 'N', nodes, links: [] }], dataSets: [] };
  return specWithPredictionInputs(model, { id: 'c', kind, network: 'n', group: '', spec, roles });
}

test('a regression keeps the new case that was typed into its network', () => {
  const spec: LearningSpec = {
    covariates: ['dose', 'blood pressure (mmHg)'],
    factors: [
      { name: 'sex', effect: 'fixed' },
      { name: 'clinic', effect: 'random' },
      { name: 'ward', effect: 'random' },
    ],
    predict: { x: [1, 1], levels: ['m', 'A', 'w1'], inputs: { old_pred: 'z' }, trials: 3 },
  };
  const nodes = [
    typed('dose_pred', ' Arithmetic( 2.5 ) '),
    typed('blood_pressure_mmHg_pred', 'Arithmetic(a + 1)'),
    typed('trials_pred', 'Arithmetic(20)'),
    shared('sex_pred', { m: 0.5, f: 0.5 }),
    shared('clinic_pred', { A: 0, 'a new clinic': 1 }),
    shared('ward_pred', { w1: 0, w2: 1 }),
  ];
  // 2.5 is a plain number and goes to x[0]. The sum has to be calculated first, so x[1] stays 1
  // and the text is kept under the node's id. No state of sex has the whole probability, so its
  // shares are kept instead of a level.
  expect(readBack('glm', spec, nodes).predict).toEqual({
    x: [2.5, 1],
    levels: ['m', '', 'w2'],
    trials: 20,
    inputs: { blood_pressure_mmHg_pred: 'Arithmetic(a + 1)' },
    levelProbabilities: { sex_pred: [0.5, 0.5] },
    levelLabels: { sex_pred: ['m', 'f'] },
  });
  // What the network holds where nothing was typed does not count as typed.
  const untouched = { ...spec, predict: { x: [], levels: ['', '', ''] } };
  // The first state of a fixed factor and an exposure of 1 are the usual contents, so neither is
  // taken for a choice.
  const usual = [shared('sex_pred', { m: 1, f: 0 }), typed('exposure_pred', 'Arithmetic(1)')];
  expect(readBack('glm', untouched, usual).predict).toEqual(untouched.predict);
});

test('several outcomes keep the new row that was typed into their network', () => {
  const spec: LearningSpec = {
    covariates: ['dose (mg)', 'age'],
    predict: { values: { 'dose (mg)': 1, age: 50 }, inputs: { age_pred: 'old' } },
  };
  const nodes = [typed('dose_mg_pred', 'Arithmetic(2.5)'), typed('age_pred', 'a + 1')];
  expect(readBack('multiResponse', spec, nodes).predict).toEqual({
    values: { 'dose (mg)': 2.5, age: 50 },
    inputs: { age_pred: 'a + 1' },
  });
});

test('a time series keeps the future of its covariates', () => {
  const spec: LearningSpec = {
    model: 'localLevel',
    covariates: ['price'],
    future: [[1], [2]],
    futureInputs: { x1_at_9: 'old' },
  };
  const nodes = [
    typed('x1_at_2', 'Arithmetic(7)'),
    typed('x1_at_1', 'Arithmetic(a)'),
    typed('x1_at_3', 'Arithmetic(8)'),
    typed('x2_at_1', 'Arithmetic(5)'),
  ];
  // x1_at_2 is step 2 of the first covariate, so 7 lands in future[1][0]. Step 3 has no row to go
  // to and is kept as text; x2 matches no covariate and is passed over.
  const read = readBack('timeSeries', spec, nodes);
  expect(read.future).toEqual([[1], [7]]);
  expect(read.futureInputs).toEqual({ x1_at_1: 'Arithmetic(a)', x1_at_3: 'Arithmetic(8)' });
  // The rows are copied before a number is written into them.
  expect(spec.future).toEqual([[1], [2]]);
});

// The columns are title, kind, input node, and the prediction before and after. Shares that are
// all 0 count as no choice, so the earlier group stays.
test.each<[string, LearningKind, Node, object, object]>([
  ['a group', 'betaBinomial', shared('group_pred', { A: 1, B: 0, new: 0 }), {}, { group: 'A' }],
  [
    'a group that the data lack now',
    'normal',
    shared('group_pred', { B: 0, new: 0 }),
    { group: 'A' },
    { group: 'A' },
  ],
  ['the new group', 'normal', shared('group_pred', { A: 0, new: 1 }), { group: 'A' }, { group: '' }],
  [
    'an uncertain group',
    'eventRate',
    shared('group_pred', { A: 0.5, new: 0.5 }),
    { group: 'A' },
    { group: 'A', levelProbabilities: { group_pred: [0.5, 0.5] }, levelLabels: { group_pred: ['A', 'new'] } },
  ],
  ['an age', 'lifetime', typed('age_pred', 'Arithmetic(12)'), { inputs: { age_pred: 'a' } }, { age: 12 }],
  ['a size', 'betaBinomial', typed('n_pred_2', 'Arithmetic(1e3)'), { input: 'a' }, { n: 1000 }],
  [
    'a size to be calculated',
    'reliabilityGrowth',
    typed('more_time', 'Normal(5, 1)'),
    { more: 2 },
    { more: 2, input: 'Normal(5, 1)' },
  ],
])('%s typed for the new case is kept', (_, kind, node, before, after) => {
  expect(readBack(kind, { predict: before }, [node]).predict).toEqual(after);
});
