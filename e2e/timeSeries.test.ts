/*
 * Takes two time series through the application, from the choice of data to the learned result.
 * The first comes from the library and is followed to its forecast, with the chance of passing a
 * threshold. The second is pasted as a table in which a law lowers a count, and the test waits for
 * the effect of that law. Between pasting and analysing, it makes sure that the page has come to
 * rest.
 */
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
  // The demand lies so far above 1 that the chance of exceeding it shows as a plain 1, which the
  // last cell must read.
  await page.getByLabel('The value').fill('1');
  await press(application, 'Compute');
  await page.getByText('P(above 1) by this step').waitFor();
  const chances = page.getByRole('row').filter({ hasText: ' to ' }).first().getByRole('cell');
  expect(await chances.last().innerText()).toBe('1');
  await press(application, 'One step ahead');
  await page.getByRole('img', { name: 'Fan chart: one-step forecast' }).waitFor();
});

test('own data take the place of the example, and what a regressor does is learned', async () => {
  const application = await startApplication();
  const { page } = application;
  await engineIsReady(application);
  await press(application, 'New model');
  await page.getByRole('tab', { name: /^Time series/ }).click();
  await page.getByRole('dialog').getByText('Count series').first().click();
  // Sixty months are observed. Month 31 (i = 30) has 20 accidents without the law; month 32 has 8
  // + 1 = 9 with it, so the level falls by 12.
  const rows = Array.from({ length: 60 }, (_, i) => [i + 1, (i > 30 ? 8 : 20) + (i % 5), Number(i > 30)]);
  // Five months to come have no count but do have the regressor: 60 + 5 = 65 rows, with the header
  // not counted.
  const later = Array.from({ length: 5 }, (_, i) => [61 + i, '', 1]);
  const text = [['month', 'accidents', 'law'], ...rows, ...later].map((row) => row.join('\t')).join('\n');
  // Puts the text in place of what the page reads from the clipboard, so the test does not depend
  // on the real one. It must be done before "Paste table".
  await page.evaluate((copied) => {
    navigator.clipboard.readText = async () => copied;
  }, text);
  await press(application, 'Edit the rows');
  await press(application, 'Paste table');
  await page.getByText('65 rows × 3 columns').first().waitFor();

  // Forms that tell each other of every change would go on for ever.
  const session = await page.context().newCDPSession(page);
  // The metrics are collected only after this call.
  await session.send('Performance.enable');
  // Seconds of script run so far; the figure only adds up, so a single reading says little.
  const worked = async () => {
    const { metrics } = await session.send('Performance.getMetrics');
    return metrics.find(({ name }) => name === 'ScriptDuration')!.value;
  };
  // The difference of two readings is the script time spent within the half second between them.
  const inHalfASecond = async () => {
    const before = await worked();
    await page.waitForTimeout(500);
    return (await worked()) - before;
  };
  // Less than 0.1 s of script in 0.5 s counts as rest. Polling allows for the work that the pasted
  // table itself causes.
  await expect.poll(inHalfASecond, { timeout: 10_000 }).toBeLessThan(0.1);

  await page.getByRole('combobox', { name: 'counts' }).click();
  await page.getByRole('option', { name: 'accidents' }).click();
  await page.getByRole('checkbox', { name: 'law' }).check();
  await press(application, 'Analyse');
  await page.getByRole('cell', { name: 'Effect of law' }).first().waitFor();
});
