import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { AgentClient, AgentClientList, AgentClientResult } from '../../common/bridge/agentTypes';
import { installedRouter, ROUTER_FILE } from '../mcp/routerPlace';

const TIME_LIMIT = 30_000;
const NO_ANSWER = 'Zorvik’s MCP server did not answer';

/** The AI apps on this computer, and how each has the modeller's MCP server in its list. */
export async function listAgentClients(built: string): Promise<AgentClientList> {
  const router = routerPath(built);
  if (!router) return { installed: false, clients: [] };
  const found = (await run(router, 'clients', '--json')) as { clients?: AgentClient[] } | null;
  const clients = Array.isArray(found?.clients) ? found.clients : [];
  const entry = (await run(router, 'entry', '--json')) as AgentClientList['entry'];
  return { installed: true, clients, entry };
}

/** Puts the server into an AI app's list, or takes it out. */
export async function connectAgentClient(
  built: string,
  id: string,
  connect: boolean,
): Promise<AgentClientResult> {
  const router = routerPath(built);
  if (!router) throw new Error('Zorvik’s MCP server is not installed on this computer.');
  const results = await run(router, connect ? 'connect' : 'disconnect', '--json', id);
  return (Array.isArray(results) && results[0]) || { id, error: NO_ANSWER };
}

/** Puts the server that came with this modeller where all AI apps run it; answers a line for the log. */
export async function installRouter(built: string): Promise<string | undefined> {
  const shipped = shippedRouter(built);
  if (!existsSync(shipped)) return undefined;
  const answer = (await run(shipped, 'install', '--json')) as {
    changed?: boolean;
    path?: string;
    error?: string;
  } | null;
  if (answer?.error) throw new Error(answer.error);
  return answer?.changed ? `[agents] installed the MCP router at ${answer.path}` : undefined;
}

/** The MCP server's program: one under development, the installed one, or the one that came with this modeller. */
function routerPath(built: string): string | undefined {
  return [process.env.ZORVIK_MCP_ROUTER, installedRouter(), shippedRouter(built)].find(
    (path) => path && existsSync(path),
  );
}

const shippedRouter = (built: string) => join(built, 'mcp', ROUTER_FILE);

/** What the program answers as JSON, also when it ends with a failure. */
function run(router: string, ...args: string[]): Promise<unknown> {
  return new Promise((resolve, reject) => {
    execFile(router, args, { timeout: TIME_LIMIT, windowsHide: true }, (error, output, errors) => {
      try {
        resolve(JSON.parse(output));
      } catch {
        reject(new Error(errors.trim() || error?.message.trim() || NO_ANSWER));
      }
    });
  });
}
