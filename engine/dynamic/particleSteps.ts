import { numbersInside } from '../expressions/stateNumbers';
import type { ParentColumns } from '../expressions/variableColumns';
import { type RandomKey, randomStream } from '../numeric/random';
import { noiseOf } from '../particles/noise';
import { emptyDraws } from '../particles/particlePlan';
import { columnsFor, type Draws, readsPlace, valuesOf } from '../particles/sampling';
import { stepOf } from '../particles/steps';
import { Refusal } from '../work/refusal';
import type { Run } from '../work/taskContext';
import { impossibleRow } from './discreteSteps';
import { withoutValue } from './linearSteps';
import type { Points } from './parameters';
import type { ChangingNode, Slice, StepModel } from './stepModel';

/** Particles step by step, in blocks that know nothing of one another. */
export interface ParticleRun {
  count: number;
  /** Particles of each block. */
  size: number;
  /** By block. */
  logEvidence: Float64Array;
  /** The smallest effective number of particles at any step, of the worst block. */
  ess: number;
  /** At some step no particle came near to what was found: those that could have may be gone since an earlier one. */
  isLost: boolean;
  steps: ParticleStep[];
  /** Nodes fixed for the run, by particle of the last step. */
  fixed: Points;
}

export interface ParticleStep {
  /** By changing node. */
  values: ParentColumns[];
  /** By the slice's copies of earlier values. */
  earlier: ParentColumns[];
  /** What the findings up to this step say of each particle; the sum over a block is 1. */
  weights: Float64Array;
  /** For each particle the one of the step before that it goes on from. */
  from: Int32Array;
  /** By changing node: what it spread before it was found, where some of its values are calculated. */
  spreads: Float64Array;
}

/** So many times the particles are drawn at most for a first step with findings: nothing before it leads them there. */
const FIRST_DRAWS = 16;
/** So many are enough for any start, and fit into the memory. */
const MOST_FIRST = 1_000_000;

/** Purposes of random numbers, beyond those of the nodes' own draws. */
const RESAMPLING = 1001;
const PLACES = 1002;
const FIRST = 1004;

interface FilterOptions {
  /** Each block has its own weights and its own evidence. */
  blocks?: number;
  /** Only the evidence is wanted. */
  evidenceOnly?: boolean;
  /** The values of nodes that were drawn elsewhere, with all that is known of them. */
  known?: (node: number, step: number) => Float64Array | undefined;
  /** Gets what each reading could have been, drawn from the steps before it alone, with the particles' weights. */
  foretell?: (node: number, step: number, values: Float64Array, weights: Float64Array) => void;
}

/**
 * Carries particles from step to step: each step's values are drawn from the step before, weighed by the step's
 * findings, and drawn anew among themselves when few of them carry most of the weight. `points`: the nodes fixed for
 * the run, one value for each particle. In the books: the bootstrap filter (Gordon, Salmond and Smith, 1993).
 */
