/*
 * Runs the desktop account against a small HTTP sign-in server on this machine and an in-memory
 * slot like the engine service's. Each app joins an account, a share and a store: apps given the
 * same slots share a session, and apps given the same stored object behave like restarts of one
 * app. The browser is a function that reads the sign-in address and calls the redirect address
 * itself. The server's tokens and challenges are shared by all tests here.
 */
import { createHash } from 'node:crypto';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { desktopAccount } from './accountSession';
import { sessionShare } from './sessionShare';
import { configurationProblem, signInConfiguration } from './signInServer';

const SLOT = 'zorvik.session';
const ann = { email: 'ann@example.org', name: 'Ann' };

/** A sign-in server that lets Ann in, renews each refresh token once, and can refuse all. */
const challenges = new Map<string, { challenge: string; nonce: string }>();
/**
 * The refresh tokens that still work. A test puts an empty set here to end every session at once.
 */
let valid = new Set<string>();
let issued = 0;
const server = createServer(async (request, response) => {
  let body = '';
  for await (const part of request) body += part;
  const fields = new URLSearchParams(body);
  const { challenge, nonce } = challenges.get(fields.get('code') ?? '') ?? {};
  const proof = createHash('sha256')
    .update(fields.get('code_verifier') ?? '')
    .digest('base64url');
  const old = fields.get('refresh_token') ?? '';
  // Set.delete answers whether the token was there, so a refresh token is checked and used up in
  // one step. Without a known code the challenge is undefined, which no proof equals.
  const accepted = fields.get('grant_type') === 'refresh_token' ? valid.delete(old) : proof === challenge;
  // A logout has no grant_type, so it still gets the 400 below; its token is gone by then, and
  // endSession does not look at the status.
  if (request.url?.endsWith('/logout')) valid.delete(old);
  if (!accepted) {
    response.writeHead(400).end(JSON.stringify({ error: 'invalid_grant' }));
    return;
  }
  const refresh_token = `refresh ${++issued}`;
  valid.add(refresh_token);
  // On a renewal the nonce is undefined and JSON leaves it out; the account checks it only after a
  // sign-in in the browser.
  const claims = { iss: configuration().issuer, aud: 'vedodive', nonce, ...ann };
  const id_token = `head.${Buffer.from(JSON.stringify(claims)).toString('base64url')}.signature`;
  response.end(JSON.stringify({ refresh_token, id_token }));
});
beforeAll(() => new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve)));
afterAll(() => void server.close());

/**
 * Works only once the server listens, because port 0 lets the system choose the port.
 */
function configuration() {
  const { port } = server.address() as AddressInfo;
  return signInConfiguration({ ZORVIK_VEDODIVE_KEYCLOAK_BASE_URL: `http://127.0.0.1:${port}/` });
}

/** The slots of the engine service, which every app of the user reaches. */
function engineSlots() {
  const slot: { version: number; value?: string } = { version: 0 };
  const call = async (
    method: string,
    { value, expectedVersion }: { value?: string; expectedVersion?: number },
  ) => {
    if (method === 'shared.get') return { ...slot };
    // A writer must have seen the latest version: after one put at version 0, a second put that
    // expects 0 is refused.
    if (expectedVersion !== slot.version) return { stored: false };
    Object.assign(slot, { version: slot.version + 1, value });
    return { stored: true };
  };
  return { slot, call: call as (method: string, params: object) => Promise<unknown> };
}

/** An app with a store of its own; `browse` stands for what the user does in the browser. */
function app(slots = engineSlots(), browse = signInAsAnn, stored: { text: string | null } = { text: null }) {
  const share = sessionShare({ ...configuration(), call: slots.call });
  const account = desktopAccount({
    configuration: configuration(),
    share,
    application: 'the app',
    store: {
      read: async () => stored.text,
      write: async (text) => {
        stored.text = text;
      },
    },
    // Not awaited, as opening a browser does not wait for the user. A failed expectation in it
    // would otherwise be turned into the message that no browser could be opened.
    openExternal: async (address) => void browse(new URL(address)),
    log: () => {},
  });
  // Versions count up from 0, so -1 never equals the known one and the change always counts as
  // news.
  return { account, share, stored, hear: () => account.sharedChanged({ name: SLOT, version: -1 }) };
}

