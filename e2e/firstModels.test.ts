/*
 * Builds or opens a first model, calculates it and compares the figures copied from the page with
 * values worked out by hand. Both tests share one application and depend on their order: the first
 * leaves an unsaved model behind, which the second has to discard. Results are read by pressing a
 * copy button and passing the clipboard text through `figures`, which drops the heading line and
 * maps names to numbers, so the comparison has more digits than the page shows.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import {
  addNode,
  calculate,
  card,
  copied,
  drawLink,
  dropFile,
  press,
  section,
  startNetwork,
  titleShows,
} from './workbenchPage';

/**
 * Shared by both tests, so what one leaves open is there for the next.
 */
let application: Application;

beforeAll(async () => {
  application = await startApplication();
});

/** The figures of a copied table, by their names. */
const figures = (table: string) =>
  Object.fromEntries(
    table
      .split('\n')
      .slice(1)
      .map((line) => line.split('\t'))
      .map(([name, value]) => [name, Number(value)]),
  );

test('a diagnosis with a test is built by hand, and compared in three cases', async () => {
  const { page } = application;
  await startNetwork(application, 'New model');
  await addNode(application, 'Disease');
  await addNode(application, 'Test');
  await drawLink(application, 'Disease', 'Test');

  // In a window of its own, whose last control the table is.
  await card(application, 'Test').click({ position: { x: 30, y: 12 } });
  await page.keyboard.press('t');
  await page.getByRole('gridcell').first().click();
  // The first pair is for a healthy patient, the second for a sick one: P(Test = True) is 0.1
  // without the disease and 0.95 with it. Tab has to lead through the cells in this order.
  for (const value of ['0.9', '0.1', '0.05', '0.95']) {
    await page.keyboard.type(value);
    await page.keyboard.press('Tab');
  }
  await press(application, 'Dock back into the panel');
  await page.getByRole('treeitem', { name: /^Disease/ }).click();
  const table = await section(application, 'Probability table');
  // The other table is filled by pasting, one value per line: False 0.99, then True 0.01.
  await page.evaluate(() => navigator.clipboard.writeText('0.99\n0.01'));
  await table.getByRole('gridcell').first().click();
  await page.keyboard.press('Control+v');

  await press(application, 'Cases: Case 1');
  await press(application, 'Add case');
  await press(application, 'Add case');
  // The first ends the naming of the case.
  await expect
    .poll(() => page.evaluate(() => (document.activeElement as HTMLInputElement).value))
    .toBe('Case 3');
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await page.getByRole('treeitem', { name: /^Test/ }).click();
  const observation = await section(application, 'Observation');
  // Positions count from zero. Case 1 gets no observation, so it keeps the prior of 0.01.
  for (const [position, state] of [
    [2, 'False'],
    [3, 'True'],
  ] as const) {
    await observation.getByRole('combobox').nth(position).click();
    await page.getByRole('option', { name: state }).click();
  }
  await calculate(application);

  await page.getByRole('treeitem', { name: /^Disease/ }).click();
  const marginals = await section(application, 'Marginals');
  // Bayes' rule on the tables entered above. Test False: 0.01 * 0.05 = 0.0005 over 0.0005 + 0.99 *
  // 0.9 = 0.8915. Test True: 0.01 * 0.95 = 0.0095 over 0.0095 + 0.99 * 0.1 = 0.1085.
  const expected = { 'Case 1': 0.01, 'Case 2': 0.0005 / 0.8915, 'Case 3': 0.0095 / 0.1085 };
  for (const [name, probability] of Object.entries(expected)) {
    await marginals.getByRole('combobox', { name: 'Case shown' }).click();
    await page.getByRole('option', { name }).click();
    const copy = marginals.getByRole('button', { name: 'Copy marginals' });
    // Nine digits demand a difference below 5e-10, which the rounded figures on the page could not
    // show.
    expect(figures(await copied(application, copy)).True).toBeCloseTo(probability, 9);
  }
  // The loop ends with Case 3 shown, and 0.0095 / 0.1085 = 0.0876 reads as 8.8%.
  await card(application, 'Disease').getByText('8.8%').waitFor();
});

/**
 * The role marks a node as the output or input of its network, which is what the link between the
 * two networks joins.
 */
const simulated = (id: string, expression: string, role = {}) => ({
  id,
  name: id,
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: [expression] },
    ...role,
  },
});

test('continuous nodes are calculated through a chain of expressions and on into a linked network', async () => {
  const { page, documents } = application;
  const model = {
    networks: [
      {
        id: 'costs',
        name: 'Costs',
        nodes: [
          simulated('days', 'Uniform(0, 10)'),
          simulated('rate', 'Normal(100, 25)'),
          simulated('cost', 'days * rate', { output: true }),
        ],
        links: ['days', 'rate'].map((parent) => ({ parent, child: 'cost' })),
      },
      {
        id: 'budget',
        name: 'Budget',
        nodes: [simulated('spent', 'Normal(0, 1)', { input: true }), simulated('total', 'spent + 200')],
        links: [{ parent: 'spent', child: 'total' }],
      },
    ],
    links: [{ sourceNetwork: 'costs', sourceNode: 'cost', targetNetwork: 'budget', targetNode: 'spent' }],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  };
  const path = join(documents, 'Costs.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await dropFile(application, path);
  // The question appears because the model of the test before was never saved.
  await press(application, 'Discard & open');
  await titleShows(application, 'Costs.cmpx');
  await calculate(application);
  await press(application, 'Expand all');

  // The pattern is case-sensitive and tied to the beginning, so 'cost' does not match an item that
  // starts with 'Costs', the name of the network.
  const statisticsOf = async (node: string) => {
    await page.getByRole('treeitem', { name: new RegExp(`^${node}`) }).click();
    const statistics = await section(application, 'Statistics');
    const copy = statistics.getByRole('button', { name: /^Copy/ });
    const table = figures(await copied(application, copy));
    // What stands there is what was copied.
    await statistics
      .getByText(String(Number(table.Mean.toPrecision(5))))
      .first()
      .waitFor();
    return table;
  };
  const cost = await statisticsOf('cost');
  // Of independent factors: E(XY) = E(X)E(Y), and likewise for the squares.
  expect(cost.Mean / 500).toBeCloseTo(1, 1);
  // The second parameter of Normal is a variance here: E(Y²) = 100² + 25 = 10 025, and E(X²) = 100
  // / 3 for the uniform factor. The deviation is then about 290. One digit allows the ratio to be
  // off by less than 0.05, room for the noise of simulation.
  expect(cost['Std dev'] / Math.sqrt((100 / 3) * 10_025 - 500 ** 2)).toBeCloseTo(1, 1);
  const total = await statisticsOf('total');
  // Minus one digit means within 5. The difference is taken from the mean just calculated, not
  // from 500, so it tests that the result of 'cost' replaced the Normal(0, 1) of 'spent'.
  expect(total.Mean - cost.Mean).toBeCloseTo(200, -1);
});
