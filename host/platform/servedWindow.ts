/*
 * Stands in for a driven window when the page runs in a browser that the host does not control.
 * State and handlers live in the closure; the host reports loads and focus through the `tell`
 * methods, and requests to the page go out over the channels. Events that such a browser does not
 * report have empty handlers.
 */
import type { PageLoad, PlatformWindow } from './index';
import type { PageChannels } from './pageChannels';

export interface ServedWindow extends PlatformWindow {
  tellLoaded(page: PageLoad): void;
  tellFocused(focused: boolean): void;
}

/** The page in a browser of the user's own, which guards and moves its windows itself. */
export function servedWindow(channels: PageChannels, name: string): ServedWindow {
  let closed = false;
  let focused = false;
  let mayClose: () => boolean | Promise<boolean> = () => true;
  const loadHandlers: ((page: PageLoad) => void)[] = [];
  const focusHandlers: ((focused: boolean) => void)[] = [];
  const closedHandlers: (() => void)[] = [];

  return {
    id: 1,
    visible: true,
    get closed() {
      return closed;
    },
    get focused() {
      return focused;
    },
    // A later handler replaces the earlier one, while those for load, focus and closing add up.
    onCloseRequested: (handler) => void (mayClose = handler),
    onNavigate() {},
    onOpenWindow() {},
    onChildWindow() {},
    onLoad: (handler) => void loadHandlers.push(handler),
    onFocus: (handler) => void focusHandlers.push(handler),
    onStopped() {},
    onClosed: (handler) => void closedHandlers.push(handler),
    async show() {},
    flash: () => channels.push('platform:flash'),
    async reload() {
      channels.push('platform:reload');
    },
    async close() {
      if (closed || !(await mayClose())) return;
      closed = true;
      // Sent before the handlers run, since one of them may shut the server down.
      channels.push('platform:ended', `${name} has ended. You can close this tab.`);
      for (const handler of closedHandlers) handler();
    },
    tellLoaded(page) {
      for (const handler of loadHandlers) handler(page);
    },
    tellFocused(now) {
      // Set first, so that a handler that reads `focused` sees the new value.
      focused = now;
      for (const handler of focusHandlers) handler(now);
    },
  };
}
