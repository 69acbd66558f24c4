/*
 * Runs a bundled engine on small models and checks that a sensitivity table says the same of the
 * target x as a fresh calculation in which the input is observed at the row's value. Most models
 * go through both the particle and the dd engine. Further tests compare single rows with means
 * that follow from the formulas, for rare, capped, ruled out and clipped values. The last ones put
 * the same demands to the other analysis routes. One engine serves the whole run, so it has to be
 * up before the first test and is stopped after the last.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { Case, Model, Node, NodeType } from '../../common/document/documentTypes';
import { startEngine, type TestEngine } from '../testing/bundledEngine';

let engine: TestEngine;
// Starting may take up to 60 seconds before the hook fails.
beforeAll(async () => {
  engine = await startEngine();
}, 60_000);
afterAll(() => engine.stop());

/**
 * A node without states is simulated, so passing an empty list is how a test asks for that.
 */
const node = (id: string, type: NodeType, states: string[], table: object): Node => ({
  id,
  name: id,
  configuration: { type, simulated: !states.length, states, table },
});
/** A column for each combination of the parents' states. */
const typed = (...columns: number[][]) => ({
  type: 'Manual',
  probabilities: columns[0].map((_, state) => columns.map((column) => column[state])),
});
const law = (...expressions: string[]) => ({ type: 'Expression', expressions });
/**
 * tens(0, 30) gives '0 - 10', '10 - 20' and '20 - 30'.
 */
const tens = (from: number, to: number) =>
  Array.from({ length: (to - from) / 10 }, (_, i) => `${from + 10 * i} - ${from + 10 * (i + 1)}`);

/**
 * With means of 30 and 60 and a deviation of 8, nearly all of x falls into '1 - Infinity'. These
 * states cannot tell the two means apart, so figures taken from the states alone would fail the
 * tests.
 */
const BEGUN = ['-Infinity - -1', '-1 - 1', '1 - Infinity'];
const COUNTS = ['0 - 0', '1 - 4', '5 - Infinity'];
const a = node('a', 'Boolean', ['False', 'True'], typed([0.7, 0.3]));
/**
 * It keeps the id a, since the formulas read that name. Among 60,000 particles about 30 are
 * expected to be True.
 */
const rare = node('a', 'Boolean', ['False', 'True'], typed([0.9995, 0.0005]));
/**
 * The first column is for a False, the second for a True, so a model that holds this node needs
 * the link from a.
 */
const l = node('l', 'Labelled', ['red', 'green', 'blue'], typed([0.5, 0.3, 0.2], [0.2, 0.1, 0.7]));
const r = node('r', 'Ranked', ['Low', 'Medium', 'High'], typed([0.5, 0.3, 0.2], [0.1, 0.3, 0.6]));
/**
 * Thirty alike children of a, differing in id and name.
 */
const others = Array.from({ length: 30 }, (_, i) => ({ ...l, id: `l${i}`, name: `l${i}` }));
/**
 * The second argument is a variance: 64 is a deviation of 8, so the two humps at 30 and 60 hardly
 * overlap.
 */
const TWO = 'Normal(if(a == "True", 30, 60), 64)';
const number = (id: string, states: string[], expression: string) =>
  node(id, 'ContinuousInterval', states, law(expression));
const count = (states: string[], expression: string) => node('x', 'IntegerInterval', states, law(expression));

