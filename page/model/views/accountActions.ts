/*
 * Keeps the store's account in step with the host's sign-in functions. The signingIn flag and a
 * comparison with the account from before the wait decide whether news that arrives late may still
 * be written.
 */
import {
  type Account,
  type AccountSignIn,
  cancelAccountSignIn,
  restoreSignedInAccount,
  signInAccount,
  signOutAccount,
} from '../storage/account';
import type { StoreTools } from '../store/storeActions';

export interface AccountActions {
  /** Shows who is still signed in from last time. */
  restoreAccount(): Promise<void>;
  signIn(): Promise<AccountSignIn>;
  cancelSignIn(): void;
  signOut(): Promise<void>;
  accountSignedOut(): void;
  /** Another app of the user signed in or out. */
  accountChangedElsewhere(account: Account): void;
}

export function accountActions({ get, guardedUpdate }: StoreTools): AccountActions {
  const accountSignedOut = () => void guardedUpdate({ account: { status: 'anonymous' } });

  return {
    async restoreAccount() {
      // Compared by identity after the wait: any account written meanwhile makes the restored one
      // stale.
      const before = get().account;
      const account = await restoreSignedInAccount();
      // Who signed in or out meanwhile knows better.
      if (!get().signingIn && get().account === before) guardedUpdate({ account });
    },
    async signIn() {
      guardedUpdate({ signingIn: true });
      const result = await signInAccount();
      // One update ends the flag and sets the account; a failed result carries none, so the
      // earlier account stays.
      guardedUpdate({ signingIn: false, ...(result.ok && { account: result.account }) });
      return result;
    },
    cancelSignIn: cancelAccountSignIn,
    async signOut() {
      // Comes before the wait, so a slow or failing host does not keep the user shown as signed
      // in.
      accountSignedOut();
      await signOutAccount();
    },
    accountSignedOut,
    accountChangedElsewhere(account) {
      if (!get().signingIn) guardedUpdate({ account });
    },
  };
}
