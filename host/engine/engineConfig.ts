import { mkdir, readFile } from 'node:fs/promises';
import { totalmem } from 'node:os';
import { join } from 'node:path';
import { defaultHeapGiB } from '../../common/protocol/engineMemory';
import { writeFileWhole } from '../files/writeFileWhole';
import {
  parseEngineOptions,
  publishSidecarStart,
  readSidecarStart,
  type SidecarStart,
} from '../sidecarStart';
import type { EngineRun } from './engineTypes';

/** The engine settings as the user left them; 0 stands for automatic. */
export interface EngineConfig {
  threads?: number;
  memoryGiB?: number;
  /** Free engine options as typed. */
  engineArgs?: string;
}

/** The folder in which the running engine service leaves its address, and the shared start file lies. */
export function engineServiceHome({ shared }: EngineRun): string {
  return process.env.ZORVIK_SIDECAR_HOME || join(shared, 'sidecar');
}

export async function readEngineConfig({ userData }: EngineRun): Promise<EngineConfig> {
  try {
    return JSON.parse(await readFile(configFile(userData), 'utf8')) ?? {};
  } catch {
    return {};
  }
}

/** Lays the patch over the stored settings, so that one setting never loses another. */
async function writeEngineConfig(run: EngineRun, patch: EngineConfig): Promise<void> {
  const config = { ...(await readEngineConfig(run)), ...patch };
  await mkdir(run.userData, { recursive: true });
  await writeFileWhole(configFile(run.userData), JSON.stringify(config));
}

let change: Promise<unknown> = Promise.resolve();

/** Stores a setting, then publishes what it means for the next start. One change at a time: each reads what the last wrote. */
export function changeEngineConfig(
  run: EngineRun,
  patch: EngineConfig,
  field: keyof SidecarStart,
): Promise<void> {
  const done = change.then(async () => {
    await writeEngineConfig(run, patch);
    await publishStart(run, [field]);
  });
  change = done.catch(() => {});
  return done;
}

/** The start values: the shared file's when valid, else this app's own, which are then written there. */
export async function sidecarStart(run: EngineRun): Promise<SidecarStart> {
  return (await readSidecarStart(startFile(run))) ?? publishStart(run);
}

/** Publishes this app's values, all or the named ones. When that fails the service starts from the file as it was. */
async function publishStart(run: EngineRun, fields?: (keyof SidecarStart)[]): Promise<SidecarStart> {
  const mine = await sidecarStartFromSettings(run);
  try {
    return await publishSidecarStart(mine, fields, startFile(run));
  } catch (error) {
    run.log(`[engine] could not write the start configuration of the engine service: ${error}`);
    return mine;
  }
}

async function sidecarStartFromSettings(run: EngineRun): Promise<SidecarStart> {
  const { threads, memoryGiB, engineArgs } = await readEngineConfig(run);
  return {
    heapGb: settingsHeapGiB(memoryGiB),
    jvmOptions: [],
    threads: chosen(threads) ?? 0,
    engineOptions: parseEngineOptions(typeof engineArgs === 'string' ? engineArgs : ''),
    priority: 'below-normal',
    writtenBy: `Zorvik modeller ${run.appVersion}`,
  };
}

/** The memory that the settings give: the user's figure, the environment's ("6g"), else the automatic one. */
export function settingsHeapGiB(memoryGiB: unknown): number {
  const asked = /^(\d+)g$/i.exec(process.env.ZORVIK_ENGINE_MEMORY ?? '')?.[1];
  return chosen(memoryGiB) ?? chosen(Number(asked)) ?? defaultHeapGiB(totalmem());
}

/** A setting that the user chose: a whole number above 0. Anything else means automatic. */
export function chosen(value: unknown): number | null {
  return typeof value === 'number' && Number.isSafeInteger(value) && value > 0 ? value : null;
}

function configFile(userData: string): string {
  return join(userData, 'engine-config.json');
}

function startFile(run: EngineRun): string {
  return join(engineServiceHome(run), 'start.json');
}