export function filterParticles(
  model: StepModel,
  points: Points,
  count: number,
  key: RandomKey,
  run: Pick<Run, 'stop' | 'done' | 'report'>,
  { blocks = 1, evidenceOnly = false, known, foretell }: FilterOptions = {},
): ParticleRun {
  const asNumbers = nodesReadAsNumbers(model);
  const size = count / blocks;
  const same = Int32Array.from({ length: count }, (_, i) => i);
  const unseen = foretell ? new Float64Array(model.steps).fill(Number.NaN) : new Float64Array();
  const steps: ParticleStep[] = [];
  const weights = new Float64Array(count).fill(1 / size);
  const logEvidence = new Float64Array(blocks);
  const draws = emptyDraws(count, key, run.stop);
  let before: ParticleStep | undefined;
  let fixed = points;
  let from: Int32Array = same;
  let ess = size;
  let isLost = false;
  let begun = 0;
  const isFound = model.changing.some(({ observed }) => !Number.isNaN(observed[0]));
  const times = Math.min(FIRST_DRAWS, Math.floor(MOST_FIRST / count));
  if (isFound && times > 1 && model.steps > 1 && !known && !foretell) {
    const first = firstParticles(model, points, { count, blocks, times }, key, run);
    logEvidence.set(first.logEvidence);
    ({ ess, isLost, fixed } = first);
    [before] = first.steps;
    if (!evidenceOnly) steps.push(before);
    run.done(1);
    begun = 1;
  }
  for (let step = begun; step < model.steps; step++) {
    run.stop.check();
    const slice = model.sliceAt(step);
    draws.key = { ...key, group: step + 1 };
    draws.columns = [];
    draws.weight.fill(0);
    draws.outside.fill(0);
    let earlier = before ? earlierColumns(model, before, step, from) : [];
    slice.earlier.forEach(({ variable }, i) => {
      draws.columns[variable.index] = earlier[i];
    });
    setKnown(draws, slice, fixed, step);
    if (foretell && model.changing.some(({ observed }) => !Number.isNaN(observed[step]))) {
      for (const each of slice.changing) {
        const node = { ...model.changing[each.node], observed: unseen };
        drawNode(slice, each, node, draws, step, blocks);
        if (asNumbers.has(each.node))
          addNumbers(draws.columns[each.variable.index], each.variable.node, draws.key);
      }
      for (const { variable, node } of slice.changing)
        if (!Number.isNaN(model.changing[node].observed[step]))
          foretell(node, step, valuesOf(draws.columns[variable.index]), weights);
      draws.weight.fill(0);
    }
    const values = new Array<ParentColumns>(model.changing.length);
    const spreads = new Float64Array(model.changing.length);
    const start = randomStream({ ...draws.key, purpose: RESAMPLING }).uniform();
    const parts = known ? [slice.changing] : byFindings(model, slice, step);
    let next: Int32Array | undefined;
    let stepWeights: Float64Array = weights;
    for (const [part, nodes] of parts.entries()) {
      if (next) {
        const chosen = next;
        draws.columns = draws.columns.map((columns) => columns && picked(columns, chosen));
        for (const { variable, node } of parts[0]) values[node] = draws.columns[variable.index];
        earlier = slice.earlier.map(({ variable }) => draws.columns[variable.index]);
        from = chosen.map((particle) => from[particle]);
      }
      if (part) {
        draws.weight.fill(0);
        draws.outside.fill(0);
      }
      for (const each of nodes) {
        const drawn = known?.(each.node, step);
        if (drawn)
          draws.columns[each.variable.index] = {
            ...(model.changing[each.node].states && { states: drawn }),
            numbers: drawn,
          };
        else spreads[each.node] = drawNode(slice, each, model.changing[each.node], draws, step, blocks);
        values[each.node] = draws.columns[each.variable.index];
        if (blocks === 1 && !valuesOf(values[each.node]).some(Number.isFinite))
          throw new Refusal(withoutValue(model.changing[each.node].id, step));
        if (asNumbers.has(each.node)) addNumbers(values[each.node], each.variable.node, draws.key);
      }
      isLost ||= draws.outside.every((distance) => distance > 0);
      const isEnd = step === model.steps - 1 && nodes === parts.at(-1);
      ({ next, stepWeights } = weighed(step, isEnd ? undefined : start));
    }
    const now: ParticleStep = { values, earlier, weights: stepWeights, from, spreads };
    from = next ?? same;
    if (!evidenceOnly) {
      steps.push(now);
      run.report({ step: step + 1 });
    }
    before = now;
    run.done(1);
  }
  return { count, size, logEvidence, ess, isLost, steps, fixed };

  /**
   * Weighs the particles by what was found. Where few of them carry most of the weight, these take the places of others:
   * `start` tells where that begins, and nothing follows without it.
   */
  function weighed(step: number, start?: number): { next?: Int32Array; stepWeights: Float64Array } {
    const stepWeights = evidenceOnly ? weights : weights.slice();
    const next = new Int32Array(same);
    let moved = false;
    for (let block = 0; block < blocks; block++) {
      const own = weights.subarray(block * size, (block + 1) * size);
      const log = weigh(own, draws.weight.subarray(block * size, (block + 1) * size));
      if (log === -Infinity && blocks === 1) throw new Refusal(impossibleRow(step));
      logEvidence[block] += log;
      if (!evidenceOnly) stepWeights.set(own, block * size);
      const effective = effectiveSize(own);
      ess = Math.min(ess, effective);
      if (start === undefined || effective >= size / 2) continue;
      resampled(own, start, size).forEach((particle, i) => {
        next[block * size + i] = block * size + particle;
      });
      own.fill(1 / size);
      moved = true;
    }
    if (!moved) return { stepWeights };
    if (!isSame(fixed)) fixed = new Map([...fixed].map(([id, columns]) => [id, picked(columns, next)]));
    return { next, stepWeights };
  }

  /** Blocks at one value each have nothing to carry along. */
  function isSame(each: Points) {
    return [...each.values()].every((columns) => isSameInBlocks(valuesOf(columns), size));
  }
}

