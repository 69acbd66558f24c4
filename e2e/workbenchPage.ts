import type { Locator } from 'playwright-core';
import { expect } from 'vitest';
import { type Application, until } from './application';

/** All that the tests know of the page's looks. */

export const engineIsReady = ({ page }: Application) =>
  until('the engine is ready', () =>
    page.evaluate(async () => (await window.desktop!.getEngineStatus()) === 'ready'),
  );

const button = (place: Pick<Locator, 'getByRole'>, name: string) =>
  place.getByRole('button', { name, exact: true });

/** A button of the start screen, of the workbench or of the question that is open. */
export const press = ({ page }: Application, name: string) => button(page, name).click();

/** Starts a model or adds a network: an empty one, chosen in the gallery. */
export async function startNetwork(application: Application, name: 'New model' | 'Add network') {
  // The map has a button of the same name.
  await button(application.page, name).first().click();
  await button(application.page.getByRole('dialog', { name }), 'Bayesian network').click();
}

/** A command of the page "Home". */
export async function pressAtHome(application: Application, name: string) {
  await press(application, 'Home');
  await button(application.page.getByRole('navigation', { name: 'File' }), name).click();
}

/** The title row: the application, the file, a mark while changes are unsaved, the network. */
export const titleShows = ({ page }: Application, text: string | RegExp) =>
  expect.poll(() => page.locator('header').innerText()).toMatch(text);

/** The networks listed in the left pane. */
export const networksAre = ({ page }: Application, names: string[]) =>
  expect
    .poll(() => page.locator('[data-network-id]').evaluateAll((rows) => rows.map((row) => row.ariaLabel)))
    .toEqual(names);

/** Waits for a question or a notice with the text. */
export const asks = ({ page }: Application, text: string) =>
  page.locator('[role="dialog"], [role="alertdialog"]').getByText(text).waitFor();

/** Drops a file of the disk on the window. */
export async function dropFile({ page }: Application, path: string) {
  const session = await page.context().newCDPSession(page);
  for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
    await session.send('Input.dispatchDragEvent', {
      type,
      x: 500,
      y: 400,
      data: { items: [], files: [path], dragOperationsMask: 1 },
    });
  await session.detach();
}

/** The card of a node on the canvas. */
export const card = ({ page }: Application, name: string) =>
  page.locator('.react-flow__node').filter({ has: page.getByText(name, { exact: true }) });

/** A section of the inspector, opened. */
export async function section({ page }: Application, name: string): Promise<Locator> {
  const region = page.getByRole('region', { name, exact: true });
  await region.getByRole('button', { name: /^(Expand|Collapse)$/ }).waitFor();
  if (await button(region, 'Expand').count()) await button(region, 'Expand').click();
  return region;
}

/** Adds a node and types its name, all by keyboard. */
export async function addNode({ page }: Application, name: string) {
  // A workbench that still loads takes no keys.
  await button(page, 'Add node').waitFor();
  await page.keyboard.press('n');
  await page.locator('input[data-names-node]:focus').waitFor();
  await page.keyboard.type(name);
  await page.keyboard.press('Enter');
}

/** The view glides to a node just added. */
async function viewRests({ page }: Application) {
  const place = () => page.locator('.react-flow__viewport').getAttribute('style');
  let last: string | null;
  const rests = async () => last === (last = await place());
  await expect.poll(rests, { interval: 300 }).toBe(true);
}

/** Draws a link with Alt held. */
export async function drawLink(application: Application, parent: string, child: string) {
  const { page } = application;
  await page.keyboard.down('Alt');
  await page.getByText('Drag from a parent node onto a child').waitFor();
  await viewRests(application);
  await card(application, parent).hover({ position: { x: 30, y: 12 } });
  await page.mouse.down();
  const { x, y } = (await card(application, child).boundingBox())!;
  await page.mouse.move(x + 30, y + 12, { steps: 5 });
  await page.mouse.up();
  await page.keyboard.up('Alt');
}

/** Calculates, and waits until no result is missing. */
export async function calculate(application: Application) {
  await press(application, 'Calculate');
  const marks = application.page.getByRole('img', { name: /^(Recalculation needed|A case failed)/ });
  await expect.poll(() => marks.count()).toBe(0);
}

/** What a button puts on the clipboard. */
export async function copied({ page }: Application, copy: Locator): Promise<string> {
  await page.evaluate(() => navigator.clipboard.writeText(''));
  await copy.click();
  const text = () => page.evaluate(() => navigator.clipboard.readText());
  await expect.poll(text).not.toBe('');
  return text();
}
