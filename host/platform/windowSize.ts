import type { BrowserPipe } from './browserPipe';
import type { WindowBounds } from './browserWindow';
import type { WindowOptions } from './index';
import { keepPlatformState, readPlatformState } from './platformState';

/** The size to open a window with, and what keeps it: on its screen now, and for the next start. */
export function windowSize({ width = 1440, height = 900, remembersSize = false }: WindowOptions) {
  const last = remembersSize ? readPlatformState().window : undefined;
  const size = { width: last?.width ?? width, height: last?.height ?? height };

  return {
    opened: { ...size },
    /** Many laptops have a smaller screen: the window then fills it. */
    async fit(pipe: BrowserPipe, targetId: string, session: string) {
      const expression = `screen.availWidth < ${size.width} || screen.availHeight < ${size.height}`;
      const { result } = await pipe.send('Runtime.evaluate', { expression }, session);
      if (!result.value && !last?.maximized) return;
      const { windowId } = await pipe.send('Browser.getWindowForTarget', { targetId });
      await pipe.send('Browser.setWindowBounds', { windowId, bounds: { windowState: 'maximized' } });
    },
    keep({ width, height, windowState }: WindowBounds) {
      if (!remembersSize || !['normal', 'maximized'].includes(windowState)) return;
      const maximized = windowState === 'maximized';
      // A maximised window goes back to the size it had before.
      keepPlatformState({ window: maximized ? { ...size, maximized } : { width, height, maximized } });
      if (!maximized) Object.assign(size, { width, height });
    },
  };
}
