/*
 * Tests the way from a typed table and a form to a stored series and back, and the reading of
 * times. Small helpers build the parts: `data` parses a table, `form` starts from a kind's
 * defaults, and `specOf` runs `seriesColumns` and then `seriesSpec` on them. The first tests cover
 * guessed columns, the round trip and the regressors of the forecast; then come the refusals with
 * their words, and last the dates, the season and the sorting of rows.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import type { SeriesSpec } from '../../../common/document/learningTypes';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { TimeSeriesCatalogue } from '../../../common/learning/timeSeriesCatalogue';
import { constructDataWithMap } from '../../model/dataTables/dataRoles';
import { rowsInOrder, timeOrder } from '../../model/dataTables/timeOrder';
import { seriesColumns } from './seriesColumns';
import { newSeriesForm, type SeriesForm, storedSeriesForm, testTexts, withSeason } from './seriesForm';
import { seriesSpec } from './seriesSpec';

/** "a,b|1,2": a header and rows. */
function data(text: string, changes: Partial<DataTable> = {}): DataTable {
  // `changes` is spread last, so a test can add `stated` roles or replace what was parsed. A cell
  // cannot hold a bar, since each one becomes a line break.
  return { id: 't', name: 'Data', ...parseDelimitedText(text.replaceAll('|', '\n'))!, ...changes };
}

function specOf(form: SeriesForm, table: DataTable, test: SeriesForm['test'] = form.test): SeriesSpec {
  // Finds the row by identity, so rows with equal cells keep their own numbers. Counting starts at
  // 1 below the header: 'Row 2' in a message is the second row of data.
  const numberOf = (row: string[]) => table.rows.indexOf(row) + 1;
  // A form that says nothing of a test counts as one whose test makes no mistakes.
  return seriesSpec(form, seriesColumns(form, table), table, { test: test ?? null, numberOf });
}

const form = (kind: SeriesForm['kind'], changes: Partial<SeriesForm> = {}): SeriesForm => ({
  ...newSeriesForm(kind),
  ...changes,
});

test('the columns are found by what the data set states, by their names and by what they hold', () => {
  const columns = (kind: SeriesForm['kind'], table: DataTable) => seriesColumns(form(kind), table);
  // `yield` is found by its first letter, as the pattern for values matches beginnings. No
  // regressor is ticked, because just `timeVaryingRegression` guesses them.
  expect(columns('localLevel', data('country,month,yield,note|a,1,5,x|b,2,6,y'))).toMatchObject({
    time: 'month',
    value: 'yield',
    covariates: [],
  });
  // Neither `price` nor `sales` matches a known name, so the last numeric column wins; `shop`
  // holds text and is passed over.
  expect(columns('localLevel', data('month,price,sales,shop|1,7,5,x|2,8,6,y')).value).toBe('sales');
  // Stated roles go before names: `month` and `value` would both be recognised, yet `step` and
  // `note` are taken.
  const stated = { outcomes: [], values: ['note'], timeColumn: 'step' };
  expect(columns('localLevel', data('month,value,step,note|1,5,1,7|2,6,2,8', { stated }))).toMatchObject({
    time: 'step',
    value: 'note',
  });
  expect(columns('proportions', data('week,total,sick|1,90,5'))).toMatchObject({
    trials: 'total',
    value: 'sick',
  });
  // One number is enough for a column to count, so `c` stays despite its 'x'. `e` falls to the
  // limit of four series at first.
  expect(columns('var', data('month,a,b,c,d,e|1,1,2,x,4,5|2,1,2,3,4,5')).series).toEqual([
    'a',
    'b',
    'c',
    'd',
  ]);
  expect(columns('timeVaryingRegression', data('month,value,p,q,r,s|1,1,2,3,4,5')).covariates).toEqual([
    'p',
    'q',
    'r',
  ]);
});

test('every kind learns its example, and the form finds its settings again', () => {
  for (const { value: kind, example, exampleSpec } of TimeSeriesCatalogue) {
    const table = data(example);
    // For an example without a test this is undefined, which makes `specOf` fall back on the
    // form's own `test`.
    const spec = specOf(form(kind), table, exampleSpec?.test && testTexts(exampleSpec.test));
    // Rebuilds a table from the spec alone, with a map from roles such as 'y' or 'x:0' to the
    // columns that now hold them.
    const { columns, rows, map } = constructDataWithMap({ kind: 'timeSeries', spec })!;
    const own = { id: 't', name: 'Data', columns, rows };
    // A setting that `storedSeriesForm` failed to restore would show here as soon as an example
    // uses it with a value other than the default.
    expect(specOf(storedSeriesForm(spec, { table: own, map }), own)).toEqual(spec);
  }
});

/**
 * Three rows with a value and two with a price only, which are the rows ahead.
 */
