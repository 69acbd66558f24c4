/*
 * Checks how answers for dynamic networks, collected case by case, reach the open model, and which
 * structures rule out a single calculation. An answer is noted first and then applied, which
 * empties the collection whether or not it could be stored. The model is set anew before each
 * test.
 */
import { beforeEach, expect, test } from 'vitest';
import type { Model, Network, NetworkLink, Node } from '../../common/document/documentTypes';
import { useModelStore } from '../model/store/modelStore';
import { applyCoreDbnAnswers, coreRunsDbns, noteCoreDbnAnswers, structureNotCovered } from './coreDbnRun';
import { planNow } from './planNow';

const node = (id: string): Node => ({
  id,
  name: id,
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: ['Normal(1, 1)'] },
  },
});
const network = (id: string, more: Partial<Network> = {}): Network => ({
  id,
  name: id,
  nodes: [node('x')],
  links: [],
  ...more,
});
const steps = (id: string) => network(id, { kind: 'dynamic', dbn: { horizon: 3 } });
const link = (sourceNetwork: string, targetNetwork: string, step?: number): NetworkLink => ({
  sourceNetwork,
  sourceNode: 'x',
  targetNetwork,
  targetNode: 'x',
  ...(step && { step }),
});
const model = (networks: Network[], ...links: NetworkLink[]): Model => ({
  id: 'M',
  networks,
  links,
  dataSets: ['1', '2', '3'].map((id) => ({ id, observations: [], results: [] })),
});
/**
 * The mean is the same in all three steps, so a stored list tells which answer it came from.
 */
const answer = (mean: number) => ({ steps: 3, nodes: { x: { mean: [mean, mean, mean] } } });
const stored = () => useModelStore.getState().model.networks.find(({ id }) => id === 'D')!;

beforeEach(() => {
  useModelStore.getState().setModel(model([steps('D'), network('R')], link('D', 'R', 2)));
  useModelStore.getState().setActiveDataSet('1');
});

test('an answer is stored for what the plan asks, which is then content with it', () => {
  expect(planNow().stages).toMatchObject([
    { kind: 'dbn', id: 'D' },
    { kind: 'cases', networkIds: ['R'] },
  ]);
  // Case 1 is the active one, but a network without `caseIds` takes the answer of another case
  // when the active one has none.
  noteCoreDbnAnswers('3', { D: answer(5) });
  expect(applyCoreDbnAnswers([{ id: 'D' }, { id: 'gone' }])).toEqual({ answered: ['D'], missing: ['gone'] });
  expect(stored().dbnResult?.result.nodes?.x.mean).toEqual([5, 5, 5]);
  // The last of the three steps is shown, which has index 2.
  expect(useModelStore.getState().dbnStepIndex.D).toBe(2);
  expect(planNow().stages).toMatchObject([{ kind: 'cases', networkIds: ['R'] }]);
});

test('an answer per case is stored for all of its cases or for none', () => {
  const dbns = [{ id: 'D', caseIds: ['1', '2'] }];
  noteCoreDbnAnswers('1', { D: answer(5) });
  // Case 2 has no answer yet, so that of case 1 is not stored either.
  expect(applyCoreDbnAnswers(dbns).missing).toEqual(['D']);
  expect(stored().dbnCaseResults).toBeUndefined();
  // The attempt above used up the collection, so case 1 has to be noted again.
  for (const id of ['1', '2']) noteCoreDbnAnswers(id, { D: answer(Number(id)) });
  expect(applyCoreDbnAnswers(dbns).answered).toEqual(['D']);
  expect(stored().dbnCaseResults?.['2'].result.nodes?.x.mean).toEqual([2, 2, 2]);
});

// In the last structure S is downstream of D by way of R without being dynamic itself, so the step
// on its link to E does not help.
test.each([
  [null, model([steps('D'), network('R')], link('D', 'R', 2))],
  ['no dynamic network', model([network('R')])],
  ['two dynamic networks linked not step by step', model([steps('D'), steps('E')], link('D', 'E'))],
  [
    'a dynamic network reading a network a dynamic network feeds',
    model(
      [steps('D'), network('R'), network('S'), steps('E')],
      link('D', 'R', 2),
      link('R', 'S'),
      link('S', 'E', 1),
    ),
  ],
])('what one calculation cannot cover: %s', (reason, given) => {
  expect(structureNotCovered(given)).toBe(reason);
  // A `dbn` stage is enough to ask for steps, whatever networks the model has, so only the
  // structure and the capability decide below.
  const stages = [{ kind: 'dbn' as const, id: 'D' }];
  expect(coreRunsDbns(given, stages, { caps: { dbnPlan: true } })).toBe(reason === null);
  expect(coreRunsDbns(given, stages, { caps: {} })).toBe(false);
});
