/*
 * Works the page almost entirely by keyboard and checks where the focus is after each step. The
 * tests cover dialogs over pages, questions over dialogs, a question below a file dialog, pages
 * that cover the workbench, and naming nodes in quick succession. Keys are mostly sent to the page
 * and not to a located element, so a focus in the wrong place makes the following steps fail.
 * Focus is polled, since it may move a moment after the key.
 */
import type { Locator } from 'playwright-core';
import { expect, test } from 'vitest';
import { startApplication } from './application';
import { addNode, card, press, section, startNetwork } from './workbenchPage';

test('a dialog has the keyboard from its opening to its closing, and gives it back', async () => {
  const application = await startApplication();
  const { page } = application;
  const key = (name: string) => page.keyboard.press(name);
  const button = (name: string) => page.getByRole('button', { name, exact: true }).first();
  // Compares the label of the focused element, or its text where it has none. A button with an
  // icon is thus known by its label.
  const focused = (name: string) =>
    expect
      .poll(() =>
        page.evaluate(
          () => (document.activeElement as HTMLElement).ariaLabel || document.activeElement!.textContent,
        ),
      )
      .toBe(name);
  // The added node leaves the model unsaved, which is what brings up the question further down.
  await startNetwork(application, 'New model');
  await addNode(application, 'Rain');

  // From a page that closes itself; the question in between goes too.
  await button('Home').press('Enter');
  await page
    .getByRole('navigation', { name: 'File' })
    .getByRole('button', { name: 'New model' })
    .press('Enter');
  // The question starts on the harmless choice, so a hasty Enter discards nothing.
  await focused('Cancel');
  await button('Discard & new').press(' ');
  await focused('Search network types');
  // Typing filters the list, and the focus has to stay in the search field meanwhile.
  await page.keyboard.type('tree');
  await focused('Search network types');
  await key('Escape');
  // Both the page with 'New model' and the question are gone by now, so the focus goes back to the
  // button that began it all.
  await focused('Home');

  // A question over a dialog, which then takes away the button that asked it.
  await button('Version history').press('Enter');
  await page.keyboard.type('First');
  await key('Enter');
  await button('Delete').press('Enter');
  await focused('Cancel');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).press(' ');
  // The 'Delete' button went with the version it belonged to, so the focus falls to the dialog's
  // own field.
  await focused('Note of the version');
  await key('Escape');
  await focused('Version history');

  await key('Control+k');
  await page.keyboard.type('Save version');
  await key('Enter');
  await focused('OK');
  // Whoever types on does not answer it.
  await key('Enter');
  await key('Escape');
  await focused('OK');
  // Space answers where Enter and Escape did not, and the focus returns past the command search to
  // the button that had it before.
  await key(' ');
  await focused('Version history');

  // A window that leaves the work within reach, with the tip of its first button.
  await key('Control+k');
  await page.keyboard.type('Application settings');
  await key('Enter');
  const settings = page.getByRole('dialog', { name: 'Application settings' });
  await settings.getByRole('button', { name: 'Close' }).focus();
  // Focus and pointer together bring up the tip. One Escape must close the window even so, and not
  // be spent on the tip.
  await settings.getByRole('button', { name: 'Close' }).hover();
  await page.getByRole('tooltip', { name: 'Close' }).waitFor();
  await key('Escape');
  await settings.waitFor({ state: 'detached' });
  await focused('Version history');
});

test('a question that came below a file dialog has the keyboard once that is closed', async () => {
  const application = await startApplication();
  const { page, dialogs } = application;
  await startNetwork(application, 'New model');
  await addNode(application, 'Rain');
  // Escape ends the selection, and the card can still be left by Tab.
  await card(application, 'Rain').focus();
  await page.keyboard.press('Escape');
  // A focus lost late would slip past an immediate check, so the test waits before it looks.
  await page.waitForTimeout(100);
  expect(await card(application, 'Rain').evaluate((each) => each === document.activeElement)).toBe(true);

  await page.keyboard.press('Control+Shift+S');
  await dialogs.texts('Save as');
  // Clicks through the DOM, because the file dialog covers the page and an ordinary click would
  // wait for the button to be reachable.
  const pressBelow = (button: Locator) => button.evaluate((each: HTMLElement) => each.click());
  await pressBelow(page.getByRole('button', { name: 'Home', exact: true }).first());
  const pages = page.getByRole('navigation', { name: 'File' });
  await pressBelow(pages.getByRole('button', { name: 'New model' }));
  // Below the file dialog it has no role: screen readers are not to reach it yet.
  await page.getByText('This model has unsaved changes').waitFor();
  // Closes the file dialog alone. The question below must still be there, and the focus must go to
  // it and not to what had it earlier.
  await page.keyboard.press('Escape');
  await expect.poll(() => page.evaluate(() => document.activeElement!.textContent)).toBe('Cancel');
});

