import { existsSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { AgentClient, AgentClientList, AgentClientResult } from '../../../common/bridge/agentTypes';
import { writeFileWhole } from '../../files/writeFileWhole';
import { installedRouter, ROUTER_FILE } from '../routerPlace';
import { type AiApp, aiApps } from './aiApps';
import { jsonEntry } from './jsonSettings';
import { changeSettings, commandIn, SERVER_NAME, SettingsProblem } from './settingsFormat';
import { tomlEntry } from './tomlSettings';

/** How often a change is tried again when the app wrote its settings meanwhile. */
const TRIES = 5;

/** The AI apps that can be connected, and whether the modeller's server is in the list of each. */
export function listApps(): Promise<AgentClient[]> {
  return Promise.all(
    aiApps().map(async (app) => {
      const { id, name, folder } = app;
      return { id, name, found: existsSync(folder), ...(await stateOf(app)) };
    }),
  );
}

async function stateOf({
  folder,
  settings,
  manual,
}: AiApp): Promise<Pick<AgentClient, 'state' | 'command' | 'manual'>> {
  const own = installedRouter();
  if (!settings) return { state: 'manual', manual: manual?.(own) };
  const file = join(folder, settings.file);
  try {
    const command = commandIn(settings.format, await textOf(file));
    if (command === undefined) return { state: 'absent' };
    if (isSamePath(command, own)) return { state: 'connected' };
    if (isRouter(command)) return { state: 'other', command };
    throw new SettingsProblem(
      `Its settings name another server "${SERVER_NAME}" (${command}). Remove or rename that first.`,
    );
  } catch (error) {
    return { state: 'manual', manual: `${(error as Error).message} The file is ${file}.` };
  }
}

/** Puts the server into an app's list, or takes it out: the one place that changes settings of others. */
export async function connectApp(id: string, connect: boolean): Promise<AgentClientResult> {
  try {
    const app = aiApps().find((each) => each.id === id);
    if (!app) throw new Error(`There is no AI app "${id}".`);
    if (!existsSync(app.folder)) throw new Error(`${app.name} was not found on this computer.`);
    const { state, manual } = await stateOf(app);
    if (state === 'manual' || !app.settings) throw new Error(manual);
    const { file, format } = app.settings;
    const command = connect ? installedRouter() : undefined;
    await changeFile(join(app.folder, file), (text) => changeSettings(format, text, command));
    return { id, state: connect ? 'connected' : 'absent' };
  } catch (error) {
    return { id, error: (error as Error).message };
  }
}

/** Read once more just before it is written: what the app itself wrote meanwhile must not be lost. */
async function changeFile(file: string, change: (text: string) => string) {
  for (let tries = 0; tries < TRIES; tries++) {
    const text = await textOf(file);
    const changed = change(text);
    if (changed === text) return;
    if ((await textOf(file)) === text) return writeFileWhole(file, changed);
  }
  throw new Error('Its settings kept changing; try again.');
}

/** An app that was never set up has no settings yet. A text in another encoding fails: it would be written back damaged. */
async function textOf(file: string): Promise<string> {
  const bytes = await readFile(file).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return new Uint8Array();
    throw new SettingsProblem(`Its settings cannot be read (${error.code}).`);
  });
  try {
    return new TextDecoder('utf-8', { fatal: true, ignoreBOM: true }).decode(bytes);
  } catch {
    throw new SettingsProblem('Its settings are not written in UTF-8.');
  }
}

/** How the user adds the server to any other app. */
export function manualEntry(): NonNullable<AgentClientList['entry']> {
  const command = installedRouter();
  const json = JSON.stringify({ mcpServers: { [SERVER_NAME]: jsonEntry(command) } }, null, 2);
  return { name: SERVER_NAME, command, json, toml: tomlEntry(command) };
}

const isSamePath = (a: string, b: string) =>
  process.platform === 'win32' ? a.toLowerCase() === b.toLowerCase() : a === b;

/** Another copy's path may be written with either slash. */
const isRouter = (command: string) => basename(command.replaceAll('\\', '/')) === ROUTER_FILE;
