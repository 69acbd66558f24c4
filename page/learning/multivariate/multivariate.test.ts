/*
 * Checks the rules behind the two forms that learn several variables together, without rendering
 * anything. Small tables are turned into the columns in effect and then into a spec, and the tests
 * compare that result or the sentence thrown. Stored specs are also read back into a form and
 * built again, which must lose nothing.
 */
import { expect, test } from 'vitest';
import type { DataTable } from '../../../common/document/documentTypes';
import { parseDelimitedText } from '../../../common/files/delimitedText';
import { FACTOR_EXAMPLE, MULTI_RESPONSE_EXAMPLE, MULTIVARIATE_EXAMPLE } from './multivariateExamples';
import {
  type MultivariateForm,
  maxIdentifiableFactors,
  multivariateColumns,
  multivariateSpec,
  newMultivariateForm,
  storedMultivariateForm,
  withAllVariables,
  withVariable,
} from './multivariateSpec';
import {
  OUTCOMES_START,
  type OutcomesForm,
  outcomeColumns,
  storedOutcomesForm,
  withInputRole,
  withOutcome,
} from './outcomesForm';
import { outcomeRoles, outcomesSpec } from './outcomesSpec';

const table = (data: Pick<DataTable, 'columns' | 'rows'>): DataTable => ({ id: 't', name: 'Data', ...data });
/** "a,b|1,2": a header and rows. */
const data = (text: string) => table(parseDelimitedText(text.replaceAll('|', '\n'))!);

/**
 * Takes the same two steps as the builder, columns first and then the spec, but without a data
 * source.
 */
const learn = (form: MultivariateForm, from: DataTable) =>
  multivariateSpec(form, multivariateColumns(form, from).variables, from);

test('measurements are learned together, names of rows and yes or no are not', () => {
  const columns = ['id', 'sick', 'place', ...Array.from({ length: 16 }, (_, k) => `m${k + 1}`)];
  const rows = Array.from({ length: 40 }, (_, i) =>
    columns.map((name, k) =>
      name === 'id'
        ? `${i}`
        : name === 'sick'
          ? `${i % 2}`
          : name === 'place'
            ? 'x'
            : `${(i * (k + 1)) % 23}`,
    ),
  );
  // Each m column runs through all 23 remainders, as 23 is prime, so it passes for a measurement,
  // unlike the row number, the 0 or 1 and the constant text.
  const wide = table({ columns, rows });
  const normal = newMultivariateForm('multivariateNormal');
  const { candidates, variables } = multivariateColumns(normal, wide);
  expect(candidates).not.toContain('place');
  // Columns 3 to 14 are m1 to m12, the twelve ticked at first.
  expect(variables).toEqual(columns.slice(3, 15));
  const full = withVariable(normal, variables, 'm16', true);
  // A refused tick leaves the choice absent instead of storing the twelve defaults.
  expect(full.variables).toBeUndefined();
  expect(full.limitNote).toBe('A multivariate Normal takes at most 12 variables: 13 are chosen - choose 12.');
  expect(withAllVariables(newMultivariateForm('factorModel'), wide).variables).toEqual(columns.slice(3, 18));
});

test('a network that was compared keeps what the form has no fields for', () => {
  const from = table(MULTIVARIATE_EXAMPLE);
  const spec = { ...learn(newMultivariateForm('multivariateNormal'), from), independent: true };
  expect(spec.table).toHaveLength(60);
  // With an empty map the column names of the spec itself are used.
  const stored = storedMultivariateForm('multivariateNormal', spec, { table: from, map: {} });
  expect(learn(stored, from)).toEqual(spec);
});

