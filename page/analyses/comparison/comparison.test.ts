/*
 * Checks the texts and requests of a comparison against small models built in memory, without
 * running an engine. Four learning networks, a to d, serve most tests: they differ only in family
 * and prior treatment, and c and d not even in those. The diagnostics handed to modelWith decide
 * which of them have results. The last test builds its own model, as it compares a dynamic network
 * with time series.
 */
import { expect, test } from 'vitest';
import type { Model } from '../../../common/document/documentTypes';
import type { LearningSpec } from '../../../common/document/learningTypes';
import type { NetworkDiagnostics } from '../../../common/document/resultTypes';
import { describeComparisonChange, describeUnfairEvidence } from './comparisonNotices';
import { buildComparisonConfig, distinguishCandidates } from './comparisonRequest';
import { dataSignatures } from './dataSignatures';

const node = (id: string) => ({ id, name: id, configuration: { type: 'ContinuousInterval' as const } });
/**
 * The node named data has the likelihood role and p has none, which is what the test of unfair
 * evidence turns on. Without a priorTreatment the network is labelled "Separate".
 */
const fitted = (id: string, family: string, priorTreatment?: string) => ({
  network: { id, name: `Net ${id}`, nodes: [node('data'), node('p')], links: [] },
  construct: {
    ...{ id: `c${id}`, kind: 'lifetime' as const, network: id, group: '' },
    roles: { data: { role: 'likelihood' as const, working: true } },
    spec: { family, pooling: 'perGroup', priorTreatment } as LearningSpec,
  },
});
const all = [
  fitted('a', 'weibull'),
  fitted('b', 'weibull', 'learned'),
  fitted('c', 'gamma'),
  fitted('d', 'gamma'),
];
/**
 * Results for both nodes of a network, empty of values: the tests need them only to be there.
 */
const result = (network: string) =>
  ['data', 'p'].map((id) => ({ node: id, network, resultValues: [], summaryStatistics: {} }));
/**
 * Results are made for just the networks that have diagnostics, so one left out of the record has
 * neither.
 */
const modelWith = (diagnostics: Record<string, NetworkDiagnostics> = {}): Model => ({
  networks: all.map(({ network }) => network),
  constructs: all.map(({ construct }) => construct),
  dataSets: [
    { id: 'Case', observations: [], results: Object.keys(diagnostics).flatMap(result), diagnostics },
  ],
});

test('networks go by what tells them apart, else by their names', () => {
  const labels = (ids: string[]) => [...distinguishCandidates(modelWith(), ids).values()];
  // Both are Weibull, so the family is left out. It comes back below, where c brings in another
  // one.
  expect(labels(['a', 'b'])).toEqual(['Separate', 'Hierarchical']);
  expect(labels(['a', 'b', 'c'])).toEqual([
    'Weibull · Separate',
    'Weibull · Hierarchical',
    'Gamma · Separate',
  ]);
  // These two have the same form, so only their names can tell them apart.
  expect(labels(['c', 'd'])).toEqual(['Net c', 'Net d']);
});

test('the engine gets the evidence of the present results, and the priors while they are on', () => {
  // Three cases of evidence: exact, estimated with a standard error, and approximate without one.
  // Network d gets none at all.
  const model = modelWith({
    a: { logEvidence: -3, logEvidenceExact: true, particles: 0 },
    b: { logEvidence: -4, particles: 500, evidence: { se: 0.2 } },
    c: { logEvidence: -5, logEvidenceExact: true, evidence: { approximate: true } },
  });
  const settings = { networkIds: ['a', 'b', 'c', 'd'], priors: [{ network: 'a', value: 0.8 }] };
  const analysis = { scope: { networkId: '*', dataSetId: 'Case' }, settings };
  const { config, missing, noSe } = buildComparisonConfig(model, analysis, { priorsOn: true });
  expect(missing).toEqual(['d']);
  // c is flagged exact as well as approximate, yet it is listed as lacking a standard error.
  expect(noSe).toEqual(['c']);
  // Exact evidence gets a standard error of 0, though the diagnostics give none.
  expect(config.candidates[0]).toMatchObject({ prior: 0.8, logEvidenceSe: 0, evidenceExact: true });
  // A count of 0 particles is left out, not sent as 0.
  expect(config.candidates[0]).not.toHaveProperty('particles');
  expect(config.candidates[1]).toMatchObject({ logEvidence: -4, logEvidenceSe: 0.2, particles: 500 });
  // Without priorsOn the stored 0.8 stays out of the request.
  expect(buildComparisonConfig(model, analysis).config.candidates[0]).not.toHaveProperty('prior');

  // A change of the network has taken its results, and its evidence with them.
  const changed = { ...model, dataSets: [{ ...model.dataSets[0], results: result('b') }] };
  // The diagnostics of a and c are still in the data set here; they count as missing because their
  // results are gone.
  expect(buildComparisonConfig(changed, analysis).missing).toEqual(['a', 'c', 'd']);
});

