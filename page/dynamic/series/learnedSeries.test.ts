/*
 * Runs learned series through the real engine and the real store: shown as a dynamic network, read
 * over time, read before they were calculated, and with some coming values known. Each test starts
 * from a new model through the first helper, and then follows the order the app needs: build the
 * series, enter what is known, calculate, read. The reading gets the model as it stands at that
 * moment, so the store is asked again after each change.
 */
import { expect, test } from 'vitest';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { particleTrouble } from '../../analyses/particles/particleReadiness';
import { readTimeSeries } from '../../analyses/timeSeries/timeSeriesRead';
import { calculateForAnalysis } from '../../calculation/run/calculateForAnalysis';
import { engineForTests } from '../../engine/client/testing/realEngine';
import { buildConstructSubgraph } from '../../engine/routes/constructRoutes';
import { useModelStore } from '../../model/store/modelStore';
import { showSeriesAsDynamicNetwork } from './showSeriesAsDynamicNetwork';

engineForTests();

const store = useModelStore.getState;

/** A series that wanders around 10; answers its network's id. */
async function learnSeries(more?: Partial<SeriesSpec>) {
  // Clears the model first. The second helper does not, which lets a test add a series to a model
  // that has already been calculated.
  store().newModel();
  return addSeries(more);
}

async function addSeries(more: Partial<SeriesSpec> = {}) {
  // A fixed formula, so each run sees the same data. The values stay between 8 and 12, start at 11
  // and end near 8.43.
  const series = Array.from({ length: 30 }, (_, i) => ({ y: 10 + Math.sin(i * 1.7) + Math.cos(i * 2.9) }));
  const spec: SeriesSpec = { model: 'localLevel', horizon: 3, valueName: 'Level', series, ...more };
  const subgraph = await buildConstructSubgraph({ construct: 'timeSeries', spec });
  const constructId = store().applyConstruct(subgraph, 'timeSeries', spec, 'Well');
  return store().model.constructs!.find(({ id }) => id === constructId)!.network!;
}

test('a series is shown as a dynamic network once, and gone back to', async () => {
  const series = await learnSeries();
  await showSeriesAsDynamicNetwork(series);
  const { activeNetworkId: view, model } = store();
  expect(model.networks.find(({ id }) => id === view)).toMatchObject({
    name: 'Well (dynamic)',
    kind: 'dynamic',
    seriesViewOf: { network: series },
  });
  store().setActiveNetwork(series);
  await showSeriesAsDynamicNetwork(series);
  // Showing it a second time has to open the same network: the active id is the earlier one and
  // the number of networks has not grown.
  expect([store().activeNetworkId, store().model.networks.length]).toEqual([view, model.networks.length]);
  store().backToSeries(view);
  expect(store().activeNetworkId).toBe(series);
});

test('the course of a series tells how it goes on', async () => {
  const networkId = await learnSeries();
  const caseId = store().activeCaseId;
  const run = { signal: new AbortController().signal, calcId: 'series' };
  await calculateForAnalysis([caseId], { ...run, source: 'Test' });
  const ask = { networkId, caseId, threshold: { value: 50, below: true } };
  const found = await readTimeSeries({ ...run, model: store().model }, ask);
  expect([found.observed.length, found.forecast.length]).toEqual([30, 3]);
  // Index 2 is the last of the three forecast steps. The data never exceed 12, so being below 50
  // is practically certain there.
  expect(found.threshold!.byStep[2]).toBeCloseTo(1, 9);
  const other = { ...ask, networkId: 'gone' };
  await expect(readTimeSeries({ ...run, model: store().model }, other)).rejects.toThrow('no longer');
});

test('a series that is newer than the last calculation is known to need one', async () => {
  await learnSeries();
  const caseId = store().activeCaseId;
  const run = { signal: new AbortController().signal, calcId: 'newer' };
  await calculateForAnalysis([caseId], { ...run, source: 'Test' });
  const networkId = await addSeries();
  const reading = readTimeSeries({ ...run, model: store().model }, { networkId, caseId });
  // Turns the expected rejection into a value that can be examined. If the reading succeeds, the
  // failure raised in the first handler is not caught by the second, so the test fails as it
  // should.
  const refusal: Error = await reading.then(
    () => expect.fail('It was read.'),
    (error) => error,
  );
  expect(particleTrouble(refusal)).toBe('scoped');
  // Calculating just the new network is enough to make it readable.
  await calculateForAnalysis([caseId], { ...run, source: 'Test', networkIds: [networkId] });
  const found = await readTimeSeries({ ...run, model: store().model }, { networkId, caseId });
  expect(found.observed).toHaveLength(30);
});

test('what a case knows of the next values holds for results and course alike', async () => {
  const networkId = await learnSeries({ forecastNodes: [1, 2, 3] });
  const { activeCaseId: caseId } = store();
  // Step 2 is known exactly, step 3 only as at least 11, which the reading reports as a range with
  // an open upper end.
  store().setObservation('forecast_2', 12, caseId, networkId);
  store().setObservationCensored('forecast_3', { min: 11 }, caseId, networkId);
  const run = { signal: new AbortController().signal, calcId: 'known' };
  await calculateForAnalysis([caseId], { ...run, source: 'Test' });
  const meanOf = (node: string) => store().nodeResultFor(networkId, node, caseId)!.summaryStatistics!.mean!;
  const found = await readTimeSeries({ ...run, model: store().model }, { networkId, caseId });
  expect(found.conditionedOn).toEqual({ points: { 2: 12 }, ranges: { 3: [11, null] } });
  // Steps count from 1 and the list from 0, so step 2 is at index 1. Its middle entry must be the
  // known 12, and the lowest entry of step 3 must stay above 11.
  expect(found.forecast[1][2]).toBeCloseTo(12, 9);
  expect(found.forecast[2][0]).toBeGreaterThan(11);
  // The way there passes between the last value and the known one.
  expect(meanOf('forecast_1')).toBeGreaterThan(10.2);
  // The node result and the course are obtained in different ways, so they are compared with a
  // tolerance instead of exactly.
  expect(Math.abs(meanOf('forecast_1') - found.forecast[0][2])).toBeLessThan(0.3);
});
