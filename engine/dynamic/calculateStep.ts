/*
 * Calculates a dynamic network by splitting its plan into routes, running each by exact sums or by
 * particles, and putting the answers together as one result. stepAnswer makes one such
 * calculation; the exported function makes it once, then hands withInputErrors a way to repeat it
 * for moved plans. Exact and sampled runs give the same shape of answer, so that separate parts
 * can be merged without asking how each was found. Forecasts and laws of paths are read from the
 * merged answer at the end.
 */
import type { CalculationMode } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import type { DbnResult } from '../../common/document/resultTypes';
import type { DbnPrecisionRequest, DbnStepPlan } from '../../common/routes/dynamicTypes';
import { intervalFactor } from '../results/errors';
import { highShare } from '../results/precision';
import { discreteRun, linearRun, type RunAnswer } from './exactRuns';
import { follow, GROUPS, workOfFollowing } from './followers';
import { declinedHandover, type HandoverNetworks } from './handover';
import { withInputErrors } from './inputErrors';
import { jointOfRun } from './jointOfRun';
import { POSTERIOR_POINTS } from './learnFixed';
import { mostParticles, particleRun } from './particleRun';
import { type LawRequest, lawsOfPaths } from './passedLaws';
import type { Calculation } from './pointLikelihoods';
import { stepRoutes } from './separateParts';
import type { Paths } from './series';
import type { StepModel } from './stepModel';
import type { StepRoute } from './stepRoute';

/** What a caller may ask of a run. */
export interface StepOptions extends LawRequest {
  /**
   * mustMeet names nodes whose own errors must also come within the target, at the given steps
   * counted from 1, or at the last step if none are given. sampledRun looks at it, exactRun does
   * not.
   */
  precision?: DbnPrecisionRequest & { mustMeet?: { node: string; steps?: number[] }[] };
  particles?: number;
  seed?: number;
  /** Ordinary networks that read the network and have findings of their own. */
  downstream?: HandoverNetworks;
}

/**
 * Also the first count of a sampled run that has a precision to meet but no start.
 */
const PARTICLES = 1000;
const PATH_DRAWS = 1000;
/** Each takes a pass over the table, so that there are fewer. */
const POINTS_PER_PARTICLE = 0.4;
/** More points of a posterior take too long. */
const MOST_POINTS = 4000;
/** The engine's usual seed. */
export const SEED = 7;

/** Calculates a dynamic network over all its steps. */
export async function calculateStep(
  plan: DbnStepPlan,
  options: StepOptions,
  mode: CalculationMode | undefined,
  calculation: Calculation,
): Promise<DbnResult> {
  // A new map for each call, so that nothing learned for another plan is taken over. The first
  // answer and the moved ones share this one object, and its size is read only after the first
  // answer has been awaited.
  const learned: Calculation['learned'] = new Map();
  const answer = await stepAnswer(plan, options, mode, { ...calculation, learned });
  const moving = { ...calculation, learned, isMoved: true };
  const calculate = (moved: DbnStepPlan, few: StepOptions) => stepAnswer(moved, few, mode, moving);
  return withInputErrors(plan, answer, options, calculate, learned.size > 0);
}

