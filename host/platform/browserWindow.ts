import type { BrowserPipe } from './browserPipe';
import type { OpenWindowDecision, OpenWindowRequest, PageLoad, PlatformWindow, WindowOptions } from './index';

interface PausedRequest {
  requestId: string;
  frameId: string;
  request: { url: string };
}

/** A navigation that the page asked for leads at once to its question before leaving. */
const NAVIGATION_TIME = 1000;
const RESIZE_TIME = 200;
/** A window that the browser itself holds back is never created; its request must not count for the next one. */
const OPENING_TIME = 3000;
const CRASH_TIME = 30_000;

export interface DrivenWindow extends PlatformWindow {
  readonly session: string;
  /** The one address that the window may go to unasked. */
  load(address: string): Promise<void>;
  /** Told by the page's own script. */
  tellLoaded(page: PageLoad): void;
  tellFocused(focused: boolean): void;
}

export interface WindowBounds {
  width: number;
  height: number;
  windowState: 'normal' | 'minimized' | 'maximized' | 'fullscreen';
}

interface DriveOptions extends Pick<WindowOptions, 'minWidth' | 'minHeight' | 'hidden'> {
  /** Told of the window's bounds after each change of its size. */
  resized?(bounds: WindowBounds): void;
  /** Draws the user's attention from within the page. */
  flash(): void;
  log(line: string): void;
}

let count = 0;

