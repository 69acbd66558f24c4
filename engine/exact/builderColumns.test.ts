/*
 * Checks builder expressions such as CompoundSum, CountTrue and AggregateLoss against results
 * worked out by hand. `drawn` makes a small network from expressions, reads it as a model and
 * fills one column per variable, in the order of the group, so that `drawBuilder` finds the
 * columns of its parents ready. The tests then compare mean and variance of the last node, and
 * sometimes the routing. Some nodes exist only to be a second reader of an ancestor, which turns
 * that ancestor from private to shared.
 */
import { expect, it } from 'vitest';
import type { DataTable, Model, Node, NodeConfiguration } from '../../common/document/documentTypes';
import { calculationGroup } from '../document/calculationGroup';
import { readCase } from '../document/findings';
import { readModel } from '../document/readModel';
import type { DrawnGroup } from '../expressions/freshDraws';
import { numbersInside } from '../expressions/stateNumbers';
import { type ParentColumns, variableColumns } from '../expressions/variableColumns';
import { randomStream } from '../numeric/random';
import { neverStop } from '../work/stop';
import { drawBuilder } from './builderColumns';

/**
 * Sets how tight the tolerances may be: the variance of 4000 normal draws has a relative standard
 * error of √(2/4000) ≈ 2.2%, so a bound of 10% leaves more than four of them. Fewer draws would
 * need wider bounds.
 */
const COUNT = 4000;
const yesNo: Partial<NodeConfiguration> = { type: 'Boolean', simulated: false, states: ['No', 'Yes'] };

/** Draws all nodes, each given as its expression and what it is else, and gives the last one's mean and variance. */
function drawn(
  nodes: Record<string, [expression: string, own?: Partial<NodeConfiguration>]>,
  links: [string, string][],
  dataTables?: DataTable[],
) {
  const made = Object.entries(nodes).map(([id, [expression, own]]): Node => {
    const table = { type: 'Expression' as const, expressions: [expression] };
    // `table` comes after `own`, so the options of a node can change its type or states but not
    // its expression.
    return { id, name: id, configuration: { type: 'ContinuousInterval', simulated: true, ...own, table } };
  });
  const network = {
    id: 'n',
    name: 'N',
    nodes: made,
    links: links.map(([parent, child]) => ({ parent, child })),
  };
  const model = readModel({ networks: [network], dataSets: [], dataTables } as Model, true);
  const group = calculationGroup(model, model.groups[0]);
  const setting = readCase(model, { id: 'case' });
  const outside = { passedNumber: () => 0, figure: () => 0 };
  const columns: ParentColumns[] = [];
  const key = { seed: 3 };
  const task: DrawnGroup = {
    group,
    setting,
    outside,
    key,
    count: COUNT,
    stop: neverStop,
    // Looks into `columns` at the time of the call, so a builder sees what the loop below has
    // filled until then. A variable that came before its parents would get undefined here.
    drawn: (index) => columns[index],
  };
  // Each builder node replaces the routing of the one before, so the last builder drawn is the one
  // reported.
  let routing: ReturnType<typeof drawBuilder>;
  for (const variable of group.variables) {
    const out = new Float64Array(COUNT);
    const { table, states } = variable.node;
    const expression = table.kind === 'expressions' ? table.expressions[0] : undefined;
    if (expression?.kind === 'builder') routing = drawBuilder(out, task, variable, expression);
    else {
      const noise = new Float64Array(COUNT);
      // The index of the variable is part of the key, so that nodes get separate streams; with one
      // stream for all, independent nodes would be fully correlated.
      randomStream({ ...key, node: variable.index }).fillNormal(noise);
      const parents = variable.parents.map((parent) => columns[parent]);
      variableColumns(group, variable, setting, outside).draw(out, noise, parents, COUNT);
    }
    const numbers = new Float64Array(COUNT);
    numbersInside(numbers, out, new Float64Array(COUNT).fill(0.5), variable.node, COUNT);
    // A node with states keeps its state positions in `out` beside the numbers made from them; for
    // others `states` stays undefined.
    columns[variable.index] = { numbers, states: states && out };
  }
  // Looked up by id, since the order of the group need not be that in which the test lists its
  // nodes.
  const last = group.variables.find(({ node }) => node.id === made[made.length - 1].id)!;
  const { numbers } = columns[last.index];
  const mean = numbers.reduce((sum, x) => sum + x, 0) / COUNT;
  return { mean, variance: numbers.reduce((sum, x) => sum + (x - mean) ** 2, 0) / COUNT, routing };
}

