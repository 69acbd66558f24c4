/*
 * Answers a run by solving its changing nodes given the fixed ones, with a discrete solver or a
 * linear filter. Where fixed nodes are uncertain, learnFixed turns their posterior into weighted
 * points; eachPoint then solves the run once per weighty point and shares out the paths, and the
 * figures are mixed by weight. The paths gathered on the way are shuffled together by mixedPaths,
 * which also keeps track of the point behind each. Discrete runs of class B skip the points, as
 * one solve covers everything.
 */
import { entryOf } from '../../common/document/entryOf';
import type { DbnNodeSeries, DbnResult } from '../../common/document/resultTypes';
import { lawOf } from '../../common/laws/lawTable';
import type { ParentColumns } from '../expressions/variableColumns';
import { type RandomKey, randomStream } from '../numeric/random';
import { valuesOf } from '../particles/sampling';
import { Refusal } from '../work/refusal';
import type { Run } from '../work/taskContext';
import type { StepClass } from './classify';
import { type DiscreteAnswer, discreteSolver } from './discreteSteps';
import type { Origins } from './givenDraws';
import {
  type FixedPosterior,
  fixedAnswers,
  IMPOSSIBLE,
  learnFixed,
  pointErrors,
  type ShareError,
  weightyPoints,
} from './learnFixed';
import { type LinearAnswer, type LinearSeries, linearSteps, type NormalSeries } from './linearSteps';
import { mixtureBands, mixtureFigures } from './mixtureFigures';
import type { Parameters, Points } from './parameters';
import { resampled } from './particleSteps';
import { type Calculation, likelihoodsOf, pointsAt } from './pointLikelihoods';
import { figureColumns, fixedStateSeries, type Paths, stateSeries, withCurves } from './series';
import type { StepModel } from './stepModel';

/** The members of an answer that come from the mathematics, and draws of the whole run. */
export interface RunAnswer {
  members: Partial<DbnResult>;
  /** As many as were asked for, in random order. */
  paths: Paths;
  /** The nodes fixed for the run, by path. */
  points: Points;
}

/** How many whole runs are drawn, and how many points stand for a posterior that cannot be listed. */
interface ExactCounts {
  /**
   * Zero draws no paths, though the figures are still calculated.
   */
  pathCount: number;
  pointCount?: number;
}

interface ExactAnswer extends RunAnswer {
  /** How many points stand for the posterior of what is fixed for the run, where it was sampled. */
  parameterDraws?: number;
  /** Which of these points each path belongs to; absent where they are all that is possible. */
  origins?: Origins;
}

/**
 * Purpose that keeps the streams for drawing paths apart from others of the same key; the next
 * number, PATHS + 1, belongs to the shuffle.
 */
const PATHS = 1004;
const CHI_SQUARED = lawOf('ChiSquared')!;

