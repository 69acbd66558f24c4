/*
 * Drives a real headless browser through the platform and checks dialogs, reloads, navigation,
 * child windows, guarded keys and closing. The platform steers the window over its pipe, while
 * Playwright connects to the same browser through a debugging port to press keys and read the
 * page. All tests share one platform, window and page and must run in the order written: the
 * reload replaces `load`, a later test cuts Playwright off, and the last one ends the platform.
 */
import { existsSync, mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { type Browser, chromium, type Page } from 'playwright-core';
import { rolldown } from 'rolldown';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { clickInDialog, dialogTexts } from '../testing/clickInDialog';
import { findBrowser } from './findBrowser';
import type { HostChannels, PageLoad, Platform, PlatformWindow } from './index';
import { startPlatform } from './startPlatform';

/** What the test's page holds. */
declare const host: HostChannels;
declare const seen: string[];

const folder = mkdtempSync(join(tmpdir(), 'window-'));
const models = join(folder, 'Models');
const filters = [
  { name: 'Model', extensions: ['cmpx'] },
  { name: 'All files', extensions: ['*'] },
];
const PAGE = '<!doctype html><head><title>Harbour</title></head><script src="page.js"></script>';
/**
 * `seen` starts with the type of `host`, which shows whether the bridge was there before this
 * script ran. After it come the keys that reach the page and the zoom steps pushed to it, so tests
 * read `seen.slice(1)`. On `open` the page itself polls its new window and reports when that has
 * gone.
 */
const PAGE_SCRIPT = `
  window.seen = [typeof host]; addEventListener('keydown', (event) => seen.push(event.key), true);
  host.subscribe('open', () => {
    const other = open('about:blank', 'other');
    const timer = setInterval(() => other.closed && (clearInterval(timer), host.send('closed', 'other')), 20);
  });
  host.subscribe('zoom', (step) => seen.push('zoom ' + step));`;

let platform: Platform;
let window: PlatformWindow;
let browser: Browser;
let page: Page;
let load: PageLoad;
/**
 * The window's answer to each request to close. It stays false until the last test, so that
 * nothing before that can end the shared window.
 */
let mayClose = false;

beforeAll(async () => {
  findBrowser();
  for (const name of ['page', 'Models', 'Models/Old']) mkdirSync(join(folder, name));
  writeFileSync(join(folder, 'page', 'index.html'), PAGE);
  writeFileSync(join(folder, 'page', 'page.js'), PAGE_SCRIPT);
  for (const name of ['Bridge.cmpx', 'Harbour.cmpx', 'cases.csv', '.hidden.cmpx']) {
    writeFileSync(join(models, name), name);
  }
  // Set before the platform starts, because the browser's folder and its arguments are worked out
  // from these at the start.
  vi.stubEnv('ZORVIK_USER_DATA', join(folder, 'data'));
  vi.stubEnv('ZORVIK_HEADLESS', '1');
  vi.stubEnv('ZORVIK_DEBUG_PORT', '1');

  platform = await startPlatform({
    name: 'Modeller',
    page: { folder: join(folder, 'page') },
    bridgeScript: await bridgeScript(),
    keyRules: [{ key: '+', modifier: true, push: { channel: 'zoom', payload: 'in' } }, { key: 'f5' }],
    log: () => {},
  });
  platform.onRequest('echo', (value) => value);
  platform.onRequest('fail', () => {
    throw new Error('The disk is full.');
  });
  window = await platform.openWindow();
  window.onCloseRequested(() => mayClose);
  load = await new Promise((settle) => window.onLoad(settle));

  // The browser picks a free port and writes it on the first line of this file in its own folder.
  // That is `window` under the stubbed data folder, the first name tried for a browser folder.
  const portFile = join(folder, 'data', 'window', 'DevToolsActivePort');
  while (!existsSync(portFile)) await wait(20);
  browser = await chromium.connectOverCDP(
    `http://127.0.0.1:${readFileSync(portFile, 'utf8').split('\n')[0]}`,
  );
  page = browser
    .contexts()[0]!
    .pages()
    .find((each) => each.url().startsWith('http://127.0.0.1'))!;
});

afterAll(async () => {
  mayClose = true;
  // Optional, since a failed start leaves `platform` unset. The folder can go only after the
  // browser has ended, as it holds files in there.
  platform?.quit();
  await platform?.ended;
  vi.unstubAllEnvs();
  rmSync(folder, { recursive: true, force: true, maxRetries: 5 });
});

/**
 * Bundles the in-page source into one plain script that leaves its exports in `layer`, then puts
 * the channels where the page's script looks for them.
 */
async function bridgeScript() {
  const input = fileURLToPath(new URL('inPage/hostChannels.ts', import.meta.url));
  const bundle = await rolldown({ input });
  const { output } = await bundle.generate({ format: 'iife', name: 'layer' });
  return `${output[0].code}; window.host = layer.hostChannels();`;
}

test('the bridge runs before the page, carries bytes, and a handler’s failure reaches the caller', async () => {
  const answers = await page.evaluate(async () => {
    const { bytes } = await host.invoke<{ bytes: Uint8Array }>('echo', {
      bytes: new Uint8Array([7, 8]),
    });
    const failure = await host.invoke('fail').catch((error: Error) => error.message);
    return [seen[0], [...bytes], failure];
  });
  expect(answers).toEqual(['object', [7, 8], 'The disk is full.']);
});

test('a file is opened by keyboard and by mouse', async () => {
  const byKeys = platform.showOpenDialog({ defaultPath: join(models, 'Old'), filters });
  await dialogTexts(page, 'This folder is empty.');
  // Leads from the empty `Old` up to `Models`, where the filter hides `cases.csv`; the file with a
  // leading dot is not listed although its extension fits.
  await page.keyboard.press('Backspace');
  const texts = await dialogTexts(page, 'Harbour.cmpx');
  expect(texts).not.toContain('cases.csv');
  expect(texts).not.toContain('.hidden.cmpx');
  await page.keyboard.type('har');
  await page.keyboard.press('Enter');
  expect(await byKeys).toBe(join(models, 'Harbour.cmpx'));

  const byMouse = platform.showOpenDialog({ defaultPath: join(models, 'Old'), filters });
  await clickInDialog(page, 'Models');
  await clickInDialog(page, 'Bridge.cmpx', 2);
  expect(await byMouse).toBe(join(models, 'Bridge.cmpx'));
  // The page listens in the capture phase, yet it saw none of the keys typed into the dialog.
  expect(await page.evaluate(() => seen.slice(1))).toEqual([]);
});

test('saving completes the name and asks before a file is replaced', async () => {
  const saved = platform.showSaveDialog({ defaultPath: join(models, 'report.cmpx'), filters });
  await dialogTexts(page, 'Save');
  // Becomes `Bridge.cmpx`, which exists, hence the question. Cancelling it returns to the save
  // dialog with its name field, where `../New` is then taken relative to `Models` and completed to
  // `New.cmpx` one folder up.
  await page.keyboard.type('Bridge');
  await page.keyboard.press('Enter');
  await dialogTexts(page, 'Replace');
  await clickInDialog(page, 'Cancel');
  await page.keyboard.press('Control+a');
  await page.keyboard.type('../New');
  await page.keyboard.press('Enter');
  expect(await saved).toBe(join(folder, 'New.cmpx'));

  const replaced = platform.showSaveDialog({ defaultPath: join(models, 'Bridge.cmpx'), filters });
  await clickInDialog(page, 'Save');
  await clickInDialog(page, 'Replace');
  expect(await replaced).toBe(join(models, 'Bridge.cmpx'));
});

test('a folder is made and chosen', async () => {
  const chosen = platform.showFolderDialog({ defaultPath: models });
  await clickInDialog(page, 'New folder');
  await dialogTexts(page, 'Create');
  // This folder was made in the setup, so the name is refused and the question stays open. The
  // next typing replaces the refused name: the result is `Mine`, not `OldMine`.
  await page.keyboard.type('Old');
  await page.keyboard.press('Enter');
  await dialogTexts(page, '"Old" exists already.');
  await page.keyboard.type('Mine');
  await page.keyboard.press('Enter');
  await dialogTexts(page, 'Mine');
  await clickInDialog(page, 'Choose folder');
  expect(await chosen).toBe(join(models, 'Mine'));
});

test('a reload answers an open dialog as cancelled and ends what ran for the old page', async () => {
  const before = load;
  // Registered before the reload, so the new page's load cannot be missed.
  const next = new Promise<PageLoad>((settle) => window.onLoad(settle));
  const path = platform.showOpenDialog({ defaultPath: models });
  const button = platform.showMessageBox({ message: 'Sure?', buttons: ['No', 'Yes'], cancelButton: 0 });
  await dialogTexts(page, 'Sure?');
  // The timer lets `evaluate` return first; a reload within the call would destroy the context
  // that has to answer it.
  await page.evaluate(() => void setTimeout(() => location.reload()));
  expect(await Promise.all([path, button])).toEqual([null, 0]);
  load = await next;
  // Playwright hears of the new page a moment later, and waits for it here alone.
  await page.waitForFunction(() => document.readyState === 'complete');
  expect([before.gone.aborted, load.gone.aborted]).toEqual([true, false]);
});

test('the page stays at its address, opens an admitted window, and guarded keys never reach it', async () => {
  const asked: string[] = [];
  // Refusing makes the window abort the request, so the page keeps its path `/` and its title. The
  // address is asked about exactly once.
  window.onNavigate((address) => {
    asked.push(address);
    return false;
  });
  window.onOpenWindow(({ name }) => ({ action: name === 'about' ? 'allow' : 'deny' }));
  const child = new Promise<PlatformWindow>((settle) => window.onChildWindow(settle));
  await page.evaluate(() => void setTimeout(() => location.assign('/elsewhere')));
  await page.evaluate(() => void open('about:blank', 'about'));
  expect((await child).closed).toBe(false);
  expect(asked).toEqual([new URL('/elsewhere', page.url()).href]);
  expect(await page.evaluate(() => [location.pathname, document.title])).toEqual(['/', 'Harbour']);

  // What the layer guards in the page it can guard there too.
  const drawn = await page.evaluate(async () => {
    // An empty address with a known name returns the window already open instead of loading
    // anything. `dispatchEvent` gives false when a listener has prevented the event, so false
    // means that the guard caught F5.
    const about = open('', 'about')!;
    host.guardKeys(about);
    await new Promise((settle) => setTimeout(settle, 300));
    const press = new KeyboardEvent('keydown', { key: 'F5', cancelable: true });
    return about.dispatchEvent(press);
  });
  expect(drawn).toBe(false);

  await page.bringToFront();
  for (const key of ['Control++', 'F5', 'x']) await page.keyboard.press(key);
  // The reload began a fresh `seen`. Control alone reaches the page, `+` arrives only as the zoom
  // step, F5 leaves no trace, and `x` passes.
  expect(await page.evaluate(() => seen.slice(1))).toEqual(['Control', 'zoom in', 'x']);
});

test('a window that is not admitted is closed at once', async () => {
  // Playwright would hold the new window back, and the page with it.
  await browser.close();
  // With Playwright disconnected, the page's own timer has to report the closing. The handler set
  // in the test before still decides, and it denies every name but `about`.
  const closed = new Promise((settle) => platform.onMessage('closed', settle));
  platform.push('open');
  expect(await closed).toBe('other');
});

test('the window closes only when the host agrees, and the platform ends with it', async () => {
  platform.quit();
  // Time enough for a wrongly granted close to show, since a refusal gives no signal to wait for.
  await wait(200);
  expect(window.closed).toBe(false);
  mayClose = true;
  platform.quit();
  await platform.ended;
  expect([window.closed, platform.window, load.gone.aborted]).toEqual([true, undefined, true]);
});
