/*
 * Checks which data roles a column may take when the user ticks it, and the message for a ticked
 * column that still has no role. Each case builds a construct from the dialog's own form and spec
 * functions, then asks for the roles with a table and the map chosen so far. The expected keys are
 * compared in order, so a reordering of the offered roles fails too.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import { FIRST_FORM, formForKind } from '../dialog/dialogForm';
import { dialogSpec } from '../dialog/dialogSpec';
import type { RoleMap } from './mapColumnsToRoles';
import { openColumnsProblems, rolesForTick } from './tickedRoles';

const table: DataTable = {
  id: 't',
  name: 'Data',
  columns: ['hours', 'event', 'supplier', 'plant', 'years', 'faults', 'sd_error', 'state'],
  rows: [
    ['120.5', '1', 'A', '1', '3', '1', '0.4', 'alive'],
    ['88', '0', 'B', '2', '5', '0', '0.7', 'dead'],
    ['310', '1', 'A', '1', '8', '4', '0.5', 'dead'],
  ],
};

// Each case holds the construct's kind, the ticked column, the roles already filled and the keys
// expected. A filled role is not offered again: with `time` and `status` taken, "event" can only
// be a `group`.
test.each<[string, string, RoleMap, string[]]>([
  ['lifetime', 'hours', {}, ['time']],
  ['lifetime', 'event', {}, ['status']],
  ['lifetime', 'state', { time: 'hours' }, ['status']],
  ['lifetime', 'supplier', {}, ['group']],
  ['lifetime', 'event', { time: 'hours', status: 'state' }, ['group']],
  // Codes of a status, or numbers of groups.
  ['lifetime', 'plant', {}, ['group', 'status']],
  ['eventRate', 'years', {}, ['events', 'exposure']],
  ['eventRate', 'hours', {}, ['exposure']],
  ['eventRate', 'faults', { exposure: 'years' }, ['events']],
  ['normal', 'sd_error', {}, ['estimate', 'se']],
  ['multinomial', 'supplier', {}, ['category']],
  ['multinomial', 'faults', {}, ['category', 'count']],
  ['betaBinomial', 'supplier', {}, ['group', 'split1']],
  ['betaBinomial', 'supplier', { group: 'plant', split1: 'state' }, ['split2']],
])('%s: “%s” may be, with %j', (kind, column, map, roles) => {
  // The cast only satisfies the type checker; the kind from the case is what is passed at run
  // time.
  const form = formForKind(FIRST_FORM, kind as 'lifetime');
  // Only the betaBinomial cases use this form, whose groups and learned prior go with the `group`
  // and `split` roles expected there.
  const learned = { ...form, pooling: 'perGroup' as const, priorTreatment: 'learned' as const };
  const construct = { kind: form.kind, spec: dialogSpec(kind === 'betaBinomial' ? learned : form) };
  expect(rolesForTick(construct, table, map, column).map(({ key }) => key)).toEqual(roles);
});

test('the numbers of the rows are no measurement', () => {
  // The first column runs from 1 to 30 without a gap, while the second repeats the 11 values 0 to
  // 10, so only the first can pass for row numbers.
  const rows = Array.from({ length: 30 }, (_, i) => [`${i + 1}`, `${(i * 7) % 11}`]);
  const numbered = { ...table, columns: ['unit', 'hours'], rows };
  const construct = { kind: 'lifetime' as const, spec: dialogSpec(formForKind(FIRST_FORM, 'lifetime')) };
  const rolesOf = (name: string) => rolesForTick(construct, numbered, {}, name).map(({ key }) => key);
  expect([rolesOf('unit'), rolesOf('hours')]).toEqual([['group'], ['time']]);
});

test.each([
  ['status', ['F', 'S'], ['status']],
  ['outcome', ['failed', 'running'], ['group', 'status']],
  ['site', ['East', 'West'], ['group']],
])('“%s” with %j, which no status is called, is not taken for something else', (name, words, roles) => {
  const data = { ...table, columns: [name], rows: words.map((word) => [word]) };
  const construct = { kind: 'lifetime' as const, spec: dialogSpec(formForKind(FIRST_FORM, 'lifetime')) };
  expect(rolesForTick(construct, data, {}, name).map(({ key }) => key)).toEqual(roles);
});

test('a ticked column that is nothing yet is asked for', () => {
  // "hours" already has a role in the map and "gone" is not in the table, so just "event" is asked
  // about.
  const open = ['event', 'hours', 'gone'];
  expect(openColumnsProblems({ table, map: { time: 'hours' }, open })).toEqual([
    'Say what “event” is, or untick it.',
  ]);
});
