import type { Service } from './serviceState';
import type { TaskContext } from './taskContext';

/** What a handler in a worker gets beside the request's body. */
export interface RouteContext extends TaskContext {
  /** How many tasks can run side by side. */
  threads: number;
  /** Starts a task on any free worker. `spread` in work/spread.ts is the typed way to it. */
  start(task: string, input: unknown): Promise<unknown>;
}

/**
 * Answers one request in a worker, where it may calculate as long as it likes. `Body` is what clients are meant to
 * send; nothing has checked it. The answer gets `status` "success" when it names none, and the `run` record.
 */
export type RouteHandler<Body = Record<string, unknown>> = (
  body: Body,
  context: RouteContext,
) => object | Promise<object>;

/** Answers at once on the main thread, from the state of the service. It must never calculate. */
export type StateHandler = (body: Record<string, unknown>, service: Service) => object | Promise<object>;