async function signInAsAnn({ searchParams }: URL) {
  const asked = Object.fromEntries(searchParams);
  challenges.set('code', { challenge: asked.code_challenge, nonce: asked.nonce });
  // A wrong state gets 404 and must leave the sign-in waiting, so that the right answer below
  // still completes it.
  const stranger = await fetch(`${asked.redirect_uri}?code=other&state=guessed`);
  expect(stranger.status).toBe(404);
  await fetch(`${asked.redirect_uri}?code=code&state=${asked.state}`);
}

test('a sign-in in the browser is stored, renewed and ended', async () => {
  const { account, stored } = app();
  expect(await account.signIn()).toEqual({ ok: true, account: ann });
  const later = app(engineSlots(), signInAsAnn, stored).account;
  expect(await later.current()).toEqual(ann);
  expect(await later.silent()).toEqual(ann);
  // The token from the sign-in was used up by the renewal above, so this succeeds only if the
  // renewed one was stored.
  expect(await app(engineSlots(), signInAsAnn, stored).account.silent()).toEqual(ann);
  await later.signOut();
  expect([stored.text, await later.current()]).toEqual([null, null]);
});

test('a session that the server has ended is over; one that it cannot be asked about stays', async () => {
  const { account, stored } = app();
  await account.signIn();
  const { text } = stored;
  valid = new Set();
  expect(await account.silent()).toBeNull();
  expect(stored.text).toBeNull();
  // The stored text names its servers, and a session of other servers is dropped. Its port is
  // changed to match the unreachable issuer below, so that the failed renewal is what gets tested.
  const unreachable = { text: text!.replaceAll(/127\.0\.0\.1:\d+/g, '127.0.0.1:1') };
  const offline = desktopAccount({
    configuration: { ...configuration(), issuer: 'http://127.0.0.1:1/realms/zorvik' },
    share: sessionShare({ ...configuration(), call: engineSlots().call }),
    application: 'the app',
    store: { read: async () => unreachable.text, write: async () => {} },
    openExternal: async () => {},
    log: () => {},
  });
  expect(await offline.silent()).toEqual(ann);
});

test('a sign-in can be stopped here and in the browser', async () => {
  const waiting = app(engineSlots(), async () => waiting.account.cancel());
  expect(await waiting.account.signIn()).toEqual({ ok: false, cancelled: true });
  const refused = app(engineSlots(), async ({ searchParams }) => {
    await fetch(`${searchParams.get('redirect_uri')}?error=access_denied&state=${searchParams.get('state')}`);
  });
  expect(await refused.account.signIn()).toEqual({ ok: false, cancelled: true });
});

test('signing in or out in one app does so in the others', async () => {
  const slots = engineSlots();
  const [one, other] = [app(slots), app(slots)];
  await one.account.signIn();
  // Sharing is not awaited by the sign-in, so the slot has to be polled.
  await expect.poll(() => slots.slot.version).toBe(1);
  expect([await other.hear(), await other.account.current()]).toEqual([true, ann]);
  // Both sessions now have the same times, neither is newer, and nothing changes.
  expect(await other.hear()).toBe(false);
  await other.account.signOut();
  await expect.poll(() => slots.slot.version).toBe(2);
  expect([await one.hear(), await one.account.current()]).toEqual([true, null]);
});

test('a new engine service learns of the session, and what another make of app keeps there stays', async () => {
  const slots = engineSlots();
  const { account, share, hear } = app();
  await account.signIn();
  share.reset();
  const foreign = app(slots);
  // This is not JSON, so the share reads no session from it and must not write over it.
  slots.slot.value = 'something else';
  await foreign.account.signIn();
  expect([await foreign.hear(), slots.slot.value]).toEqual([false, 'something else']);
  // The slot holds at most this app's own session, which is not newer than itself, so Ann stays
  // signed in.
  expect(await hear()).toBe(false);
  expect(await account.current()).toEqual(ann);
});

test.each([
  ['', /not set up/],
  ['http://sign-in.example.org', /must begin with "https/],
  ['https://sign-in.example.org', undefined],
])('the sign-in server "%s"', (address, problem) => {
  const found = configurationProblem(signInConfiguration({ ZORVIK_VEDODIVE_KEYCLOAK_BASE_URL: address }));
  if (problem) expect(found).toMatch(problem);
  else expect(found).toBeUndefined();
});
