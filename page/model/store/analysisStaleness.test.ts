/*
 * Checks when a stored analysis counts as out of date, when it is to be computed again, and which
 * text the fingerprints give. `computed` records what an analysis rests on in one model, and the
 * tests then ask about a changed copy of that model. One test makes its changes through the store
 * instead, where ids are renamed one after another.
 */
import { expect, test } from 'vitest';
import type { Analysis, AnalysisScope } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { analysisNeedsRecompute, analysisProvenance, isAnalysisStale } from './analysisStaleness';
import { networkFingerprint, observationFingerprint } from './fingerprints';
import { linkedModel, linkedStore } from './testing/storeFixture';

function computed(
  model: Model,
  { caseIds, engine, scope }: { caseIds?: string[]; engine?: string; scope?: Partial<AnalysisScope> } = {},
): Analysis {
  // One object serves both the analysis and its provenance, so the bases recorded are those of the
  // network and case that its scope names.
  const read = { networkId: 'weather', dataSetId: 'Case 1', ...scope };
  return {
    id: 'a',
    kind: 'sensitivity',
    title: 'A',
    scope: read,
    settings: {},
    engine,
    computedAt: '2024-01-01T00:00:00.000Z',
    provenance: analysisProvenance(model, { scope: read, engine }, caseIds),
  };
}

const withNetwork = (model: Model, changed: object): Model => ({
  ...model,
  networks: [{ ...model.networks[0], ...changed }, model.networks[1]],
});
const withCase = (model: Model, at: number, changed: object): Model => ({
  ...model,
  dataSets: model.dataSets.map((each, i) => (i === at ? { ...each, ...changed } : each)),
});

test('an analysis is out of date when what it was computed from has changed, and only then', () => {
  const model = linkedModel();
  // Unless a line passes its own, the analysis is computed on the unchanged model, so each line
  // tries one change alone.
  const isStale = (changed: Model, analysis = computed(model)) => isAnalysisStale(changed, analysis);
  const observe = (network: string, node: string) => ({
    observations: [{ network, node, entries: [{ value: 'No' }] }],
  });
  const doIt = { interventions: [{ network: 'weather', node: 'wet', state: 'No' }] };

  expect(isStale(withNetwork(model, { name: 'Sky', description: 'Rain' }))).toBe(false);
  expect(isStale(withNetwork(model, { links: [] }))).toBe(true);
  expect(isStale({ ...model, networks: [] })).toBe(true);
  expect(isStale(withCase(model, 0, observe('weather', 'wet')))).toBe(true);
  expect(isStale(withCase(model, 0, doIt))).toBe(true);
  // The provenance has a basis for `Case 1` only, so the case at 1 is not compared.
  expect(isStale(withCase(model, 1, observe('weather', 'wet')))).toBe(false);
  // With both cases read, one basis that no longer fits is enough.
  expect(isStale(withCase(model, 1, doIt), computed(model, { caseIds: ['Case 1', 'Case 2'] }))).toBe(true);
});

test('an analysis rests on the networks that its own read, not on those that read them', () => {
  const model = linkedModel();
  const [source, reader] = [{ networkId: 'weather' }, { networkId: 'road' }].map((scope) =>
    computed(model, { scope, engine: 'dd' }),
  );
  const other = withNetwork(model, { links: [] });
  // `road` takes input from `weather` through the model's links, so a change inside `weather`
  // reaches both.
  expect([source, reader].map((each) => isAnalysisStale(other, each))).toEqual([true, true]);
  const unlinked = { ...model, links: [] };
  // Without those links `weather` computes as before, while `road` has lost its input.
  expect([source, reader].map((each) => isAnalysisStale(unlinked, each))).toEqual([false, true]);
});

test('an analysis is compared as its own engine computes it', () => {
  const model = linkedModel();
  const onParticles = (particle = {}) => ({ ...model, settings: { engine: 'particle' as const, particle } });
  const stale = (changed: Model) =>
    ['dd', 'tpx'].map((engine) => isAnalysisStale(changed, computed(model, { engine })));
  // The engine that the model names does not count, since `asAnalysed` puts the analysis's own in
  // its place.
  expect(stale(onParticles())).toEqual([false, false]);
  // A seed matters to sampling alone: for `dd` just the exact part of a basis is kept, and an
  // engine such as `tpx` is compared as `particle`.
  expect(stale(onParticles({ seed: 11 }))).toEqual([false, true]);
});

test('an analysis that was current stays so when a node gets another id', () => {
  const store = linkedStore({ analyses: [computed(linkedModel())] });
  const isStale = () => isAnalysisStale(store.getState().model, store.getState().model.analyses![0]);
  store.getState().changeNodeId('wet', 'damp', 'weather');
  // Makes sure that the rename took place; otherwise the next check would pass without showing
  // anything.
  expect(store.getState().model.networks[0].nodes.some(({ id }) => id === 'damp')).toBe(true);
  expect(isStale()).toBe(false);
  store.getState().changeNetworkId('weather', 'sky');
  store.getState().renameCase('Case 1', 'Dry');
  expect(isStale()).toBe(false);
  // Uses the new ids throughout, and shows that the analysis can still go out of date after the
  // renames.
  store.getState().setObservation('damp', 'Yes', 'Dry', 'sky');
  expect(isStale()).toBe(true);
});

test('nothing is computed again for a locked analysis, a missing case or one never computed', () => {
  const model = linkedModel();
  const changed = { ...model, networks: [] };
  const analysis = computed(model);
  // The counterpart to the lines below: this change does call for a new computation, so each
  // `false` comes from its own condition.
  expect(analysisNeedsRecompute(changed, analysis)).toBe(true);
  expect(analysisNeedsRecompute(changed, { ...analysis, locked: true })).toBe(false);
  expect(analysisNeedsRecompute(changed, { ...analysis, computedAt: '' })).toBe(false);
  // `isAnalysisStale` alone would say true here; `analysisCaseMissing` holds the computation back.
  expect(analysisNeedsRecompute({ ...changed, dataSets: model.dataSets.slice(1) }, analysis)).toBe(false);
});

test('fingerprints keep the form in which files hold them', () => {
  const { networks } = linkedModel();
  const { nodes, links } = networks[0];
  // The order of the members counts as well, because texts are compared.
  expect(networkFingerprint(networks[0])).toBe(
    JSON.stringify({ n: nodes.map(({ id, configuration }) => [id, configuration]), l: links, s: null }),
  );
  const model = withCase(linkedModel(), 0, {
    observations: [
      { network: 'weather', node: 'wet', constantName: 'k', entries: [{ value: 2 }] },
      { node: 'wet', entries: [{ value: 'Yes', weight: 0.5 }] },
      { network: 'road', node: 'slip', entries: [{ value: 'No' }] },
      { node: 'rain', entries: [{ value: 'High' }] },
    ],
  });
  // Sorted by node, then by constant name. An entry without a weight gets 1, an observation
  // without a network is included, and that of `road` is left out.
  expect(observationFingerprint(model, 'Case 1', 'weather')).toBe(
    '[{"n":"rain","c":"","e":[["High",1]]},{"n":"wet","c":"","e":[["Yes",0.5]]},{"n":"wet","c":"k","e":[[2,1]]}]',
  );
});
