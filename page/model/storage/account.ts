import type { AccountProfile } from '../../../common/bridge/bridgeTypes';

/** Who is signed in. */
export type Account = { status: 'anonymous' } | { status: 'signedIn'; email: string; name: string };

export type AccountSignIn =
  { ok: true; account: Account } | { ok: false; message?: string; cancelled?: boolean };

const ANONYMOUS: Account = { status: 'anonymous' };

/** The desktop host signs in and keeps the session; an ordinary browser has no account. */
const bridge = () => globalThis.window?.desktop?.auth;

export function hasDesktopAccount(): boolean {
  return !!bridge();
}

/** The account of the stored session, renewed without asking the user anything. */
export async function restoreSignedInAccount(): Promise<Account> {
  try {
    return accountFromProfile(await bridge()?.silent());
  } catch {
    return ANONYMOUS;
  }
}

/** Waits until the user has signed in in the system's browser. */
export async function signInAccount(): Promise<AccountSignIn> {
  const auth = bridge();
  if (!auth) return { ok: false, message: 'Signing in needs the desktop app.' };
  try {
    const result = await auth.signIn();
    return result.ok ? { ok: true, account: accountFromProfile(result.account) } : result;
  } catch (error) {
    return { ok: false, message: error instanceof Error ? error.message : String(error) };
  }
}

export function cancelAccountSignIn(): void {
  bridge()
    ?.cancel()
    .catch(() => {});
}

export async function signOutAccount(): Promise<void> {
  await bridge()
    ?.signOut()
    .catch(() => {});
}

/** Calls back when another app has signed in or out; the answer ends that. */
export function onAccountChanged(callback: (account: Account) => void): () => void {
  return bridge()?.onChanged((profile) => callback(accountFromProfile(profile))) ?? (() => {});
}

export function accountFromProfile(profile: AccountProfile | null | undefined): Account {
  if (!profile?.email) return ANONYMOUS;
  const { email, name } = profile;
  return { status: 'signedIn', email, name: name?.trim() || nameFromEmail(email) };
}

function nameFromEmail(email: string) {
  return email
    .split('@')[0]
    .replace(/[._-]+/g, ' ')
    .trim()
    .replace(/(^| )\S/g, (start) => start.toUpperCase());
}

/** For the round button of the account. */
export function accountInitials(account: Account): string {
  const words = account.status === 'signedIn' ? account.name.split(/\s+/).filter(Boolean) : [];
  const ends = words.length > 1 ? [words[0], words.at(-1)!] : words;
  return ends.map((word) => [...word][0].toUpperCase()).join('') || '?';
}
