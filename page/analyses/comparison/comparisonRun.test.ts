/*
 * Weighs two dynamic networks from end to end and checks the gap between their log evidences
 * against one worked out by hand. The model goes into the store, is calculated there and is read
 * back before the comparison. The networks differ by an offset of 4 in sales alone, so nothing
 * else can part them.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { calculateCommand } from '../../calculation/run/calculateCommand';
import { numberNode } from '../../engine/client/testing/numberNode';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { useModelStore } from '../../model/store/modelStore';
import { compareNetworks } from './comparisonRun';

engineForTests();
beforeEach(() => {
  for (const level of ['info', 'warn', 'error'] as const)
    vi.spyOn(console, level).mockImplementation(() => {});
});

test('networks over time are weighed with what they read of another', async () => {
  const dynamic = (id: string, sales: string) => ({
    id,
    name: id,
    kind: 'dynamic' as const,
    nodes: [
      { ...numberNode('growth', 'Normal(0, 1)'), timeRole: 'static' as const },
      numberNode('sales', sales),
    ],
    links: [{ parent: 'growth', child: 'sales' }],
    dbn: { tableId: 't', horizon: 0 },
  });
  // What is read of Prices takes the place of the network's own Normal(0, 1). With that prior,
  // sales would centre on 0 and 4, the observed 2 would lie midway, and the gap would be 0.
  const link = (targetNetwork: string) => ({
    ...{ sourceNetwork: 'prices', sourceNode: 'growth' },
    ...{ targetNetwork, targetNode: 'growth' },
  });
  const model: Model = {
    id: 'compared',
    networks: [
      { id: 'prices', name: 'Prices', nodes: [numberNode('growth', 'Normal(2, 4)')], links: [] },
      dynamic('near', 'Normal(growth, 1)'),
      dynamic('far', 'Normal(growth + 4, 1)'),
    ],
    links: [link('near'), link('far')],
    dataTables: [{ id: 't', name: 'Times', columns: ['sales'], rows: [['2']] }],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'particle' },
  };
  useModelStore.getState().setModel(model, {});
  await calculateCommand();
  const run = { model: useModelStore.getState().model, signal: new AbortController().signal, calcId: 'c' };
  const analysis = {
    scope: { networkId: '*', dataSetId: 'Case 1' },
    settings: { networkIds: ['near', 'far'] },
  };
  const { candidates } = await compareNetworks({ ...run, calculates: false }, analysis);
  // Both expect a spread of √5, one of them 4 too high.
  const [near, far] = candidates!.map(({ logEvidence }) => logEvidence!);
  // Sales has variance 4 + 1 = 5 around 2 and around 6, so the observed 2 costs `far` 4² / (2 · 5)
  // = 1.6 more; the tolerance leaves room for sampling.
  expect(Math.abs(near - far - 16 / 10)).toBeLessThan(0.1);
});