it('sums fresh draws of a severity, whose shared ancestors are drawn once', () => {
  // Alone: mean 5·10, variance 5·(4 + 100). A shared trend of variance 1 adds its square: E(N²) = 30.
  const alone = drawn(
    { severity: ['Normal(10, 4)'], n: ['Poisson(5)'], total: ['CompoundSum(severity, n)'] },
    [['n', 'total']],
  );
  expect(alone.mean).toBeCloseTo(50, -0.5);
  expect(Math.abs(alone.variance / 520 - 1)).toBeLessThan(0.1);
  // `other` has no part in the total. It only reads the trend as well, which makes the trend
  // shared by all 20 terms.
  const nodes: Parameters<typeof drawn>[0] = {
    trend: ['Normal(0, 1)'],
    severity: ['Normal(10 + trend, 3)'],
    other: ['Arithmetic(trend)'],
    total: ['nFold(severity, 20)'],
  };
  const shared = drawn(nodes, [
    ['trend', 'severity'],
    ['trend', 'other'],
  ]);
  // The shared trend moves all 20 terms together, 20²·1 = 400, while their own noise adds 20·3 =
  // 60.
  expect(Math.abs(shared.variance / (400 + 60) - 1)).toBeLessThan(0.1);
  // Read by the severity alone, the trend is drawn anew for every event.
  const { other: _, ...without } = nodes;
  expect(Math.abs(drawn(without, [['trend', 'severity']]).variance / 80 - 1)).toBeLessThan(0.1);
  // The same rule with many terms: 20,000·(3 + 1) = 80,000. A trend wrongly shared would give more
  // than 400 million.
  expect(
    Math.abs(
      drawn({ ...without, total: ['nFold(severity, 20000)'] }, [['trend', 'severity']]).variance / 80_000 - 1,
    ),
  ).toBeLessThan(0.1);
});

it('counts units with private causes summed out exactly', () => {
  // `damage` reads the storm too, so the storm is shared by all units, while `wet` has no reader
  // but `fails` and stays private to each.
  const counted = drawn(
    {
      wet: ['Comparative(0.5)', yesNo],
      storm: ['Comparative(0.5)', yesNo],
      fails: ['Comparative(noisyor(wet, 0.4, storm, 0.2, 0))', yesNo],
      damage: ['Comparative(storm)', yesNo],
      failures: ['CountTrue(100, fails, "Yes")', { type: 'IntegerInterval' }],
    },
    [
      ['wet', 'fails'],
      ['storm', 'fails'],
      ['storm', 'damage'],
    ],
  );
  // Given the storm, a unit fails with 0.36 or 0.2.
  expect(Math.abs(counted.mean - 28)).toBeLessThan(0.6);
  // With a storm 1 − 0.8·0.8 = 0.36 fail, without one 0.5·0.4 = 0.2. The means 36 and 20 lie 8
  // from 28, hence 64; the rest is the binomial variance averaged over both cases, 19.52, which
  // makes 83.52.
  expect(Math.abs(counted.variance / (64 + 100 * 0.5 * (0.36 * 0.64 + 0.2 * 0.8)) - 1)).toBeLessThan(0.1);
  expect(counted.routing).toMatchObject({
    countTrue: { units: 100, unit: 'fails', private: ['wet'], shared: ['storm'] },
  });
});

it('adds up payouts over the rows of a table, each with its own values', () => {
  // The row without a number counts as 0 units and is passed over, so its exposure of 9 must add
  // nothing.
  const table: DataTable = {
    id: 't',
    name: 'Sites',
    columns: ['Number', 'exposure'],
    rows: [
      ['10', '1'],
      ['20', '3'],
      ['', '9'],
    ],
  };
  const nodes: Parameters<typeof drawn>[0] = {
    exposure: ['Normal(0, 1)'],
    hit: ['Comparative(if(exposure > 2, "Yes", "No"))', yesNo],
    cost: ['Normal(100 * exposure, 1)'],
    loss: ['AggregateLoss("Sites", "Number", hit, "Yes", cost)'],
  };
  const { mean, variance } = drawn(
    nodes,
    [
      ['exposure', 'hit'],
      ['exposure', 'cost'],
    ],
    [table],
  );
  // Exposure 1 is not above 2, so the first row has no hits. In the second all 20 units are hit at
  // about 100·3 each: 6000. The variance is 20·1, because every payout is drawn for itself.
  expect(mean).toBeCloseTo(6000, -1);
  expect(Math.abs(variance / 20 - 1)).toBeLessThan(0.1);
  const links: [string, string][] = [
    ['exposure', 'hit'],
    ['exposure', 'cost'],
  ];
  const missing = { ...nodes, loss: ['AggregateLoss("Plants", "Number", hit, "Yes", cost)'] as [string] };
  expect(() => drawn(missing, links, [table])).toThrow('the model has no data table “Plants”');
  // A table that is linked to a file and has no rows must fail too, rather than give a loss of 0.
  const link = { absPath: '/sites.csv', format: 'csv', fingerprint: { size: 1, modified: 1, hash: '' } };
  expect(() => drawn(nodes, links, [{ ...table, rows: [], link }])).toThrow('gave no rows: /sites.csv');
});

