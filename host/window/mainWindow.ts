import { aboutWindowOpenHandler, lockAboutWindow } from '../aboutWindow';
import type { Platform, PlatformWindow } from '../platform/index';

const SIZE = { width: 1440, height: 900, remembersSize: true, minWidth: 960, minHeight: 600 };
const WINDOW = { ...SIZE, background: '#3A60C4' };

/** Given by the page once unsaved changes are settled; every new window starts without it. */
let mayClose = false;

/** Opens the main window. It stays on its page, and closes only when the page agrees. */
export async function createWindow(
  platform: Platform,
  { devtools = false, hidden = false } = {},
): Promise<PlatformWindow> {
  mayClose = false;
  const window = await platform.openWindow({ ...WINDOW, devtools, hidden });
  window.onNavigate(() => false);
  window.onOpenWindow(aboutWindowOpenHandler);
  window.onChildWindow(lockAboutWindow);
  window.onCloseRequested(() => {
    if (!mayClose) platform.push('app:request-close');
    return mayClose;
  });
  return window;
}

/** The page's requests about the application and its window. */
export function registerWindowChannels(platform: Platform, version: string) {
  platform.onRequest('app:version', () => version);
  platform.onRequest('app:quit', () => platform.quit());
  platform.onMessage('app:confirm-close', () => {
    mayClose = true;
    platform.window?.close();
  });
  platform.onRequest<string>('shell:openExternal', (address) => platform.openExternal(address));
  platform.onMessage<string>('theme:set', (theme) => platform.setTheme(theme === 'dark' ? 'dark' : 'light'));
}
