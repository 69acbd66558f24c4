import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { analysisNeedsRecompute, analysisProvenance, analysisStaleReasons } from './analysisStaleness';
import { networkFingerprint, observationFingerprint } from './fingerprints';
import { linkedModel } from './testing/storeFixture';

function computed(model: Model, caseIds?: string[]): Analysis {
  const scope = { networkId: 'weather', dataSetId: 'Case 1' };
  return {
    id: 'a',
    kind: 'sensitivity',
    title: 'A',
    scope,
    settings: {},
    computedAt: '2024-01-01T00:00:00.000Z',
    provenance: analysisProvenance(model, scope, caseIds),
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

test('an analysis is out of date when what it was computed from has changed', () => {
  const model = linkedModel();
  const reasons = (changed: Model, caseIds?: string[]) =>
    analysisStaleReasons(changed, computed(model, caseIds));
  const observed = { observations: [{ network: 'weather', node: 'wet', entries: [{ value: 'No' }] }] };
  const doIt = { interventions: [{ network: 'weather', node: 'wet', state: 'No' }] };

  expect(reasons(withNetwork(model, { name: 'Sky', description: 'Rain' }))).toEqual([]);
  expect(reasons(withNetwork(model, { links: [{ parent: 'rain', child: 'wet', label: 'x' }] }))).toEqual([
    'network',
  ]);
  expect(reasons({ ...model, networks: [] })).toContain('network');
  expect(reasons({ ...model, links: [] })).toEqual(['network']);
  expect(reasons(withCase(model, 0, observed))).toEqual(['observations']);
  expect(reasons(withCase(model, 0, doIt))).toEqual(['observations']);
  expect(reasons(withCase(model, 1, observed))).toEqual([]);
  expect(reasons(withCase(model, 1, observed), ['Case 1', 'Case 2'])).toEqual(['observations']);
});

test('a dynamic network also rests on its time table', () => {
  const table = { id: 't', name: 'T', columns: ['rain'], rows: [['Yes']] };
  const model = {
    ...withNetwork(linkedModel(), { kind: 'dynamic', dbn: { tableId: 't' } }),
    dataTables: [table],
  };
  expect(analysisStaleReasons(model, computed(model))).toEqual([]);
  const other = { ...model, dataTables: [{ ...table, rows: [['No']] }] };
  expect(analysisStaleReasons(other, computed(model))).toEqual(['network']);
});

test('nothing is computed again for a locked analysis, a missing case or one never computed', () => {
  const model = linkedModel();
  const changed = { ...model, networks: [] };
  const analysis = computed(model);
  expect(analysisNeedsRecompute(changed, analysis)).toBe(true);
  expect(analysisNeedsRecompute(changed, { ...analysis, locked: true })).toBe(false);
  expect(analysisNeedsRecompute(changed, { ...analysis, computedAt: '' })).toBe(false);
  expect(analysisNeedsRecompute({ ...changed, dataSets: model.dataSets.slice(1) }, analysis)).toBe(false);
});

test('fingerprints keep the form in which files hold them', () => {
  const { networks } = linkedModel();
  const { nodes, links } = networks[0];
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
  expect(observationFingerprint(model, 'Case 1', 'weather')).toBe(
    '[{"n":"rain","c":"","e":[["High",1]]},{"n":"wet","c":"","e":[["Yes",0.5]]},{"n":"wet","c":"k","e":[[2,1]]}]',
  );
});
