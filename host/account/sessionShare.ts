import type { SharedChange } from '../engineSidecar';
import type { SignInConfiguration, TokenSet } from './signInServer';

/** Who is signed in, or that nobody is. Times are in milliseconds since the epoch. */
export interface AccountSession {
  /** When the user signed in or out. */
  since: number;
  renewed: number;
  /** Null when nobody is signed in. */
  tokens: TokenSet | null;
}

export interface SessionShare {
  /** Whether the change concerns the session and is not known yet. */
  isNews(change: SharedChange): boolean;
  /** The newer of this app's session and the shared one, which the apps share from then on. */
  exchange(own: AccountSession): Promise<AccountSession>;
  /** Forgets what is known of the shared session: the next change is read whatever its version. */
  reset(): void;
}

interface ShareOptions extends Pick<SignInConfiguration, 'issuer' | 'clientId'> {
  /** Calls a method of the engine service, which all apps of this user are connected to. */
  call(method: string, params: object): Promise<unknown>;
}

const SLOT = 'zorvik.session';

/** One sign-in for all apps of the user, held in the memory of the engine service and never on disk. */
export function sessionShare({ call, issuer, clientId }: ShareOptions): SessionShare {
  let known: number | undefined;

  /** Nothing for what an app with another sign-in server, or of another make, has put there. */
  function readShared(text: string): AccountSession | undefined {
    try {
      const shared = JSON.parse(text);
      const ours = shared.issuer === issuer && shared.clientId === clientId && Number.isFinite(shared.since);
      return ours ? { since: shared.since, renewed: shared.renewed, tokens: shared.tokens } : undefined;
    } catch {
      return undefined;
    }
  }

  return {
    isNews: ({ name, version }) => name === SLOT && version !== known,
    reset() {
      known = undefined;
    },
    async exchange(own) {
      const { version, value } = (await call('shared.get', { name: SLOT })) as {
        version: number;
        value?: string;
      };
      known = version;
      const shared = value ? readShared(value) : NOBODY;
      if (!shared) return own;
      if (isNewer(shared, own)) return shared;
      if (!isNewer(own, shared)) return own;
      const text = JSON.stringify({ issuer, clientId, ...own });
      const put = { name: SLOT, value: text, expectedVersion: version, persist: false };
      // Refused when another app was quicker: its change is then told, and read.
      const { stored } = (await call('shared.put', put)) as { stored: boolean };
      if (stored) known = version + 1;
      return own;
    },
  };
}

/** Before anybody has signed in. */
export const NOBODY: AccountSession = { since: 0, renewed: 0, tokens: null };

function isNewer(one: AccountSession, other: AccountSession) {
  return one.since === other.since ? one.renewed > other.renewed : one.since > other.since;
}
