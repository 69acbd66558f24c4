import { expect, test } from 'vitest';
import type { DataTable, Model } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { bindBuilderData } from './builderData';

test('other data that were pasted over a data set are stored beside it', async () => {
  const stored: DataTable = {
    id: 'harbour',
    name: 'Harbour',
    columns: ['depth', 'wind'],
    rows: [['1', '2']],
  };
  const { model } = useModelStore.getState();
  const construct = {
    id: 'construct1',
    kind: 'distributionFit',
    network: 'net',
    group: '',
    spec: { rows: [] },
  };
  useModelStore.setState({
    model: { ...model, dataTables: [stored], constructs: [construct] } as unknown as Model,
  });
  const pasted = { ...stored, columns: ['price'], rows: [['7']] };
  const others = await bindBuilderData('construct1', {
    data: { table: stored, map: { value: 'price' } },
    draft: pasted,
  });
  const { dataTables = [], constructs = [] } = useModelStore.getState().model;
  expect(others).toEqual([]);
  expect(dataTables[0]).toBe(stored);
  expect(dataTables[1]).toMatchObject({ columns: ['price'], rows: [['7']] });
  expect(constructs[0].dataTable).toEqual({ id: dataTables[1].id, map: { value: 'price' } });
});
