import type { ParentColumns } from '../expressions/variableColumns';
import type { RandomKey } from '../numeric/random';
import { valuesOf } from '../particles/sampling';
import type { RunAnswer } from './exactRuns';
import { type Origins, varianceFromOrigins } from './givenDraws';
import { fixedAnswers, learnFixed, type ShareError } from './learnFixed';
import type { Parameters, Points } from './parameters';
import { type FilteredRun, replicatesOf } from './particleReplicates';
import { filterParticles, picked, resampled } from './particleSteps';
import { blocksOf, type Calculation, likelihoodsOf, POINT_PARTICLES } from './pointLikelihoods';
import { concatenated, mean, sampledSeries } from './sampledSeries';
import { withCurves } from './series';
import type { StepModel } from './stepModel';
import { drawTrajectories, type Trajectories } from './trajectories';

interface ParticleAnswer extends RunAnswer {
  replicates: number;
  particles: number;
  /** More particles would change nothing. */
  final?: boolean;
  /** By changing node, then step: the standard error against the size of the figure; NaN where nothing was sampled. */
  errors: Float64Array[];
  /** The part of these that more particles leave. */
  lasting: Float64Array[];
}

/** With fewer values than this left of what is fixed for the run, it is learned apart from the particles. */
const FEWEST_VALUES = 50;
/** The filters that then learn it, and the whole runs drawn from each. */
const FILTERS = 96;
const PATHS_OF_FILTER = 12;

/** Particles are kept for every step, in at most so many numbers: a gigabyte. */
const MOST_NUMBERS = 1.2e8;

/** The most particles that a run can keep. */
export function mostParticles({ changing, steps }: StepModel): number {
  const each = changing.reduce((sum, { lag }) => sum + 2 + lag, 2);
  return Math.floor(MOST_NUMBERS / (steps * each));
}

/** A run from particles: several filters side by side, whose differences tell the errors. */
export async function particleRun(
  model: StepModel,
  parameters: Parameters,
  particles: number,
  key: RandomKey,
  calculation: Calculation,
): Promise<ParticleAnswer> {
  const { run, learned: before, isMoved } = calculation;
  if (isMoved && before?.has(key.seed)) return learnedApart(model, parameters, key, calculation);
  const count = particles >= 64_000 ? 8 : 4;
  const most = mostParticles(model);
  const each = Math.max(16, Math.floor(Math.min(most, particles) / count));
  // Filtering, whole runs and their figures.
  run.expect(3 * count * model.steps);
  const replicates = await replicatesOf(model, parameters, { count, each, key }, calculation);
  const filters = replicates.map(({ filter }) => filter);
  if (parameters.uncertain.length && filters.some(({ isLost }) => isLost))
    return learnedApart(model, parameters, key, calculation);
  const trajectories = replicates.map((replicate) => replicate.trajectories);
  const learned = parameters.uncertain.find(({ node }) => !node.states);
  if (learned) {
    const left = trajectories.reduce((sum, { fixed }) => sum + distinct(fixed.get(learned.node.id)!), 0);
    if (left < FEWEST_VALUES) return learnedApart(model, parameters, key, calculation);
  }
  const logs = filters.map(({ logEvidence: [log] }) => log);
  return {
    ...answerOf(model, parameters, filters, trajectories, logOfMean(logs), run),
    final: particles >= most,
  };
}

/**
 * Learns what is fixed for the run from filters of its own, each at one value of it: particles that carry such values
 * along lose all but a few of them over a long table.
 */
