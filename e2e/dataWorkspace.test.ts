import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import { dropFile, press, titleShows } from './workbenchPage';

const node = (id: string, type: string, states: string[]) => ({
  ...{ id, name: id },
  configuration: {
    type,
    states,
    table: { type: 'Manual', probabilities: states.map(() => [1 / states.length]) },
  },
});
const model = {
  networks: [
    {
      ...{ id: 'port', name: 'Port', links: [] },
      nodes: [
        node('wind', 'Labelled', ['Calm', 'Storm']),
        node('waves', 'ContinuousInterval', ['0 - 5', '5 - 10']),
      ],
    },
  ],
  dataSets: ['Calm day', 'Rough day', 'Next week'].map((id) => ({ id, observations: [], results: [] })),
};

async function openModel(application: Application) {
  const path = join(application.documents, 'Port.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await dropFile(application, path);
  await titleShows(application, 'Port.cmpx');
  await press(application, 'Data');
}

test('observations are entered in the grid, and a block of them goes to other cases by the clipboard', async () => {
  const application = await startApplication();
  const { page } = application;
  await openModel(application);
  // A line for each case: the first number is the node, the second the case.
  const cell = (node: number, each: number) => page.locator(`[data-cell="${node},${each}"]`);
  await cell(0, 0).getByText('—').hover();
  await cell(0, 0).getByRole('combobox').click();
  await page.getByRole('option', { name: 'Storm' }).click();
  await cell(1, 0).getByText('—').hover();
  await cell(1, 0).getByRole('textbox').fill('2..4');
  await page.keyboard.press('Enter');

  // By keyboard from cell to cell, and typing into one.
  await page.getByRole('grid', { name: 'Cases' }).focus();
  for (const key of ['ArrowDown', 'ArrowDown', 'ArrowRight', '7', 'Enter']) await page.keyboard.press(key);
  await cell(1, 1).getByText('7', { exact: true }).waitFor();

  const [from, to] = [(await cell(0, 0).boundingBox())!, (await cell(1, 0).boundingBox())!];
  await page.mouse.move(from.x + 20, from.y + 10);
  await page.mouse.down();
  await page.mouse.move(to.x + 20, to.y + 10, { steps: 4 });
  await page.mouse.up();
  await page.getByText('2 × 1 selected').waitFor();
  await page.keyboard.press('Control+c');
  await page.getByText('Copied 2 × 1 (with names)').waitFor();
  await page.getByRole('rowheader', { name: 'Next week' }).click();
  await page.keyboard.press('Control+v');
  await page.getByText('Pasted: 2 set · 0 cleared').waitFor();
  await expect.poll(() => cell(0, 2).innerText()).toBe('Storm');
  await expect.poll(() => cell(1, 2).innerText()).toBe('2..4');
});

test('a linked data file is read again when the model opens, and stays out of the model file', async () => {
  const application = await startApplication();
  const { page, dialogs, documents } = application;
  const data = join(documents, 'tides.csv');
  writeFileSync(data, 'hour,height\n0,1.5\n6,4.25\n');
  await openModel(application);
  await page.getByRole('tab', { name: 'Data sets' }).click();
  await press(application, 'Link to file');
  await dialogs.click('tides.csv', 2);
  await page.getByLabel('Row 2, height').waitFor();
  expect(await page.getByLabel('Row 2, height').getAttribute('readonly')).not.toBeNull();
  await page.keyboard.press('Control+s');
  await titleShows(application, /Port\.cmpx(?!\n•)/);
  const saved = readFileSync(join(documents, 'Port.cmpx'), 'utf8');
  expect(saved).toContain('"tides.csv"');
  expect(saved).not.toContain('4.25');

  writeFileSync(data, 'hour,height\n0,1.5\n6,4.5\n');
  await dropFile(application, join(documents, 'Port.cmpx'));
  await press(application, 'Data');
  await page.getByRole('tab', { name: 'Data sets' }).click();
  await expect.poll(() => page.getByLabel('Row 2, height').inputValue()).toBe('4.5');
});

test('a data file begins a model of its own, and its rows can move to a compact file', async () => {
  const application = await startApplication();
  const { page, dialogs, documents } = application;
  writeFileSync(join(documents, 'tides.csv'), 'hour,height\n0,1.5\n6,4.25\n');
  await press(application, 'Open data file');
  await dialogs.click('tides.csv', 2);
  await page.getByText('Opened 2 rows of 2 columns').waitFor();
  await page.getByRole('dialog', { name: 'New data analysis' }).press('Escape');
  await press(application, 'Save data to file…');
  await page.getByRole('menuitem', { name: /Parquet/ }).click();
  await dialogs.texts('Save');
  await page.keyboard.press('Enter');
  await page.getByText(/tides\.parquet \(Parquet\)/).waitFor();
  await press(application, 'Reload');
  await page.getByRole('button', { name: 'Reload' }).waitFor();
  expect(await page.getByLabel('Row 2, height').inputValue()).toBe('4.25');
});
