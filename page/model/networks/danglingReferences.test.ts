/*
 * Damages a small linked model in known ways and checks what is reported, what the repair drops
 * and what it leaves. The first test calls the pure functions, the second goes through the store's
 * action, with its undo history.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { linkedModel, linkedStore } from '../store/testing/storeFixture';
import { dropDanglingReferences, findDanglingReferences } from './danglingReferences';

const question = (name: string, network: string, node: string) => ({ name, network, node });

function damagedModel(): Model {
  const analysis = { id: 'a', kind: 'risk', title: 'Risk', settings: { targetNetwork: 'gone' } };
  const { links = [], ...model } = linkedModel();
  // Gives the node a constant, so that the member “rain rate” exists while “rain speed” doesn't.
  model.networks[0].nodes[0].configuration.variables = [{ name: 'rate', value: 1 }];
  return {
    ...model,
    links: [...links, { ...links[0], sourceNode: 'hail' }],
    groups: [{ id: 'grp-1', label: 'All', members: ['road', 'gone'] }],
    nodeGroups: [
      { id: 'ngrp-1', network: 'weather', label: 'Water', members: ['rain', 'rain rate', 'rain speed'] },
      { id: 'ngrp-2', network: 'gone', label: 'Old', members: ['x'] },
    ],
    analyses: [{ ...analysis, scope: { networkId: '*', scopeNetworkIds: ['gone'] } } as Analysis],
    riskTable: [
      {
        name: 'Ask',
        questions: [question('1', 'road', 'ice'), question('2', 'gone', 'x'), question('3', 'road', 'slip')],
      },
    ] as unknown as Model['riskTable'],
  };
}

// The analysis names “gone” both in its scope and as its target network, yet one line is expected.
// Questions 1 and 2 differ in that only the first has an existing network, which makes it
// removable.
test('every reference to what is gone is told once, and only idle ones are dropped', () => {
  const model = damagedModel();
  const told = findDanglingReferences(model).map(
    ({ where, missing, removable }) => `${where}: ${missing}${removable ? ' (removable)' : ''}`,
  );
  expect(told).toEqual([
    'Network group “All”: gone (removable)',
    'Node group “Water” in weather: rain speed (removable)',
    'Node group “Old”: gone (removable)',
    'Cross-network link into road.wet: weather.hail',
    'Analysis “Risk”: gone',
    'Risk-table question “1”: road.ice (removable)',
    'Risk-table question “2”: gone.x',
  ]);
  const repaired = dropDanglingReferences(model);
  expect(findDanglingReferences(repaired).map(({ missing }) => missing)).toEqual([
    'weather.hail',
    'gone',
    'gone.x',
  ]);
  // The group of the lost network goes as a whole; the other loses just the member that isn't
  // there.
  expect(repaired.nodeGroups!.map(({ members }) => members)).toEqual([['rain', 'rain rate']]);
  // With nothing left to drop, the very same object must come back, not an equal copy.
  expect(dropDanglingReferences(repaired)).toBe(repaired);
});

test('references by an old form of a network’s id are put right, unless two could be meant', () => {
  const link = { sourceNetwork: 'weather', sourceNode: 'wet', targetNetwork: 'road', targetNode: 'wet' };
  const store = linkedStore({ links: [{ ...link, sourceNetwork: 'weather!' }] });
  const { fixDanglingRefs, undo } = store.getState();
  // An id other than the open model's changes nothing.
  expect(fixDanglingRefs('another model')).toBe(0);
  expect(fixDanglingRefs('model-1')).toBe(1);
  expect(store.getState().model.links).toEqual([link]);
  expect(fixDanglingRefs()).toBe(0);
  // The call that found nothing to fix left no step in the history, so a single undo takes the
  // repair back.
  expect(store.getState().past).toHaveLength(1);
  undo();

  // Both “weather!” and “weather?” would become “weather”, so neither is renamed.
  store.setState({
    model: linkedModel({ links: ['weather!', 'weather?'].map((id) => ({ ...link, sourceNetwork: id })) }),
  });
  expect(fixDanglingRefs()).toBe(0);
});
