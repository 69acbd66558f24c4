/*
 * Tests the canvas with mouse and keyboard on a network of two distant nodes: menus, keys that
 * must not reach it, picture export, box selection, and fitting to its width. Each test starts its
 * own application and opens the model through openModel, which returns once the network is fitted,
 * so that positions measured later hold.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import { dropFile, press, section, titleShows } from './workbenchPage';

const node = (id: string, name: string, x: number) => ({
  id,
  name,
  graphics: { graph: { position: { x, y: 0 } } },
  configuration: {
    type: 'Boolean',
    states: ['No', 'Yes'],
    table: { type: 'Manual', probabilities: [[0.8], [0.2]] },
  },
});
/**
 * Two cases, so that the menus for observing and intervening offer a choice of case.
 */
const model = {
  networks: [
    {
      id: 'flood',
      name: 'Flood risk (east)',
      kind: 'causal',
      // So far apart that they are never in view together at full size.
      nodes: [node('rain', 'Rain', 0), node('pump', 'Pump', 4000)],
      links: [{ parent: 'rain', child: 'pump' }],
    },
  ],
  links: [],
  dataSets: ['Case 1', 'Case 2'].map((id) => ({ id, observations: [], results: [] })),
};

/**
 * Reads the zoom from the view's transform matrix, whose first entry is the horizontal scale: 0.25
 * when a card is drawn at a quarter of its size.
 */
const zoomOf = ({ page }: Application) =>
  page.locator('.react-flow__viewport').evaluate((view) => new DOMMatrix(getComputedStyle(view).transform).a);

/**
 * The nodes lie 4000 apart, which at a zoom of 0.3 is 1200 pixels, so a lower zoom tells that the
 * fitting has happened.
 */
async function openModel(application: Application) {
  const path = join(application.documents, 'Flood.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await dropFile(application, path);
  await titleShows(application, 'Flood.cmpx');
  // Until the whole network is in view, its cards lie elsewhere.
  await expect.poll(() => zoomOf(application)).toBeLessThan(0.3);
}

test('a node is observed from its menu, and a picture holds the whole network', async () => {
  const application = await startApplication();
  const { page } = application;
  await openModel(application);
  const card = page.locator('.react-flow__node[data-id="rain"]');
  const choose = (name: string) => page.getByRole('menuitem', { name, exact: true });

  await page.getByText('Rain', { exact: true }).last().dblclick();
  await card.click({ button: 'right' });
  await choose('Observe').hover();
  await choose('Case 1').hover();
  await choose('Yes').click();
  await card.getByText('◆').waitFor();

  // A key pressed in a dialog does not reach the node selected behind it.
  await press(application, 'Version history');
  // The node is still selected behind the dialog, so a Delete that got through would remove its
  // card.
  await page.getByRole('button', { name: 'Save version' }).press('Delete');
  await page.keyboard.press('Escape');
  await card.waitFor();

  // Nor does one that takes away what has the focus.
  await card.click({ button: 'right' });
  await choose('Set do() intervention').hover();
  await choose('Case 1').hover();
  await choose('do( Rain = Yes )').click();
  const badge = (await section(application, 'Observation')).getByRole('button', { name: /do\( Rain/ });
  // Delete removes the badge and with it the focused element. The badge's end is awaited first,
  // since the card proves nothing before the key has worked.
  await badge.press('Delete');
  await expect.poll(() => badge.count()).toBe(0);
  await card.waitFor();

  await press(application, 'Export network as image');
  // Listens before the click, or a quick download could be missed.
  const saved = page.waitForEvent('download');
  await choose('SVG (vector)').click();
  const download = await saved;
  // Each run of other characters in "Flood risk (east)" becomes one underscore: " (" gives one and
  // ")" the last.
  expect(download.suggestedFilename()).toBe('Flood_risk_east_-graph.svg');
  const picture = readFileSync(await download.path(), 'utf8');
  // Both names must be there although the nodes are far apart; the one link accounts for the
  // single arrowhead counted below.
  expect([...picture.matchAll(/<text [^>]*>([^<]*)/g)].map(([, text]) => text)).toEqual(
    expect.arrayContaining(['Rain', 'Pump']),
  );
  expect(picture.match(/marker-end/g)).toHaveLength(1);
});

test('a box drawn around nodes takes them to the clipboard, not the text beside the canvas', async () => {
  const application = await startApplication();
  const { page } = application;
  await openModel(application);
  const cards = page.locator('.react-flow__node');
  await expect.poll(() => cards.count()).toBe(2);

  // From here on Shift would select all text up to the pointer.
  await page.getByText('Calc order', { exact: true }).click();
  const { x, y, width, height } = (await page.locator('.react-flow').boundingBox())!;
  await page.keyboard.down('Shift');
  // Draws from a quarter to three quarters of the height, over nearly the full width. The fitted
  // row of cards lies between, and the drag starts on empty canvas.
  await page.mouse.move(x + 20, y + height / 4);
  await page.mouse.down();
  await page.mouse.move(x + width - 20, y + height * 0.75, { steps: 5 });
  await page.mouse.up();
  await page.keyboard.up('Shift');
  const selected = () => page.locator('.react-flow__node.selected').count();
  await expect.poll(selected).toBe(2);
  await page.keyboard.press('Control+c');
  await page.keyboard.press('Control+v');
  // Two cards were copied and pasted, so 2 + 2 = 4. Had the selected text been copied instead,
  // there would still be two.
  await expect.poll(() => cards.count()).toBe(4);

  // The box lies over its nodes, and a click on one of them still means that one.
  expect(await selected()).toBe(2);
  // Clicks just inside the lower edge of the last card, which the selection box covers.
  const last = (await cards.last().boundingBox())!;
  await page.mouse.click(last.x + 20, last.y + last.height - 4);
  await expect.poll(selected).toBe(1);
});

test('a network fitted to the canvas stays so when a column beside it closes and opens', async () => {
  const application = await startApplication();
  await openModel(application);
  // The zoom with the column open, against which both later widths are compared.
  const narrow = await zoomOf(application);
  await press(application, 'Properties');
  // Pressing Properties closes the column; the wider canvas must raise the zoom by more than a
  // tenth, without any command to fit.
  await expect.poll(() => zoomOf(application)).toBeGreaterThan(1.1 * narrow);
  await press(application, 'Properties');
  // Back to the first zoom within 0.0005, so that closing and opening leaves no drift.
  await expect.poll(() => zoomOf(application)).toBeCloseTo(narrow, 3);
});
