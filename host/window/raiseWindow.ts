import type { PlatformWindow } from '../platform/index';

/** Brings the window back to the front after the user was sent to the browser, whose tab cannot close itself. */
export async function raiseWindow(window: PlatformWindow | undefined): Promise<void> {
  // What was done in the browser holds, whether or not the window can be shown.
  if (window && !window.closed) await window.show().catch(() => {});
}
