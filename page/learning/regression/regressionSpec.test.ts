/*
 * Checks the way from a regression form and a data table to the spec, and back from a stored spec
 * to a form. Typically a short delimited text becomes a table, a form is built for a kind, and the
 * spec or the columns read from both are compared with what is expected. The round trips rebuild
 * the form from the spec and a map of node names to columns, then expect the same spec or the same
 * settings again. Other tests stop at the columns, where the outcome, roles and levels are found.
 * Each test builds its own table and form, so their order does not matter.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import type { GlmSpec } from '../../../common/document/learningTypes';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { regressionRows } from '../../../common/learning/regressionRows';
import { constructDataWithMap } from '../../model/dataTables/dataRoles';
import { renamedColumns } from '../../model/dataTables/renamedColumns';
import { withKnownNumbers } from '../data/columnProfile';
import { withFoundOutcome } from './outcomeChoice';
import { columnRole, regressionColumns, withAllColumns, withColumnRole } from './regressionColumns';
import { REGRESSION_EXAMPLES } from './regressionExamples';
import {
  REGRESSION_START,
  type RegressionForm,
  storedRegressionForm,
  withElicitedInForce,
  withKind,
  withRenamedInputs,
} from './regressionForm';
import { regressionSpec } from './regressionSpec';
import { leftOutRows } from './rowsLearned';

/**
 * Later spreads win, so `more` can replace what was parsed or add facts about the columns, such as
 * types or stated trials.
 */
const tableOf = (text: string, more: Partial<DataTable> = {}): DataTable => ({
  ...{ id: 't', name: 'Data' },
  ...parseDelimitedText(text)!,
  ...more,
});
/** With every column ticked. */
const formOf = (kind: RegressionForm['kind'], more: Partial<RegressionForm> = {}): RegressionForm => ({
  ...withKind(REGRESSION_START, kind),
  ...{ unused: [], ...more },
});
/**
 * The columns must be read from the very form and table that go into the spec, as they hold the
 * outcome and roles found for that pair.
 */
const specOf = (form: RegressionForm, table: DataTable) =>
  regressionSpec(form, regressionColumns(form, table), table);

test('the form writes what the columns hold, and finds itself again in what it wrote', () => {
  // The quoted cells contain commas, and the second row has no load, so both quoting and a gap are
  // covered.
  const table = tableOf(`site,age,load,note,y
north,1,5,a,10
"s, east",2,,b,12
south,3,7,"c, d",15
north,4,8,a,19`);
  // Load and note are not ticked, so the missing load must not cost the second row: it stays among
  // the four rows and appears as null under `leftOut`.
  const form = formOf('linear', {
    unused: ['load', 'note'],
    factors: [{ name: 'site', effect: 'random', slopes: ['age'] }],
    predict: {
      ...REGRESSION_START.predict,
      ...{ on: true, values: { age: '5' }, levels: { site: 'south' } },
    },
  });
  const spec = specOf(form, table);
  expect(spec).toMatchObject({
    ...{ family: 'gaussian', link: 'identity', outcome: 'y', covariates: ['age'] },
    rows: [
      { x: [1], y: 10, levels: ['north'] },
      { x: [2], y: 12, levels: ['s, east'] },
      { x: [3], y: 15, levels: ['south'] },
      { x: [4], y: 19, levels: ['north'] },
    ],
    factors: [{ name: 'site', effect: 'random', slopes: ['age'] }],
    leftOut: [{ name: 'load', values: [5, null, 7, 8] }],
    leftOutFactors: [{ factor: { name: 'note' }, levels: ['a', 'b', 'c, d', 'a'] }],
    predict: { x: [5], levels: ['south'] },
  });
  // Rows with random effects are not summed up.
  expect(spec).not.toHaveProperty('compact');

  const columns = ['place', 'years', 'load', 'note', 'strength'];
  // The former column names go along with the new ones, so that the two can be matched by
  // position: site becomes place, age becomes years and y becomes strength.
  const called = { ...table, columns, columnsBefore: table.columns };
  // The outcome is stated here, which gives the renaming an outcome name to carry over to the new
  // table.
  const renamed = specOf(
    withRenamedInputs({ ...form, outcome: 'y' }, renamedColumns(table, called)!),
    called,
  );
  // A renaming reaches the outcome, the covariates, the factor and its slopes. The rows and the
  // columns left out, whose names did not change, must be equal.
  expect(renamed).toEqual({
    ...{ ...spec, outcome: 'strength', covariates: ['years'] },
    factors: [{ name: 'place', effect: 'random', slopes: ['years'] }],
  });

  // The data are now rebuilt from the spec alone and laid over the table, and the map says which
  // column each node came from.
  const own = constructDataWithMap({ kind: 'glm', spec })!;
  const again = { ...table, ...own };
  const stored = storedRegressionForm(spec, { table: again, map: own.map });
  // Full equality, so a setting lost on the way through the stored form would show here.
  expect(specOf(stored, again)).toEqual(spec);
});

