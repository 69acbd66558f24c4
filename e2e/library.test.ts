/*
 * Covers the library from both ends: an example is searched, opened and calculated, then the open
 * model is stored on the user's own shelf, changed, updated and removed. Both tests share one
 * application, and the second stores the model that the first left open, so they must run in this
 * order. The second test looks at the folder on disk as well as at the page.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import { addNode, asks, calculate, card, press, titleShows } from './workbenchPage';

let application: Application;
beforeAll(async () => {
  application = await startApplication();
});

/**
 * A string has to match the whole name, while a pattern may match a part, for buttons whose text
 * goes on after the title.
 */
const button = (name: string | RegExp) =>
  application.page.getByRole('button', typeof name === 'string' ? { name, exact: true } : { name });

test('an example is found from the start screen, opened and calculated', async () => {
  const { page } = application;
  await button(/^Model and Data Library/).click();
  await page.getByRole('searchbox', { name: 'Search the library' }).fill('bearing alarm');
  await page.getByText('Searching every shelf: 1 found.').waitFor();
  await button('A first diagnosis').press('Enter');
  await page.getByRole('heading', { name: 'What to look at' }).waitFor();
  await press(application, 'Open');
  await titleShows(application, 'First diagnosis.cmpx');
  await calculate(application);
  await card(application, 'Bearing is worn').getByText('95.0%').waitFor();
});

test('the open model is kept in My Library, opened from there, updated and removed', async () => {
  const { page, folder } = application;
  const command = async (name: string) => {
    await page.keyboard.press('Control+k');
    await page.keyboard.type(name);
    // Enter runs the entry that is highlighted, so the option must be listed before the key is
    // pressed.
    await page.getByRole('option', { name }).first().waitFor();
    await page.keyboard.press('Enter');
  };
  const shelf = join(folder, 'Zorvik vedodive', 'My Library');
  // The title given below, "Fans", is also the name of the item's folder, which holds the model as
  // model.cmpx.
  const item = (file: string) => readFileSync(join(shelf, 'Fans', file), 'utf8');
  await command('Save to My Library');
  await page.getByRole('textbox', { name: 'Title' }).fill('Fans');
  await press(application, 'Add');
  await asks(application, '"Fans" is in My Library');
  await press(application, 'OK');

  await press(application, 'Library');
  await button(/^My Library/).click();
  await button('Fans').click();
  await press(application, 'Open');
  await titleShows(application, 'model.cmpx');
  // The added node marks this version, so finding its name in the stored file shows that the
  // update was written.
  await addNode(application, 'Fan speed');
  await command('Save to My Library');
  await press(application, 'Update in My Library');
  await press(application, 'OK');
  // Exactly one folder: saving a model that was opened from the shelf updates its item instead of
  // adding a second.
  expect(readdirSync(shelf)).toEqual(['Fans']);
  expect(item('model.cmpx')).toContain('Fan speed');

  await press(application, 'Library');
  // Clears the search so that an earlier query cannot hide the item.
  await page.getByRole('searchbox', { name: 'Search the library' }).fill('');
  await button('Fans').click();
  // The key closes the dialog alone.
  await press(application, 'Edit');
  await page.getByRole('textbox', { name: 'Title' }).press('Escape');
  // This button belongs to the item's page, so it can be pressed only if Escape left that page
  // open.
  await press(application, 'Remove');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Remove' }).click();
  await page.getByText('Nothing here yet').waitFor();
  expect(existsSync(join(shelf, 'Fans'))).toBe(false);
  await page.keyboard.press('Escape');
  // Removing the item leaves the open model alone, even though it was opened from there.
  await titleShows(application, 'model.cmpx');
});
