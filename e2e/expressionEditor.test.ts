import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApplication } from './application';
import { dropFile, press, titleShows } from './workbenchPage';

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
  await titleShows(application, 'Harbour.cmpx\n•');
  const unset = table.getByText('Not stored yet');
  await expect.poll(() => unset.count()).toBe(0);

  await page.keyboard.press('Control+z');
  await unset.waitFor();
  await press(application, 'Redo');
  await unset.waitFor({ state: 'detached' });
  await page.keyboard.press('Control+z');
  await unset.waitFor();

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
