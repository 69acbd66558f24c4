/*
 * Collects the tool lists that programs left as JSON files in one folder, without those whose
 * program is gone. readManifests takes the files in sorted order, and readManifest turns each into
 * a manifest or undefined, so a damaged file is logged and costs only its own tools.
 */
import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import type { AppManifest } from '../agents/appManifest';

export type ToolOwner = AppManifest['owner'];

/** The tools of the programs that can still be started, as each program wrote them down when it last ran. */
export function readManifests(folder: string): AppManifest[] {
  const names = existsSync(folder) ? readdirSync(folder).filter((name) => name.endsWith('.json')) : [];
  return names.sort().flatMap((name) => {
    const manifest = readManifest(join(folder, name));
    return manifest ? [manifest] : [];
  });
}

function readManifest(file: string): AppManifest | undefined {
  try {
    const { format, owner, instructions, tools } = JSON.parse(readFileSync(file, 'utf8'));
    const { command, args } = owner.launch;
    // Only absolute paths can be looked up: for the command node with /x/server.js, just the
    // script is checked.
    const isThere = [command, ...args].every((part) => !isAbsolute(part) || existsSync(part));
    if (format !== 1 || !isThere) return undefined;
    // A tool without an inputSchema throws in the filter, which drops the whole file.
    return {
      owner,
      instructions,
      tools: tools.filter((tool: AppManifest['tools'][number]) => tool.inputSchema.type === 'object'),
    };
  } catch (error) {
    console.error(`${file} is no list of tools: ${(error as Error).message}`);
    return undefined;
  }
}