test('a text typed among numbers leaves the column what it is to the regression', () => {
  const rows = Array.from({ length: 40 }, (_, i) => [`${i / 3}`, `${50 - i * 1.5}`, `${2 * i + (i % 3)}`]);
  const table: DataTable = { id: 't', name: 'Data', columns: ['age', 'spare', 'y'], rows };
  // Learned before the mistake is typed in, so this spec is the record that age and spare held
  // numbers.
  const first = specOf(formOf('linear', { unused: ['spare'] }), table);
  // Replaces two cells of the second row and keeps its outcome. `with` copies the list, so the
  // first table stays as it was.
  const mistyped = (from: DataTable) => ({
    ...from,
    rows: from.rows.with(1, ['49,32', 'x', from.rows[1][2]]),
  });
  // One bad cell among 40 rows and one among 8: what the stored form knows must win, however large
  // the share of bad cells is.
  const [again, few] = [table, { ...table, rows: rows.slice(0, 8) }].map(mistyped);
  const map = { y: 'y', 'x:age': 'age', 'x:spare': 'spare' };
  for (const data of [again, few]) {
    const form = storedRegressionForm(first, { table: data, map });
    // The form remembers which columns held numbers, and the table is read with that knowledge
    // before the spec is made.
    const spec = specOf(form, withKnownNumbers(data, form.numbers));
    expect(spec).toMatchObject({ covariates: ['age'], leftOut: [{ name: 'spare' }] });
    expect(spec.factors).toBeUndefined();
    // Only the row with the mistyped age goes, which leaves 39 of 40 rows and 7 of 8.
    expect(spec.rows).toHaveLength(data.rows.length - 1);
    const read = withKnownNumbers(data, form.numbers);
    // The row is reported once, for its age. The "x" in spare gives no reason of its own, because
    // that column is not used.
    expect(leftOutRows(regressionColumns(form, read), read)).toMatchObject({
      ...{ incomplete: 0, unreadable: [{ cells: data.rows[1], reason: 'age: “49,32” is not a number' }] },
    });
  }
  // Nobody has said yet what the column is.
  expect(regressionColumns(formOf('linear'), again).factors).toEqual([]);
});

test('what effects are told against stays when other rows come first', () => {
  const table = tableOf('site,state,y\nsouth,dead,3\nnorth,alive,4\nwest,dead,5\nsouth,alive,6');
  // Reversing and dropping the first row leaves west, north, south, so the first site seen is no
  // longer south.
  const turned = { ...table, rows: table.rows.toReversed().slice(1) };
  const again = (spec: GlmSpec, outcome: string) =>
    specOf(storedRegressionForm(spec, { table: turned, map: { y: outcome, 'f:site': 'site' } }), turned);
  const line = specOf(formOf('linear', { unused: ['state'] }), table);
  // South was the reference when the model was learned. Taking the first site of the turned table
  // would give west and change what each effect means.
  expect(again(line, 'y').factors).toEqual([{ name: 'site', effect: 'fixed', reference: 'south' }]);
  const outcomeStates = { dead: 'False', alive: 'True' } as const;
  const yesNo = specOf(formOf('logistic', { outcome: 'state', unused: ['y'] }), table);
  expect(again({ ...yesNo, outcomeStates }, 'state')).toMatchObject({ outcomeStates });
  // The order of the categories is set in the spec, with south as the reference; the turned table
  // must not reorder it.
  const places = {
    ...specOf(formOf('multinomial', { outcome: 'site' }), table),
    categories: ['south', 'north', 'west'],
  };
  expect(again(places, 'site').categories).toEqual(places.categories);
});

