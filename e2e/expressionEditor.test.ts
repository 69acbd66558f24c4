/*
 * Opens small models written as JSON and edits their formulas in the probability table, checking
 * what is stored, what is shown and what undo takes back. Each test starts its own application,
 * drops a file built from `simulated` and `model` on it, and waits for the title before touching a
 * node. The later tests keep the network's id and name and replace its nodes and links.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApplication } from './application';
import { card, dropFile, press, section, titleShows } from './workbenchPage';

/**
 * Without expressions the list is empty, which is how 'cost' comes to have a table that is not
 * stored yet.
 */
const simulated = (id: string, ...expressions: string[]) => ({
  id,
  name: id,
  configuration: { type: 'ContinuousInterval', simulated: true, table: { type: 'Expression', expressions } },
});
const model = {
  networks: [
    {
      id: 'harbour',
      name: 'Harbour',
      nodes: [simulated('delay', 'Uniform(0, 10)'), simulated('cost')],
      links: [{ parent: 'delay', child: 'cost' }],
    },
  ],
  links: [],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
};

test('an empty expression is filled once; undo takes that back for good, and a typed parameter is calculated', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Harbour.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await dropFile(application, path);
  await titleShows(application, 'Harbour.cmpx');

  await page.locator('.react-flow__node').getByText('cost', { exact: true }).click();
  const table = page.getByRole('region', { name: 'Probability table' });
  await table.getByRole('button', { name: 'Expand' }).click();
  // The mark shows that expanding the table alone has changed the model: the empty expression was
  // filled in.
  await titleShows(application, 'Harbour.cmpx\n•');
  const unset = table.getByText('Not stored yet');
  await expect.poll(() => unset.count()).toBe(0);

  // The table stays open during undo, redo and undo. If the filling ran whenever an empty
  // expression is shown, the text waited for here would vanish again and the change could not be
  // taken back.
  await page.keyboard.press('Control+z');
  await unset.waitFor();
  await press(application, 'Redo');
  await unset.waitFor({ state: 'detached' });
  await page.keyboard.press('Control+z');
  await unset.waitFor();

  // The field holds a formula over the parent. With 'delay' uniform from 0 to 10 its mean is 5, so
  // the card should show 100 * 5 = 500.
  await table.getByLabel('Mean').fill('100 * delay');
  await page.keyboard.press('Tab');
  await unset.waitFor({ state: 'detached' });
  await press(application, 'Calculate');
  await page.locator('footer').getByText('Calc (DD):').waitFor();
  await page
    .locator('.react-flow__node')
    .filter({ hasText: 'cost' })
    .getByText('500', { exact: true })
    .waitFor();
});

test('a comparison typed letter by letter keeps its field while it is half a formula, and is one step back', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Rules.cmpx');
  const late = { id: 'late', name: 'late', configuration: { type: 'Labelled', states: ['No', 'Yes'] } };
  const nodes = [simulated('delay', 'Uniform(0, 10)'), late];
  const network = { ...model.networks[0], nodes, links: [{ parent: 'delay', child: 'late' }] };
  writeFileSync(path, JSON.stringify({ ...model, networks: [network] }));
  await dropFile(application, path);
  await titleShows(application, 'Rules.cmpx');

  await card(application, 'late').click();
  const table = await section(application, 'Probability table');
  await table.getByRole('button', { name: 'Add rule' }).click();
  await table.getByPlaceholder('value / expression').click();
  // From here on the keys go to whatever has the focus, not to a located field. If the field were
  // rebuilt while the formula is incomplete, the letters after 'max(4, ' would be lost.
  await page.keyboard.press('Control+a');
  await page.keyboard.type('max(4, ');
  await table.getByText('Not applied').waitFor();
  await page.keyboard.type('5)');
  // The applied rule contains both halves of the typing, so the unfinished text was kept and
  // completed, not replaced.
  await table.getByText('Comparative(if((delay < max(4, 5)), "No", "No"))').waitFor();
  await press(application, 'Undo');
  // The text searched for is the beginning that 'max(4, 5)' shares with its shorter stages, so a
  // leftover of one letter's step would be found as well. One undo has to remove them all.
  await expect.poll(() => table.getByText('(delay < m').count()).toBe(0);
});

test('going to a problem in one of several formulas leaves them all, and none takes their place when their parent goes', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Parts.cmpx');
  const late = { id: 'late', name: 'late', configuration: { type: 'Labelled', states: ['No', 'Yes'] } };
  const cost = simulated('cost', 'Normal(1, 1)', 'Normal(900, 1)');
  // Turns the single expression into one per state of 'late': the two formulas stay and belong to
  // 'No' and 'Yes'. Their means, 1 and 900, make them easy to tell apart.
  Object.assign(cost.configuration.table, { type: 'Partitioned', partitions: ['late'] });
  const network = { ...model.networks[0], nodes: [late, cost], links: [{ parent: 'late', child: 'cost' }] };
  writeFileSync(path, JSON.stringify({ ...model, networks: [network] }));
  await dropFile(application, path);
  await titleShows(application, 'Parts.cmpx');

  await card(application, 'cost').click();
  const table = await section(application, 'Probability table');
  // The last field is that of the second formula. The open bracket makes the text invalid, so it
  // becomes a problem and is not stored.
  await table.getByLabel('Mean').last().fill('(800');
  await page.keyboard.press('Tab');
  await page.getByRole('tab', { name: /Problems/ }).click();
  await page.getByText('“(800” is not in the formula yet').click();
  const opened = page.getByRole('dialog', { name: 'Probability table' });
  // Both must hold at once: the stored formula is still 900, and the field keeps the rejected text
  // for the user to mend.
  await opened.getByText('Normal(900, 1)').waitFor();
  expect(await opened.getByLabel('Mean').last().inputValue()).toBe('(800');

  // Without its parent the table has no partitions to keep two formulas for. After the rebuild
  // neither of them may be chosen silently; the node has to say that it has no expression.
  await card(application, 'late').click();
  await page.keyboard.press('Delete');
  await page.getByRole('button', { name: 'Rebuild partitioned table' }).first().click();
  await card(application, 'cost').click();
  await opened.getByText('Not stored yet').waitFor();
  await page.getByText('No expression defined for this node.').waitFor();
});
