/*
 * Tests the inference of entry bounds against the real model store, with the engine call replaced
 * by a mock. Each test starts from a fresh model of three continuous nodes and a canned answer,
 * runs the calibration, then reads the outcome back from the store. They cover which nodes get
 * bounds, undo and redo, staleness after an edit, and a model replaced while the calculation runs.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model, Node } from '../../../common/document/documentTypes';
import { calculatePerCase } from '../../engine/client/calculatePerCase';
import { useModelStore } from '../../model/store/modelStore';
import { areBoundsStale, calibrateEntryBounds, formatBoundRange } from './calibrateEntryBounds';

// Vitest hoists this above the imports, so the calibration code receives the mock as well.
vi.mock('../../engine/client/calculatePerCase', () => ({ calculatePerCase: vi.fn() }));

const store = useModelStore.getState;
const answer = vi.mocked(calculatePerCase);
/**
 * A function, not a constant: edits replace the model, and a network held from before would show
 * old bounds.
 */
const network = () => store().model.networks[0];

const node = (id: string, changes: Partial<Node> = {}): Node => ({
  id,
  name: id,
  configuration: { type: 'ContinuousInterval', simulated: true, table: { expressions: ['Normal(0, 1)'] } },
  ...changes,
});
/**
 * The labels carry the range, from the start of the first interval to the end of the last; the
 * equal values play no part in the expected bounds.
 */
const result = (id: string, labels: string[]) => ({
  network: 'n',
  node: id,
  resultValues: labels.map((label) => ({ label, value: 0.5 })),
});

const model = (id: string): Model => ({
  id,
  networks: [
    {
      id: 'n',
      name: 'N',
      nodes: [
        node('price'),
        node('open'),
        node('fixed', { entryBounds: { min: 0, max: 1, source: 'manual' } }),
      ],
      links: [],
      entryValidation: { referenceCase: 'Base' },
    },
  ],
  dataSets: [
    { id: 'Base', observations: [{ network: 'n', node: 'price', entries: [{ value: 3 }] }], results: [] },
  ],
});

// The reset also clears recorded calls, so that the first call seen in a test is its own.
beforeEach(() => {
  store().setModel(model('one'));
  answer.mockReset();
  answer.mockResolvedValue([
    {
      id: '__calibration__',
      engine: 'dd',
      results: [
        result('price', ['1 - 2', '2 - 3.5']),
        result('open', ['-Infinity - 2', '2 - 3']),
        result('fixed', ['5 - 6', '6 - 7']),
      ],
    },
  ]);
});

// Only price counts: its intervals 1 - 2 and 2 - 3.5 join to 1 – 3.5. The range of open starts at
// -Infinity and gives no bounds, and fixed keeps its manual 0 – 1 although its result lies at 5 –
// 7.
test('one calculation gives each node its range, but for those with bounds of the user', async () => {
  expect(await calibrateEntryBounds('none')).toEqual({ ok: true, count: 1, networks: 1 });
  expect(answer.mock.calls[0][0].dataSets).toEqual([
    { id: '__calibration__', observations: [], results: [] },
  ]);
  expect(network().nodes.map(({ entryBounds }) => formatBoundRange(entryBounds))).toEqual([
    '1 – 3.5',
    '—',
    '0 – 1',
  ]);
  expect(network().entryValidation).toMatchObject({ enabled: true, basis: 'none', referenceCase: 'Base' });
  expect(store()).toMatchObject({ dirty: true, calibrating: false });

  // One undo takes back the whole inference. Redo restores the signature along with the bounds, so
  // they are not stale until a node is added.
  store().undo();
  expect(network().nodes[0].entryBounds).toBeUndefined();
  store().redo();
  expect(areBoundsStale(network())).toBe(false);
  store().setActiveNetwork('n');
  store().addNode();
  expect(areBoundsStale(network())).toBe(true);
});

// The mock swaps the model before it answers, which puts the change between the sending and the
// applying.
test("a case's observations go along, and an answer for a model that was closed is dropped", async () => {
  answer.mockImplementation(async () => {
    store().setModel(model('two'));
    return [{ id: '__calibration__', engine: 'dd', results: [result('price', ['1 - 2', '2 - 3'])] }];
  });
  expect(await calibrateEntryBounds('current', 'Base')).toMatchObject({
    ok: false,
    error: 'The model changed meanwhile, so nothing was applied.',
  });
  expect(answer.mock.calls[0][0].dataSets[0].observations).toHaveLength(1);
  expect(network().nodes[0].entryBounds).toBeUndefined();
});
