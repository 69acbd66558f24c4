/*
 * Runs formula texts through the parser and the evaluator together and pins the values, the
 * missing values, and the sentence and position of each refusal. These cases share one scope of
 * names; the last test only parses.
 */
import { expect, test } from 'vitest';
import { evaluateFormula } from './evaluateFormula';
import { formulaNames, parseFormula } from './formula';

/**
 * `none` is a known name without a value and yields NaN, whereas a name that is absent here, such
 * as `c`, throws.
 */
const scope = { a: 2, b: 3, x: -1, region: 'North "A"', none: Number.NaN };
const value = (text: string) => evaluateFormula(parseFormula(text), scope);

// A power binds before the minus in front of it and groups from the right, so `2^3^2` is 2^9 =
// 512. `%`, `*` and `/` go from left to right: 3 * 2 % 4 / 2 is 1, plus 2 is 3. A true left side
// settles `||` although `none > 1` is NaN.
test.each([
  ['-2^2', -4],
  ['2^3^2', 512],
  ['2^-1', 0.5],
  ['a - b - 1', -2],
  ['a + b * 2 % 4 / 2', 3],
  ['7 - -+2', 9],
  ['1.5e-3 + .5 + 1.', 1.5015],
  ['!a == 0', 1],
  ['a < b && b != 4 || none > 1', 1],
  ['x > 0 && ln(x) > 1', 0],
  ['if(x < 0, "low", "high")', 'low'],
  ['region == "North \\"A\\""', 1],
  ["region != 'North'", 1],
  ['Indicator(region, "South")', 0],
  ['region == 2', 0],
  ['2 * pi * e / (2 * pi)', Math.E],
])('%s', (text, result) => expect(value(text)).toBe(result));

test('a missing value stays missing', () => {
  for (const text of ['none == 1', 'none && a', 'if(none, 1, 2)', '!none', 'max(1, none)', 'and(1, none)']) {
    expect(value(text), text).toBeNaN();
  }
});

// Positions are offsets from 0: an unclosed bracket points at its opening, a missing end at the
// text's length. `constructor` is inherited by plain objects, yet must count as unknown.
test.each([
  ['', 'A value is missing at the end of the formula.', 0],
  ['a +', 'A value is missing at the end of the formula.', 3],
  ['(a + b', 'Unclosed "(".', 0],
  ['a)', 'Unmatched ")".', 1],
  ['(a +) * 2', 'A value is missing after "+".', 4],
  ['2 a', 'An operator is missing before "a".', 2],
  ['2(a)', 'An operator is missing before "(".', 1],
  ['a = 2', 'Write == to compare two values.', 2],
  ['a == "two', 'The quotation mark that closes this text is missing.', 5],
  ['a · b', 'The character "·" cannot stand in a formula.', 2],
  ['if(a, b)', 'if needs a condition and two values: if(condition, a, b).', 0],
  ['1 + c', 'The name "c" is not known here.', 4],
  ['1 + fob(a)', 'Unknown function "fob".', 4],
  ['mod(a)', 'mod takes 2 arguments, not 1.', 0],
  ['sum()', 'sum takes at least 1 argument, not 0.', 0],
  ['XIRR(-1, 0, 2)', 'XIRR takes its arguments in pairs, and the last one stands alone.', 0],
  [
    '2 * Normal(0, 1)',
    'Normal(…) is a distribution: make it the whole expression of a node of its own, then use that node here.',
    4,
  ],
  ['2 * region', '“North "A"” is a text, and a number is needed here.', 4],
  ['constructor(1)', 'Unknown function "constructor".', 0],
  [
    'rand()',
    '"rand" cannot be used in a formula. For a random value use a law as a node of its own, such as Uniform(0, 1).',
    0,
  ],
  ['mean(a)', 'mean(…) has a value only while its model is calculated.', 0],
])('%s is refused with a sentence and its place', (text, message, position) => {
  expect(() => value(text)).toThrow(expect.objectContaining({ message, position }));
});

test('formulas of any size end in a value or a sentence, never in a crash', () => {
  // Each repeat nests twice, for the argument and its bracket, so 200 repeats reach 400 of the 500
  // levels allowed.
  const nested = (depth: number) => `${'if(a, 1, ('.repeat(depth)}1${'))'.repeat(depth)}`;
  expect(value(nested(200))).toBe(1);
  // A chain adds no nesting but grows a tree of 1501 levels, below the limit of 2000.
  expect(value(`1${' + 1'.repeat(1500)}`)).toBe(1501);
  expect(() => value(nested(50_000))).toThrow('nested too deeply');
  expect(() => value('-'.repeat(500_000))).toThrow('nested too deeply');
  expect(() => value(`1${' + 1'.repeat(100_000)}`)).toThrow('too many operators');
});

test('the names that a formula reads', () => {
  // `b` is listed once, where it is first read; `pi` is a constant and no name.
  expect(formulaNames(parseFormula('if(b > a, max(b, c), pi) + mean(cost)'))).toEqual([
    'b',
    'a',
    'c',
    'cost',
  ]);
});
