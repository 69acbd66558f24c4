/*
 * Checks that comparing a network with its versions builds, reuses, names and undoes them as one
 * action, and that the menu's choices follow the groups in the data. The engine's routes are
 * mocked, while the model store is the real one, so the assertions look at real networks,
 * constructs and analyses. A new model with one pooled source network is set up before each test.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import type { LearningConstruct, LearningKind, LearningSpec } from '../../../common/document/learningTypes';
import type { Alternative } from '../../../common/routes/learningRouteTypes';
import { buildConstructSubgraph, describeAlternatives } from '../../engine/routes/constructRoutes';
import { constructOfNetwork } from '../../model/networks/constructLookups';
import { useModelStore } from '../../model/store/modelStore';
import { compareWithAlternatives } from './compareAlternatives';
import { compareChoices } from './compareTips';

// Vitest hoists this above the imports, so the code under test gets the mocked routes too.
vi.mock('../../engine/routes/constructRoutes', () => ({
  describeAlternatives: vi.fn(),
  buildConstructSubgraph: vi.fn(),
}));

const store = useModelStore.getState;
/**
 * Stands for whatever the engine would build; versions therefore differ by their specs and not by
 * their nodes.
 */
const subgraph = {
  nodes: [{ id: 'p', name: 'p', configuration: { type: 'ContinuousInterval' as const } }],
  links: [],
};
const rows = [{ group: 'A', n: 20, x: 12 }];
const spec = { pooling: 'shared', rows } as LearningSpec;
/**
 * Lays `more` over the common spec, so an alternative differs from the source in just those
 * fields; `members` sets fields beside the spec, such as current.
 */
const alternative = (id: string, more: object, members: Partial<Alternative> = {}): Alternative => ({
  ...{ id, type: 'pooling', label: id, description: '' },
  spec: { ...spec, ...more } as LearningSpec,
  ...members,
});

let sourceId: string;

beforeEach(() => {
  // The reset also drops one-time answers that an earlier test queued but did not use up.
  vi.mocked(buildConstructSubgraph).mockReset().mockResolvedValue(subgraph);
  vi.mocked(describeAlternatives).mockResolvedValue({
    diagnostics: [],
    fittedForm: true,
    dataSignature: 's',
    alternatives: [
      alternative('Pooled', {}, { current: true }),
      alternative('Separate', { pooling: 'perGroup', prior: 'Beta(1, 1)' }),
      alternative('Hierarchical', { pooling: 'perGroup', priorTreatment: 'learned' }),
    ],
  });
  store().newModel();
  const id = store().applyConstruct(subgraph, 'betaBinomial', spec, 'Pumps');
  // Tests address the source by its network id, whereas applyConstruct answers the id of the
  // construct.
  sourceId = store().model.constructs!.find((each) => each.id === id)!.network!;
});

const names = () => store().model.networks.map(({ name }) => name);

test('the versions of a network are compared, one step to undo, and are used again', async () => {
  const before = store().model;
  await compareWithAlternatives(sourceId);
  const [comparison] = store().model.analyses!;
  expect(store().openAnalysisId).toBe(comparison.id);
  // The source and two versions: "Pooled" is marked as current, so it is not built again.
  expect(comparison.settings.networkIds).toHaveLength(3);
  expect(names()).toEqual(expect.arrayContaining(['Pumps – separate', 'Pumps – hierarchical']));
  const tables = store().model.constructs!.map(({ dataTable }) => dataTable?.id);
  expect(new Set(tables).size).toBe(1);

  const count = names().length;
  // The second run finds the versions by their specs, so it adds neither networks nor an analysis.
  await compareWithAlternatives(sourceId);
  expect(names()).toHaveLength(count);
  expect(store().model.analyses).toEqual([comparison]);

  store().undo();
  // Compares by identity: a single undo must bring back the very model object from before the
  // first run, so the second run may not leave a step of its own.
  expect(store().model).toBe(before);
});

test('a network of the same form under another prior does not stand for a version', async () => {
  // Same pooling as the "Separate" version, but Beta(9, 1) in place of Beta(1, 1), which must be
  // enough to keep it out.
  const other = { ...spec, pooling: 'perGroup', prior: 'Beta(9, 1)' } as LearningSpec;
  const id = store().applyConstruct(subgraph, 'betaBinomial', other, 'Sure of it', { owned: false });
  const otherId = store().model.constructs!.find((each) => each.id === id)!.network;
  await compareWithAlternatives(sourceId);
  expect(store().model.analyses![0].settings.networkIds).not.toContain(otherId);

  // Equal in content to the "Separate" spec but with its keys in another order, so matching may
  // not depend on key order.
  const same = { prior: 'Beta(1, 1)', ...spec, pooling: 'perGroup' } as LearningSpec;
  store().updateConstruct(id, subgraph, same);
  // Removes the versions from the first comparison, which leaves the user's own network as the one
  // that can match.
  store().deleteNetworks(
    store()
      .model.networks.filter(({ derivedFrom }) => derivedFrom)
      .map((network) => network.id),
  );
  await compareWithAlternatives(sourceId);
  const compared = store().model.analyses!.at(-1)!.settings.networkIds as string[];
  expect(compared).toContain(otherId);
  expect(constructOfNetwork(store().model, otherId!)?.spec).toEqual(same);
});

test('when a version cannot be built, none is left behind', async () => {
  // The first build succeeds and the second fails, which would leave a stray network if versions
  // were put into the model as they were built.
  vi.mocked(buildConstructSubgraph).mockResolvedValueOnce(subgraph).mockRejectedValueOnce(new Error('No.'));
  const before = store().model;
  await expect(compareWithAlternatives(sourceId)).rejects.toThrow('No.');
  expect(store().model).toBe(before);
});

// A string as the last column means the one way without a menu, a list means the menu's labels up
// to the dash. ' A ' counts as the same group as 'A', and two blanks do not make several groups.
// Reliability growth keeps its comparison even with one group.
test.each<[LearningKind, groups: string[], labels: string[] | string]>([
  ['betaBinomial', ['A', 'B'], 'pooling'],
  ['betaBinomial', ['A', ' A '], []],
  ['lifetime', ['A', 'B'], ['Other poolings', 'Other families']],
  ['lifetime', ['', ''], ['Other families']],
  ['reliabilityGrowth', [''], 'pooling'],
])('other poolings of %s are offered for several groups only: %j', (kind, groups, labels) => {
  const data = { rows: groups.map((group) => ({ group })) } as LearningSpec;
  const choices = compareChoices({ id: 'c', kind, spec: data } as LearningConstruct);
  expect(Array.isArray(choices) ? choices.map(({ label }) => label.split(' — ')[0]) : choices).toEqual(
    labels,
  );
});
