/*
 * Takes data through the whole path of an analysis: typed in or opened from a file, checked by a
 * dialog, learned, shown as figures, then learned again after a change. Each test waits for texts
 * that appear only when a step has finished, so the order of the waits is part of the test. The
 * data files are computed from known rules with small fixed deviations, which lets the results be
 * compared with the numbers that went in. The tests also cover what is refused or left out, and
 * what undo sees as one step.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApplication } from './application';
import { engineIsReady, press } from './workbenchPage';

test('a probability is learned from data, and learned anew when its data change', async () => {
  const application = await startApplication();
  const { page } = application;
  await engineIsReady(application);
  const cell = (name: string) => page.getByRole('textbox', { name, exact: true });
  // The name is matched as a part of the row's text, so "p 0.6462▲" finds a row that shows more
  // than this figure.
  const figure = (name: string) => page.getByRole('row', { name });

  await press(application, 'New model');
  await page.getByRole('searchbox', { name: 'Search network types' }).fill('probability of success');
  await page.getByRole('button', { name: /^Probability of success/ }).click();
  const dialog = page.getByRole('dialog', { name: /Probability of success/ });
  await dialog.getByLabel('Network name').fill('Pumps');
  // 21 successes in 20 trials cannot be, so the dialog must stay open with a message. The second
  // value, 12, is accepted, and the figure below rests on it.
  await cell('Row 1, successes (x)').fill('21');
  await press(application, 'Analyse');
  await dialog.getByRole('alert').getByText('Group A: successes (21) cannot exceed trials (20).').waitFor();
  await cell('Row 1, successes (x)').fill('12');
  await press(application, 'Analyse');
  // It is calculated as soon as it shows.
  await figure('p 0.6462▲').waitFor();
  await page.getByText('Probability of success (Beta-Binomial) · data set “Pumps data” · exact').waitFor();
  // What its page computes by itself after it, such as tests, is one step with it.
  await page.getByRole('button', { name: 'Recalculate', exact: true, disabled: true }).waitFor();
  await press(application, 'Undo');
  // One undo must exhaust the history, because the analysis and what was computed after it count
  // together.
  expect(await page.getByRole('button', { name: 'Undo', exact: true }).isEnabled()).toBe(false);
  await press(application, 'Redo');
  await figure('p 0.6462▲').waitFor();

  // The frame has buttons of the same names.
  const pressOnPage = (name: string) => page.getByRole('button', { name, exact: true }).last().click();
  // Without a change there is nothing to undo.
  await pressOnPage('Settings');
  await press(application, 'Analyse again');
  await dialog.waitFor({ state: 'detached' });
  await page.getByRole('button', { name: 'Recalculate', exact: true, disabled: true }).waitFor();
  // This undo takes back the analysis itself. If analysing again with the same settings had added
  // a step, Undo would still be enabled afterwards.
  await press(application, 'Undo');
  expect(await page.getByRole('button', { name: 'Undo', exact: true }).isEnabled()).toBe(false);
  await press(application, 'Redo');
  await figure('p 0.6462▲').waitFor();

  // Now the settings do change: each group gets its own p, and the spread between groups is
  // learned from the data. The "Population" tab exists to show what the groups have in common.
  await pressOnPage('Settings');
  await dialog.getByRole('button', { name: 'Per-group p' }).click();
  await dialog.getByRole('button', { name: 'Learn from data' }).click();
  await dialog.getByRole('button', { name: 'Mean & spread (μ, s)' }).click();
  await press(application, 'Analyse again');
  await page.getByRole('button', { name: 'Population (2)' }).click();
  await figure('Population mean (μ)').first().waitFor();
  expect(await dialog.count()).toBe(0);

  await pressOnPage('Analyses');
  await page.getByRole('tab', { name: /^Data sets/ }).click();
  // Changing the data does not calculate at once; the message says that the analysis was updated
  // and still has to be calculated.
  await cell('Row 1, successes (x)').fill('3');
  await press(application, 'Save');
  await page.getByText('Saved. Updated the analysis: Pumps - calculate it to see the new results.').waitFor();
});

test('a data file is opened and a regression learned from it, then anew with fewer inputs', async () => {
  const application = await startApplication();
  const { page, dialogs, documents } = application;
  // Two a month for each metre, five more at the quay, and one month without its load.
  const rows = Array.from({ length: 24 }, (_, i) => {
    // Wear is 10 plus 2 for each unit of load, plus 5 at the quay, plus a small deviation. R1 has
    // load 7 at the quay, so it gets 10 + 14 + 5 - 0.1 = 28.9. R3 is computed with load 9, but its
    // load is written as a blank, which gives the one incomplete row the dialog reports.
    const [place, load] = [i % 2 ? 'quay' : 'yard', (i * 7) % 12];
    const noise = [0.2, -0.1, 0.1, -0.2][(i * 5) % 4];
    return [`R${i}`, place, i === 3 ? '' : load, 10 + 2 * load + (i % 2 ? 5 : 0) + noise].join();
  });
  writeFileSync(join(documents, 'wear.csv'), ['record,place,load,wear', ...rows].join('\n'));
  await engineIsReady(application);
  await press(application, 'Open data file');
  await dialogs.click('wear.csv', 2);
  await page.getByPlaceholder('Search analysis types').fill('linear regression');
  await page.getByRole('button', { name: /^Linear regression/ }).click();

  const dialog = page.getByRole('dialog', { name: /^Linear regression/ });
  await dialog.getByText('No input is ticked: only the average is learned.').waitFor();
  await dialog.getByRole('button', { name: 'Select all' }).click();
  // The names of the rows stay out.
  await dialog.getByText('regressors: load · categories: place · left out: record · 24 rows').waitFor();
  await dialog.getByText('1 of 24 rows have a blank in a column the model reads').waitFor();
  await press(application, 'Analyse');
  await page.getByText('Linear regression of wear, identity link, on load; with place').waitFor();
  // The learned effect of load must come close to the 2 that the rows were made with; the pattern
  // allows 1.9, 2.0 or a plain 2.
  await page
    .getByRole('row', { name: /^load (1\.9|2\.0|2 )/ })
    .first()
    .waitFor();

  await page.getByRole('button', { name: 'Settings', exact: true }).last().click();
  await dialog.getByRole('checkbox', { name: 'place', exact: true }).click();
  await press(application, 'Analyse again');
  // The full stop directly after "load" matters: with place still among the inputs the sentence
  // would go on with "; with place".
  await page.getByText(/^Linear regression of wear, identity link, on load\./).waitFor();
  expect(await dialog.count()).toBe(0);

  await page.getByRole('button', { name: 'Analyses', exact: true }).last().click();
  await page.getByRole('tab', { name: /^Data sets/ }).click();
  // A decimal comma does not make a number here, so the row is saved but left out of the analysis,
  // and the page names the row, the column and the text.
  await page.getByRole('textbox', { name: 'Row 2, load', exact: true }).fill('6,5');
  await press(application, 'Save');
  await page.getByText('Left out: row 2 (load: “6,5” is not a number).').waitFor();
});

test('a series that stands newest first is turned round, learned, and forecast from its newest value', async () => {
  const application = await startApplication();
  const { page, dialogs, documents } = application;
  // The depth rises by 1 a day from 1 January 2024, with deviations of at most 0.3. Days past 31
  // roll over into February, so the last row, i = 39, is 2024-02-09 with 39 + 1 + 0.1 = 40.1.
  const rows = Array.from({ length: 40 }, (_, i) => {
    const noise = [0.3, -0.2, 0.1, -0.3, 0.2][(i * 3) % 5];
    return `${new Date(Date.UTC(2024, 0, 1 + i)).toISOString().slice(0, 10)},${i + 1 + noise}`;
  });
  // reverse puts the newest day first, which the dialog must notice and offer to mend.
  writeFileSync(join(documents, 'depth.csv'), ['day,depth', ...rows.reverse()].join('\n'));
  await engineIsReady(application);
  await press(application, 'Open data file');
  await dialogs.click('depth.csv', 2);
  await page.getByPlaceholder('Search analysis types').fill('local linear trend');
  await page.getByRole('button', { name: /^Local linear trend/ }).click();
  const dialog = page.getByRole('dialog', { name: /^Local linear trend/ });
  await press(application, 'Analyse');
  await dialog.getByRole('alert').getByText('The rows stand newest first.').waitFor();
  await press(application, 'Turn them round');
  await press(application, 'Analyse');
  await page.getByText('40 values of depth; forecasts 5 steps ahead').waitFor();
  await page.getByRole('tab', { name: 'Forecast' }).click();
  // The newest value is 40.1 and the trend adds about 1, so 40 or 41 is right. Read in the wrong
  // direction, the series would fall towards 0 instead.
  await page.getByText(/^The next value is expected near 4[01]/).waitFor();
});
