/*
 * Checks how the cases of one numeric node are listed, windowed, stored and copied as a table. The
 * tests share a model of four cases and the list built from it once at load; variants are spread
 * into new objects instead of altering these. Most expected numbers follow from results of four
 * equally likely, unit-wide intervals.
 */
import { expect, test } from 'vitest';
import type { Case, Model, Node } from '../../../common/document/documentTypes';
import { quantileAt } from '../../../common/results/percentileReading';
import { caseStatisticsTsv } from './CaseStatisticsTable';
import { chartPropsFromInput, nodeChartInput } from './nodeChartInput';
import {
  chartToStore,
  chartWindow,
  convertedRange,
  isDrawn,
  listedCases,
  settledPoint,
  storedChartView,
} from './nodeChartView';

/**
 * values(10) gives 10 - 11 up to 13 - 14 at a quarter each, so the quartiles fall on whole
 * numbers.
 */
const values = (from: number) =>
  [0.25, 0.25, 0.25, 0.25].map((value, i) => ({ label: `${from + i} - ${from + i + 1}`, value }));
const delay: Node = {
  id: 'delay',
  name: 'Delay',
  configuration: { type: 'ContinuousInterval', simulated: true },
};
/**
 * Changes are spread last and so replace the empty observations or the results; without `from` a
 * case has no result.
 */
const caseOf = (id: string, from?: number, changes: Partial<Case> = {}): Case => ({
  id,
  observations: [],
  results: from === undefined ? [] : [{ network: 'n', node: 'delay', resultValues: values(from) }],
  ...changes,
});
const observed = { observations: [{ network: 'n', node: 'delay', entries: [{ value: 12 }] }] };
const model: Model = {
  id: 'm',
  networks: [{ id: 'n', name: 'N', nodes: [delay], links: [] }],
  dataSets: [caseOf('=a', 0), caseOf('none'), caseOf('b', 10), caseOf('seen', undefined, observed)],
};
const listed = listedCases(model, model.networks[0], delay);

test('cases without anything to draw are left out, and the others keep their colours', () => {
  // 'none' drops out between '=a' and 'b', but colours go by a case's index in the model, not by
  // its place in this list.
  expect(listed.map(({ id, color }) => [id, color])).toEqual([
    ['=a', '#0f6cbd'],
    ['b', '#6b4bb0'],
    ['seen', '#0e7a5f'],
  ]);
  // The observation is enough to draw: this case has no result, yet its bins start and end at 12.
  expect(listed[2].bins).toMatchObject({ vmin: 12, vmax: 12 });
  // 'gone' is not among the known ids, which leaves no case, so the active one steps in.
  const stored = storedChartView({ cases: ['gone'], domain: [1, 2] }, ['=a', 'b'], 'b');
  expect(stored).toMatchObject({ cases: ['b'], range: { unit: 'value', lo: 1, hi: 2 }, interval: [5, 95] });
});

test('an observed number has its own figures, not those of the interval that it lies in', () => {
  const summaryStatistics = { mean: 30, median: 30, percentiles: { 5: 12.5, 50: 30, 95: 48 } };
  const results = [{ network: 'n', node: 'delay', resultValues: values(10), summaryStatistics }];
  const dataSets = [caseOf('seen', undefined, { ...observed, results })];
  const [seen] = listedCases({ ...model, dataSets }, model.networks[0], delay);
  // The result's own percentiles, 12.5 to 48, are left off an observed case, so the quantiles come
  // from its single point.
  expect([5, 50, 95].map((percent) => quantileAt(percent, seen).x)).toEqual([12, 12, 12]);
  // An intervention goes before an observation: 11 wins over 12.
  const forced = { ...dataSets[0], interventions: [{ network: 'n', node: 'delay', value: 11 }] };
  expect(settledPoint(forced, 'n', delay)).toEqual([{ label: '11', value: 1 }]);
});

test('a zoom in percentiles reaches from the lowest to the highest value of the cases, and is kept as values', () => {
  const both = listed.slice(0, 2).filter(isDrawn);
  const look = { type: 'line', logX: false, logY: false, integer: false } as const;
  const seen = chartWindow({ unit: 'percentile', lo: 25, hi: 75 }, both, look);
  // The 25th percentiles are 1 and 11, the 75th are 3 and 13; the lowest and the highest of them
  // give 1 to 13.
  expect(seen).toMatchObject({ shown: [25, 75], values: [1, 13], zoomed: true });
  const view = storedChartView({}, ['=a'], '=a');
  expect(chartToStore(view, 2, seen)).toMatchObject({ domain: [1, 13], cursor: 2, cases: ['=a'] });
  const inPercent = convertedRange('percentile', { values: [1, 3], zoomed: true }, both[0]);
  expect(inPercent).toEqual({ unit: 'percentile', lo: 25, hi: 75 });

  const whole = chartWindow(undefined, both, look);
  expect(whole).toMatchObject({ shown: [0, 14], zoomed: false });
  expect(chartToStore(view, 2, whole)).toHaveProperty('domain', undefined);
  // The percentiles that an engine gives may end within the range.
  const graded = { ...both[0], statistics: { percentiles: { 0.1: 0.5, 99.9: 3.5 } } };
  // Percentiles 0 and 100 stand for the ends of the full range and are not looked up, so the given
  // 0.5 and 3.5 do not turn this into a zoom.
  const inOtherUnit = convertedRange('percentile', chartWindow(undefined, [graded], look), graded);
  expect(chartWindow(inOtherUnit, [graded], look)).toMatchObject({ shown: [0, 100], zoomed: false });
  // What lies beyond the values is shown where somebody asks for it.
  const wide = chartWindow({ unit: 'value', lo: 0, hi: 50 }, both, look);
  expect(wide).toMatchObject({ zoomed: true, values: [0, 50] });
  // A zoom that the data have moved away from shows everything again.
  expect(chartWindow({ unit: 'value', lo: 50, hi: 60 }, both, look)).toMatchObject({
    zoomed: false,
    values: [0, 14],
  });
});

test('the copied table has a column for each percentile, and no cell that a spreadsheet would run', () => {
  const table = { cases: listed.slice(0, 2), focusId: 'b', interval: [5, 95] as const, percentile: 50 };
  // The 5th percentile lies a fifth into the first interval: 0.05 / 0.25 = 0.2. The leading
  // apostrophe makes a spreadsheet take '=a' as text.
  expect(caseStatisticsTsv({ ...table, format: String })).toBe(
    "Case\tmean\tmedian\tmode\tP5\tP95\tP50\n'=a\t2\t2\t2\t0.2\t3.8\t2\nb\t12\t12\t12\t10.2\t13.8\t12",
  );
});

test('a chart input stays the same record until something of it changes, and a range only cuts it', () => {
  const [network] = model.networks;
  const [result] = model.dataSets[0].results;
  const input = nodeChartInput(model, network, delay, result)!;
  // This has to come before the zoomed call, which replaces the record remembered for the same
  // result.
  expect(nodeChartInput({ ...model }, network, { ...delay }, result)).toBe(input);
  const zoomed = nodeChartInput(model, network, { ...delay, chart: { domain: [1, 2] } }, result)!;
  expect(chartPropsFromInput(zoomed)).toMatchObject({ range: [1, 2], picture: input.picture });
  expect(nodeChartInput(model, network, delay, { node: 'delay', resultValues: [] })).toBeNull();
});