/** A run whose changing nodes have states. */
export async function discreteRun(
  model: StepModel,
  parameters: Parameters,
  kind: StepClass,
  { pathCount, pointCount }: ExactCounts,
  key: RandomKey,
  calculation: Calculation,
): Promise<ExactAnswer> {
  const { run } = calculation;
  const { changing, steps } = model;
  // One solve suffices here: the solver gets only the known nodes as given and works out the
  // shares of other fixed nodes itself.
  if (kind.class === 'B') {
    run.expect(2 * steps);
    const solution = discreteSolver(model, new Set(parameters.known.keys())).solve(parameters.known, run);
    // Nothing counts as uncertain and a single point with weight 1 is enough, since the shares
    // that the solver found are put in below.
    const fixed = fixedAnswers(
      model,
      { ...parameters, uncertain: [] },
      parameters.at(zeros(parameters), 1),
      undefined,
      true,
    );
    for (const [id, shares] of solution.fixed) {
      if (!entryOf(fixed.nodes, id)) continue;
      fixed.nodes[id] = { ...fixedStateSeries(fixed.nodes[id].states!, shares, steps), exact: true };
    }
    const nodes = changing.map((node, i) => [
      node.id,
      { ...stateSeries(node, solution.smoothed[i], solution.filtered[i]), exact: true },
    ]);
    const drawn = solution.draw(pathCount, randomStream({ ...key, purpose: PATHS }));
    // The new array holds zeros, so each path refers to the one point at place 0. States drawn by
    // the solver come later in the map and win over these.
    const certain = pointsAt(parameters.at(zeros(parameters), 1), new Int32Array(pathCount));
    const states = [...drawn.fixed].map(([id, column]): [string, ParentColumns] => {
      const positions = Float64Array.from(column);
      return [id, { states: positions, numbers: positions }];
    });
    return {
      members: {
        logEvidence: solution.logEvidence,
        nodes: { ...Object.fromEntries(nodes), ...fixed.nodes },
        parameters: fixed.parameters,
      },
      paths: drawn.paths,
      points: new Map([...certain, ...states]),
    };
  }

  const fixedIds = model.slices[0].fixed.map(({ node }) => node.id);
  // All fixed nodes are given here, unlike in class B, so one solver serves each point with other
  // values.
  const solver = discreteSolver(model, new Set(fixedIds));
  const valuesAt = (points: Points, i: number) =>
    new Map(fixedIds.map((id) => [id, valuesOf(points.get(id)!)[i]]));
  const posterior = await learnFixed(
    parameters,
    likelihoodsOf(model, kind.route, key, calculation),
    key,
    pointCount,
    calculation,
  );
  const mixed = changing.map(({ states }) =>
    Array.from({ length: steps }, () => ({
      smoothed: new Float64Array(states!.labels.length),
      filtered: new Float64Array(states!.labels.length),
    })),
  );
  const collected: PointPaths[] = [];
  // The same list that eachPoint walks through: errorOf takes one figure per used point, so the
  // shares pushed below must keep this order.
  const used = weightyPoints(posterior);
  const errorOf = pointErrors(posterior, parameters, used);
  // The share of a state is an average of ones and zeros: a column 2, 0, 2 asked for state 2
  // becomes 1, 0, 1.
  const errorOfShare: ShareError | undefined =
    errorOf && ((states, state) => errorOf(used.map(({ point }) => Number(states[point] === state))));
  const shares: ArrayLike<number>[][][] = [];
  eachPoint(posterior, pathCount, run, ({ point, weight, paths }) => {
    const solution: DiscreteAnswer = solver.solve(valuesAt(posterior.points, point), run);
    if (errorOf) shares.push(solution.smoothed);
    mixed.forEach((series, node) => {
      series.forEach(({ smoothed, filtered }, step) => {
        for (let state = 0; state < smoothed.length; state++) {
          // Starts from zero and adds up over the points: weights 0.25 and 0.75 with probabilities
          // 0.2 and 0.6 give 0.05 + 0.45 = 0.5.
          smoothed[state] += weight * solution.smoothed[node][step][state];
          filtered[state] += weight * solution.filtered[node][step][state];
        }
      });
    });
    // A point can matter for the figures and still get no path. The point in the key gives each
    // its own stream.
    if (paths)
      collected.push({
        point,
        count: paths,
        ...solution.draw(paths, randomStream({ ...key, purpose: PATHS, node: point })),
      });
  });
  const fixed = fixedAnswers(model, parameters, posterior.points, posterior.weights, false, errorOfShare);
  const nodes = changing.map((node, i) => [
    node.id,
    {
      ...stateSeries(
        node,
        mixed[i].map((each) => each.smoothed),
        mixed[i].map((each) => each.filtered),
      ),
      ...(errorOf && {
        probabilitiesSe: mixed[i].map(({ smoothed }, step) =>
          Array.from(smoothed, (_, state) => errorOf(shares.map((each) => each[i][step][state]))),
        ),
      }),
      exact: false,
    },
  ]);
  return {
    members: {
      logEvidence: posterior.logEvidence,
      nodes: { ...Object.fromEntries(nodes), ...fixed.nodes },
      parameters: fixed.parameters,
      diagnostics: { parameterDraws: posterior.weights.length },
    },
    parameterDraws: posterior.weights.length,
    ...mixedPaths(collected, posterior, model, key),
  };
}

