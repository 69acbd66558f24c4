/*
 * Checks how networks are divided between the user and the analyses that own them, and how a
 * network crosses from one side to the other by migration or by copying. The fixtures build plain
 * documents, which the tests hand straight to the functions, so no store takes part. The shared
 * model holds each kind of ownership at once, and a test changes just the parts it is about. The
 * label cases at the end work on names alone.
 */
import { expect, test } from 'vitest';
import type { Model, Network } from '../../../common/document/documentTypes';
import { copyGeneratedToOwn } from './generatedCopies';
import {
  learningMoveNotice,
  ownLearningNetworks,
  releaseOrphanGeneratedNetworks,
} from './generatedMigrations';
import {
  caseAppliesToNetwork,
  distinctNetworkLabels,
  modelOpensOn,
  userNetworks,
  visibleNetworkFor,
} from './ownedNetworks';

const network = (id: string, changed: Partial<Network> = {}): Network => ({
  id,
  name: id,
  nodes: [{ id: 'x', name: 'X', configuration: { type: 'Boolean' } }],
  links: [],
  ...changed,
});
const ids = (networks: Network[]) => networks.map(({ id }) => id);

/** A network of the user, two twins that an analysis made of it, and one network learned from data. */
function model(changed: Partial<Model> = {}): Model {
  // Both twins carry the same source, analysis and generation. Their ownership hangs on the
  // analysis `a1` being in the model, as `learned` hangs on `construct1`.
  const twin = { source: 'own', analysisId: 'a1', generation: 'g1' };
  return {
    networks: [
      network('own'),
      network('twin', { derivedFrom: twin }),
      network('pair', { derivedFrom: twin }),
      network('learned', { ownedBy: 'learning' }),
    ],
    links: [{ sourceNetwork: 'twin', sourceNode: 'x', targetNetwork: 'pair', targetNode: 'x' }],
    constructs: [{ id: 'construct1', kind: 'normal', group: '', network: 'learned', spec: {} }],
    analyses: [{ id: 'a1', kind: 'risk', title: 'Twins', scope: { networkId: 'own' }, settings: {} }],
    dataSets: [
      {
        id: 'Case 1',
        observations: [],
        results: [],
        interventions: [{ network: 'twin', node: 'x', state: 'True' }],
      },
      { id: 'Twin case', observations: [], results: [], derivedFor: { network: 'twin' } },
    ],
    ...changed,
  };
}

test('networks of analyses stay out of the network lists', () => {
  const whole = model();
  expect(ids(userNetworks(whole))).toEqual(['own']);
  // A network in the lists stands for itself. For the owned ones the answer is `own` whether it is
  // found as their source or as the fallback, since it is the only network of the user.
  expect(['own', 'pair', 'learned'].map((id) => visibleNetworkFor(whole, id))).toEqual(['own', 'own', 'own']);
  expect(modelOpensOn(whole)).toBe('model');
  // Without `own` each network left has its analysis or construct, and the model has no view that
  // says otherwise, so it opens on the analyses.
  expect(modelOpensOn({ ...whole, networks: whole.networks.slice(1) })).toBe('analyses');

  const applies = whole.dataSets.map((each) =>
    ids(whole.networks.filter((candidate) => caseAppliesToNetwork(whole, candidate, each))),
  );
  // The ordinary case skips `twin` alone, because that network has a derived case. `pair` has none
  // and still takes the ordinary case, although it came from the same analysis.
  expect(applies).toEqual([['own', 'pair', 'learned'], ['twin']]);
});

test('without its analysis a generated network becomes an ordinary one', () => {
  // With no analyses, `derivedFrom` of the twins names an analysis that is gone.
  const { model: released, kept, casesRemoved } = releaseOrphanGeneratedNetworks(model({ analyses: [] }));
  expect(kept).toEqual(['twin', 'pair']);
  // The counts stand in the order of `kept`: `twin` loses its derived case, `pair` had none.
  expect(casesRemoved).toEqual([1, 0]);
  expect(released.networks.some(({ derivedFrom }) => derivedFrom)).toBe(false);
  expect(released.dataSets.map(({ id }) => id)).toEqual(['Case 1']);
});

test('learning networks go under their analyses unless the user built on them', () => {
  // Each of the three networks has a construct that learned it. They differ in what the user
  // added: nothing, a link, or an observation.
  const constructs = ['free', 'linked', 'observed'].map((id) => ({
    id,
    kind: 'normal' as const,
    group: '',
    network: id,
    spec: {},
  }));
  const result = ownLearningNetworks(
    model({
      networks: [network('own'), network('free'), network('linked'), network('observed')],
      links: [{ sourceNetwork: 'linked', sourceNode: 'x', targetNetwork: 'own', targetNode: 'x' }],
      constructs,
      dataSets: [
        {
          id: 'Case 1',
          observations: [{ network: 'observed', node: 'x', entries: [{ value: 'True' }] }],
          results: [],
        },
      ],
    }),
  );
  // In the order of the networks given. `own` stays unowned because no construct names it, the
  // last two because the user built on them.
  expect(result.model.networks.map(({ ownedBy }) => ownedBy)).toEqual([
    undefined,
    'learning',
    undefined,
    undefined,
  ]);
  expect(learningMoveNotice(result)).toBe(
    '1 learning network is now under its analysis in Analyses, out of the network lists: “free”. ' +
      'Kept as your own networks, because you built on them: “linked” (linked to another network), ' +
      '“observed” (a case holds an observation on it).',
  );
});

test('a copy of a generated network takes along what was generated with it', () => {
  const taken = model();
  // Occupies the id that the copy of `twin` would get, so that copy has to become `twin_copy_2`.
  taken.networks.push(network('twin_copy'));
  taken.dataSets[0].observations = [{ network: 'pair', node: 'x', entries: [{ value: 'True' }] }];
  const { model: copied, ids: newIds } = copyGeneratedToOwn(taken, 'pair');
  expect(newIds).toEqual(['twin_copy_2', 'pair_copy']);
  // Being equal to a plain network means that the copy has lost its `derivedFrom` and so belongs
  // to the user.
  expect(copied.networks.at(-1)).toEqual(network('pair_copy', { name: 'pair (copy)' }));
  expect(copied.links!.at(-1)).toMatchObject({ sourceNetwork: 'twin_copy_2', targetNetwork: 'pair_copy' });
  // The one intervention on `twin` is repeated for its copy, and the original stays.
  expect(copied.dataSets[0].interventions).toHaveLength(2);
  expect(copied.dataSets[0].observations.map((each) => each.network)).toEqual(['pair', 'pair_copy']);
  // A network that was not generated is not copied at all.
  expect(copyGeneratedToOwn(taken, 'own')).toEqual({ model: taken, ids: [] });
});

// A shared beginning or end is cut only at a separator. In the second pair the names share “Model:
// ” and “th, 2020”; the end counts from its comma, 6 characters, so 7 to 12 of 18 remains:
// “North”. “ (a)” holds no separator and stays. “Region” ends before the separator of the other
// name, so nothing is cut, and a single name has nothing to share.
test.each([
  [
    ['Risk - twin (a)', 'Risk - pair (a)'],
    ['twin (a)', 'pair (a)'],
  ],
  [
    ['Model: North, 2020', 'Model: South, 2020'],
    ['North', 'South'],
  ],
  [
    ['Region', 'Region: North'],
    ['Region', 'Region: North'],
  ],
  [['Only: one'], ['Only: one']],
])('of %j the labels are %j', (names, labels) => {
  const networks = names.map((name, i) => network(String(i), { name }));
  expect([...distinctNetworkLabels(networks).values()]).toEqual(labels);
});