/** Nodes, links, and what the case has found; x is the target. */
const models: Record<string, [Node[], string, Case['observations']?]> = {
  'the states that a node begins with': [[a, number('x', BEGUN, TWO)], 'ax'],
  'a state that hardly ever happens': [[rare, number('x', BEGUN, TWO)], 'ax'],
  'more inputs than can be calculated one by one': [
    [a, ...others, number('x', BEGUN, TWO)],
    ['ax', ...others.map(({ id }) => `a${id}`)].join(' '),
  ],
  'many states, the last without an end': [
    [
      a,
      l,
      number(
        'x',
        [...tens(0, 100), '100 - Infinity'],
        'Gamma(2, if(a == "True", 5, 15) + if(l == "red", 0, 10))',
      ),
    ],
    'al ax lx',
  ],
  'states with ends': [[a, number('x', tens(0, 120), TWO)], 'ax'],
  'whole numbers': [[a, r, count(COUNTS, 'Poisson(if(a == "True", 3, 20))')], 'ar ax'],
  'whole numbers with ends': [
    [a, count(['0 - 4', '5 - 9', '10 - 40'], 'Poisson(if(a == "True", 3, 20))')],
    'ax',
  ],
  'a typed table': [
    [a, node('x', 'ContinuousInterval', ['0 - 10', '10 - Infinity'], typed([0.5, 0.5], [0.1, 0.9]))],
    'ax',
  ],
  'through a node that others read': [
    [a, r, number('y', BEGUN, TWO), number('x', BEGUN, 'Normal(2 * y, 100)')],
    'ar ay yx',
  ],
  'something else is known': [
    [a, r, l, number('x', BEGUN, TWO)],
    'ar al ax',
    [{ node: 'r', entries: [{ value: 'High', weight: 1 }] }],
  ],
  'an input without an end': [
    [
      number('y', ['0 - 10', '10 - 30', '30 - Infinity'], 'Exponential(0.05)'),
      number('x', BEGUN, 'Normal(y, 9)'),
    ],
    'yx',
  ],
  'an input that always lies in the same state': [
    [number('y', BEGUN, 'Normal(20, 9)'), number('x', BEGUN, 'Uniform(y - 2, y + 2)')],
    'yx',
  ],
  'a formula that reads a mean': [
    [a, number('y', tens(0, 120), TWO), number('x', tens(0, 120), 'Normal(mean(y), 64)')],
    'ay yx',
  ],
  'a state that a finding rules out': [
    [
      node('c', 'Labelled', ['none', 'leak', 'overfill'], typed([0.6, 0.3, 0.1])),
      number('x', [], 'Normal(if(c == "none", 50, if(c == "leak", 48, 80)), 4)'),
      number('g', [], 'Normal(x, 1)'),
    ],
    'cx xg',
    [{ node: 'g', entries: [{ value: 50, weight: 1 }] }],
  ],
  'a target without states': [
    [node('y', 'IntegerInterval', COUNTS, law('Poisson(4)')), number('x', [], 'Normal(10 * y, 9)')],
    'yx',
  ],
};

/**
 * In a link the first character is the parent and the rest the child: 'al12' runs from a to l12. A
 * parent's id must therefore be a single character, while a child's may be longer.
 */
const modelWith = (id: string, engineName: 'particle' | 'dd', nodes: Node[], links: string): Model => ({
  id,
  networks: [
    {
      ...{ id: 'n', name: 'n', settings: { engine: engineName }, nodes },
      links: links.split(' ').map((link) => ({ parent: link[0], child: link.slice(1) })),
    },
  ],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  settings: { particle: { count: 60_000 } },
});
const calculated = (model: Model, observations: Case['observations'] = []) =>
  engine.ask('calculate/stream', { model, dataSets: [{ id: 'Case 1', observations, results: [] }] });

/**
 * The engine's name becomes part of each case, so that a failure tells which of the two went
 * wrong.
 */
const cases = Object.entries(models).flatMap(([name, [nodes, links, known]]) =>
  (['particle', 'dd'] as const).map((by) => ({ name, by, nodes, links, known })),
);

/** What each input does to the mean and the standard deviation of x. */
async function tablesOf(model: Model, inputs: string[], known: Case['observations'], settings: object = {}) {
  // The two engines are asked differently. dd gets the whole model with the findings written into
  // its data set, the other gets the token of the calculation made just before.
  const isDd = model.networks[0].settings!.engine === 'dd';
  const { modelToken } = await calculated(model, known);
  const config = {
    ...{ dataSet: 'Case 1', engine: isDd ? 'dd' : 'tpx', network: 'n', targetNode: 'x' },
    sensitivityNodes: inputs,
    reportSettings: { summaryStats: ['mean', 'standardDeviation'], ...settings },
  };
  const asked = isDd
    ? { model: { ...model, dataSets: [{ id: 'Case 1', observations: known, results: [] }] } }
    : { modelToken };
  return (await engine.ask('tools/sensitivity', { ...asked, config })).results.tables;
}