const MONTHS = 'month,value,price|1,5,1|2,6,2|3,7,3|4,,4|5,,5';

test('the rows after the last value hold the regressors of the forecast', () => {
  // The steps are typed unsorted, twice and with mixed separators, and are expected as [1, 2].
  const priced = form('localLevel', { covariates: ['price'], horizon: 2, forecastNodes: '2; 1 2' });
  const spec = specOf(priced, data(MONTHS));
  expect(spec).toMatchObject({ future: [[4], [5]], covariates: ['price'], forecastNodes: [1, 2] });
  expect(spec.series).toHaveLength(3);
  // What was set on the network stays where the data say what they said.
  const before = specOf(priced, data(MONTHS.replace(/5$/, '9')));
  const now = { ...before, future: [[40], [90]], futureInputs: { x1_at_1: 'a', x1_at_2: 'b' } };
  const typedFuture = { before, now };
  // Step 1 reads 4 in the data both before and now, so the typed 40 stays. Step 2 read 9 before
  // and reads 5 now, so the typed 90 gives way to 5.
  expect(specOf({ ...priced, typedFuture }, data(MONTHS))).toMatchObject({
    future: [[40], [5]],
    futureInputs: { x1_at_1: 'a' },
  });
});

test('the matrices read the columns that are ticked now', () => {
  const matrices = 'T = 1; Z = [1]; Q = q * price; H = r';
  const ticked = form('stateSpace', { covariates: ['price'], horizon: 2, matrices });
  const spec = specOf(ticked, data(MONTHS));
  // The ticked column is written in front of the typed text as an `inputs` part, and its prices
  // are split at the last value: three for the series, two for the forecast.
  expect(spec).toMatchObject({
    matrices: `inputs = price; ${matrices}`,
    inputs: { price: [1, 2, 3] },
    futureInputs: { price: [4, 5] },
  });
  const stored = storedSeriesForm(spec, { table: data(MONTHS), map: { 'x:0': 'price', y: 'value' } });
  // The `inputs` part is taken off again, so the user sees the text as typed and a later change of
  // ticks does not meet an old list.
  expect(stored.matrices).toBe(matrices);
  expect(specOf({ ...stored, covariates: [] }, data(MONTHS)).matrices).toBe(matrices);
});

// Each row gives a title, a kind, changes to its default form, a table and part of the expected
// message. The limits follow from the case: a VAR(2) of 4 series has 2 × 4 × 4 = 32 lag
// coefficients, and a period of 12 allows 12 / 2 = 6 harmonics, so 7 is refused.
test.each<[string, SeriesForm['kind'], Partial<SeriesForm>, string, string]>([
  ['newest first', 'localLevel', {}, 'date,value|2024-03-01,3|2024-02-01,2|2024-01-01,1', 'newest first'],
  ['a mistyped horizon', 'ar', { horizon: 1e9 }, 'y|1|2|3', 'At most 10,000 steps'],
  ['a node beyond it', 'ar', { forecastNodes: '6' }, 'y|1|2|3', 'steps between 1 and 5, separated'],
  ['a column that is gone', 'ar', { value: 'price' }, 'month,y|1,1|2,2', 'Choose the column that holds'],
  ['a text', 'ar', {}, 'month,value|1,1|2,lost', 'Row 2: “lost” is not a number.'],
  ['too few rows ahead', 'ar', { covariates: ['price'] }, MONTHS, 'over the 5 steps: add 5 rows'],
  ['a blank regressor', 'ar', { covariates: ['p'] }, 'y,p|1,1|2,', 'Row 2: the regressor p is blank.'],
  ['uneven times', 'tracking', {}, 'time,y|1,1|3,1|3,1', 'that increase row by row'],
  ['no exposure', 'counts', {}, 'y,exposure|1,10|2,', 'Row 2: the exposure is blank.'],
  ['many lags', 'var', { order: 2 }, 'a,b,c,d|1,2,3,4', 'A VAR(2) of 4 series has 32 lag coefficients'],
  ['many trends', 'commonTrend', { trends: 2 }, 'a,b|1,2', '2 common trends need more than 2 series.'],
  ['logs of several', 'var', { log: true }, 'a,b|1,2|0,2', 'A log scale needs every value above 0.'],
  ['an unknown matrix', 'stateSpace', { matrices: 'T = 1; e = 2' }, 'y|1', 'There is no matrix e'],
  ['an unticked input', 'stateSpace', { matrices: 'inputs = p; T = 1' }, 'y,p|1,1', 'the input “p”: tick'],
  ['a long wave', 'seasonal', { harmonics: 7 }, 'y|1|2', 'Harmonics: 0 (the full pattern) to 6'],
  [
    'an impossible test',
    'proportions',
    { test: testTexts({ detected: 9, infectedTested: 8, cleared: 1, uninfectedTested: 1 }) },
    'y,n|1,2',
    'The test’s validation',
  ],
])('%s is refused in words', (_case, kind, changes, text, message) => {
  // A text given to `toThrow` needs to be just a part of the message, which is why the table holds
  // fragments.
  expect(() => specOf(form(kind, changes), data(text))).toThrow(message);
});

