/*
 * Links networks with each other and checks what passes between them: on the map by dragging,
 * through the side panel, and in the saved file. Each test writes a model to disk, drops it on the
 * window and waits for the title before it touches anything. The models are built so that a link
 * shows in the result, through a mean that changes, states that differ or a step that is stored.
 * Pointer drags go through one helper at the end, which keeps to plain mouse events so that a held
 * key stays in force.
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import type { NetworkLink } from '../common/document/documentTypes';
import { startApplication, until } from './application';
import { calculate, card, dropFile, press, section, titleShows } from './workbenchPage';

/**
 * The role becomes a flag of that name, so "output" adds output: true. Without a role nothing is
 * spread in, and the node stays private to its network.
 */
const number = (id: string, name: string, expression: string, role?: 'input' | 'output') => ({
  id,
  name,
  configuration: {
    type: 'ContinuousInterval',
    simulated: true,
    table: { type: 'Expression', expressions: [expression] },
    ...(role && { [role]: true }),
  },
});
/**
 * Price is twice the days lost. By itself Days lost has mean 0, but once it is fed by Delay with
 * mean 40 the price must come out near 80, so the result tells whether the link works.
 */
const model = {
  id: 'works',
  networks: [
    { id: 'site', name: 'Site', nodes: [number('delay', 'Delay', 'Normal(40,4)', 'output')], links: [] },
    {
      id: 'costs',
      name: 'Costs',
      nodes: [
        number('days', 'Days lost', 'Normal(0,1)', 'input'),
        number('price', 'Price', 'Arithmetic(days*2)'),
      ],
      links: [{ parent: 'days', child: 'price' }],
    },
  ],
  groups: [{ id: 'g', label: 'Ground', members: ['site'] }],
  links: [],
  annotations: [{ id: 'note', position: { x: 0, y: -160 }, text: 'Who pays for the delay?' }],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
  settings: { engine: 'dd' },
};

test('two networks are linked on the map, and one reads what the other passes', async () => {
  const application = await startApplication();
  const { page } = application;
  const open = async (name: string, content: object) => {
    const path = join(application.documents, name);
    writeFileSync(path, JSON.stringify(content));
    await dropFile(application, path);
    await titleShows(application, name);
  };
  // Networks that take the place of another file's are not selected: one key would delete them all.
  await open('Before.cmpx', {
    id: 'before',
    networks: [{ id: 'first', name: 'First', nodes: [], links: [] }],
    dataSets: model.dataSets,
  });
  await press(application, 'Model');
  // The first file has to be on the map before the second takes its place, otherwise the
  // replacement would not be tested.
  await card(application, 'First').waitFor();
  await open('Works.cmpx', model);
  await card(application, 'Costs').waitFor();
  expect(await page.locator('.react-flow__node.selected').count()).toBe(0);

  // Handles and other elements may share a label, so both conditions must hold for the same
  // element.
  const port = (name: string) => page.locator('.react-flow__handle').and(page.getByLabel(name));
  const editor = page.getByRole('dialog', { name: 'Link' });
  await card(application, 'Costs').click({ position: { x: 40, y: 12 } });
  // From card to card the line leads to where nodes are marked and linked.
  await page.keyboard.down('Alt');
  await page.getByText('Drag an output node onto an input node').waitFor();
  await drag(card(application, 'Costs'), card(application, 'Site'));
  await page.keyboard.up('Alt');
  const connections = page.getByRole('dialog', { name: /^Connections — Costs/ });
  await connections.press('Escape');
  // The next drag needs a free map, so the test waits until the dialog has left the page.
  await connections.waitFor({ state: 'detached' });
  // The view may still be moving when the first line is drawn.
  await until('the link is drawn', async () => {
    await drag(port('Output: Delay (delay)'), port('Input: Days lost (days)'));
    return editor.isVisible();
  });
  await editor.getByText('Site · Delay → Costs · Days lost').waitFor();
  // While the editor has the keyboard, no key deletes what is selected on the map.
  await page.keyboard.press('Delete');
  expect(await card(application, 'Costs').count()).toBe(1);
  // Passing a statistic hands over one number instead of the whole distribution, and the collapsed
  // group below must show this kind on its line.
  await editor.getByRole('radio', { name: 'Statistic Pass one number' }).click();
  await editor.getByRole('button', { name: 'Done' }).click();
  await calculate(application);

  // A group that is collapsed passes the same, and its networks come back to where they were.
  const site = card(application, 'Site');
  const place = await site.boundingBox();
  await site.getByRole('button', { name: 'Collapse group' }).click();
  await card(application, 'Ground').getByText('Costs ×1 Statistic').waitFor();
  await press(application, 'Undo');
  // Polls, because the card may take a moment to return to exactly the box it had before the group
  // was collapsed.
  await expect.poll(() => site.boundingBox()).toEqual(place);

  await card(application, 'Costs').dblclick({ position: { x: 40, y: 12 } });
  // The value is simulated or rounded, so both 79.99 and anything that begins with 80 will do.
  await card(application, 'Price')
    .getByText(/^(79\.99|80)/)
    .waitFor();
});

