/*
 * Opens a model of two networks, one of them in a group, and checks that a search moves to the
 * network with the match and that renaming a group obeys the key that ends it. The title tells
 * which network is open, and the tree tells what the group is called.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { test } from 'vitest';
import { startApplication } from './application';
import { dropFile, press, titleShows } from './workbenchPage';

const node = (id: string) => ({
  id,
  name: id,
  configuration: { type: 'Boolean', table: { type: 'Manual', probabilities: [[0.5], [0.5]] } },
});
const model = {
  networks: [
    { id: 'weather', name: 'Weather', nodes: [node('rain')], links: [] },
    { id: 'road', name: 'Road', nodes: [node('slip')], links: [] },
  ],
  groups: [{ id: 'g', label: 'Outside', members: ['weather'] }],
  links: [],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
};

test('find leads into another network, and a group takes the name that was typed unless Escape ended it', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Road.cmpx');
  writeFileSync(path, JSON.stringify(model));
  await dropFile(application, path);
  await titleShows(application, /Road.cmpx.*Weather/s);

  await page.locator('.react-flow__node').getByText('rain', { exact: true }).click();
  await page.keyboard.press('Control+f');
  // `sli` occurs in `slip` alone, a node of the network that is not shown, so the single match can
  // only be reached by changing networks.
  await page.getByRole('dialog', { name: 'Find' }).getByRole('textbox').fill('sli');
  await page.getByText('1 of 1').waitFor();
  await page.keyboard.press('Enter');
  // The file name contains `Road` too, so the pattern asks for it again at the very end, where the
  // network's name stands.
  await titleShows(application, /Road.cmpx.*Road$/s);
  await page.keyboard.press('Escape');

  const group = (name: string) => page.getByRole('treeitem', { name: `${name}, 1`, exact: true });
  // The order matters, since both rounds look for the group as `Outside`. Escape leaves that name
  // in place for the second round; with Enter first, the group would already be called `Around`.
  for (const [name, key, shown] of [
    ['Inside', 'Escape', 'Outside'],
    ['Around', 'Enter', 'Around'],
  ]) {
    await group('Outside').hover();
    await press(application, 'Outside group actions');
    await page.getByRole('menuitem', { name: 'Rename' }).click();
    await page.getByLabel('Group name').fill(name);
    await page.keyboard.press(key);
    await group(shown).waitFor();
  }
});
