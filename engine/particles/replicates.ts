import type { GroupAddress, GroupTask, JointDraws, SolverContext } from '../document/groupAnswer';
import { groupTaskAt } from '../document/groupTask';
import { effectiveSize } from '../results/errors';
import { sharedColumn } from '../work/sharedColumns';
import { spread } from '../work/spread';
import type { TaskContext } from '../work/taskContext';
import { samplingWithTables } from './calculatedParents';
import { type Plan, planOf } from './particlePlan';
import { type BlockReport, type Handling, type ReplicateReport, runReplicate } from './replicate';
import type { Sampling } from './sampling';

/** From so many draws on there are eight independent runs, below it four. */
const MANY_DRAWS = 64_000;
/** Weighed draws must be worth a fifth of their number. */
const LEAST_WORTH = 0.2;
/** Cells of work from which on other workers are worth asking. */
const WORTH_SPREADING = 500_000;
/** How much more a block costs when its draws are led step by step. */
const TEMPERING = 50;

export interface SampledGroup {
  draws: JointDraws;
  plan: Plan;
  logEvidence: number;
  /** The findings weigh the same in every draw. */
  certain: boolean;
  /** Standard error of `logEvidence`. */
  error: number;
  ladderSteps: number;
  refilled: number;
  built: ReplicateReport['built'];
  /** See `GroupAnswer`. */
  sourceDraws?: number;
  sourcesFound: boolean;
  /** Share of the draws that moved at the end of the ladder, for the variables of each block. */
  moved: (number | undefined)[];
}

/** Which draws are made elsewhere: their columns are full. */
export interface GivenDraws {
  variables: ReadonlySet<number>;
  columns: (Float64Array | undefined)[];
  /** Absent when all weigh alike. */
  weights?: Float64Array;
}

export function sizesOf(count: number) {
  const replicates = Math.max(1, Math.min(count, count >= MANY_DRAWS ? 8 : 4));
  return { replicates, size: Math.floor(count / replicates) };
}

/** Draws a group in independent runs. Gives the same whoever takes part in it. */
export async function sampleGroup(
  task: GroupTask,
  context: SolverContext,
  given: GivenDraws,
): Promise<SampledGroup> {
  const { group, address } = task;
  const { replicates, size } = sizesOf(task.count);
  const count = replicates * size;
  const sampling = samplingWithTables(task);
  const plan = planOf(sampling, keyOf(task), given.variables);
  const columns = group.variables.map(({ index }) => given.columns[index] ?? sharedColumn(count));
  const weights = sharedColumn(count);

  const run = (handling: Handling[]) => {
    const cells = plan.blocks.reduce(
      (sum, steps, i) => sum + steps.length * (handling[i] === 'temper' ? TEMPERING : 1),
      plan.rest.length,
    );
    const inputs = Array.from({ length: replicates }, (_, replicate): ReplicateInput => {
      return {
        address,
        replicate,
        size,
        handling,
        columns,
        weights,
        given: [...given.variables],
      };
    });
    const { workers } = context;
    if (workers && workers.threads > 1 && cells * count > WORTH_SPREADING) {
      return spread(workers, 'particleReplicate', inputs);
    }
    return inputs.map((input) => runInput(task, sampling, plan, input, context.stop));
  };

  let handling: Handling[] = plan.blocks.map(() => 'weigh');
  let reports = await run(handling);
  const better = betterHandling(
    reports.map(({ blocks }) => blocks),
    weights,
    handling,
  );
  if (better) {
    handling = better;
    reports = await run(handling);
  }
  if (given.weights) for (let i = 0; i < count; i++) weights[i] += Math.log(given.weights[i]);
  weighRuns(
    weights,
    reports.map(({ blocks }) => blocks.filter((_, i) => handling[i] === 'temper')),
  );
  const all = reports.flatMap(({ blocks }) => blocks);
  const evidence = plan.blocks.map((_, i) => evidenceOf(reports.map(({ blocks }) => blocks[i])));
  const plain = plainWeights(weights);
  const rows = reports.map((report) => report.rows);
  const passed = Math.min(
    ...[...sampling.feeds.values()].map((feed) => feed.different ?? feed.draws?.length ?? Infinity),
  );
  const different = () => Math.ceil(differentRows(rows, plain, passed) ?? passed);
  return {
    draws: { count, columns, replicates, weights: plain, ...(passed < count && { different: different() }) },
    sourceDraws: differentRows(rows, plain),
    sourcesFound: !tellsMore(sampling),
    plan,
    logEvidence: evidence.reduce((sum, { log }) => sum + log, 0),
    certain: plan.blocks.flat().every(({ noises, apart }) => !noises && !apart),
    error: Math.sqrt(evidence.reduce((sum, { error }) => sum + error ** 2, 0)),
    ladderSteps: Math.max(0, ...all.map((report) => report.ladderSteps)),
    refilled: all.reduce((sum, report) => sum + report.refilled, 0),
    built: reports[0].built,
    moved: plan.blocks.map((_, i) => {
      const known = reports.flatMap(({ blocks }) => blocks[i].moved ?? []);
      return known.length ? known.reduce((sum, each) => sum + each, 0) / known.length : undefined;
    }),
  };
}

