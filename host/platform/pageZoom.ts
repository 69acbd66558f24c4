import { setTimeout as wait } from 'node:timers/promises';
import type { BrowserPipe } from './browserPipe';

/** A page of the browser's own that may change its settings and, unlike the settings page, works without a window. */
const SETTINGS_CALLER = 'chrome://password-manager/';
const TRIES = 40;
const NO_SETTING = 'The browser has no such setting.';

/** Unknown before the first try. Other browsers than Chrome may not have that page, and are not asked each time. */
let hasSetting: boolean | undefined;

/** Zooms all pages as the browser's own zoom does, which a style on the page cannot equal. */
export async function zoomPages(pipe: BrowserPipe, factor: number) {
  if (hasSetting === false) throw new Error(NO_SETTING);
  const { targetId } = await pipe.send('Target.createTarget', { url: 'about:blank', hidden: true });
  try {
    const { sessionId } = await pipe.send('Target.attachToTarget', { targetId, flatten: true });
    await pipe.send('Page.navigate', { url: SETTINGS_CALLER }, sessionId);
    const expression = `chrome.settingsPrivate
      ? new Promise((done) => chrome.settingsPrivate.setDefaultZoom(${Number(factor)}, done)) : false`;
    for (let tries = 0; tries < TRIES; tries++) {
      const { result } = await pipe
        .send('Runtime.evaluate', { expression, awaitPromise: true, returnByValue: true }, sessionId)
        .catch(() => ({ result: {} }));
      if (result.value === true) {
        hasSetting = true;
        return;
      }
      await wait(25);
    }
    hasSetting ??= false;
    throw new Error(NO_SETTING);
  } finally {
    pipe.send('Target.closeTarget', { targetId }).catch(() => {});
  }
}
