import { existsSync } from 'node:fs';
import { mkdir, readdir, readFile, rename, rm, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { writeFileWhole } from '../files/writeFileWhole';
import { installedRouter, ownFolder, type RouterBuild, routerBuild } from './routerPlace';

/** Written last: an installation that was broken off is made again. */
const LAST = 'build.json';

/** Puts this server where all AI apps run it, unless the same or a later one is there. */
export async function installServer(source = ownFolder()) {
  const path = installedRouter();
  const target = dirname(path);
  const there = existsSync(path) ? routerBuild(target) : undefined;
  const own = routerBuild(source);
  if (!own) throw new Error(`${join(source, LAST)} is missing: build the modeller again.`);
  if (there && !isLater(own, there)) return { changed: false, path };

  await mkdir(target, { recursive: true });
  if (process.platform === 'win32') await moveAway(path);
  const names = (await readdir(source)).filter((name) => !name.startsWith('.') && name !== LAST);
  for (const name of [...names, LAST]) {
    const { mode } = await stat(join(source, name));
    await writeFileWhole(join(target, name), await readFile(join(source, name)), { mode: mode & 0o777 });
  }
  return { changed: true, path };
}

function isLater(own: RouterBuild, there: RouterBuild): boolean {
  const versions = own.version.localeCompare(there.version, 'en', { numeric: true });
  return versions > 0 || (versions === 0 && own.changed > there.changed);
}

/** Windows lets a program that runs be renamed, but neither written nor removed. */
async function moveAway(path: string) {
  const folder = dirname(path);
  for (const name of await readdir(folder)) {
    if (name.endsWith('.old')) await rm(join(folder, name), { force: true }).catch(() => {});
  }
  await rename(path, `${path}.${Date.now()}.old`).catch(() => {});
}