/**
 * The step's nodes on which its findings rest, then the others: these are drawn for the particles that the findings leave,
 * so that copies of one particle go on in different ways.
 */
function byFindings({ changing }: StepModel, slice: Slice, step: number): Slice['changing'][] {
  const needed = new Set<number>();
  for (const { variable, node } of slice.changing.toReversed()) {
    const { observed, shares } = changing[node];
    if (!needed.has(variable.index) && !shares && Number.isNaN(observed[step])) continue;
    for (const index of [variable.index, ...variable.parents]) needed.add(index);
  }
  const isNeeded = ({ variable }: Slice['changing'][number]) => needed.has(variable.index);
  const parts = [slice.changing.filter(isNeeded), slice.changing.filter((each) => !isNeeded(each))];
  return parts.every(({ length }) => length) ? parts : [slice.changing];
}

/** The first step's particles, chosen by their weights from many more. */
function firstParticles(
  model: StepModel,
  points: Points,
  { count, blocks, times }: { count: number; blocks: number; times: number },
  key: RandomKey,
  run: Pick<Run, 'stop' | 'report'>,
): ParticleRun {
  const size = count / blocks;
  const many = Int32Array.from({ length: count * times }, (_, i) => Math.floor(i / times));
  const repeated: Points = new Map([...points].map(([id, columns]) => [id, picked(columns, many)]));
  const quiet = { ...run, done: () => {} };
  const all = filterParticles({ ...model, steps: 1 }, repeated, many.length, key, quiet, { blocks });
  const [{ values, weights, spreads }] = all.steps;
  const start = randomStream({ ...key, purpose: FIRST }).uniform();
  const chosen = new Int32Array(count);
  for (let block = 0; block < blocks; block++) {
    const own = block * size * times;
    resampled(weights.subarray(own, own + size * times), start, size).forEach((particle, i) => {
      chosen[block * size + i] = own + particle;
    });
  }
  const step: ParticleStep = {
    values: values.map((columns) => picked(columns, chosen)),
    earlier: [],
    weights: new Float64Array(count).fill(1 / size),
    from: Int32Array.from({ length: count }, (_, i) => i),
    spreads,
  };
  const fixed: Points = new Map([...all.fixed].map(([id, columns]) => [id, picked(columns, chosen)]));
  return { ...all, count, size, ess: Math.min(size, all.ess), steps: [step], fixed };
}

/** Whether all particles of each block have the same value. */
export function isSameInBlocks(values: Float64Array, size: number): boolean {
  for (let i = 1; i < values.length; i++) if (i % size && values[i] !== values[i - 1]) return false;
  return true;
}

function effectiveSize(weights: Float64Array) {
  let squares = 0;
  for (let i = 0; i < weights.length; i++) squares += weights[i] * weights[i];
  return 1 / squares;
}

/** Draws one node, or takes what was found and weighs the particles by it. Gives its spread before, as far as that counts. */
function drawNode(
  { sampling }: Slice,
  { variable }: Slice['changing'][number],
  { observed, shares, states, whole }: ChangingNode,
  draws: Draws,
  step: number,
  blocks: number,
) {
  const columns = columnsFor(sampling.group, variable, new Float64Array(draws.count));
  draws.columns[variable.index] = columns;
  const value = Number.isNaN(observed[step]) ? undefined : observed[step];
  const likelihood = shares?.[step].map((share, state, all) =>
    value === undefined || value === state ? share * all.length : 0,
  );
  let spread = 0;
  const { determined, partlyDetermined } = sampling.law(variable);
  if (value !== undefined && !states && (determined || partlyDetermined)) {
    const free = stepOf(sampling, variable);
    free.run(draws, noiseOf(free, draws.count, draws.key));
    spread = deviation(valuesOf(columns));
  }
  const drawn = stepOf(sampling, variable, {
    known: likelihood ? { weights: likelihood } : { value },
    spread,
  });
  const before = draws.outside.slice();
  drawn.run(draws, noiseOf(drawn, draws.count, draws.key));
  if (value !== undefined && whole && determined) weighMisses(draws, before, spread, blocks);
  return spread;
}

/** Particles that give a whole number found tell enough of it if each block has so many, on average. */
const ENOUGH = 10;
/** The others are near to it up to so many tolerances. */
const NEAR = 10;

/**
 * A whole number found rules out all others, unless hardly a particle gives it: then those near to it count too, by their part
 * of all that is near, so that the evidence stays the same.
 */
