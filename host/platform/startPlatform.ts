/*
 * Starts the host's side of the application and gives back the object through which the rest uses
 * windows, dialogs and messages. `openWindow` first tries a browser that it drives, then one that
 * merely shows the page, and at last prints an address to open. All ways share the channels, the
 * key and the variables `window` and `kind`. The promise `ended` settles when the browser or the
 * served window is gone, or when the host is told to end without one.
 */
import { randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { startBrowser, startPlainBrowser, WindowFailure } from './browserProcess';
import { type DrivenWindow, driveWindow } from './browserWindow';
import type { Platform, PlatformOptions, WindowOptions } from './index';
import type { PageStart } from './inPage/hostChannels';
import { type LoopbackServer, START_PATH, startLoopbackServer } from './loopbackServer';
import { openInBrowser, webAddress } from './openExternal';
import { pageChannels } from './pageChannels';
import { pageDialogs } from './pageDialogs';
import { sharePageStorage } from './pageStorage';
import { zoomPages } from './pageZoom';
import { keepPlatformState, readPlatformState } from './platformState';
import { type ServedWindow, servedWindow } from './servedWindow';
import { windowSize } from './windowSize';

/** Time for the last messages to reach the page before the host ends. */
const FAREWELL_TIME = 100;

export async function startPlatform(options: PlatformOptions): Promise<Platform> {
  const log = options.log ?? console.log;
  const channels = pageChannels(log);
  const key = randomBytes(32).toString('base64url');
  const connect: Parameters<typeof startLoopbackServer>[0]['onConnect'] = (socket) =>
    channels.connect(socket, key);
  let kind: Platform['kind'] = hasDisplay() ? 'window' : 'browser';
  let window: DrivenWindow | ServedWindow | undefined;
  let { theme } = readPlatformState();
  let endPlatform = () => {};
  let closeBrowser: (() => void) | undefined;
  const ended = new Promise<void>((settle) => {
    endPlatform = settle;
  });

  channels.onMessage('platform:loaded', (_, page) => {
    // Pushed before the load handlers run, and to this page alone; other pages were told already.
    if (theme) channels.push('platform:theme', theme, page);
    window?.tellLoaded(page);
  });
  channels.onMessage<boolean>('platform:focus', (focused) => window?.tellFocused(focused));

  async function openWindow(wanted: WindowOptions = {}) {
    // A window that has closed does not count, so another may be opened after it.
    if (window && !window.closed) throw new Error('The window is open already.');
    if (kind === 'window') {
      try {
        return await openOwnWindow(wanted);
      } catch (error) {
        // As on a display that a lost remote connection left behind.
        if (!(error instanceof WindowFailure) || isHeadless()) throw error;
        log(`No window could be opened: ${error.message}`);
        return openPlainWindow(wanted);
      }
    }
    const { served, address } = await serveWindow();
    printAddress(address);
    return served;
  }

  /** Where the browser may not be driven, it still shows the page, which then manages as in any browser. */
  async function openPlainWindow(wanted: WindowOptions) {
    const { served, address } = await serveWindow();
    // A hidden window starts no browser here; its address is just printed.
    const browser = wanted.hidden
      ? undefined
      : await startPlainBrowser(address, wanted).catch(() => undefined);
    if (browser) {
      browser.ended.then(endPlatform);
      return served;
    }
    // From here on `openExternal` asks the page to open addresses, and a later `openWindow` goes
    // straight to a served window.
    kind = 'browser';
    printAddress(address);
    // On Linux the display itself may be missing.
    if (!wanted.hidden && process.platform !== 'linux') await openInBrowser(address).catch(() => {});
    return served;
  }

  function printAddress(address: string) {
    log(`Open this address in a browser on this machine; it works once:\n  ${address}`);
  }

  async function openOwnWindow(wanted: WindowOptions) {
    const { name, page } = options;
    const { background } = wanted;
    const port = rememberedPort();
    const server = await startLoopbackServer({ name, page, port, background, onConnect: connect });
    keepPort(server);
    try {
      return await driveOwnWindow(server, wanted);
    } catch (error) {
      // The plain window that may follow starts a server with the same remembered port, so this
      // one has to let go of it.
      server.close();
      throw error;
    }
  }

  async function driveOwnWindow(server: LoopbackServer, wanted: WindowOptions) {
    const { address } = server;
    const size = windowSize(wanted);
    const { pipe, ended: browserEnded } = await startBrowser(server.startAddress, {
      ...wanted,
      ...size.opened,
    });
    await pipe.send('Target.setDiscoverTargets', { discover: true });
    const targetId = await startTarget();
    const flash = () => channels.push('platform:flash');
    const driven = await driveWindow(pipe, targetId, { ...wanted, resized: size.keep, flash, log });
    const { session } = driven;
    const command = (method: string, parameters?: object) => pipe.send(method, parameters, session);
    const storage = await sharePageStorage(pipe, session, address.slice(0, -1));

    closeBrowser = () => pipe.send('Browser.close').catch(() => {});
    driven.onClosed(closeBrowser);
    // The end of the browser, however it came about, leads here. Storage is finished before
    // `ended` settles, as the host may exit right after.
    browserEnded.then(async () => {
      await storage.finish();
      server.close();
      endPlatform();
    });
    // The page leaves a file object under a global name. Evaluating that name gives a handle to
    // the object, for which the browser then tells the path on disk.
    channels.onRequest('platform:pathForFile', async (name: string) => {
      const expression = `window[${JSON.stringify(name)}]`;
      const { result } = await command('Runtime.evaluate', { expression });
      const { path } = await command('DOM.getFileInfo', { objectId: result.objectId });
      return path || null;
    });
    // Where the browser's own zoom cannot be set, the page that asked is told to zoom by a style.
    channels.onMessage('platform:zoom', (factor: number, page) =>
      zoomPages(pipe, factor).catch(() => channels.push('platform:zoomByStyle', factor, page)),
    );

    const cookie = { ...server.cookie, url: address, httpOnly: true, sameSite: 'Strict' };
    // The storage script has to stay first in the list, since its identifier is the one taken out.
    // All of this is settled before the page loads, so that its first request has the cookie and
    // its first script finds both storage and key.
    const [{ identifier }] = await Promise.all([
      command('Page.addScriptToEvaluateOnNewDocument', { source: storage.start }),
      command('Page.addScriptToEvaluateOnNewDocument', { source: pageScript('window', key) }),
      command('Network.setCookie', cookie),
      // Without this the browser asks before the page may paste.
      pipe.send('Browser.setPermission', {
        permission: { name: 'clipboard-read' },
        setting: 'granted',
        origin: address,
      }),
      wanted.background &&
        command('Emulation.setDefaultBackgroundColorOverride', { color: rgb(wanted.background) }),
    ]);
    // Left in place, the script would put the old storage back at each reload and undo newer
    // changes. On later loads the removal fails, which does no harm.
    driven.onLoad(() => {
      command('Page.removeScriptToEvaluateOnNewDocument', { identifier }).catch(() => {});
    });
    // Set before loading, or the page's first "loaded" message would find no window to tell.
    window = driven;
    if (!isHeadless() && !wanted.hidden) await size.fit(pipe, targetId, session);
    await driven.load(address);
    return driven;

    async function startTarget(): Promise<string> {
      const { targetInfos } = await pipe.send('Target.getTargets');
      // The browser may answer before its first tab exists, so the search repeats every 10 ms
      // until a tab shows the start path.
      const found = targetInfos.find(({ url }: { url: string }) => url.includes(START_PATH));
      if (found) return found.targetId;
      await wait(10);
      return startTarget();
    }
  }

  async function serveWindow() {
    const { name, page } = options;
    // No key goes into this script; the server gets it as `channelKey` instead.
    const script = pageScript('browser');
    const served = { port: rememberedPort(), script, channelKey: key };
    const server = await startLoopbackServer({ name, page, ...served, onConnect: connect });
    keepPort(server);
    const opened = servedWindow(channels, name);
    opened.onClosed(async () => {
      // `close` has just pushed the farewell text, which needs the server a moment longer.
      await wait(FAREWELL_TIME);
      server.close();
      endPlatform();
    });
    window = opened;
    return { served: opened, address: server.entryAddress };
  }

  /** The bridge script with what it needs to reach this host; other frames of the page get none. */
  function pageScript(kind: PageStart['kind'], key?: string) {
    const { settings = {}, keyRules = [] } = options;
    const start: PageStart = { kind, key, platform: process.platform, settings, keyRules };
    // The line break after the bridge script keeps a closing line comment in it from swallowing
    // the bracket. The start values go in as JSON, which drops a key that is undefined.
    return `if (window === top) (function (platformStart) {\n${options.bridgeScript}\n})(${JSON.stringify(start)});`;
  }

  return {
    ...pageDialogs(channels),
    onRequest: channels.onRequest,
    onMessage: channels.onMessage,
    push: channels.push,
    get kind() {
      return kind;
    },
    get window() {
      return window?.closed ? undefined : window;
    },
    openWindow,
    async openExternal(text) {
      const address = webAddress(text);
      if (!address) return;
      if (kind === 'browser') channels.push('platform:openExternal', address, await channels.currentPage());
      else await openInBrowser(address);
    },
    setTheme(chosen) {
      // The file is written only for a change, but the page is told each time.
      if (theme !== chosen) keepPlatformState({ theme: chosen });
      theme = chosen;
      channels.push('platform:theme', chosen);
    },
    quit() {
      // This asks the window, whose handler may refuse; `end` below does not ask.
      if (window && !window.closed) window.close();
      else endPlatform();
    },
    // With a driven browser this only closes it, and `ended` follows once the storage is written.
    // Otherwise `ended` settles at once.
    end: () => (closeBrowser ?? endPlatform)(),
    ended,
  };
}

const rememberedPort = () => readPlatformState().port;

function keepPort({ port }: LoopbackServer) {
  // The first port stays remembered even when a later run had to take another. The port is part of
  // the page's origin, and the browser keeps storage and cache by origin.
  if (!rememberedPort()) keepPlatformState({ port });
}

/** Without one, as on a server or in a container, the page is served to a browser elsewhere. */
function hasDisplay() {
  // A headless run counts as having a display, so tests take the driven path on any system.
  if (isHeadless() || process.platform !== 'linux') return true;
  return Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/** A window that nobody sees, for tests. */
const isHeadless = () => process.env.ZORVIK_HEADLESS === '1';

function rgb(color: string) {
  // Expects the form "#rrggbb": "#1e90ff" gives 30, 144 and 255. A short form such as "#fff" would
  // yield NaN.
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));
  return { r, g, b };
}
