import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import type { AppToolDefinition } from '../../common/bridge/agentTypes';
import { writeFileWhole } from '../files/writeFileWhole';
import { appPaths } from '../platform/index';
import { definitionOf } from './appToolHost';

const TOOL_NAME = /^[a-z][a-z0-9_]{0,63}$/;

/** What AI apps can be told of the modeller's tools while it does not run. */
export interface AppManifest {
  owner: {
    id: string;
    name: string;
    version: string;
    /** Starts a copy of the modeller that serves the tools. */
    launch: { command: string; args: string[] };
  };
  /** How to use the tools. */
  instructions?: string;
  tools: AppToolDefinition[];
}

/** Writes the tools where the server that AI apps talk to finds them; answers the file. */
export async function writeAppManifest(
  { owner, instructions, tools }: AppManifest,
  folder = manifestsDir(),
): Promise<string> {
  for (const { name } of tools) {
    if (!TOOL_NAME.test(name)) throw new Error(`Tool name ${name} is not [a-z][a-z0-9_]*`);
  }
  const manifest = {
    format: 1,
    owner,
    ...(instructions && { instructions }),
    tools: tools.map(definitionOf),
    written: new Date().toISOString(),
  };
  const file = join(folder, `${owner.id}.json`);
  await mkdir(folder, { recursive: true });
  await writeFileWhole(file, `${JSON.stringify(manifest, null, 2)}\n`);
  return file;
}

function manifestsDir(): string {
  return join(process.env.ZORVIK_MCP_HOME || join(appPaths().home, '.zorvik', 'mcp'), 'manifests');
}
