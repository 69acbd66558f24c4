/*
 * Builds a one-network document around a node `x`, has it read and calculated, and compares the
 * resulting probabilities with ones worked out by hand. `columnsOf` does the whole way from
 * expression text to columns, so a case can fail in reading, in compiling or in calculating. The
 * cases cover expected tables, messages for expressions that cannot be used, the time for a larger
 * table, and ranges of whole numbers.
 */
import { describe, expect, it } from 'vitest';
import type { Model, Node, NodeConfiguration } from '../../common/document/documentTypes';
import { variableAlone } from '../document/calculationGroup';
import { readModel } from '../document/readModel';
import { variableTable } from './variableTable';

const levels = (...states: string[]): NodeConfiguration => ({ type: 'Ranked', states });
const five = levels('Very low', 'Low', 'Medium', 'High', 'Very high');
const labels = (...states: string[]): NodeConfiguration => ({ type: 'Labelled', states });

/** The columns of a node `x` with this expression, each a list of the probabilities of its states. */
function columnsOf(
  expression: string,
  own: NodeConfiguration,
  parents: Record<string, NodeConfiguration> = {},
) {
  const node = (id: string, configuration: NodeConfiguration, text: string): Node => ({
    id,
    name: id,
    configuration: { ...configuration, table: { type: 'Expression', expressions: [text] } },
  });
  const ids = Object.keys(parents);
  const nodes = [...ids.map((id) => node(id, parents[id], '0')), node('x', own, expression)];
  const links = ids.map((parent) => ({ parent, child: 'x' }));
  const model = readModel({ networks: [{ id: 'n', name: 'N', nodes, links }], dataSets: [] } as Model);
  // `x` was put in after its parents, so their number is its index; this relies on `readModel`
  // keeping the order of the nodes.
  const x = model.networks[0].nodes[ids.length];
  // An unreadable table carries its problem as text. Thrown here, it can be matched like an error
  // raised while calculating.
  if (x.table.kind === 'unreadable') throw new Error(x.table.problem);
  const { group, variable } = variableAlone(model, x);
  // Any figure asked for is 0.3, hence the 0.7 and 0.3 in both columns of the `pTrue(a)` case.
  const figure = () => 0.3;
  const cells = variableTable(group, variable, { constants: new Map() }, { passedNumber: figure, figure });
  const count = own.states!.length;
  // The cells hold one column after another, each with the states of `x` side by side.
  return Array.from({ length: cells.length / count }, (_, i) => [
    ...cells.subarray(i * count, (i + 1) * count),
  ]);
}

const flag: NodeConfiguration = { type: 'Boolean', states: ['No', 'Yes'] };
/**
 * The labels of `flag` in the other order, which shows whether a state is found by its label or by
 * its position.
 */
const turned: NodeConfiguration = { type: 'Boolean', states: ['Yes', 'No'] };
const colour = labels('red', 'green', 'blue');
const size: NodeConfiguration = { type: 'DiscreteReal', states: ['1', '2.5'] };
/**
 * States may hold several numbers or have no end: `Uniform(0, 4)` gives each of five numbers 0.2,
 * so `2 - 3` gets 0.4.
 */
const count: NodeConfiguration = { type: 'IntegerInterval', states: ['0', '1', '2 - 3', '4 - Infinity'] };
const amount: NodeConfiguration = { type: 'ContinuousInterval', states: ['-Infinity - 0', '0 - 1', '1 - 3'] };
const third = 1 / 3;

