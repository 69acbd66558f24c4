/*
 * Checks that a Boolean gate means the same as a probability grid, as an expression and as the
 * record read back from it. The tests share one child node with its parents, and the constant p_b,
 * which is set on the node before they run and stays unchanged. Chances are compared by column,
 * one for each combination of parent states.
 */
import { expect, test } from 'vitest';
import type { BooleanFunctionName, BooleanFunctionSpec } from '../../../common/document/tableTypes';
import {
  booleanFunctionExpression,
  booleanSpecMatches,
  buildBooleanTable,
  parseBooleanFunction,
  readConstantProbability,
} from './booleanFunctions';
import { childNetwork, nodeIn, nodeOf, yieldedValues } from './testing/tableTestNetwork';

/**
 * The true state is the second of A, C and N but the first of B. The quotes belong to N's first
 * label, so expressions must escape them.
 */
const network = childNetwork([
  nodeOf('A', 'Boolean', ['False', 'True']),
  nodeOf('L', 'Labelled', ['False', 'True']),
  nodeOf('B', 'Boolean', ['Yes', 'No']),
  nodeOf('C', 'Boolean', ['up', 'down']),
  nodeOf('N', 'Boolean', ['"off"', 'on']),
]);
const node = nodeIn(network, 'N');
node.configuration.variables = [{ name: 'p_b', value: 0.8 }];

const FUNCTIONS: BooleanFunctionName[] = [
  'and',
  'or',
  'xor',
  'not',
  'nand',
  'nor',
  'xnor',
  'mfromn',
  'noisyor',
  'noisyand',
];

test.each(FUNCTIONS)('%s: the expression says what the grid does, and reads back', (fn) => {
  for (const parentIds of [['A'], ['C', 'A'], ['A', 'B', 'C']]) {
    const spec: BooleanFunctionSpec = {
      fn,
      parentIds,
      probs: { A: '0.9', B: 0.8, C: '0' },
      leak: '0.1',
      m: 2,
    };
    const expression = booleanFunctionExpression(network, node, spec)!;
    const [off, on] = buildBooleanTable(network, node, spec);
    // A yielded label counts as 1 for on and 0 otherwise; a number already is the chance of on.
    const chances = yieldedValues(network, node, expression).map((value) => {
      return typeof value === 'string' ? Number(value === 'on') : value;
    });
    on.forEach((chance, column) => {
      expect(chance + off[column]).toBeCloseTo(1, 12);
      expect(chances[column]).toBeCloseTo(chance, 12);
    });
    expect(booleanSpecMatches(network, node, spec, expression), expression).toBe(true);
    // No list starts with B, so even not, which compares its first input alone, has to refuse.
    expect(booleanSpecMatches(network, node, { ...spec, parentIds: ['B'] }, expression)).toBe(false);
  }
});

test('constants stand for probabilities, and keep their names in the expression', () => {
  const spec: BooleanFunctionSpec = {
    fn: 'noisyor',
    parentIds: ['A', 'B'],
    probs: { A: '0.9', B: 'p_b' },
    leak: '0.1',
  };
  const expression = 'Comparative(noisyor(A,0.9,B,p_b,0.1))';
  expect(booleanFunctionExpression(network, node, spec)).toBe(expression);
  expect(parseBooleanFunction(network, node, expression)).toEqual(spec);
  // A is false and B is true.
  expect(buildBooleanTable(network, node, spec)[1][0]).toBeCloseTo(1 - 0.9 * 0.2, 12);
  // A finite number is clamped, so 1.5 gives 1, but 1e999 overflows to Infinity and gives 0 like a
  // text that is no number.
  const read = ['p_b', ' 1.5 ', '', '1e999', 'x'].map((text) =>
    Object.values(readConstantProbability(text, node.configuration.variables)),
  );
  expect(read).toEqual([
    [0.8, true],
    [1, false],
    [0, false],
    [0, false],
    [0, false],
  ]);
});

// Swapped outcomes turn and into nand, but not has no negated partner. The last case lacks the
// leak, which makes the argument count odd.
test.each([
  ['if(and(A,B), "\\"off\\"", "on")', { fn: 'nand', parentIds: ['A', 'B'] }],
  ['if(A && B == "Yes", "on", "\\"off\\"")', { fn: 'and', parentIds: ['A', 'B'] }],
  ['if(mfromn(2, A, B, C == "down"), "on", "\\"off\\"")', { fn: 'mfromn', m: 2, parentIds: ['A', 'B', 'C'] }],
  // The literal names the second state, which is "No".
  ['if(A && B == "True", "on", "\\"off\\"")', undefined],
  ['if(not(A), "\\"off\\"", "on")', undefined],
  ['if(A && B || C, "on", "\\"off\\"")', undefined],
  ['if(or(A, L), "on", "\\"off\\"")', undefined],
  ['noisyor(A, 0.5)', undefined],
])('%s reads as %o', (text, spec) => {
  expect(parseBooleanFunction(network, node, `Comparative(${text})`)).toEqual(spec);
});
