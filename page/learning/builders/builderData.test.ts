/*
 * Checks which data set a network ends up reading after its form is used, and which name the
 * network gets. The data tests put tables and a construct into the one shared model store, call
 * the builder functions and read the store again. Each sets its own tables and constructs first,
 * so nothing stored by an earlier test counts. The name test needs no store, as `builderName`
 * works from the model it is given.
 */
import { expect, test } from 'vitest';
import type { DataTable, Model } from '../../../common/document/documentTypes';
import { keepAnalysisData } from '../../calculation/run/storeDrafts';
import { withText } from '../../data/tables/dataTableDraft';
import { ANALYSIS_DATA } from '../../model/store/drafts';
import { useModelStore } from '../../model/store/modelStore';
import { bindBuilderData, withSeparateCopy } from './builderData';
import { builderName } from './builderName';

test('other data that were pasted over a data set are stored beside it, whatever their columns are called', async () => {
  // Its origin matters: an example read by no other construct would be overwritten by the paste
  // instead of kept.
  const stored: DataTable = {
    ...{ id: 'harbour', name: 'Harbour 2023', columns: ['price'], rows: [['5']] },
    origin: { kind: 'dialog' },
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
  const pasted = withText(stored, 'price\n7')!;
  const others = await bindBuilderData('construct1', {
    data: { table: stored, map: { value: 'price' } },
    draft: pasted,
  });
  const { dataTables = [], constructs = [] } = useModelStore.getState().model;
  // Nothing was rebuilt for other networks: a data set stored as a new one has no other readers
  // yet.
  expect(others).toEqual([]);
  expect(dataTables[0]).toBe(stored);
  expect(dataTables[1]).toMatchObject({ columns: ['price'], rows: [['7']] });
  // If the mark stayed, binding this table again would split off yet another data set.
  expect(dataTables[1].isOther).toBeUndefined();
  expect(constructs[0].dataTable).toEqual({ id: dataTables[1].id, map: { value: 'price' } });

  // Also when the form goes without an analysis.
  useModelStore.getState().setDraft(ANALYSIS_DATA, pasted);
  // The draft still has the id of the stored table, so this adds a third data set, with a number
  // because the name is taken.
  keepAnalysisData();
  expect(useModelStore.getState().model.dataTables!.map(({ name, rows }) => [name, rows[0][0]])).toEqual([
    ['Harbour 2023', '5'],
    ['New network data', '7'],
    ['Harbour 2023 2', '7'],
  ]);
});

test.each([
  ['Linear regression: Day', undefined, 'Linear regression: Ozone'],
  ['Linear regression: Day 2', undefined, 'Linear regression: Ozone'],
  // The form would have given it another number.
  ['Linear regression: Day 2024', undefined, 'Linear regression: Day 2024'],
  ['Summer', undefined, 'Summer'],
  ['Linear regression: Day', 'Summer', 'Summer'],
])('“%s” with “%s” typed is called “%s” once it is about another column', (name, typed, now) => {
  const opened = 'Linear regression: Day';
  // For “Day 2” another network holds the plain name, so the form would have proposed exactly “Day
  // 2” and the name follows the new column. “Day 2024” is not that proposal and stays.
  const others = name === opened ? [] : [{ id: 'other', name: opened }];
  const model = {
    networks: [...others, { id: 'net', name }],
    constructs: [{ id: 'own', network: 'net' }],
  } as unknown as Model;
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
  // The same table object as in the store, with an unsaved edit from 1 to 2 beside it.
  const held = { data: { table: shared, map: dataTable.map }, draft: { ...shared, rows: [['2']] } };
  const { data, draft } = withSeparateCopy('own', held);
  // The edit has moved into `data`, under the id and name of the copy. Left under the shared id,
  // binding would save the 2 into the data set that others may read.
  expect(draft).toBeUndefined();
  await bindBuilderData('own', { data: data! });
  const { dataTables = [], constructs = [] } = useModelStore.getState().model;
  expect(dataTables.map(({ rows }) => rows)).toEqual([[['1']], [['2']]]);
  expect(constructs[0].dataTable!.id).toBe(dataTables[1].id);
});
