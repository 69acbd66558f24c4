import { randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import { startBrowser, WindowFailure } from './browserProcess';
import { type DrivenWindow, driveWindow } from './browserWindow';
import type { Platform, PlatformOptions, WindowOptions } from './index';
import type { PageStart } from './inPage/hostChannels';
import { type LoopbackServer, START_PATH, startLoopbackServer, WINDOW_HOST } from './loopbackServer';
import { openInBrowser, webAddress } from './openExternal';
import { pageChannels } from './pageChannels';
import { pageDialogs } from './pageDialogs';
import { sharePageStorage } from './pageStorage';
import { zoomPages } from './pageZoom';
import { keepPlatformState, readPlatformState } from './platformState';
import { type ServedWindow, servedWindow } from './servedWindow';

const PAGE_ADDRESS = `http://${WINDOW_HOST}/`;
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
  let theme: 'light' | 'dark' | undefined;
  let endPlatform = () => {};
  let closeBrowser: (() => void) | undefined;
  const ended = new Promise<void>((settle) => {
    endPlatform = settle;
  });

  channels.onMessage('platform:loaded', (_, page) => {
    if (theme) channels.push('platform:theme', theme, page);
    window?.tellLoaded(page);
  });
  channels.onMessage<boolean>('platform:focus', (focused) => window?.tellFocused(focused));

  async function openWindow(wanted: WindowOptions = {}) {
    if (window && !window.closed) throw new Error('The window is open already.');
    if (kind === 'window') {
      try {
        return await openOwnWindow(wanted);
      } catch (error) {
        // As on a display that a lost remote connection left behind.
        if (!(error instanceof WindowFailure) || isHeadless()) throw error;
        log(`No window could be opened: ${error.message}`);
        kind = 'browser';
      }
    }
    return serveWindow();
  }

  async function openOwnWindow(wanted: WindowOptions) {
    const { name, page } = options;
    const server = await startLoopbackServer({
      name,
      page,
      background: wanted.background,
      onConnect: connect,
    });
    try {
      return await driveOwnWindow(server, wanted);
    } catch (error) {
      server.close();
      throw error;
    }
  }

  async function driveOwnWindow(server: LoopbackServer, wanted: WindowOptions) {
    const { pipe, ended: browserEnded } = await startBrowser(server.port, wanted);
    await pipe.send('Target.setDiscoverTargets', { discover: true });
    const targetId = await startTarget();
    const flash = () => channels.push('platform:flash');
    const driven = await driveWindow(pipe, targetId, { ...wanted, flash, log });
    const { session } = driven;
    const command = (method: string, parameters?: object) => pipe.send(method, parameters, session);
    const storage = await sharePageStorage(pipe, session, PAGE_ADDRESS.slice(0, -1));

    closeBrowser = () => pipe.send('Browser.close').catch(() => {});
    driven.onClosed(closeBrowser);
    browserEnded.then(async () => {
      await storage.finish();
      server.close();
      endPlatform();
    });
    channels.onRequest('platform:pathForFile', async (name: string) => {
      const expression = `window[${JSON.stringify(name)}]`;
      const { result } = await command('Runtime.evaluate', { expression });
      const { path } = await command('DOM.getFileInfo', { objectId: result.objectId });
      return path || null;
    });
    channels.onMessage('platform:zoom', (factor: number, page) =>
      zoomPages(pipe, factor).catch(() => channels.push('platform:zoomByStyle', factor, page)),
    );

    const cookie = { ...server.cookie, url: PAGE_ADDRESS, httpOnly: true, sameSite: 'Strict' };
    const [{ identifier }] = await Promise.all([
      command('Page.addScriptToEvaluateOnNewDocument', { source: storage.start }),
      command('Page.addScriptToEvaluateOnNewDocument', { source: pageScript() }),
      command('Network.setCookie', cookie),
      // Without this the browser asks before the page may paste.
      pipe.send('Browser.setPermission', {
        permission: { name: 'clipboard-read' },
        setting: 'granted',
        origin: PAGE_ADDRESS,
      }),
      wanted.background &&
        command('Emulation.setDefaultBackgroundColorOverride', { color: rgb(wanted.background) }),
    ]);
    driven.onLoad(() => {
      command('Page.removeScriptToEvaluateOnNewDocument', { identifier }).catch(() => {});
    });
    window = driven;
    await driven.load(PAGE_ADDRESS);
    return driven;

    async function startTarget(): Promise<string> {
      const { targetInfos } = await pipe.send('Target.getTargets');
      const found = targetInfos.find(({ url }: { url: string }) => url.includes(START_PATH));
      if (found) return found.targetId;
      await wait(10);
      return startTarget();
    }
  }

  async function serveWindow() {
    const { name, page } = options;
    const remembered = readPlatformState().port;
    const script = pageScript();
    const server = await startLoopbackServer({ name, page, port: remembered, script, onConnect: connect });
    if (!remembered) keepPlatformState({ port: server.port });
    log(`Open this address in a browser on this machine; it works once:\n  ${server.entryAddress}`);
    window = servedWindow(channels, name);
    window.onClosed(async () => {
      await wait(FAREWELL_TIME);
      server.close();
      endPlatform();
    });
    return window;
  }

  /** The bridge script with what it needs to reach this host; other frames of the page get none. */
  function pageScript() {
    const { settings = {}, keyRules = [] } = options;
    const start: PageStart = { kind, key, platform: process.platform, settings, keyRules };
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
      theme = chosen;
      channels.push('platform:theme', chosen);
    },
    quit() {
      if (window && !window.closed) window.close();
      else endPlatform();
    },
    end: () => (closeBrowser ?? endPlatform)(),
    ended,
  };
}

/** Without one, as on a server or in a container, the page is served to a browser elsewhere. */
function hasDisplay() {
  if (isHeadless() || process.platform !== 'linux') return true;
  return Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
}

/** A window that nobody sees, for tests. */
const isHeadless = () => process.env.ZORVIK_HEADLESS === '1';

function rgb(color: string) {
  const [r, g, b] = [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16));
  return { r, g, b };
}
