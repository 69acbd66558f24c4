/*
 * Tests the built and installed server from end to end, with real processes in a temporary home.
 * AI apps are started as clients, a small script takes the place of the modeller, and the test
 * itself plays the modeller windows by connecting to the engine. A call runs from the client
 * through the server to such a window, and its result takes the same way back; questions to the
 * user pass through files in the home. The tests share home and engine and depend on their order,
 * since an answer given for an app in one test still holds in later ones.
 */
import { execFileSync } from 'node:child_process';
import { existsSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { ToolListChangedNotificationSchema } from '@modelcontextprotocol/sdk/types.js';
import { afterAll, beforeAll, describe, expect, test } from 'vitest';
import { connectTo, startEngine, type TestClient, type TestEngine } from '../../engine/testing/bundledEngine';
import { build } from '../../scripts/build.mjs';
import { writeAppManifest } from '../agents/appManifest';
import { startAiApp, textsOf } from './testing/aiApp';

const BUILT = join(process.cwd(), 'node_modules/.cache/mcp-server');
const TOOL = {
  name: 'vedodive_read',
  description: 'Reads.',
  inputSchema: { type: 'object' },
  kind: 'app' as const,
};
/** Stands for the modeller's launch command: notes what it is asked, and that it was started. */
const MODELLER = `
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { createInterface } from 'node:readline';
const [, script, kind] = process.argv;
const file = (name) => new URL(name, 'file://' + script);
if (kind === '--mcp-question') {
  const input = createInterface({ input: process.stdin }).on('close', () => process.exit());
  input.once('line', (line) => writeFileSync(file('question.json'), line));
  while (!existsSync(file('answer'))) await new Promise((done) => setTimeout(done, 20));
  console.log(JSON.stringify({ answer: readFileSync(file('answer'), 'utf8') }));
  process.exit();
} else {
  writeFileSync(file('copy-' + process.pid), '');
  setInterval(() => existsSync(script) || process.exit(), 100);
}
`;
let home: string;
let engine: TestEngine;
/**
 * Collected so that the apps can be closed together at the end, also when a test fails halfway.
 */
const clients: Client[] = [];
const file = (name: string) => join(home, name);

async function writeTools(names: string[]) {
  const launch = { command: process.execPath, args: [file('modeller.mjs'), '--mcp'] };
  const owner = { id: 'vedodive', name: 'Modeller', version: '1', launch };
  const tools = names.map((name) => ({ ...TOOL, name }));
  // The installed server reads its manifests from this folder beside itself, so writing here
  // changes the tools of servers that already run.
  await writeAppManifest({ owner, instructions: 'Read first.', tools }, file('.zorvik/mcp/manifests'));
}

async function startApp(name: string): Promise<Client> {
  const client = await startAiApp(home, name);
  clients.push(client);
  return client;
}

const OFFER = { app: 'vedodive', tools: [TOOL], openFiles: [], title: '' };

/**
 * Plays a modeller window: it introduces itself to the engine and then offers its tools. The pid
 * tells which process the window claims to belong to; by it the server can recognise a modeller
 * that it started.
 */
async function openWindow(offer: object, pid?: number) {
  const window = await connectTo(engine.pipe, { shakeHands: false });
  await window.call('handshake', { protocol: '0.27', client: { name: 'Test', version: '1', pid } });
  await window.call('app.offerTools', { ...OFFER, ...offer });
  return window;
}

function isRunning(pid: number) {
  try {
    // Signal 0 delivers nothing and only checks that the process exists; where there is none, the
    // call throws.
    return process.kill(pid, 0);
  } catch {
    return false;
  }
}

/** Takes the next call that reaches a window. */
async function nextCall({ notifications }: TestClient) {
  await expect
    .poll(() => notifications.findIndex(({ method }) => method === '$/app.callTool'), { timeout: 10_000 })
    .not.toBe(-1);
  const at = notifications.findIndex(({ method }) => method === '$/app.callTool');
  // Takes the call out of the list, so that the next search finds a later call and not this one
  // again. Other notifications stay.
  return notifications.splice(at, 1)[0].params;
}

async function nextQuestion(answer: string) {
  // The script answers as soon as this file exists, so an answer left from an earlier question
  // would be given at once.
  rmSync(file('answer'), { force: true });
  await expect.poll(() => existsSync(file('question.json')), { timeout: 10_000 }).toBe(true);
  // The file can exist before its content is written, so it is read until the closing brace has
  // arrived.
  const question = await expect
    .poll(() => readFileSync(file('question.json'), 'utf8'))
    .toContain('}')
    .then(() => JSON.parse(readFileSync(file('question.json'), 'utf8')));
  // Removed so that the next wait does not take this question for a new one.
  rmSync(file('question.json'));
  // The answer is held back until the test calls give, which leaves time to check what happens
  // while the question is open.
  return { question, give: () => writeFileSync(file('answer'), answer) };
}

describe.skipIf(process.platform === 'win32')('the server that AI apps start', () => {
  beforeAll(async () => {
    await build({ out: BUILT, only: ['mcp'], log: () => {} });
    home = mkdtempSync(join(tmpdir(), 'mcp-'));
    writeFileSync(file('modeller.mjs'), MODELLER);
    const install = () =>
      JSON.parse(
        execFileSync(join(BUILT, 'mcp/zorvik-mcp'), ['install', '--json'], {
          encoding: 'utf8',
          env: { ...process.env, ZORVIK_USER_DATA: home },
        }),
      );
    // The first run finds no installation and copies the files. The second finds the same version
    // with the same time of change, which is not later, and leaves everything as it is.
    expect(install()).toEqual({ changed: true, path: file('.zorvik/mcp/zorvik-mcp') });
    expect(install().changed).toBe(false);
    await writeTools([TOOL.name]);
    // The installed server looks for the engine in the folder "sidecar" next to its own, so the
    // engine has to live there.
    engine = await startEngine({ home: file('.zorvik/sidecar') });
  }, 60_000);

  afterAll(async () => {
    await Promise.all(clients.map((client) => client.close()));
    // The engine is undefined when the setup failed before starting it.
    await engine?.stop();
    rmSync(home, { recursive: true, force: true });
  });

  test('lists the tools of a modeller that does not run, and tells when they change', async () => {
    const client = await startApp('lister.mjs');
    expect(client.getInstructions()).toBe('Read first.');
    const names = async () => (await client.listTools()).tools.map(({ name }) => name);
    // No window is open here: the names come from the manifests, and list_windows is added by the
    // server.
    expect(await names()).toEqual([TOOL.name, 'list_windows']);
    // Listens before the manifest changes, or the notification could pass unheard.
    const changed = new Promise<void>((resolve) =>
      client.setNotificationHandler(ToolListChangedNotificationSchema, () => resolve()),
    );
    await writeTools([TOOL.name, 'vedodive_more']);
    await changed;
    expect(await names()).toContain('vedodive_more');
  });

  test('brings a call to the window that the user has, once the user has allowed the app', async () => {
    const window = await openWindow({ focused: true });
    const client = await startApp('bot.mjs');
    const progress: string[] = [];
    // Giving onprogress makes the client send a progress token, without which the server reports
    // no progress.
    const call = (signal?: AbortSignal) =>
      client.callTool({ name: TOOL.name, arguments: { node: 'a' } }, undefined, {
        signal,
        onprogress: ({ message }) => progress.push(message ?? ''),
      });

    const answered = call();
    const use = await nextQuestion('allow');
    expect(use.question.message).toContain('Allow bot.mjs (a Node.js script');
    expect(use.question.detail).toContain(file('bot.mjs'));
    // While the question is open, nothing of the call may have reached the window.
    expect(window.notifications.filter(({ method }) => method === '$/app.callTool')).toEqual([]);
    use.give();
    const { callId, arguments: args, caller } = await nextCall(window);
    expect(args).toEqual({ node: 'a' });
    expect(caller).toMatchObject({ name: 'bot.mjs', script: file('bot.mjs') });
    await window.call('app.toolProgress', { callId, value: { message: 'Half done.' } });
    // The result carries figures, and these need a permission of their own, so a second question
    // follows although the app may already use the tools.
    await window.call('app.toolResult', {
      callId,
      result: { text: 'Read.', files: ['/a.cmpx'], figures: { a: 0.25 } },
    });

    const results = await nextQuestion('refuse');
    expect(results.question.message).toContain('results');
    results.give();
    const texts = textsOf(await answered);
    // Refusing the results withholds only the figures: the text and the list of written files
    // still arrive, while the value 0.25 does not.
    expect(texts.slice(0, 2)).toEqual(['Read.', 'Written: /a.cmpx']);
    expect(texts.join()).not.toContain('0.25');
    expect(progress).toContain('Half done.');

    // What the modeller could not do is an answer, not a broken connection.
    const failed = call();
    await window.call('app.toolResult', {
      callId: (await nextCall(window)).callId,
      error: { message: 'No node "a".' },
    });
    expect(await failed).toMatchObject({ isError: true, content: [{ text: 'No node "a".' }] });

    const controller = new AbortController();
    const cancelled = call(controller.signal);
    // The call must have reached the window before it is aborted, or there would be nothing to
    // cancel there.
    const { callId: cancelledId } = await nextCall(window);
    controller.abort();
    await expect(cancelled).rejects.toThrow();
    await expect
      .poll(() => window.notifications.at(-1))
      .toEqual({ method: '$/app.cancelTool', params: { callId: cancelledId } });
    window.close();
    // Waits until the connection is gone, so that the next test does not meet this window.
    await window.closed;
  });

  test('an app that the user refused reaches no window, and learns nothing of those that are open', async () => {
    const window = await openWindow({ title: 'Secret' });
    const client = await startApp('refused.mjs');
    // Listing the windows needs consent as well, because the titles would tell what the user has
    // open.
    const listed = client.callTool({ name: 'list_windows' });
    (await nextQuestion('refuse')).give();
    expect(await listed).toMatchObject({ isError: true });
    // No second question comes: the refusal is stored and answers this call too.
    const called = await client.callTool({ name: TOOL.name });
    expect(textsOf(called)[0]).toContain('does not allow refused.mjs');
    expect(window.notifications.filter(({ method }) => method === '$/app.callTool')).toEqual([]);
    window.close();
    await window.closed;
  });

  test('without a window of the user each app gets a hidden modeller of its own', async () => {
    // A hidden window of another process that even has the requested file open. It must neither be
    // used nor be listed.
    const others = await openWindow({ hidden: true, openFiles: ['/a.cmpx'] }, 1);
    const client = await startApp('bot.mjs');
    const answered = client.callTool({ name: TOOL.name, arguments: { model_file: '/a.cmpx' } });
    // The script leaves one file per start and never removes it, so the number counts all starts
    // so far, not the copies still running.
    const started = () => readdirSync(home).filter((name) => name.startsWith('copy-'));
    await expect.poll(started, { timeout: 10_000 }).toHaveLength(1);
    // Connects under the process number from the file name, "copy-4711" giving 4711, so that the
    // server takes this window for the copy it started.
    const copy = await openWindow({ hidden: true }, Number(started()[0].slice('copy-'.length)));
    const { callId } = await nextCall(copy);
    await copy.call('app.toolResult', { callId, result: { text: 'Done.' } });
    expect(textsOf(await answered)).toEqual(['Done.']);

    const windows = JSON.parse(textsOf(await client.callTool({ name: 'list_windows' }))[0]);
    expect(windows).toHaveLength(1);
    const again = client.callTool({ name: TOOL.name });
    await copy.call('app.toolResult', { callId: (await nextCall(copy)).callId, result: { text: 'Again.' } });
    expect(textsOf(await again)).toEqual(['Again.']);
    // The second call went to the same copy; no further one was started.
    expect(started()).toHaveLength(1);
    expect(others.notifications.filter(({ method }) => method === '$/app.callTool')).toEqual([]);

    // The user opens the modeller himself while the app is building a model.
    await copy.call('app.offerTools', { ...OFFER, hidden: true, title: 'Storm' });
    // Even a focused window of the user does not draw the app away from the copy it is working in.
    // The answer then adds that the user does not see this window.
    const users = await openWindow({ title: 'Own', focused: true });
    const built = client.callTool({ name: TOOL.name });
    await copy.call('app.toolResult', { callId: (await nextCall(copy)).callId, result: { text: 'Built.' } });
    expect(textsOf(await built)).toEqual(['Built.', expect.stringContaining('the user does not see')]);
    // The process and the connection are separate here, as the test plays the window, so both have
    // to be ended.
    process.kill(Number(started()[0].slice('copy-'.length)));
    copy.close();
    await copy.closed;
    // The first call after the end only reports it, so the app learns that its work is gone; the
    // next call goes to the user's window.
    expect(textsOf(await client.callTool({ name: TOOL.name }))[0]).toContain('has ended');
    const next = client.callTool({ name: TOOL.name });
    await users.call('app.toolResult', {
      callId: (await nextCall(users)).callId,
      result: { text: 'Yours.' },
    });
    expect(textsOf(await next)).toEqual(['Yours.']);
    users.close();
    await users.closed;

    // Another app calls while the user is just opening the modeller himself.
    const early = (await startApp('other.mjs')).callTool({ name: TOOL.name });
    (await nextQuestion('allow')).give();
    // Two, because the file of the first copy is still there.
    await expect.poll(started, { timeout: 10_000 }).toHaveLength(2);
    // This window is neither hidden nor tied to the started process. The waiting call goes to it,
    // although the new copy has not connected yet.
    const shown = await openWindow({});
    await shown.call('app.toolResult', { callId: (await nextCall(shown)).callId, result: { text: 'Here.' } });
    expect(textsOf(await early)).toEqual(['Here.']);
  });

  test('a message that is too long to be read ends the connection in place of all further calls', async () => {
    const client = await startApp('long.mjs');
    // Eleven million characters exceed the ten megabytes that the server reads as one message. It
    // then ends itself, which the client sees as a closed connection.
    const call = client.callTool({ name: TOOL.name, arguments: { node: 'x'.repeat(11e6) } });
    await expect(call).rejects.toThrow('Connection closed');
  });

  test('what was started for an app that the user then refuses ends', async () => {
    // With the engine gone there is no window to use, so the server starts a modeller before the
    // user could be asked.
    await engine.stop();
    const before = readdirSync(home);
    const called = (await startApp('unwanted.mjs')).callTool({ name: TOOL.name });
    const started = () =>
      readdirSync(home).find((name) => name.startsWith('copy-') && !before.includes(name));
    await expect.poll(started, { timeout: 10_000 }).toBeTruthy();
    // The list of answers is reached through the engine, so the question can come only once it
    // runs again.
    engine = await startEngine({ home: file('.zorvik/sidecar') });
    const pid = Number(started()!.slice('copy-'.length));
    await openWindow({ hidden: true }, pid);
    (await nextQuestion('refuse')).give();
    expect(textsOf(await called)[0]).toContain('does not allow unwanted.mjs');
    // The refusal makes the server end the modeller that it started and no longer needs; the
    // process takes a moment to go.
    await expect.poll(() => isRunning(pid)).toBe(false);
  });

  test('for an app that the user refused, no modeller is started', async () => {
    await engine.stop();
    const before = readdirSync(home);
    const called = await (await startApp('refused.mjs')).callTool({ name: TOOL.name });
    expect(textsOf(called)[0]).toContain('does not allow refused.mjs');
    // The refusal is known although the engine is stopped, so no start leaves a new file in the
    // home.
    expect(readdirSync(home)).toEqual(before);
  });
});
