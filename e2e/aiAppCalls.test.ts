/*
 * Drives the modeller as an AI app does, through an MCP client, while Playwright plays the user on
 * the same data folder. A tool call that needs consent is kept as a pending promise, the question
 * is answered in the small window or in the workbench, and then the promise is awaited. The test
 * first shares the window that the user has open, then closes it and goes on in a hidden modeller,
 * which is shown at the end.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { chromium, type Page } from 'playwright-core';
import { afterAll, expect, test } from 'vitest';
import { startAiApp, textsOf } from '../host/mcp/testing/aiApp';
import { clickInDialog, dialogTexts } from '../host/testing/clickInDialog';
import { isRunning, startApplication, until } from './application';
import { card, press, section } from './workbenchPage';

/**
 * Filled by connect, so that clients are closed after the last test even when an expectation has
 * failed.
 */
const clients: Client[] = [];
afterAll(() => Promise.all(clients.map((client) => client.close())));

async function connect(folder: string, name: string) {
  // The same data folder as the application's: there the two sides meet, and there pageTitled
  // looks for the question's window.
  const env = { ZORVIK_USER_DATA: folder, ZORVIK_DEBUG_PORT: '1', ZORVIK_ENGINE_THREADS: '2' };
  const client = await startAiApp(folder, name, env);
  clients.push(client);
  return async (tool: string, args: Record<string, unknown> = {}) => {
    const answer = await client.callTool({ name: tool, arguments: args });
    // A tool's failure comes back as a value to compare and does not throw; an absent isError
    // counts as success.
    return { failed: answer.isError === true, texts: textsOf(answer) };
  };
}

/** Answers the question in the small window that the server opens; answers what it said. */
async function answerQuestion(folder: string, button: string) {
  const page = await until('the question stands', () => pageTitled(folder, 'AI apps'));
  const texts = await dialogTexts(page, button);
  await until('the question has gone', async () => {
    // The window goes with the answer, often before the click is known to have ended. A click may miss one that moves.
    await clickInDialog(page, button).catch(() => {});
    return page.isClosed();
  });
  return texts;
}

/**
 * Tries the debugging port of each browser folder and answers the first page with this title, or
 * undefined, so that until asks again. A folder without a port file, or whose browser no longer
 * answers, is passed over.
 */
async function pageTitled(folder: string, title: string): Promise<Page | undefined> {
  for (const name of readdirSync(folder).filter((each) => each.startsWith('window'))) {
    const file = join(folder, name, 'DevToolsActivePort');
    const port = existsSync(file) && readFileSync(file, 'utf8').split('\n')[0];
    const browser =
      port && (await chromium.connectOverCDP(`http://127.0.0.1:${port}`).catch(() => undefined));
    if (!browser) continue;
    for (const page of browser.contexts().flatMap((context) => context.pages())) {
      if ((await page.title().catch(() => '')) === title) return page;
    }
    // A connection without the page is dropped, as the search may run many times. The one that has
    // it stays open, because the caller still clicks in that page.
    await browser.close();
  }
  return undefined;
}

test('an AI app works in the window that the user has, and without one in a modeller that it shows in the end', async () => {
  const application = await startApplication();
  const { folder, page } = application;
  await application.logged(/tool manifest for agents written/);
  await application.logged(/installed the MCP router/);

  const call = await connect(folder, 'writer.mjs');
  // Not awaited yet: the call waits for two consents, one in the server's small window and one in
  // the workbench, and awaiting it here would block the clicks that give them.
  const started = call('vedodive_new_model', { network_name: 'Rain' });
  expect((await answerQuestion(folder, 'Allow')).join()).toContain('writer.mjs');
  await page.getByRole('button', { name: 'Allow', exact: true }).click();
  expect(await started).toMatchObject({ failed: false });
  await expect.poll(() => page.getByText('Rain').count()).toBeGreaterThan(0);

  const add = (name: string) =>
    call('vedodive_edit_model', { operations: [{ op: 'add_node', name, type: 'Boolean' }] });
  // The consent given next holds while the model is open, which is why adding Storm later needs no
  // further click.
  const added = add('Drizzle');
  await press(application, 'Allow while this model is open');
  expect(await added).toMatchObject({ failed: false });
  await card(application, 'Drizzle').click({ position: { x: 30, y: 12 } });
  await (await section(application, 'Node')).getByLabel('Name', { exact: true }).fill('Light ');
  // He goes on typing where he was, whatever the app does meanwhile.
  expect(await add('Storm')).toMatchObject({ failed: false });
  expect((await call('vedodive_navigate', { node: 'Storm' })).texts.join()).toContain('The user is typing');
  await page.keyboard.type('rain');
  await page.keyboard.press('Tab');
  await card(application, 'Light rain').waitFor();
  await card(application, 'Storm').waitFor();
  await application.close();

  // The first text of the answer is a JSON list of windows; its first entry is taken.
  const window = async () => JSON.parse((await call('list_windows')).texts[0])[0];
  expect(await call('vedodive_new_model', { network_name: 'Storm' })).toMatchObject({ failed: false });
  const { hidden, pid } = await window();
  // This modeller was started by the server and not by startApplication, whose clean-up does not
  // know it. It has to be ended here, also when an expectation fails.
  try {
    expect(hidden).toBe(true);
    const operations = [
      { op: 'add_node', name: 'Gale', type: 'Boolean' },
      { op: 'set_table', node: 'Gale', probabilities: [[0.75, 0.25]] },
    ];
    expect(await call('vedodive_edit_model', { operations })).toMatchObject({ failed: false });
    // The user opens the modeller himself: the app goes on with its own model, and learns of his.
    const users = await startApplication({ folder });
    await users.logged(/engine service found/);
    await expect.poll(async () => (await call('list_windows')).texts[0]).toContain('"hidden":false');
    const { failed, texts } = await call('vedodive_calculate');
    expect([failed, texts.join()]).toEqual([false, expect.stringContaining('the user does not see')]);
    // Gale has no parents, so its result is its own table: 0.75 and 0.25. Reading results needs a
    // consent of its own, hence the pending call again.
    const read = call('vedodive_read_results', { nodes: ['Gale'] });
    expect((await answerQuestion(folder, 'Allow')).join()).toContain('results');
    expect((await read).texts.join()).toContain('0.25');

    expect(await call('vedodive_open')).toMatchObject({ failed: false });
    // The same pid shows that the hidden modeller itself became visible and no second one was
    // started.
    expect(await window()).toMatchObject({ hidden: false, title: 'Storm', pid });
  } finally {
    process.kill(pid);
    // As long as it runs it would start the engine service anew.
    await until('the modeller has ended', () => !isRunning(pid));
  }
}, 120_000);
