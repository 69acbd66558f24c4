import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir, uptime } from 'node:os';
import { dirname, join } from 'node:path';
import { replaceFile } from './replaceFile';

/** Some systems cut the path of a socket at 104 bytes. */
const MAX_SOCKET_PATH = 99;
/** The clock may be set after the computer's start. */
const CLOCK_CHANGE_MS = 60_000;

/** How clients find the service that runs: `<home>/sidecar.json`. */
interface Descriptor {
  pipe: string;
  /** ISO 8601. */
  started: string;
  pid: number;
}

const descriptorFile = (home: string) => join(home, 'sidecar.json');
const lockFile = (home: string) => join(home, 'sidecar.lock');

export function readDescriptor(home: string): Descriptor | undefined {
  try {
    const descriptor = JSON.parse(readFileSync(descriptorFile(home), 'utf8'));
    return typeof descriptor?.pipe === 'string' ? descriptor : undefined;
  } catch {
    return undefined;
  }
}

export function writeDescriptor(home: string, descriptor: Descriptor): void {
  writeWhole(descriptorFile(home), JSON.stringify(descriptor));
}

/** Removes descriptor and lock, but not those of a service that has taken over. */
export function removeTraces(home: string): void {
  if (readDescriptor(home)?.pid === process.pid) rmSync(descriptorFile(home), { force: true });
  if (lockHolder(home) === process.pid) rmSync(lockFile(home), { force: true });
}

/** Makes this process the one service of the folder; false when another process holds the lock. */
export function takeLock(home: string): boolean {
  try {
    writeFileSync(lockFile(home), String(process.pid), { flag: 'wx', mode: 0o600 });
    return true;
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'EEXIST') return false;
    // On a full disk the file was made, but names nobody.
    rmSync(lockFile(home), { force: true });
    throw Object.assign(error as Error, { path: home });
  }
}

/** The process that holds the lock, dead or alive; undefined while it is being written, or when there is none. */
export function lockHolder(home: string): number | undefined {
  try {
    return Number(readFileSync(lockFile(home), 'utf8')) || undefined;
  } catch {
    return undefined;
  }
}

/** Whether the lock was left by a process that the computer's last shutdown ended: another may have its id now. */
export function isLockFromBeforeStart(home: string): boolean {
  try {
    return statSync(lockFile(home)).mtimeMs < Date.now() - 1000 * uptime() - CLOCK_CHANGE_MS;
  } catch {
    return false;
  }
}

/**
 * Takes the lock from a process that has ended or hands over. Of several that try at once one gets it: the rename
 * of the old lock succeeds for one alone.
 */
export function seizeLock(home: string, holder: number | undefined): boolean {
  const old = `${lockFile(home)}.${process.pid}`;
  try {
    renameSync(lockFile(home), old);
  } catch {
    return takeLock(home);
  }
  const seized = Number(readFileSync(old, 'utf8')) || undefined;
  if (seized === holder) {
    rmSync(old, { force: true });
    return takeLock(home);
  }
  // Another process was faster and this was its new lock: it gets it back.
  renameSync(old, lockFile(home));
  return false;
}

export function isAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
    return true;
  } catch (error) {
    return (error as NodeJS.ErrnoException).code === 'EPERM';
  }
}

/** A new address to listen at. The folder of a socket opens for the user alone; `remove` clears it away. */
export function newPipe(home: string): { path: string; remove(): void } {
  const name = `${process.pid}-${Date.now().toString(36)}`;
  if (process.platform === 'win32') return { path: `\\\\.\\pipe\\zorvik-engine-${name}`, remove() {} };
  const own = join(home, 'pipe');
  const path = join(own, name);
  if (Buffer.byteLength(path) <= MAX_SOCKET_PATH) {
    mkdirSync(own, { recursive: true, mode: 0o700 });
    chmodSync(own, 0o700);
    // Sockets of services that ended badly; the name begins with the process id.
    for (const left of readdirSync(own))
      if (!isAlive(Number.parseInt(left, 10))) rmSync(join(own, left), { force: true });
    return { path, remove: () => rmSync(path, { force: true }) };
  }
  const roots = [tmpdir(), '/tmp'].filter(
    (root) => Buffer.byteLength(join(root, 'zorvik-123456', name)) <= MAX_SOCKET_PATH,
  );
  const folder = mkdtempSync(join(roots[0] ?? '/tmp', 'zorvik-'));
  return { path: join(folder, name), remove: () => rmSync(folder, { recursive: true, force: true }) };
}

function writeWhole(file: string, text: string): void {
  mkdirSync(dirname(file), { recursive: true });
  writeFileSync(`${file}.${process.pid}.tmp`, text, { mode: 0o600 });
  replaceFile(`${file}.${process.pid}.tmp`, file);
}
