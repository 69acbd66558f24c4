import { expect, test } from 'vitest';
import { startApplication } from './application';
import { engineIsReady, press } from './workbenchPage';

test('a series of the library is learned and forecast', async () => {
  const application = await startApplication();
  const { page } = application;
  await engineIsReady(application);
  await page.getByRole('button', { name: /^Model and Data Library/ }).click();
  await page.getByRole('searchbox', { name: 'Search the library' }).fill('water demand');
  await press(application, 'Water demand of a small town');
  await press(application, 'Local linear trend');
  await press(application, 'Analyse');
  await page.getByRole('tab', { name: 'Forecast' }).click();
  await page.getByRole('img', { name: 'Fan chart: smoothed level' }).waitFor();

  await press(application, 'above');
  await page.getByLabel('The value').fill('1');
  await press(application, 'Compute');
  await page.getByText('P(above 1) by this step').waitFor();
  const chances = page.getByRole('row').filter({ hasText: ' to ' }).first().getByRole('cell');
  expect(await chances.last().innerText()).toBe('1');
  await press(application, 'One step ahead');
  await page.getByRole('img', { name: 'Fan chart: one-step forecast' }).waitFor();
});
