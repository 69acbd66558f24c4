import { availableParallelism } from 'node:os';
import { Worker } from 'node:worker_threads';
import type { EngineMachine } from '../../common/document/resultTypes';
import type { HeldStore } from './documents';
import { errorOf, type FromWorker, failureRecord, type ToWorker, type WorkerData } from './messages';
import { Refusal } from './refusal';
import type { RunRecord, Runs } from './runs';
import { type Packet, pack } from './sharedColumns';
import { CancelledError } from './stop';

/** A worker that still calculates this long after its run was stopped is ended and replaced. */
const STUCK_MS = 2000;
/** A worker's own heap; columns lie outside it, in shared memory. */
const WORKER_HEAP_SHARE = 0.5;
const LEAST_HEAP_MB = 1024;
const MB = 2 ** 20;
const MAX_THREADS = 256;
/** The pool has had nothing to do for so long before a worker warms up. */
const WARM_AFTER_MS = 200;
/** The pool has had nothing to do for so long before its workers give back memory. */
const TIDY_AFTER_MS = 20_000;
/** A request that has waited so long, since long ones have every thread, gets a worker beyond them. */
const SPARE_AFTER_MS = 100;
/** Workers started ahead of any work: each takes some 30 MB. */
const WARM_WORKERS = 4;

export interface Pool {
  /** Answers a request in a worker: the answer's UTF-8 JSON. */
  route(run: RunRecord, route: string, body: Uint8Array): Promise<Uint8Array>;
  task(run: RunRecord, task: string, input: Packet): Promise<Packet>;
  threads(): number;
  /** Takes effect for the next piece of work. */
  resize(threads: number): void;
  /** Starts a first worker, so that the first request need not wait for it. */
  warmUp(): void;
}

interface PoolOptions {
  workerFile: URL;
  threads: number;
  memoryLimit: number;
  machine: () => EngineMachine;
  runs: Runs;
  held: HeldStore;
  log(line: string): void;
}

/** The number of calculation threads that a setting means: 0, nothing or nonsense is automatic. */
export function threadsFor(setting: unknown): number {
  const threads = Math.floor(Number(setting));
  return threads > 0 ? Math.min(threads, MAX_THREADS) : Math.max(1, availableParallelism() - 1);
}

type Outcome = Uint8Array | Packet;
type JobMessage = Exclude<ToWorker, { kind: 'reply' }>;

/** A piece of work, waiting or in a worker's hands. */
interface Job {
  id: number;
  run: RunRecord;
  message: JobMessage;
  /** The request that started this task. */
  parent?: Job;
  /** Tasks that this request waits for. */
  open: number;
  resolve(outcome: never): void;
  reject(error: Error): void;
}

interface PoolWorker {
  thread: Worker;
  /** Usually one; a request that waits for its tasks lends its worker to them. */
  jobs: Map<number, Job>;
  /** Its loops have been compiled, or are about to be. */
  warm: boolean;
  /** It has worked since it last gave back memory. */
  used: boolean;
}

