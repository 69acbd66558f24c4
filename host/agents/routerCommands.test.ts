/*
 * Runs the three router functions against a real child process: a shell script written to the
 * test's folder takes the place of the router program and is found through ZORVIK_MCP_ROUTER. The
 * first test expects no program to be found. The second lets one script answer each subcommand
 * differently, so that parsing and failures are both covered.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { testUserFolder } from '../testing/testPlatform';
import { connectAgentClient, installRouter, listAgentClients } from './routerCommands';

let folder: string;
beforeEach(() => {
  folder = testUserFolder();
});
afterEach(() => {
  // This variable comes first in the search for the program, so a leftover value would point the
  // next test at a script.
  delete process.env.ZORVIK_MCP_ROUTER;
});

/** Answers "clients" and "entry" as given, and fails to connect anything. */
function testRouter(script: string) {
  const file = join(folder, 'router');
  // The file is executed directly, so it needs both the interpreter line and the execute
  // permission.
  writeFileSync(file, `#!/bin/sh\n${script}\n`, { mode: 0o700 });
  process.env.ZORVIK_MCP_ROUTER = file;
}

test('without the MCP server nothing is listed or installed, and connecting says so', async () => {
  expect(await listAgentClients(folder)).toEqual({ installed: false, clients: [] });
  expect(await installRouter(folder)).toBeUndefined();
  await expect(connectAgentClient(folder, 'cursor', true)).rejects.toThrow('is not installed');
});

test.skipIf(process.platform === 'win32')(
  'what the MCP server answers counts, whatever its status',
  async () => {
    testRouter(`case "$1" in
    clients) echo '{"clients":[{"id":"a"}]}';;
    entry) echo '{"name":"zorvik"}';;
    connect) echo "[{\\"id\\":\\"$3\\",\\"error\\":\\"locked\\"}]"; exit 1;;
    *) echo 'It broke.' >&2; exit 2;;
  esac`);
    expect(await listAgentClients(folder)).toEqual({
      installed: true,
      clients: [{ id: 'a' }],
      entry: { name: 'zorvik' },
    });
    // The script exits with 1 here, yet its output is valid JSON, so the answer is used and the
    // status ignored.
    expect(await connectAgentClient(folder, 'a', true)).toEqual({ id: 'a', error: 'locked' });
    // Disconnecting falls to the last case, which leaves the output empty; parsing fails and the
    // trimmed error output becomes the message.
    await expect(connectAgentClient(folder, 'a', false)).rejects.toThrow(/^It broke\.$/);
  },
);
