import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { Client } from '@modelcontextprotocol/sdk/client/index.js';
import { StdioClientTransport } from '@modelcontextprotocol/sdk/client/stdio.js';

/** The program that starts the server, and so the one that the user is asked about. */
const PROGRAM = `
import { spawn } from 'node:child_process';
spawn(process.argv[2], { stdio: 'inherit' }).on('exit', () => process.exit());
`;

/** For tests: an AI app with a name of its own, connected to the server installed for the user of this home folder. */
export async function startAiApp(
  home: string,
  name: string,
  env: Record<string, string> = {},
): Promise<Client> {
  const program = join(home, name);
  writeFileSync(program, PROGRAM);
  const client = new Client({ name: 'Whatever it says of itself', version: '1' });
  const args = [program, join(home, '.zorvik/mcp/zorvik-mcp')];
  // Real ones give their servers hardly more.
  const environment = { ZORVIK_HEADLESS: '1', ...env };
  await client.connect(new StdioClientTransport({ command: process.execPath, args, env: environment }));
  return client;
}

/** The texts of a tool's answer. */
export const textsOf = ({ content }: Awaited<ReturnType<Client['callTool']>>) =>
  (content as { text: string }[]).map(({ text }) => text);
