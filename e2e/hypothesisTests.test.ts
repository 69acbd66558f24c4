/*
 * Opens an example model, runs the analysis stored in it and then asks it a further question. It
 * follows the results through three stages: calculated, outdated by the new question, and
 * calculated again.
 */
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { startApplication } from './application';
import { dropFile, engineIsReady, press, titleShows } from './workbenchPage';

const EXAMPLE = 'Two water companies.cmpx';

test('a test tells which group is larger, and answers a further question', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, EXAMPLE);
  // The example is copied first, so the test works on a file of its own and leaves the library's
  // as it is.
  copyFileSync(join(import.meta.dirname, '../library/examples/cholera', EXAMPLE), path);
  await engineIsReady(application);
  await dropFile(application, path);
  await titleShows(application, EXAMPLE);
  await press(application, 'Analyses');
  await page
    .getByRole('button', { name: /^Did the water matter/ })
    .first()
    .click();
  // The first button of the name is that of the workbench.
  const run = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  await page.getByText('Credible level').waitFor();
  await run('Calculate');
  await page.getByText('is the largest with more than 99% probability: 3.15').waitFor();

  await press(application, 'Ask whether a parameter is above or below a value');
  await page.getByLabel('Value', { exact: true }).fill('3');
  // The earlier results stay on view but are marked as belonging to another question until the
  // next run.
  await page.getByText('The results below answer another question').waitFor();
  // The button has changed its name, because there are results already.
  await run('Recalculate');
  // The value typed above has reached the question: it is now asked against 3.
  await page.getByText('P(Southwark and Vauxhall > 3)').waitFor();
});
