/*
 * Checks the parsing, evaluation and printing of cell formulas, then the text form of whole
 * state-space matrices. The formula cases go both ways: a text is parsed, evaluated and written
 * back, and the written text must give the same value again. The refused cases fix the exact
 * messages, and the matrix test prints a set of matrices and reads it back.
 */
import { expect, test } from 'vitest';
import { cellFormulaError, cellFormulaText, evaluateCellFormula, parseCellFormula } from './cellFormula';
import { parseMatricesText, stateSpaceMatricesText } from './matricesText';

test.each([
  ['-2^2', -4, '-2^2'],
  ['2^3^2', 512, '2^(3^2)'],
  ['(2^3)^2', 64, '(2^3)^2'],
  ['2^-1 + .5 * 1e1', 5.5, '2^(-1) + 0.5 * 10'],
  ['8 - (3 - 2) - 4 / (2 * a)', 5, '8 - (3 - 2) - 4 / (2 * a)'],
  ['max(q, 3, pow(2, 2)) / dt', 2, 'max(q, 3, pow(2, 2)) / dt'],
  ['-(q - 3) * 2', 4, '(-(q - 3)) * 2'],
])('%s is %d, and is written so that it stays that', (text, value, written) => {
  const formula = parseCellFormula(text);
  // Only dt has a value here, so a and q count as 1: 8 - (3 - 2) - 4 / (2 * a) is 8 − 1 − 2 = 5.
  expect(evaluateCellFormula(formula, { dt: 2 })).toBe(value);
  expect(cellFormulaText(formula)).toBe(written);
  expect(evaluateCellFormula(parseCellFormula(written), { dt: 2 })).toBe(value);
});

test.each([
  ['2x', '“x” is out of place'],
  ['  ', 'the cell is empty (write 0)'],
  ['1+', 'the formula ends too soon'],
  ['(1+2', 'a bracket is not closed'],
  ['1;2', '“;” is not part of a formula'],
  ['pow(2)', 'pow takes 2 values'],
  ['ln(1, 2)', 'ln takes 1 value'],
  ['max(1,2,3,4,5,6,7,8,9,10)', 'max takes 2 or more values'],
  ['exp', '“exp” is a function: write exp(…)'],
  ['log(2)', '“log” is not a function (use pow, exp, ln, sqrt, sin, cos, tan, abs, min, max)'],
])('“%s” is refused: %s', (text, message) => {
  expect(cellFormulaError(text)).toBe(message);
});

test('matrices are read back from the text that the engine gets', () => {
  const matrices = {
    T: [
      ['1', 'pow(dt, 2)'],
      ['0', '1'],
    ],
    Q: [
      ['q', 'never read'],
      ['q / 2', 'q'],
    ],
    Z: [['1', 'price']],
    H: [['r']],
    a0: ['0', '5'],
    P0: [
      ['9', '0'],
      ['0', '9'],
    ],
  };
  // Q is written from its lower triangle: the cell above the diagonal is replaced by its mirror, q
  // / 2.
  const text = stateSpaceMatricesText(matrices, ['price']);
  expect(text).toBe(
    'inputs = price; T = [[1, pow(dt, 2)], [0, 1]]; Z = [1, price]; Q = [[q, q / 2], [q / 2, q]]; H = r; a0 = [0, 5]; P0 = [[9, 0], [0, 9]]',
  );
  expect(parseMatricesText(text)).toEqual({
    ...matrices,
    inputs: ['price'],
    Q: [
      ['q', 'q / 2'],
      ['q / 2', 'q'],
    ],
  });
  // A T of one cell means one state, so Z needs a single cell.
  expect(() => parseMatricesText('T = 1; Z = [1, 0]; Q = 1; H = 1')).toThrow(
    'The matrix Z needs 1 × 1 cells.',
  );
  expect(() => parseMatricesText('T = 1; Z = 1; Q = 1; H = 1; e = b * step')).toThrow('There is no matrix e');
  // diag fills the other cells with 0, and the comma inside max(a, b) must not split that cell.
  const written = 'T = [[1, dt], [0, 1]]; Z = [1, 0]; Q = diag(q, max(a, b)); H = diag(r); c = [0, g]; d = b';
  expect(parseMatricesText(written)).toMatchObject({
    Q: [
      ['q', '0'],
      ['0', 'max(a, b)'],
    ],
    H: [['r']],
    c: ['0', 'g'],
    d: ['b'],
  });
  expect(() => parseMatricesText(`${written}; a0 = [[0, 0], [1, 1]]`)).toThrow(
    'The matrix a0 needs 1 × 2 cells.',
  );
});
