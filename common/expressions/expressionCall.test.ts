/*
 * Checks how an expression text is read as one call with its arguments, wrapped into a carrier
 * call and unwrapped again, and which nodes it reads as a whole. Many cases turn on quotes and
 * brackets, since a comma or bracket inside a quoted label must not count.
 */
import { expect, test } from 'vitest';
import {
  isNumericList,
  isOneArgument,
  parseExpressionCall,
  unwrapArithmetic,
  wrapArithmetic,
  wrapInToken,
} from './expressionCall';
import { expressionNodeReferences } from './nodeReferences';

// Blank brackets give no argument, but a comma at the end leaves an empty one. In the last row the
// backslash takes the quote after 5 with it, so the label runs on to `(old)`.
test.each([
  [' Normal ( 0 , 4 ) ', 'Normal', ['0', '4']],
  ['f(   )', 'f', []],
  ['f(a,)', 'f', ['a', '']],
  [`if(x > 1, 'a,b', 'c)d')`, 'if', ['x > 1', `'a,b'`, `'c)d'`]],
  ['Comparative(if(a == "5\\" pipe, (old)", b, c))', 'Comparative', ['if(a == "5\\" pipe, (old)", b, c)']],
])('%s is one call', (text, token, args) => expect(parseExpressionCall(text)).toEqual({ token, args }));

// `max(a, b) * min(c, d)` begins and ends like a call, but its first bracket closes before the
// end. In `f(")` the open quote swallows the closing bracket.
test.each([
  '2 * Normal(0, 1)',
  'Normal(0, 1) + 1',
  '(a)',
  '',
  'max(a, b) * min(c, d)',
  'Normal(0, 1',
  'f(")',
])('%s is not one call', (text) => expect(parseExpressionCall(text)).toBeUndefined());

test('formulas are wrapped into one call, and shown without it', () => {
  expect(['   ', ' x ', ' Normal(0, 1)', 'max(a, b) * min(c, d)'].map(wrapArithmetic)).toEqual([
    '',
    'Arithmetic(x)',
    'Normal(0, 1)',
    'Arithmetic(max(a, b) * min(c, d))',
  ]);
  expect(['Arithmetic(a+b)', 'Comparative(if(a, "x", "y"))', ' Normal(0,1)'].map(unwrapArithmetic)).toEqual([
    'a+b',
    'if(a, "x", "y")',
    ' Normal(0,1)',
  ]);
  // Wrapping twice must equal wrapping once, even for broken text: `max(1` becomes
  // `Arithmetic(max(1)`, which is no call, and is still recognised as wrapped.
  for (const text of ['max(1', '1) + 2', '"open', 'Arithmetic(a) + (b)'])
    expect(unwrapArithmetic(wrapArithmetic(wrapArithmetic(text))), text).toBe(text);
  expect(unwrapArithmetic('Arithmetic(a) + (b)')).toBe('Arithmetic(a) + (b)');
  expect(wrapInToken(' Normal(0,1)', 'Arithmetic', new Set(['Gamma']))).toBe('Arithmetic(Normal(0,1))');
  expect(wrapInToken(' Normal(0,1)', 'Arithmetic', new Set(['Normal']))).toBe('Normal(0,1)');
});

test('numbers are told from everything else that reads as one', () => {
  expect(isNumericList(['-1.5e3', ' .5 ', '2.'])).toBe(true);
  // `1e999` has the form of a decimal but overflows to Infinity.
  for (const text of ['', '0x10', 'Infinity', 'a', '1e999'])
    expect(isNumericList(['1', text]), text).toBe(false);
  expect(isNumericList([])).toBe(false);
});

test.each([
  [`Arithmetic(mean(Cost) + 2 * sd(Cost) + percentile('Loss', 95))`, ['Cost', 'Loss']],
  ['Arithmetic(xmean(a) + mean_(b) + mean)', []],
  ['pointAvailability(A, "B", C)', ['A', 'B', 'C']],
  ['Arithmetic(CompoundSum(A, n))', []],
  ['Arithmetic(if(pstate(Site, "old (1)") > 0.5, mean (Cost), mean()))', ['Site', 'Cost']],
])('%s reads nodes as a whole', (text, nodes) => expect(expressionNodeReferences(text)).toEqual(nodes));

test('one argument has its brackets closed and no comma between them', () => {
  for (const text of ['', '1.5', 'max(a, b) * 2', 'Indicator(x, "a), b")'])
    expect(isOneArgument(text), text).toBe(true);
  // `a) + (b` has equal numbers of both brackets, but its first would close the call around it.
  for (const text of ['1,5', 'max(a, b', 'a) + (b', 'a)', '"open'])
    expect(isOneArgument(text), text).toBe(false);
});