/** Whether draws of earlier groups tell anything that is not found here. */
function tellsMore({ group: { variables }, feeds, known }: Sampling): boolean {
  // A number on its way into another's states is no node's own.
  const isOpen = (index: number): boolean =>
    (known[index].set ?? known[index].value) === undefined &&
    (variables[index].as.length > 0 || variables[index].children.some(isOpen));
  return [...feeds].some(([index, { draws }]) => draws && isOpen(index));
}

/** How many draws of earlier groups would tell as much if each counted alike; `passed`: there are only so many, taken in turn. */
function differentRows(
  runs: (Float64Array | undefined)[],
  weights?: Float64Array,
  passed = Infinity,
): number | undefined {
  if (!runs[0]) return undefined;
  const sums = new Map<number, number>();
  runs.forEach((rows, run) => {
    rows!.forEach((row, i) => {
      const from = row % passed;
      sums.set(from, (sums.get(from) ?? 0) + (weights ? weights[run * rows!.length + i] : 1));
    });
  });
  return effectiveSize({ count: sums.size, weights: Float64Array.from(sums.values()) });
}

/** Runs whose evidence differs by more than chance: some have not found what explains the findings. */
const APART = 1;
/** A run that found nothing counts for next to nothing, but still shows how much rests on the others. */
const LEAST = -30;

/** Draws led to findings weigh alike within a run. Where runs came out at different places, each counts by its evidence. */
function weighRuns(weights: Float64Array, reports: BlockReport[][]) {
  const evidences = reports.map((blocks) => blocks.reduce((sum, { logEvidence }) => sum + logEvidence, 0));
  const highest = Math.max(...evidences);
  if (highest === -Infinity || evidences.every((each) => highest - each < APART)) return;
  const size = weights.length / reports.length;
  evidences.forEach((each, run) => {
    const less = each === -Infinity ? each : Math.max(LEAST, each - highest);
    for (let i = run * size; i < (run + 1) * size; i++) weights[i] += less;
  });
}

/** Joint draws of a group in which no finding is left to be weighed. */
export function drawGroup(
  task: GroupTask,
  count: number,
  given: GivenDraws,
  stop: SolverContext['stop'],
): JointDraws {
  const { weights: _, ...draws } = drawInOneRun(task, count, given, { stop, even: true });
  return draws;
}

/** The same with what each draw weighs; unless `even`, rare states come more often and weigh the less. */
export function drawInOneRun(
  task: GroupTask,
  count: number,
  given: GivenDraws,
  { stop, even }: Pick<SolverContext, 'stop'> & { even: boolean },
): JointDraws {
  const sampling = samplingWithTables(task);
  const plan = planOf(sampling, keyOf(task), given.variables);
  const columns = task.group.variables.map(({ index }) => given.columns[index] ?? sharedColumn(count));
  const handling = plan.blocks.map((): Handling => 'weigh');
  const key = { ...keyOf(task), replicate: 0 };
  const weights = new Float64Array(count);
  runReplicate(sampling, plan, {
    key,
    size: count,
    handling,
    columns,
    weights,
    given: given.variables,
    even,
    stop,
  });
  if (given.weights) for (let i = 0; i < count; i++) weights[i] += Math.log(given.weights[i]);
  return { count, columns, replicates: 1, weights: plainWeights(weights) };
}

