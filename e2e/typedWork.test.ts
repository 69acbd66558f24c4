/*
 * Checks that text typed anywhere in the workbench survives closing, a crash and a running
 * calculation. The tests write a small model to disk, open it and type into it; `places` lists the
 * fields with a distinct text for each, so a plain search of the saved file or of the recovery
 * copy tells which were lost. The places must be visited in their order, since an early one
 * renames a node that the next one looks for, and the last one changes to another network.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import { asks, card, dropFile, engineIsReady, press, section, titleShows } from './workbenchPage';

const node = (id: string, name: string, x: number, configuration: object, more = {}) => ({
  ...{ id, name, configuration, graphics: { graph: { position: { x, y: 80 } } } },
  ...more,
});
const expression = (text: string) => ({ type: 'Expression', expressions: [text], probabilities: [] });
const continuous = { type: 'ContinuousInterval', simulated: true, states: [] };

/** A network, one over time, and two data sets; `particles` make its calculation last. */
function harbour({ documents }: Application, particles = 300) {
  const path = join(documents, 'Harbour.cmpx');
  const states = ['None', 'Some', 'Much'];
  const table = { type: 'Manual', probabilities: [[0.2], [0.3], [0.5]] };
  const tide = node('tide', 'Tide', 80, { ...continuous, table: expression('Normal(Previous(tide), 1)') });
  // A chain of forty nodes: x0 is Normal(10, 4), and x1 is Normal(x0, 1 + abs(x0) * 0.1). The abs
  // keeps every variance at 1 or more, whatever the sign of the parent.
  const steps = Array.from({ length: 40 }, (_, i) =>
    node(`x${i}`, `x${i}`, 200 * i, {
      ...continuous,
      table: expression(i ? `Normal(x${i - 1}, 1 + abs(x${i - 1}) * 0.1)` : 'Normal(10, 4)'),
    }),
  );
  // The network in which most of the typing happens. It stands first in the model, and the tests
  // type into its nodes without choosing it.
  const quay = {
    id: 'quay',
    name: 'Quay',
    nodes: [
      node('flood', 'Flood', 80, { type: 'Labelled', states, table }),
      node('height', 'Height', 400, {
        ...{ ...continuous, variables: [{ name: 'k', value: 3 }] },
        table: expression('Normal(k, 4)'),
      }),
    ],
    links: [],
    annotations: [{ id: 'note', position: { x: 80, y: 500 }, text: 'First' }],
  };
  // After slice(1) the index lags by one: i = 0 meets x1, whose parent is steps[0]. That makes 39
  // links for 40 nodes.
  const links = steps.slice(1).map(({ id }, i) => ({ parent: steps[i].id, child: id }));
  const walk = { id: 'walk', name: 'Walk', nodes: steps, links };
  // Tide depends on its own previous value, hence the link with lag 1 from the node to itself; its
  // time table is the data table `days`.
  const sea = {
    ...{ id: 'sea', name: 'Sea', kind: 'dynamic', nodes: [tide], dbn: { tableId: 'days', horizon: 1 } },
    links: [{ parent: 'tide', child: 'tide', lag: 1 }],
  };
  const model = {
    networks: [quay, sea, walk],
    links: [],
    dataTables: [
      { id: 'log', name: 'Log', columns: ['a', 'b'], rows: [['1', '2']] },
      { id: 'days', name: 'Days', columns: ['tide'], rows: [['7']] },
    ],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
    settings: { engine: 'particle', particle: { count: particles } },
  };
  writeFileSync(path, JSON.stringify(model));
  return path;
}

/**
 * Returns once the title ends with the file name or goes on with the network, which means without
 * the mark for unsaved changes between them.
 */
async function openHarbour(application: Application, particles?: number) {
  const path = harbour(application, particles);
  await dropFile(application, path);
  await titleShows(application, /Harbour\.cmpx(\n·|$)/);
  return path;
}

/**
 * Gives back a function, so that a place can be listed now and looked up when its turn comes. The
 * lookup selects the node and opens the section, and the field is sought within that section only,
 * as labels may recur elsewhere.
 */
