/*
 * Compares two ways to calculate a formula: compiled to columns and run over many rows at once,
 * and evaluated by `evaluateFormula` for one row alone. Random texts are parsed, compiled with a
 * new builder each, run over the same inputs and then checked at a sample of the rows.
 */
import { expect, it } from 'vitest';
import { evaluateFormula } from '../../common/expressions/evaluateFormula';
import { parseFormula } from '../../common/expressions/formula';
import { columnRunner } from './columns';
import { formulaColumns } from './compile';
import { programBuilder } from './programBuilder';

const NAMES = ['x', 'y', 'z'];

/** Formulas of all operators and some functions, with values that are missing, infinite, zero and equal. */
function randomFormula(random: () => number, depth: number): string {
  const pick = <T>(items: T[]) => items[Math.floor(random() * items.length)];
  const inner = () => randomFormula(random, depth - 1);
  // At depth 0 a name or a number ends the branch, so nesting stops; above that it ends early in
  // 15 % of cases.
  if (depth === 0 || random() < 0.15) return pick([...NAMES, '0', '1', '2.5', 'pi', 'true', 'k']);
  // The choices are functions, so that only the one picked builds its inner formulas.
  return pick([
    () =>
      `(${inner()} ${pick(['+', '-', '*', '/', '%', '^', '<', '<=', '>', '>=', '==', '!=', '&&', '||'])} ${inner()})`,
    () => `(${pick(['-', '!'])}${inner()})`,
    () => `if(${inner()}, ${inner()}, ${inner()})`,
    () => `${pick(['exp', 'sqrt', 'abs', 'round', 'phi'])}(${inner()})`,
    () =>
      `${pick(['sum', 'min', 'max', 'avg', 'product', 'and', 'xor', 'compound'])}(${inner()}, ${inner()}, ${inner()})`,
    () => `layer(${inner()}, ${inner()}, ${inner()})`,
  ])();
}

it('gives every draw the value that the formula has for it alone', () => {
  // The fixed start gives the same formulas and values in each run, so a failure can be repeated.
  let state = 5;
  const random = () => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0;
    return state / 2 ** 32;
  };
  // More than two blocks of `columnRunner`: 512, 512 and 276 rows, so that later and partly filled
  // blocks are tested too.
  const rows = 1300;
  const values = [Number.NaN, 0, -0, 1, 2, -3.5, Infinity, 1e-3];
  const inputs = NAMES.map(() =>
    Float64Array.from({ length: rows }, () => values[Math.floor(random() * values.length)]),
  );
  for (let round = 0; round < 300; round++) {
    const text = randomFormula(random, 4);
    const formula = parseFormula(text);
    const builder = programBuilder();
    const column = formulaColumns(builder, {
      named: (name) =>
        name === 'k' ? { kind: 'constant', value: 3 } : { kind: 'column', position: NAMES.indexOf(name) },
      parents: [],
      figure: () => 0,
    }).number(formula);
    const out = new Float64Array(rows);
    columnRunner(builder.program([column]))(inputs, [out], rows);
    // Every 13th row makes 100 checks for each formula, spread over all three blocks.
    for (let i = 0; i < rows; i += 13) {
      const [x, y, z] = inputs.map((input) => input[i]);
      const alone = evaluateFormula(formula, { x, y, z, k: 3 });
      // Pairs of columns add up in another order than lists.
      expect(
        out[i] === alone ||
          Object.is(out[i], alone) ||
          Math.abs(out[i] - Number(alone)) <= 1e-9 * Math.abs(out[i]),
        `${text} at ${x}, ${y}, ${z}: ${out[i]} for ${alone}`,
      ).toBe(true);
    }
  }
});
