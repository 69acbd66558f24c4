/*
 * Checks how the dialog's form and its data table keep in step. Each case opens a state with
 * `openedData`, changes a copy of it, and passes the copy together with the state before it to
 * `followed`, which compares the two to decide what must be read again. While `userData` is false
 * the table is built from the form; once a data set is chosen the form's rows are read from the
 * table. The last case calls `mapColumnsToRoles` directly.
 */
import { expect, test } from 'vitest';
import type { DataTable, Model } from '../../../common/document/documentTypes';
import { mapColumnsToRoles } from '../data/mapColumnsToRoles';
import { dialogDataProblem } from './dialogChecks';
import { type DialogState, dialogConstruct, followed, openedData } from './dialogData';
import { FIRST_FORM, formForKind } from './dialogForm';
import { fieldText } from './dialogSpec';

/**
 * Row B has no successes, so it must drop out when the table is read, and `site` gives the row
 * filter something to select. The mixed case of the headers shows that names match regardless of
 * case.
 */
const pumps: DataTable = {
  id: 'pumps',
  name: 'Pumps',
  columns: ['Group', 'TRIALS', 'successes', 'site'],
  rows: [
    ['A', '10', '4', 'north'],
    ['B', '20', '', 'north'],
    ['C', '30', '7', 'south'],
  ],
};
const model: Model = { networks: [], dataSets: [], dataTables: [pumps] };
const start: DialogState = { form: FIRST_FORM, editId: null, userData: false };

test('without a data set the dialog has a table that follows the form', () => {
  const opened = openedData(start, model);
  expect(opened.data).toMatchObject({
    table: { name: 'Beta-Binomial learning data', columns: ['group', 'trials (n)', 'successes (x)'] },
    map: { trials: 'trials (n)' },
  });
  const form = { ...formForKind(opened.form, 'betaBinomial', 'failureOnDemand'), name: 'Valves' };
  // The opened table is not in the model and `userData` is false, so `followed` builds the table
  // anew. It takes over the id of the table before, so the change of form does not create a second
  // table.
  const { data } = followed({ ...opened, form }, opened, model);
  expect(data!.table).toMatchObject({
    ...{ id: opened.data!.table.id, name: 'Valves data' },
    columns: ['group', 'demands (n)', 'failures (x)'],
  });
});

test('the form follows a chosen data set, its row filter and its unsaved edits', () => {
  const opened = openedData(start, model, pumps);
  expect(opened.userData).toBe(true);
  expect(opened.form.rows).toEqual([
    { group: 'A', a: '10', b: '4' },
    { group: 'C', a: '30', b: '7' },
  ]);
  const rows = { column: 'site', only: ['south'] };
  // The new `data` object is what makes `followed` read again: with the same data, draft and roles
  // it would leave the form alone. Of the two usable rows only C lies in the south.
  const filtered = followed({ ...opened, data: { ...opened.data!, rows } }, opened, model);
  expect(filtered.form.rows).toHaveLength(1);
  const draft = { ...pumps, rows: [['C', '31', '7', 'south']] };
  // The draft takes precedence over the stored table, and the row filter still applies to it, so C
  // is read with 31 trials instead of 30.
  expect(followed({ ...filtered, draft }, filtered, model).form.rows).toEqual([
    { group: 'C', a: '31', b: '7' },
  ]);
  // Data pasted over these have columns of their own.
  const pasted = { ...pumps, columns: ['plant', 'trials', 'successes (x)'], rows: [['P', '9', '2']] };
  const read = followed({ ...opened, draft: pasted }, opened, model);
  expect(read.data!.map).toEqual({ trials: 'trials', successes: 'successes (x)' });
  expect(read.form.rows).toMatchObject([{ a: '9', b: '2' }]);
  // Another kind reads the columns that it finds.
  const events = followed({ ...opened, form: formForKind(opened.form, 'eventRate') }, opened, model);
  // A change of kind changes the roles, so columns are sought again. Pumps has a group column but
  // none for events or exposure, and a stored table keeps its name whatever the form is called.
  expect(events.data).toMatchObject({ table: pumps, map: { group: 'Group' } });
});

