import { readFileSync } from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { appPaths } from '../platform/appPaths';

export const ROUTER_FILE = process.platform === 'win32' ? 'zorvik-mcp.exe' : 'zorvik-mcp';

/** Where every AI app runs the server from, whichever copy of the modeller put it there. */
export const installedRouter = () => join(appPaths().home, '.zorvik', 'mcp', ROUTER_FILE);

/** The folder of the program that runs now: of the executable itself, or of the script that Node runs. */
export function ownFolder(): string {
  const single = basename(process.execPath).startsWith('zorvik-mcp');
  return dirname(single ? process.execPath : process.argv[1]);
}

export interface RouterBuild {
  version: string;
  /** When its sources last changed, in milliseconds. */
  changed: number;
}

/** Which build of the server lies in a folder. */
export function routerBuild(folder: string): RouterBuild | undefined {
  try {
    return JSON.parse(readFileSync(join(folder, 'build.json'), 'utf8'));
  } catch {
    return undefined;
  }
}
