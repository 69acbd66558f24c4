import { mkdirSync } from 'node:fs';
import { resolve } from 'node:path';
import type { EngineMachine } from '../../common/document/resultTypes';
import { errorSentence } from '../../common/files/systemErrors';
import { ENGINE_REPLACED, type SidecarError } from '../../common/protocol/errorCodes';
import type { RouteTable } from '../routes/routeTable';
import { engineText, readBuildFacts } from '../work/buildFacts';
import { createHeldStore } from '../work/documents';
import { memoryLimitOf, readMachine } from '../work/memory';
import { createPool, threadsFor } from '../work/pool';
import { createRuns } from '../work/runs';
import type { Service } from '../work/serviceState';
import {
  isAlive,
  isLockFromBeforeStart,
  lockHolder,
  newPipe,
  readDescriptor,
  removeTraces,
  seizeLock,
  takeLock,
  writeDescriptor,
} from './descriptor';
import { readOptions } from './options';
import { createClientServer } from './server';
import type { Slot } from './sharedSlots';
import { answers, takeOver } from './takeOver';

/** The service ends this long after its last client has gone. */
const IDLE_MS = 10_000;
/** A process that holds the lock but serves nobody for so long is not a service, or not any more. */
const LOCK_PATIENCE_MS = 10_000;

interface ServiceProgram {
  /** The program that runs, with `worker.mjs` and `build.json` beside it. */
  program: URL;
  workerFile: URL;
  routes: RouteTable;
  idleMs?: number;
}

/** The life of the process: one start line, then it serves until its last client has gone. */
export async function runService(program: ServiceProgram, args = process.argv.slice(2)): Promise<void> {
  surviveLostOutput();
  try {
    await start(program, args);
  } catch (error) {
    // Yet another service is taking over from the running one: that one will serve.
    if ((error as SidecarError).code === ENGINE_REPLACED) return say({ _sidecar: 'running' });
    say({ _sidecar: 'refused', reason: `The engine could not start: ${errorSentence(error)}` });
  }
}

async function start({ program, workerFile, routes, idleMs = IDLE_MS }: ServiceProgram, args: string[]) {
  const { workingFolder, memoryGiB, replace, ...given } = readOptions(args);
  if (!given.home) return say({ _sidecar: 'refused', reason: 'The engine needs a folder: --home <folder>.' });
  const home = resolve(given.home);
  mkdirSync(home, { recursive: true, mode: 0o700 });

  const build = readBuildFacts(program);
  const slots = replace ? await takeOver(home, engineText(build)) : undefined;
  if (!(await becomeTheOne(home, slots))) return say({ _sidecar: 'running' });
  enter(workingFolder);

  const memoryLimit = memoryLimitOf(memoryGiB);
  const runs = createRuns();
  const held = createHeldStore(memoryLimit);
  let machine: EngineMachine | undefined;
  const pool = createPool({
    workerFile,
    threads: threadsFor(process.env.ZORVIK_ENGINE_THREADS),
    memoryLimit,
    machine: () => (machine ??= readMachine(memoryLimit)),
    runs,
    held,
    log,
  });
  const service: Service = { build, memoryLimit, runs, pool, held };
  const pipe = newPipe(home);

  const end = () => {
    removeTraces(home);
    pipe.remove();
    process.exit(0);
  };
  let idle = setTimeout(end, idleMs);
  const server = createClientServer({
    service,
    routes,
    home,
    log,
    onClients(count) {
      clearTimeout(idle);
      if (count === 0) idle = setTimeout(end, idleMs);
    },
    // The last answers are still on their way out.
    onHandedOver: () => void setTimeout(end, 100),
  });
  if (slots) server.slots.takeOver(slots);

  const refuse = (error: unknown) => {
    say({ _sidecar: 'refused', reason: `The engine cannot be reached: ${errorSentence(error)}` });
    end();
  };
  server.listener.once('error', refuse);
  server.listener.listen(pipe.path, () => {
    try {
      writeDescriptor(home, { pipe: pipe.path, started: new Date().toISOString(), pid: process.pid });
    } catch (error) {
      return refuse(error);
    }
    // From here on it is one client that could not be let in.
    server.listener.off('error', refuse);
    server.listener.on('error', (error) => log(`a client could not connect: ${error.message}`));
    say({ _sidecar: 'ready', pipe: pipe.path });
    setImmediate(pool.warmUp);
  });
  process.on('SIGTERM', end);
  process.on('SIGINT', end);
  process.on('uncaughtException', (error) => log(`unexpected: ${error.stack}`));
  process.on('unhandledRejection', (error) => log(`unexpected: ${(error as Error)?.stack ?? error}`));
}

/** Takes the lock of the home folder; false when another service serves it. */
async function becomeTheOne(home: string, takenOver: Slot[] | undefined): Promise<boolean> {
  const deadline = Date.now() + LOCK_PATIENCE_MS;
  while (!takeLock(home)) {
    const holder = lockHolder(home);
    const gone = holder !== undefined && !isAlive(holder);
    // Process ids are used again: the holder of an old lock may be any program.
    if (takenOver || gone || Date.now() > deadline) {
      if (seizeLock(home, holder)) return true;
      continue;
    }
    const running = readDescriptor(home);
    if (running && (await answers(running.pipe))) return false;
    if (isLockFromBeforeStart(home) && seizeLock(home, holder)) return true;
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
  return true;
}

function enter(folder: string | undefined): void {
  if (!folder) return;
  mkdirSync(folder, { recursive: true });
  process.chdir(folder);
}

/** The one line that the starting program waits for. */
function say(line: { _sidecar: string; pipe?: string; reason?: string }): void {
  process.stdout.write(`${JSON.stringify(line)}\n`);
}

function log(line: string): void {
  process.stdout.write(`${new Date().toISOString()} ${line}\n`);
}

/** The program that reads the output may end long before the service does. */
function surviveLostOutput(): void {
  process.stdout.on('error', () => {});
  process.stderr.on('error', () => {});
}
