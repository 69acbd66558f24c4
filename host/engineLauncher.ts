import { type ChildProcess, spawn } from 'node:child_process';

/**
 * A small process of its own that starts the engine service on Windows and relays its output.
 * A service started by the host itself would inherit the host's open handles, a debugging port
 * among them, and hold them for as long as it runs.
 */

interface LaunchRequest {
  command: string;
  args: string[];
  env: NodeJS.ProcessEnv;
}

export type LauncherMessage =
  | { type: 'pid'; pid: number }
  | { type: 'stdout' | 'stderr'; data: Uint8Array }
  | { type: 'error'; message: string }
  | { type: 'exit'; code: number | null };

process.once('message', (request: LaunchRequest) => {
  try {
    relay(spawnDetached(request));
  } catch (error) {
    tell({ type: 'error', message: (error as Error).message });
  }
});
// The host has gone: nobody is left to relay to, and the service runs on without.
process.once('disconnect', () => process.exit(0));

function spawnDetached({ command, args, env }: LaunchRequest): ChildProcess {
  return spawn(command, args, { detached: true, windowsHide: true, stdio: ['ignore', 'pipe', 'pipe'], env });
}

function relay(child: ChildProcess): void {
  if (child.pid !== undefined) tell({ type: 'pid', pid: child.pid });
  child.on('error', (error) => tell({ type: 'error', message: error.message }));
  child.on('exit', (code) => tell({ type: 'exit', code }));
  let open = 2;
  for (const type of ['stdout', 'stderr'] as const) {
    child[type]?.on('data', (data: Buffer) => tell({ type, data }));
    child[type]?.on('close', () => {
      if (--open === 0) setImmediate(() => process.exit(0));
    });
  }
  child.unref();
}

function tell(message: LauncherMessage): void {
  if (process.connected) process.send?.(message);
}
