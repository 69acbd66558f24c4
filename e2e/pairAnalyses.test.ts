/*
 * Takes a small simulated model through dependency, tail and response surface analyses in one
 * session, working the charts with the mouse and reading figures from the clipboard. The parts
 * build on each other: a click in the dependency matrix leads to the analysis of one pair, and the
 * later analyses use the same open model. `newAnalysis` and `calculateHere` at the end hold the
 * steps that recur, and both choose the last of several buttons with the same name.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { type Application, startApplication } from './application';
import { copied, dropFile, engineIsReady, press, titleShows } from './workbenchPage';

/**
 * Expressions refer to other nodes by `id`, not by `name`: `Arithmetic(rain * wind)` needs nodes
 * with these ids, and the model links both of them to the cost.
 */
const numeric = (id: string, name: string, expression: string) => ({
  id,
  name,
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: [expression] },
  },
});
const model = {
  id: 'works',
  networks: [
    {
      id: 'site',
      name: 'Site',
      nodes: [
        numeric('rain', 'Rain', 'Normal(10, 4)'),
        numeric('wind', 'Wind', 'Normal(6, 1)'),
        numeric('cost', 'Cost', 'Arithmetic(rain * wind)'),
      ],
      links: [
        { parent: 'rain', child: 'cost' },
        { parent: 'wind', child: 'cost' },
      ],
    },
  ],
  links: [],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  settings: { engine: 'particle', particle: { count: 4000, seed: 7 } },
};

test('nodes of a case are analysed in pairs, by their tails and as a surface', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Works.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await engineIsReady(application);
  await dropFile(application, path);
  await titleShows(application, 'Works.cmpx');

  // The case is calculated on the way.
  await newAnalysis(application, 'Dependency analysis');
  await press(application, 'Select all');
  await calculateHere(application);
  const matrix = page.getByRole('img', { name: 'Dependency matrix' });
  await matrix.waitFor();
  await page.getByText('up to date (TRAVEX)').waitFor();
  await press(application, 'Pearson');
  await page.getByText('up to date (TRAVEX)').waitFor();

  // Rain's row, the column of the cost.
  const grid = (await matrix.locator('rect[fill="transparent"]').boundingBox())!;
  // The matrix is three by three. The middle of the third column lies at 2.5 / 3 = 5/6 of the
  // width, that of the first row at 0.5 / 3 = 1/6 of the height; in a grid of 300 by 300 that is
  // 250 across and 50 down.
  const cell = { x: grid.x + (5 / 6) * grid.width, y: grid.y + grid.height / 6 };
  await page.mouse.move(cell.x, cell.y);
  await page.getByText('Rain × Cost').waitFor();
  await page.mouse.click(cell.x, cell.y);
  // The click has to carry over the two nodes of the cell, so two of three are already chosen and
  // nothing is selected by hand.
  await page.getByText('Nodes (2 of 3)').waitFor();
  await calculateHere(application);
  const scatter = page.getByRole('img', { name: 'Bivariate scatter' });
  await scatter.waitFor();
  const all = await scatter.locator('circle').count();
  // The mouse works in coordinates of the visible page, so the chart is scrolled into view before
  // its box is measured.
  await scatter.scrollIntoViewIfNeeded();
  const plot = (await scatter.boundingBox())!;
  await page.mouse.move(plot.x + 100, plot.y + 30);
  await page.mouse.down();
  // `steps` sends moves on the way, so the chart sees a drag over 200 by 170 pixels. Points
  // outside that area are then no longer drawn, which is what the falling number of circles shows.
  await page.mouse.move(plot.x + 300, plot.y + 200, { steps: 3 });
  await page.mouse.up();
  await expect.poll(() => scatter.locator('circle').count()).toBeLessThan(all);
  await scatter.getByText('reset zoom').click();
  await expect.poll(() => scatter.locator('circle').count()).toBe(all);

  await newAnalysis(application, 'Tail and risk analysis');
  await press(application, 'Select all');
  await calculateHere(application);
  await page.getByRole('img', { name: 'Loss exceedance curves' }).waitFor();
  const percentile = page.getByRole('textbox', { name: 'Percentile' });
  await percentile.fill('97.5');
  await page.keyboard.press('Tab');
  // What is no number in the end changes nothing, though it began as one.
  await percentile.fill('');
  // Typed key by key, so the field passes through `9` and `95`, both valid numbers, before the
  // comma spoils it. After Tab the field has to return to 97.5, not to 95.
  await percentile.pressSequentially('95,5');
  await page.keyboard.press('Tab');
  await page.getByRole('alert').getByText('Numbers need a decimal point').waitFor();
  expect(await percentile.inputValue()).toBe('97.5');
  const copy = page.getByRole('button', { name: 'Copy tables' });
  // Splits the copied text into lines and cells. Row 1 is that of Rain, where Normal(10, 4) has a
  // variance of 4 and so a standard deviation of 2; the 97.5 percentile lies 1.96 of these above
  // the mean, at 13.92.
  const figures = async () => (await copied(application, copy)).split('\n').map((line) => line.split('\t'));
  // The level was not stored: the engine is asked for it.
  await expect.poll(async () => Number((await figures())[1][3])).toBeCloseTo(10 + 2 * 1.96, 2);
  // Skips the headings and the first two nodes to reach the third. Its figures must rise from the
  // mean to the value at the percentile and on to the one beyond it.
  const [, , , [, name, mean, value, , beyond]] = await figures();
  expect(name).toBe('Cost');
  expect(Number(value)).toBeGreaterThan(Number(mean));
  expect(Number(beyond)).toBeGreaterThan(Number(value));

  await newAnalysis(application, 'Response surface analysis');
  const target = page.getByRole('combobox', { name: 'Target', exact: true });
  // Going on with Tab chooses nothing.
  await target.click();
  // The list has to be open before Tab is pressed, or the test would not show that leaving an open
  // list chooses nothing.
  await page.getByRole('option', { name: 'Cost' }).waitFor();
  await page.keyboard.press('Tab');
  expect(await target.inputValue()).toBe('');
  await target.pressSequentially('Cost');
  await page.keyboard.press('Enter');
  for (const driver of ['Rain', 'Wind']) await page.getByRole('checkbox', { name: driver }).click();
  await calculateHere(application);
  await page.getByRole('img', { name: 'Response surface' }).waitFor();
  await page.getByRole('tab', { name: 'Response surface' }).click();
  // Matches only the beginning, as the image's name may go on after these words.
  await page.getByRole('img', { name: /^Response surface in three dimensions/ }).waitFor();
});

/**
 * Playwright refuses to click when a locator matches several elements, so one of them has to be
 * picked.
 */
async function newAnalysis(application: Application, kind: string) {
  // On an analysis's own page the way back comes last.
  await application.page.getByRole('button', { name: 'Analyses', exact: true }).last().click();
  await press(application, 'New analysis');
  await application.page.getByRole('menuitem', { name: kind }).click();
}

/** The button of the analysis, not that of the workbench. */
const calculateHere = ({ page }: Application) =>
  page.getByRole('button', { name: 'Calculate', exact: true }).last().click();
