/*
 * Asks two causal questions of the kidney stones model through the real pages: the effect of Open
 * surgery on Cured, then a counterfactual for the case "Seen: small cut". Both analyses are set up
 * by choosing options, calculated, and compared with percentages shown on the page. The
 * observations of that case are then changed, and its stored answer must be marked out of date
 * while the case "All patients" stays unmarked. The steps build on one another, since the last
 * part needs the counterfactual already calculated.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApplication } from './application';
import { card, dropFile, engineIsReady, press, section, titleShows } from './workbenchPage';

const STONES = 'library/examples/kidney-stones/The better treatment that looked worse.cmpx';

test('effects and counterfactuals are asked on their pages, and told to be old after a change', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Stones.cmpx');
  // The model is opened from a copy in the application's documents, so the changes made below stay
  // away from the example in the library.
  writeFileSync(path, readFileSync(STONES));
  await engineIsReady(application);
  await dropFile(application, path);
  await titleShows(application, 'Stones.cmpx');
  // Takes the second of the buttons with this exact name, so it depends on their order in the
  // page. The locator is looked up again at each call, which lets one helper serve both analyses.
  const calculate = () => page.getByRole('button', { name: 'Calculate', exact: true }).nth(1).click();
  const choose = async (label: string, option: string) => {
    await page.getByRole('group', { name: label, exact: true }).getByRole('combobox').click();
    // The option is looked up in the whole page and not inside the labelled group, unlike the
    // combobox that opens it.
    await page.getByRole('option', { name: option, exact: true }).click();
  };

  await press(application, 'Analyses');
  await press(application, 'New analysis');
  await page.getByRole('menuitem', { name: 'Causal effects' }).click();
  await page.getByText('Pick an outcome.').waitFor();
  await choose('Outcome', 'Cured');
  await press(application, 'Choose nodes');
  await page.getByRole('checkbox', { name: 'Open surgery' }).click();
  await page.keyboard.press('Escape');
  await page.getByText('Identifiable — adjust for { Large stone }.').waitFor();
  await calculate();
  await page.getByText('likely 83.3% vs 77.9%').waitFor();

  await page.getByRole('button', { name: 'Analyses', exact: true }).last().click();
  await press(application, 'New analysis');
  await page.getByRole('menuitem', { name: 'Counterfactual' }).click();
  await choose('Show case', 'Seen: small cut');
  await press(application, 'Add do( )');
  await choose('Node', 'Open surgery');
  await choose('set to', 'True');
  await press(application, 'Add');
  await calculate();
  // Among those who got the small cut are more small stones.
  await page.getByText('likely, vs factual 82.6%').waitFor();

  // A finding in this case changes its answer, and no other.
  await press(application, 'Open the counterfactual network');
  await press(application, 'Network');
  await card(application, 'Large stone').click();
  const observation = await section(application, 'Observation');
  await observation.getByRole('combobox').first().click();
  await page.getByRole('option', { name: 'True' }).click();
  // Who turns to do() sets nothing yet, and reads nothing else.
  const entry = observation.getByRole('combobox', { name: 'State of Large stone in Seen: small cut' });
  // The finding must have arrived before it is turned into do(), or the next check could pass on
  // an entry that was never set.
  await expect.poll(() => entry.innerText()).toBe('True');
  await observation.getByRole('button', { name: 'obs' }).last().click();
  await expect.poll(() => entry.innerText()).toBe('set do()…');
  await press(application, 'Analyses');
  await page.getByRole('tab', { name: 'Results' }).click();
  const old = page.getByText('Out of date: the network or the case’s observations. Recalculate to update.');
  await old.waitFor();
  await choose('Show case', 'All patients');
  // The same locator is counted again for the other case. Polling gives the page time to switch.
  await expect.poll(() => old.count()).toBe(0);
});