async function learnedApart(
  model: StepModel,
  parameters: Parameters,
  key: RandomKey,
  calculation: Calculation,
): Promise<ParticleAnswer> {
  const { run } = calculation;
  const likelihoodOf = likelihoodsOf(model, 'sequential', key, calculation);
  const unlisted = { ...parameters, listed: undefined };
  const posterior = await learnFixed(unlisted, likelihoodOf, key, FILTERS, calculation);
  run.report({ phase: 'smoothing' });
  run.expect(3 * model.steps);
  const blocks = posterior.weights.length;
  const points = blocksOf(posterior.points, blocks);
  const filter = filterParticles(model, points, blocks * POINT_PARTICLES, key, run, { blocks });
  const all = drawTrajectories(model, filter, PATHS_OF_FILTER, key, run);
  const weights = Float64Array.from(
    { length: blocks * PATHS_OF_FILTER },
    (_, i) => posterior.weights[Math.floor(i / PATHS_OF_FILTER)] / PATHS_OF_FILTER,
  );
  const chosen = resampled(weights, 0.5);
  // Neighbours may be copies of one point, so that they belong to different replicates.
  const trajectories = Array.from({ length: 4 }, (_, replicate) =>
    someOf(
      all,
      chosen.filter((__, i) => Math.floor(i / PATHS_OF_FILTER) % 4 === replicate),
    ),
  );
  return { ...answerOf(model, parameters, [filter], trajectories, posterior.logEvidence, run), final: true };
}

function someOf({ count, values, fixed, distinct, worth }: Trajectories, kept: Int32Array): Trajectories {
  return {
    count: kept.length,
    values: values.map((nodes) => nodes.map((columns) => picked(columns, kept))),
    fixed: new Map([...fixed].map(([id, columns]) => [id, picked(columns, kept)])),
    distinct: Math.round((distinct * kept.length) / count),
    worth: worth.map((all) => (all * kept.length) / count),
  };
}

function answerOf(
  model: StepModel,
  parameters: Parameters,
  filters: FilteredRun[],
  replicates: Trajectories[],
  logEvidence: number,
  run: Calculation['run'],
): ParticleAnswer {
  const { changing, steps } = model;
  const particles = filters.reduce((sum, { count }) => sum + count, 0);
  const blocks = filters.reduce((sum, { count, size }) => sum + count / size, 0);
  const curves = withCurves(model);
  const fixedPoints: Points = new Map(
    [...replicates[0].fixed.keys()].map((id) => [
      id,
      together(replicates.map(({ fixed }) => fixed.get(id)!)),
    ]),
  );
  const origins = parameters.originsOf && [parameters.originsOf(fixedPoints)];
  const sampled = changing.map((node, at) => {
    run.stop.check();
    run.report({ phase: `figures of ${node.id}`, step: 0, steps: 0 });
    const groups = Array.from({ length: steps }, (_, step) =>
      replicates.map(({ values }) => valuesOf(values[step][at])),
    );
    const filteredAt = (step: number) => {
      run.done(filters.length / changing.length);
      return {
        values: concatenated(filters.map((filter) => valuesOf(filter.steps[step].values[at]))),
        weights: concatenated(filters.map((filter) => filter.steps[step].weights)).map(
          (weight) => weight / blocks,
        ),
      };
    };
    return sampledSeries(node, groups, curves, { filteredAt, origins });
  });
  const nodes = changing.map(({ id }, at) => [id, sampled[at].series]);
  const errorOfMean = meanErrorsOf(replicates, origins?.[0]);
  const errorOfShare: ShareError = (states, state) =>
    errorOfMean(Float64Array.from(states, (each) => Number(each === state)));
  const fixed = fixedAnswers(model, parameters, fixedPoints, undefined, false, errorOfShare);
  for (const [id, figures] of Object.entries(fixed.parameters)) {
    // The replicates may agree by chance.
    const { particleSamplingError: least } = figures;
    if (least) figures.particleSamplingError = Math.max(least, errorOfMean(valuesOf(fixedPoints.get(id)!)));
  }
  const total = replicates.reduce((sum, { count }) => sum + count, 0);
  const ess = filters.reduce((sum, filter) => sum + filter.ess, 0);
  // The worst of many blocks says little of them all.
  const effective = filters.every(({ count, size }) => count === size) ? ess : particles;
  const warnings = warningsOf(model, replicates, effective);
  if (filters.some(({ isLost }) => isLost))
    warnings.push('No particle came near to what a row of the time table says: the row may be impossible.');
  return {
    members: {
      ...(warnings.length && { warnings }),
      logEvidence,
      ess,
      nodes: { ...Object.fromEntries(nodes), ...fixed.nodes },
      parameters: fixed.parameters,
      diagnostics: {
        particles,
        replicates: replicates.length,
        errorDf: replicates.length - 1,
        trajectories: total,
        distinctTrajectories: replicates.reduce((sum, each) => sum + each.distinct, 0),
        trajectoriesWorth: Array.from({ length: steps }, (_, step) =>
          Math.round(replicates.reduce((sum, { worth }) => sum + worth[step], 0)),
        ),
      },
    },
    paths: changing.map((_, node) =>
      Array.from({ length: steps }, (__, step) =>
        interleaved(replicates, ({ values }) => values[step][node]),
      ),
    ),
    points: new Map(
      [...fixedPoints.keys()].map((id) => [
        id,
        { numbers: interleaved(replicates, ({ fixed: own }) => own.get(id)!) },
      ]),
    ),
    replicates: replicates.length,
    particles,
    errors: sampled.map(({ errors }) => errors),
    lasting: sampled.map(({ lasting }) => lasting),
  };
}

