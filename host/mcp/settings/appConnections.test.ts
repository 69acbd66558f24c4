/*
 * Checks on real files how AI apps' settings gain and lose the server. Each test gets a temporary
 * home below which aiApps() finds its folders, so the settings of whoever runs the tests stay out
 * of it. settingsOf writes a starting text, connectApp changes it, and the file is compared as
 * text, because comparing parsed values would miss lost comments, line ends or digits. A second
 * table holds texts that must bring an error and stay as they are.
 */
import { mkdirSync, mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { installedRouter, ROUTER_FILE } from '../routerPlace';
import { aiApps } from './aiApps';
import { connectApp, listApps } from './appConnections';

let home: string;
beforeEach(() => {
  home = mkdtempSync(join(tmpdir(), 'ai-apps-'));
  // With this set, programSettings ignores APPDATA and XDG_CONFIG_HOME, which could lead out of
  // the temporary home.
  vi.stubEnv('ZORVIK_USER_DATA', home);
});
afterEach(() => {
  vi.unstubAllEnvs();
  rmSync(home, { recursive: true, force: true });
});

/** Stands for the installed server's path, which differs from run to run. */
const withPath = (text: string) =>
  text.replaceAll('"<router>"', JSON.stringify(installedRouter())).replaceAll('<router>', installedRouter());

/**
 * Makes the app's folder, without which connectApp reports the app as not found, but the file only
 * when a text is given; otherwise the change starts from an empty text. Needs an app with
 * settings, so claude-code won't do.
 */
function settingsOf(id: string, text?: string) {
  const { folder, settings } = aiApps().find((app) => app.id === id)!;
  const file = join(folder, settings!.file);
  mkdirSync(dirname(file), { recursive: true });
  if (text !== undefined) writeFileSync(file, withPath(text));
  return { read: () => readFileSync(file, 'utf8') };
}

const appOf = async (id: string) => (await listApps()).find((app) => app.id === id)!;

/**
 * Indented as a member at depth two with two blanks a level: its own members at 6, the closing
 * brace at 4.
 */
const JSON_ENTRY = '{\n      "command": "<router>",\n      "args": []\n    }';

test.each([
  ['no settings yet', 'cursor', undefined, `{\n  "mcpServers": {\n    "zorvik": ${JSON_ENTRY}\n  }\n}\n`],
  [
    'other servers, long numbers and the order of members',
    'claude-desktop',
    '{\n  "scale": 1.10,\n  "id": 12345678901234567890,\n  "mcpServers": {\n    "a": {"command": "a"}\n  },\n  "b": 1\n}',
    `{\n  "scale": 1.10,\n  "id": 12345678901234567890,\n  "mcpServers": {\n    "zorvik": ${JSON_ENTRY},\n    "a": {"command": "a"}\n  },\n  "b": 1\n}`,
  ],
  [
    'comments, tabs and Windows line ends',
    'vscode',
    '\uFEFF{\r\n\t// mine\r\n\t"servers": {\r\n\t\t"a": {"url": "https://a"}, // keep\r\n\t},\r\n}\r\n',
    '\uFEFF{\r\n\t// mine\r\n\t"servers": {\r\n\t\t"zorvik": {\r\n\t\t\t"type": "stdio",\r\n\t\t\t"command": "<router>",\r\n\t\t\t"args": []\r\n\t\t},\r\n\t\t"a": {"url": "https://a"}, // keep\r\n\t},\r\n}\r\n',
  ],
  [
    'tables and comments',
    'codex',
    '# mine\nmodel = "m"\n\n[mcp_servers.a]\ncommand = "a" # keep\n',
    `# mine\nmodel = "m"\n\n[mcp_servers.a]\ncommand = "a" # keep\n\n[mcp_servers.zorvik]\ncommand = '<router>'\n`,
  ],
  [
    'another copy of the server, between tables',
    'codex',
    `[a]\nb = 1\n\n[mcp_servers."zorvik"]\ncommand = "/old/${ROUTER_FILE}"\nargs = [\n  "x",\n]\n[mcp_servers.zorvik.env]\nA = "1"\n\n# of c\n[c]\nd = 2\n`,
    `[a]\nb = 1\n\n[mcp_servers.zorvik]\ncommand = '<router>'\n\n# of c\n[c]\nd = 2\n`,
  ],
])(
  'connects and disconnects, and keeps everything else as it was written: %s',
  async (_, id, before, after) => {
    const { read } = settingsOf(id, before);
    // The command below /old/ ends in ROUTER_FILE but is not the installed path, so it counts as
    // another copy, which connecting may replace.
    expect((await appOf(id)).state).toBe(before?.includes('/old/') ? 'other' : 'absent');
    expect(await connectApp(id, true)).toEqual({ id, state: 'connected' });
    expect(read()).toBe(withPath(after));
    expect((await appOf(id)).state).toBe('connected');

    expect(await connectApp(id, false)).toEqual({ id, state: 'absent' });
    expect(read()).not.toContain('zorvik');
    // Only rows with a server "a" return to their first text: the first row had no file and keeps
    // an empty list, and the last one loses the old copy.
    if (before?.includes('"a"')) expect(read()).toBe(before);
  },
);

// Rows that expect "safely" get as far as a changed text, which changeSettings reads back and
// rejects: with mcpServers standing twice, the entry goes into the first list while the parser
// takes the last. The other rows fail earlier, in stateOf.
test.each([
  ['a text that breaks off', 'cursor', '{"mcpServers": {', 'has a mistake'],
  ['comments where the app reads none', 'claude-desktop', '{} // mine', 'has a mistake'],
  ['no list of servers', 'cursor', '{"mcpServers": []}', 'no list of servers'],
  ['a server of others with our name', 'cursor', '{"mcpServers": {"zorvik": {"command": "npx"}}}', '(npx)'],
  [
    'a server elsewhere with our name',
    'vscode',
    '{"servers": {"zorvik": {"url": "https://a"}}}',
    'another server',
  ],
  ['a list that stands twice', 'cursor', '{"mcpServers": {}, "mcpServers": {"a": {}}}', 'safely'],
  ['damaged TOML', 'codex', '[mcp_servers.a\ncommand = "a"\n', 'has a mistake'],
  ['servers on one line', 'codex', 'mcp_servers = { a = { command = "a" } }\n', 'safely'],
  ['our table inside a text', 'codex', 'a = """\n[mcp_servers.zorvik]\n"""\n', 'safely'],
])('leaves settings alone that it cannot change safely: %s', async (_, id, text, reason) => {
  const { read } = settingsOf(id, text);
  const { error } = await connectApp(id, true);
  expect(error).toContain(reason);
  expect(read()).toBe(text);
});

test('tells which apps are there and how to set up the one that only the user can change', async () => {
  mkdirSync(join(home, '.claude'));
  const found = (await listApps()).filter((app) => app.found);
  expect(found).toEqual([
    { id: 'claude-code', name: 'Claude Code', found: true, state: 'manual', manual: expect.any(String) },
  ]);
  expect(found[0].manual).toContain(withPath('claude mcp add --scope user zorvik -- <router>'));
  // The folder is looked for before the settings, so a missing app gets this message and no file
  // is made for it.
  expect((await connectApp('codex', true)).error).toBe('Codex was not found on this computer.');
});
