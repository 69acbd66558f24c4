/*
 * Calculates a small model in the real application, then changes it without saving, kills the host
 * and starts it again on the same data folder. The change must come back from the stored snapshot,
 * not from the file, which still has one case.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApplication } from './application';
import { asks, dropFile, press, titleShows } from './workbenchPage';

/**
 * Takes the probability of Yes for each state of the parent and fills the No row with the rest:
 * [0.1, 0.9] becomes [[0.9, 0.1], [0.1, 0.9]].
 */
const yesNo = (id: string, yes: number[]) => ({
  id,
  name: id,
  configuration: {
    type: 'Boolean',
    states: ['No', 'Yes'],
    table: { type: 'Manual', probabilities: [yes.map((p) => 1 - p), yes] },
  },
});
const model = {
  networks: [
    {
      id: 'weather',
      name: 'Weather',
      nodes: [yesNo('rain', [0.2]), yesNo('wet', [0.1, 0.9])],
      links: [{ parent: 'rain', child: 'wet' }],
    },
  ],
  links: [],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  settings: { engine: 'dd' },
};

test('a model is calculated, and what was changed before a crash comes back', async () => {
  const application = await startApplication();
  const path = join(application.documents, 'Weather.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await dropFile(application, path);
  await titleShows(application, 'Weather.cmpx');
  await press(application, 'Calculate');
  const { page } = application;
  await page.locator('footer').getByText('Calc (DD):').waitFor();
  // Wet is Yes with 0.8 × 0.1 + 0.2 × 0.9 = 0.26.
  await page.getByText('26.0%').waitFor();

  await press(application, 'Cases: Case 1');
  await press(application, 'Add case');
  await page.locator('footer').getByText('Case: Case 2').waitFor();
  await titleShows(application, 'Weather.cmpx\n•');
  // The kill gives the host no time to save, so the snapshot must be stored before it.
  await expect.poll(() => keptSnapshots(page), { timeout: 10_000 }).toBe(1);
  await application.kill();

  const next = await application.startAgain();
  await asks(next, 'Unsaved changes to “Weather.cmpx”');
  await press(next, 'Restore');
  await titleShows(next, 'Weather.cmpx\n•');
  await press(next, 'Cases: Case 1');
  await next.page.getByRole('button', { name: 'Case 2', exact: true }).waitFor();
});

/**
 * Runs inside the page, where the desktop's store can be reached, and counts the entries under
 * recovery/.
 */
const keptSnapshots = (page: { evaluate(read: () => Promise<number>): Promise<number> }) =>
  page.evaluate(async () => (await window.desktop!.storeList('recovery/')).length);