const inNode = (name: string, part: string, label: string) => async (application: Application) => {
  await press(application, 'Network');
  await card(application, name).click({ position: { x: 30, y: 12 } });
  return (await section(application, part)).getByLabel(label, { exact: true });
};
const command = async ({ page }: Application, name: string) => {
  await page.keyboard.press('Control+k');
  await page.getByRole('combobox', { name: 'Search commands' }).fill(name);
  await page.keyboard.press('Enter');
};

/** Where people type, and what: each text stands nowhere else. */
const places: [what: string, text: string, field: (application: Application) => Promise<Locator>][] = [
  ['the name of a node', 'Zulu node', inNode('Flood', 'Node', 'Name')],
  ['a state', 'Zulu state', inNode('Zulu node', 'States', 'State 2')],
  ['a law', '10.125', inNode('Height', 'Probability table', 'Mean')],
  ['a constant', '11.125', inNode('Height', 'Constants', 'Value of the constant')],
  ['a finding', '12.125', inNode('Height', 'Observation', 'Observed value of Height')],
  [
    'the notes of the model',
    'Zulu notes',
    async (application) => {
      await command(application, 'Model notes');
      return application.page.getByRole('textbox', { name: 'Model notes' });
    },
  ],
  [
    'a note on the canvas',
    'Zulu note',
    async ({ page }) => {
      // The note turns into a text box only on a double click, so the click has to come before the
      // lookup.
      await page.locator('.react-flow__node').getByText('First').dblclick();
      return page.getByRole('textbox', { name: 'Note', exact: true });
    },
  ],
  [
    'a cell of a data set',
    '13.125',
    async (application) => {
      await press(application, 'Data');
      await application.page.getByRole('tab', { name: 'Data sets' }).click();
      return application.page.getByLabel('Row 1, a', { exact: true });
    },
  ],
  [
    'who answers for a node',
    'Zulu expert',
    async (application) => {
      await press(application, 'Elicitation');
      return application.page.getByLabel('Who answers');
    },
  ],
  [
    'a cell of a time table',
    '14.125',
    async (application) => {
      // This leaves the network Sea selected, where Flood and Height are not on the canvas, so the
      // entry has to stay behind those that use them.
      await application.page.locator('[data-network-id="sea"]').click();
      await press(application, 'Network');
      await press(application, 'Time table');
      return application.page.getByRole('dialog').getByLabel('Row 1, tide', { exact: true });
    },
  ],
];

/**
 * Finding the field also does the navigation to it. Control+a makes the typing replace the old
 * content. Nothing confirms the text: the field still has the keyboard on return, and what happens
 * to it next is up to the caller.
 */
async function typeInto(application: Application, [, text, field]: (typeof places)[number]) {
  await (await field(application)).click();
  await application.page.keyboard.press('Control+a');
  await application.page.keyboard.type(text);
}

/**
 * Gives the names of the places rather than a yes or no, so that a failed comparison with [] says
 * what was lost.
 */
const missingIn = (contents: string) =>
  places.filter(([, text]) => !contents.includes(text)).map(([what]) => what);

test('whatever is typed is in the file, also the field with the keyboard as the window closes', async () => {
  const application = await startApplication();
  const path = await openHarbour(application);
  const { keyboard } = application.page;
  // With ten places, i = 1, 4 and 7 are saved by key: the state, the finding and the cell of the
  // data set. The last, i = 9, is neither saved nor left, so it is the one that still has the
  // keyboard when the window closes.
  for (const [i, place] of places.entries()) {
    await typeInto(application, place);
    // Some are left by a key, some saved, and some by going on to the next.
    if (i % 3 === 1) await keyboard.press('Control+s');
    // The notes have to be closed before the next place can be reached.
    if (place[0] === 'the notes of the model') await press(application, 'Done');
  }
  // Not awaited, because the question about unsaved changes has to be answered in the meantime.
  void application.closeWindow();
  await asks(application, 'This model has unsaved changes.');
  await application.page.getByRole('alertdialog').getByRole('button', { name: 'Save' }).click();
  // The file is read only after the application has ended, when the save it was asked for is over.
  expect(await application.ended).toBe(0);
  expect(missingIn(readFileSync(path, 'utf8'))).toEqual([]);
});

