import type { EngineMachine } from '../../common/document/resultTypes';
import type { HeldStore } from './documents';
import { Refusal } from './refusal';
import type { RunBlock, RunNews } from './runBlock';
import type { Packet } from './sharedColumns';
import { CancelledError } from './stop';

/** What a worker is started with. */
export interface WorkerData {
  memoryLimit: number;
  machine: EngineMachine;
}

/** What the main thread sends to a worker. */
export type ToWorker =
  | { kind: 'route'; job: number; run: RunBlock; route: string; body: Uint8Array; threads: number }
  | { kind: 'task'; job: number; run: RunBlock; task: string; input: Packet }
  | { kind: 'reply'; call: number; value?: unknown; failure?: FailureRecord };

/** What a worker sends to the main thread. */
export type FromWorker =
  | { kind: 'answer'; job: number; text: Uint8Array }
  | { kind: 'output'; job: number; output: Packet }
  | { kind: 'failed'; job: number; failure: FailureRecord }
  | { kind: 'names'; job: number; names: string[] }
  | { kind: 'news'; job: number; news: RunNews }
  | { kind: 'ask'; job: number; call: number; method: AskMethod; args: unknown[] };

/** What a worker may ask of the main thread: the held store, and to start a task on any worker. */
export interface Asks extends HeldStore {
  start(task: string, input: Packet): Packet;
}
export type AskMethod = keyof Asks;

/** An error between threads, which keep only its text otherwise. */
interface FailureRecord {
  name: string;
  message: string;
  stack?: string;
  members?: Record<string, unknown>;
}

export function failureRecord(error: unknown): FailureRecord {
  if (!(error instanceof Error)) return { name: 'Error', message: String(error) };
  const { name, message, stack } = error;
  return error instanceof Refusal ? { name, message, members: error.members } : { name, message, stack };
}

export function errorOf({ name, message, stack, members }: FailureRecord): Error {
  if (name === 'Refusal') return new Refusal(message, members);
  if (name === 'CancelledError') return new CancelledError();
  return Object.assign(new Error(message), { name, stack });
}
