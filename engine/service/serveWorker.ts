/*
 * Turns a worker thread into a server of route and task jobs that the main thread posts to it.
 * Each job runs as its own promise, so several can be under way at once, and what goes back
 * carries the job's id. A job may put a question to the main thread: it gets a call number, and
 * the reply with that number settles the promise that waits. The jobs share this table of open
 * calls and a few parsed documents.
 */
import { createHash } from 'node:crypto';
import { type MessagePort, parentPort, workerData } from 'node:worker_threads';
import type { Model } from '../../common/document/documentTypes';
import type { RunResources } from '../../common/document/resultTypes';
import type { EngineReply } from '../../common/routes/calculationTypes';
import { completeModel } from '../document/completeModel';
import { answerText, failureOf, lastEvent, modelNotCached, success } from '../routes/envelope';
import type { RouteTable } from '../routes/routeTable';
import {
  type AskMethod,
  type Asks,
  errorOf,
  type FromWorker,
  failureRecord,
  type ToWorker,
  type WorkerData,
} from '../work/messages';
import { Refusal } from '../work/refusal';
import type { RouteContext } from '../work/routeContext';
import { notePeakMemory, runOf } from '../work/runBlock';
import { runNames } from '../work/runNames';
import { type Packet, pack, unpack } from '../work/sharedColumns';
import type { Documents, HeldDocument, HeldValues, TaskContext } from '../work/taskContext';
import type { TaskTable } from './tasks';

/** Parsed documents that a worker keeps, so that the next case needs no parsing. */
const DOCUMENTS_KEPT = 3;

type Job = Exclude<ToWorker, { kind: 'reply' }>;
type Ask = <Method extends AskMethod>(
  method: Method,
  ...args: Parameters<Asks[Method]>
) => Promise<ReturnType<Asks[Method]>>;

/** Serves the main thread's jobs in this worker until it is ended. */
export function serveWorker(routes: RouteTable, tasks: TaskTable): void {
  const port = parentPort as MessagePort;
  const { memoryLimit, machine } = workerData as WorkerData;
  const waiting = new Map<number, { resolve(value: never): void; reject(error: Error): void }>();
  const parsed = new Map<string, HeldDocument>();
  let calls = 0;

  const send = (message: FromWorker, transfer: ArrayBuffer[] = []) => port.postMessage(message, transfer);

  const contextOf = ({ job, run: block }: Job): TaskContext & { ask: Ask } => {
    const ask: Ask = (method, ...args) =>
      new Promise((resolve, reject) => {
        // The call number rises here and the next line sends it, so the order of the two matters.
        // Numbers run across all jobs of the worker, which keeps the replies to different jobs
        // apart.
        waiting.set(++calls, { resolve, reject });
        send({ kind: 'ask', job, call: calls, method, args });
      });
    const run = runOf(block, (news) => send({ kind: 'news', job, news }));
    return {
      run,
      stop: run.stop,
      memoryLimit,
      documents: documentsOf(ask, parsed),
      held: heldValues(ask),
      ask,
    };
  };

  const answerRoute = async (job: Extract<Job, { kind: 'route' }>) => {
    const route = routes[job.route];
    if (!('worker' in route)) throw new Error(`${job.route} is no route of a worker.`);
    const usage = startUsage();
    const { ask, ...context } = contextOf(job);
    const routeContext: RouteContext = {
      ...context,
      threads: job.threads,
      start: async (task, input) => unpack(await ask('start', task, pack(input))),
    };
    const ending = route.progress ? lastEvent : (answer: EngineReply) => answer;
    let answer: EngineReply;
    try {
      const body = bodyOf(job.body);
      send({ kind: 'names', job: job.job, names: runNames(body) });
      const handler = await route.worker();
      answer = ending(success(await handler(body as never, routeContext)));
    } catch (error) {
      // A failure that has an answer of its own is returned as a normal answer, without the run
      // block; any other error goes on to serve and leaves as a failed job.
      const failed = failureOf(error as Error);
      if (!failed) throw error;
      return answerText(ending(failed));
    }
    const run: RunResources = {
      ...usage(),
      peakHeapBytes: notePeakMemory(job.run),
      threads: job.threads,
      machine,
    };
    return answerText({ ...answer, run });
  };

  const runTask = async (job: Extract<Job, { kind: 'task' }>) => {
    const task = await tasks[job.task]();
    const { ask: _, ...context } = contextOf(job);
    const output = pack(await task(unpack(job.input) as never, context));
    notePeakMemory(job.run);
    return output;
  };

  // Nobody awaits this promise, so a throw in the job, or in posting its result, must end here as
  // a failed message.
  const serve = async (job: Job) => {
    try {
      if (job.kind === 'route') {
        const text = await answerRoute(job);
        send({ kind: 'answer', job: job.job, text }, [text.buffer]);
      } else {
        const output = await runTask(job);
        send({ kind: 'output', job: job.job, output }, [output.bytes.buffer]);
      }
    } catch (error) {
      send({ kind: 'failed', job: job.job, failure: failureRecord(error) });
    }
  };

  port.on('message', (message: ToWorker) => {
    if (message.kind !== 'reply') {
      void serve(message);
      return;
    }
    const { call, value, failure } = message;
    const caller = waiting.get(call);
    // The entry goes before it is settled, so a second reply to the same call finds nothing and is
    // ignored.
    waiting.delete(call);
    if (failure) caller?.reject(errorOf(failure));
    else caller?.resolve(value as never);
  });
}