it('finds each unit in one state, and each loss of one size, whoever counts them', () => {
  // Three states, so that counting has to part the units more than once: first No from the other
  // two, then Some from All.
  const damage: Partial<NodeConfiguration> = {
    type: 'Ranked',
    simulated: false,
    states: ['No', 'Some', 'All'],
  };
  const houses: DataTable = { id: 't', name: 'Houses', columns: ['n'], rows: [['40'], ['60']] };
  // `wind` makes the storm shared between houses. `paid` and `kept` split one cost, for example 12
  // into 5 and 7, so the three losses agree only if they are drawn from the same costs.
  const nodes: Parameters<typeof drawn>[0] = {
    storm: ['Comparative(0.5)', yesNo],
    wind: ['Comparative(storm)', yesNo],
    number: ['Poisson(30)', { type: 'IntegerInterval' }],
    hit: ['TNormal(if(storm == "Yes", 0.5, 0.3), 0.1, 0, 1)', damage],
    cost: ['Exponential(0.1)'],
    paid: ['Arithmetic(min(cost, 5))'],
    kept: ['Arithmetic(cost - paid)'],
    none: ['CountTrue(number, hit, "No")'],
    some: ['CountTrue(number, hit, "Some")'],
    all: ['CountTrue(number, hit, "All")'],
    whole: ['AggregateCount("Houses", "n", hit, "No")'],
    damaged: ['AggregateCount("Houses", "n", hit, "Some")'],
    loss: ['AggregateLoss("Houses", "n", hit, "Some", cost)'],
    allPaid: ['AggregateLoss("Houses", "n", hit, "Some", paid)'],
    allKept: ['AggregateLoss("Houses", "n", hit, "Some", kept)'],
  };
  const pairs =
    'storm wind, storm hit, cost paid, cost kept, paid kept, number none, number some, number all';
  const links = pairs.split(', ').map((pair) => pair.split(' ') as [string, string]);
  const figures = (formula: string) => {
    // Matches whole words, so that `allPaid` in a formula doesn't also link `all`. The nodes found
    // become parents of `figure`, which is added last and is thus the one measured.
    const read = Object.keys(nodes).filter((id) => new RegExp(`\\b${id}\\b`).test(formula));
    const last = { ...nodes, figure: [`Arithmetic(${formula})`] as [string] };
    return drawn(last, [...links, ...read.map((id): [string, string] => [id, 'figure'])], [houses]);
  };
  // None of the figures here and below that should be 0 can be negative, so a mean of 0 proves the
  // rule for every draw and not just on average. The losses get a small tolerance for the rounding
  // of their sums.
  expect(figures('abs(none + some + all - number)').mean).toBe(0);
  expect(figures('abs(loss - allPaid - allKept)').mean).toBeCloseTo(0, 9);
  expect(figures('if(damaged == 0, loss, 0)').mean).toBe(0);
  // The table has 40 + 60 = 100 houses; those in state All are in neither count, so the sum may be
  // less but never more.
  expect(figures('max(0, whole + damaged - 100)').mean).toBe(0);
  // Exponential(0.1) has mean 10, so the loss should be ten times the number of damaged houses.
  expect(Math.abs(figures('loss').mean / (10 * figures('damaged').mean) - 1)).toBeLessThan(0.02);
});

it('finds the availability of a unit that fails and is repaired', () => {
  // Exponential times: A(t) = μ/(λ+μ) + λ/(λ+μ) e^(−(λ+μ)t).
  const laws: Parameters<typeof drawn>[0] = { fails: ['Exponential(0.5)'], repaired: ['Exponential(2)'] };
  // With λ = 0.5, μ = 2 and t = 1 the formula gives 0.8 + 0.2·e^(−2.5) ≈ 0.816.
  const { mean } = drawn({ ...laws, available: ['pointAvailability(fails, repaired, 1)'] }, []);
  expect(mean).toBeCloseTo(0.8 + 0.2 * Math.exp(-2.5), 2);
});
