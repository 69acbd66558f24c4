import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { SidecarError } from '../../common/protocol/errorCodes';
import { chooseEngineSource, type EngineSource, toolsEngineHome } from '../engineSource';
import { builtInBuild, changedAt, jarBuildOf } from './engineBuild';
import type { EngineProgram, EngineRun } from './engineTypes';
import { javaExePath } from './javaRuntime';

/** The installed engine where there is one with a runtime for it, else the built-in engine. */
export async function findEngine(run: EngineRun): Promise<EngineProgram> {
  const jar = await engineCoreJar(run);
  const java = jar && (await javaExePath(run));
  if (jar && java) {
    return {
      file: jar,
      builtIn: false,
      command: java,
      build: await jarBuildOf(jar),
      changed: await changedAt(jar),
    };
  }
  // A folder that was asked for by name and holds no engine is a mistake worth telling.
  if (!jar && process.env.ZORVIK_ENGINE_HOME) run.log(`[engine] ${await engineJarMissing(run)}`);
  const file = run.builtInEngine;
  if (existsSync(file)) {
    const build = await builtInBuild(file);
    return { file, builtIn: true, command: process.execPath, build, changed: await changedAt(file) };
  }
  run.log(`[engine] there is no built-in engine at ${file}`);
  throw new SidecarError(
    jar ? 'No Java 21 or newer runtime was found to run the engine' : await engineJarMissing(run),
  );
}

/** The core jar, when the libraries that it needs lie beside it. */
async function engineCoreJar(run: EngineRun): Promise<string | null> {
  const folder = await engineRuntimeDir(run);
  if ('error' in folder) return null;
  const names = await readdir(folder.home).catch(() => []);
  const jar = names.find((name) => /^com\.quellary\.core-.*(?<!-sources|-javadoc|-tests)\.jar$/.test(name));
  return jar && existsSync(join(folder.home, 'lib')) ? join(folder.home, jar) : null;
}

/** The folder in which an installed engine is looked for, now: one may have been installed since the last start. */
async function engineRuntimeDir(run: EngineRun): Promise<{ home: string } | { error: string }> {
  if (process.env.ZORVIK_ENGINE_HOME) return { home: process.env.ZORVIK_ENGINE_HOME };
  if (run.packaged) return { home: join(run.resources, 'engine') };
  if ((await developmentSource(run)) === 'tools') return toolsEngineHome(join(run.shared, 'tools'));
  return { home: join(checkout(run), 'target') };
}

/** Why there is no core jar, and what to do about it. */
async function engineJarMissing(run: EngineRun): Promise<string> {
  const folder = await engineRuntimeDir(run);
  if ('error' in folder) return folder.error;
  const { home } = folder;
  if (process.env.ZORVIK_ENGINE_HOME)
    return `No core jar with lib/ beside it in ${home} (ZORVIK_ENGINE_HOME).`;
  if (run.packaged) return `The engine is missing from ${home}. Reinstall Zorvik modeller.`;
  if ((await developmentSource(run)) === 'tools') {
    return `The engine Ventrix installed in ${home} is incomplete. Reinstall it from Ventrix (Tools & Environment).`;
  }
  return `There is no engine in ${home}. Build the engine checkout in ${checkout(run)} first.`;
}

const sources = new Map<string, Promise<EngineSource>>();

/** Chosen once a launch: a change of branch must not change the engine under a running app. */
function developmentSource({ repository, log }: EngineRun): Promise<EngineSource> {
  const source = sources.get(repository) ?? chooseEngineSource(repository, log);
  sources.set(repository, source);
  return source;
}

function checkout({ repository }: EngineRun): string {
  return join(dirname(repository), 'core');
}
