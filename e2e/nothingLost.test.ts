/*
 * Disturbs the running application by reloads, kills, a second window, a vanished folder and a
 * page that cannot draw, and checks that work survives and that calculating goes on. The tests
 * judge mainly by the title with its `•` for unsaved changes, by the number of recovery snapshots,
 * and by the number of networks in the file on disk. Networks are added in differing numbers so
 * that the count tells which state was written. Each test starts afresh; `startAgain`, or a second
 * start with the same folder, carries the data on within a test.
 */
import { mkdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Application, engineHome, engineProcess, startApplication } from './application';
import { asks, dropFile, engineIsReady, networksAre, press, startNetwork, titleShows } from './workbenchPage';

/** A model file with one network; `size`: of a data set, which makes saving last and is nowhere drawn. */
function harbour({ documents }: Application, size = 0) {
  const path = join(documents, 'Harbour.cmpx');
  // With a `size` of 10_000_000 this single cell makes the file about 10 MB; with the default of 0
  // it holds an empty string.
  const dataTables = [{ id: 'log', name: 'Log', columns: ['entry'], rows: [['x'.repeat(size)]] }];
  const networks = [{ id: 'quay', name: 'Quay', nodes: [], links: [] }];
  writeFileSync(path, JSON.stringify({ networks, links: [], dataTables, dataSets: [{ id: 'Case 1' }] }));
  return path;
}

/**
 * Fits only an application without unsaved changes, since no question is answered here. The
 * pattern wants the name to be followed by the end or by a `·` line, so a title with `•` does not
 * pass.
 */
async function openHarbour(application: Application, size?: number) {
  const path = harbour(application, size);
  await dropFile(application, path);
  await titleShows(application, /Harbour\.cmpx(\n·|$)/);
  return path;
}

/**
 * Takes both layouts, the model under a `model` key or at the top level as `harbour` writes it.
 * `JSON.parse` throws on a file that was cut off, so any count returned also shows that the file
 * is complete.
 */
function networksIn(path: string): number {
  const file = JSON.parse(readFileSync(path, 'utf8'));
  return (file.model ?? file).networks.length;
}

const snapshots = ({ page }: Application) =>
  page.evaluate(async () => (await window.desktop!.storeList('recovery/')).length);

/** Forty normal variables in a row, each of which is drawn so often. */
function longCalculation(count: number) {
  // The variables form a chain: `x0` is drawn from Normal(10, 4), and each later one takes both
  // arguments from the one before it. Where `x0` is 10, `x1` is drawn from Normal(10, 2), as 1 +
  // 10 * 0.1 is 2.
  const ids = Array.from({ length: 40 }, (_, i) => `x${i}`);
  const nodes = ids.map((id, i) => {
    const expression = i ? `Normal(${ids[i - 1]}, 1 + abs(${ids[i - 1]}) * 0.1)` : 'Normal(10, 4)';
    const table = { type: 'Expression', expressions: [expression], probabilities: [] };
    return {
      id,
      name: id,
      configuration: { type: 'ContinuousInterval', simulated: true, states: [], table },
    };
  });
  // `slice(1)` shifts the index by one, so `ids[i]` is the variable before `child`: at `i` 0 the
  // link runs from `x0` to `x1`. Forty variables give 39 links.
  const links = ids.slice(1).map((child, i) => ({ parent: ids[i], child }));
  const networks = [{ id: 'walk', name: 'Walk', nodes, links }];
  const settings = { engine: 'particle', particle: { count } };
  return { networks, links: [], settings, dataSets: [{ id: 'Case 1', observations: [], results: [] }] };
}

test('a calculation is cancelled, begun again at once, and outlives its engine', async () => {
  const application = await startApplication();
  const { page, documents, folder } = application;
  const path = join(documents, 'Walk.cmpx');
  // 800_000 draws of 40 variables are 32 million values, which keeps the engine busy long enough
  // for the cancel and the kill to meet a running calculation.
  writeFileSync(path, JSON.stringify(longCalculation(800_000)));
  await dropFile(application, path);
  await titleShows(application, 'Walk.cmpx');
  await engineIsReady(application);
  const state = page.locator('footer').getByRole('status');
  const stateIs = (text: string) => state.getByText(text).waitFor();

  await press(application, 'Calculate');
  await press(application, 'Cancel');
  await stateIs('Ready');
  await press(application, 'Calculate');
  // The kill has to wait for this state; an engine that dies while idle would not be one that
  // stopped during a calculation.
  await stateIs('Calculating…');
  // SIGKILL cannot be caught, so the engine gets no chance to report its end and the application
  // has to notice by itself.
  process.kill(engineProcess(engineHome(folder))!, 'SIGKILL');
  await page.getByRole('alert').getByText('The engine stopped during the calculation').waitFor();

  // The application is not restarted, so an engine that answers here must have been started in
  // place of the killed one.
  await engineIsReady(application);
  await press(application, 'Calculate');
  await page.locator('footer').getByText('Calc (TRAVEX):').waitFor();
  // `count()` does not wait, so it is read only after the result has appeared in the footer.
  expect(await page.getByText('Calculation failed').count()).toBe(0);
});