export function createPool(options: PoolOptions): Pool {
  const { runs, held, log, memoryLimit } = options;
  const workers = new Set<PoolWorker>();
  /**
   * New requests go before tasks: a chart need not wait for the end of a long calculation, whose own worker goes on
   * with its tasks meanwhile.
   */
  const tasks: Job[] = [];
  const requests: Job[] = [];
  let threads = options.threads;
  let lastId = 0;
  let quiet: NodeJS.Timeout | undefined;
  let idle: NodeJS.Timeout | undefined;
  let spareIsDue = false;

  const startWorker = (): PoolWorker => {
    const thread = new Worker(options.workerFile, {
      workerData: { memoryLimit, machine: options.machine() } satisfies WorkerData,
      resourceLimits: {
        maxOldGenerationSizeMb: Math.max(LEAST_HEAP_MB, (WORKER_HEAP_SHARE * memoryLimit) / MB),
      },
    });
    const worker: PoolWorker = { thread, jobs: new Map(), warm: false, used: false };
    let fault: (Error & { code?: string }) | undefined;
    thread.on('message', (message: FromWorker) => receive(worker, message));
    thread.on('error', (error) => {
      fault = error as Error;
    });
    thread.on('exit', () => {
      workers.delete(worker);
      if (fault) log(`a worker ended: ${fault.stack ?? fault.message}`);
      for (const job of [...worker.jobs.values()]) {
        finish(worker, job, () => job.reject(lostWorker(job, fault)));
      }
      next();
    });
    workers.add(worker);
    return worker;
  };

  /** Threads without work; -1 while a request runs beyond them. */
  const freeThreads = () => threads - [...workers].filter(({ jobs }) => jobs.size > 0).length;

  /** The job that this worker should take now. */
  const jobFor = (worker: PoolWorker): Job | undefined => {
    if (worker.jobs.size === 0) {
      const free = freeThreads();
      return (free >= 0 ? requests.shift() : undefined) ?? (free > 0 ? tasks.shift() : undefined);
    }
    const [request] = worker.jobs.values();
    if (worker.jobs.size > 1 || request.open === 0) return undefined;
    const own = tasks.findIndex(({ parent }) => parent === request);
    return own < 0 ? undefined : tasks.splice(own, 1)[0];
  };

  const next = () => {
    for (const worker of workers) {
      const job = jobFor(worker);
      if (job) give(worker, job);
    }
    while (tasks.length + requests.length > 0 && workers.size < threads) {
      const worker = startWorker();
      give(worker, jobFor(worker)!);
    }
    if (requests.length > 0 && !spareIsDue) {
      spareIsDue = true;
      setTimeout(startSpare, SPARE_AFTER_MS).unref();
    }
    clearTimeout(quiet);
    quiet = setTimeout(rest, WARM_AFTER_MS).unref();
    clearTimeout(idle);
    idle = setTimeout(tidy, TIDY_AFTER_MS).unref();
  };

  const startSpare = () => {
    spareIsDue = false;
    // A worker without work would have taken the request.
    if (requests.length === 0 || freeThreads() < 0) return;
    startWorker();
    next();
  };

  const rest = () => {
    if (isBusy()) return;
    for (const worker of [...workers].slice(threads)) retire(worker);
    warmOne();
  };

  const tidy = () => {
    if (isBusy()) return;
    for (const worker of workers) if (worker.used) keepHouse(worker, 'collectGarbage');
  };

  const isBusy = () => [...workers].some(({ jobs }) => jobs.size > 0);

  /** Starts one worker after another and has it compile its loops. A request that comes meanwhile gets another. */
  const warmOne = () => {
    const cold = [...workers].find(({ warm }) => !warm);
    if (!cold && workers.size >= Math.min(threads, WARM_WORKERS)) return;
    const worker = cold ?? startWorker();
    worker.warm = true;
    keepHouse(worker, 'warmUp');
  };

  const keepHouse = (worker: PoolWorker, task: string) => {
    const run = runs.start();
    const id = ++lastId;
    const message: JobMessage = { kind: 'task', task, input: pack({}), job: id, run: run.block };
    give(worker, { id, run, message, open: 0, resolve() {}, reject() {} });
    worker.used = false;
  };

  const retire = (worker: PoolWorker) => {
    workers.delete(worker);
    void worker.thread.terminate();
  };

  const give = (worker: PoolWorker, job: Job) => {
    worker.jobs.set(job.id, job);
    worker.used = true;
    job.run.working += 1;
    worker.thread.postMessage(job.message);
  };

  const finish = (worker: PoolWorker, job: Job, settle: () => void) => {
    if (!worker.jobs.delete(job.id)) return;
    job.run.working -= 1;
    leave(job);
    settle();
  };

  /** The job no longer keeps its request waiting. */
  const leave = ({ parent }: Job) => {
    if (parent) parent.open -= 1;
  };

  const receive = (worker: PoolWorker, message: FromWorker) => {
    const job = worker.jobs.get(message.job);
    if (!job) return;
    switch (message.kind) {
      case 'answer':
        finish(worker, job, () => job.resolve(message.text as never));
        return next();
      case 'output':
        finish(worker, job, () => job.resolve(message.output as never));
        return next();
      case 'failed':
        finish(worker, job, () => job.reject(errorOf(message.failure)));
        return next();
      case 'names':
        for (const name of message.names) runs.name(job.run, name);
        return;
      case 'news':
        return runs.news(job.run, message.news);
      case 'ask':
        return void reply(worker, job, message);
    }
  };

  const reply = async (worker: PoolWorker, job: Job, ask: Extract<FromWorker, { kind: 'ask' }>) => {
    const { call, method, args } = ask;
    const send = (answer: ToWorker) => worker.thread.postMessage(answer);
    try {
      // A stopped run keeps nothing: its values would stand beside those of the run that replaces it.
      if (job.run.cancelled || job.run.ended) throw new CancelledError();
      const value =
        method === 'start'
          ? await startTask(job, args as [string, Packet])
          : (held[method] as (...given: unknown[]) => unknown)(...args);
      send({ kind: 'reply', call, value });
    } catch (error) {
      send({ kind: 'reply', call, failure: failureRecord(error) });
    }
  };

  const startTask = (parent: Job, [task, input]: [string, Packet]) =>
    add<Packet>(tasks, parent.run, { kind: 'task', task, input }, parent);

  const add = <T extends Outcome>(
    queue: Job[],
    run: RunRecord,
    work:
      | { kind: 'task'; task: string; input: Packet }
      | { kind: 'route'; route: string; body: Uint8Array; threads: number },
    parent?: Job,
  ) =>
    new Promise<T>((resolve, reject) => {
      if (run.cancelled || run.ended) return reject(new CancelledError());
      const id = ++lastId;
      const job: Job = {
        id,
        run,
        message: { ...work, job: id, run: run.block },
        parent,
        open: 0,
        resolve,
        reject,
      };
      if (parent) parent.open += 1;
      queue.push(job);
      if (!parent) run.onStop.push(() => stop(run));
      next();
    });

  /** Takes the run's waiting work out of the queues and ends workers that do not let go of it. */
  const stop = (run: RunRecord) => {
    for (const queue of [tasks, requests]) {
      const dropped = queue.filter((job) => job.run === run);
      queue.splice(0, queue.length, ...queue.filter((job) => job.run !== run));
      for (const job of dropped) {
        leave(job);
        job.reject(new CancelledError());
      }
    }
    if (run.working === 0) return;
    setTimeout(() => {
      for (const worker of workers) {
        if (![...worker.jobs.values()].some((job) => job.run === run)) continue;
        log('a worker did not stop and is ended');
        void worker.thread.terminate();
      }
    }, STUCK_MS).unref();
  };

  const lostWorker = (job: Job, fault?: Error & { code?: string }): Error => {
    if (job.run.cancelled || job.run.ended) return new CancelledError();
    if (fault?.code === 'ERR_WORKER_OUT_OF_MEMORY') {
      return new Refusal(
        'The engine ran out of memory on this. Ask for less, or give it more memory in the settings.',
      );
    }
    return new Refusal('The calculation ended unexpectedly. The engine is still running: try again.');
  };

  return {
    route: (run, route, body) => add<Uint8Array>(requests, run, { kind: 'route', route, body, threads }),
    task: (run, task, input) => add<Packet>(requests, run, { kind: 'task', task, input }),
    threads: () => threads,
    resize(count) {
      threads = count;
      next();
    },
    warmUp() {
      if (workers.size > 0) return;
      startWorker();
      next();
    },
  };
}