// Each row's label doubles as the value to observe. The case is calculated again with that one
// finding added to those already known, and x must then have the mean and deviation that the row
// told.
test.each(cases)('$name, $by: an input moves the target as observing it does', async (each) => {
  const { name, by, nodes, links, known = [] } = each;
  const model = modelWith(`${name} ${by}`, by, nodes, links);
  // The target and the node that is already observed are no inputs.
  const inputs = nodes.map(({ id }) => id).filter((id) => id !== 'x' && id !== known[0]?.node);
  const tables = await tablesOf(model, inputs, known);
  expect(tables).toHaveLength(inputs.length);
  // Each row costs a whole calculation, so the model with 31 inputs is checked on its first four
  // tables. The length above still covers them all.
  for (const { sensitivityNode, rows } of tables.slice(0, 4))
    for (const [value, mean, deviation] of rows) {
      const observed = { node: sensitivityNode, entries: [{ value, weight: 1 }] };
      const { dataSets } = await calculated(model, [...known, observed]);
      const seen = dataSets[0].results.find(
        (result: { node: string }) => result.node === 'x',
      ).summaryStatistics;
      const place = `${sensitivityNode} = ${value}`;
      // One decimal means a difference below 0.05: the mean may be off by a twentieth of a
      // deviation, the deviation itself by 5 per cent. Soft checks let the remaining rows report
      // too, each under its place.
      expect.soft((mean - seen.mean) / seen.standardDeviation, place).toBeCloseTo(0, 1);
      expect.soft(deviation / seen.standardDeviation, place).toBeCloseTo(1, 1);
    }
});

/**
 * The logarithm has mean 2 and deviation 1, so 200 lies about 3.3 deviations up, and some 0.05 per
 * cent of the values are beyond it.
 */
const depth = number('y', ['0 - 10', '10 - 200', '200 - 30000'], 'LogNormal(2, 1)');
/**
 * One expression for each state of y in order, so x is 90 exactly when y lies in '200 - 30000'.
 */
const byDepth = { type: 'Partitioned', partitions: ['y'], expressions: ['1', '5', '90'] };
/**
 * l passes 20 with a chance of exp(-1), about 0.37, and all of that is heaped on y = 20. The row
 * below the heap should have y near 18.5 and x = 2 * y near 37; the heap itself would give 40,
 * which the tolerance rejects.
 */
const capped = [number('l', [], 'Exponential(0.05)'), number('y', ['0 - 10', '10 - 20'], 'min(l, 20)')];
const even = number('y', ['0 - 10', '10 - 20'], 'Uniform(0, 20)');
/**
 * If the last part holds the top tenth of y, 0.09 of it lies between 9.09 and 10 and 0.01 is
 * spread over 10 to 20. The mean is then 0.9 * 9.55 + 0.1 * 15, about 10.1.
 */
const mostlyLow = [
  { value: '0 - 10', weight: 0.99 },
  { value: '10 - 20', weight: 0.01 },
];

test.each([
  {
    name: 'a rare state that a table goes by',
    by: 'particle',
    nodes: [depth, node('x', 'ContinuousInterval', [], byDepth)],
    part: '200 - 30000',
    mean: 90,
  },
  {
    name: 'a rare state that a table goes by',
    by: 'dd',
    nodes: [depth, node('x', 'ContinuousInterval', [], byDepth)],
    part: '200 - 30000',
    mean: 90,
  },
  {
    name: 'values below a limit that many reach',
    by: 'dd',
    nodes: [...capped, number('x', [], '2 * y')],
    links: 'ly yx',
    part: ' - 20',
    mean: 37,
  },
  {
    name: 'values of which most are found to be unlikely',
    by: 'dd',
    nodes: [even, number('x', [], 'Normal(y, 1)')],
    known: [{ node: 'y', entries: mostlyLow }],
    part: ' - 20',
    mean: 10.1,
  },
] as const)('$name, $by, move the target by themselves', async ({ name, by, nodes, part, mean, ...more }) => {
  // Cases that name no links or findings fall back to a single link from y to x and nothing known.
  const { links = 'yx', known = [] } = more as { links?: string; known?: Case['observations'] };
  const [{ rows }] = await tablesOf(modelWith(`${name} ${by}`, by, [...nodes], links), ['y'], known);
  // The lower edge is the engine's choice, so the row is found by its upper end. Without such a
  // row the ratio is NaN and the check fails.
  const row = rows.find(([label]: [string]) => label.endsWith(part));
  expect(row?.[1] / mean).toBeCloseTo(1, 1);
});

