/*
 * Connects the pages' account requests to one desktop account, and that account to the engine
 * service through a session share. Requests arrive over the platform's channels and are mostly
 * answered by the account's own methods. Changes made by other apps arrive through the two
 * returned callbacks, which the engine's side has to call. Sign-in and sign-out also raise the
 * window, since the user may be elsewhere by then.
 */
import { join } from 'node:path';
import type { EngineNeighbours } from '../engine/hostEngine';
import { appPaths, type Platform, secureStore } from '../platform/index';
import { raiseWindow } from '../window/raiseWindow';
import { desktopAccount } from './accountSession';
import { sessionShare } from './sessionShare';
import { signInConfiguration } from './signInServer';

/** Answers the pages' requests about the account. The result follows the engine service, which shares the session. */
export function registerAccount(
  platform: Pick<Platform, 'onRequest' | 'push' | 'openExternal' | 'window'>,
  call: (method: string, params: object) => Promise<unknown>,
): Required<Pick<EngineNeighbours, 'resetSession' | 'accountChanged'>> {
  const configuration = signInConfiguration();
  const share = sessionShare({ ...configuration, call });
  const account = desktopAccount({
    configuration,
    share,
    application: 'the Zorvik modeller',
    store: secureStore(join(appPaths().userData, 'secure-store.dat')),
    openExternal: (address) => platform.openExternal(address),
    log: console.log,
  });

  platform.onRequest('auth:current', account.current);
  platform.onRequest('auth:silent', account.silent);
  platform.onRequest('auth:signIn', async (_, page) => {
    // A page that was reloaded or closed would never learn of the result.
    page.gone.addEventListener('abort', account.cancel);
    const result = await account.signIn();
    page.gone.removeEventListener('abort', account.cancel);
    // A cancelled sign-in leaves the window where it is; a success, or a failure with a message,
    // brings it forward.
    if (result.ok || !result.cancelled) await raiseWindow(platform.window);
    return result;
  });
  platform.onRequest('auth:cancel', account.cancel);
  platform.onRequest('auth:signOut', async () => {
    await account.signOut();
    await raiseWindow(platform.window);
    return true;
  });

  return {
    resetSession: share.reset,
    async accountChanged(change) {
      // Pushes only when the profile differs: a session that was merely renewed elsewhere is kept
      // without telling the pages.
      if (await account.sharedChanged(change)) platform.push('auth:changed', await account.current());
    },
  };
}
