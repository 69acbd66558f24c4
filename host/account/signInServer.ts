import type { AccountProfile } from '../../common/bridge/bridgeTypes';

/** Where the user signs in, and the service that accepts the tokens given there: they belong together. */
export interface SignInConfiguration {
  /** The sign-in server's address for the realm; "" when none is set. */
  issuer: string;
  clientId: string;
  accountService: string;
}

/** The tokens as the sign-in server names them. */
export interface TokenSet {
  access_token?: string;
  refresh_token?: string;
  id_token?: string;
}

interface IdentityClaims {
  iss?: string;
  aud?: string | string[];
  nonce?: string;
  email?: string;
  name?: string;
}

/** The server's own refusal; `sessionOver` when the session can no longer be renewed. */
export class SignInRefused extends Error {
  constructor(
    message: string,
    readonly sessionOver = false,
  ) {
    super(message);
  }
}

const ANSWER_MS = 20_000;
const LOOPBACK = ['localhost', '127.0.0.1', '[::1]'];

export function signInConfiguration(environment: NodeJS.ProcessEnv = process.env): SignInConfiguration {
  const base = (environment.ZORVIK_VEDODIVE_KEYCLOAK_BASE_URL || '').replace(/\/+$/, '');
  const realm = environment.ZORVIK_VEDODIVE_KEYCLOAK_REALM || 'zorvik';
  return {
    issuer: base && `${base}/realms/${encodeURIComponent(realm)}`,
    clientId: environment.ZORVIK_VEDODIVE_KEYCLOAK_CLIENT_ID || 'vedodive',
    accountService: environment.ZORVIK_VEDODIVE_CLOUD_API_BASE_URI || '',
  };
}

/** Why nobody can sign in with the configuration. */
export function configurationProblem({ issuer }: SignInConfiguration): string | undefined {
  const setting = 'ZORVIK_VEDODIVE_KEYCLOAK_BASE_URL';
  if (!issuer) return `Signing in is not set up: ${setting} must give the address of the sign-in server.`;
  const { protocol = '', hostname = '' } = URL.canParse(issuer) ? new URL(issuer) : {};
  const safe = protocol === 'https:' || (protocol === 'http:' && LOOPBACK.includes(hostname));
  return safe
    ? undefined
    : `Signing in needs a secure sign-in server: ${setting} must begin with "https://".`;
}

/** The page on which the user signs in. */
export function signInAddress(
  { issuer, clientId }: SignInConfiguration,
  query: Record<string, string>,
): string {
  const asked = { client_id: clientId, response_type: 'code', scope: 'openid profile email offline_access' };
  return `${issuer}/protocol/openid-connect/auth?${new URLSearchParams({ ...asked, ...query })}`;
}

export async function requestTokens(
  server: SignInConfiguration,
  grant: Record<string, string>,
  signal?: AbortSignal,
): Promise<TokenSet> {
  const response = await post(server, 'token', grant, signal);
  const answer = await response.json().catch(() => ({}));
  if (response.ok) return answer;
  const reason = answer.error_description || answer.error || `error ${response.status}`;
  throw new SignInRefused(`The sign-in server refused: ${reason}`, answer.error === 'invalid_grant');
}

/** Ends the session for every app that uses it. */
export async function endSession(server: SignInConfiguration, { refresh_token }: TokenSet): Promise<void> {
  if (refresh_token) await post(server, 'logout', { refresh_token });
}

async function post(
  { issuer, clientId }: SignInConfiguration,
  endpoint: string,
  fields: Record<string, string>,
  signal?: AbortSignal,
): Promise<Response> {
  const limit = AbortSignal.timeout(ANSWER_MS);
  try {
    return await fetch(`${issuer}/protocol/openid-connect/${endpoint}`, {
      method: 'POST',
      body: new URLSearchParams({ client_id: clientId, ...fields }),
      // The fields are secret: they go to this server and no other.
      redirect: 'error',
      signal: signal ? AbortSignal.any([signal, limit]) : limit,
    });
  } catch {
    signal?.throwIfAborted();
    throw new Error('The sign-in server cannot be reached. Check the connection and try again.');
  }
}

/** Fails unless the tokens were given to this app for this very sign-in. They come from the server itself, by a secure connection. */
export function checkIdentity(
  tokens: TokenSet,
  { issuer, clientId }: SignInConfiguration,
  nonce: string,
): void {
  const { iss, aud, nonce: given } = claimsOf(tokens);
  if (iss !== issuer || ![aud].flat().includes(clientId) || given !== nonce)
    throw new SignInRefused('The answer of the sign-in server does not belong to this sign-in. Try again.');
  if (!profileOf(tokens))
    throw new SignInRefused('The account has no e-mail address, which signing in needs.');
}

export function profileOf(tokens: TokenSet | null): AccountProfile | null {
  const { email, name } = claimsOf(tokens);
  return email ? { email, name } : null;
}

function claimsOf(tokens: TokenSet | null): IdentityClaims {
  try {
    return JSON.parse(Buffer.from(tokens!.id_token!.split('.')[1], 'base64url').toString('utf8'));
  } catch {
    return {};
  }
}
