/*
 * Follows one learned network from its analysis through the checks against its data and the
 * comparison with other forms to the export into a model. The steps build on each other, since
 * checks, comparison and export all need the analysis made at the start. There is no expect: a
 * text or card that does not appear makes its wait fail, and the test with it.
 */
import { test } from 'vitest';
import { startApplication } from './application';
import { card, engineIsReady, press } from './workbenchPage';

test('what was learned is checked against its data, compared with other forms, and taken into a network', async () => {
  const application = await startApplication();
  const { page } = application;
  await engineIsReady(application);
  await press(application, 'New model');
  await page.getByRole('searchbox', { name: 'Search network types' }).fill('probability of success');
  await page.getByRole('button', { name: /^Probability of success/ }).click();
  await page
    .getByRole('dialog', { name: /Probability of success/ })
    .getByLabel('Network name')
    .fill('Pumps');
  await press(application, 'Analyse');

  // The frame has a button of the same name.
  const calculate = () => page.getByRole('button', { name: 'Calculate', exact: true }).last().click();
  await page.getByRole('tab', { name: 'Checks' }).click();
  await page.getByText('Network Pumps').waitFor();
  // The checks are not computed when the tab opens; they have to be started here, as does the
  // comparison further down.
  await calculate();
  await page.getByText('Does the network describe its data?').waitFor();

  await page.getByRole('tab', { name: 'Compare' }).click();
  await press(application, 'Compare with');
  await page.getByText('Networks compared').waitFor();
  await calculate();
  await page.getByText(/^The data do not tell “Pooled”/).waitFor();

  await page.getByRole('button', { name: 'Analyses', exact: true }).last().click();
  // Back in the list of analyses, the entry is found by how its name begins, and the first match
  // is taken.
  await page
    .getByRole('button', { name: /^Pumps/ })
    .first()
    .click();
  await page.getByRole('tab', { name: 'Network', exact: true }).click();
  await press(application, 'Add to my model');
  const dialog = page.getByRole('dialog', { name: 'Add to my model' });
  await dialog.getByText(/^Maximum likelihood/).waitFor();
  await dialog.getByRole('button', { name: 'Add the fitted model' }).click();
  await page.getByText('Fitted model exported as “Pumps: fitted”').waitFor();
  // The message alone would not prove the export, so the test also waits for a card of the fitted
  // network on the canvas.
  await card(application, 'Successes').first().waitFor();
});