test('data whose columns say nothing are read too: the user is asked, and a renamed column keeps its role', () => {
  const other = { ...pumps, id: 'other', columns: ['a', 'b', 'c', 'd'] };
  const held = { ...model, dataTables: [other] };
  const opened = openedData(start, held, other);
  expect(opened).toMatchObject({ userData: true, data: { table: other, map: {} } });
  const chosen = { ...opened, data: { table: other, map: { trials: 'b', successes: 'c' } } };
  // `columnsBefore` ties the new names to the old by position, so `b` is known to have become
  // `tested` and the trials role moves with it.
  const draft = { ...other, columns: ['a', 'tested', 'c', 'd'], columnsBefore: other.columns };
  const renamed = followed({ ...chosen, draft }, chosen, held);
  expect(renamed.data!.map).toEqual({ trials: 'tested', successes: 'c' });
});

test('an answer for each group asks for the column that names the groups', () => {
  const columns = ['site', 'exposure', 'Events'];
  const sites = { ...pumps, columns, rows: ['A', 'B', 'C'].map((site, i) => [site, `${9 - i / 2}`, `${i}`]) };
  const held = { ...model, dataTables: [sites] };
  const shared = openedData({ ...start, form: formForKind(FIRST_FORM, 'eventRate') }, held, sites);
  expect(shared.data!.map).toEqual({ exposure: 'exposure', events: 'Events' });
  expect(dialogDataProblem(shared, held)).toBeUndefined();
  // Pooling is part of what `followed` compares, so this change alone starts a new search for
  // columns. `site` is still not recognised as a group column, and now that is a problem.
  const perGroup = followed({ ...shared, form: { ...shared.form, pooling: 'perGroup' } }, shared, held);
  expect(dialogDataProblem(perGroup, held)).toMatch(/No column says which group each row belongs to:/);
  const data = { ...perGroup.data!, map: { ...perGroup.data!.map, group: 'site' } };
  const named = followed({ ...perGroup, data }, perGroup, held);
  expect(named.form.rows.map(({ group }) => group)).toEqual(['A', 'B', 'C']);
  expect(dialogDataProblem(named, held)).toBeUndefined();
});

test('an average reads measurements where there are no standard errors, with a prior of their size', () => {
  const rows = [['299850'], ['299740'], ['299900']];
  const speeds: DataTable = { id: 'speeds', name: 'Speeds', columns: ['value'], rows };
  const average = { ...start, form: formForKind(FIRST_FORM, 'normal') };
  const open = (table: DataTable) => openedData(average, { ...model, dataTables: [table] }, table);
  const { form, data } = open(speeds);
  expect(data!.map).toEqual({ value: 'value' });
  // With no standard error column the opening form does not fit, so the spread within groups is
  // learned instead. A lone `value` column cannot name groups either, which turns pooling from
  // `perGroup` to `shared`.
  expect(form).toMatchObject({ withinVar: 'common', pooling: 'shared' });
  expect(form.groups).toMatchObject([{ values: [299850, 299740, 299900] }]);
  // The expected figure is the middle of the three measurements; their arithmetic mean would be
  // 299830.
  expect(Number(fieldText(form, 'mean'))).toBe(299850);
  // What another name means is for the user to say.
  expect(open({ ...speeds, columns: ['speed'] }).data!.map).toEqual({});
});

test('columns are found by the saved choice, by name and by what the data set states', () => {
  const construct = dialogConstruct(start, model);
  const found = { group: 'Group', trials: 'TRIALS', successes: 'successes' };
  expect(mapColumnsToRoles(construct, pumps)).toEqual(found);
  // A saved column that the table lacks is ignored and the search by name fills in `TRIALS`, while
  // a saved column that exists wins over the name `Group`.
  expect(mapColumnsToRoles(construct, pumps, { trials: 'gone', group: 'site' })).toEqual({
    ...found,
    group: 'site',
  });
  const stated: DataTable = {
    ...pumps,
    columns: ['Plant', 'n', 'x', 'site'],
    stated: { outcomes: [], trialsColumn: 'n', groups: ['Plant'] },
  };
  // The stated trials column is used under shared pooling, but the stated group is not. `x` alone
  // does not identify the successes.
  expect(mapColumnsToRoles(construct, stated)).toEqual({ trials: 'n' });
  const lives = dialogConstruct({ ...start, form: formForKind(FIRST_FORM, 'lifetime') }, model);
  const tested = { ...pumps, columns: ['Group', 'time', 'Failed', 'site'] };
  expect(mapColumnsToRoles(lives, tested)).toMatchObject({ time: 'time', status: 'Failed' });
  const perGroup = { ...construct, spec: { ...construct.spec, pooling: 'perGroup' as const } };
  // Asking for an answer per group is what brings the stated `Plant` column in.
  expect(mapColumnsToRoles(perGroup, stated)).toEqual({ group: 'Plant', trials: 'n' });
});
