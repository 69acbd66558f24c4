import { type ChildProcess, spawn } from 'node:child_process';
import { normalize } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { AppToolAnswer } from '../../../common/bridge/agentTypes';
import { missingWindowText } from '../../../common/bridge/missingWindow';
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

/** A modeller that was started for this app. Nobody sees it until the app shows it. */
interface Copy {
  process: ChildProcess;
  isUsed: boolean;
  /** The app has begun a model there, and has not shown it yet. */
  holdsModel: boolean;
}

const MODEL_LOST =
  'The modeller in which you built your model has ended. What you had not saved is offered to the user when they next start the modeller. Call again to work with what is open now.';
const OUT_OF_SIGHT =
  'This is the modeller that was started for you, which the user does not see. They have opened a window themselves meanwhile: bring your model before them when it is done, or name their window (list_windows) to work there.';

/**
 * The windows that an AI app works with: those that the user sees, and the hidden copy that was started for this app.
 * Hidden copies of other AI apps hold the work of those.
 */
export function createModellerWindows(link: Pick<ServiceLink, 'call'>) {
  /** By the program that each is a copy of. */
  const copies = new Map<string, Copy>();
  const copyIn = ({ pid }: ListedWindow) =>
    [...copies.values()].find((copy) => pid !== undefined && copy.process.pid === pid);

  async function list(): Promise<ListedWindow[]> {
    try {
      const { text } = (await link.call('app.call', { tool: 'list_windows' })) as AppToolAnswer;
      const windows = (JSON.parse(text) as ListedWindow[]).filter((each) => !each.hidden || copyIn(each));
      for (const window of windows) {
        const copy = copyIn(window);
        // A window without a model has no title.
        if (copy) copy.holdsModel = window.hidden && window.title !== '';
      }
      return windows;
    } catch (error) {
      if (error instanceof ServiceMissing) return [];
      throw error;
    }
  }

  /**
   * The arguments with the window that the call is for; as they are when the engine service chooses among those shown.
   * An app that is building a model goes on with it when the user opens a window meanwhile.
   */
  async function choose(owner: ToolOwner, args: ToolArguments, signal: AbortSignal): Promise<ToolArguments> {
    const windows = (await list()).filter(({ app }) => app === owner.id);
    const { window: named, model_file: file } = args;
    if (named !== undefined) {
      if (windows.some(({ window }) => window === String(named))) return args;
      throw new Error(missingWindowText(named));
    }
    const isBuilding = file === undefined && copies.get(owner.id)?.holdsModel;
    const shown = isBuilding ? [] : windows.filter(({ hidden }) => !hidden);
    if (shown.length > 0 && file === undefined) return args;
    const chosen =
      windows.find(({ openFiles }) => openFiles.some((open) => isSameFile(open, file))) ??
      shown.find(({ focused }) => focused) ??
      shown[0] ??
      (await startCopy(owner, signal));
    const copy = copyIn(chosen);
    if (copy) copy.isUsed = true;
    return { ...args, window: chosen.window };
  }

  /**
   * The copy that nobody sees, once it offers its tools. Calls that come while it starts wait for the same. When the
   * user is just opening the modeller himself, his window takes its place, unless it holds a model.
   */
  async function startCopy(owner: ToolOwner, signal: AbortSignal): Promise<ListedWindow> {
    const env = await desktopEnvironment();
    const copy = runningCopy(owner) ?? { process: launch(owner, env), isUsed: false, holdsModel: false };
    copies.set(owner.id, copy);
    for (const deadline = Date.now() + START_MS; Date.now() < deadline; await pause(LOOK_MS)) {
      signal.throwIfAborted();
      const windows = await list();
      const own = windows.find((window) => copyIn(window) === copy);
      const shown = windows.find(({ app, hidden }) => app === owner.id && !hidden);
      if (shown && !own) endUnused();
      const found = copy.holdsModel ? own : (shown ?? own);
      if (found) return found;
      if (!runningCopy(owner))
        throw new Error(`${owner.name} could not be started. Ask the user to open it.`);
    }
    endUnused();
    throw new Error(`${owner.name} did not start within ${START_MS / 1000} s. Ask the user to open it.`);
  }

  function runningCopy({ id }: ToolOwner): Copy | undefined {
    const copy = copies.get(id);
    if (!copy || !hasEnded(copy.process)) return copy;
    copies.delete(id);
    if (copy.holdsModel) throw new Error(MODEL_LOST);
  }

  /** Ends what was started for nothing, and with it the engine service. A copy that calls have reached may hold work. */
  function endUnused() {
    for (const { process, isUsed } of copies.values()) if (!isUsed) process.kill();
  }

  /** What an app has to know that worked in this window: nothing as a rule. */
  async function notesOn({ window: id }: ToolArguments): Promise<string[]> {
    const windows = id === undefined ? [] : await list().catch(() => []);
    const own = windows.find(({ window, hidden }) => hidden && window === id);
    return own && windows.some(({ app, hidden }) => !hidden && app === own.app) ? [OUT_OF_SIGHT] : [];
  }

  return { list, choose, startCopy, endUnused, notesOn };
}

function launch({ launch: { command, args } }: ToolOwner, env: NodeJS.ProcessEnv): ChildProcess {
  const copy = spawn(command, args, { env, detached: true, stdio: 'ignore', windowsHide: true });
  copy.on('error', (error) => console.error(`${command} could not be started: ${error.message}`));
  copy.unref();
  return copy;
}

const hasEnded = ({ pid, exitCode, signalCode, killed }: ChildProcess) =>
  pid === undefined || exitCode !== null || signalCode !== null || killed;

function isSameFile(open: string, file: unknown): boolean {
  if (typeof file !== 'string') return false;
  const [a, b] = [open, file].map((path) => normalize(path.trim()));
  return process.platform === 'win32' ? a.toLowerCase() === b.toLowerCase() : a === b;
}
