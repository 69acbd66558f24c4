/*
 * Draws networks on the canvas as a user would, by dragging, typing and commands, and checks what
 * is left after undo, redo, saving and opening again. The first test goes through the whole life
 * of a drawing. The others look at single spots where focus, the keyboard or the position of a
 * card could get in the way. Cards and links are mostly counted through the canvas's own CSS
 * classes, and polled because the canvas follows the model with a delay.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApplication } from './application';
import {
  addNode,
  card,
  drawLink,
  dropFile,
  press,
  pressAtHome,
  startNetwork,
  titleShows,
} from './workbenchPage';

test('a drawing made by mouse and keyboard is taken back step by step, saved, and opened from the recent list', async () => {
  const application = await startApplication();
  const { page, dialogs } = application;
  // Answers the number of cards and of links, in this order. A note counts as a card, so Rain,
  // Flood and the note with one link give [3, 1].
  const drawn = () =>
    Promise.all(['node', 'edge'].map((kind) => page.locator(`.react-flow__${kind}`).count()));

  // The start screen takes Enter for "New model".
  await expect.poll(() => page.evaluate(() => document.activeElement?.textContent)).toBe('New model');
  await page.keyboard.press('Enter');
  await page.getByRole('searchbox', { name: 'Search network types' }).press('Enter');
  await addNode(application, 'Rain');
  await addNode(application, 'Flood');
  await drawLink(application, 'Rain', 'Flood');
  await card(application, 'Flood').getByText('P(Flood | Rain)').waitFor();

  await page.locator('.react-flow__pane').click({ button: 'right', position: { x: 100, y: 500 } });
  await page.getByText('Add note here').click();
  await page.locator('textarea:focus').waitFor();
  // The heading in the first line becomes the name by which the card is found below.
  await page.keyboard.type('# Source\nThe gauge at the bridge.');
  await page.keyboard.press('Escape');
  await card(application, 'Source').getByText('The gauge at the bridge.').waitFor();
  expect(await drawn()).toEqual([3, 1]);

  await press(application, 'Layout');
  await page.getByText('Layout top → down').click();
  const step = () =>
    page.evaluate(() => {
      // Runs inside the page. While a card is missing the difference is NaN, which fails the
      // comparison, and the poll simply tries again.
      const left = (id: string) => document.querySelector(`[data-id="${id}"]`)?.getBoundingClientRect().x;
      return left('node_2')! - left('node_1')!;
    });
  // Laid out from top to bottom, the child stands straight below its only parent, so their left
  // edges agree.
  await expect.poll(step).toBeCloseTo(0);

  const undo = page.getByRole('button', { name: 'Undo', exact: true });
  // Goes on until the button is disabled, so the test need not know how many steps the drawing
  // took. Redo below works the same way and must restore all of it.
  while (await undo.isEnabled()) await page.keyboard.press('Control+z');
  await expect.poll(drawn).toEqual([0, 0]);
  const redo = page.getByRole('button', { name: 'Redo', exact: true });
  while (await redo.isEnabled()) await page.keyboard.press('Control+Shift+z');
  await expect.poll(drawn).toEqual([3, 1]);

  await page.keyboard.press('Control+s');
  await dialogs.texts('Save');
  await page.keyboard.type('Valley');
  await page.keyboard.press('Enter');
  await titleShows(application, /Valley\.cmpx\n·/);
  // The model is closed first, so what appears next has been read from the saved file.
  await pressAtHome(application, 'Close model');
  await page.getByText('Valley.cmpx').click();
  await card(application, 'Flood').getByText('True').waitFor();
  expect(await drawn()).toEqual([3, 1]);
});

test('a node just added goes with one undo, although its name field has the focus', async () => {
  const application = await startApplication();
  const { page } = application;
  await startNetwork(application, 'New model');
  await press(application, 'Add node');
  // The field must have the focus before the keys are pressed. Otherwise the undo would go to the
  // canvas and miss the case in question.
  await page.locator('input[data-names-node]:focus').waitFor();
  await page.keyboard.press('Control+z');
  await expect.poll(() => page.locator('.react-flow__node').count()).toBe(0);
});

test('a node is linked with its own past by keyboard, and the topmost card by its header below the banner', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Pump.cmpx');
  // The cards stand 400 apart in one column, so State is the topmost. Both networks use the same
  // nodes, which become separate copies in the JSON.
  const nodes = ['State', 'Noise', 'Alarm'].map((id, i) => ({
    ...{ id, name: id, graphics: { graph: { position: { x: 0, y: i * 400 } } } },
    configuration: { type: 'Labelled', states: ['Low', 'High'] },
  }));
  // Pump is dynamic and can link a node to its own earlier step. Yard is an ordinary network for
  // the second half.
  const networks = [
    { id: 'pump', name: 'Pump', kind: 'dynamic', nodes, links: [] },
    { id: 'yard', name: 'Yard', nodes, links: [] },
  ];
  writeFileSync(path, JSON.stringify({ networks, dataSets: [{ id: 'Case 1' }] }));
  await dropFile(application, path);
  await titleShows(application, 'Pump.cmpx');
  await press(application, 'Network');
  const lines = page.locator('.react-flow__edge');

  await press(application, 'Connect tool');
  await press(application, 'Add link');
  await page.getByRole('combobox', { name: 'Child node' }).click();
  await page.keyboard.type('State');
  await page.keyboard.press('Enter');
  await page.getByText('✓ State → State').waitFor();
  await page.getByRole('dialog').getByRole('button', { name: 'Add link' }).press('Enter');
  await expect.poll(() => lines.count()).toBe(1);

  await page.keyboard.press('Escape');
  await page.locator('[data-network-id=yard]').click();
  await press(application, 'Network');
  // Seeing no links proves that Yard has replaced Pump on the canvas. Without this wait Pump's
  // link could be taken for the one drawn next.
  await expect.poll(() => lines.count()).toBe(0);
  // Where the canvas is narrow the banner lies lower than the network's name.
  await page.setViewportSize({ width: 1200, height: 800 });
  // Fitting the diagram moves State up to the edge of the visible area, where a banner could cover
  // the header that the link starts from.
  await press(application, 'Fit the whole diagram in view');
  await drawLink(application, 'State', 'Noise');
  await expect.poll(() => lines.count()).toBe(1);
});

test('a note that is added out of view is written at once all the same', async () => {
  const application = await startApplication();
  const { page } = application;
  await startNetwork(application, 'New model');
  await addNode(application, 'Rain');
  const { x, y, width, height } = (await page.locator('.react-flow__pane').boundingBox())!;
  // Each drag shifts the canvas up and to the left by nearly its whole size. After three of them
  // Rain is out of view and its card is no longer in the page.
  for (let i = 0; i < 3; i++) {
    await page.mouse.move(x + width - 80, y + height - 80);
    await page.mouse.down();
    await page.mouse.move(x + 80, y + 120, { steps: 5 });
    await page.mouse.up();
  }
  await expect.poll(() => card(application, 'Rain').count()).toBe(0);
  await page.keyboard.press('Control+k');
  await page.keyboard.type('Add note');
  await page.keyboard.press('Enter');
  // The note is placed on a canvas that had been moved away. Typing starts without a click, so the
  // focus must already be in the new note.
  await page.locator('textarea:focus').waitFor();
  await page.keyboard.type('nearest gauge');
  await expect.poll(() => page.getByRole('textbox', { name: 'Note' }).inputValue()).toBe('nearest gauge');
});