test.each(['auto', 'sampled'])('values that findings rule out move nothing, %s', async (calculationMode) => {
  // The finding g = 4 fits an x near 1 or 5. From 90 it is 86 away, where x and g together have a
  // deviation of about 3.2, so the state '20 - Infinity' must not appear among the rows.
  const table = { ...byDepth, expressions: ['Normal(1, 1)', 'Normal(5, 1)', 'Normal(90, 1)'] };
  const nodes = [
    number('y', ['0 - 10', '10 - 20', '20 - Infinity'], 'Exponential(0.05)'),
    node('x', 'ContinuousInterval', [], table),
    number('g', [], 'Normal(x, 9)'),
  ];
  const model = modelWith(`ruled out ${calculationMode}`, 'particle', nodes, 'yx xg');
  model.settings!.particle!.calculationMode = calculationMode as 'sampled';
  const [{ rows }] = await tablesOf(model, ['y'], [{ node: 'g', entries: [{ value: 4, weight: 1 }] }]);
  expect(rows.map(([label]: [string]) => label)).toEqual(['0 - 10', '10 - 20']);
});

test.each(['particle', 'dd'] as const)('rare values are left out when clipped, %s', async (by) => {
  const model = modelWith(`clipped ${by}`, by, [depth, node('x', 'ContinuousInterval', [], byDepth)], 'yx');
  const clipped = { sensLowerPercentileValue: 5, sensUpperPercentileValue: 95 };
  const [{ rows }] = await tablesOf(model, ['y'], [], clipped);
  // The rare state lies beyond the 95th percentile, so 5 is the highest mean left. A row of 90
  // would show that clipping was passed over.
  expect(Math.max(...rows.map(([, mean]: [string, number]) => mean))).toBeCloseTo(5, 6);
});

test('a response surface cuts a number into the parts asked for, also where a table goes by its states', async () => {
  const nodes = [depth, a, node('x', 'ContinuousInterval', [], byDepth)];
  const { modelToken } = await calculated(modelWith('surface by states', 'particle', nodes, 'yx'));
  const drivers = [{ node: 'y' }, { node: 'a' }];
  const config = { dataSet: 'Case 1', target: { node: 'x' }, nodes: drivers, bins: 5 };
  const { results } = await engine.ask('tools/response-surface', { modelToken, config });
  // y has three states, so going by them would give three rows instead of the five asked for.
  expect(results.cells).toHaveLength(5);
});

test.each(['auto', 'sampled'])(
  'every analysis tells what lies in a state apart, %s',
  async (calculationMode) => {
    // The limit of 45 is halfway between the two means, 1.875 deviations from each.
    const reader = node('b', 'Boolean', ['False', 'True'], law('if(x > 45, "True", "False")'));
    const model = modelWith(
      `pairs ${calculationMode}`,
      'particle',
      [a, number('x', BEGUN, TWO), reader],
      'ax xb',
    );
    model.settings = { particle: { count: 20_000, calculationMode: calculationMode as 'sampled' } };
    const { modelToken } = await calculated(model);
    const ask = async (route: string, config: object) =>
      (await engine.ask(`tools/${route}`, { modelToken, config: { dataSet: 'Case 1', ...config } })).results;
    const nodes = [{ node: 'a' }, { node: 'x' }];
    const [cell] = (await ask('dependency', { nodes })).cells;
    // a alone holds about 0.88 bits, and x gives nearly all of them away. Read from the three
    // states of x, the information would be close to 0.
    expect(cell.mi).toBeGreaterThan(0.7);
    const { arcs } = await ask('arcstrength', {});
    expect(arcs[0].mi).toBeGreaterThan(0.7);
    const { groups } = await ask('bivariate', { nodes });
    // Halving before rounding lets each mean be off by about 1 from 60 and 30.
    expect(groups.map(({ mean }: { mean: number }) => Math.round(mean / 2))).toEqual([30, 15]);
    const { cells } = await ask('response-surface', {
      target: { node: 'x' },
      nodes: [{ node: 'a' }, { node: 'b' }],
    });
    // Cutting the hump at 60 off below 45 lifts its mean by about 0.57, and cutting the one at 30
    // off above 45 lowers it by as much. Both stay within the half that is allowed.
    expect(cells[0][1].mean).toBeCloseTo(60.5, 0);
    expect(cells[1][0].mean).toBeCloseTo(29.5, 0);
    const { cells: ranges } = await ask('response-surface', {
      target: { node: 'x' },
      nodes: [{ node: 'x' }, { node: 'a' }],
      bins: 8,
    });
    // x has three states, yet it must be cut into the eight ranges asked for.
    expect(ranges).toHaveLength(8);
  },
);