test('labels are those of the rows that are learned from, in the form as in the network', () => {
  // The fourth row has no dose and is not learned from. Its site "w" and its result "withdrawn"
  // must therefore not count, or the outcome would have three labels instead of two.
  const table = tableOf('dose,site,result\n1,n,well\n2,s,ill\n3,n,well\n,w,withdrawn\n4,s,ill');
  const form = formOf('logistic', { outcome: 'result' });
  const spec = specOf(form, table);
  expect(spec.outcomeStates).toEqual({ well: 'False', ill: 'True' });
  expect(spec.factors).toEqual([{ name: 'site', effect: 'fixed', reference: 'n' }]);
  const map = { y: 'result', 'x:dose': 'dose', 'f:site': 'site' };
  // Reversed, the table shows "ill" first, yet "well" must stay the False state, as stored.
  const turned = { ...table, rows: table.rows.toReversed() };
  expect(specOf(storedRegressionForm(spec, { table: turned, map }), turned).outcomeStates).toEqual(
    spec.outcomeStates,
  );
});

test('grades learned from categories alone can be learned again', () => {
  // There is no numeric column, so the model has a factor but no covariates, and the round trip
  // must manage without any.
  const table = tableOf('treatment,grade\na,low\nb,high\na,high\nb,low\na,low');
  const spec = specOf(formOf('ordinal', { levels: ['low', 'high'] }), table);
  const map = { y: 'grade', 'f:treatment': 'treatment' };
  expect(specOf(storedRegressionForm(spec, { table, map }), table)).toEqual(spec);
});

test('a nested level of the new row comes back without the level above it', () => {
  const table = tableOf('block,plot,y\nA,p,10\nA,q,12\nB,p,15\nB,q,19');
  const factors = [
    { name: 'block', effect: 'random' as const },
    { name: 'plot', effect: 'random' as const, nestedIn: 'block' },
  ];
  // In the spec a nested level carries its parent, "B / q", because plot q occurs in both blocks.
  // The form shows only "q" beside the block "B". With no covariates, `x` is empty.
  const predict = { x: [], levels: ['B', 'B / q'] };
  const spec = { ...specOf(formOf('linear', { factors }), table), predict };
  const { map } = constructDataWithMap({ kind: 'glm', spec })!;
  expect(storedRegressionForm(spec, { table, map }).predict.levels).toEqual({ block: 'B', plot: 'q' });
});

// Each case gives a name, a form, the data and the expected message. In the first, row 1 lacks its
// trials but still counts in the numbering, so 7 successes out of 4 are reported as row 3. In the
// second, no events over no exposure pass in row 1, while 3 events over none are refused in row 2.
test.each<[string, RegressionForm, string, string]>([
  [
    'the row is named by its place among all',
    formOf('logistic', { isCounted: true }),
    'n,x,y\n,1,3\n9,1,3\n4,2,7',
    'Row 3: k = 7 is more than m = 4; k counts successes out of m trials.',
  ],
  [
    'events need an exposure',
    formOf('poisson'),
    'exposure,x,y\n0,1,0\n0,2,3\n5,2,3',
    'Row 2: 3 events over no exposure is impossible: give its exposure.',
  ],
  [
    'counts are no yes or no',
    formOf('logistic'),
    'x,y\n1,0\n2,1\n3,2\n4,3',
    'This outcome holds counts (0 to 3), not one 0/1 per row: choose “k successes of m trials per row”.',
  ],
  [
    'three labels are no yes or no',
    formOf('logistic'),
    'x,y\n1,a\n2,b\n3,c',
    'A logistic outcome has two values (0/1 or two labels); this column has more — use Multinomial regression.',
  ],
  [
    'another outcome than the one that is gone is asked for',
    formOf('linear', { outcome: 'price' }),
    'x,y\n1,2\n2,3',
    'Choose the outcome column.',
  ],
  [
    'text is no number',
    formOf('linear', { outcome: 'y' }),
    'x,y\n1,a\n2,b',
    'The outcome must be numeric for this family (row 1: “a”).',
  ],
  [
    'one level has no order',
    formOf('ordinal'),
    'x,y\n1,low\n2,low',
    'An ordinal outcome needs at least two levels; put them in order, lowest first.',
  ],
  [
    'a new row needs its numbers',
    formOf('linear', { predict: { ...REGRESSION_START.predict, on: true } }),
    'age,y\n1,2\n2,3',
    'The prediction row needs a number for age.',
  ],
])('refuses: %s', (_, form, text, message) => {
  // Wrapped in a function so that the error is thrown inside the expectation; a text given to
  // toThrow has to occur within the message.
  expect(() => specOf(form, tableOf(text))).toThrow(message);
});

