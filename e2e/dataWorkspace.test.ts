/*
 * Works through the Data page: observations of cases in a grid, and data sets that are kept in the
 * model or linked to a file. What the user enters is followed to the page, to the saved model
 * file, or to a calculated result. Linked rows have to come from their own file, so the tests
 * rewrite or withhold that file and look at what the page then shows. Every test starts an
 * application of its own and writes its files into that application's documents.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import { asks, card, dropFile, engineIsReady, press, titleShows } from './workbenchPage';

/**
 * The table is uniform, with one row for each state and one column: two states give [[0.5],
 * [0.5]].
 */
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

/**
 * Waits for the title before going to Data, so that the page shown belongs to this model. The name
 * Port.cmpx matters to the linked file test, which saves and opens the same file again.
 */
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
  // The dash stands in a cell without an observation. The pointer is moved onto it before the
  // cell's own control is used.
  await cell(0, 0).getByText('—').hover();
  await cell(0, 0).getByRole('combobox').click();
  await page.getByRole('option', { name: 'Storm' }).click();
  await cell(1, 0).getByText('—').hover();
  // Two dots enter a range in place of a single value.
  await cell(1, 0).getByRole('textbox').fill('2..4');
  await page.keyboard.press('Enter');

  // By keyboard from cell to cell, and typing into one.
  await page.getByRole('grid', { name: 'Cases' }).focus();
  // The walk ends at node 1 of case 1, so the two ArrowDown lead no further than the second case.
  // The 7 is typed straight into the cell, without opening it first.
  for (const key of ['Escape', 'ArrowDown', 'ArrowDown', 'ArrowRight', '7', 'Enter'])
    await page.keyboard.press(key);
  await cell(1, 1).getByText('7', { exact: true }).waitFor();

  // The drag runs from wind to waves in the first case, hence 2 × 1. The offsets of 20 and 10 put
  // the pointer inside the cells and not on their borders.
  const [from, to] = [(await cell(0, 0).boundingBox())!, (await cell(1, 0).boundingBox())!];
  await page.mouse.move(from.x + 20, from.y + 10);
  await page.mouse.down();
  // Moving in several steps makes the page see movement while the button is down, as with a real
  // drag.
  await page.mouse.move(to.x + 20, to.y + 10, { steps: 4 });
  await page.mouse.up();
  await page.getByText('2 × 1 selected').waitFor();
  await page.keyboard.press('Control+c');
  // The message shows that the copying is done. Pasting earlier could take whatever the clipboard
  // held before.
  await page.getByText('Copied 2 × 1 (with names)').waitFor();
  await page.getByRole('rowheader', { name: 'Next week' }).click();
  await page.keyboard.press('Control+v');
  await page.getByText('Pasted: 2 set · 0 cleared').waitFor();
  // Next week is case 2. Both kinds of observation must survive the clipboard, the state as well
  // as the range.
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
  // The rows belong to the linked file, so their fields cannot be edited here.
  expect(await page.getByLabel('Row 2, height').getAttribute('readonly')).not.toBeNull();
  await page.keyboard.press('Control+s');
  // The name must not be followed by a line with the bullet, which keeps the model file from being
  // read before the save is done.
  await titleShows(application, /Port\.cmpx(?!\n•)/);
  const saved = readFileSync(join(documents, 'Port.cmpx'), 'utf8');
  expect(saved).toContain('"tides.csv"');
  // 4.25 occurs in the linked file alone, so finding it in the model would mean that the rows had
  // been stored there. The file's name is stored, as the link needs it.
  expect(saved).not.toContain('4.25');

  // The height changes from 4.25 to 4.5 behind the application's back. As the model holds no rows,
  // 4.5 can only come from reading the file again.
  writeFileSync(data, 'hour,height\n0,1.5\n6,4.5\n');
  await dropFile(application, join(documents, 'Port.cmpx'));
  // A model opens on its networks.
  await card(application, 'wind').waitFor();
  await press(application, 'Data');
  await page.getByRole('tab', { name: 'Data sets' }).click();
  await expect.poll(() => page.getByLabel('Row 2, height').inputValue()).toBe('4.5');
});

