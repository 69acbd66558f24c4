/*
 * Opens an example model from the library and follows a causal question from the canvas to a
 * recommendation: whether the effect of one node on another is identifiable, and which decision is
 * best with nothing known and in a given case. It works on a copy in the documents folder, so the
 * example itself stays as it is.
 */
import { copyFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { startApplication } from './application';
import { asks, card, dropFile, engineIsReady, press, titleShows } from './workbenchPage';

const EXAMPLE = 'Drill here.cmpx';

test('the canvas tells whether an effect is identifiable, and a policy search what is best in each case', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, EXAMPLE);
  copyFileSync(join(import.meta.dirname, '../library/examples/drill', EXAMPLE), path);
  await engineIsReady(application);
  await dropFile(application, path);
  await titleShows(application, EXAMPLE);

  await page.locator('[data-network-id="well"]').first().dblclick();
  // Clicks near the upper left corner of the card, as Playwright would otherwise take its middle.
  await card(application, 'Oil').click({ button: 'right', position: { x: 30, y: 12 } });
  await page.getByRole('menuitem', { name: 'Check identifiability of its effect on…' }).click();
  await page.getByRole('menuitem', { name: 'Profit, thousand dollars' }).click();
  // Nothing to adjust for means that the empty set is enough: no other node has to be held fixed
  // to read off the effect.
  await asks(application, 'Oil → Profit, thousand dollars: identifiable — adjust for nothing');
  await press(application, 'OK');

  await press(application, 'Analyses');
  await page
    .getByRole('button', { name: /^Drill or leave it/ })
    .first()
    .click();
  await page.getByRole('group', { name: 'Policy variables' }).waitFor();
  // The first button of the name is that of the workbench.
  await page.getByRole('button', { name: 'Calculate', exact: true }).last().click();
  await page.getByText('The recommended policy, given Nothing known, is do( Drill = True )').waitFor();
  // Only the case on display changes, and Calculate is not pressed again. The one run has to cover
  // both cases, and its advice turns from drilling to not drilling.
  await page.getByRole('combobox', { name: 'Show case' }).click();
  await page.getByRole('option', { name: 'Sounding: no structure' }).click();
  await page
    .getByText('The recommended policy, given Sounding: no structure, is do( Drill = False )')
    .waitFor();
});
