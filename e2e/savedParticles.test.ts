/*
 * Checks that particles saved in one run of the application give the results back in the next. The
 * first run calculates two cases and saves a particle set for both; the second opens the same
 * file, finds the cards without results, and loads the sets. The test then asks for the influence
 * overlay, to see that the engine can work with the loaded particles, and at last deletes one of
 * the two sets.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import { card, dropFile, engineIsReady, press, titleShows } from './workbenchPage';

/**
 * The x values used are 300 apart at one height, which puts the cards in a row.
 */
const node = (id: string, name: string, x: number, configuration: object) => ({
  id,
  name,
  configuration,
  graphics: { graph: { position: { x, y: 200 } } },
});
const sampled = (expression: string) => ({
  type: 'ContinuousInterval',
  simulated: true,
  table: { type: 'Expression', expressions: [expression] },
});
/** What was lost is observed, which only particles can answer. */
const model = {
  id: 'leak',
  networks: [
    {
      id: 'dam',
      name: 'Dam',
      nodes: [
        node('rate', 'Rate', 0, sampled('Gamma(2, 3)')),
        node('loss', 'Loss', 300, sampled('Normal(rate * rate, 1 + rate)')),
        node('cost', 'Cost', 600, sampled('Normal(100 * rate, 50)')),
      ],
      links: [
        { parent: 'rate', child: 'loss' },
        { parent: 'rate', child: 'cost' },
      ],
    },
  ],
  links: [],
  dataSets: [
    { id: 'Dry', observations: [{ network: 'dam', node: 'loss', entries: [{ value: 25 }] }], results: [] },
    { id: 'Wet', observations: [{ network: 'dam', node: 'loss', entries: [{ value: 60 }] }], results: [] },
  ],
  settings: { engine: 'particle', particle: { count: 1000, seed: 7 } },
};

test('saved particles bring the results back when the model is opened again', async () => {
  const application = await startApplication();
  const path = join(application.documents, 'Leak.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await engineIsReady(application);
  await dropFile(application, path);
  await titleShows(application, 'Leak.cmpx');
  await press(application, 'Calculate');
  await application.page.locator('footer').getByText('Calc (TRAVEX):').waitFor();
  await runCommand(application, 'save particle set');
  await application.page.getByText('All cases (2)').click();
  await press(application, 'Save');
  await application.page.getByText('Particle sets saved').waitFor();

  // The second run has a page of its own, so from here on every helper must be given `next`.
  const next = await application.startAgain();
  const { page } = next;
  await dropFile(next, path);
  await page.getByText('2 cases in this model have a saved particle set').waitFor();
  // The results are still missing before Load is pressed; without this check the later wait for
  // the text to vanish would prove nothing.
  await card(next, 'Cost').getByText('calculate to see distribution').waitFor();
  await press(next, 'Details');
  await page.getByRole('dialog').getByText('loss = 60').waitFor();
  await press(next, 'Close');
  await press(next, 'Load');
  await page.getByText('2 cases loaded from saved particle sets').waitFor();
  await card(next, 'Cost').getByText('calculate to see distribution').waitFor({ state: 'hidden' });

  // The engine has the particles too.
  await press(next, 'Influence overlay — edge thickness by mutual information');
  await page.getByText('Edge width = influence').waitFor();
  // Reads the width as the browser draws it, whichever style rule sets it; parseFloat drops the
  // unit, so "1.5px" gives 1.5.
  const widthOf = (id: string) =>
    page
      .locator(`.react-flow__edge[data-id="${id}"] path`)
      .first()
      .evaluate((path) => Number.parseFloat(getComputedStyle(path).strokeWidth));
  // Polled, because the widths change only once the influence has been worked out.
  await expect.poll(() => widthOf('rate->cost')).toBeGreaterThan(2.5);
  // Loss is observed, and a fixed value shares no information with Rate, so its edge stays thin.
  // One reading is enough, as the poll above has seen the overlay applied.
  expect(await widthOf('rate->loss')).toBe(1.5);

  await runCommand(next, 'load particles');
  await page.getByText('2 sets').waitFor();
  await page.getByRole('button', { name: 'Details' }).first().click();
  await page.getByText('Who & when').waitFor();
  await page.keyboard.press('Escape');
  // Both sets have such a button, so the first is taken; the question that follows is confirmed by
  // the button named exactly "Delete".
  await page.getByRole('button', { name: 'Delete this particle set' }).first().click();
  await press(next, 'Delete');
  await page.getByText('1 set ·').waitFor();
});

/**
 * Runs a command by typing its words and pressing Enter, and returns when a dialog is there, so it
 * suits commands that open one.
 */
async function runCommand({ page }: Application, words: string) {
  await page.keyboard.press('Control+k');
  await page.keyboard.type(words);
  await page.keyboard.press('Enter');
  await page.getByRole('dialog').waitFor();
}
