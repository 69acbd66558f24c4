import { arch, availableParallelism, cpus, release, totalmem, type } from 'node:os';
import type { EngineMachine } from '../../common/document/resultTypes';
import { defaultHeapGiB } from '../../common/protocol/engineMemory';
import { Refusal } from './refusal';

const GIB = 2 ** 30;
const MB = 2 ** 20;

/** Bytes that the service may use: as told, else the automatic share of the machine. */
export function memoryLimitOf(toldGiB = defaultHeapGiB(totalmem())): number {
  return toldGiB * GIB;
}

/** Refuses work that would not fit, before anything is allocated. `subject`: "The junction-tree size of Risk". */
export function requireMemory(bytes: number, allowed: number, subject: string): void {
  if (bytes <= allowed) return;
  const needed = `${Math.ceil(bytes / MB)} MB needed, ${Math.floor(allowed / MB)} MB allowed`;
  throw new Refusal(`${subject} exceeds available heap (${needed}).`, { reason: 'too_many_particles' });
}

/** The machine as run records name it. Reading the processors takes a few milliseconds: ask once. */
export function readMachine(memoryLimit: number): EngineMachine {
  const [processor] = cpus();
  return {
    processor: processor?.model.trim(),
    clockMHz: processor?.speed,
    logicalProcessors: availableParallelism(),
    memoryBytes: totalmem(),
    heapMaxBytes: memoryLimit,
    os: `${type()} ${release()} ${arch()}`,
    java: runtimeName(),
  };
}

/** The runtime that the service runs on; clients show it where they ask for the engine's runtime. */
export function runtimeName(): string {
  return `Node.js ${process.versions.node}`;
}