test('rows without a value that is read, or without exposure and events, are left out', () => {
  // Row 1 has neither exposure nor events and row 3 has no x, so both go. Row 2 lacks only the
  // unticked spare and stays.
  const table = tableOf('exposure,x,spare,y\n0,1,1,0\n5,2,,3\n5,,1,3\n4,3,1,2');
  const spec = specOf(formOf('poisson', { unused: ['spare'] }), table);
  expect(spec.rows).toEqual([
    { x: [2], y: 3, exposure: 5 },
    { x: [3], y: 2, exposure: 4 },
  ]);
  // These values run parallel to the rows that were kept, two of four, with null for the gap.
  expect(spec.leftOut).toEqual([{ name: 'spare', values: [null, 1] }]);
});

test('what nobody typed of the priors is left to the engine, and stays so through the settings', () => {
  const table = tableOf('x,y\n1,2\n2,4\n3,5');
  // Picks out just the priors; one that the spec does not hold shows up as undefined, which
  // toEqual treats like an absent key.
  const priorsOf = (form: RegressionForm) => {
    const { coefPrior, sigmaSpread, sigmaPrior } = specOf(form, table);
    return { coefPrior, sigmaSpread, sigmaPrior };
  };
  // One map serves all the forms below, since they use the same columns and differ only in their
  // settings.
  const { map } = constructDataWithMap({ kind: 'glm', spec: specOf(formOf('linear'), table) })!;
  const reopened = (form: RegressionForm) => storedRegressionForm(specOf(form, table), { table, map });
  const own = formOf('linear', { standardise: false });
  // Without standardising and without a typed scale, the prior names no scale at all, and
  // reopening must not invent one.
  expect(priorsOf(own)).toEqual({ coefPrior: { treatment: 'fixed' }, sigmaSpread: { weight: 1 } });
  expect(priorsOf(reopened(own))).toEqual(priorsOf(own));
  const learned = formOf('linear', { coefficients: 'learned', spreadForm: 'sd' });
  // The outcomes 2, 4 and 5 have a standard deviation of about 1.52753, and ten times that is the
  // upper limit of 15.2753.
  expect(priorsOf(learned)).toEqual({
    ...{ coefPrior: { treatment: 'learned' }, sigmaPrior: 'Uniform(0.0, 15.2753)' },
  });
  // The limit was worked out, not typed, so the reopened form leaves the field unset; otherwise it
  // would stay fixed when the data change.
  expect(reopened(learned).sigmaPrior).toBeUndefined();
  const typed = formOf('linear', { standardise: false, scale: '3', typical: '0.2' });
  expect(reopened(typed)).toMatchObject({ scale: '3', typical: '0.2' });
});

test('what cannot be a setting counts as the usual one', () => {
  const table = tableOf('x,y\n1,2\n2,4\n3,5');
  // A negative scale, a typical spread that is no number and an inclusion chance of 1 are each
  // replaced: by 2.5, by no typical value and by 0.5.
  const odd = formOf('linear', { scale: '-1', typical: 'x', selection: true, inclusionPrior: '1' });
  expect(specOf(odd, table)).toMatchObject({
    coefPrior: { treatment: 'fixed', scale: 2.5 },
    sigmaSpread: { weight: 1 },
    inclusionPrior: 0.5,
  });
  const elicited = { from: { network: 'n', node: 'k' }, coefPriors: { b_x: 'Normal(1, 1)' } };
  expect(specOf(formOf('linear', { elicited }), table)).toMatchObject({
    coefPriors: { b_x: 'Normal(1, 1)' },
  });
  // With a learned scale the expert's priors for single coefficients are left out of the spec,
  // although the form still holds them.
  const learned = formOf('linear', { elicited, coefficients: 'learned' });
  expect(specOf(learned, table)).not.toHaveProperty('coefPriors');
});

