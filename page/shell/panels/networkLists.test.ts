/*
 * Checks the lists of networks and nodes against one linked model in two states: fully calculated,
 * and with the results of the road missing in the second case. The tests cover the marks of
 * networks and groups, the sections of nodes, and the filters of the status grid.
 */
import { expect, test } from 'vitest';
import type { NodeGroup } from '../../../common/document/documentTypes';
import { linkedModel } from '../../model/store/testing/storeFixture';
import { statusSections } from './networkStatusRows';
import { groupMarks, networkMarks, nodeSections } from './networksTreeData';

const calculated = linkedModel();
const [weather, road] = calculated.networks;
/** The road has no results in the second case. */
const stale = linkedModel({
  dataSets: calculated.dataSets.map((each, i) =>
    i === 1 ? { ...each, results: each.results.filter(({ network }) => network !== 'road') } : each,
  ),
});
/**
 * Case 1 has failed too, but both networks still have their results there, so it marks neither.
 * 'Gone' names no case of the model.
 */
const failures = { 'Case 1': 'Out of memory', 'Case 2': 'No answer', Gone: 'Deleted since' };

test('a failure marks only the networks that it left without results', () => {
  const marks = networkMarks(stale, 'Case 2', failures, new Map());
  expect(marks.get('weather')).toMatchObject({ failedCases: [], needsCalc: false });
  expect(marks.get('road')).toMatchObject({ failedCases: ['Case 2'], needsCalc: true });
  expect(groupMarks([weather, road], marks)).toMatchObject({ failedCases: ['Case 2'], needingCalc: [road] });
});

test('nodes stand under their groups; groups of constants alone are no headings', () => {
  const group = (id: string, members: string[]): NodeGroup => ({
    id,
    network: 'weather',
    label: id,
    members,
  });
  const sections = (...groups: NodeGroup[]) =>
    nodeSections(weather, groups).map(({ heading, nodes }) => [heading?.label, ...nodes.map(({ id }) => id)]);
  // 'rain rate' is a constant and no node, so the group stays empty and the only section goes
  // without a heading.
  expect(sections(group('Rates', ['rain rate']))).toEqual([[undefined, 'rain', 'wet']]);
  expect(sections(group('Rates', ['rain rate']), group('Sky', ['rain', 'gone']))).toEqual([
    ['Sky', 'rain'],
    ['Ungrouped', 'wet'],
  ]);
});

test('the filters of the status grid', () => {
  // A network without nodes, which passes no filter but 'all'.
  const empty = { id: 'new', name: 'New', nodes: [], links: [] };
  const groups = [{ id: 'g', label: 'Roads', members: ['road', 'gone'] }];
  const model = { ...stale, groups, networks: [...stale.networks, empty] };
  const shown = (...[filter, caseId, errors = {}]: [Parameters<typeof statusSections>[1], string, object?]) =>
    statusSections(model, filter, caseId, errors as Record<string, string>).map(({ label, networks }) => [
      label,
      ...networks.map(({ id }) => id),
    ]);
  expect(shown('all', 'Case 1')).toEqual([
    ['Roads', 'road'],
    ['Ungrouped', 'weather', 'new'],
  ]);
  expect(shown('needs', 'Case 2')).toEqual([['Roads', 'road']]);
  // The same network as above is now counted as failed, so it no longer shows as merely needing
  // calculation.
  expect(shown('needs', 'Case 2', failures)).toEqual([]);
  // The road failed in Case 2, yet it is listed while Case 1 is active: this filter looks at all
  // cases.
  expect(shown('failed', 'Case 1', failures)).toEqual([['Roads', 'road']]);
  expect(shown('data', 'Case 1')).toEqual([['Ungrouped', 'weather']]);
  expect(shown('nodata', 'Case 1')).toEqual([['Roads', 'road']]);
});
