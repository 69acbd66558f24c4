/*
 * Each test opens a small model in the running application and checks where key presses end up: in
 * the text being written, on the canvas, in a dialog or in a data cell. openModel writes the model
 * to a file, drops that file on the window and returns helpers bound to that one application. The
 * tests press keys in the order a user would and then read the cards, titles or fields, mostly by
 * polling, because the page follows a key with some delay. Where a key must do nothing, the check
 * is that the nodes or values are the same as before.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { startApplication } from './application';
import {
  asks,
  card,
  dropFile,
  engineIsReady,
  networksAre,
  press,
  section,
  titleShows,
} from './workbenchPage';

/**
 * Builds a node with three states whose table has one row per state and one column per combination
 * of parent states. With columns = 3 the rows are [0.5, 0.5, 0.5], [0.3, 0.3, 0.3] and [0.2, 0.2,
 * 0.2], so every column still sums to 1.
 */
const node = (id: string, name: string, x: number, columns = 1) => ({
  id,
  name,
  graphics: { graph: { position: { x, y: 0 } } },
  configuration: {
    type: 'Labelled',
    states: ['No', 'Yes', 'Unknown'],
    table: { type: 'Manual', probabilities: [0.5, 0.3, 0.2].map((share) => Array(columns).fill(share)) },
  },
});
/**
 * Flood gets three columns because its parent Soil has three states. Tests look for these names
 * and ids, and those that need another model spread this one and replace its networks, which keeps
 * the data set "Case 1".
 */
const model = {
  id: 'keys',
  networks: [
    {
      id: 'weather',
      name: 'Weather',
      mapPosition: { x: 0, y: 0 },
      nodes: [node('rain', 'Rain', 0), node('soil', 'Soil', 260), node('flood', 'Flood', 520, 3)],
      links: [{ parent: 'soil', child: 'flood', label: 'holds' }],
      annotations: [{ id: 'note', position: { x: 0, y: 200 }, text: 'River' }],
    },
    { id: 'harm', name: 'Harm', mapPosition: { x: 400, y: 0 }, nodes: [node('loss', 'Loss', 0)], links: [] },
  ],
  links: [],
  dataSets: [{ id: 'Case 1', observations: [], results: [] }],
};

/**
 * The model passed in needs a node named Rain in the network that is shown first, since the wait
 * for that card is the sign that the canvas is ready. Every call starts an application for itself,
 * so what one test deletes is still there for the next.
 */
async function openModel(opened: object = model) {
  const application = await startApplication();
  const path = join(application.documents, 'Keys.cmpx');
  writeFileSync(path, JSON.stringify(opened));
  await dropFile(application, path);
  await titleShows(application, 'Keys.cmpx');
  await press(application, 'Network');
  await card(application, 'Rain').waitFor();
  const { page } = application;
  return {
    application,
    page,
    key: (name: string) => page.keyboard.press(name),
    // The name is matched at its start, so a tree item may carry further text after it.
    inTree: (name: string) => page.getByRole('treeitem', { name: new RegExp(`^${name}`) }),
    choose: (name: string) => card(application, name).click({ position: { x: 60, y: 10 } }),
    // Polls until the ids match in the order of the cards in the page, so a test must list them in
    // that order, not merely name the right ones.
    nodesAre: (ids: string[]) =>
      expect
        .poll(() =>
          page
            .locator('.react-flow__node-bnNode')
            .evaluateAll((cards) => cards.map((each) => each.dataset.id)),
        )
        .toEqual(ids),
  };
}

const ALL = ['rain', 'soil', 'flood'];

test('whoever saves while writing goes on writing at the same place', async () => {
  const { application, page, key, choose, nodesAre } = await openModel();
  /** An "n" in the middle would add a node, and Backspace delete the chosen one. */
  const typeOn = async (text: string) => {
    // Text, save and more text have to end up in one entry. " Don" followed by "nn" less one
    // Backspace gives " Donn", so the note must read "River Donn"; the label "holds" becomes
    // "holds watern" in the same way.
    await page.keyboard.type(text);
    await key('Control+s');
    // The pattern accepts a title without "•" anywhere, which is how the test knows that the save
    // is done before it types on.
    await titleShows(application, /^[^•]*$/);
    await page.keyboard.type('nn');
    await key('Backspace');
  };

  await choose('Rain');
  const table = await section(application, 'Probability table');
  await table.getByRole('gridcell').first().click();
  await page.keyboard.type('0.2');
  await key('Control+s');
  await titleShows(application, /^[^•]*$/);
  // The cell ends as 0.25 only if the 5 is added to the 0.2 typed before the save. Had saving
  // closed the entry, the 5 would have started a new one or been lost.
  await page.keyboard.type('5');
  await key('Enter');
  await expect.poll(() => table.getByRole('gridcell').first().innerText()).toBe('0.25');

  await page.getByText('River', { exact: true }).dblclick();
  await typeOn(' Don');
  await key('Escape');
  await page.getByText('River Donn', { exact: true }).waitFor();

  await page.getByText('holds').dblclick();
  await typeOn(' water');
  await key('Enter');
  await page.getByText('holds watern', { exact: true }).waitFor();
  // Three nodes in the old order show that neither the letters nor Backspace reached the canvas.
  await nodesAre(ALL);
});

