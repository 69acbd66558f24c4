/*
 * Opens a model whose networks, nodes and cases are called "constructor", "toString" and
 * "__proto__", words that a plain JavaScript object already answers to when used as a key. A
 * lookup by such a name could find an inherited member in place of the model's own entry. The
 * model is calculated, and its networks and cases are then visited by name.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApplication } from './application';
import { calculate, card, dropFile, engineIsReady, press, titleShows } from './workbenchPage';

const words = ['constructor', 'toString', '__proto__'];
const yesNo = (id: string) => ({
  id,
  name: id,
  configuration: {
    type: 'Boolean',
    states: ['False', 'True'],
    table: { type: 'Manual', probabilities: [[0.7], [0.3]] },
  },
});
/**
 * The words serve as ids of networks, nodes and cases at once, and every network also has a node
 * "valueOf".
 */
const model = {
  id: 'words',
  networks: words.map((id) => ({ id, name: id, nodes: [yesNo('valueOf'), yesNo(id)], links: [] })),
  links: [],
  dataSets: words.map((id) => ({ id, observations: [], results: [] })),
};

test('networks, nodes and cases may be called by words that every object knows', async () => {
  const application = await startApplication();
  const { page, documents } = application;
  const path = join(documents, 'Words.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await engineIsReady(application);
  await dropFile(application, path);
  await titleShows(application, 'Words.cmpx');
  await calculate(application);
  for (const word of words) {
    await page.getByRole('treeitem', { name: word }).first().dblclick();
    // The 30 is the 0.3 of the state True, so the result was found under this network's name.
    await card(application, 'valueOf').getByText('30').first().waitFor();
  }
  await card(application, '__proto__').click();
  await page.getByRole('region', { name: 'Probability table' }).waitFor();
  await press(application, 'Cases: constructor');
  await page.getByRole('list', { name: 'Cases' }).getByText('__proto__').click();
  await card(application, '__proto__').getByText('30').first().waitFor();
  expect(await page.getByText('Something went wrong').count()).toBe(0);
});
