import { createHash, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import {
  checkIdentity,
  requestTokens,
  type SignInConfiguration,
  SignInRefused,
  signInAddress,
  type TokenSet,
} from './signInServer';

export interface BrowserSignInOptions {
  /** The app's name for the page that the browser ends on. */
  application: string;
  openExternal(address: string): Promise<void>;
  /** Stops the waiting for the browser. */
  signal: AbortSignal;
}

/** The user stopped the sign-in. */
export class SignInCancelled extends Error {}

/**
 * Signs in in the user's own browser, which comes back to an address of this machine with a code.
 * Only who knows the secret behind the challenge can turn that code into tokens.
 */
export async function browserSignIn(
  server: SignInConfiguration,
  { application, openExternal, signal }: BrowserSignInOptions,
): Promise<TokenSet> {
  const open = (address: string) =>
    openExternal(address).catch(() => {
      throw new Error('No browser could be opened for signing in.');
    });
  const [verifier, state, nonce] = [secret(), secret(), secret()];
  const listener = createServer().listen(0, '127.0.0.1');
  try {
    await once(listener, 'listening');
    signal.throwIfAborted();
    const redirect_uri = `http://127.0.0.1:${(listener.address() as AddressInfo).port}/`;
    const address = signInAddress(server, {
      redirect_uri,
      state,
      nonce,
      code_challenge: createHash('sha256').update(verifier).digest('base64url'),
      code_challenge_method: 'S256',
    });
    const [code] = await Promise.all([returnedCode(listener, state, application, signal), open(address)]);
    const grant = { grant_type: 'authorization_code', code, redirect_uri, code_verifier: verifier };
    const tokens = await requestTokens(server, grant, signal);
    checkIdentity(tokens, server, nonce);
    return tokens;
  } finally {
    listener.close();
    listener.closeIdleConnections();
  }
}

const secret = () => randomBytes(32).toString('base64url');

/** Waits for the browser. Whoever does not know the state is sent away and changes nothing. */
function returnedCode(
  listener: Server,
  state: string,
  application: string,
  signal: AbortSignal,
): Promise<string> {
  return new Promise((resolve, reject) => {
    signal.addEventListener('abort', () => reject(signal.reason), { once: true });
    listener.on('request', (request, response) => {
      const answer = new URLSearchParams(request.url?.split('?')[1]);
      const known = answer.get('state') === state;
      response.writeHead(known ? 200 : 404, {
        'content-type': 'text/html; charset=utf-8',
        'cache-control': 'no-store',
        'content-security-policy': "default-src 'none'; style-src 'unsafe-inline'",
        'referrer-policy': 'no-referrer',
        connection: 'close',
      });
      response.end(known ? returnPage(application) : '');
      if (!known) return;
      const code = answer.get('code');
      const error = answer.get('error');
      if (code) resolve(code);
      else if (error === 'access_denied') reject(new SignInCancelled());
      else reject(new SignInRefused(`The sign-in server refused: ${error ?? 'no reason given'}`));
    });
  });
}

const returnPage = (application: string) =>
  '<!doctype html><meta charset="utf-8"><meta name="color-scheme" content="light dark"><title>Sign in</title>' +
  `<p style="font: 15px/22px system-ui; margin: 40px">You can close this tab and go back to ${application}.`;
