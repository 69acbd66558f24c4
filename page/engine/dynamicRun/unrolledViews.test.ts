/*
 * Checks how networks written out from a dynamic network get their answers from that network's
 * route, and how the dynamic network then takes them over. A stubbed engine supplies the answers
 * and records the requests, so the tests can also tell when nothing was sent. The steps build on
 * one another: answering only collects results, applying writes them to the cases, and adopting
 * reads them back from there.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { Model, Network, NetworkLink, Node } from '../../../common/document/documentTypes';
import { jsonKey } from '../../model/dynamic/stepKeys';
import { useModelStore } from '../../model/store/modelStore';
import { answeringEngine } from '../client/testing/realEngine';
import { adoptUnrolledAnswers } from './adoptUnrolledAnswers';
import { plannedStepNow } from './dynamicStepKeys';
import { answerUnrolledViews, applyUnrolledWrites, type ViewNodeAnswer } from './unrolledViews';

afterEach(() => vi.unstubAllGlobals());

const node = (id: string): Node => {
  const table = { type: 'Expression' as const, expressions: ['Normal(1, 1)'] };
  return { id, name: id, configuration: { type: 'ContinuousInterval', simulated: true, table } };
};

/** Network D of two steps, written out as V and W. */
function openUnrolled(link: Partial<NetworkLink> = {}) {
  const network = (id: string, ...nodes: string[]): Network => ({
    id,
    name: id,
    nodes: nodes.map(node),
    links: [],
  });
  const dynamic = { ...network('D', 'x'), kind: 'dynamic' as const, dbn: { horizon: 2 } };
  const dataSets = ['1', '2'].map((id) => ({ id, observations: [], results: [] }));
  const model: Model = { id: 'M', networks: [dynamic], links: [], dataSets };
  // The dynamic network has to be in the store first, because its planned step is looked up there
  // by id. The views then carry the key of that plan, which ties them to it.
  useModelStore.getState().setModel(model, {});
  const unrolledFrom = { network: 'D', key: jsonKey(plannedStepNow('D').step) };
  // `x_0_carry` stands in the first view for the value that is handed on to `x_1` in the second.
  const views = [network('V', 'x_0', 'x_0_carry'), network('W', 'x_1')];
  const ends = { sourceNetwork: 'V', sourceNode: 'x_0_carry', targetNetwork: 'W', targetNode: 'x_1' };
  useModelStore.getState().setModel(
    {
      ...model,
      networks: [dynamic, ...views.map((view) => ({ ...view, unrolledFrom }))],
      links: [{ ...ends, ...link }],
    },
    {},
  );
}

/**
 * Gives the same answer to every request and returns the list of requests made.
 */
const answers = (nodes: Record<string, ViewNodeAnswer>) =>
  answeringEngine({
    'dbn/calculate': () => ({
      status: 'success',
      results: { view: { accepted: true, nodes, exact: 'exact' } },
    }),
  });
const signal = new AbortController().signal;
const bands = [1, 2, 3, 4, 5];

test('a view is answered by its dynamic network, which then takes the answers over', async () => {
  openUnrolled();
  // `x_0_carry` is left out on purpose: it has to take the answer of `x_0`, whose observed value 4
  // becomes its mean.
  const requests = answers({
    x_0: { kind: 'continuous', observed: 4 },
    x_1: { kind: 'continuous', mean: 3, sd: 1, bands, sampled: false },
  });
  const report = await answerUnrolledViews(signal);
  expect(report.answered).toMatchObject([
    { dbn: 'D', cases: 2, label: 'Calculated by its dynamic network’s route: exact' },
  ]);
  applyUnrolledWrites(report);
  const { nodeResultFor } = useModelStore.getState();
  expect(nodeResultFor('V', 'x_0_carry', '2')?.summaryStatistics?.mean).toBe(4);
  expect(nodeResultFor('W', 'x_1', '1')?.summaryStatistics).toMatchObject({ median: 3, exact: true });
  // Nothing of it was discretised, whatever engine the model has.
  expect(useModelStore.getState().model.dataSets[0].diagnostics?.W).toMatchObject({ accuracy: 'exact' });
  // With the results written, no view needs calculating, so the count stays at two requests, one
  // for each case.
  expect((await answerUnrolledViews(signal)).writes).toEqual([]);
  expect(requests).toHaveLength(2);

  // The means of the two views become one series by step: 4 from `x_0` and 3 from `x_1`.
  adoptUnrolledAnswers();
  const adopted = useModelStore.getState().dbnResults.D;
  expect(adopted.result).toMatchObject({ route: 'unrolled', nodes: { x: { mean: [4, 3] } } });
  adoptUnrolledAnswers();
  // Adopting again without new answers keeps the same object, so nothing that depends on it has to
  // change.
  expect(useModelStore.getState().dbnResults.D).toBe(adopted);
});

test('what a view’s route declines is left to the ordinary calculation, with the reason', async () => {
  openUnrolled({ type: 'MarginalForward' });
  const requests = answers({});
  // One-way links are turned down before the engine is asked, hence the empty list of requests.
  expect((await answerUnrolledViews(signal)).declined[0].reason).toContain('linked One-way');
  expect(requests).toEqual([]);
  // With the default links the engine is asked; it accepts but returns no nodes, and a partial
  // answer is not written.
  openUnrolled();
  const { declined, writes } = await answerUnrolledViews(signal);
  expect(declined).toMatchObject([{ reason: 'not every node of the view was answered' }]);
  expect(writes).toEqual([]);

  // Views written out for two steps no longer fit a horizon of three. They are passed over in
  // silence, neither answered nor declined.
  useModelStore.getState().setDbnSettings('D', { horizon: 3 });
  expect(await answerUnrolledViews(signal)).toEqual({ answered: [], declined: [], writes: [] });
});