function weighMisses({ weight, outside }: Draws, before: Float64Array, spread: number, blocks: number) {
  const missed = outside.map((distance, i) => distance - before[i]);
  const met = missed.reduce((sum, distance) => sum + Number(distance === 0), 0);
  const isEnough = met >= ENOUGH * blocks;
  const near = Math.log(1 + Math.max(spread / 20, 0.5) * Math.sqrt(2 * Math.PI));
  for (let i = 0; i < missed.length; i++) {
    if (!isEnough) weight[i] -= missed[i] / 2 + near;
    else if (missed[i] > 0) weight[i] = -Infinity;
    if (missed[i] <= NEAR ** 2) outside[i] = before[i];
  }
}

/** Copies of earlier values for each particle: the newest from the step before, the others from its own copies. */
function earlierColumns(
  model: StepModel,
  before: ParticleStep,
  step: number,
  from: Int32Array,
): ParentColumns[] {
  return model
    .sliceAt(step)
    .earlier.map(({ node, lag }) =>
      picked(lag === 1 ? before.values[node] : before.earlier[copyAt(model, step - 1, node, lag - 1)], from),
    );
}

/** The place of a node's copy among those of a step. */
export function copyAt(model: StepModel, step: number, node: number, lag: number): number {
  return model.sliceAt(step).earlier.findIndex((copy) => copy.node === node && copy.lag === lag);
}

/** Fills in what is given at the step and what is fixed for the run. */
export function setKnown(
  { columns, count }: Pick<Draws, 'columns' | 'count'>,
  slice: Slice,
  fixed: Points,
  step: number,
) {
  for (const { variable, values, names } of slice.given) {
    if (names) {
      columns[variable.index] = fixed.get(names[step])!;
      continue;
    }
    const column = new Float64Array(count).fill(values[step]);
    columns[variable.index] = variable.node.states
      ? { states: column, numbers: column }
      : { numbers: column };
    addNumbers(columns[variable.index], variable.node);
  }
  for (const { index, node } of slice.fixed) columns[index] = fixed.get(node.id)!;
}

/** Nodes whose states are ranges, of which some formula reads a number. */
function nodesReadAsNumbers({ slices }: StepModel): Set<number> {
  return new Set(
    slices.flatMap(({ sampling: { group }, changing, earlier }) =>
      [...changing, ...earlier].filter(({ variable }) => readsPlace(group, variable)).map(({ node }) => node),
    ),
  );
}

/** Gives a column of states that stand for ranges the numbers that formulas read; without a key their middles. */
function addNumbers(columns: ParentColumns, node: Parameters<typeof numbersInside>[3], key?: RandomKey) {
  const { states, numbers } = columns;
  if (!states || !node.states?.lower || numbers !== states) return;
  const places = new Float64Array(states.length).fill(0.5);
  if (key) randomStream({ ...key, purpose: PLACES }).fillUniform(places);
  columns.numbers = places;
  numbersInside(places, states, places, node, states.length);
}

export function picked(columns: ParentColumns, from: Int32Array): ParentColumns {
  const pick = (column: Float64Array) => {
    const out = new Float64Array(from.length);
    for (let i = 0; i < out.length; i++) out[i] = column[from[i]];
    return out;
  };
  const numbers = pick(columns.numbers);
  if (!columns.states) return { numbers };
  return { states: columns.states === columns.numbers ? numbers : pick(columns.states), numbers };
}

/** Multiplies the weights by the new likelihoods and divides by their sum, whose logarithm it gives. */
function weigh(weights: Float64Array, logs: Float64Array): number {
  let largest = -Infinity;
  for (const log of logs) if (log > largest) largest = log;
  let sum = 0;
  for (let i = 0; largest > -Infinity && i < weights.length; i++) {
    // A particle without a value cannot go on.
    sum += weights[i] *= Number.isNaN(logs[i]) ? 0 : Math.exp(logs[i] - largest);
  }
  if (!(sum > 0)) {
    weights.fill(1 / weights.length);
    return -Infinity;
  }
  for (let i = 0; i < weights.length; i++) weights[i] /= sum;
  return Math.log(sum) + largest;
}

/** Particles in proportion to their weights, evenly spaced. */
export function resampled(weights: Float64Array, start: number, count = weights.length): Int32Array {
  const from = new Int32Array(count);
  let reached = weights[0];
  for (let i = 0, source = 0; i < count; i++) {
    while (reached < (i + start) / count && source < weights.length - 1) reached += weights[++source];
    from[i] = source;
  }
  return from;
}

function deviation(values: Float64Array): number {
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  return Math.sqrt(values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length);
}
