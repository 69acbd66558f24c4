import { expect, test } from 'vitest';
import type { DataTable, Model } from '../../../common/document/documentTypes';
import { useModelStore } from '../../model/store/modelStore';
import { bindBuilderData, withSeparateCopy } from './builderData';
import { builderName } from './builderName';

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

test.each([
  ['Linear regression: Day', undefined, 'Linear regression: Ozone'],
  ['Linear regression: Day 2', undefined, 'Linear regression: Ozone'],
  ['Summer', undefined, 'Summer'],
  ['Linear regression: Day', 'Summer', 'Summer'],
])('“%s” with “%s” typed is called “%s” once it is about another column', (name, typed, now) => {
  const model = {
    networks: [{ id: 'net', name }],
    constructs: [{ id: 'own', network: 'net' }],
  } as unknown as Model;
  const opened = 'Linear regression: Day';
  expect(builderName(model, 'own', typed, 'Linear regression: Ozone', opened).inEffect).toBe(now);
  expect(builderName(model, 'own', undefined, opened, opened).inEffect).toBe(name);
});

test('a network with a separate copy takes the open edits along, and the shared data set keeps its rows', async () => {
  const shared: DataTable = { id: 'shared', name: 'Shared', columns: ['value'], rows: [['1']] };
  const { model } = useModelStore.getState();
  const dataTable = { id: 'shared', map: { value: 'value' } };
  const construct = { id: 'own', kind: 'distributionFit', network: 'net', group: '', spec: {}, dataTable };
  useModelStore.setState({
    model: { ...model, dataTables: [shared], constructs: [construct] } as unknown as Model,
  });
  const held = { data: { table: shared, map: dataTable.map }, draft: { ...shared, rows: [['2']] } };
  const { data, draft } = withSeparateCopy('own', held);
  expect(draft).toBeUndefined();
  await bindBuilderData('own', { data: data! });
  const { dataTables = [], constructs = [] } = useModelStore.getState().model;
  expect(dataTables.map(({ rows }) => rows)).toEqual([[['1']], [['2']]]);
  expect(constructs[0].dataTable!.id).toBe(dataTables[1].id);
});
