/*
 * Checks how a case's calculation status follows from its results, which observation entry is
 * found for a node, and in what order linked networks come. The status test starts from a fully
 * calculated fixture and changes one thing at a time.
 */
import { expect, test } from 'vitest';
import { networksInLinkOrder } from '../networks/networkOrder';
import { linkedModel, result } from '../store/testing/storeFixture';
import { caseCalcStatus } from './caseCalcStatus';
import { findFindingEntry, findObservationEntry } from './observationIndex';

test('a case is calculated when every network that it applies to has all its results', () => {
  const model = linkedModel();
  const [first, second] = model.dataSets;
  const status = (each = first, failures = {}, of = model) => caseCalcStatus(of, each, failures);
  expect(status()).toBe('calculated');
  // A recorded failure wins even though all results are there.
  expect(status(first, { 'Case 1': 'Impossible findings' })).toBe('failed');
  expect(status({ ...first, results: first.results.slice(1) })).toBe('needs');
  // Results that name no network count by node id alone, whichever network asks.
  const untagged = first.results.map(({ network, ...rest }) => rest);
  expect(status({ ...second, results: untagged })).toBe('calculated');
  expect(caseCalcStatus(model, undefined, {})).toBe('needs');

  const [weather, road] = model.networks;
  // Only the first network has results here; the other is dynamic and so never makes the case need
  // a calculation.
  const dynamic = { ...model, networks: [weather, { ...road, kind: 'dynamic' as const }] };
  const ofWeather = [result('weather', 'rain'), result('weather', 'wet')];
  expect(status({ ...first, results: ofWeather }, {}, dynamic)).toBe('calculated');
});

test('an entry that names the network goes before one that names none', () => {
  const any = { node: 'x', entries: [{ value: 'any' }] };
  const constant = { network: 'n', node: 'x', constantName: 'k', entries: [{ value: 1 }] };
  const own = { network: 'n', node: 'x', entries: [{ value: 'own' }] };
  const list = [any, constant, own];
  expect(findObservationEntry(list, 'n', 'x')).toBe(constant);
  expect(findObservationEntry(list, 'n', 'x', true)).toBe(any);
  expect(findObservationEntry(list, 'other', 'x')).toBe(any);
  expect(findFindingEntry(list, 'n', 'x')).toBe(own);
  // An entry that sets a constant is no finding, even when it is the only one for the node.
  expect(findFindingEntry([constant], 'n', 'x')).toBeUndefined();
});

test('networks are ordered from the sources on, with circles last', () => {
  const feeds = (sourceNetwork: string, targetNetwork: string) => ({
    sourceNetwork,
    targetNetwork,
    sourceNode: 'x',
    targetNode: 'x',
  });
  // Each letter of `ids` becomes a network, listed in that order.
  const order = (ids: string, links: [string, string][]) =>
    networksInLinkOrder({
      networks: [...ids].map((id) => ({ id, name: id, nodes: [], links: [] })),
      links: links.map(([from, to]) => feeds(from, to)),
      dataSets: [],
    }).map(({ id }) => id);
  // The link from C to itself does not count as a circle that holds C back.
  expect(
    order('CBA', [
      ['A', 'B'],
      ['B', 'C'],
      ['C', 'C'],
    ]),
  ).toEqual(['A', 'B', 'C']);
  // X and Y feed each other, so A goes first although it is listed last.
  expect(
    order('XYA', [
      ['X', 'Y'],
      ['Y', 'X'],
    ]),
  ).toEqual(['A', 'X', 'Y']);
});