/** Drives one window of the browser: its guards, its size, its state. */
export async function driveWindow(
  pipe: BrowserPipe,
  targetId: string,
  { minWidth = 0, minHeight = 0, hidden = false, resized: tellResized, flash, log }: DriveOptions,
): Promise<DrivenWindow> {
  const { sessionId: session } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
  const { windowId } = await pipe.send('Browser.getWindowForTarget', { targetId });
  const command = (method: string, parameters?: object) => pipe.send(method, parameters, session);
  const on = (event: string, listener: (message: never) => void) =>
    pipe.on(event, (message, from) => from === session && listener(message as never));

  let closed = false;
  let visible = !hidden;
  let focused = false;
  let mayClose: () => boolean | Promise<boolean> = () => true;
  let mayNavigate: (address: string) => boolean = () => false;
  let decideOpen: (request: OpenWindowRequest) => OpenWindowDecision = () => ({ action: 'deny' });
  const loadHandlers: ((page: PageLoad) => void)[] = [];
  const focusHandlers: ((focused: boolean) => void)[] = [];
  const stoppedHandlers: (() => void)[] = [];
  const closedHandlers: (() => void)[] = [];
  const childHandlers: ((child: PlatformWindow) => void)[] = [];

  async function askToClose() {
    if (!closed && (await mayClose())) await pipe.send('Target.closeTarget', { targetId }).catch(() => {});
  }

  // A page that leaves its address tells so first; without that the question before leaving means closing.
  let navigation = 0;
  on('Page.frameRequestedNavigation', ({ frameId }: { frameId: string }) => {
    if (frameId === targetId) navigation = Date.now();
  });
  on('Page.javascriptDialogOpening', ({ type }: { type: string }) => {
    if (type !== 'beforeunload') return;
    const closing = Date.now() - navigation > NAVIGATION_TIME;
    navigation = 0;
    // Answered at once, or the browser's own question would be seen.
    command('Page.handleJavaScriptDialog', { accept: !closing }).catch(() => {});
    if (closing) askToClose();
  });

  let address = '';
  on('Fetch.requestPaused', ({ requestId, frameId, request }: PausedRequest) => {
    const stays = frameId !== targetId || request.url === address || mayNavigate(request.url);
    const answer = stays
      ? command('Fetch.continueRequest', { requestId })
      : command('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
    answer.catch(() => {});
  });

  // The page opens a window first, and the browser tells of the new target just after or before that.
  const requests: (OpenWindowRequest & { time: number })[] = [];
  const children: string[] = [];
  on('Page.windowOpen', ({ url, windowName }: { url: string; windowName: string }) => {
    requests.push({ name: windowName, address: url, time: Date.now() });
    admitChild();
  });
  pipe.on('Target.targetCreated', ({ targetInfo }) => {
    if (targetInfo.type !== 'page' || targetInfo.openerId !== targetId) return;
    children.push(targetInfo.targetId);
    admitChild();
  });
  async function admitChild() {
    while (requests[0] && Date.now() - requests[0].time > OPENING_TIME) requests.shift();
    if (requests.length === 0 || children.length === 0) return;
    const child = children.shift()!;
    const decision = decideOpen(requests.shift()!);
    try {
      if (decision.action === 'deny') return await pipe.send('Target.closeTarget', { targetId: child });
      const { width, height, ...limits } = decision;
      const driven = await driveWindow(pipe, child, { ...limits, flash() {}, log });
      if (width && height) await setBounds(child, { width, height });
      for (const handler of childHandlers) handler(driven);
    } catch {
      // The window was closed meanwhile.
    }
  }

  async function setBounds(id: string, bounds: object) {
    const found = await pipe.send('Browser.getWindowForTarget', { targetId: id });
    await pipe.send('Browser.setWindowBounds', { windowId: found.windowId, bounds });
  }

  let resized: NodeJS.Timeout | undefined;
  on('Page.frameResized', () => {
    clearTimeout(resized);
    resized = setTimeout(() => keepLeastSize().catch(() => {}), RESIZE_TIME);
  });
  async function keepLeastSize() {
    const { bounds } = await pipe.send('Browser.getWindowBounds', { windowId });
    tellResized?.(bounds);
    if (bounds.windowState !== 'normal' || (bounds.width >= minWidth && bounds.height >= minHeight)) return;
    const least = { width: Math.max(minWidth, bounds.width), height: Math.max(minHeight, bounds.height) };
    await pipe.send('Browser.setWindowBounds', { windowId, bounds: least });
  }

  let crashed = 0;
  on('Inspector.targetCrashed', () => {
    // A window drawn by another page is empty without it.
    if (!address) return void pipe.send('Target.closeTarget', { targetId }).catch(() => {});
    for (const handler of stoppedHandlers) handler();
    const again = Date.now() - crashed < CRASH_TIME;
    crashed = Date.now();
    log(again ? 'The page stopped twice in a short time.' : 'The page stopped and is loaded again.');
    if (!again) command('Page.reload').catch(() => {});
  });
  const end = ({ targetId: gone }: { targetId: string }) => {
    if (gone !== targetId || closed) return;
    closed = true;
    clearTimeout(resized);
    for (const handler of closedHandlers) handler();
  };
  pipe.on('Target.targetDestroyed', end);
  pipe.on('Target.detachedFromTarget', end);

  if (hidden) {
    await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'minimized' } });
    await command('Emulation.setFocusEmulationEnabled', { enabled: true });
  }
  await Promise.all([
    command('Page.enable'),
    command('Inspector.enable'),
    command('Fetch.enable', { patterns: [{ resourceType: 'Document' }] }),
  ]);

  return {
    id: ++count,
    session,
    get closed() {
      return closed;
    },
    get visible() {
      return visible && !closed;
    },
    get focused() {
      return visible && focused && !closed;
    },
    onCloseRequested: (handler) => void (mayClose = handler),
    onNavigate: (handler) => void (mayNavigate = handler),
    onOpenWindow: (handler) => void (decideOpen = handler),
    onChildWindow: (handler) => void childHandlers.push(handler),
    onLoad: (handler) => void loadHandlers.push(handler),
    onFocus: (handler) => void focusHandlers.push(handler),
    onStopped: (handler) => void stoppedHandlers.push(handler),
    onClosed: (handler) => void closedHandlers.push(handler),
    async show() {
      const { bounds } = await pipe.send('Browser.getWindowBounds', { windowId });
      if (bounds.windowState === 'minimized') {
        await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'normal' } });
      }
      if (!visible) await command('Emulation.setFocusEmulationEnabled', { enabled: false });
      visible = true;
      await command('Page.bringToFront');
    },
    async load(own) {
      address = own;
      await command('Page.navigate', { url: own });
    },
    flash,
    reload: () => command('Page.reload').then(() => {}),
    close: () => void askToClose(),
    tellLoaded(page) {
      // The browser asks before leaving only pages that the user has touched; ours is guarded from the start.
      command('Runtime.evaluate', { expression: '0', userGesture: true }).catch(() => {});
      for (const handler of loadHandlers) handler(page);
    },
    tellFocused(now) {
      focused = now;
      for (const handler of focusHandlers) if (visible) handler(now);
    },
  };
}
