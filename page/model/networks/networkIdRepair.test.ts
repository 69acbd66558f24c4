/*
 * Checks the repair of network ids and the filling of empty names on small models built by two
 * helpers. The tests cover an invalid id with the references that must follow it, ids that stand
 * twice, and missing names. Each test ends by running its function again on the result and expects
 * the very same object, so a repaired model causes no further change.
 */
import { expect, test } from 'vitest';
import type { Model, Network } from '../../../common/document/documentTypes';
import { fillMissingNames, repairNetworkIds } from './networkIdRepair';

const network = (id: string, more: Partial<Network> = {}): Network => ({
  id,
  name: id,
  nodes: [],
  links: [],
  ...more,
});
const node = (id: string, variables?: string[]) => ({
  id,
  name: id,
  configuration: { type: 'Boolean' as const, variables: variables?.map((name) => ({ name, value: 1 })) },
});

test('an invalid network id is replaced wherever the model names it; names in expressions are only reported', () => {
  // The scope `*` names no single network, and a title is free text even when it equals the old
  // id, so this analysis must come back as the same object.
  const untouched = {
    id: 'b',
    kind: 'risk' as const,
    title: '2024 plan',
    scope: { networkId: '*' },
    settings: {},
  };
  const model: Model = {
    networks: [
      network('2024 plan', { nodes: [node('my node', ['rate', 'pi']), node('mean')] }),
      network('net_2024_plan'),
      network('View', { seriesViewOf: { network: '2024 plan' } }),
    ],
    links: [{ sourceNetwork: 'View', sourceNode: 'a', targetNetwork: '2024 plan', targetNode: 'b' }],
    dataSets: [
      {
        id: 'c',
        observations: [{ network: '2024 plan', node: 'b', entries: [] }],
        interventions: [{ network: '2024 plan', node: 'b', value: 1 }],
        results: [],
        diagnostics: { '2024 plan': {}, View: {} },
      },
    ],
    analyses: [
      {
        id: 'a',
        kind: 'risk',
        title: '2024 plan',
        scope: { networkId: '2024 plan' },
        settings: { networkIds: ['View', '2024 plan'], label: '2024 plan' },
        data: { rows: [{ bestNetwork: '2024 plan' }] },
      },
      untouched,
    ],
  };
  const { model: repaired, renames, unfixable } = repairNetworkIds(model);
  // Plain `net_2024_plan` already belongs to the second network, hence the number at the end.
  const id = 'net_2024_plan_2';

  expect(renames).toEqual([{ scope: 'network', from: '2024 plan', to: id }]);
  // The reports name the network by its old id, because they are gathered before the renaming.
  // Each node comes before its own constants, and `rate` is absent because it can be used.
  expect(unfixable).toEqual([
    { scope: 'node', network: '2024 plan', id: 'my node' },
    { scope: 'constant', network: '2024 plan', id: 'pi' },
    { scope: 'node', network: '2024 plan', id: 'mean' },
  ]);
  expect(repaired.networks.map((each) => each.id)).toEqual([id, 'net_2024_plan', 'View']);
  expect(repaired.networks[2].seriesViewOf).toEqual({ network: id });
  expect(repaired.links![0]).toMatchObject({ sourceNetwork: 'View', targetNetwork: id });
  expect(repaired.dataSets[0].observations[0].network).toBe(id);
  expect(repaired.dataSets[0].interventions![0].network).toBe(id);
  expect(Object.keys(repaired.dataSets[0].diagnostics!)).toEqual([id, 'View']);
  expect(repaired.analyses![0]).toMatchObject({
    title: '2024 plan',
    scope: { networkId: id },
    settings: { networkIds: ['View', id], label: '2024 plan' },
    data: { rows: [{ bestNetwork: id }] },
  });
  expect(repaired.analyses![1]).toBe(untouched);
  expect(repairNetworkIds(repaired).model).toBe(repaired);
});

test('ids that stand twice: the first keeps them, with all that refers to them', () => {
  const model: Model = {
    networks: [network('a', { nodes: [node('x'), node('x'), node('x_2'), node('x')] }), network('a')],
    dataSets: ['Case 1', 'Case 1', 'Case 1'].map((id) => ({ id, observations: [], results: [] })),
  };
  const { model: repaired, repeated } = repairNetworkIds(model);
  const [first, second] = repaired.networks;
  const ids = (items: { id: string }[]) => items.map(({ id }) => id);
  expect(ids(repaired.networks)).toEqual(['a', 'a_2']);
  expect(ids(first.nodes)).toEqual(['x', 'x_3', 'x_2', 'x_4']);
  expect(ids(repaired.dataSets)).toEqual(['Case 1', 'Case 1 2', 'Case 1 3']);
  // Two nodes, one network and two cases got new ids.
  expect(repeated).toHaveLength(5);
  expect(second.name).toBe('a');
  expect(repairNetworkIds(repaired).model).toBe(repaired);
});

test('what has no name takes its id', () => {
  // An empty string and a null both count as no name.
  const model = {
    networks: [network('a', { name: '', nodes: [{ ...node('x'), name: null as never }] })],
    dataSets: [],
  };
  const named = fillMissingNames(model);
  expect([named.networks[0].name, named.networks[0].nodes[0].name]).toEqual(['a', 'x']);
  expect(fillMissingNames(named)).toBe(named);
});
