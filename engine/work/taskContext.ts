import type { Model } from '../../common/document/documentTypes';
import type { Stop } from './stop';

/** One request that calculates, as seen from any worker that works for it. */
export interface Run {
  stop: Stop;
  /** Adds to the work that lies ahead, in estimated operations. */
  expect(operations: number): void;
  /** Adds to the work that is done, in the same unit. Costs little, but call it per block, not per cell. */
  done(operations: number): void;
  /** A line for the user, beside the progress: "Risk: 3 of 8 networks". */
  say(message: string): void;
  /** What a caller that polls this run reads: its phase, its step. Replaces the members it names. */
  report(state: Record<string, unknown>): void;
}

export interface HeldDocument {
  token: string;
  /** Shared by every request of this worker on the same token: never change it. What is derived from it can be kept in a `WeakMap`. */
  model: Model;
}

/** The documents that the service holds by token. */
export interface Documents {
  /** The document of a request: its `model`, held from now on, or the one its `modelToken` names. */
  of(request: { model?: unknown; modelToken?: unknown }): Promise<HeldDocument>;
  /** The document of a token, for tasks. */
  read(token: string): Promise<HeldDocument>;
}

/**
 * What stays from one request to the next, by the model's id and a key. A value is any record that can be
 * copied; columns in shared memory (`sharedColumn`) are passed on without copying. It lives as long as a
 * document of that model is held.
 */
export interface HeldValues {
  get<T>(modelId: string, key: string): Promise<T | undefined>;
  /** `spare`: may be dropped when memory gets short, the longest unused first. Put draws apart from figures. */
  put(modelId: string, key: string, value: unknown, options?: { spare?: boolean }): Promise<void>;
  remove(modelId: string, key: string): Promise<void>;
  keys(modelId: string): Promise<string[]>;
}

/** What a task gets beside its input. */
export interface TaskContext {
  run: Run;
  /** The run's stop, to pass on to the mathematics. */
  stop: Stop;
  documents: Documents;
  held: HeldValues;
  /** Bytes that the service may use in all. */
  memoryLimit: number;
}

/** A piece of work for one worker. Input and output are copied between threads: flat records and typed arrays. */
export type Task<Input, Output> = (input: Input, context: TaskContext) => Output | Promise<Output>;