interface ReplicateInput {
  address: GroupAddress;
  replicate: number;
  size: number;
  handling: Handling[];
  columns: Float64Array[];
  weights: Float64Array;
  given: number[];
}

/** One run on any worker; the draws go into the columns given. */
export async function particleReplicate(
  input: ReplicateInput,
  context: TaskContext,
): Promise<ReplicateReport> {
  const task = await groupTaskAt(input.address, context.documents);
  const sampling = samplingWithTables(task);
  const plan = planOf(sampling, keyOf(task), new Set(input.given));
  return runInput(task, sampling, plan, input, context.stop);
}

function runInput(
  task: GroupTask,
  sampling: Sampling,
  plan: Plan,
  input: ReplicateInput,
  stop: SolverContext['stop'],
) {
  const { replicate, given, ...rest } = input;
  const key = { ...keyOf(task), replicate };
  return runReplicate(sampling, plan, { ...rest, key, given: new Set(given), stop });
}

function keyOf({ group, address }: GroupTask) {
  return { seed: group.model.settings.particle.seed, group: address.place };
}

/** Another way for blocks whose weights leave too few draws that count; nothing when all is well. */
function betterHandling(
  reports: BlockReport[][],
  weights: Float64Array,
  handling: Handling[],
): Handling[] | undefined {
  const better = handling.map((_, i): Handling => {
    return worth(
      reports.map((report) => report[i]),
      weights.length,
    ) < LEAST_WORTH
      ? 'temper'
      : 'weigh';
  });
  const weighed = better.filter((each) => each === 'weigh').length;
  const tempered = weighed < better.length;
  // Weights of several blocks multiply, so together they may leave too little.
  if (weighed < 2 || (!tempered && worthOfAll(weights) >= LEAST_WORTH)) return tempered ? better : undefined;
  return better.map((each) => (each === 'weigh' ? 'resample' : each));
}

function worth(reports: BlockReport[], count: number): number {
  const highest = Math.max(...reports.map((report) => report.highest));
  if (highest === -Infinity) return 0;
  let sum = 0;
  let squares = 0;
  for (const report of reports) {
    const scale = Math.exp(report.highest - highest);
    sum += scale * report.sum;
    squares += scale * scale * report.squares;
  }
  return (sum * sum) / squares / count;
}

function worthOfAll(logarithms: Float64Array) {
  const highest = logarithms.reduce((a, b) => Math.max(a, b), -Infinity);
  let sum = 0;
  let squares = 0;
  for (const logarithm of logarithms) {
    const weight = Math.exp(logarithm - highest);
    sum += weight;
    squares += weight * weight;
  }
  return (sum * sum) / squares / logarithms.length;
}

/** From logarithms, in place, the highest weight being 1; nothing when all are alike. */
function plainWeights(logarithms: Float64Array): Float64Array | undefined {
  const highest = logarithms.reduce((a, b) => Math.max(a, b), -Infinity);
  if (logarithms.every((each) => each === highest)) return undefined;
  for (let i = 0; i < logarithms.length; i++) logarithms[i] = Math.exp(logarithms[i] - highest);
  return logarithms;
}

/** The logarithm of the mean of all runs' evidence, with its standard error. */
function evidenceOf(reports: BlockReport[]): { log: number; error: number } {
  const highest = Math.max(...reports.map(({ logEvidence }) => logEvidence));
  if (highest === -Infinity) return { log: -Infinity, error: 0 };
  const each = reports.map(({ logEvidence }) => Math.exp(logEvidence - highest));
  const mean = each.reduce((sum, value) => sum + value, 0) / each.length;
  const variance = each.reduce((sum, value) => sum + (value - mean) ** 2, 0) / Math.max(1, each.length - 1);
  return { log: highest + Math.log(mean), error: Math.sqrt(variance / each.length) / mean };
}
