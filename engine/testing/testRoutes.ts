import { ROUTES, type RouteTable } from '../routes/routeTable';
import { TASKS, type TaskTable } from '../service/tasks';
import type { RouteContext } from '../work/routeContext';
import { sharedColumn } from '../work/sharedColumns';
import type { TaskContext } from '../work/taskContext';

/** Routes that behave as calculations do, well or badly, in the time that a test gives them. */
export const TEST_ROUTES: RouteTable = {
  ...ROUTES,
  'test/spin': { worker: async () => spin, progress: true },
  'test/spread': { worker: async () => spreadSquares },
  'test/meet': { worker: async () => meet },
  'test/stuck': { worker: async () => stuck, progress: true },
  'test/endless': { worker: async () => stuck, patience: { ms: () => 100, sentence: 'This has no end.' } },
  'test/die': { worker: async () => die },
  'test/hoard': { worker: async () => hoard },
  'test/keep': { worker: async () => keep },
  'test/fault': { worker: async () => fault },
};

export const TEST_TASKS: TaskTable = {
  ...TASKS,
  square: async () => square,
  wait: async () => wait,
};

/** Calculates for a while, in one loop that looks at its stop. */
function spin({ ms = 100 }: { ms?: number }, { run, stop }: RouteContext) {
  const started = performance.now();
  run.expect(ms);
  run.say('Spinning');
  for (let passed = 0, told = 0; passed < ms; passed = performance.now() - started) {
    stop.check();
    if (passed - told < 1) continue;
    run.done(passed - told);
    told = passed;
  }
  return { results: 'spun' };
}

/** Waits for tasks on the other workers, as every route that spreads its work does. */
async function spreadSquares(
  { numbers, ms = 0 }: { numbers: number[]; ms?: number },
  { start }: RouteContext,
) {
  return { results: await Promise.all(numbers.map((number) => start('square', { number, ms }))) };
}

function square({ number, ms }: { number: number; ms: number }, { stop }: TaskContext) {
  const end = performance.now() + ms;
  while (performance.now() < end) stop.check();
  return number * number;
}

/** The most tasks that were under way together. Each goes on until all have come, or for `ms`. */
async function meet({ tasks, ms }: { tasks: number; ms: number }, { start }: RouteContext) {
  const present = new Int32Array(new SharedArrayBuffer(4));
  const inputs = Array.from({ length: tasks }, () => ({ present, tasks, ms }));
  return {
    results: Math.max(...(await Promise.all(inputs.map((input) => start('wait', input) as Promise<number>)))),
  };
}

function wait({ present, tasks, ms }: { present: Int32Array; tasks: number; ms: number }): number {
  const end = performance.now() + ms;
  let most = Atomics.add(present, 0, 1) + 1;
  while (most < tasks && performance.now() < end) most = Math.max(most, Atomics.load(present, 0));
  // Those who came stay until the others have seen them.
  if (most < tasks) Atomics.sub(present, 0, 1);
  return most;
}

/** Never looks at its stop. */
function stuck(_: object, { run }: RouteContext): object {
  run.say('Stuck');
  for (;;);
}

function die(): object {
  process.exit(3);
}

function fault(): object {
  throw new TypeError('x is undefined');
}

function hoard(): object {
  const kept: unknown[] = [];
  for (;;) kept.push(new Array(1e6).fill(0.5));
}

/** Holds a column beside the document and tells how often it was asked. */
async function keep(body: { model?: unknown; modelToken?: string }, { documents, held }: RouteContext) {
  const { token, model } = await documents.of(body);
  const id = String(model.id);
  const column = (await held.get<Float64Array>(id, 'asked')) ?? sharedColumn(1);
  column[0] += 1;
  await held.put(id, 'asked', column);
  return { modelToken: token, results: { name: model.name, asked: column[0] } };
}
