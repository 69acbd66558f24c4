/*
 * Takes a sensitivity analysis through its life in the real application: set up on a model dropped
 * as a file, calculated, drawn as a tornado chart, saved, and flagged once the network differs.
 * The steps build on each other, since the flag can only appear for a result that was calculated
 * before the change.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApplication } from './application';
import { card, dropFile, engineIsReady, press, titleShows } from './workbenchPage';

/**
 * A continuous node whose value is drawn from one expression, which may name other nodes by id.
 */
const simulated = (id: string, name: string, expression: string) => ({
  ...{ id, name },
  configuration: {
    ...{ type: 'ContinuousInterval', simulated: true, states: [] },
    table: { type: 'Expression', expressions: [expression] },
  },
});
/**
 * Delay is wind minus crew, so its mean is 10 − 5 = 5. Wind has the wider spread of the two, which
 * makes it the stronger driver, and a higher wind raises the delay.
 */
const model = {
  networks: [
    {
      ...{ id: 'port', name: 'Port' },
      nodes: [
        simulated('wind', 'Wind', 'Normal(10, 9)'),
        simulated('crew', 'Crew', 'Normal(5, 1)'),
        simulated('delay', 'Delay', 'wind - crew'),
      ],
      links: ['wind', 'crew'].map((parent) => ({ parent, child: 'delay' })),
    },
  ],
  settings: { particle: { count: 2000 } },
  dataSets: ['Monday', 'Friday'].map((id) => ({ id, observations: [], results: [] })),
};

test('a sensitivity analysis calculates its case, is flagged after a change, and is kept in the file', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Port.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await engineIsReady(application);
  await dropFile(application, path);
  await titleShows(application, 'Port.cmpx');
  await press(application, 'TRAVEX');
  await press(application, 'Analyses');
  await press(application, 'New analysis');
  await page.getByRole('menuitem', { name: 'Sensitivity analysis' }).click();

  const target = page.getByRole('combobox', { name: 'Target node' });
  await target.focus();
  // Selects what the field already holds, so that typing replaces it and the list narrows to
  // Delay.
  await page.keyboard.press('Control+A');
  await page.keyboard.type('del');
  await page.getByRole('option', { name: 'Delay' }).click();
  // The first one is that of the workbench.
  await page.getByRole('button', { name: 'Calculate', exact: true }).last().click();
  await page.getByRole('tab', { name: 'Tornado chart' }).click();
  const chart = page.getByRole('img', { name: 'Tornado chart — Delay' });
  await expect.poll(() => chart.locator('text').allTextContents()).toContain('Wind ▲');
  // The chart's texts come in drawing order, so Wind before Crew means that the stronger driver
  // stands on top. Four letters are compared to leave out the arrow after each name.
  const names = (await chart.locator('text').allTextContents()).filter((text) => /^(Wind|Crew)/.test(text));
  expect(names.map((name) => name.slice(0, 4))).toEqual(['Wind', 'Crew']);
  await page.getByText(/^up to date/).waitFor();

  // The file keeps the result; a change of the network then puts it out of date.
  await page.keyboard.press('Control+S');
  // Polled, because the key press returns before the file is written.
  await expect.poll(() => readFileSync(path, 'utf8')).toContain('tornadoGraphs');
  await press(application, 'Network');
  await card(application, 'Crew').click();
  await page.keyboard.press('Delete');
  await press(application, 'Analyses');
  await page.getByText(/^The model has changed since this analysis was computed/).waitFor();
});
