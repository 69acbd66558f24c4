import type { AccountProfile, SignInResult } from '../../common/bridge/bridgeTypes';
import type { SharedChange } from '../engineSidecar';
import type { SecureStore } from '../platform/index';
import { type BrowserSignInOptions, browserSignIn, SignInCancelled } from './browserSignIn';
import { type AccountSession, NOBODY, type SessionShare } from './sessionShare';
import {
  configurationProblem,
  endSession,
  profileOf,
  requestTokens,
  type SignInConfiguration,
  SignInRefused,
} from './signInServer';

/** The user's account. Its tokens never leave the host. */
interface DesktopAccount {
  /** From the stored session, without the network. */
  current(): Promise<AccountProfile | null>;
  /** Renews the stored session. Without a connection the user stays signed in. */
  silent(): Promise<AccountProfile | null>;
  signIn(): Promise<SignInResult>;
  /** Stops a sign-in that waits for the browser. */
  cancel(): void;
  signOut(): Promise<void>;
  /** Answers whether the change of the shared session changed the account. */
  sharedChanged(change: SharedChange): Promise<boolean>;
}

interface AccountOptions extends Omit<BrowserSignInOptions, 'signal'> {
  configuration: SignInConfiguration;
  store: SecureStore;
  share: SessionShare;
  log(line: string): void;
}

export function desktopAccount(options: AccountOptions): DesktopAccount {
  const { configuration, store, share, log } = options;
  /** A session of other servers is worth nothing with these. */
  const servers = Object.values(configuration).join(' ');
  let session: Promise<AccountSession> | undefined;
  let written = Promise.resolve();
  let signingIn: AbortController | undefined;

  const held = () => {
    session ??= store.read().then((text) => storedSession(text, servers));
    return session;
  };
  const failed = (what: string) => (error: Error) => log(`[account] ${what}: ${error.message}`);

  /** One write after another, so that a sign-out is never overtaken by the sign-in before it. */
  function keep(next: AccountSession): Promise<void> {
    session = Promise.resolve(next);
    const text = next.tokens && JSON.stringify({ servers, ...next });
    written = written.then(() => store.write(text)).catch(failed('the sign-in could not be stored'));
    return written;
  }

  /** Takes the other apps' session when it is newer, else gives them this one. Answers whether the account changed. */
  async function exchange(): Promise<boolean> {
    if (configurationProblem(configuration)) return false;
    const own = held();
    const before = await own;
    const shared = await share.exchange(before);
    // What happened here meanwhile is newer still, and is exchanged by itself.
    if (shared === before || session !== own) return false;
    await keep(shared);
    return JSON.stringify(profileOf(shared.tokens)) !== JSON.stringify(profileOf(before.tokens));
  }
  /** Nobody waits for it: without the engine service the account is this app's alone. */
  const tellOthers = () => void exchange().catch(failed('the session could not be shared'));

  const current = async () => profileOf((await held()).tokens);
  const cancel = () => signingIn?.abort(new SignInCancelled());

  return {
    current,
    async silent() {
      const own = held();
      const before = await own;
      const { refresh_token } = before.tokens ?? {};
      if (!refresh_token) return current();
      try {
        const renewed = await requestTokens(configuration, { grant_type: 'refresh_token', refresh_token });
        if (session !== own) return current();
        await keep({ ...before, renewed: Date.now(), tokens: { ...before.tokens, ...renewed } });
        tellOthers();
      } catch (error) {
        // Not made newer: another app may have renewed the same session, and then its tokens count.
        const over = error instanceof SignInRefused && error.sessionOver;
        if (over && session === own) await keep({ ...before, tokens: null });
      }
      return current();
    },
    async signIn() {
      const message = configurationProblem(configuration);
      if (message) return { ok: false, message };
      cancel();
      const attempt = new AbortController();
      signingIn = attempt;
      try {
        const tokens = await browserSignIn(configuration, { ...options, signal: attempt.signal });
        const now = after(await held());
        await keep({ since: now, renewed: now, tokens });
        tellOthers();
        return { ok: true, account: profileOf(tokens) };
      } catch (error) {
        if (error instanceof SignInCancelled) return { ok: false, cancelled: true };
        return { ok: false, message: (error as Error).message };
      }
    },
    cancel,
    async signOut() {
      cancel();
      const before = await held();
      const { tokens } = before;
      const now = after(before);
      await keep({ since: now, renewed: now, tokens: null });
      tellOthers();
      if (tokens)
        await endSession(configuration, tokens).catch(
          failed('the sign-in server was not told of the sign-out'),
        );
    },
    sharedChanged: async (change) => share.isNews(change) && exchange(),
  };
}

/** The present time, but always past that session's: the later of two counts in every app. */
function after({ since, renewed }: AccountSession) {
  return Math.max(Date.now(), since + 1, renewed + 1);
}

function storedSession(text: string | null, servers: string): AccountSession {
  try {
    const stored = JSON.parse(text ?? '{}');
    if (stored.servers !== servers) return NOBODY;
    return { since: stored.since, renewed: stored.renewed, tokens: stored.tokens };
  } catch {
    return NOBODY;
  }
}