test('nodes of one id in two networks keep their own states', async () => {
  // Both networks use the node id "season" but give it different states, so a lookup by node id
  // alone would mix them up.
  const season = (states: string[], role: 'input' | 'output') => ({
    id: 'season',
    name: 'Season',
    configuration: { type: 'Labelled', states, [role]: true },
  });
  const ends = { sourceNetwork: 'a', sourceNode: 'season', targetNetwork: 'b', targetNode: 'season' };
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Seasons.cmpx');
  // The receiving network stands first in the list, so it is the one on the canvas at the start,
  // and its states are expected first.
  const networks = [
    { id: 'b', name: 'Beach', nodes: [season(['Empty', 'Full'], 'input')], links: [] },
    { id: 'a', name: 'Air', nodes: [season(['Cold', 'Warm'], 'output')], links: [] },
  ];
  writeFileSync(path, JSON.stringify({ networks, links: [ends], dataSets: [{ id: 'Case 1' }] }));
  await dropFile(application, path);
  await titleShows(application, 'Seasons.cmpx');
  await press(application, 'Network');
  await card(application, 'Season').click();

  const fields = (await section(application, 'States')).getByRole('textbox');
  // Reads the fields afresh at each call, so the same function serves for Beach and, after the
  // jump along the connection, for Air.
  const states = () => fields.evaluateAll((found) => found.map((field) => (field as HTMLInputElement).value));
  expect(await states()).toEqual(['Empty', 'Full']);
  await (await section(application, 'Connections')).getByRole('button', { name: /^fed by Season/ }).click();
  await titleShows(application, /Air$/);
  expect(await states()).toEqual(['Cold', 'Warm']);
  // A field that is only passed stores nothing.
  await fields.first().click();
  await page.keyboard.press('Tab');
  // The pattern has no room between the file name and the next line, so a mark for unsaved changes
  // there would make it fail.
  await titleShows(application, /Seasons\.cmpx\n· Air$/);
});

test('the step that other networks read does not narrow a link into a second network over time', async () => {
  const application = await startApplication();
  const { page } = application;
  const path = join(application.documents, 'Tides.cmpx');
  // The node takes its role as its id, so Sand and Quay both have a node "input" and differ only
  // by network. What is passed as more is spread last and can make the network one over time.
  const network = (id: string, name: string, role: 'input' | 'output', more = {}) => {
    const node = { id: role, name: `${name} ${role}`, configuration: { type: 'Boolean', [role]: true } };
    return { id, name, nodes: [node], links: [], ...more };
  };
  const overTime = { kind: 'dynamic', dbn: { horizon: 4 } };
  const networks = [
    network('tide', 'Tide', 'output', overTime),
    network('sand', 'Sand', 'input', overTime),
    network('quay', 'Quay', 'input'),
  ];
  writeFileSync(path, JSON.stringify({ networks, dataSets: [{ id: 'Case 1' }] }));
  await dropFile(application, path);
  await titleShows(application, 'Tides.cmpx');
  await press(application, 'Model');
  await page.locator('[data-network-id=tide]').click();
  const connections = await section(application, 'Connections');
  await connections.getByRole('button', { name: 'Tide output' }).click();
  await connections.getByRole('combobox', { name: 'When' }).click();
  await page.getByRole('option', { name: 'Step +2' }).click();
  // The order matters for the check below: Sand, which also runs over time, is linked first, and
  // Quay, which does not, second. The chosen step belongs on the link to Quay alone.
  for (const name of ['Sand input', 'Quay input']) await connections.getByRole('button', { name }).click();
  await connections.getByText('Linked to Quay input').waitFor();
  await page.keyboard.press('Control+s');
  // The file as first written has no "model" entry, so this gives undefined until the save
  // arrives, and the poll goes on. A link without a step also reads as undefined, hence
  // [undefined, 2].
  const steps = () =>
    JSON.parse(readFileSync(path, 'utf8')).model?.links.map(({ step }: NetworkLink) => step);
  await expect.poll(steps).toEqual([undefined, 2]);
});

/**
 * hover waits for its element and moves the pointer there, so the button goes down over the first
 * and comes up over the second. A key held by the caller, such as Alt, stays down throughout.
 */
async function drag(from: Locator, to: Locator) {
  await from.hover();
  await from.page().mouse.down();
  await to.hover();
  await from.page().mouse.up();
}