test('no key reaches a window of the workbench while another page covers it', async () => {
  const application = await startApplication();
  const { page } = application;
  await startNetwork(application, 'New model');
  await page.keyboard.press('Control+f');
  const field = page.getByLabel('Find in model');
  await field.waitFor();
  for (const name of ['Home', 'Library']) {
    await page.getByRole('button', { name, exact: true }).first().click();
    // The field stays in the document while the page covers it, but inside an inert part, which
    // takes neither focus nor keys.
    await expect.poll(() => field.evaluate((element) => !!element.closest('[inert]'))).toBe(true);
    await page.keyboard.press('Escape');
    // Escape has closed the covering page and nothing else: had it reached the search window too,
    // the field would be gone and this poll would fail.
    await expect.poll(() => field.evaluate((element) => !!element.closest('[inert]'))).toBe(false);
  }
});

test('nodes are named one after the other while the page is too busy for its timers', async () => {
  const application = await startApplication();
  const { page } = application;
  await startNetwork(application, 'New model');
  await addNode(application, 'Rain');
  await page.evaluate(() => {
    // The original is kept under the same name inside this function; without it the replacement
    // would call itself.
    const { setTimeout } = window;
    // Every timer set from now on runs 300 ms late, and one without a delay after 300 ms. This
    // imitates a busy page without depending on the speed of the machine.
    window.setTimeout = ((run: () => void, ms = 0) => setTimeout(run, ms + 300)) as typeof setTimeout;
  });
  for (const name of ['Snow', 'Flood', 'Ice']) {
    await addNode(application, name);
    // Longer than the added 300 ms, so short timers of one node run before the next is added and
    // could disturb its naming.
    await page.waitForTimeout(400);
  }
  // All four names must stand: a name given to the wrong node would have overwritten another.
  for (const name of ['Rain', 'Snow', 'Flood', 'Ice']) await card(application, name).waitFor();
});

test('after the name of a simulation node, the next letters look for its law', async () => {
  const application = await startApplication();
  const { page } = application;
  await startNetwork(application, 'New model');
  await addNode(application, 'Site');
  await section(application, 'Probability table');
  await page.keyboard.press('Shift+N');
  // The next letters have to land in the naming field, so it must have the focus first.
  await page.locator('input[data-names-node]:focus').waitFor();
  // The engine, which has just started, tells what laws there are.
  await page.getByRole('button', { name: 'Normal', exact: true }).waitFor();
  // The same two steps serve twice: the first text names the node, and the second, typed with no
  // click between, has to reach the search for laws, where 'tri' finds Triangle.
  for (const text of ['Excavation', 'tri']) {
    await page.keyboard.type(text);
    await page.keyboard.press('Enter');
  }
  await card(application, 'Excavation').getByText('Triangle').waitFor();
  // Letters taken for shortcuts could have added further nodes, which would raise the count.
  expect(await page.getByRole('treeitem').count()).toBe(3);
});

test('in a dialog a node is found by typing, and Tab leads from list to list and back', async () => {
  const application = await startApplication();
  const { page } = application;
  await startNetwork(application, 'New model');
  for (const name of ['Rain', 'Snow', 'Wet road']) await addNode(application, name);
  await press(application, 'Connect tool');
  await press(application, 'Add link');
  const dialog = page.getByRole('dialog', { name: 'Add link between nodes' });
  const isIn = (list: string) =>
    expect
      .poll(() => dialog.getByLabel(list).evaluate((field) => field === document.activeElement))
      .toBe(true);
  await isIn('Parent node');
  // The letters are from the middle of a name: of the three nodes 'Snow' alone contains 'now'.
  await page.keyboard.type('now');
  // Waits until the list has shrunk to a single entry. Before that, the arrow and Enter could
  // choose another node.
  await page.getByRole('option').nth(1).waitFor({ state: 'detached' });
  // The first two keys take the entry, the other two lead past one stop to the next list.
  for (const key of ['ArrowDown', 'Enter', 'Tab', 'Tab']) await page.keyboard.press(key);
  await isIn('Child node');
  for (const key of ['Shift+Tab', 'Shift+Tab']) await page.keyboard.press(key);
  await isIn('Parent node');
  // The parent chosen by typing survives the way there and back.
  await dialog.getByText('Snow → ').waitFor();
});