test('what was set on the network for the new row stays while its field is unchanged', () => {
  const table = tableOf('a b,a-b,site,y\n1,2,n,3\n2,1,s,4\n3,3,n,5\n4,1,s,6');
  // The level is left open because the shares 0.3 and 0.7 stand in for it, and both covariates
  // have a distribution set in place of their number.
  const stored: GlmSpec = {
    ...specOf(formOf('linear'), table),
    predict: {
      ...{ x: [1, 2], levels: [''], levelProbabilities: { site_pred: [0.3, 0.7] } },
      // Both names give the same identifier; the second is numbered.
      inputs: { a_b_pred: 'Normal(1, 1)', a_b_pred_2: 'Normal(2, 1)' },
    },
  };
  const map = { y: 'y', 'x:a b': 'a b', 'x:a-b': 'a-b', 'f:site': 'site' };
  const form = storedRegressionForm(stored, { table, map });
  expect(specOf(form, table).predict).toEqual(stored.predict);
  // Only the field of "a b" changes, from 1 to 7.
  const values = { ...form.predict.values, 'a b': '7' };
  // The changed field loses its distribution and gives the plain 7. The other input keeps its
  // number "_2", because identifiers are counted over all covariates, not over those still set.
  expect(specOf({ ...form, predict: { ...form.predict, values } }, table).predict).toEqual({
    ...stored.predict,
    x: [7, 2],
    inputs: { a_b_pred_2: 'Normal(2, 1)' },
  });
});

// Cases of finding the outcome without being told. A column called Outcome is found between two
// others, a numeric b is preferred to the text column after it, and with two text columns the
// later one is taken. For counts, stated trials or a trials column make the family binomial, and a
// time column becomes the exposure of a Poisson model.
test.each<[RegressionForm['kind'], string, Partial<DataTable & RegressionForm>, object]>([
  ['linear', 'a,Outcome,b\n1,2,3', {}, { outcome: 'Outcome', covariates: ['a', 'b'] }],
  ['linear', 'a,b,site\n1,2,n\n2,5,s', {}, { outcome: 'b' }],
  ['linear', 'site,state\nn,a\ns,b', {}, { outcome: 'state' }],
  ['logistic', 'ok,a,failed\nyes,3,0\nno,4,1\nno,5,2', {}, { outcome: 'ok' }],
  ['logistic', 'a,failed\n3,0\n4,1\n5,1', {}, { outcome: 'failed' }],
  ['multinomial', 'site,mode,a\nn,car,3\ns,bus,4\nw,bike,5', {}, { outcome: 'mode' }],
  [
    'logistic',
    'dose,dead\n1,3\n2,9\n3,5',
    { stated: { outcomes: ['dead'], trialsEach: { dead: 10 } } },
    { family: 'binomial', outcome: 'dead', trialsEach: '10' },
  ],
  [
    'logistic',
    'dose,trials,ill\n1.5,12,3\n2,12,4\n3,12,7',
    { isCounted: true },
    { family: 'binomial', outcome: 'ill', trials: 'trials' },
  ],
  ['poisson', 'time,n,y\n1.5,2,3\n2,3,4', {}, { outcome: 'y', exposure: 'time', covariates: ['n'] }],
  ['poisson', 'n,site\n2,n\n3,s', {}, { outcome: 'site' }],
])('finds the outcome of a %s regression in %j', (kind, text, { isCounted, ...more }, found) => {
  // `isCounted` belongs to the form, while the rest of the options describe the table, so they are
  // separated here.
  expect(regressionColumns(formOf(kind, { isCounted }), tableOf(text, more))).toMatchObject(found);
});

test('a column that joins the data takes the place of none', () => {
  const stated = { outcomes: ['dead'], trialsEach: { dead: 10 } };
  const counted = { family: 'binomial', outcome: 'dead', trialsEach: '10' };
  for (const [kind, more, found] of [
    ['linear', {}, { outcome: 'dead' }],
    ['poisson', {}, { outcome: 'dead', exposure: undefined }],
    ['logistic', { stated }, counted],
  ] as const) {
    const form = formOf(kind);
    const table = tableOf('dose,dead\n1,3\n2,9\n3,5', more as Partial<DataTable>);
    // Writes the outcome found in the small table into the form, so that a wider table does not
    // start the search again.
    const held = withFoundOutcome(form, regressionColumns(form, table));
    const larger = tableOf('dose,dead,time\n1,3,8\n2,9,6\n3,5,7', more as Partial<DataTable>);
    // Time comes last and holds numbers, but must become neither the outcome nor the exposure. An
    // expected value of undefined requires that no exposure was found.
    expect(regressionColumns(held, larger)).toMatchObject(found);
  }
});

