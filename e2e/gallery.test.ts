/*
 * Creates a ready-made dynamic network by keyboard, then adds a second one defined by its matrices
 * to the same model. Both are calculated, and the final list of networks shows that the second
 * joined the first and did not replace it.
 */
import { expect, test } from 'vitest';
import { startApplication } from './application';
import { card, engineIsReady, networksAre, press } from './workbenchPage';

test('a model starts from a ready dynamic network, and one written as its matrices joins it', async () => {
  const application = await startApplication();
  const { page } = application;
  await engineIsReady(application);
  // Several buttons bear this name once a network is open; the last one is meant.
  const calculate = () => page.getByRole('button', { name: 'Calculate', exact: true }).last().click();
  const search = page.getByRole('searchbox', { name: 'Search network types' });

  await press(application, 'New model');
  await search.fill('custom intervention');
  await search.press('ArrowDown');
  await search.press('ArrowDown');
  await search.press('Enter');
  await networksAre(application, ['A level with an input, A_level_with_an_input']);
  await calculate();
  await page.getByRole('button', { name: 'Over time', exact: true }).waitFor();

  await press(application, 'Add network');
  await page.getByRole('tab', { name: 'Time series (24)' }).click();
  await page.getByRole('button', { name: /from its matrices/ }).click();
  const dialog = page.getByRole('dialog', { name: 'Your own model from its matrices' });
  const create = dialog.getByRole('button', { name: 'Create the dynamic network' });
  await dialog.getByRole('radio', { name: 'Example data simulated from the model' }).click();
  const cell = dialog.getByLabel('Q: the covariance of the states’ noise each step: Level, Level');
  // The closing bracket has no partner, so the dialog has to name it and refuse to create the
  // network.
  await cell.fill('ql * dt)');
  await dialog.getByText('“)” is out of place').waitFor();
  expect(await create.isDisabled()).toBe(true);
  // Letter by letter the formula is wrong for a moment, and the field keeps the keyboard.
  await cell.press('ControlOrMeta+a');
  // Typed without choosing the field again: the full text can only arrive if the focus survives
  // the invalid stages.
  await page.keyboard.type('ql * dt');
  expect(await cell.inputValue()).toBe('ql * dt');
  await dialog.getByLabel('Series 1').fill('Sales');
  await create.click();
  await calculate();
  // The series named in the dialog has become a node of that name.
  await card(application, 'Sales').getByText('◆').waitFor();
  await networksAre(application, ['A level with an input, A_level_with_an_input', 'Own model, Own_model']);
});