test('Delete takes what has the ring, and only from the canvas', async () => {
  const { application, page, key, inTree, choose, nodesAre } = await openModel();
  // Looks at selected cards of whatever kind, so it serves for nodes in a network and for networks
  // on the map alike.
  const rings = (ids: string[]) =>
    expect
      .poll(() =>
        page
          .locator('.react-flow__node.selected')
          .evaluateAll((cards) => cards.map((each) => each.dataset.id)),
      )
      .toEqual(ids);

  // A slip is mended after the name was stored, and a button that was pressed has gone.
  await choose('Flood');
  // The same name is filled in again, so Enter stores it and leaves the node as it was. Backspace
  // and Delete then belong to the text field.
  await page.getByRole('textbox', { name: 'Name', exact: true }).fill('Flood');
  await key('Enter');
  await key('Backspace');
  await key('Delete');
  await (await section(application, 'States')).getByRole('button', { name: 'Remove state' }).last().click();
  await press(application, 'Remove and clear');
  await key('Delete');
  await nodesAre(ALL);

  // The tree, the canvas and the commands have one selection.
  await inTree('Rain').click();
  await rings(['rain']);
  // The Control click adds Soil to the Rain chosen in the tree, so the command below has two nodes
  // to delete.
  await card(application, 'Soil').click({ position: { x: 60, y: 10 }, modifiers: ['Control'] });
  await rings(['rain', 'soil']);
  await key('Control+k');
  await page.keyboard.type('Delete node');
  await key('Enter');
  await nodesAre(['flood']);

  // What goes from the canvas leaves the keyboard there.
  await key('Control+z');
  await choose('Rain');
  await key('Delete');
  // After the first Delete nothing is selected, so the second must not move on to a neighbour. The
  // single undo that follows brings Rain back, so the second key left no step of its own.
  await key('Delete');
  await nodesAre(['soil', 'flood']);
  await key('Control+z');
  await nodesAre(ALL);

  await press(application, 'Model');
  await choose('Weather');
  await inTree('Harm').click();
  await rings(['harm']);
  // The ring is on Harm, but it was put there from the tree, so both networks must stay. After a
  // click on the card itself the same key does delete it.
  await key('Delete');
  await networksAre(application, ['Weather, weather', 'Harm, harm']);
  await choose('Harm');
  await key('Delete');
  await key('Delete');
  await rings([]);
  await expect.poll(() => page.locator('[data-network-id]').count()).toBe(1);
});

test('a model that is used stays as it was built', async () => {
  const { application, page, key, inTree, choose, nodesAre } = await openModel();
  await choose('Rain');
  // Deleting Rain first gives Control+z something to bring back; if undo worked in use, Rain would
  // reappear in the list below.
  await key('Delete');
  await press(application, 'Use');
  await choose('Soil');
  for (const name of ['Delete', 'Control+x', 'Control+v', 'Control+z']) await key(name);
  await nodesAre(['soil', 'flood']);
  await inTree('Harm').click({ button: 'right' });
  // allInnerTexts does not wait, so the menu has to be open before its items are read.
  await page.getByRole('menuitem', { name: 'Open network' }).waitFor();
  expect(await page.getByRole('menuitem').allInnerTexts()).toEqual([
    'Open network',
    'Calculate with ancestors',
  ]);
});

test('a double click answers no question that nobody has read', async () => {
  const { application, page, key } = await openModel();
  // The added node is an unsaved change, which is why "New model" asks before it discards
  // anything.
  await key('n');
  await press(application, 'Home');
  const start = page.getByRole('navigation', { name: 'File' }).getByRole('button', { name: 'New model' });
  await start.click();
  const discard = page.getByRole('alertdialog').getByRole('button', { name: 'Discard & new' });
  const { x, y } = (await discard.boundingBox())!;
  // A raw mouse click stands in for the second half of a double click: it lands on the button's
  // place without the checks a locator's click would make first. The question must survive it, and
  // after the pause a key press does answer.
  await page.mouse.click(x + 5, y + 5);
  await page.waitForTimeout(600);
  expect(await discard.count()).toBe(1);
  await discard.press(' ');
  await page.getByRole('searchbox', { name: 'Search network types' }).waitFor();
});

