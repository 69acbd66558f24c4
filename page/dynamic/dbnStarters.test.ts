/*
 * Checks how starter networks and matrix models get into the model store, with the engine's answer
 * replaced by a fixed network of three states. The store itself is real, so a test opens a new
 * model, starts an addition and then looks at the networks it finds there. Several tests leave the
 * addition un-awaited and change the store or abort first, which puts that change between the
 * request and its answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { useModelStore } from '../model/store/modelStore';
import { startDbnStarter, starterSeriesSpec, startMatrixModel } from './dbnStarters';
import { MATRIX_TEMPLATES } from './stateSpace/matrixTemplates';

const { getState } = useModelStore;
/**
 * Vitest lifts vi.mock above the imports, so the function its factory refers to has to be created
 * in vi.hoisted to exist by then.
 */
const answer = vi.hoisted(() => ({ step: vi.fn() }));
vi.mock('../engine/routes/dbnRoutes', () => ({ seriesStep: answer.step }));

const node = (id: string, name: string) => ({ id, name, configuration: {} });

beforeEach(() => {
  getState().newModel();
  // The numbers in the names matter: a model with two states has a name for State 1 and State 2
  // but none for State 10. The null cell stands for a step without a value.
  answer.step.mockImplementation(async (_spec: object, name: string) => ({
    network: {
      id: 'step',
      name,
      kind: 'dynamic',
      nodes: [node('s1', 'State 1'), node('s2', 'State 2'), node('s10', 'State 10')],
      links: [],
      dbn: { horizon: 12 },
      fromSeries: { model: 'localLevel' },
    },
    dataTable: { id: 'values', name: 'Values', columns: ['month', 'value'], rows: [[1, null]] },
  }));
});
afterEach(() => vi.clearAllMocks());

const names = () => getState().model.networks.map(({ name }) => name);

test('the input of the example is off for 70 months, then on, and stays on in the forecast', () => {
  const { series, future, covariates } = starterSeriesSpec('intervention');
  expect(series).toHaveLength(120);
  expect(series.map(({ x }) => x![0]).indexOf(1)).toBe(70);
  expect([covariates, future]).toEqual([['after'], Array(12).fill([1])]);
});

test('rows of the own data after the last value give the forecast its steps and its input', async () => {
  // The last two rows have an input but no value, so they become the forecast: horizon 2 with
  // inputs 0 and 1. Cut to three rows, nothing follows the last value and the 12 example steps are
  // used.
  const rows = ['5,1', '7,0', '6,1', ',0', ',1'].map((line) => line.split(','));
  const columns = ['value', 'open'];
  const specWith = async (given: string[][]) => {
    getState().newModel();
    getState().putDataTable({ id: 'own', name: 'Own', columns, rows: given });
    await startDbnStarter('intervention');
    return answer.step.mock.lastCall![0];
  };
  expect(await specWith(rows)).toMatchObject({ horizon: 2, future: [[0], [1]] });
  expect(await specWith(rows.slice(0, 3))).toMatchObject({ horizon: 12, future: Array(12).fill([1]) });
});

test('a starter takes the place of the empty network of a new model, but not of one drawn in meanwhile', async () => {
  const [{ id }] = getState().model.networks;
  await startDbnStarter('localLevel', id);
  const [network] = getState().model.networks;
  expect(names()).toEqual(['A level']);
  expect(network.fromSeries).toBeUndefined();
  // The engine's row [1, null] is stored as text cells, the null as an empty one.
  expect(getState().model.dataTables).toMatchObject([{ id: network.dbn!.tableId, rows: [['1', '']] }]);

  getState().newModel();
  const started = startDbnStarter('localTrend', getState().model.networks[0].id);
  // The starter is still waiting for its answer here, so the node is drawn in before the network
  // is checked for being empty.
  getState().addNode();
  await started;
  expect(names()).toEqual([expect.any(String), 'A level and a trend']);
});

test('nothing is added to another model, nor when the engine refuses', async () => {
  const started = startDbnStarter('localLevel');
  // A new model has another id, which the addition compares after the engine has answered.
  getState().newModel();
  await started;
  answer.step.mockRejectedValue(new Error('No.'));
  await startDbnStarter('localLevel');
  expect(names()).toHaveLength(1);
  const { model } = MATRIX_TEMPLATES[2];
  const data = { kind: 'example', steps: 5 } as const;
  // The matrix route passes the error on to its caller, where the starter route above turned the
  // same refusal into a notice and resolved.
  await expect(startMatrixModel(model, data, 5, 'Own')).rejects.toThrow('No.');
});

test('a model whose editor was closed meanwhile is not added', async () => {
  const closing = new AbortController();
  const data = { kind: 'example', steps: 5 } as const;
  const added = startMatrixModel(MATRIX_TEMPLATES[0].model, data, 5, 'Own', undefined, closing.signal);
  // The mocked engine ignores the signal, so the rejection comes from the check made after the
  // answer.
  closing.abort();
  await expect(added).rejects.toThrow();
  expect(names()).toHaveLength(1);
});

test('the states of a model written as its matrices keep their names', async () => {
  const { model } = MATRIX_TEMPLATES[2];
  const id = await startMatrixModel(model, { kind: 'example', steps: 5 }, 5, 'Own model');
  const network = getState().model.networks.find((each) => each.id === id)!;
  expect(network.nodes.map(({ name }) => name)).toEqual(['Position', 'Speed', 'State 10']);
  expect(network.description).toMatch(/^A state-space model written from its matrices/);
});
