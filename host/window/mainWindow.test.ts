/*
 * Checks the main window's guards and channels against a fake platform. createWindow hands its
 * guards to the fake window, registerWindowChannels fills the handlers by channel, and the tests
 * then play the page or the user by calling them. Pushed channels and set themes are recorded for
 * the expectations.
 */
import { expect, it } from 'vitest';
import type { OpenWindowDecision, OpenWindowRequest, Platform } from '../platform/index';
import { createWindow, registerWindowChannels } from './mainWindow';

/** A platform with one window that remembers its guards. */
function testWindow() {
  const handlers: Record<string, (payload?: unknown) => unknown> = {};
  const pushed: string[] = [];
  const themes: string[] = [];
  let mayClose: () => unknown;
  let decide: (request: OpenWindowRequest) => OpenWindowDecision;
  const window = {
    closed: false,
    onNavigate() {},
    onChildWindow() {},
    onCloseRequested: (handler: typeof mayClose) => void (mayClose = handler),
    onOpenWindow: (handler: typeof decide) => void (decide = handler),
    // Asks the guard that createWindow registered, so a window must have been created before close
    // is called.
    close: () => void (window.closed = mayClose() === true),
  };
  const platform = {
    window,
    // Hands out the same object each time, merely open again, so platform.window stays the current
    // window and the second run shows whether createWindow resets the consent.
    openWindow: async () => Object.assign(window, { closed: false }),
    onRequest: (channel: string, handler: () => unknown) => void (handlers[channel] = handler),
    onMessage: (channel: string, handler: () => unknown) => void (handlers[channel] = handler),
    push: (channel: string) => pushed.push(channel),
    setTheme: (theme: string) => themes.push(theme),
  } as unknown as Platform;
  registerWindowChannels(platform, '1.0.0');
  return {
    platform,
    window,
    handlers,
    pushed,
    themes,
    open: (name: string, address: string) => decide({ name, address }),
  };
}

it('closes only when the page agrees, and asks anew in the next window', async () => {
  const { platform, window, handlers, pushed } = testWindow();
  for (let run = 1; run <= 2; run++) {
    await createWindow(platform);
    window.close();
    expect([window.closed, pushed.length]).toEqual([false, run]);
    // The page's consent makes the host call close again. The guard now returns true without
    // another app:request-close, which is why the count of pushes stays at run.
    handlers['app:confirm-close']();
    expect([window.closed, pushed.length]).toEqual([true, run]);
  }
});

it('admits no window but the empty one about the model', async () => {
  const { platform, open } = testWindow();
  await createWindow(platform);
  expect(open('zorvik-about', 'about:blank')).toMatchObject({ action: 'allow', width: 760, height: 900 });
  expect(open('zorvik-about', 'https://example.com').action).toBe('deny');
  expect(open('other', 'about:blank').action).toBe('deny');
});

it('is light for every theme but the dark one', () => {
  const { handlers, themes } = testWindow();
  for (const theme of ['dark', 'system', undefined]) handlers['theme:set'](theme);
  expect(themes).toEqual(['dark', 'light', 'light']);
});