async function stepAnswer(
  plan: DbnStepPlan,
  options: StepOptions,
  mode: CalculationMode | undefined,
  calculation: Calculation,
): Promise<DbnResult> {
  const started = performance.now();
  // kind tells of the whole network, while each part has a kind of its own. A part that an exact
  // route takes is thus still exact beside one that needs particles.
  const { model, kind, parts } = stepRoutes(plan, mode);
  const asked = options.endLaws?.length || options.paths?.length || options.stepLaws?.length;
  // A fraction is rounded down, but a law that was asked for gets at least one draw: 250.7 gives
  // 250 and 0.5 gives 1. Without such a request there are 0 draws, and firstDraws then empties the
  // paths of the sampled parts too.
  const wanted = Math.min(options.pathDraws ?? PATH_DRAWS, mostParticles(model));
  const draws = asked ? Math.max(1, Math.floor(wanted)) : 0;
  const answers: RouteAnswer[] = [];
  for (const [place, route] of parts.entries()) {
    const run = route.kind.class === 'E' ? sampledRun : exactRun;
    // Parts that have nothing to do with one another have random numbers of their own.
    const seed = (options.seed ?? SEED) + 1_000_003 * place;
    // The parts run one after another, so that answers[i] belongs to parts[i]; joined relies on
    // that.
    answers.push(await run(route, { ...options, seed }, draws, calculation));
  }
  const { members, paths, points, precision, width } = joined(model, parts, answers);
  // A width of 0.01234 reads ±1.2%. Number turns the exponent form of toPrecision back into plain
  // digits, so that 1.234 reads ±120% and not ±1.2e+2%.
  const exact =
    width === undefined || kind.class === 'E'
      ? kind.exact
      : `${kind.exact}; sampled figures to ±${Number((100 * width).toPrecision(2))}% (90%)`;
  const { nodes = {}, diagnostics } = members;
  const forecasts = forecastsOf(model, nodes);
  // Asked of a single route only; with several parts the result has no jointLaw.
  const jointLaw = parts.length === 1 ? jointOfRun(parts[0], options, calculation.run.stop) : undefined;
  const elapsedMs = performance.now() - started;
  return {
    ...kind,
    exact,
    ...(mode && { calculationMode: mode }),
    steps: model.steps,
    ...members,
    ...(Object.keys(forecasts).length && { forecasts }),
    ...lawsOfPaths(model, { paths: firstDraws(paths, draws), points }, options),
    ...(jointLaw && { jointLaw }),
    ...(options.downstream && { downstream: declinedHandover(options.downstream) }),
    diagnostics: { ...diagnostics, ...(precision && { precision: { ...precision, elapsedMs } }) },
  };
}

/**
 * What exactRun and sampledRun both give, so that joined need not know which of them ran.
 */
interface RouteAnswer extends RunAnswer {
  precision?: { precision: string; relCi: number } & Record<string, unknown>;
  /** Nine in ten of the sampled figures are as near as this share of their size. */
  width?: number;
}

/** The answers of separate parts as one. */
function joined(model: StepModel, parts: StepRoute[], answers: RouteAnswer[]): RouteAnswer {
  // A single part keeps its answer as it is, with its paths at full length.
  if (answers.length === 1) return answers[0];
  const all = answers.map(({ members }) => members);
  // NaN stands for a step without a finding, so a part counts once any of its nodes has a number
  // observed.
  const found = parts.filter((part) =>
    part.model.changing.some(({ observed }) => !observed.every(Number.isNaN)),
  );
  // Later parts win where keys are the same. Node ids differ between parts, but a diagnostic that
  // several parts give keeps the value of the last one.
  const together = <T extends object>(of: (members: RunAnswer['members']) => T | undefined) =>
    Object.assign({}, ...all.map(of)) as T;
  const warnings = all.flatMap((members) => members.warnings ?? []);
  const precisions = answers.flatMap(({ precision }) => precision ?? []);
  const widths = answers.flatMap(({ width }) => width ?? []);
  // Each part numbers its nodes from 0, so the paths are gathered by id and then put in the order
  // of the whole model.
  const columns = new Map(
    parts.flatMap((part, i) =>
      part.model.changing.map(({ id }, node) => [id, answers[i].paths[node]] as const),
    ),
  );
  // Log evidences add up because the parts have nothing to do with one another. Paths are cut to
  // the shortest part, so that each draw has a value for every node; this needs at least one
  // changing node and one step in each part. For the precision the worst part speaks: those not
  // reached sort before those met, and then the largest relCi comes first. A part met at 0.04 and
  // one not reached at 0.06 give the latter.
  return {
    members: {
      ...together((members) => members),
      nodes: together(({ nodes }) => nodes),
      parameters: together(({ parameters }) => parameters),
      diagnostics: together((members) => members.diagnostics),
      logEvidence: all.reduce((sum, { logEvidence = 0 }) => sum + logEvidence, 0),
      ...(warnings.length && { warnings }),
      // It tells of all findings of a step.
      nis: found.length === 1 ? together(({ nis }) => nis) : undefined,
    },
    paths: firstDraws(
      model.changing.map(({ id }) => columns.get(id)!),
      Math.min(...answers.map(({ paths }) => paths[0][0].length)),
    ),
    points: new Map(answers.flatMap(({ points }) => [...points])),
    precision: precisions.sort(
      (a, b) => Number(a.precision === 'met') - Number(b.precision === 'met') || b.relCi - a.relCi,
    )[0],
    ...(widths.length && { width: Math.max(...widths) }),
  };
}