/** The recovery copy. */
const kept = ({ page }: Application) =>
  page.evaluate(async () => {
    // Takes the first entry under `recovery/`. While there is none, the result is an empty string,
    // in which every place is missing, so callers can simply poll.
    const [key] = await window.desktop!.storeList('recovery/');
    return (key && (await window.desktop!.storeGet(key))) || '';
  });

test('a crash leaves all of it to be restored', async () => {
  const application = await startApplication();
  await openHarbour(application);
  for (const place of places) {
    await typeInto(application, place);
    if (place[0] === 'the notes of the model') await press(application, 'Done');
  }
  // The copy is written some time after the typing. Killing the application before the copy holds
  // every text would test the timing and not the recovery.
  await expect.poll(async () => missingIn(await kept(application)), { timeout: 10_000 }).toEqual([]);
  await application.kill();
  const next = await application.startAgain();
  await press(next, 'Restore');
  await press(next, 'Data');
  await next.page.getByRole('tab', { name: 'Data sets' }).click();
  await expect.poll(() => next.page.getByLabel('Row 1, a', { exact: true }).inputValue()).toBe('13.125');
  // The file itself was never saved, so the restored model must still count as changed.
  await next.page.getByText('Unsaved changes.').waitFor();
});

test('half an expression, which no node takes, is told after a crash', async () => {
  const application = await startApplication();
  await openHarbour(application);
  // Called for its way to the section only; the field it returns is not needed, as "Raw" puts the
  // whole expression in its place.
  await inNode('Height', 'Probability table', 'Mean')(application);
  await press(application, 'Raw');
  await application.page.getByLabel('Expression', { exact: true }).click();
  await application.page.keyboard.press('Control+a');
  // The closing parenthesis is left out on purpose, so that this is not a complete expression.
  await application.page.keyboard.type('Normal(k, 15');
  await expect.poll(() => kept(application), { timeout: 10_000 }).toContain('Normal(k, 15');
  await application.kill();
  const next = await application.startAgain();
  await press(next, 'Restore');
  await next.page.getByText('It had not taken this yet: Normal(k, 15').waitFor();
});

test('what is typed while a calculation runs comes after it, and into the file that is saved meanwhile', async () => {
  const application = await startApplication();
  // With 700,000 particles instead of 300 the calculation lasts long enough to type and save while
  // it runs.
  const path = await openHarbour(application, 700_000);
  await engineIsReady(application);
  const { page } = application;
  // Both fields are looked up before the calculation starts, since the lookup clicks through the
  // page. A locator finds its element afresh at each use, so both stay valid afterwards.
  const variance = await inNode('Height', 'Probability table', 'Variance')(application);
  const value = await inNode('Height', 'Constants', 'Value of the constant')(application);
  await value.click();
  // Starts the calculation from the keyboard, which leaves the focus in the field for the typing
  // that follows.
  await page.keyboard.press('Control+Enter');
  await page.locator('footer').getByText('Calculating…').waitFor();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('11.125');
  // Moving the focus leaves the constant, which hands in 11.125 while the calculation still runs.
  await variance.focus();
  await page.keyboard.press('Control+a');
  await page.keyboard.type('9.125');
  // Who comes back to a field before the value is there does not take it back by leaving.
  await value.focus();
  await variance.focus();
  await page.keyboard.press('Control+s');
  await page.locator('footer').getByText('What you typed follows').waitFor();
  // The typed value follows the calculation, so the file may be late; the limit of 30 s covers the
  // rest of the run.
  await expect.poll(() => readFileSync(path, 'utf8').includes('11.125'), { timeout: 30_000 }).toBe(true);
  await titleShows(application, /Harbour\.cmpx(\n·|$)/);
  // Leaves the variance as well, to see that neither field falls back to its old value.
  await page.keyboard.press('Tab');
  expect([await value.inputValue(), await variance.inputValue()]).toEqual(['11.125', '9.125']);
});
