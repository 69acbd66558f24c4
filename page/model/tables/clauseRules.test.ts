/*
 * Checks that decision rules survive the trip between rule objects and `Comparative(…)` text, and
 * which texts the reader refuses. A small network supplies parents of several types, because the
 * type of a parent decides how a test of its state is written. Tests that pass no parents cover
 * the plain syntax alone.
 */
import { expect, test } from 'vitest';
import {
  decisionClausesExpression,
  readDecisionClauses,
  stateLiteralExpression,
  stateOfLiteralExpression,
} from './clauseRules';
import { discreteParentInfo } from './conditionTreeEdits';
import { childNetwork, nodeIn, nodeOf } from './testing/tableTestNetwork';

const network = childNetwork([
  nodeOf('R', 'Ranked', ['Low', 'High']),
  nodeOf('D', 'DiscreteReal', ['1', '2.50']),
  nodeOf('L', 'Labelled', ['a && b', 'c || d == "e"']),
  nodeOf('N', 'Labelled', ['S1', 'S2']),
]);
const parents = discreteParentInfo(network, nodeIn(network, 'N'));

test('rules are read and written in one form', () => {
  // The comma inside `max(A, B)` must not split the arguments of `if`, and the parentheses around
  // `C != "y"` are dropped on reading.
  const read = readDecisionClauses(
    'Comparative(if(A == "x" && max(A, B) > 2, "S1", if((C != "y"), "S2", "S3")))',
  )!;
  expect(read).toEqual({
    rules: [
      {
        join: 'all',
        clauses: [
          { parentId: 'A', op: '==', value: '"x"' },
          { parentId: 'max(A, B)', op: '>', value: '2' },
        ],
        result: 'S1',
      },
      { join: 'all', clauses: [{ parentId: 'C', op: '!=', value: '"y"' }], result: 'S2' },
    ],
    otherwise: 'S3',
  });
  expect(decisionClausesExpression(read)).toBe(
    'Comparative(if(A=="x" && (max(A, B) > 2), "S1", if(C!="y", "S2", "S3")))',
  );
});

test('states of numeric parents are tested as the engine needs it, and read back as states', () => {
  const clauses = [
    { parentId: 'R', op: '!=', value: '"High"' },
    { parentId: 'D', op: '==', value: '"2.50"' },
    { parentId: 'L', op: '==', value: '"c || d == \\"e\\""' },
  ] as const;
  const rules = { rules: [{ join: 'any' as const, clauses: [...clauses], result: 'S1' }], otherwise: 'S2' };
  // `D` is written as the number 2.5, yet reads back as its state label "2.50"; the `||` inside
  // the quoted state of `L` must not split the condition.
  const expression = decisionClausesExpression(rules, parents);
  expect(expression).toBe(
    'Comparative(if(Indicator(R,"High") < 0.5 || D == 2.5 || L=="c || d == \\"e\\"", "S1", "S2"))',
  );
  expect(readDecisionClauses(expression, parents)).toEqual(rules);
});

test('unfinished rules are left out', () => {
  const clause = { parentId: 'A', op: '<', value: '1' } as const;
  const rules = [
    { join: 'all' as const, clauses: [{ ...clause, value: ' ' }], result: 'S1' },
    { join: 'all' as const, clauses: [clause], result: '' },
  ];
  // A blank value empties the first condition and the second rule has no result, so only the
  // fallback state remains.
  expect(decisionClausesExpression({ rules, otherwise: 'S2' })).toBe('Comparative("S2")');
});

// `(A==1 || B==1)` fails because the split looks only outside brackets, leaving one piece that
// still holds a join.
test.each(['A==1 && B==1 || C==1', '(A==1 && B==1) || C==1', '(A==1 || B==1)', 'A', 'A =='])(
  'the condition %s is no flat list',
  (condition) => {
    expect(readDecisionClauses(`Comparative(if(${condition}, "S1", "S2"))`)).toBeUndefined();
  },
);

test('one state as an expression', () => {
  const expression = stateLiteralExpression('He said "no" \\');
  expect(expression).toBe('Comparative("He said \\"no\\" \\\\")');
  expect(stateOfLiteralExpression(expression)).toBe('He said "no" \\');
  // This argument begins and ends with a quote but is a comparison, not one literal.
  expect(stateOfLiteralExpression('Comparative("a" == "b")')).toBeUndefined();
});