test('the inputs of own data are ticked by the user, and a former outcome is none of them', () => {
  const table = tableOf('flight,cold,damage\nA,5,no\nB,1,yes\nC,2,yes');
  // Undefined means that nobody has ticked anything yet, unlike the empty list in `formOf`, which
  // means that nothing is unticked.
  const form = formOf('logistic', { unused: undefined });
  const columns = regressionColumns(form, table);
  expect(columns).toMatchObject({ outcome: 'damage', covariates: [], factors: [] });
  const ticked = withColumnRole(form, columns, table, 'cold', 'covariate');
  // With flight as the outcome, damage is offered as a candidate but not ticked, so a former
  // outcome does not slip in as an input.
  expect(regressionColumns({ ...ticked, outcome: 'flight' }, table)).toMatchObject({
    ...{ candidates: ['cold', 'damage'], covariates: ['cold'], factors: [] },
  });
  const all = regressionColumns(withAllColumns(form, columns, table), table);
  expect(all).toMatchObject({ covariates: ['cold'], factors: [{ name: 'flight' }] });
  // The built-in example has its inputs ticked from the start, even with an undecided form, and
  // still does so once its first three rows are gone.
  const example = { id: 'e', name: 'Example', ...structuredClone(REGRESSION_EXAMPLES.logistic) };
  for (const rows of [example.rows, example.rows.slice(3)])
    expect(regressionColumns(form, { ...example, rows }).covariates).toEqual(['hours', 'practice_tests']);
});

test('columns are ticked as long as they fit, and names of rows are not', () => {
  // The id differs in each row, the group has 30 levels and x has 7 values; y is spread over 0 to
  // 100 by a fixed calculation, so each run sees the same data.
  const rows = Array.from({ length: 100_000 }, (_, i) => [
    ...[String(i), `L${i % 30}`, String(i % 7)],
    String((i * 7919) % 101),
  ]);
  const table: DataTable = { id: 't', name: 'Large', columns: ['id', 'group', 'x', 'y'], rows };
  const own = formOf('linear', { factors: [{ name: 'group', effect: 'fixed' }], unused: undefined });
  // Asks for all three candidates, including the group that was set as a fixed factor. Only x
  // fits, which is the "1 of 3" in the note.
  const form = withAllColumns(own, regressionColumns(own, table), table);
  const columns = regressionColumns(form, table);
  expect(columns).toMatchObject({ covariates: ['x'], factors: [] });
  expect(form.limitNote).toBe('Selected 1 of 3: the limit for 100,000 rows. Untick some to add others.');
  // 29 effects and a slope are more than the 25 units that so many rows allow.
  const refused = withColumnRole(form, columns, table, 'group', 'category');
  expect(refused.limitNote).toBe(form.limitNote);
  expect(columnRole(regressionColumns(refused, table), 'group')).toBe('unused');
  // The same column is accepted as a grouping, although it was refused as a category.
  const grouped = withColumnRole(form, columns, table, 'group', 'grouping');
  expect(columnRole(regressionColumns(grouped, table), 'group')).toBe('grouping');
});

test('a design enters as it is until a factor changes', () => {
  const example = { id: 't', name: 'Example', ...REGRESSION_EXAMPLES.factorial };
  const form = formOf('factorial');
  const columns = regressionColumns(form, example);
  // The interaction is listed as a factor of its own, after the two it is made of.
  expect(columns.factors.map(({ name }) => name)).toEqual([
    'temperature',
    'catalyst',
    'temperature × catalyst',
  ]);
  // Only two fixed factors interact.
  const random = withColumnRole(form, columns, example, 'catalyst', 'grouping');
  expect(regressionColumns(random, example).factors).toHaveLength(2);
  const without = withColumnRole(random, regressionColumns(random, example), example, 'catalyst', 'unused');
  // Each change starts from the columns of the form before it. Once catalyst is a category again,
  // both factors are fixed and the interaction returns as the third.
  const back = withColumnRole(without, regressionColumns(without, example), example, 'catalyst', 'category');
  expect(regressionColumns(back, example).factors).toHaveLength(3);
});

