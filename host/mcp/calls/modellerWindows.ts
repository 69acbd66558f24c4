import { type ChildProcess, spawn } from 'node:child_process';
import { normalize } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { AppToolAnswer } from '../../../common/bridge/agentTypes';
import { desktopEnvironment } from '../caller/desktopEnvironment';
import type { ToolOwner } from '../toolManifests';
import { type ServiceLink, ServiceMissing } from './serviceLink';

const START_MS = 60_000;
const LOOK_MS = 250;

/** A window as the engine service lists it. */
interface ListedWindow {
  window: string;
  app: string;
  title: string;
  openFiles: string[];
  focused: boolean;
  hidden: boolean;
  pid?: number;
}

type ToolArguments = Record<string, unknown>;

/**
 * The windows that an AI app works with: those that the user sees, and the hidden copy that was started for this app.
 * Hidden copies of other AI apps hold the work of those.
 */
export function createModellerWindows(link: Pick<ServiceLink, 'call'>) {
  /** The hidden copies, by the program that each is a copy of. */
  const copies = new Map<string, ChildProcess>();

  async function list(): Promise<ListedWindow[]> {
    try {
      const { text } = (await link.call('app.call', { tool: 'list_windows' })) as AppToolAnswer;
      const windows = JSON.parse(text) as ListedWindow[];
      const own = [...copies.values()].map(({ pid }) => pid);
      return windows.filter(({ hidden, pid }) => !hidden || (pid !== undefined && own.includes(pid)));
    } catch (error) {
      if (error instanceof ServiceMissing) return [];
      throw error;
    }
  }

  /** The arguments with the window that the call is for; as they are when the engine service chooses among those shown. */
  async function choose(owner: ToolOwner, args: ToolArguments, signal: AbortSignal): Promise<ToolArguments> {
    const windows = (await list()).filter(({ app }) => app === owner.id);
    const { window: named, model_file: file } = args;
    if (named !== undefined) {
      if (windows.some(({ window }) => window === String(named))) return args;
      throw new Error(`There is no window ${named}. list_windows names the open ones.`);
    }
    const shown = windows.filter(({ hidden }) => !hidden);
    if (shown.length > 0 && file === undefined) return args;
    const chosen =
      windows.find(({ openFiles }) => openFiles.some((open) => isSameFile(open, file))) ??
      shown.find(({ focused }) => focused) ??
      shown[0] ??
      (await startCopy(owner, signal));
    return { ...args, window: chosen.window };
  }

  /**
   * The copy that nobody sees, once it offers its tools. Calls that come while it starts wait for the same. When the
   * user is just opening the modeller himself, his window takes its place.
   */
  async function startCopy(owner: ToolOwner, signal: AbortSignal): Promise<ListedWindow> {
    const env = await desktopEnvironment();
    const running = copies.get(owner.id);
    const isNew = !running || hasEnded(running);
    const copy = isNew ? launch(owner, env) : running;
    copies.set(owner.id, copy);
    // One from an earlier call may hold work.
    const endUnused = () => isNew && copy.kill();
    for (const deadline = Date.now() + START_MS; Date.now() < deadline; await pause(LOOK_MS)) {
      signal.throwIfAborted();
      const windows = await list();
      const own = windows.find(({ pid }) => pid === copy.pid);
      const shown = windows.find(({ app, hidden }) => app === owner.id && !hidden);
      if (shown && !own) endUnused();
      const found = shown ?? own;
      if (found) return found;
      if (hasEnded(copy)) throw new Error(`${owner.name} could not be started. Ask the user to open it.`);
    }
    endUnused();
    throw new Error(`${owner.name} did not start within ${START_MS / 1000} s. Ask the user to open it.`);
  }

  return { list, choose, startCopy };
}

function launch({ launch: { command, args } }: ToolOwner, env: NodeJS.ProcessEnv): ChildProcess {
  const copy = spawn(command, args, { env, detached: true, stdio: 'ignore', windowsHide: true });
  copy.on('error', (error) => console.error(`${command} could not be started: ${error.message}`));
  copy.unref();
  return copy;
}

const hasEnded = ({ pid, exitCode, signalCode }: ChildProcess) =>
  pid === undefined || exitCode !== null || signalCode !== null;

function isSameFile(open: string, file: unknown): boolean {
  if (typeof file !== 'string') return false;
  const [a, b] = [open, file].map((path) => normalize(path.trim()));
  return process.platform === 'win32' ? a.toLowerCase() === b.toLowerCase() : a === b;
}