test('only findings beside the data make a comparison unfair', () => {
  const observation = (id: string, more = {}) => ({ node: id, network: 'a', entries: [], ...more });
  const observe = (...observations: ReturnType<typeof observation>[]) =>
    describeUnfairEvidence(
      { ...modelWith(), dataSets: [{ id: 'Case', observations, results: [] }] },
      'Case',
      ['a', 'b'],
    );
  // Neither an observation on the likelihood node nor one with a constantName counts as a finding
  // beside the data.
  expect(observe(observation('data'), observation('p', { constantName: 'k' }))).toEqual([]);
  expect(observe(observation('p'))).toEqual([expect.stringMatching(/^“Net a” has observations on p in/)]);
});

test('a stored comparison tells of networks that are gone, then of changed data', () => {
  // The network that is gone can't be looked up in the model, so its name has to come from the
  // provenance.
  const report = {
    candidates: ['a', 'b', 'gone'].map((network) => ({ network })),
    provenance: { data: [{ network: 'gone', name: 'Old' }] },
  };
  const signatures = new Map([
    ['a', '1'],
    ['b', '2'],
  ]);
  // Keeps the first candidates: with 3 the deleted network is among them, with 2 only a and b
  // remain.
  const change = (count: number) =>
    describeComparisonChange(
      modelWith(),
      { ...report, candidates: report.candidates.slice(0, count) },
      signatures,
    );
  // The signatures of a and b differ here too, so this also checks that the deletion is told
  // first.
  expect(change(3)).toBe('Old has been deleted since this comparison.');
  expect(change(2)).toBe('Net b no longer learns from the same data as Net a.');
  signatures.delete('b');
  // A signature that is not known is not taken for a change of data.
  expect(change(2)).toBeUndefined();
});

test('a dynamic network has the data of the series that it can be weighed against', async () => {
  // The same shape for both series, so that only their values can make the signatures differ.
  const series = (values: number[]) => ({ model: 'ar', series: values.map((y) => ({ y })) }) as LearningSpec;
  const model: Model = {
    networks: [
      {
        ...{ id: 'steps', name: 'Steps', kind: 'dynamic', links: [], dbn: { tableId: 't' } },
        nodes: [
          {
            ...node('y'),
            configuration: {
              type: 'ContinuousInterval',
              simulated: true,
              table: { type: 'Expression', expressions: ['Normal(0, 1)'] },
            },
          },
        ],
      },
      { id: 'same', name: '', nodes: [], links: [] },
      { id: 'other', name: '', nodes: [], links: [] },
    ],
    constructs: [
      { id: 'c1', kind: 'timeSeries', network: 'same', group: '', spec: series([1, 2.5]) },
      { id: 'c2', kind: 'timeSeries', network: 'other', group: '', spec: series([1, 3]) },
    ],
    dataTables: [{ id: 't', name: '', columns: ['y'], rows: [['1'], ['2.5']] }],
    dataSets: [],
  };
  const signatures = await dataSignatures(model, ['steps', 'same', 'other']);
  // Without this, two undefined signatures would pass the next check as equal.
  expect(signatures.get('steps')).toBeTruthy();
  // The table holds the texts "1" and "2.5" and the series the numbers 1 and 2.5; both must come
  // to one signature.
  expect(signatures.get('steps')).toBe(signatures.get('same'));
  expect(signatures.get('other')).not.toBe(signatures.get('same'));
});