/** A run whose steps are linear with normal noise. */
export async function linearRun(
  model: StepModel,
  parameters: Parameters,
  kind: StepClass,
  { pathCount, pointCount }: ExactCounts,
  key: RandomKey,
  calculation: Calculation,
): Promise<ExactAnswer> {
  const { run } = calculation;
  const { changing, steps } = model;
  const posterior = await learnFixed(
    parameters,
    likelihoodsOf(model, kind.route, key, calculation),
    key,
    pointCount,
    calculation,
  );
  // Built once for all points; solve then picks one of them by its place in the posterior.
  const filter = linearSteps(model, posterior.points, posterior.weights.length);
  const answers: { weight: number; answer: LinearAnswer }[] = [];
  const collected: PointPaths[] = [];
  eachPoint(posterior, pathCount, run, ({ point, weight, paths }) => {
    const answer = filter.solve(
      point,
      paths,
      randomStream({ ...key, purpose: PATHS, node: point }),
      run.stop,
    );
    if (paths) collected.push({ point, count: paths, paths: answer.draws });
    // Only the figures are needed from here on; the draws are held in collected.
    answers.push({ weight, answer: { ...answer, draws: [] } });
  });
  // What has no value at a step is told as the run comes there.
  if (posterior.logEvidence === -Infinity) throw new Refusal(IMPOSSIBLE);
  const exact = kind.exact === 'exact';
  const laws = exact ? (kind.route === 'kalman' ? 'normal' : 'mixture') : undefined;
  const weights = answers.map(({ weight }) => weight);
  const curves = withCurves(model);
  const used = weightyPoints(posterior);
  const errorOf = pointErrors(posterior, parameters, used);
  const errorOfShare: ShareError | undefined =
    errorOf && ((states, state) => errorOf(used.map(({ point }) => Number(states[point] === state))));
  const nodes = changing.map(({ id, observed }, node): [string, DbnNodeSeries] => {
    const all = answers.map(({ answer }) => answer.nodes[node]);
    const meanAt = (step: number) => all.map(({ smoothed }) => smoothed.mean[step]);
    // For each step one normal per point, with the same weights at every step. Answers and weights
    // share the order of the used points, which errorOf relies on too.
    const mixtures = (kindOf: (series: LinearSeries) => NormalSeries) =>
      Array.from({ length: steps }, (_, step) => ({
        means: all.map((each) => kindOf(each).mean[step]),
        variances: all.map((each) => kindOf(each).variance[step]),
        weights,
      }));
    const smoothed = mixtures((series) => series.smoothed).map((each) =>
      mixtureFigures(each, { curves, exact: laws }),
    );
    const filtered = mixtures((series) => series.filtered).map((each) =>
      mixtureFigures(each, { curves, exact: laws }),
    );
    // NaN marks a step without a reading; one reading anywhere is enough to tell the signal and
    // the forecasts.
    const isFound = observed.some((value) => !Number.isNaN(value));
    const signalOf = (kindOf: (series: LinearSeries) => NormalSeries) => ({
      bands: mixtures(kindOf).map(mixtureBands),
      exact,
    });
    return [
      id,
      {
        ...figureColumns(smoothed),
        filtered: figureColumns(filtered) as unknown as number[][],
        ...(isFound && {
          observed: Array.from(observed, (value) => (Number.isNaN(value) ? null : value)),
          smoothedSignal: signalOf(({ signal }) => signal),
          oneStepAhead: signalOf(({ predicted }) => predicted),
        }),
        ...noiseChecks(all, weights, observed, exact),
        ...(errorOf && { mcSe: Array.from({ length: steps }, (_, step) => errorOf(meanAt(step))) }),
        exact,
      },
    ];
  });
  const fixed = fixedAnswers(model, parameters, posterior.points, posterior.weights, exact, errorOfShare);
  return {
    members: {
      logEvidence: posterior.logEvidence,
      nodes: { ...Object.fromEntries(nodes), ...fixed.nodes },
      parameters: fixed.parameters,
      ...surpriseOf(answers, exact),
      ...(kind.exactGiven && { diagnostics: { parameterDraws: posterior.weights.length } }),
    },
    ...(kind.exactGiven && { parameterDraws: posterior.weights.length }),
    ...mixedPaths(collected, posterior, model, key),
  };
}

/**
 * A single point at zero in each dimension: two dimensions give two columns of length 1.
 */
function zeros({ dimensions }: Parameters) {
  return Array.from({ length: dimensions }, () => new Float64Array(1));
}

/** Calls `work` for each point that matters, with its share of the paths. */
function eachPoint(
  posterior: FixedPosterior,
  pathCount: number,
  run: Run,
  work: (each: { point: number; weight: number; paths: number }) => void,
) {
  const points = weightyPoints(posterior);
  // Paths are dealt out by weight. Without paths there is nothing to resample, and the counts
  // below stay zero.
  const chosen = pathCount
    ? resampled(
        Float64Array.from(points, ({ weight }) => weight),
        0.5,
        pathCount,
      )
    : [];
  const paths = new Int32Array(points.length);
  // Places drawn as 0, 0, 2 among three points give the counts 2, 0, 1.
  for (const place of chosen) paths[place]++;
  run.expect(points.length);
  run.report({ phase: 'smoothing' });
  // The place counts within the weighty points, while the point in each is its place in the whole
  // posterior.
  points.forEach((each, place) => {
    work({ ...each, paths: paths[place] });
    run.done(1);
  });
}

/**
 * Draws made at one point. The paths hold count values for each node and step, and mixedPaths
 * relies on that when it lays them end to end.
 */
