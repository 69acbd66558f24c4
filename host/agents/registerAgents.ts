import { join } from 'node:path';
import type { AgentConsentChange } from '../../common/bridge/agentTypes';
import type { EngineNeighbours } from '../engine/hostEngine';
import { isLibraryPath } from '../files/libraryPaths';
import type { Platform } from '../platform/index';
import { type AgentTools, createAgentTools } from './agentTools';
import { createAgentConsent } from './consentList';
import { connectAgentClient, installRouter, listAgentClients } from './routerCommands';

/** Starts a hidden copy of the modeller for AI apps. */
export const AGENT_SWITCH = '--mcp';

interface AgentsOptions {
  /** The folder of the built application. */
  built: string;
  version: string;
  agentMode: boolean;
  /** The page comes from a development server, without which AI apps could not start the modeller. */
  development: boolean;
  callEngine(method: string, params: object): Promise<unknown>;
  log(line: string): void;
}

/** What AI apps may do with the modeller: its tools, the user's list of allowed apps, and the server they talk to. */
export function registerAgents(
  platform: Platform,
  { built, version, agentMode, development, callEngine, log }: AgentsOptions,
): AgentTools & Required<Pick<EngineNeighbours, 'concernsAgents'>> {
  const consent = createAgentConsent(callEngine);
  platform.onRequest('aiApps:get', consent.read);
  platform.onRequest<AgentConsentChange>('aiApps:change', consent.change);
  platform.onRequest('aiClients:list', () => listAgentClients(built));
  platform.onRequest<{ id: string; connect: unknown }>('aiClients:connect', ({ id, connect }) =>
    connectAgentClient(built, id, connect === true),
  );

  const startable = !development || process.env.ZORVIK_VEDODIVE_MCP_MANIFEST === '1';
  const launch = {
    command: process.execPath,
    args: [...process.execArgv, join(built, 'host', 'main.mjs'), AGENT_SWITCH],
  };
  const tools = createAgentTools({
    platform,
    log,
    agentMode,
    refusedPath: isLibraryPath,
    refusal: consent.refusal,
    owner: startable ? { id: 'vedodive', name: 'Zorvik modeller', version, launch } : undefined,
  });
  return {
    ...tools,
    concernsAgents(change) {
      const concerns = consent.concerns(change);
      if (concerns) tools.consentChanged();
      return concerns;
    },
  };
}

/** Once at each start, except in a copy that the server itself started. */
export async function installAgentRouter(built: string, log: (line: string) => void): Promise<void> {
  try {
    const line = await installRouter(built);
    if (line) log(line);
  } catch (error) {
    log(`[agents] could not install the MCP router: ${(error as Error).message}`);
  }
}
