import { expect, test } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import type { LearningKind, LearningSpec } from '../../../common/document/learningTypes';
import { specWithPredictionInputs } from './predictionInputs';

const typed = (name: string, expression: string, id = name): Node => ({
  ...{ id, name },
  configuration: { type: 'ContinuousInterval', table: { type: 'Expression', expressions: [expression] } },
});

const shared = (name: string, shares: Record<string, number>): Node => ({
  ...{ id: name, name },
  configuration: {
    type: 'Labelled',
    states: Object.keys(shares),
    table: { type: 'Manual', probabilities: Object.values(shares).map((share) => [share]) },
  },
});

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
    typed('dose (new case)', ' Arithmetic( 2.5 ) '),
    typed('blood pressure (mmHg) (new case)', 'Arithmetic(a + 1)'),
    typed('Trials (new case)', 'Arithmetic(20)'),
    shared('sex (new case)', { m: 0.5, f: 0.5 }),
    shared('clinic (new case)', { A: 0, 'a new clinic': 1 }),
    shared('ward (new case)', { w1: 0, w2: 1 }),
  ];
  expect(readBack('glm', spec, nodes).predict).toEqual({
    x: [2.5, 1],
    levels: ['m', '', 'w2'],
    trials: 20,
    inputs: { blood_pressure_mmHg_pred: 'Arithmetic(a + 1)' },
    levelProbabilities: { sex_pred: [0.5, 0.5] },
  });
  // What the network holds where nothing was typed does not count as typed.
  const untouched = { ...spec, predict: { x: [], levels: ['', '', ''] } };
  const usual = [shared('sex (new case)', { m: 1, f: 0 }), typed('Exposure (new case)', 'Arithmetic(1)')];
  expect(readBack('glm', untouched, usual).predict).toEqual(untouched.predict);
});

test('several outcomes keep the new row that was typed into their network', () => {
  const spec: LearningSpec = {
    covariates: ['dose (mg)', 'age'],
    predict: { values: { 'dose (mg)': 1, age: 50 }, inputs: { age_pred: 'old' } },
  };
  const nodes = [typed('dose (mg) (new case)', 'Arithmetic(2.5)'), typed('age (new case)', 'a + 1')];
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
    typed('price at step 2', 'Arithmetic(7)'),
    typed('price at step 1', 'Arithmetic(a)'),
    typed('price at step 3', 'Arithmetic(8)'),
    typed('other at step 1', 'Arithmetic(5)'),
  ];
  const read = readBack('timeSeries', spec, nodes);
  expect(read.future).toEqual([[1], [7]]);
  expect(read.futureInputs).toEqual({ x1_at_1: 'Arithmetic(a)', x1_at_3: 'Arithmetic(8)' });
  expect(spec.future).toEqual([[1], [2]]);
});

test.each<[string, LearningKind, Node, object, object]>([
  ['a group', 'betaBinomial', shared('Group (new case)', { A: 1, B: 0, new: 0 }), {}, { group: 'A' }],
  ['the new group', 'normal', shared('Group (new case)', { A: 0, new: 1 }), { group: 'A' }, { group: '' }],
  [
    'an uncertain group',
    'eventRate',
    shared('Group (new case)', { A: 0.5, new: 0.5 }),
    { group: 'A' },
    { group: 'A', levelProbabilities: { group_pred: [0.5, 0.5] } },
  ],
  [
    'an age',
    'lifetime',
    typed('Age reached (new case)', 'Arithmetic(12)'),
    { inputs: { age_pred: 'a' } },
    { age: 12 },
  ],
  ['a size', 'betaBinomial', typed('Trials', 'Arithmetic(1e3)', 'n_pred_2'), { input: 'a' }, { n: 1000 }],
  [
    'a size to be calculated',
    'reliabilityGrowth',
    typed('More', 'Normal(5, 1)', 'more_time'),
    { more: 2 },
    { more: 2, input: 'Normal(5, 1)' },
  ],
])('%s typed for the new case is kept', (_, kind, node, before, after) => {
  expect(readBack(kind, { predict: before }, [node]).predict).toEqual(after);
});
