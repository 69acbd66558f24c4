/*
 * Resolves scopes over one small model and checks which networks are joined, which nodes a case
 * fixes and which entries a selection stands for. The tests share `model` and differ mainly in the
 * choice of network, which decides the form of the keys: network and node on the whole model, the
 * node's id alone otherwise. The table of fixed nodes swaps in a data set of its own, so `wet`
 * plays no part there.
 */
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
/**
 * `rain` is in both `dam` and `river`, so its bare id is ambiguous, while `level` and `flow` each
 * occur once. The `MarginalForward` link keeps `town` out of the joined group.
 */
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

test('a case fixes what it observes, in every network when none is named', () => {
  const scope = resolveParticleScope(model, true, WHOLE_MODEL);
  const key = scope.keyOf;
  // `level` is observed too, but through a `constantName`, and does not count as fixed here.
  expect(scope.observedKeys('wet', true)).toEqual(new Set([key('dam', 'rain'), key('river', 'rain')]));
  // One state only: nothing can vary but what another network feeds.
  const readable = readableEntries(scope, ['dam', 'river'], 'wet').map(({ n }) => n.id);
  expect(readable).toEqual(['level', 'flow', 'fed']);
});

interface Found {
  results?: number[];
  entries?: object[];
  interventions?: object[];
  unresolvedState?: object;
}

// A state counts as possible above 1e-15, so 1e-7 leaves two possible states and the node free,
// while an exact 0 leaves one.
test.each<[what: string, found: Found, fixed: boolean]>([
  ['a rare state', { results: [0.9999999, 1e-7] }, false],
  ['one possible state', { results: [1, 0] }, true],
  ['a state that draws did not reach', { results: [1, 0], unresolvedState: {} }, false],
  ['a value', { entries: [{ value: 'a' }] }, true],
  ['chances of several values', { entries: [{ value: 'a' }, { value: 'b' }] }, false],
  ['a range', { entries: [{ value: '', censoring: { min: 1 } }] }, false],
  ['do()', { interventions: [{ node: 'level', state: 'a' }] }, true],
])(
  '%s: the node is fixed, or not',
  (_, { results = [], entries = [], interventions, ...statistics }, fixed) => {
    const found = {
      id: 'dry',
      interventions,
      observations: [{ network: 'dam', node: 'level', entries }],
      results: [
        {
          ...{ network: 'dam', node: 'level', summaryStatistics: statistics },
          resultValues: results.map((value, i) => ({ label: 'ab'[i], value })),
        },
      ],
    };
    // A result with an empty `resultValues` would count as fixed, since zero possible values is
    // also at most one. Rows without results therefore drop the entry, so that only their
    // observations or interventions decide.
    if (!results.length) found.results = [];
    const scope = resolveParticleScope({ ...model, dataSets: [found] } as unknown as Model, true, 'dam');
    expect(scope.observedKeys('dry').has('level')).toBe(fixed);
  },
);

test('a choice made in one network holds on the whole model where its id says which node is meant', () => {
  const scope = resolveParticleScope(model, true, WHOLE_MODEL);
  const eligible = scope.entriesFor(['dam', 'river']);
  // `level` matches one eligible entry and is bound to its key in `dam`. `rain` matches two, so it
  // keeps its bare key, which equals no whole-model key and selects nothing.
  const chosen = chosenEntries(eligible, new Set(['level', 'rain']), scope.entryKey);
  expect(chosen.map(({ n, netId }) => `${netId}/${n.id}`)).toEqual(['dam/level']);
  // A node that can't be read is not that of the same id in another network.
  const [dam, river] = [scope.keyOf('dam', 'rain'), scope.keyOf('river', 'flow')];
  expect(chosenEntries(scope.entriesFor(['river']), new Set([dam, river]), scope.entryKey)).toHaveLength(1);
});