/** An exact route, and draws for the nodes that only follow from those it takes. */
async function exactRun(
  { model, kind, parameters, core = { model, kind, parameters } }: StepRoute,
  { precision, particles = PARTICLES, seed = SEED }: StepOptions,
  draws: number,
  calculation: Calculation,
): Promise<RouteAnswer> {
  const key = { seed };
  // Where the route names no core, core holds this same model object, so comparing the objects
  // tells whether any nodes are left to follow.
  const followed = core.model !== model;
  // So many draws bring the error of a mean below the target.
  const wanted = precision ? Math.ceil((1.645 / precision.target) ** 2) : particles;
  const most = Math.min(mostParticles(model), precision?.maxParticles ?? particles);
  const points = precision ? wanted : particles * POINTS_PER_PARTICLE;
  // A target of 0.05 wants (1.645 / 0.05)², rounded up to 1083 draws. A target of 0.01 wants
  // 27061, but the points stop at 4000 at the latest. Where nodes follow, the draws are never
  // fewer than GROUPS, whose spread gives their errors, nor fewer than the laws of paths need.
  const counts = {
    pathCount: followed ? Math.max(draws, GROUPS, Math.min(wanted, most)) : draws,
    pointCount: Math.floor(Math.min(Math.max(points, POSTERIOR_POINTS), mostParticles(model), MOST_POINTS)),
  };
  if (followed) calculation.run.expect(workOfFollowing(model));
  // Both Kalman routes go to linearRun.
  const calculate = kind.route === 'forward-backward' ? discreteRun : linearRun;
  const answer = await calculate(core.model, core.parameters, core.kind, counts, key, calculation);
  const { members, parameterDraws } = answer;
  // Without draws of parameters nothing was sampled here, so the width is 0. With 4000 draws it is
  // 1.645 / √4000, about 0.026, which does not reach a target of 0.01.
  const pointWidth = parameterDraws ? 1.645 / Math.sqrt(parameterDraws) : 0;
  const reachedBy = (relCi: number) =>
    precision && {
      precision: relCi <= precision.target ? 'met' : 'not reached',
      relCi,
      target: precision.target,
      particles: followed ? counts.pathCount : parameterDraws,
    };
  // No width is given here, so the result's text names no sampled figures.
  if (!followed) return { ...answer, precision: reachedBy(pointWidth) };

  // Either origin may be absent, and follow gets only those that are there.
  const origins = [core.parameters.originsOf?.(answer.points), answer.origins].filter((each) => !!each);
  const { nodes, errors, paths } = follow(model, core.model, { ...answer, origins }, key, calculation.run);
  const width = intervalFactor(GROUPS) * highShare(knownErrors(errors), 0.9);
  // The two errors are not added: the larger of them is held against the target.
  return {
    members: {
      ...members,
      nodes: { ...members.nodes, ...nodes },
      diagnostics: { ...members.diagnostics, trajectories: counts.pathCount },
    },
    paths,
    points: answer.points,
    width,
    precision: reachedBy(Math.max(pointWidth, width)),
  };
}

/**
 * NaN marks a figure that has no error. Array.from is needed because flatMap does not flatten
 * typed arrays.
 */
function knownErrors(errors: Float64Array[]): number[] {
  return errors.flatMap((all) => Array.from(all).filter((error) => !Number.isNaN(error)));
}