test('unsaved work comes back after a reload, and after a crash in the middle of a save', async () => {
  const application = await startApplication();
  await openHarbour(application);
  await startNetwork(application, 'Add network');
  await titleShows(application, 'Harbour.cmpx\n•');
  // The timer puts the reload off until `evaluate` has returned; otherwise the page would go away
  // under the call.
  await application.page.evaluate(() => void setTimeout(() => location.reload()));
  await asks(application, 'Unsaved changes to “Harbour.cmpx”');
  await press(application, 'Restore');
  await networksAre(application, ['Quay, quay', 'Network 2, Network_2']);

  // Writes the large one-network file over the small one on disk, while the window still holds the
  // restored, unsaved model. Opening it therefore asks first, which is why `openHarbour` is not
  // used here.
  const path = harbour(application, 10_000_000);
  await dropFile(application, path);
  await press(application, 'Discard & open');
  await titleShows(application, /Harbour\.cmpx(\n·|$)/);
  await startNetwork(application, 'Add network');
  await startNetwork(application, 'Add network');
  // What was discarded is kept no longer.
  await expect.poll(() => snapshots(application)).toBe(1);
  await application.page.keyboard.press('Control+s');
  // The key press does not wait for the write, so the kill may fall before, within or after it.
  // Hence two counts are allowed: 1 for the file as `harbour` wrote it, 3 with both added
  // networks.
  await application.kill();
  expect([1, 3]).toContain(networksIn(path));
  const next = await application.startAgain();
  // The file is the old one or the new one, never a part, and what it lacks is offered.
  if (await snapshots(next)) await press(next, 'Restore');
  else await dropFile(next, path);
  await networksAre(next, ['Quay, quay', 'Network 2, Network_2', 'Network 3, Network_3']);
});

test('two windows with the same file neither overwrite nor discard each other’s work unasked', async () => {
  const first = await startApplication();
  const path = await openHarbour(first);
  await startNetwork(first, 'Add network');
  await expect.poll(() => snapshots(first)).toBe(1);

  const second = await startApplication({ folder: first.folder });
  await dropFile(second, path);
  await titleShows(second, /Harbour\.cmpx(\n·|$)/);
  // Both windows share a folder and the first has a snapshot in it, yet the second has to count
  // none, or it could offer or discard work that belongs to a window still open.
  expect(await snapshots(second)).toBe(0);
  // Two additions here against one in the first window make the writers distinguishable: this
  // window saves 3 networks, the first would save 2.
  await startNetwork(second, 'Add network');
  await startNetwork(second, 'Add network');
  await second.page.keyboard.press('Control+s');
  await titleShows(second, /Harbour\.cmpx(\n·|$)/);

  await first.page.keyboard.press('Control+s');
  await asks(first, 'Another program or window has written “Harbour.cmpx”');
  await press(first, 'Cancel');
  await titleShows(first, 'Harbour.cmpx\n•');
  // After Cancel the file still has the second window's 3 networks, and the first window's
  // snapshot is still kept.
  expect([networksIn(path), await snapshots(first)]).toEqual([3, 1]);
  await first.page.keyboard.press('Control+s');
  await press(first, 'Overwrite');
  await titleShows(first, /Harbour\.cmpx(\n·|$)/);
  // Overwriting replaces the file as a whole: the 2 networks of the first window, with nothing
  // merged from the 3 that were there.
  expect(networksIn(path)).toBe(2);
});

test('a folder that is gone is told of, and closing right after a save waits for it', async () => {
  const application = await startApplication();
  const { page, dialogs, documents } = application;
  const path = await openHarbour(application, 10_000_000);
  await startNetwork(application, 'Add network');
  // Its installer makes all folders of this run, and would bring the one back that goes.
  await application.logged(/installed the MCP router/);
  renameSync(documents, `${documents} moved`);
  await page.keyboard.press('Control+s');
  await asks(application, 'cannot be found');
  await press(application, 'OK');
  // After the message the application offers to save elsewhere. Declining must leave the model
  // open and marked as unsaved.
  await dialogs.texts('Save as');
  await dialogs.click('Cancel');
  await titleShows(application, 'Harbour.cmpx\n•');

  // The new folder is empty, so the file counted at the end can only come from the save that
  // follows. Its 10 MB make it likely that the write is still going on when the window is told to
  // close.
  mkdirSync(documents);
  await page.keyboard.press('Control+s');
  await application.closeWindow();
  expect(await application.ended).toBe(0);
  expect(networksIn(path)).toBe(2);
});

test('a workbench that fails to draw keeps the unsaved work, and its window can be closed', async () => {
  const application = await startApplication();
  await startNetwork(application, 'New model');
  // A property on `document` itself hides the built-in `title`, so the next assignment throws
  // inside the workbench's own code. Adding a network changes the title and so sets it off.
  await application.page.evaluate(() =>
    Object.defineProperty(document, 'title', {
      set() {
        throw new Error('A fault');
      },
    }),
  );
  await startNetwork(application, 'Add network');
  await application.page.getByText('Something went wrong').waitFor();
  await application.closeWindow();
  expect(await application.ended).toBe(0);
  // The offer after a new start shows that the work had been stored before the page failed and was
  // not dropped on closing.
  await asks(await application.startAgain(), 'Recover unsaved work?');
});
