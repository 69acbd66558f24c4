import { readFile, stat } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { inflateRawSync } from 'node:zlib';
import type { EngineProgram } from './engineTypes';

const END_RECORD = 0x06054b50;
const END_RECORD_BYTES = 22;
const LONGEST_COMMENT = 65_535;
const MANIFEST = 'META-INF/MANIFEST.MF';
/** An engine bundled by hand names this build; only the time tells which is newer. */
const UNNUMBERED = 'development';

/** Whether a running engine service should give way to this app's own engine. */
export function shouldReplace(
  running: { engine: string; started?: string },
  own: EngineProgram,
  development: boolean,
): boolean {
  // An engine installed by another program is the fuller one.
  if (own.builtIn && !isBuiltIn(running.engine)) return false;
  const build = runningBuild(running.engine);
  // Two installed apps with engines of different lines would otherwise replace each other for ever.
  if (!development) return own.build !== null && build !== null && laterBuild(own.build, build);
  const numbered = own.build !== null && build !== null && build !== UNNUMBERED;
  if (numbered && own.build !== build) return true;
  return own.changed !== null && own.changed > Date.parse(running.started ?? '');
}

export function isBuiltIn(engine: string): boolean {
  return engine.startsWith('built-in ');
}

/** The build in the brackets that end an engine's name: "2.1.0 (r2-14-g0a1b2c)" gives "r2-14-g0a1b2c". */
export function runningBuild(engine: string): string | null {
  return /\(([^()]*)\)\s*$/.exec(engine)?.[1] ?? null;
}

/** Whether build `a` comes after `b` in the same line: r2-14-g0a1b2c after r2-9-gffee00, never after r3-1-g123abc. */
function laterBuild(a: string, b: string): boolean {
  const [one, other] = [lineAndCount(a), lineAndCount(b)];
  return one.line === other.line && one.count > other.count;
}

function lineAndCount(build: string): { line: string; count: number } {
  const parts = /^(.+)-(\d+)-g[0-9a-f]+(-dirty)?$/.exec(build);
  return parts
    ? { line: parts[1], count: Number(parts[2]) }
    : { line: build.replace(/-dirty$/, ''), count: 0 };
}

/** The built-in engine's build, from the small file written beside its bundle. */
export async function builtInBuild(bundle: string): Promise<string | null> {
  try {
    const { build } = JSON.parse(await readFile(join(dirname(bundle), 'build.json'), 'utf8'));
    return typeof build === 'string' ? build : null;
  } catch {
    return null;
  }
}

const builds = new Map<string, { changed: number; build: string | null }>();

/** The build name in a jar's manifest. A jar is read again only once it has changed. */
export async function jarBuildOf(jar: string): Promise<string | null> {
  const changed = await changedAt(jar);
  if (changed === null) return null;
  const known = builds.get(jar);
  if (known?.changed === changed) return known.build;
  const build = await readFile(jar)
    .then(manifestBuild)
    .catch(() => null);
  builds.set(jar, { changed, build });
  return build;
}

/** When a file was last changed, in milliseconds since 1970; null when it cannot be read. */
export async function changedAt(file: string): Promise<number | null> {
  return stat(file).then(
    ({ mtimeMs }) => mtimeMs,
    () => null,
  );
}

function manifestBuild(zip: Buffer): string | null {
  const text = readEntry(zip, MANIFEST)?.toString('utf8') ?? '';
  return /^Implementation-Version:\s*(\S+)/m.exec(text)?.[1] ?? null;
}

/** One file of a ZIP archive, found through the directory at the archive's end. */
function readEntry(zip: Buffer, wanted: string): Buffer | null {
  const end = endRecord(zip);
  if (end === null) return null;
  let at = zip.readUInt32LE(end + 16);
  for (let left = zip.readUInt16LE(end + 10); left > 0; left--) {
    const nameLength = zip.readUInt16LE(at + 28);
    const name = zip.toString('utf8', at + 46, at + 46 + nameLength);
    if (name === wanted) {
      const header = zip.readUInt32LE(at + 42);
      const start = header + 30 + zip.readUInt16LE(header + 26) + zip.readUInt16LE(header + 28);
      const data = zip.subarray(start, start + zip.readUInt32LE(at + 20));
      return zip.readUInt16LE(at + 10) === 8 ? inflateRawSync(data) : data;
    }
    at += 46 + nameLength + zip.readUInt16LE(at + 30) + zip.readUInt16LE(at + 32);
  }
  return null;
}

function endRecord(zip: Buffer): number | null {
  const last = zip.length - END_RECORD_BYTES;
  for (let at = last; at >= Math.max(0, last - LONGEST_COMMENT); at--) {
    if (zip.readUInt32LE(at) === END_RECORD) return at;
  }
  return null;
}
