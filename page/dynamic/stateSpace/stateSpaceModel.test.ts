/*
 * Tests the templates, the model checks, resizing and the building of series data, mostly through
 * small changes to the `trend` template and the `tides` table. Several tests look only at the
 * first finding, so they also hold the order in which validateStateSpaceModel reports.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import type { StateSpaceModel } from '../../../common/learning/matricesText';
import { MATRIX_TEMPLATES } from './matrixTemplates';
import { choleskyFactor, validateStateSpaceModel } from './stateSpaceChecks';
import { resizeStateSpaceModel } from './stateSpaceModel';
import {
  type MatrixDataChoice,
  simulateStateSpaceSeries,
  stateSpaceSeriesSpec,
} from './stateSpaceSeriesSpec';

/**
 * A wrong id fails on reading `model`, and for `trend` that happens as soon as the module loads.
 */
const template = (id: string) => MATRIX_TEMPLATES.find((each) => each.id === id)!.model;
const trend = template('trend');

test('every template but the blank one is sound, at uneven gaps too', () => {
  for (const { id, model } of MATRIX_TEMPLATES) {
    // The blank model's three warnings are one for each of its two states, which no series reads,
    // and one for a Q of zeros. Covariances of zeros are singular but allowed, so they add no
    // error.
    const found = validateStateSpaceModel(model, { gaps: [0.1, 2.5, 30] });
    expect(
      found.map(({ severity }) => severity),
      id,
    ).toEqual(id === 'blank' ? ['warning', 'warning', 'warning'] : []);
    if (id !== 'blank') expect(simulateStateSpaceSeries(model, 20).flat().every(Number.isFinite)).toBe(true);
  }
});

test('a model keeps its cells as it grows, and loses the last ones as it shrinks', () => {
  const larger = resizeStateSpaceModel(trend, 3, 2);
  expect(larger).toMatchObject({
    states: ['Level', 'Trend', 'State 3'],
    series: ['Value', 'Series 2'],
    T: [
      ['1', '1', '0'],
      ['0', '1', '0'],
      ['0', '0', '0'],
    ],
    H: [
      ['r', '0'],
      ['0', '0'],
    ],
  });
  // Added cells and names sit at the end, so shrinking cuts off exactly what growing added.
  expect(resizeStateSpaceModel(larger, 2, 1)).toEqual(trend);
});

// Each case replaces part of the trend model and names the place and a piece of the first message.
// In the division by 0, dt = 1 gives ln 2 / 1 + 1, about 1.69 and a valid variance, while dt = 2
// gives 0 / 0, so the message must name the second gap.
test.each<[string, Partial<StateSpaceModel>, string, string]>([
  ['a series named as a state', { series: ['level'] }, 'The series names', '“level” is used twice.'],
  ['a name with a comma', { states: ['a,b', 'c'] }, 'The state names', '“a,b” cannot be a name (no'],
  ['a cell that cannot be read', { H: [['2r']] }, 'H: Value, Value', '“r” is out of place'],
  [
    'a division by 0 at one gap',
    { H: [['ln(3 - dt) / (2 - dt) + 1']] },
    'H',
    'at the example values (dt = 2): check',
  ],
  ['a negative variance', { H: [['-r']] }, 'H', 'H is not a covariance at the example values (dt = 1): a'],
  ['a state that no series reads', { Z: [['0', '1']] }, 'Z', 'No series reads Level, directly'],
  ['a parameter with a name of the network', { H: [['s1']] }, 'Parameters', '“s1” looks like a name'],
])('%s is found', (_, changed, where, message) => {
  // The gap 1 is tried before the 2 given here, which is why a negative variance is reported at dt
  // = 1.
  const [first] = validateStateSpaceModel({ ...trend, ...changed }, { gaps: [2] });
  expect(first).toMatchObject({ where, message: expect.stringContaining(message) });
});

test('a state cannot have the name of a column that feeds the network', () => {
  // The capital and the trailing space must not hide the clash, and the message quotes the name
  // trimmed.
  const model = { ...trend, states: ['Level', 'Wind '], Z: [['1', 'wind']] };
  const [found] = validateStateSpaceModel(model, { inputColumns: ['wind'] });
  expect(found).toMatchObject({
    severity: 'error',
    message: expect.stringMatching(/^“Wind” is also a column/),
  });
  // Without the list of columns, `wind` is a parameter tried at 1, and the same model has nothing
  // wrong.
  expect(validateStateSpaceModel(model)).toEqual([]);
});

