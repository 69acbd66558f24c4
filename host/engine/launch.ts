import { type ChildProcess, spawn } from 'node:child_process';
import { EventEmitter } from 'node:events';
import type { Socket } from 'node:net';
import { PassThrough, type Readable } from 'node:stream';
import type { LauncherMessage } from '../engineLauncher';

/** The engine service's process: `error` when it failed to run, `exit` with its code when it ended. */
export interface LaunchedChild extends EventEmitter {
  pid?: number;
  /** Absent when the system had no files left to open. */
  stdout?: Readable;
  stderr?: Readable;
}

/**
 * Starts a process that outlives the host. `launcher` is the bundled launcher program to start it
 * through; without one, or when that fails, the host starts it itself.
 */
export async function launchDetached(
  command: string,
  args: string[],
  env: NodeJS.ProcessEnv,
  log: (line: string) => void,
  launcher: string | null = null,
): Promise<LaunchedChild> {
  if (!launcher) return launchDirectly(command, args, env);
  try {
    return await launchThrough(launcher, { command, args, env });
  } catch (error) {
    const reason = (error as Error).message;
    log(`[engine] the engine launcher could not start the engine service (${reason}); starting it directly`);
    return launchDirectly(command, args, env);
  }
}

function launchDirectly(command: string, args: string[], env: NodeJS.ProcessEnv): LaunchedChild {
  const child = spawn(command, args, {
    detached: true,
    windowsHide: true,
    stdio: ['ignore', 'pipe', 'pipe'],
    env,
  });
  child.unref();
  // Their output is read for as long as the host runs, but must not keep it running.
  for (const stream of [child.stdout, child.stderr]) (stream as Socket | undefined)?.unref();
  return child;
}

/** Resolves once the launcher has started the process; what went wrong before that rejects. */
function launchThrough(
  launcher: string,
  request: { command: string; args: string[]; env: NodeJS.ProcessEnv },
): Promise<LaunchedChild> {
  return new Promise((resolve, reject) => {
    const output = { stdout: new PassThrough(), stderr: new PassThrough() };
    const child: LaunchedChild = Object.assign(new EventEmitter(), output);
    const utility: ChildProcess = spawn(process.execPath, [launcher], {
      stdio: ['ignore', 'ignore', 'ignore', 'ipc'],
      serialization: 'advanced',
      windowsHide: true,
    });
    utility.on('error', reject);
    utility.on('exit', (code) => reject(new Error(`it stopped with exit code ${code}`)));
    utility.on('message', (message: LauncherMessage) => {
      if (message.type === 'pid') {
        child.pid = message.pid;
        // It relays the output for as long as the host runs, but must not keep it running.
        utility.unref();
        utility.channel?.unref();
        resolve(child);
      } else if (message.type === 'error') {
        // Nobody listens to the child yet when it never started: the rejection tells it then.
        if (child.pid === undefined) reject(new Error(message.message));
        else child.emit('error', new Error(message.message));
      } else if (message.type === 'exit') {
        child.emit('exit', message.code);
      } else {
        output[message.type].write(message.data);
      }
    });
    utility.send(request, (error) => error && reject(error));
  });
}
