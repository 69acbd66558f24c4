/*
 * Follows model files through building, saving, opening, a failed write, dropping and closing. All
 * tests but the last share one application and depend on their order: the second ends with
 * Bridge.cmpx open, the third leaves it unsaved, the fourth replaces it by the Harbour.cmpx that
 * the second saved, and the fifth closes the window for good. The last one starts an application
 * of its own, because it kills it.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import {
  asks,
  dropFile,
  engineIsReady,
  networksAre,
  press,
  pressAtHome,
  startNetwork,
  titleShows,
} from './workbenchPage';

let application: Application;

beforeAll(async () => {
  application = await startApplication();
});

/** The text of a model file with one network. */
const modelFile = (network: string) =>
  JSON.stringify({
    networks: [{ id: 'only', name: network, nodes: [], links: [] }],
    links: [],
    dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  });

test('starts with an engine that answers', async () => {
  await engineIsReady(application);
  // The request hands back an object with a `promise`; returning that promise makes `evaluate`
  // wait for the engine's answer and pass it to the test.
  const answer = await application.page.evaluate(() => window.desktop!.engine.request('version').promise);
  expect(answer).toMatchObject({ answer: { status: 'success', threads: 2 } });
});

test('a model is built, saved by keyboard, closed, and opened by mouse', async () => {
  const { page, dialogs, documents } = application;
  await startNetwork(application, 'New model');
  await startNetwork(application, 'Add network');
  await titleShows(application, 'Untitled\n•');
  await page.keyboard.press('Control+s');
  // Waited for before typing, as the keys are meant for the dialog and not for the page. The name
  // is typed without an ending, and the title then has to show `.cmpx`.
  await dialogs.texts('Save');
  await page.keyboard.type('Harbour');
  await page.keyboard.press('Enter');
  await titleShows(application, /Harbour\.cmpx(\n·|$)/);
  const saved = JSON.parse(readFileSync(join(documents, 'Harbour.cmpx'), 'utf8'));
  // Searches the whole file as text, so the check does not depend on where the network's name
  // stands in the layout.
  expect(JSON.stringify(saved)).toContain('New network');

  // The name mixes characters of one, two and three bytes in UTF-8, so a wrong decoding would show
  // in the list of networks.
  writeFileSync(join(documents, 'Bridge.cmpx'), modelFile('Hafenbrücke 橋'));
  await pressAtHome(application, 'Close model');
  await press(application, 'Open model');
  await dialogs.click('Bridge.cmpx', 2);
  await titleShows(application, /Bridge\.cmpx(\n·|$)/);
  await networksAre(application, ['Hafenbrücke 橋, only']);
});

test('a write that fails is told, and the model stays unsaved as it was', async () => {
  const { page, dialogs } = application;
  // Makes the model unsaved first, so that the `•` at the end can show that the failed write did
  // not clear it.
  await startNetwork(application, 'Add network');
  await page.keyboard.press('Control+Shift+s');
  await dialogs.texts('Save');
  // Selects the suggested name, so that the long one replaces it instead of being added to it.
  await page.keyboard.press('Control+a');
  // Longer than any file system takes.
  await page.keyboard.insertText('x'.repeat(300));
  await page.keyboard.press('Enter');
  await asks(application, 'too long');
  await press(application, 'OK');
  // The old file name has to stay as well: a failed write under a new name must not rename the
  // model.
  await titleShows(application, 'Bridge.cmpx\n•');
});

test('a dropped model opens once the user lets the unsaved changes go', async () => {
  const path = join(application.documents, 'Harbour.cmpx');
  await dropFile(application, path);
  await press(application, 'Cancel');
  await titleShows(application, 'Bridge.cmpx\n•');
  // Dropped a second time because Cancel ended the first attempt; the question has to come again.
  await dropFile(application, path);
  await press(application, 'Discard & open');
  await titleShows(application, /Harbour\.cmpx(\n·|$)/);
});

test('the window closes with unsaved changes only when the user agrees', async () => {
  await startNetwork(application, 'Add network');
  await application.closeWindow();
  await press(application, 'Cancel');
  await titleShows(application, 'Harbour.cmpx\n•');

  await application.closeWindow();
  await press(application, 'Close without saving');
  // `ended` settles with the exit code, and 0 tells an orderly end from a crash.
  expect(await application.ended).toBe(0);
});

test('after a crash the next start finds the data of the last', async () => {
  const crashed = await startApplication();
  mkdirSync(join(crashed.documents, 'Ports'));
  writeFileSync(join(crashed.documents, 'Ports', 'Harbour.cmpx'), modelFile('Harbour'));
  await press(crashed, 'Open model');
  await crashed.dialogs.click('Ports', 2);
  await crashed.dialogs.click('Harbour.cmpx', 2);
  await titleShows(crashed, 'Harbour.cmpx');
  await crashed.kill();

  const next = await crashed.startAgain();
  await press(next, 'Open model');
  // The file lies in `Ports`, which is not entered this time. The dialog finds it only if it opens
  // in the folder used last, and that is the knowledge that has to survive the kill.
  await next.dialogs.click('Harbour.cmpx', 2);
  await networksAre(next, ['Harbour, only']);
});