interface PointPaths {
  point: number;
  count: number;
  paths: Paths;
}

/** The draws of all points as one list, in random order: whoever reads the first few reads a fair sample. */
function mixedPaths(
  collected: PointPaths[],
  { points, weights, complete }: FixedPosterior,
  { changing, steps }: StepModel,
  key: RandomKey,
): Pick<ExactAnswer, 'paths' | 'points' | 'origins'> {
  const count = collected.reduce((sum, each) => sum + each.count, 0);
  const source = randomStream({ ...key, purpose: PATHS + 1 });
  const order = Int32Array.from({ length: count }, (_, i) => i);
  // Shuffles backwards: each place swaps with one at or before it, itself included, which makes
  // all orders equally likely.
  for (let i = count - 1; i > 0; i--) {
    const j = Math.floor(source.uniform() * (i + 1));
    [order[i], order[j]] = [order[j], order[i]];
  }
  // One order serves all columns, so a path keeps its place across nodes, steps and lineage. With
  // order 2, 0, 1, values a, b from one point and c from the next become b, c, a.
  const mixed = (valuesOfPaths: (each: PointPaths) => ArrayLike<number>) => {
    const all = new Float64Array(count);
    let next = 0;
    for (const each of collected) {
      const own = valuesOfPaths(each);
      for (let i = 0; i < own.length; i++) all[order[next++]] = own[i];
    }
    return all;
  };
  // The point behind each path, in the same shuffled order, so that pointsAt gives a path the
  // fixed values it was drawn with.
  const lineage = Int32Array.from(mixed((each) => new Float64Array(each.count).fill(each.point)));
  return {
    paths: changing.map((_, node) =>
      Array.from({ length: steps }, (__, step) => mixed(({ paths }) => paths[node][step])),
    ),
    points: pointsAt(points, lineage),
    ...(!complete && { origins: { of: lineage, copies: new Int32Array(weights.length).fill(1) } }),
  };
}

/** The noise that entered the node at each step, in units of how far such estimates spread when the model is right. */
function noiseChecks(
  all: LinearSeries[],
  weights: number[],
  observed: Float64Array,
  exact: boolean,
): Partial<DbnNodeSeries> {
  const isFound = observed.some((value) => !Number.isNaN(value));
  const average = (values: (series: LinearSeries) => number) =>
    all.reduce((sum, series, i) => sum + weights[i] * values(series), 0);
  // Where a node has readings, a step without one tells nothing and stays null; a node without
  // readings is estimated at all steps.
  const estimates = Array.from(observed, (value, step) => {
    if (isFound && Number.isNaN(value)) return { mean: null, sd: null, standardised: null };
    const mean = average(({ noise }) => noise.mean[step]);
    const sd = Math.sqrt(average(({ noise }) => noise.variance[step]));
    // A spread that is only rounding error would give huge ratios. Mean 2 needs an sd above 2e-9:
    // 0.5 gives 4, while 1e-10 gives null.
    const known = sd > 1e-9 * (Math.abs(mean) + 1e-300) && sd > 0;
    return { mean, sd, standardised: known ? mean / sd : null };
  });
  // A node with no usable spread at any step gets no check at all, rather than lists of nulls.
  if (estimates.every(({ standardised }) => standardised === null)) return {};
  const check = {
    standardised: estimates.map(({ standardised }) => standardised),
    mean: estimates.map(({ mean }) => mean),
    sd: estimates.map(({ sd }) => sd),
    exact,
  };
  return isFound ? { observationResidual: check } : { stateDisturbance: check };
}

/** How surprising each step's findings are together, with the range that holds 95 % of such figures. */
function surpriseOf(answers: { weight: number; answer: LinearAnswer }[], exact: boolean): Partial<DbnResult> {
  // How many findings each step has is taken from the first point and used for all, so at least
  // one answer must be there.
  const [{ answer }] = answers;
  if (!answer.found.some(Boolean)) return {};
  const dof = Array.from(answer.found);
  // A step with no findings has no law to compare with, so it gets null. With one finding the
  // range runs from about 0.001 to 5.02.
  const bound = (share: number) =>
    dof.map((count) => (count ? CHI_SQUARED.quantile(share, count, 0, 0, 0) : null));
  // Averages over the points by weight: 2 and 6 with weights 0.75 and 0.25 give 3.
  const value = dof.map((count, step) =>
    count ? answers.reduce((sum, each) => sum + each.weight * each.answer.surprise[step], 0) : null,
  );
  return { nis: { value, dof, lower: bound(0.025), upper: bound(0.975), exact } };
}