/** Runs with more and more particles until the figures are as precise as asked for. */
async function sampledRun(
  { model, parameters }: StepRoute,
  { precision, particles = PARTICLES, seed = SEED }: StepOptions,
  _: number,
  calculation: Calculation,
): Promise<RouteAnswer> {
  // Each count is a whole run from the same seed; the answer of a shorter run is not added to it.
  const runWith = (count: number) => particleRun(model, parameters, count, { seed }, calculation);
  const widthOf = ({ replicates, errors }: Awaited<ReturnType<typeof runWith>>) =>
    intervalFactor(replicates) * highShare(knownErrors(errors), 0.9);
  if (!precision) {
    const answer = await runWith(particles);
    return { ...answer, width: widthOf(answer) };
  }
  const { target, maxParticles, start, mustMeet = [] } = precision;
  // The loop has no condition of its own. It ends by the return below, at the latest when count
  // has grown to maxParticles.
  for (let count = Math.min(start || PARTICLES, maxParticles); ; ) {
    const answer = await runWith(count);
    const factor = intervalFactor(answer.replicates);
    const relCi = widthOf(answer);
    // Steps count from 1 and errors from 0. An error that is missing or NaN counts as 0, so it
    // keeps no run going. The largest comes first, which is why required[0] is enough below.
    const required = mustMeet
      .flatMap(({ node, steps }) => {
        const errors = answer.errors[model.changing.findIndex(({ id }) => id === node)];
        return (steps ?? [model.steps]).map((step) => ({
          node,
          step,
          figure: factor * (errors?.[step - 1] || 0),
        }));
      })
      .sort((a, b) => b.figure - a.figure);
    const widest = Math.max(relCi, required[0]?.figure ?? 0);
    const met = widest <= target;
    // Where these errors alone are above the target, the loop stops and does not go on to a larger
    // count.
    const lasting = factor * highShare(knownErrors(answer.lasting), 0.9);
    if (met || answer.final || lasting > target || count >= maxParticles) {
      // True when the figures as a whole are near enough and only a node of mustMeet is not.
      const missed = !met && relCi <= target;
      return {
        ...answer,
        width: relCi,
        precision: {
          precision: met ? 'met' : 'not reached',
          relCi,
          target,
          particles: answer.particles,
          replicates: answer.replicates,
          ...(missed && { decidedBy: 'mustMeet' }),
          ...(required.length && { mustMeet: required }),
        },
      };
    }
    // Errors shrink with the square root of the count: 1000 particles at 0.03 with a target of
    // 0.02 want 2250.
    const wanted = Math.ceil(count * (widest / target) ** 2);
    // Growth is held between 1.5 and 4 times. A near miss that wants 1021 after 1000 still goes to
    // 1500, so that rounds are few, and one that wants 25000 goes to 4000 first, as an early error
    // is itself uncertain.
    count = Math.min(maxParticles, Math.max(Math.ceil(1.5 * count), Math.min(4 * count, wanted)));
  }
}

/** Nodes that are the value of another so many steps past the table. */
function forecastsOf(
  { plan, rows }: StepModel,
  nodes: NonNullable<DbnResult['nodes']>,
): NonNullable<DbnResult['forecasts']> {
  return Object.fromEntries(
    (plan.forecastNodes ?? []).flatMap(({ id, of, step }) => {
      const series = entryOf(nodes, of);
      // With 20 rows the table has places 0 to 19, so forecast step 1 is place 20 and step 3 is
      // place 22.
      const at = rows + step - 1;
      // A series without means gives no forecast at all, not an empty one.
      if (!series?.mean) return [];
      const { mean, sd, bands, density, cumulative, exact, sampled, meanSe, mcSe } = series;
      // Null figures become undefined. The error of the mean goes before mcSe where both are
      // there.
      const figures = {
        mean: mean[at] ?? undefined,
        sd: sd?.[at] ?? undefined,
        bands: bands?.[at] ?? undefined,
        density: density?.[at] ?? undefined,
        cumulative: cumulative?.[at] ?? undefined,
        particleSamplingError: meanSe?.[at] ?? mcSe?.[at] ?? undefined,
      };
      return [
        [
          id,
          {
            forecastOf: of,
            forecastStep: step,
            ...figures,
            exact: exact === true,
            ...(sampled ? { sampled: true } : {}),
          },
        ],
      ];
    }),
  );
}

/**
 * Borrowing the slice of Array gives ordinary arrays from typed ones too. A count above the length
 * keeps all the values.
 */
function firstDraws(paths: Paths, count: number): Paths {
  return paths.map((steps) => steps.map((values) => Array.prototype.slice.call(values, 0, count)));
}
