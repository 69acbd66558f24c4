/*
 * Whole answers of a network on the number line, from the document to the results.
 *   node bench/run.mjs bench/particles/main.ts [nodes]
 */
import { isMainThread, parentPort, Worker } from 'node:worker_threads';
import type { Case, Model, Node } from '../../common/document/documentTypes';
import { calculateOn } from '../../engine/routes/calculateCase';
import { TASKS, type TaskName } from '../../engine/service/tasks';
import type { RouteContext } from '../../engine/work/routeContext';
import { neverStop } from '../../engine/work/stop';
import type { Run, TaskContext } from '../../engine/work/taskContext';

const NODES = Number(process.argv[2] ?? 100);
const REPETITIONS = 11;

const run: Run = { stop: neverStop, expect() {}, done() {}, say() {}, report() {} };
/**
 * A store that keeps nothing: get finds nothing even after put, so no repetition can take from it
 * what an earlier one worked out.
 */
const held = {
  get: async () => undefined,
  put: async () => {},
  remove: async () => {},
  keys: async () => [],
};

/** Laws and formulas in turn, each on two nodes before it, so that nothing has a closed form for long. */
function document(count: number): Model {
  const links: { parent: string; child: string }[] = [];
  const nodes = Array.from({ length: NODES }, (_, i): Node => {
    // Node 9 hangs on n4 and n8. For node 2 both names are n1, and the set below makes one link of
    // them. Nodes 0 and 1 have no two nodes before them, so they are roots with a law of their
    // own.
    const [a, b] = [`n${Math.floor(i / 2)}`, `n${i - 1}`];
    const expressions = [
      `Normal(${a} - 0.3 * ${b}, 1 + ${a}^2 / 100)`,
      `Arithmetic(${a} * 0.5 + abs(${b}))`,
      `LogNormal(min(${a}, 10) / 20, 0.5)`,
      `Arithmetic(if(${a} > ${b}, ${a}, sqrt(abs(${b}))))`,
      `Triangle(0, 5 + abs(${b}) / 10, 2)`,
    ];
    if (i > 1) for (const parent of new Set([a, b])) links.push({ parent, child: `n${i}` });
    // The five expressions take turns by i % 5. Some name only one of the two parents, yet both
    // are linked.
    const table = {
      type: 'Expression' as const,
      expressions: [i > 1 ? expressions[i % 5] : 'Weibull(2, 3)'],
    };
    return {
      id: `n${i}`,
      name: `Node ${i}`,
      configuration: { type: 'ContinuousInterval', simulated: true, table },
    };
  });
  // The count is the number of draws; the number of nodes is the same in all documents.
  const settings = { particle: { count, seed: 7 } };
  return {
    id: `bench ${count}`,
    name: 'Bench',
    networks: [{ id: 'net', name: 'Net', nodes, links }],
    dataSets: [],
    settings,
  };
}

/**
 * The token of a document is its number of draws as text, so a thread can make the same document
 * from the token alone.
 */
const documentsOf = (read: (token: string) => Model): TaskContext['documents'] => ({
  of: async () => ({ token: '', model: read('') }),
  read: async (token) => ({ token, model: read(token) }),
});

/**
 * Each thread has its own map. One model object serves all repetitions of a count, so that work
 * tied to reading it can fall on the first.
 */
const models = new Map<string, Model>();
function modelOf(token: string) {
  if (!models.has(token)) models.set(token, document(Number(token)));
  return models.get(token)!;
}

function contextWith(workers?: RouteContext) {
  return {
    run,
    stop: neverStop,
    held,
    documents: documentsOf(modelOf),
    memoryLimit: 2 ** 33,
    workers,
  } as TaskContext & {
    workers?: RouteContext;
  };
}

/** Other threads of this very program, each with a queue of its own. */
function threads(count: number): { context: RouteContext; close(): void } {
  const workers = Array.from({ length: count }, () => new Worker(new URL(import.meta.url)));
  // Resolvers by number of the request. Answers may come back in another order than they were
  // asked for, and the number finds the right promise.
  const waiting = new Map<number, (output: unknown) => void>();
  let last = 0;
  for (const worker of workers) {
    worker.on('message', ({ id, output }) => {
      waiting.get(id)!(output);
      waiting.delete(id);
    });
  }
  const start = (task: string, input: unknown) => {
    const id = last++;
    // Requests go round the workers: of 8, the first gets 0, 8 and 16. The promise is entered
    // after sending, which is in time, since a message is not handled before this function has
    // returned.
    workers[id % count].postMessage({ id, task, input });
    return new Promise((resolve) => waiting.set(id, resolve));
  };
  return {
    context: { ...contextWith(), threads: count, start },
    close: () => workers.forEach((worker) => void worker.terminate()),
  };
}

async function measure(count: number, findings: Case['observations'], workers?: RouteContext) {
  // Makes the document before the clock starts, so that the making is not measured.
  const model = modelOf(String(count));
  const data: Case = { id: 'Case 1', observations: findings, results: [] };
  const times: number[] = [];
  for (let i = 0; i < REPETITIONS; i++) {
    const start = performance.now();
    await calculateOn(model, { token: String(count), particle: true, data }, contextWith(workers));
    times.push(performance.now() - start);
  }
  const [first, ...rest] = times;
  // The first time is set apart. Of the ten others, sorted, index 5 is taken, the upper of the two
  // in the middle.
  const median = rest.sort((a, b) => a - b)[rest.length >> 1];
  return {
    draws: count,
    findings: findings.length,
    threads: workers?.threads ?? 1,
    first: Math.round(first),
    median: Number(median.toPrecision(3)),
  };
}

if (isMainThread) {
  const { context, close } = threads(8);
  const found = [4, 7, 9].map((node) => ({
    network: 'net',
    node: `n${node}`,
    entries: [{ value: 1.5, weight: 1 }],
  }));
  // The rows are awaited one after another, so that no two measurements share the processor.
  console.table([
    await measure(1000, []),
    await measure(1000, found),
    await measure(64_000, []),
    await measure(64_000, [], context),
    await measure(64_000, found, context),
  ]);
  console.log(
    `Milliseconds, ${NODES} nodes. first: with reading the document. Goals: 50 for 1,000 draws, 1,000 for 64,000 on 8 threads.`,
  );
  // The workers listen for messages and would otherwise keep the process alive.
  close();
} else {
  // The side of the workers: loads the task by its name, runs it and sends the output back under
  // the same number. Its context has no workers, so a task is not spread further from here.
  parentPort!.on('message', async ({ id, task, input }) => {
    const work = (await TASKS[task as TaskName]()) as (input: unknown, context: TaskContext) => unknown;
    parentPort!.postMessage({ id, output: await work(input, contextWith()) });
  });
}
