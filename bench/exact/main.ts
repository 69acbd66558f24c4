/*
 * All marginals of discrete networks: ours beside the same steps in C++.
 *   node bench/run.mjs bench/exact/main.ts <folder of .bif or .bif.gz files> [names]
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { FactorNetwork, Findings } from '../../engine/exact/factors';
import { eliminationOrder } from '../../engine/exact/order';
import { exactSolver, type Solution } from '../../engine/exact/propagate';
import { randomNumbers } from '../../engine/exact/testing/smallNetworks';
import { KEPT_BYTES, memoryViews, takeRegion } from '../../engine/numeric/kernels';
import { networksIn } from './readNetwork';

/**
 * Serves both as the number of different findings and as the least number of runs for a median.
 */
const CASES = 31;
/** Small networks are measured after so many thousand runs, as a service that runs for hours calculates them. */
const MEASURED_MS = 400;

const [folder, names] = process.argv.slice(2);
const temporary = mkdtempSync(join(tmpdir(), 'exact-'));
try {
  const program = compiled();
  console.table(networksIn(folder, names).map(({ name, network }) => measure(name, network, program)));
  console.log(
    'Milliseconds. search: elimination order, once for each network. first: search, tree and first calculation.',
  );
  console.log(
    'found: a case with a tenth of the variables observed, other states each time. anew: every table written and summed again.',
  );
  console.log(
    'C++: the same steps, g++ -O3, tables written before. times: ours over C++. Goal: at most 2 for a case.',
  );
} finally {
  rmSync(temporary, { recursive: true, force: true });
}

function measure(name: string, network: FactorNetwork, program: string | undefined) {
  const domains = network.factors.map((factor) => factor.variables);
  const search = time(() => eliminationOrder(network.sizes, domains));
  const solver = exactSolver(network);
  const first = time(() => solver.solve());
  // The second function runs before each measured run and outside its time.
  const anew = median(
    () => solver.solve(),
    () => takeRegion(KEPT_BYTES), // so that every table is written and summed again
  );
  // This further solve is not timed; it supplies the solution whose memory the C++ program works
  // on.
  const anewInC = program === undefined ? undefined : runInC(program, solver.solve());
  const cases = possibleCases(network, CASES);
  let next = 0;
  // Goes round the cases, so that consecutive runs have different findings and not the same one
  // again.
  const found = median(() => solver.solve(cases[next++ % cases.length]));
  const foundInC = program === undefined ? undefined : runInC(program, solver.solve(cases[0]));
  // Without a program the columns for C++ stay undefined. The key 'times ' ends in a space because
  // an object cannot hold 'times' twice.
  return {
    network: name,
    variables: network.sizes.length,
    'million cells': round(solver.tree().work / 1e6),
    search: round(search),
    first: round(first),
    anew: round(anew),
    'in C++': anewInC && round(anewInC.ms),
    times: anewInC && round(anew / anewInC.ms),
    found: round(found),
    'found in C++': foundInC && round(foundInC.ms),
    'times ': foundInC && round(found / foundInC.ms),
    difference: foundInC && Math.max(anewInC!.difference, foundInC.difference),
  };
}

/** Findings on the same tenth of the variables, each time those of another random draw. */
function possibleCases(network: FactorNetwork, count: number): Findings[] {
  // The fixed seed gives the same variables and findings in every run of the benchmark.
  const random = randomNumbers(7);
  const chosen = Array.from(network.sizes, (_, variable) => variable).filter(() => random() < 0.1);
  return Array.from({ length: count }, () => {
    // Draws a state for every variable from the network itself and observes only the chosen ones,
    // so the findings are states that can occur together.
    const states = new Map<number, number>();
    const waiting = [...network.factors];
    while (waiting.length > 0) {
      const factor = waiting.shift()!;
      // The child stands last among a factor's variables. A factor whose parents are not all drawn
      // goes back to the end of the queue, which comes to an end only if the links form no cycle.
      const parents = factor.variables.slice(0, -1);
      if (!parents.every((parent) => states.has(parent))) {
        waiting.push(factor);
        continue;
      }
      const size = network.sizes[factor.child!];
      // The last parent varies fastest, and the child's states lie next to each other. Parents of
      // sizes 2 and 3 in states 1 and 2 give 1 × 3 + 2 = 5, and with a child of 4 states the
      // column starts at 20.
      const column =
        parents.reduce((at, parent) => at * network.sizes[parent] + states.get(parent)!, 0) * size;
      let left = random();
      let state = 0;
      // Takes chances off the random number until nothing is left: 0.65 on 0.5, 0.3, 0.2 stops at
      // state 1. The bound at size - 1 catches a column that sums to slightly less than 1.
      while (state < size - 1 && (left -= factor.table[column + state]) > 0) state++;
      states.set(factor.child!, state);
    }
    return { observed: new Map(chosen.map((variable) => [variable, states.get(variable)!])) };
  });
}

function compiled() {
  // The path is relative, so the source is found only from the package's folder. Any failure here
  // just leaves out the comparison.
  const source = join('bench', 'exact', 'steps.cpp');
  const program = join(temporary, 'steps');
  try {
    execFileSync('g++', ['-O3', '-march=native', '-o', program, source], { stdio: 'pipe' });
    return program;
  } catch {
    console.log('No C++ beside: g++ is missing, or this was not started from the folder of the package.');
    return undefined;
  }
}

function runInC(program: string, solution: Solution): { ms: number; difference: number } {
  const { tree, base } = solution.hold();
  const image = join(temporary, 'image');
  // The image starts at byte 0 of the memory, so offsets within the memory are the same in the
  // file. It ends with the tree's own region.
  writeFileSync(image, new Uint8Array(memoryViews().doubles.buffer, 0, base + tree.bytes));
  const steps = base + tree.stepsAt;
  // The order is an agreement with the C++ program: start and end of the steps, place and number
  // of the marginals, and how long to measure.
  const places = [
    steps,
    steps + tree.steps.byteLength,
    base + tree.marginalsAt,
    tree.marginalCells,
    MEASURED_MS,
  ];
  return JSON.parse(execFileSync(program, [image, ...places.map(String)], { encoding: 'utf8' }));
}

function time(work: () => unknown) {
  const start = performance.now();
  work();
  return performance.now() - start;
}

function median(work: () => unknown, prepare = () => {}) {
  const times: number[] = [];
  // Goes on until both the number of runs and the time are reached, so quick work is repeated far
  // more often than slow work.
  for (const start = performance.now(); times.length < CASES || performance.now() - start < MEASURED_MS; ) {
    prepare();
    times.push(time(work));
  }
  // The earlier half is cut off before sorting, while the times are still in order of running, so
  // warming up does not count. Of 31 runs the last 16 remain, and the one at index 8 is taken.
  const warm = times.slice(times.length >> 1).sort((a, b) => a - b);
  return warm[warm.length >> 1];
}

function round(value: number) {
  return Number(value.toPrecision(3));
}
