/*
 * Exercises the account actions of a linked store against a stubbed host bridge. One table checks
 * how a profile becomes an account with initials. The other tests let host answers arrive late,
 * fail or be absent, and check which account the store ends up with.
 */
import { afterEach, expect, test, vi } from 'vitest';
import type { AccountBridge } from '../../../common/bridge/bridgeTypes';
import { accountFromProfile, accountInitials } from '../storage/account';
import { linkedStore } from '../store/testing/storeFixture';

const ann = { status: 'signedIn', email: 'ann@example.org', name: 'Ann' } as const;

function withHost(auth: Partial<AccountBridge>) {
  // Must run before the store's actions are called; the afterEach hook removes the stub, so the
  // test without a host sees none.
  vi.stubGlobal('window', { desktop: { auth } });
  return linkedStore();
}
afterEach(() => vi.unstubAllGlobals());

// A blank name falls back to the part of the address before the @, split at dot and underscore. A
// given name is trimmed only at its ends, and without an address even a named profile stays
// anonymous.
test.each([
  [{ email: 'jo.ann_smith@example.org', name: ' ' }, 'Jo Ann Smith', 'JS'],
  [{ email: 'x@example.org', name: ' Élise de  Vries ' }, 'Élise de  Vries', 'ÉV'],
  [{ email: '', name: 'Nobody' }, undefined, '?'],
])('the account of %o', (profile, name, initials) => {
  const account = accountFromProfile(profile);
  expect(account).toMatchObject(name ? { status: 'signedIn', name } : { status: 'anonymous' });
  expect(accountInitials(account)).toBe(initials);
});

test('outside the desktop app nobody signs in', async () => {
  const store = linkedStore();
  await store.getState().restoreAccount();
  expect(await store.getState().signIn()).toEqual({
    ok: false,
    message: 'Signing in needs the desktop app.',
  });
  expect(store.getState()).toMatchObject({ account: { status: 'anonymous' }, signingIn: false });
});

test('who signs in or out is not overruled by older news', async () => {
  let restored = (_: null) => {};
  const store = withHost({
    silent: () => new Promise((resolve) => (restored = resolve)),
    signIn: async () => {
      // Arrives while signingIn is still true, so the store ignores it.
      store.getState().accountChangedElsewhere({ status: 'anonymous' });
      return { ok: true, account: ann };
    },
    signOut: async () => {
      throw new Error('offline');
    },
  });
  const restoring = store.getState().restoreAccount();
  await store.getState().signIn();
  // The restore answers only now, after the sign-in replaced the account it started from, so its
  // null is dropped.
  restored(null);
  await restoring;
  expect(store.getState()).toMatchObject({ account: ann, signingIn: false });
  // The host rejects, yet the call resolves and the account is gone.
  await store.getState().signOut();
  expect(store.getState().account).toEqual({ status: 'anonymous' });
});

test('a failed sign-in keeps the account and tells why', async () => {
  const store = withHost({ signIn: () => Promise.reject(new Error('No answer')) });
  store.setState({ account: ann });
  expect(await store.getState().signIn()).toEqual({ ok: false, message: 'No answer' });
  expect(store.getState()).toMatchObject({ account: ann, signingIn: false });
});