test('factors are refused when the data cannot tell them apart', () => {
  // The formula gives 1.6 for 4 variables, rounded down to 1, and 10 for 15 variables, capped at
  // 3.
  expect([3, 4, 5, 6, 15].map(maxIdentifiableFactors)).toEqual([1, 1, 2, 3, 3]);
  const factors = newMultivariateForm('factorModel');
  expect(learn(factors, table(FACTOR_EXAMPLE))).toMatchObject({ factors: 2 });
  // The last row has a blank, so 4 of the 5 rows are complete.
  const four = 'a,b,c,d|1,2,3,4|2,3,1,4|3,1,2,2|4,4,4,1|,1,1,1';
  expect(() => learn({ ...factors, factors: 2 }, data(four))).toThrow('4 variables identify 1 factor.');
  // Without a stated number one factor is taken for 4 variables, so the check of factors passes
  // and that of rows, 4 + 2 = 6, fails.
  expect(() => learn(factors, data(four))).toThrow(
    'A factor model of 4 variables needs at least 6 complete rows.',
  );
  expect(() => learn(factors, data('a,b|1,2'))).toThrow('Choose at least 3 numeric columns');
});

const explain = (form: OutcomesForm, from: DataTable) => outcomesSpec(form, outcomeColumns(form, from), from);

test('outcomes, covariates and the group are found, and a column has one part', () => {
  const from = table(MULTI_RESPONSE_EXAMPLE);
  const columns = outcomeColumns(OUTCOMES_START, from);
  expect(columns).toMatchObject({
    outcomes: ['systolic', 'diastolic'],
    covariates: ['age', 'dose'],
    group: 'clinic',
  });
  // The new outcome is added last, yet comes out first, because the result follows the order of
  // the table.
  const more = withOutcome(OUTCOMES_START, columns, 'age', true);
  expect(outcomeColumns(more, from)).toMatchObject({
    outcomes: ['age', 'systolic', 'diastolic'],
    covariates: ['dose'],
  });
  // The dose leaves the covariates and takes the place of clinic, as there is one group at most.
  const grouped = withInputRole(OUTCOMES_START, columns, 'dose', 'grouping');
  expect(outcomeColumns(grouped, from)).toMatchObject({ covariates: ['age'], group: 'dose' });
});

test('what was set on the network for the new row stays until its field is typed in', () => {
  const from = table(MULTI_RESPONSE_EXAMPLE);
  // "none" is no number, and the value expected for it lies within 5 of 8: doses drawn evenly from
  // 0, 5, 10 and 20 average about 8.75.
  const first = explain({ ...OUTCOMES_START, values: { age: '40', dose: 'none' } }, from);
  expect(first.predict!.values).toEqual({ age: 40, dose: expect.closeTo(8, -1) });
  const spec = { ...first, predict: { ...first.predict, inputs: { age_pred: 'a + 1' } } };
  const map = outcomeRoles(outcomeColumns(OUTCOMES_START, from));
  const stored = storedOutcomesForm(spec, { table: from, map });
  expect(explain(stored, from)).toEqual(spec);
  // A typed age differs from the text kept beside the expression, so the number 50 replaces the
  // expression.
  const typed = { ...stored, values: { ...stored.values, age: '50' } };
  expect(explain(typed, from).predict).toEqual({ values: { ...first.predict!.values, age: 50 } });
});

test('a regression of several outcomes needs enough complete rows and groups', () => {
  const rows = 'x,y,z|1,2,1|2,1,3|3,3,2|4,5,5|5,4,6';
  expect(explain(OUTCOMES_START, data(rows)).outcomes).toEqual(['y', 'z']);
  // Cutting the last 5 characters removes the row "5,4,6"; the one put in its place has no y,
  // which leaves 4 complete rows.
  expect(() => explain(OUTCOMES_START, data(`${rows.slice(0, -5)}5,,6`))).toThrow(
    '2 outcomes and 1 covariates need at least 5 complete rows; there are 4.',
  );
  // Puts a column place before the others with k in every row, hence a single group.
  const alike = data(rows.replaceAll('|', '|k,').replace('x,', 'place,x,'));
  expect(() => explain(OUTCOMES_START, alike)).toThrow('The grouping factor place needs at least 2 groups.');
  expect(() => explain({ ...OUTCOMES_START, outcomes: ['y'] }, data(rows))).toThrow('Choose at least 2');
});
