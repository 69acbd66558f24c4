import { execFile } from 'node:child_process';
import { existsSync, readdirSync } from 'node:fs';
import { isAbsolute, join } from 'node:path';
import { promisify } from 'node:util';
import type { EngineRun } from './engineTypes';
import { cachedJava, rememberJava } from './javaCache';

/** The engine is compiled for this version: an older runtime fails before its first line. */
const ENGINE_MIN_JAVA = 21;
const JAVA_EXE = process.platform === 'win32' ? 'java.exe' : 'java';

/** The Java runtime to start the engine with, or null when none can run it. */
export async function javaExePath(run: EngineRun): Promise<string | null> {
  if (process.env.ZORVIK_ENGINE_JAVA) return process.env.ZORVIK_ENGINE_JAVA;
  const cache = join(run.userData, 'java-resolved.json');
  const remembered = await cachedJava(cache);
  if (remembered) return remembered;

  const tooOld: string[] = [];
  for (const exe of javaCandidates(run)) {
    const version = await javaMajorVersion(exe);
    if (version === null) continue;
    if (version >= ENGINE_MIN_JAVA) {
      if (isAbsolute(exe)) await rememberJava(cache, exe);
      return exe;
    }
    tooOld.push(`${exe} (Java ${version})`);
  }
  if (tooOld.length > 0) {
    console.error(`[engine] no Java ${ENGINE_MIN_JAVA}+ runtime found. Too old: ${tooOld.join(', ')}`);
    console.error(
      `[engine] set ZORVIK_ENGINE_JAVA or JAVA_HOME to a JDK ${ENGINE_MIN_JAVA}+, or the engine cannot start.`,
    );
  }
  return null;
}

/** Where a runtime may be, best first: shipped with the app, the user's own, the installed tools, the search path. */
function javaCandidates({ packaged, resources, shared, log }: EngineRun): string[] {
  const candidates: string[] = [];
  if (packaged) {
    const shipped = join(resources, 'jre', 'bin', JAVA_EXE);
    if (existsSync(shipped)) candidates.push(shipped);
    else log(`[engine] bundled JRE missing at ${shipped} — falling back to the system Java`);
  }
  if (process.env.JAVA_HOME) candidates.push(join(process.env.JAVA_HOME, 'bin', JAVA_EXE));
  for (const kind of ['jre', 'jdk']) {
    const tools = join(shared, 'tools', kind);
    candidates.push(
      ...newestFirst(tools)
        .map((version) => join(tools, version, 'bin', JAVA_EXE))
        .filter((exe) => existsSync(exe)),
    );
  }
  return [...candidates, JAVA_EXE];
}

/** The version that an executable tells of itself, old forms included: 1.8.0_382 is Java 8. */
async function javaMajorVersion(exe: string): Promise<number | null> {
  try {
    const options = { timeout: 5000, windowsHide: true };
    const { stdout, stderr } = await promisify(execFile)(exe, ['-version'], options);
    const [, first, second] = /version "(\d+)(?:\.(\d+))?/.exec(stderr + stdout) ?? [];
    if (first === undefined) return null;
    return first === '1' && second !== undefined ? Number(second) : Number(first);
  } catch {
    return null;
  }
}

function newestFirst(folder: string): string[] {
  try {
    return readdirSync(folder).sort((a, b) => b.localeCompare(a, 'en', { numeric: true }));
  } catch {
    return [];
  }
}
