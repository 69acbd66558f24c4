/*
 * Drives the running workbench through three stories around one small model: checkpoints and their
 * restoring, the model's description with a picture in it, and a note whose formula is too wide.
 * Each test starts an application of its own, writes the model file into that application's
 * documents folder and drops it in, so nothing passes from one test to the next. Steps wait for
 * what the page shows, or for the file on disk, before the next input is sent.
 */
import { copyFileSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import { addNode, card, dropFile, networksAre, press, startNetwork, titleShows } from './workbenchPage';

const model = {
  id: 'harbour',
  about: '# Harbour wall\n\nHow long it holds.',
  networks: [{ id: 'sea', name: 'Sea', nodes: [], links: [] }],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
};

/**
 * The properties of `sea` are spread over the one network and win over its own, so a test can add
 * nodes or annotations. Returning only after the title has changed keeps later input from arriving
 * before the model is open.
 */
async function openHarbour(sea = {}): Promise<{ application: Application; path: string }> {
  const application = await startApplication();
  const path = join(application.documents, 'Harbour.cmpx');
  const networks = [{ ...model.networks[0], ...sea }];
  writeFileSync(path, JSON.stringify({ model: { ...model, networks } }));
  await dropFile(application, path);
  await titleShows(application, /Harbour.cmpx.*Sea/s);
  return { application, path };
}

test('saving takes a checkpoint, and what a restored version replaces is kept', async () => {
  const { application } = await openHarbour();
  const { page } = application;
  await addNode(application, 'Tide');
  await page.keyboard.press('Control+s');
  // Only white space may stand between the file name and `· Sea`, so this matches once the `•` of
  // unsaved work is gone.
  await titleShows(application, /Harbour.cmpx\s*· Sea/);
  // Added after the save, so the checkpoint lacks this network and the comparison has exactly one
  // addition to show.
  await startNetwork(application, 'Add network');
  await networksAre(application, ['Sea, sea', 'Network 2, Network_2']);

  await press(application, 'Version history');
  const history = page.getByRole('dialog', { name: 'Version history' });
  await history.getByText('Auto checkpoint').waitFor();
  await history.getByRole('button', { name: 'Compare with current' }).click();
  await history.getByText('Added (1)').waitFor();
  await history.getByRole('button', { name: 'Restore' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Restore' }).click();
  await press(application, 'OK');
  await networksAre(application, ['Sea, sea']);
  // A restore changes the open model and not the file, so the mark of unsaved work has to be back.
  await titleShows(application, /Harbour.cmpx\s*•/);

  await press(application, 'Version history');
  await history.getByText('Auto: before restore').waitFor();
});

test('the description takes pasted pictures, is saved, and shows in a window of its own', async () => {
  const { application, path } = await openHarbour();
  const { page } = application;
  await page.keyboard.press('Control+k');
  await page.keyboard.type('About this model');
  await page.keyboard.press('Enter');
  const panel = page.getByRole('region', { name: 'About this model' });
  await panel.getByRole('button', { name: 'Edit' }).click();

  const description = page.getByRole('textbox', { name: 'Description' });
  // Puts the caret behind the last character; the exact text expected below relies on the picture
  // landing at the end.
  await description.press('Control+End');
  await page.evaluate(async () => {
    const canvas = document.createElement('canvas');
    const picture = new Promise<Blob>((resolve) => canvas.toBlob((blob) => resolve(blob!)));
    await navigator.clipboard.write([new ClipboardItem({ 'image/png': await picture })]);
  });
  await page.keyboard.press('Control+v');
  await expect.poll(() => description.inputValue()).toBe(`${model.about}\n![](image:img-1)\n`);
  // The first ends writing, the second closes the page.
  await page.keyboard.press('Escape');
  await page.keyboard.press('Escape');
  await panel.locator('img').waitFor();
  await page.keyboard.press('Control+s');
  // The text holds just the reference `image:img-1`, so the picture's data has to reach the file
  // separately. The file is polled because the key press returns before the write is done.
  await expect.poll(() => readFileSync(path, 'utf8')).toContain('data:image/png;base64,');

  // Listening starts before the click, since a popup that opened earlier would be missed.
  const opened = page.waitForEvent('popup');
  await panel.getByRole('button', { name: 'Pop out' }).click();
  const own = await opened;
  await own.getByRole('heading', { name: 'Harbour wall' }).waitFor();
  await panel.waitFor({ state: 'detached' });
  // With `runBeforeUnload` the window goes through its closing handlers, and the call does not
  // wait for the end; the panel's return to the main window is what is waited for.
  await own.close({ runBeforeUnload: true });
  await panel.waitFor();

  // What is typed next must not go into the next model.
  await panel.getByRole('button', { name: 'Edit' }).click();
  await description.waitFor();
  // The copy has the same contents and ids, so the editor must close because another file was
  // opened, not because the text differs.
  const other = join(application.documents, 'Quay.cmpx');
  copyFileSync(path, other);
  await dropFile(application, other);
  await titleShows(application, 'Quay.cmpx');
  await description.waitFor({ state: 'detached' });
});

test('a formula that is wider than its note covers no card beside it', async () => {
  // Nine rules of 20em add up to 180em, in a note 200 wide. The card at x 400 lies outside the
  // note but within reach of a formula that spills over.
  const text = `$${'\\rule{20em}{20em}'.repeat(9)}$`;
  const tide = {
    ...{ id: 'tide', name: 'Tide', configuration: { type: 'Boolean', states: ['False', 'True'] } },
    graphics: { graph: { position: { x: 400, y: 60 } } },
  };
  const { application } = await openHarbour({
    nodes: [tide],
    annotations: [{ id: 'wide', x: 0, y: 0, width: 200, text }],
  });
  await application.page.locator('.react-flow__node .katex').waitFor();
  // This click is the check itself: Playwright gives up when another element would receive the
  // click at that point.
  await card(application, 'Tide').click();
});
