import { expect, test } from 'vitest';
import { startApplication } from './application';
import { card, engineIsReady, press } from './workbenchPage';

test('a probability is learned from data, and learned anew when its data change', async () => {
  const application = await startApplication();
  const { page } = application;
  await engineIsReady(application);
  const cell = (name: string) => page.getByRole('textbox', { name, exact: true });
  const readsMean = (name: string, text: string) => card(application, name).getByText(text).waitFor();

  await press(application, 'New model');
  await page.getByRole('searchbox', { name: 'Search network types' }).fill('probability of success');
  await page.getByRole('button', { name: /^Probability of success/ }).click();
  const dialog = page.getByRole('dialog', { name: /Probability of success/ });
  await dialog.getByLabel('Network name').fill('Pumps');
  await cell('Row 1, successes (x)').fill('21');
  await press(application, 'Analyse');
  await dialog.getByText('Group A: successes (21) cannot exceed trials (20).').waitFor();
  await cell('Row 1, successes (x)').fill('12');
  await press(application, 'Analyse');
  // It is calculated as soon as it shows.
  await readsMean('p', 'exact');

  // The frame has buttons of the same names.
  const pressOnPage = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  await pressOnPage('Settings');
  await dialog.getByRole('button', { name: 'Per-group p' }).click();
  await dialog.getByRole('button', { name: 'Learn from data' }).click();
  await dialog.getByRole('button', { name: 'Mean & spread (μ, s)' }).click();
  await press(application, 'Analyse again');
  await card(application, 'Population mean (μ)').waitFor();
  expect(await dialog.count()).toBe(0);

  await pressOnPage('Analyses');
  await page.getByRole('tab', { name: /^Data sets/ }).click();
  await cell('Row 1, successes (x)').fill('3');
  await press(application, 'Save');
  await page.getByText('Saved. Updated the analysis: Pumps - calculate it to see the new results.').waitFor();
});
