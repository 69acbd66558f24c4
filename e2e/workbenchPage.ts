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
