/*
 * Checks how two states of a model are compared, for renames and for deletions. The states are
 * spread copies of one fixture, so whatever wasn't replaced is still the same object, by which a
 * renamed entry is recognised.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../common/document/documentTypes';
import { linkedModel } from '../model/store/testing/storeFixture';
import { isAnyGone, renamesBetween } from './useFollowed';

test('an id that changed in its place was renamed, also back; another list is none', () => {
  const model = linkedModel();
  const [weather, ...others] = model.networks;
  const [first, ...rest] = weather.nodes;
  const now = {
    ...model,
    networks: [{ ...weather, nodes: [{ ...first, id: 'other' }, ...rest] }, ...others],
  };
  expect(renamesBetween(model, now)!.nodeId(weather.id, first.id)).toBe('other');
  expect(renamesBetween(now, model)!.nodeId(weather.id, 'other')).toBe(first.id);
  // A rename counts only inside its own network.
  expect(renamesBetween(now, model)!.nodeId(others[0].id, 'other')).toBe('other');
  expect(renamesBetween(model, { ...model, networks: others })).toBeUndefined();

  const called = { ...model, networks: [{ ...weather, id: 'sky' }, ...others] };
  expect(renamesBetween(model, called)!.networkId(weather.id)).toBe('sky');

  // Without the `uid`, the entry in the old place passes for a new case.
  const [{ uid, ...added }] = model.dataSets;
  const replaced = { ...model, dataSets: [{ ...added, id: 'Storm' }, ...model.dataSets.slice(1)] };
  expect(renamesBetween(model, replaced)).toBeUndefined();

  const [one, ...cases] = model.dataSets;
  const isGone = (now: Model, chosen: string) => isAnyGone(model, now, ({ caseId }) => caseId(chosen));
  expect(isGone(called, one.id)).toBe(false);
  // A missing network counts although only a case was chosen; a missing case counts only when
  // chosen.
  expect(isGone({ ...model, networks: others }, one.id)).toBe(true);
  expect(isGone({ ...model, dataSets: cases }, one.id)).toBe(true);
  expect(isGone({ ...model, dataSets: cases }, cases[0].id)).toBe(false);
});
