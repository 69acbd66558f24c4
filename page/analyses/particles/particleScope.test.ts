import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import { chosenEntries, readableEntries, resolveParticleScope, WHOLE_MODEL } from './particleScope';

const node = (id: string, configuration: object = { states: ['a', 'b'] }) => ({
  id,
  name: id,
  configuration,
});
const link = (sourceNetwork: string, targetNetwork: string, type?: string) => ({
  ...{ sourceNetwork, targetNetwork, type },
  ...{ sourceNode: 'rain', targetNode: 'rain' },
});
const network = (id: string, ...nodes: object[]) => ({ id, name: id, nodes, links: [] });
const model = {
  id: 'm',
  networks: [
    network('dam', node('rain'), node('level'), node('height', { states: ['only'] })),
    network('river', node('rain'), node('flow'), node('fed', { states: ['only'], input: true })),
    network('town', node('people')),
  ],
  links: [link('dam', 'river'), link('river', 'town', 'MarginalForward')],
  dataSets: [
    {
      id: 'wet',
      observations: [
        { node: 'rain', entries: [{ value: 'a' }] },
        { network: 'dam', node: 'level', constantName: 'c', entries: [{ value: 1 }] },
      ],
      results: [
        { network: 'river', node: 'flow', resultValues: [{ value: 0.9995 }, { value: 0.0005 }] },
        { network: 'dam', node: 'level', resultValues: [{ value: 0.99 }, { value: 0.01 }] },
      ],
    },
  ],
} as unknown as Model;

test('the whole model holds the networks that are calculated as one', () => {
  const scope = resolveParticleScope(model, true, WHOLE_MODEL);
  expect([...scope.joinedNetIds]).toEqual(['dam', 'river']);
  expect(scope.canWholeModel).toBe(true);
  expect(scope.groupNetIds('town')).toEqual(['town']);
  expect(resolveParticleScope(model, false, 'dam').canWholeModel).toBe(false);
});

test('a case fixes what it observes, in every network when none is named, and what follows from that', () => {
  const scope = resolveParticleScope(model, true, WHOLE_MODEL);
  const key = scope.keyOf;
  expect(scope.observedKeys('wet', true)).toEqual(new Set([key('dam', 'rain'), key('river', 'rain')]));
  expect(scope.observedKeys('wet').has(key('river', 'flow'))).toBe(true);
  expect(scope.observedKeys('wet').has(key('dam', 'level'))).toBe(false);
  // One state only: nothing can vary but what another network feeds.
  const readable = readableEntries(scope, ['dam', 'river'], 'wet').map(({ n }) => n.id);
  expect(readable).toEqual(['level', 'flow', 'fed']);
});

test('a choice made in one network holds on the whole model where its id says which node is meant', () => {
  const scope = resolveParticleScope(model, true, WHOLE_MODEL);
  const eligible = scope.entriesFor(['dam', 'river']);
  const chosen = chosenEntries(eligible, new Set(['level', 'rain']), scope.entryKey);
  expect(chosen.map(({ n, netId }) => `${netId}/${n.id}`)).toEqual(['dam/level']);
  // A node that can't be read is not that of the same id in another network.
  const [dam, river] = [scope.keyOf('dam', 'rain'), scope.keyOf('river', 'flow')];
  expect(chosenEntries(scope.entriesFor(['river']), new Set([dam, river]), scope.entryKey)).toHaveLength(1);
});
