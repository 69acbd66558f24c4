/*
 * Keeps the page's `.qups` files in one folder under the user's home and answers the page's
 * requests to save, list, delete and read them. Nothing is remembered between requests: the folder
 * on disk is the only record, so a list shows whatever lies there at that moment. Saving and
 * listing work out the folder themselves, while deleting and reading take a path from the page,
 * such as one that a save or a list gave it. Failures are logged and come back as a value the page
 * can show, or as null or an empty list.
 */
import { mkdir, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import type {
  DoneOrMessage,
  ParticleSetFile,
  ParticleSetList,
  ParticleSetSaved,
} from '../../common/bridge/bridgeTypes';
import { safeFolderName } from '../../common/files/folderNames';
import { zipReadEntry } from '../../common/files/zipEntries';
import { appPaths, type Platform } from '../platform/index';
import { exists } from './exists';
import { folderContains } from './folderContains';
import { loggedFailure } from './loggedFailure';

/**
 * Without a `g` flag `test` keeps no position between calls, so one pattern can serve them all.
 */
const PARTICLE_SET = /\.qups$/i;

/** The page's requests for saved particle sets, which lie in one managed folder. */
export function registerParticleSets(platform: Platform) {
  platform.onRequest<{ base64: string; fileName?: string }>('file:saveParticleSet', saveParticleSet);
  platform.onRequest('file:listParticleSets', listParticleSets);
  platform.onRequest<{ path: string }>('file:deleteParticleSet', ({ path }) => deleteParticleSet(path));
  platform.onRequest<{ path: string }>('file:readParticleSetManifest', ({ path }) => readManifest(path));
  platform.onRequest<{ path: string }>('file:readParticleSetFile', ({ path }) => readArchive(path));
}

function particleSetDir() {
  // Worked out at each call, so `appPaths` is not asked while the module loads.
  return join(appPaths().home, 'Zorvik vedodive', 'particle sets');
}

async function saveParticleSet({
  base64,
  fileName,
}: {
  base64: string;
  fileName?: string;
}): Promise<ParticleSetSaved> {
  const dir = particleSetDir();
  try {
    // With `recursive` an existing folder is no error, and missing parents are made too.
    await mkdir(dir, { recursive: true });
  } catch (error) {
    return loggedFailure('[file:saveParticleSet] mkdir failed', error);
  }
  // The ending goes first because `writeUnderFreeName` adds its own: otherwise `a.qups` would be
  // saved as `a.qups.qups`. If nothing is left of the name, `particle-set` is used.
  const stem = safeFolderName(String(fileName || '').replace(PARTICLE_SET, '')) || 'particle-set';
  try {
    return { ok: true, path: await writeUnderFreeName(dir, stem, Buffer.from(base64, 'base64')), dir };
  } catch (error) {
    return loggedFailure('[file:saveParticleSet] write failed', error);
  }
}

/** The file is created only where none exists, so two saves at once never take the same name. */
async function writeUnderFreeName(dir: string, stem: string, bytes: Uint8Array): Promise<string> {
  // For the stem `cloud` this tries `cloud.qups`, then `cloud (2).qups`, `cloud (3).qups` and so
  // on; there is no `(1)`. Only a finished write or another error ends the loop.
  for (let number = 1; ; number++) {
    const path = join(dir, `${stem}${number > 1 ? ` (${number})` : ''}.qups`);
    try {
      await writeFile(path, bytes, { flag: 'wx' });
      return path;
    } catch (error) {
      // This must come before the `rm` below: here the file at `path` is an earlier set, which the
      // clean-up would delete.
      if ((error as NodeJS.ErrnoException).code === 'EEXIST') continue;
      // A write that broke off, as on a full disk, would otherwise leave half a set in the list. A
      // failure of the clean-up is swallowed so that the first error is the one reported.
      await rm(path, { force: true }).catch(() => {});
      throw Object.assign(error as Error, { path });
    }
  }
}

async function listParticleSets(): Promise<ParticleSetList> {
  const dir = particleSetDir();
  // Before the first save there is no folder, which is an empty list and not a failure to log.
  if (!(await exists(dir))) return { dir, sets: [] };
  try {
    const names = (await readdir(dir)).filter((name) => PARTICLE_SET.test(name));
    const sets = await Promise.all(names.map((name) => describe(dir, name)));
    return { dir, sets: sets.filter((set) => set !== null) };
  } catch (error) {
    console.error('[file:listParticleSets] failed', error);
    return { dir, sets: [] };
  }
}

/** Null for a folder, and for a file that has just gone. */
async function describe(dir: string, name: string): Promise<ParticleSetFile | null> {
  const path = join(dir, name);
  const facts = await stat(path).catch(() => null);
  return facts?.isFile() ? { name, path, size: facts.size, modified: facts.mtimeMs } : null;
}

async function deleteParticleSet(path: string): Promise<DoneOrMessage> {
  try {
    // Resolved before the test, so that `..` steps cannot hide where the path leads; the same
    // resolved path is then removed.
    const file = resolve(path);
    if (!folderContains(particleSetDir(), file) || !PARTICLE_SET.test(file)) {
      return { ok: false, message: 'Refused: not a particle set in the managed library.' };
    }
    // With `force`, a set that is already gone counts as deleted.
    await rm(file, { force: true });
    return { ok: true };
  } catch (error) {
    return loggedFailure('[file:deleteParticleSet] failed', error);
  }
}

async function readManifest(path: string): Promise<unknown> {
  if (!path || !(await exists(path))) return null;
  try {
    const manifest = await zipReadEntry(await readFile(path), 'manifest.json');
    // An archive without a manifest gives null quietly; a manifest that is not valid JSON throws
    // and is logged below.
    return manifest ? JSON.parse(new TextDecoder().decode(manifest)) : null;
  } catch (error) {
    console.error('[file:readParticleSetManifest] failed', error);
    return null;
  }
}

async function readArchive(path: string): Promise<string | null> {
  if (!path || !(await exists(path))) return null;
  try {
    // Base64 is also the form in which `saveParticleSet` receives the bytes.
    return await readFile(path, 'base64');
  } catch (error) {
    console.error('[file:readParticleSetFile] failed', error);
    return null;
  }
}
