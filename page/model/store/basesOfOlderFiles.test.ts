/*
 * Checks how analyses and answers in the form of older files are taken over when a model is
 * opened. `opened` builds such an analysis by hand and passes it through `withBasesOfOlderFiles`;
 * the tests then ask the usual functions whether it is current. The last test does the same with
 * the answer of a dynamic network.
 */
import { expect, test } from 'vitest';
import type { Analysis } from '../../../common/document/analysisTypes';
import type { Model } from '../../../common/document/documentTypes';
import { hasCurrentAnswer } from '../basis/resultBases';
import { dbnResultKey } from '../dynamic/stepKeys';
import { dbnStepPlan } from '../dynamic/stepPlan';
import { analysisProvenance, isAnalysisStale } from './analysisStaleness';
import { withBasesOfOlderFiles } from './basesOfOlderFiles';
import { calculationInputs } from './fingerprints';
import { linkedModel } from './testing/storeFixture';

/** As files of older versions hold it. */
const CONTEXT =
  '{"links":[{"sourceNetwork":"weather","sourceNode":"wet","targetNetwork":"road","targetNode":"wet"}],' +
  '"settings":{"sampleSizeRanked":5,"particle":{"count":500}},"interventions":[]}';

function opened(
  changes: Partial<Model> = {},
  context = CONTEXT,
  kind: Analysis['kind'] = 'dependency',
): Model {
  // The sample size and particle count have to equal those in `CONTEXT`, which is compared as
  // text. The engine is no part of that text.
  const model = linkedModel({ settings: { engine: 'dd', sampleSizeRanked: 5, particle: { count: 500 } } });
  const { fp, obs } = calculationInputs(model, 'Case 1', [model.networks[0]]);
  const read = { cases: { 'uid of Case 1': { obs, context } } };
  const analysis: Analysis = {
    id: 'a',
    kind,
    title: 'A',
    scope: { networkId: 'weather', dataSetId: 'Case 1' },
    settings: {},
    computedAt: '2024-01-01T00:00:00.000Z',
    provenance: { fp, obs, read } as Analysis['provenance'],
  };
  // `changes` come last, so the analysis describes the model before them and the opened model
  // differs from it.
  return withBasesOfOlderFiles({ ...model, analyses: [analysis], ...changes });
}

test('an analysis of an older file is current when all that it was computed from is still so', () => {
  const isStale = (model: Model) => isAnalysisStale(model, model.analyses![0]);
  const model = opened();
  expect(isStale(model)).toBe(false);
  // Changed only after opening, so this tests the new basis rather than the old fingerprints.
  expect(isStale({ ...model, networks: [{ ...model.networks[0], links: [] }, model.networks[1]] })).toBe(
    true,
  );
  expect(isStale(opened({ links: [] }))).toBe(true);
  expect(isStale(opened({ dataSets: [{ ...model.dataSets[0], observations: [] }] }))).toBe(true);
  // The file says 900 particles where the model has 500.
  expect(isStale(opened({}, CONTEXT.replace('500', '900')))).toBe(true);
  // Its figures were read otherwise then.
  const risk = opened({}, CONTEXT, 'risk');
  expect(isStale(risk)).toBe(true);
  // Provenance taken today carries the present `READING`, so opening leaves it alone.
  const analyses = [{ ...risk.analyses![0], provenance: analysisProvenance(risk, risk.analyses![0]) }];
  expect(isStale(withBasesOfOlderFiles({ ...risk, analyses }))).toBe(false);
});

test('an answer of an older file counts in the cases whose plan it was calculated from', () => {
  const { networks } = linkedModel();
  const network = { ...networks[0], kind: 'dynamic' as const, dbn: { horizon: 2 } };
  const model = linkedModel({ networks: [network], links: [] });
  const key = dbnResultKey(dbnStepPlan(model, 'weather', undefined, 'preview').step, undefined);
  const withAnswer = (kept: string) =>
    withBasesOfOlderFiles({
      ...model,
      networks: [{ ...network, dbnResult: { result: { steps: 2 }, key: kept, at: 1 } }],
    });
  const current = (read: Model) =>
    read.dataSets.map((each) => hasCurrentAnswer(read, read.networks[0], each));

  // Guards the checks below against a key that says nothing.
  expect(key).not.toBe('');
  // Both cases share the one answer in `dbnResult`, and it has to count for each.
  expect(current(withAnswer(key))).toEqual([true, true]);
  expect(current(withAnswer('other'))).toEqual([false, false]);
});