// The last parent changes fastest. For `noisyor` the columns are No/No, No/Yes, Yes/No and
// Yes/Yes, and the share of No is 0.9 times 0.1 if `a` holds and times 0.5 if `b` does: 0.9, 0.45,
// 0.09, 0.045.
describe('the table that an expression means', () => {
  // Each row gives the expression, the states of `x`, its parents and the expected columns. In the
  // first, the points 1, 3, 5, 7 and 9 all count for the first state, and the end read at 9.9 adds
  // 0.25 to the second: 5 / 5.25 = 20/21 and 0.25 / 5.25 = 1/21.
  it.each<[string, NodeConfiguration, Record<string, NodeConfiguration>, number[][]]>([
    [
      'Arithmetic(a)',
      { type: 'ContinuousInterval', states: ['0 - 9.2', '9.2 - 10'] },
      { a: { type: 'ContinuousInterval', states: ['0 - 10'] } },
      // None of the points inside of the parent's range leads to the second state, but its end does.
      [[20 / 21, 1 / 21]],
    ],
    [
      'Comparative(if(a == "Yes", "blue", "red"))',
      colour,
      { a: flag },
      [
        [1, 0, 0],
        [0, 0, 1],
      ],
    ],
    // "True" is the second state whatever the labels say; the bare name is true in the state called Yes.
    [
      'Comparative(a == "True")',
      flag,
      { a: turned },
      [
        [1, 0],
        [0, 1],
      ],
    ],
    // What the node itself yields goes by its name.
    [
      'Comparative(if(a, "True", "False"))',
      { type: 'Boolean', states: ['True', 'False'] },
      { a: flag },
      [
        [0, 1],
        [1, 0],
      ],
    ],
    [
      'Comparative(a)',
      labels('Yes', 'No', 'Maybe'),
      { a: turned },
      [
        [1, 0, 0],
        [0, 1, 0],
      ],
    ],
    [
      'Comparative(a && !b)',
      flag,
      { a: flag, b: turned },
      [
        [1, 0],
        [1, 0],
        [1, 0],
        [0, 1],
      ],
    ],
    [
      'Comparative(noisyor(a, 0.9, b, 0.5, 0.1))',
      flag,
      { a: flag, b: flag },
      [
        [0.9, 0.1],
        [0.45, 0.55],
        [0.09, 0.91],
        [0.045, 0.955],
      ],
    ],
    ['Comparative(DecisionUniform())', colour, {}, [[third, third, third]]],
    [
      'Comparative(if(a == "red", DecisionUniform(), "No"))',
      flag,
      { a: colour },
      [
        [0.5, 0.5],
        [1, 0],
        [1, 0],
      ],
    ],
    [
      'Comparative(s * 2)',
      { type: 'DiscreteReal', states: ['2', '5'] },
      { s: size },
      [
        [1, 0],
        [0, 1],
      ],
    ],
    [
      'MultinomialLogit(ln(2), s * 0)',
      colour,
      { s: size },
      [
        [0.25, 0.5, 0.25],
        [0.25, 0.5, 0.25],
      ],
    ],
    ['MultinomialLogit(logit(1))', flag, {}, [[0, 1]]],
    ['Probit(0, 2, 0)', flag, {}, [[0.5, 0.5]]],
    ['Uniform(0, 4)', count, {}, [[0.2, 0.2, 0.4, 0.2]]],
    ['Binomial(2, 0.5)', count, {}, [[0.25, 0.5, 0.25, 0]]],
    ['Uniform(-1, 3)', amount, {}, [[0.25, 0.25, 0.5]]],
    ['Exponential(1, 0, 1)', amount, {}, [[0, 1, 0]]],
    // A law beyond all states lies in the nearest; so does a value.
    ['Uniform(90, 91)', amount, {}, [[0, 0, 1]]],
    ['Arithmetic(50)', amount, {}, [[0, 0, 1]]],
    ['Arithmetic(exp(800))', amount, {}, [[0, 0, 1]]],
    // The mean over points inside the parent's states: 0.1, 0.3, … in the state 0 - 1.
    ['Arithmetic(a * 2)', amount, { a: { type: 'ContinuousInterval', states: ['0 - 1'] } }, [[0, 0.4, 0.6]]],
    [
      'Arithmetic(Indicator(r, "High") + Indicator(c, "red"))',
      count,
      { r: levels('Low', 'High'), c: labels('red') },
      [
        [0, 1, 0, 0],
        [0, 0, 1, 0],
      ],
    ],
    ['Histogram(0, 1, 3, 0.25, 0.75)', amount, {}, [[0, 0.25, 0.75]]],
    [
      'Comparative(pTrue(a))',
      flag,
      { a: flag },
      [
        [0.7, 0.3],
        [0.7, 0.3],
      ],
    ],
    [
      'Comparative(r == "High")',
      flag,
      { r: levels('Low', 'High') },
      [
        [1, 0],
        [1, 0],
      ],
    ],
  ])('%s', (expression, own, parents, columns) => {
    const found = columnsOf(expression, own, parents);
    // `toEqual` compares exactly, so both sides are rounded to nine decimals first; sums and
    // quotients may differ in their last digits.
    expect(found.map((column) => column.map((share) => Number(share.toFixed(9))))).toEqual(
      columns.map((column) => column.map((share) => Number(share.toFixed(9)))),
    );
  });

  it('weighs ranked parents by the mean over their levels', () => {
    const columns = columnsOf('TNormal(wmean(3, a, 1, b), 0.01, 0, 1)', five, { a: five, b: five });
    // Each of the five levels covers a fifth of 0 to 1 and counts with its middle, so Low, at
    // index 1, counts as 0.3.
    const mean = ([...shares]: number[]) => shares.reduce((sum, share, i) => sum + share * (i + 0.5), 0) / 5;
    expect(columns).toHaveLength(25);
    // a = Low (0.2 … 0.4), b = Very high: 0.75 · 0.3 + 0.25 · 0.9.
    expect(mean(columns[9])).toBeCloseTo(0.45, 2);
    // Here `b` is Medium: 0.75 · 0.3 + 0.25 · 0.5 = 0.35.
    expect(mean(columns[1 * 5 + 2])).toBeCloseTo(0.35, 2);
  });

  // The words need only be part of the message. `0 / 0` gives NaN, which adds to no state, so the
  // column sums to 0 and the division by sums refuses it, starting with the column where `a` is
  // No.
  it.each([
    ['Comparative(a + 1)', '“a” has named states, and a number is needed'],
    ['Comparative(sum(a, 1))', 'a number is needed in sum(…)'],
    ['Comparative("Yes" == a)', 'a == "No"'],
    ['Comparative(b)', '“b” is neither a parent'],
    ['Comparative("Perhaps")', '“Perhaps” is not a state of this node'],
    ['Normal(0)', 'Normal takes 2 parameters'],
    ['Comparative(0 / 0)', 'its expression has no value where a = No'],
  ])('says what is wrong with %s', (expression, words) => {
    expect(() => columnsOf(expression, flag, { a: flag })).toThrow(words);
  });

  it('is quick for a ranked node with three ranked parents', () => {
    const parents = { a: five, b: five, c: five };
    const expression = 'TNormal(wmean(1, a, 2, b, 3, c), 0.05, 0, 1)';
    // An untimed run first, so that the engine's warm-up doesn't count. Three parents multiply
    // both the columns, 125 here, and the points averaged in each.
    columnsOf(expression, five, parents);
    const started = performance.now();
    columnsOf(expression, five, parents);
    expect(performance.now() - started).toBeLessThan(200);
  });
});

it('reads each whole number of a range once', () => {
  // `statePoints` reads at most as many numbers of a range as there are points, so a much longer
  // range would leave some unread and fail.
  const ranges = [
    [-7, -4],
    [-3, -3],
    [-2, 0],
    [1, 2],
    [3, 7],
  ];
  const numbers = Array.from({ length: 20 }, (_, i) => i - 10);
  // The set drops a repeated end: -3 to -3 is written `-3`, while -7 to -4 becomes `-7 - -4`.
  const columns = columnsOf(
    'Arithmetic(a)',
    { type: 'IntegerInterval', states: numbers.map(String) },
    { a: { type: 'IntegerInterval', states: ranges.map((ends) => [...new Set(ends)].join(' - ')) } },
  );
  for (const [state, [from, to]] of ranges.entries()) {
    // Numbers outside the range must get exactly 0; those inside share evenly, such as 0.2 for
    // each of 3 to 7.
    const share = (k: number) => (k >= from && k <= to ? expect.closeTo(1 / (to - from + 1)) : 0);
    expect(columns[state]).toEqual(numbers.map(share));
  }
});
