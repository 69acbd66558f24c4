/*
 * Compares networks by how well they explain the observations of one case, although they share no
 * ids and do not all have the same nodes. The model is written to disk, opened, and compared twice
 * with different networks ticked. The expected percentages follow from the probabilities given
 * here, so a change to a table, an observation or a range changes them too.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { startApplication } from './application';
import { dropFile, engineIsReady, titleShows } from './workbenchPage';

/**
 * One row for each state and a single column, as the node has no parents: 0.2 gives No 0.8 and Yes
 * 0.2.
 */
const isWet = (id: string, name: string, probability: number) => ({
  id,
  name,
  configuration: {
    type: 'Boolean',
    states: ['No', 'Yes'],
    table: { type: 'Manual', probabilities: [[1 - probability], [probability]] },
  },
});
/**
 * The 4 counts as a variance. With a standard deviation of 2 the density at 12 is about 0.121,
 * which the first expected percentage needs.
 */
const level = {
  id: 'level',
  name: 'Level',
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: ['Normal(10, 4)'] },
  },
};
const found = (network: string, node: string, value: string | number) => ({
  network,
  node,
  entries: [{ value }],
});
/**
 * "Wet road" and "wet road" differ in id and in case but are compared as one thing. Drought gives
 * it probability 0, so the observed Yes is impossible there.
 */
const model = {
  id: 'wet',
  networks: [
    { id: 'burst', name: 'Burst main', nodes: [isWet('road', 'Wet road', 0.8), level], links: [] },
    { id: 'rain', name: 'Rain', nodes: [isWet('street', 'wet road', 0.2)], links: [] },
    { id: 'drought', name: 'Drought', nodes: [isWet('road', 'Wet road', 0)], links: [] },
    { id: 'other', name: 'Elsewhere', nodes: [isWet('roof', 'Roof leaks', 0.5)], links: [] },
  ],
  links: [],
  dataSets: [
    {
      id: 'Today',
      observations: [
        found('burst', 'road', 'Yes'),
        found('rain', 'street', 'Yes'),
        found('drought', 'road', 'Yes'),
        found('burst', 'level', 12),
      ],
      results: [],
    },
  ],
  settings: { engine: 'particle', particle: { count: 2000, seed: 7 } },
};

test('networks that were built apart are compared by what they say of one case', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Wet.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await engineIsReady(application);
  await dropFile(application, path);
  await titleShows(application, 'Wet.cmpx');

  await page.getByRole('button', { name: 'Analyses', exact: true }).click();
  await page.getByRole('button', { name: 'New analysis' }).click();
  await page.getByRole('menuitem', { name: 'Model comparison' }).click();
  await page.getByText('Give a range for each value a network ignores (“Level”).').waitFor();
  // A network without Level spreads it evenly over the range given, so 0 to 20 contributes a
  // density of 1 / 20.
  for (const network of ['Rain', 'Drought'])
    for (const [end, value] of [
      ['from', '0'],
      ['to', '20'],
    ])
      await page.getByRole('textbox', { name: `“Level” in ${network}, ${end}` }).fill(value);
  const run = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  // Burst main gets 0.8 × 0.121 = 0.0968 and Rain 0.2 / 20 = 0.01. With equal weight beforehand
  // that is 0.0968 / 0.1068, or 91%.
  await run('Calculate');
  // 0.8 times the density of 12, against 0.2 / 20.
  await page.getByText('with a probability of 91%.').waitFor();
  await page.getByRole('cell', { name: 'cannot explain the observations' }).waitFor();

  // One that says nothing of it can be compared as well.
  await page.getByRole('checkbox', { name: 'Drought' }).uncheck();
  await page.getByRole('checkbox', { name: 'Elsewhere' }).check();
  await page.getByRole('button', { name: /^Observations/ }).click();
  for (const [end, value] of [
    ['from', '0'],
    ['to', '20'],
  ])
    await page.getByRole('textbox', { name: `“Level” in Elsewhere, ${end}` }).fill(value);
  await page.getByText('The result is that of other choices — Recalculate to update it.').waitFor();
  // The sum is now 0.0968 + 0.01 + 0.025 = 0.1318, of which Burst main has 73%.
  await run('Recalculate');
  // 0.5 / 20 more on the other side.
  await page.getByText('with a probability of 73%.').waitFor();
});
