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
  'test/stuck': { worker: async () => stuck },
  'test/die': { worker: async () => die },
  'test/hoard': { worker: async () => hoard },
  'test/keep': { worker: async () => keep },
  'test/fault': { worker: async () => fault },
};

export const TEST_TASKS: TaskTable = {
  ...TASKS,
  square: async () => square,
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

/** Never looks at its stop. */
function stuck(): object {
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