/** What rests on fewer different particles than this rests on little, and its errors are told too small. */
const FEWEST_PARTICLES = 50;

function warningsOf(
  { changing, slices: [{ sampling, changing: own }] }: StepModel,
  replicates: Trajectories[],
  effective: number,
) {
  const warnings = own.flatMap(({ variable, node }) => {
    const { id, observed, states } = changing[node];
    const found = !states && observed.some((value) => !Number.isNaN(value));
    return found && sampling.law(variable).determined
      ? [
          `“${id}” follows from other nodes without noise of its own: its readings count within a small tolerance.`,
        ]
      : [];
  });
  const left = replicates.reduce((sum, { distinct: each }) => sum + each, 0);
  if (left < FEWEST_PARTICLES)
    warnings.push(
      `The figures of the first steps rest on ${left} different particles: ask for more particles.`,
    );
  else if (effective < FEWEST_PARTICLES)
    warnings.push(
      `A row of the time table is so unlikely that the figures there rest on about ${Math.ceil(effective)} particles: ask for more particles.`,
    );
  return warnings;
}

/** One draw of each in turn, so that the first few are a fair sample. */
function interleaved(all: Trajectories[], columnsOf: (each: Trajectories) => ParentColumns): Float64Array {
  const columns = all.map((each) => valuesOf(columnsOf(each)));
  const out = new Float64Array(columns.reduce((sum, { length }) => sum + length, 0));
  for (let i = 0, next = 0; next < out.length; i++) {
    for (const column of columns) if (i < column.length) out[next++] = column[i];
  }
  return out;
}

function together(columns: ParentColumns[]): ParentColumns {
  const numbers = concatenated(columns.map((each) => each.numbers));
  return columns[0].states
    ? { states: concatenated(columns.map(({ states }) => states!)), numbers }
    : { numbers };
}

/** From how far the replicates, one after the other, differ from one another. */
function meanErrorsOf(replicates: Trajectories[], origins?: Origins) {
  const { length } = replicates;
  return (values: Float64Array): number => {
    let from = 0;
    const means = replicates.map(({ count }) => mean(values.subarray(from, (from += count))));
    const middle = mean(means);
    const spread = means.reduce((sum, each) => sum + (each - middle) ** 2, 0);
    const lasting = origins ? varianceFromOrigins(values, origins) : 0;
    return Math.sqrt(spread / (length * (length - 1)) + lasting);
  };
}

function distinct(columns: ParentColumns) {
  return new Set(valuesOf(columns)).size;
}

function logOfMean(logs: number[]) {
  const largest = Math.max(...logs);
  return largest + Math.log(mean(logs.map((log) => Math.exp(log - largest))));
}
