/*
 * Checks the calculations behind the charts on small literal inputs, without rendering anything.
 * It covers turning tables and specs into forecast inputs, placing marker labels, judging how
 * series are best drawn and choosing where a forecast fan opens.
 */
import { expect, test } from 'vitest';
import type { Node } from '../../../common/document/documentTypes';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import {
  forecastFromTable,
  missingStepsText,
  specWithHorizon,
  specWithMissingSteps,
} from '../../model/dynamic/forecastTable';
import { findFlatSeries } from './AllSeriesChart';
import { fanStart } from './seriesChartFrame';
import { isStepLikeSeries, meanAndSd, placeMarkerLabels, seriesScalesDiffer } from './seriesCharts';

/**
 * The name is the id in capitals, which lets a column headed PUMP match the node `pump`.
 */
const node = (id: string, type: Node['configuration']['type'], states?: string[]): Node => ({
  id,
  name: id.toUpperCase(),
  configuration: { type, states },
});

test('edited forecast steps become the inputs of a run', () => {
  const inputs = [
    node('rate', 'ContinuousInterval'),
    node('pump', 'Labelled', ['off', 'on']),
    node('far', 'Ranked'),
  ];
  // The first input is found by its mapped name, the second by its node name, and `far` has no
  // column.
  const table = {
    id: 't',
    name: 't',
    columns: ['Forecast step', 'Rate of flow', 'PUMP'],
    rows: [
      ['1', '2', 'on'],
      ['2', ' ', 'broken'],
      ['', 'two', ' off '],
    ],
  };
  // Three rows make a horizon of 3, even with a blank step cell. Blank or unreadable cells and
  // unknown states become NaN, ' off ' is trimmed, and `far` keeps the values passed in.
  expect(forecastFromTable(table, inputs, new Map([['rate', 'Rate of flow']]), { far: [1] })).toEqual({
    horizon: 3,
    futureInputs: { rate: [2, Number.NaN, Number.NaN], pump: ['on', Number.NaN, 'off'], far: [1] },
  });
});

test('a series takes missing steps and another horizon', () => {
  const spec: SeriesSpec = {
    model: 'localLevel' as SeriesSpec['model'],
    series: [
      { y: 1, t: 1 },
      { y: 2, t: 4 },
    ],
    times: ['1', '4'],
    forecastNodes: [1, 2, 5],
  };
  // The gaps at 2 and 3 are filled in time order with null values.
  expect(specWithMissingSteps(spec, { missing: [2, 3] })).toMatchObject({
    times: ['1', '2', '3', '4'],
    series: [{ y: 1 }, { y: null, t: 2 }, { y: null, t: 3 }, { y: 2 }],
  });
  const nodesAt = (horizon: number, forecastNodes?: number[]) =>
    specWithHorizon({ ...spec, forecastNodes }, horizon).forecastNodes;
  // Nodes beyond the horizon go; when none is left, the last step stands in, and a horizon of 0
  // leaves none.
  expect([nodesAt(2, [1, 2, 5]), nodesAt(2, [3, 4]), nodesAt(0, [3, 4])]).toEqual([[1, 2], [2], []]);
  expect(missingStepsText({ missing: [1, 2, 3, 4, 5, 6, 7] })).toBe('1, 2, 3, 4, 5 and 2 more');
});

test('labels of marked times never lie over one another', () => {
  const marker = (mid: number, label: string) => ({ lo: mid, hi: mid, mid, label });
  const placed = placeMarkerLabels(
    [marker(95, 'late'), marker(12, 'second'), marker(10, 'first')],
    (x) => x,
    0,
    100,
  );
  // 'first' spans 14 to 42 and 'second' 16 to 49.6, so the latter moves down a row. 'late' would
  // end at 121.4, past 100, and turns left.
  expect(placed.map(({ marker: { label }, row, anchor }) => [label, row, anchor])).toEqual([
    ['first', 0, 'start'],
    ['second', 1, 'start'],
    ['late', 0, 'end'],
  ]);
});

test('how a series is best drawn', () => {
  // Two changes among six values exceed the one allowed.
  expect(isStepLikeSeries([0, 0, 1, 1, 1, 0])).toBe(false);
  expect(isStepLikeSeries([0, 0, 0, null, 1, 1, 1, 1])).toBe(true);
  // Equal values have no spread to divide by, hence null; 1 and 3 give √(2 / 1).
  expect([meanAndSd([3, 3, 3]), meanAndSd([1, null, 3])]).toEqual([null, { m: 2, s: Math.SQRT2 }]);
  const series = [
    { name: 'wide', observed: [0, 100], forecast: [] },
    { name: 'flat', observed: [50, 52], forecast: [] },
  ];
  // The flat series spans 2, less than a fifth of the common range of 100.
  expect([seriesScalesDiffer(series), findFlatSeries(series)]).toEqual([true, ['flat']]);
  expect([seriesScalesDiffer([series[1]]), findFlatSeries([series[1]])]).toEqual([false, []]);
});

test('a forecast opens at the last value, not at the level without its season', () => {
  const level = [1, 2, 3, 4, 5];
  const foretold = [11, 12, 13, 14, 15];
  // A known last value wins over both bands.
  expect(fanStart(13, level, foretold)).toEqual([13, 13, 13, 13, 13]);
  // An empty list is no full band, so the level is used.
  expect([fanStart(null, level, foretold), fanStart(null, level, [])]).toEqual([foretold, level]);
  expect(fanStart(13, [])).toBeUndefined();
});