/** The params of a request's whole message. */
function bodyOf(message: Uint8Array): Record<string, unknown> {
  const text = Buffer.from(message.buffer, message.byteOffset, message.byteLength).toString('utf8');
  let params: unknown;
  try {
    // Missing params become an empty object, but null stays null and is refused below. A message
    // that is just null parses, then fails in the destructuring and is refused as unreadable.
    ({ params = {} } = JSON.parse(text));
  } catch (error) {
    throw new Refusal(`The request is no readable JSON (${(error as Error).message}).`);
  }
  if (typeof params === 'object' && params && !Array.isArray(params))
    return params as Record<string, unknown>;
  throw new Refusal('The request must hold an object with named members.');
}

/** Processor time is that of the whole service, its helper threads included. */
function startUsage(): () => { wallMs: number; cpuMs: number } {
  const started = performance.now();
  const before = process.cpuUsage();
  return () => {
    const { user, system } = process.cpuUsage(before);
    // cpuUsage counts microseconds: 150000 of user and 50400 of system time give 200 ms. With
    // several threads at work this can exceed the wall time.
    return { wallMs: Math.round(performance.now() - started), cpuMs: Math.round((user + system) / 1000) };
  };
}

function documentsOf(ask: Ask, parsed: Map<string, HeldDocument>): Documents {
  const remember = (document: HeldDocument) => {
    // Taking the token out and putting it back moves it to the end of the map, so the first keys
    // are those unused for longest. With a, b, c kept, a use of a gives b, c, a; a new d then
    // drops b.
    parsed.delete(document.token);
    parsed.set(document.token, document);
    for (const token of parsed.keys()) {
      if (parsed.size <= DOCUMENTS_KEPT) break;
      parsed.delete(token);
    }
    return document;
  };

  const read = async (token: string) => {
    // The main thread is asked even when the parsed document is here, so one that it no longer
    // holds counts as not cached.
    const stored = await ask('document', token);
    if (!stored) throw modelNotCached();
    // Decoded only when no parsed copy exists. This takes the whole buffer, so the text must fill
    // it, as the one from keep does.
    const text = () => Buffer.from(stored.text.buffer).toString('utf8');
    return remember(parsed.get(token) ?? { token, model: completeModel(JSON.parse(text())) });
  };

  const keep = async (model: Model) => {
    const text = Buffer.from(JSON.stringify(model));
    // The token follows from the text before completion: the same model gets the same token, but
    // members in another order give another one.
    const token = createHash('sha256').update(text).digest('hex').slice(0, 40);
    const shared = new Uint8Array(new SharedArrayBuffer(text.length));
    shared.set(text);
    await ask('keepDocument', { token, modelId: String(model.id ?? ''), text: shared });
    return remember(parsed.get(token) ?? { token, model: completeModel(model) });
  };

  return {
    read,
    async of({ model, modelToken }) {
      // A model wins over a token when both are given; null, a text or an array is passed over and
      // the token is tried.
      if (model && typeof model === 'object' && !Array.isArray(model)) return keep(model as Model);
      if (typeof modelToken === 'string' && modelToken) return read(modelToken);
      throw new Refusal('The request names no model: it needs "model" or "modelToken".');
    },
  };
}

function heldValues(ask: Ask): HeldValues {
  return {
    async get<T>(modelId: string, key: string) {
      const packet = await ask('get', modelId, key);
      return packet && unpack<T>(packet as Packet);
    },
    put: (modelId, key, value, { spare = false } = {}) => ask('put', modelId, key, pack(value), spare),
    remove: (modelId, key) => ask('remove', modelId, key),
    keys: (modelId) => ask('keys', modelId),
  };
}