test('a covariance may be singular, but not impossible', () => {
  // The first variance is 0 and so is the covariance below it, so the first column simply stays 0.
  expect(
    choleskyFactor([
      [0, 0],
      [0, 1],
    ]),
  ).toEqual([
    [0, 0],
    [0, 1],
  ]);
  // The 0 above the diagonal is not read: the 2 below it gives 2 / 2 = 1, which leaves 2 - 1 = 1
  // for the last variance.
  expect(
    choleskyFactor([
      [4, 0],
      [2, 2],
    ]),
  ).toEqual([
    [2, 0],
    [1, 1],
  ]);
  // The tolerance here is 1e-9 times the largest variance, 1, so -1e-12 passes as rounding.
  expect(
    choleskyFactor([
      [1, 0],
      [0, -1e-12],
    ]),
  ).toEqual([
    [1, 0],
    [0, 0],
  ]);
  expect(
    choleskyFactor([
      [1, 2],
      [2, 1],
    ]),
  ).toBeUndefined();
  expect(choleskyFactor([[Number.NaN]])).toBeUndefined();
});

/**
 * Heights are missing in two ways: at hour 2 between measured rows, which stays a data row without
 * `y`, and at hours 7 and 8 after the last one, which can become forecast rows.
 */
const tides: DataTable = {
  id: 'tides',
  name: 'Tides',
  columns: ['hour', 'height', 'wind'],
  rows: [
    ['1', '2.5', '3'],
    ['2', '', '4'],
    ['4.5', '2.75', '5'],
    ['6', '3', '6'],
    ['7', '', '7'],
    ['8', '', '8'],
  ],
};
const fromTable: MatrixDataChoice = {
  kind: 'table',
  tableId: 'tides',
  timeColumn: 'hour',
  seriesColumns: ['height'],
};

test('rows without a value at the end are forecast rows, whose inputs the formulas read', () => {
  // Reading `wind` in T makes that column an input, so the two rows left at the end set the
  // horizon in place of the 99 steps asked for.
  const windy = {
    ...trend,
    T: [
      ['1', 'wind'],
      ['0', '1'],
    ],
  };
  expect(stateSpaceSeriesSpec(windy, fromTable, 99, [tides])).toMatchObject({
    matrices: expect.stringMatching(/^inputs = wind; /),
    times: ['1', '2', '4.5', '6'],
    series: [
      { y: 2.5, t: 1, x: [3] },
      { t: 2, x: [4] },
      { y: 2.75, t: 4.5, x: [5] },
      { y: 3, t: 6, x: [6] },
    ],
    horizon: 2,
    future: [[7], [8]],
  });
  // The plain trend reads no column, so the 3 steps asked for stand, and the rows without a height
  // at the end are left out.
  const spec = stateSpaceSeriesSpec(trend, fromTable, 3, [tides]);
  expect([spec.horizon, spec.series.length, spec.inputs]).toEqual([3, 4, undefined]);
});

test('data that cannot be used are refused in words', () => {
  // The call is wrapped in a function, because toThrow has to run it itself to catch the error.
  const refusal = (data: MatrixDataChoice, steps = 5, rows = tides.rows) => {
    const build = () => stateSpaceSeriesSpec(trend, data, steps, [{ ...tides, rows }]);
    return expect(build);
  };
  refusal({ ...fromTable, tableId: 'gone' }).toThrow('The data set is not in this model.');
  refusal({ ...fromTable, seriesColumns: [''] }).toThrow('Choose a column for every measured series.');
  // Only the first of these two rows has a height, so the data count as one row.
  refusal(fromTable, 5, tides.rows.slice(0, 2)).toThrow('The data set needs at least 3 rows with a value.');
  // Reversed, the hours run 6, 4.5, 2, 1, so the second row is the first to go back.
  refusal(fromTable, 5, tides.rows.slice(0, 4).toReversed()).toThrow('(row 2)');
  refusal(fromTable, 10_001).toThrow('At most 10,000 forecast steps are possible.');
  refusal({ kind: 'example', steps: 1e9 }).toThrow('At most 10,000 rows of example data are possible.');
});