test('what is typed into a data set is saved with the model, and one step with what is learned from it', async () => {
  const application = await startApplication();
  const { page, documents } = application;
  const path = join(documents, 'Pumps.cmpx');
  // The map ties the fields of the learning step to the columns of the table, so a change in
  // column x reaches the successes. The network starts without nodes, and having some later shows
  // that it was built.
  const map = { group: 'site', trials: 'n', successes: 'x' };
  const beta = { parameter: 'p', pooling: 'shared', priorTreatment: 'fixed', priorParam: 'ab' };
  const spec = { ...beta, alpha: 1, beta: 1, compact: true, rows: [{ group: 'A', n: 20, x: 12 }] };
  const learned = { id: 'c', kind: 'betaBinomial', network: 'pumps', group: '', spec };
  writeFileSync(
    path,
    JSON.stringify({
      networks: [{ id: 'pumps', name: 'Pumps', nodes: [], links: [], ownedBy: 'learning' }],
      dataSets: [{ id: 'Case 1', observations: [], results: [] }],
      constructs: [{ ...learned, dataTable: { id: 't', map } }],
      dataTables: [{ id: 't', name: 'Tests', columns: ['site', 'n', 'x'], rows: [['A', '20', '12']] }],
    }),
  );
  await dropFile(application, path);
  await titleShows(application, /Pumps\.cmpx/);
  await engineIsReady(application);
  await press(application, 'Data');
  await page.getByRole('tab', { name: 'Data sets' }).click();
  const successes = page.getByLabel('Row 1, x', { exact: true });
  // Reads the file anew at each call, because polling has to see the next save. It answers the
  // text of x in the first row and whether the network has nodes. The model may lie inside a
  // wrapper or be the file itself.
  const saved = () => {
    const file = JSON.parse(readFileSync(path, 'utf8'));
    const { dataTables, networks } = file.model ?? file;
    return [dataTables[0].rows[0][2], networks[0].nodes.length > 0];
  };
  // The 1 is saved, and the 4 follows without a click. The field must keep focus and text while
  // the network is built, ending at 14, though the file holds 1.
  await successes.fill('1');
  await page.keyboard.press('Control+s');
  // The network is still being built.
  await page.keyboard.type('4');
  await expect.poll(saved).toEqual(['1', true]);
  expect(await successes.inputValue()).toBe('14');
  // The 4 is not saved yet, so closing has to ask. Cancel keeps the window, and Discard then drops
  // the change as a step that undo can take back.
  await application.closeWindow();
  await asks(application, 'Close without saving?');
  await press(application, 'Cancel');
  await press(application, 'Discard');
  await page.getByText('Used by:').click();
  // Discard, the 4, the 1. A save is no step.
  for (const text of ['14', '1', '12']) {
    // The first undo brings back 14, the second takes away the 4, the third restores the 12 from
    // the beginning.
    await page.keyboard.press('Control+z');
    await expect.poll(() => successes.inputValue()).toBe(text);
  }
  await page.keyboard.press('Control+s');
  // The nodes are gone again together with the 1, without an undo of their own: the typed value
  // and what was learned from it are one step.
  await expect.poll(saved).toEqual(['12', false]);
});

test('a total over a linked file is not calculated without the file', async () => {
  const application = await startApplication();
  const { page, documents } = application;
  const data = join(documents, 'sites.csv');
  // A continuous node computed from one expression, unlike the tables that `node` makes.
  const drawn = (id: string, expression: string) => ({
    ...{ id, name: id },
    configuration: {
      ...{ type: 'ContinuousInterval', simulated: true, states: [] },
      table: { type: 'Expression', expressions: [expression], probabilities: [] },
    },
  });
  const flooded = node('flooded', 'Boolean', ['No', 'Yes']);
  // Replaces the uniform table: Yes is certain, so the expected loss does not depend on chance.
  flooded.configuration.table.probabilities = [[0], [1]];
  const nodes = [
    flooded,
    drawn('cost', 'Arithmetic(1000)'),
    drawn('loss', 'AggregateLoss("Sites", "Anzahl", flooded, "Yes", cost)'),
  ];
  const links = ['flooded', 'cost'].map((parent) => ({ parent, child: 'loss' }));
  const link = { absPath: data, format: 'csv', fingerprint: { size: 0, modified: 0, hash: '' } };
  const path = join(documents, 'Flood.cmpx');
  writeFileSync(
    path,
    JSON.stringify({
      networks: [{ id: 'flood', name: 'Flood', nodes, links }],
      dataSets: [{ id: 'Case 1', observations: [], results: [] }],
      settings: { engine: 'particle' },
      dataTables: [{ id: 't', name: 'Sites', columns: ['Anzahl'], rows: [], link }],
    }),
  );
  await dropFile(application, path);
  await titleShows(application, 'Flood.cmpx');
  await engineIsReady(application);
  await press(application, 'Calculate');
  // The linked file has not been written at this point. The calculation must name it and its path,
  // and not count the empty rows as a total of zero.
  await page.getByText(`The file of the data set “Sites” is missing: ${data}.`).waitFor();
  // As a spreadsheet writes it where the comma divides a number from its fraction.
  writeFileSync(data, 'Anzahl;Höhe\n2;1,5\n3;0,25\n');
  // Semicolons divide the columns here. Anzahl adds up to 2 + 3 = 5, and at a cost of 1000 for
  // each the loss is 5000.
  await press(application, 'Calculate');
  await card(application, 'loss').getByText('5000').waitFor();
});

test('a data file begins a model of its own, and its rows can move to a compact file', async () => {
  const application = await startApplication();
  const { page, dialogs, documents } = application;
  writeFileSync(join(documents, 'tides.csv'), 'hour,height\n0,1.5\n6,4.25\n');
  await press(application, 'Open data file');
  await dialogs.click('tides.csv', 2);
  await page.getByText('Opened 2 rows of 2 columns').waitFor();
  // The dialog for a new analysis comes up with the opened data and has to go before the page can
  // be used.
  await page.getByRole('dialog', { name: 'New data analysis' }).press('Escape');
  await press(application, 'Save data to file…');
  await page.getByRole('menuitem', { name: /Parquet/ }).click();
  await dialogs.texts('Save');
  // Enter accepts the name that the dialog proposes, which is why the new file is called
  // tides.parquet after the one opened.
  await page.keyboard.press('Enter');
  await page.getByText(/tides\.parquet \(Parquet\)/).waitFor();
  await press(application, 'Reload');
  await page.getByRole('button', { name: 'Reload' }).waitFor();
  // After the reload this value has been through the Parquet file and back.
  expect(await page.getByLabel('Row 2, height').inputValue()).toBe('4.25');
});