test('the levels of an ordered outcome keep their order, and new ones follow', () => {
  const table = tableOf('x,grade\n1,B\n2,A\n3,C\n4,A');
  const order = (form: Partial<RegressionForm>, more?: Partial<DataTable>) =>
    regressionColumns(formOf('ordinal', form), { ...table, ...more }).levels;
  // Nobody has stated an order, so the levels stand as they first appear in the rows.
  expect(order({})).toEqual(['B', 'A', 'C']);
  // A stated level that the data lack is dropped, and B, which was not stated, is added at the
  // end.
  expect(order({ levels: ['C', 'gone', 'A'] })).toEqual(['C', 'A', 'B']);
  // With no order in the form, the one kept with the ranked column is used, not the order of the
  // rows.
  expect(order({}, { types: { grade: 'ranked' }, levels: { grade: ['C', 'B', 'A'] } })).toEqual([
    'C',
    'B',
    'A',
  ]);
});

test('a column that only failures fill leaves no other outcome, and the form knows', () => {
  const table = tableOf('load,hours,failed\n1,,no\n2,3,yes\n4,,no\n5,2,yes');
  const form = formOf('logistic');
  // Hours are missing exactly where nothing failed, so dropping the two incomplete rows leaves two
  // rows that both say yes. The report names the remaining outcomes, which lets the form explain
  // this before a spec is made.
  expect(leftOutRows(regressionColumns(form, table), table)).toMatchObject({
    ...{ incomplete: 2, kept: { rows: 2, outcomes: ['yes'] } },
  });
});

test('nothing is asked for a new row that the network does not have', () => {
  const rows = Array.from({ length: 60 }, (_, i) => `${i},${i % 4}`);
  const predict = { ...REGRESSION_START.predict, on: true };
  // The prediction is on but x has no number. Here the spec is made without a prediction, whereas
  // the linear case with two rows above is refused for its missing age.
  const spec = specOf(formOf('poisson', { predict }), tableOf(`x,y\n${rows.join('\n')}`));
  expect(spec.predict).toBeUndefined();
});

test('yes stands against no, whichever comes first', () => {
  const table = tableOf('Class,Adult,Survived\n1st,Yes,No\n1st,No,Yes');
  const { levels } = regressionRows(specOf(formOf('logistic'), table));
  // Yes comes first in the rows, so the order of appearance would make it the first level; No has
  // to lead all the same.
  expect(levels.get('Adult')).toEqual(['No', 'Yes']);
});

test('an expert’s coefficients go once they would mean something else', () => {
  const elicited = { from: { network: 'net', node: 'pump' }, coefPriors: { b_x: 'Normal(1, 1)' } };
  const factors = [{ name: 'Site', effect: 'fixed' as const }];
  const form = { ...REGRESSION_START, elicited, factors };
  // Applies a change to the form and returns the expert's part that is still in force, or
  // undefined if it was dropped.
  const after = (changes: object) => withElicitedInForce(form, { ...form, ...changes }).elicited;
  // toBe asks for the very same object, so the expert's part must be passed on, not copied.
  expect(after({ name: 'Pumps' })).toBe(elicited);
  // Which label counts as True decides the sign of each coefficient, so priors stated earlier no
  // longer apply.
  expect(after({ outcomeStates: { Works: 'True', Fails: 'False' } })).toBeUndefined();
  expect(after({ factors: [{ name: 'Site', effect: 'random' }] })).toBeUndefined();
  // Leaving out another column or adding a factor keeps the priors, unlike changing the effect of
  // a factor already there.
  expect(after({ unused: ['Age'], factors: [...factors, { name: 'Kind', effect: 'fixed' }] })).toBe(elicited);
  // A copy with the same content but its own identity, so the check can tell that the newly chosen
  // part is kept even though standardising changes in the same step.
  const chosen = { ...elicited };
  expect(after({ standardise: false, elicited: chosen })).toBe(chosen);
});