test('a number typed after Enter takes the place of the one before', async () => {
  const { application, page, choose } = await openModel();
  await choose('Rain');
  const constants = await section(application, 'Constants');
  await press(application, 'Add constant');
  const observation = await section(application, 'Observation');
  await observation.getByRole('button', { name: 'Soft', exact: true }).click();
  for (const field of [
    constants.getByLabel('Value of the constant', { exact: true }),
    observation.getByLabel('Weight of Yes', { exact: true }),
  ]) {
    await field.fill('12');
    await page.keyboard.press('Enter');
    // The typing goes on without a new click, so "13" must replace the "12"; an entry that merely
    // continued would read "1213".
    await page.keyboard.type('13');
    await page.keyboard.press('Enter');
    expect(await field.inputValue()).toBe('13');
  }
});

test('values typed one after the other all arrive while the model calculates by itself, and undone ones stay so', async () => {
  const variables = ['a', 'b', 'c'].map((name) => ({ name, value: 1 }));
  const table = { type: 'Expression', expressions: ['Poisson(a + b + c)'], probabilities: [] };
  const configuration = { type: 'IntegerInterval', simulated: true, states: [], variables, table };
  // The spread comes first, so the count configuration replaces the labelled one that node builds.
  const rain = { ...node('rain', 'Rain', 0), configuration };
  const networks = [{ id: 'weather', name: 'Weather', nodes: [rain], links: [] }];
  const { application, page, key } = await openModel({ ...model, networks });
  await engineIsReady(application);
  await press(application, 'Auto-calc');
  await page
    .locator('footer')
    .getByText(/Calc \(/)
    .waitFor();
  await press(application, 'Data');
  const field = (name: string) => page.getByLabel(`${name} of Rain in Case 1`);
  const values = () => Promise.all(variables.map(({ name }) => field(name).inputValue()));
  await field('a').click();
  // Tab carries the entry from a to b to c, so a calculation that redrew the fields and took the
  // focus away would lose a value.
  for (const value of ['25', '35', '45']) {
    await page.keyboard.type(value, { delay: 50 });
    await key('Tab');
    // The calculation begins after a pause.
    await page.waitForTimeout(400);
  }
  expect(await values()).toEqual(['25', '35', '45']);

  await key('Control+z');
  await expect.poll(values).toEqual(['25', '35', '']);
  // Entering the emptied field and leaving it again must not store the undone 45 a second time.
  await field('c').click();
  await key('Tab');
  expect(await values()).toEqual(['25', '35', '']);

  // What is refused is told, and the keys answer that.
  await page.locator('[data-cell="0,0"]').click();
  // A Poisson value is a whole number, so 2.5 is refused with a message, which the Space key then
  // closes.
  await page.keyboard.type('2.5');
  await key('Enter');
  await asks(application, 'is a count');
  await page.waitForTimeout(600);
  await key(' ');
  await expect.poll(() => page.getByText('is a count').count()).toBe(0);
});

test('a new case takes the name that is typed next', async () => {
  const { page, key, nodesAre } = await openModel();
  await page.getByRole('button', { name: /^Cases: / }).click();
  await page.getByRole('button', { name: 'Add case' }).click();
  // "Autumn" ends in "n", which would add a node if the typing went to the canvas instead of the
  // new case's name.
  await page.keyboard.type('Autumn');
  await key('Enter');
  await page.getByRole('list', { name: 'Cases' }).getByText('Autumn').waitFor();
  await nodesAre(ALL);
});

test('nodes pasted into another network come into view', async () => {
  const [weather, harm] = model.networks;
  const nodes = [...weather.nodes, node('delta', 'Delta', 4000)];
  const opened = await openModel({ ...model, networks: [{ ...weather, nodes }, harm] });
  const { application, key, inTree, choose } = opened;
  // Delta stands at x = 4000, far from the other nodes, so it is chosen in the tree first to bring
  // its card into view. The click on the card then gives the canvas the keyboard for the copy.
  await inTree('Delta').click();
  await choose('Delta');
  await key('Control+c');
  await inTree('Harm').dblclick();
  await card(application, 'Loss').click({ position: { x: 60, y: 10 } });
  await key('Control+v');
  // What lies out of view is not drawn.
  await card(application, 'Delta').waitFor();
});