const dated = (times: string[]) => data(['month,y', ...times.map((time, i) => `${time},${i}`)].join('|'));
const MONTHLY = ['2024-01', '2024-02', '2024-03', '2024-04', '2024-05'];

// Slashed dates are settled by evenness. 01/10/2023, 01/11/2023, 01/01/2024 are even months with
// one gap when the day comes first, and irregular otherwise. 01/02, 02/02, 03/02 are even both
// ways, as days or as months, and so are reported as unclear.
test.each([
  ['newest first', MONTHLY.toReversed(), { order: 'falling' }],
  ['in no order', ['01.03.2024', '01.01.2024', '01.02.2024'], { order: 'mixed', season: 12 }],
  ['several series', [...MONTHLY, ...MONTHLY], { order: 'several' }],
  [
    'a gap and a double',
    ['Jan 2024', 'Feb 2024', 'Feb 2024', 'Apr 2024'],
    { repeated: ['Feb 2024'], missing: ['2024-03-01'] },
  ],
  [
    'day first, as only so they are even',
    ['01/10/2023', '01/11/2023', '01/01/2024'],
    { order: 'rising', missing: ['01/12/2023'] },
  ],
  ['either day or month first', ['01/02/2024', '02/02/2024', '03/02/2024'], { unclear: '01/02/2024' }],
  ['one of them no date', ['2024-02-28', '2024-02-30', '2024-03-01'], { unread: '2024-02-30' }],
  ['weeks', ['2024-01-01', '2024-01-08', '2024-01-15'], { season: 52 }],
  ['days', ['3 Jan 2024', '4 Jan 2024', '5 Jan 2024'], { season: 7 }],
  ['quarters', ['2023Q3', '2023Q4', '2024Q1'], { season: 4 }],
  ['hours', ['2024-01-01 22:00', '2024-01-01 23:00', '2024-01-02 00:00'], { season: 24 }],
  ['years with months', ['1949', '1949.0833', '1949.1667'], { season: 12 }],
  ['months that begin again', ['11', '12', '1', '2', '11'], { repeated: [], missing: [] }],
  ['months behind a point', ['2012.11', '2012.12', '2013.01', '2013.02'], { season: 12, missing: [] }],
  ['months with a short year', ['Nov-23', 'Dec-23', 'Feb-24'], { order: 'rising', missing: ['2024-01-01'] }],
])('dates: %s', (_, times, found) => {
  expect(timeOrder(dated(times), 'month')).toMatchObject(found);
});

test.each([
  ['Mar 17', 'Mar 24', 'Mar 31', 'Apr 07'],
  ['17.03', '24.03', '31.03', '07.04'],
])('days without a year are labels: %s', (...times) => {
  // The comparison is exact, so a found `order` or `season` would fail it, even though these
  // labels lie a week apart.
  expect(timeOrder(dated(times), 'month')).toEqual({ repeated: [], missing: [] });
});

test('the season follows from the dates until it is set, and rows out of order are refused', () => {
  const weekly = withSeason(form('seasonal'), 52);
  expect(weekly).toMatchObject({ period: 52, harmonics: 2 });
  // Once the season is set by hand, the 12 that the dates suggest is ignored and 26 remains.
  expect(withSeason({ ...weekly, period: 26, isSeasonSet: true }, 12).period).toBe(26);
  expect(() => specOf(form('ar'), dated(['2024-03', '2024-01', '2024-02']))).toThrow(
    'not stand in the order of time',
  );
  // Returns the second cells joined by commas, which makes the order of the rows readable; `added`
  // passes on times that have no row yet.
  const inOrder = (rows: string[][], added?: string[]) =>
    rowsInOrder(['t', 'y'], rows, 't', added)
      .map(([, y]) => y)
      .join();
  // A row with a blank time, which cannot be sorted by itself and has to keep its place beside a
  // neighbour.
  const april = ['', 'April'];
  const [march, may, june] = ['2024-03', '2024-05', '2024-06'].map((month) => [month, month]);
  // The rows run from newest to oldest, so April, standing between May and March, is still between
  // them once they are turned round.
  expect(inOrder([june, may, april, march])).toBe('2024-03,April,2024-05,2024-06');
  // Here the order is mixed, and April stays behind March, the row before it. The added July comes
  // last with an empty value, hence the comma at the end.
  expect(inOrder([june, march, april, may], ['2024-07'])).toBe('2024-03,April,2024-05,2024-06,');
});
