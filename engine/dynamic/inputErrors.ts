import { entryOf } from '../../common/document/entryOf';
import type { DbnForecast, DbnNodeSeries, DbnParameter, DbnResult } from '../../common/document/resultTypes';
import { joinCall, parseExpressionCall } from '../../common/expressions/expressionCall';
import type { DbnStepPlan, LawBins, StepLaw, StepNode } from '../../common/routes/dynamicTypes';
import { randomStream } from '../numeric/random';
import { unlessRefused } from '../work/refusal';
import type { StepOptions } from './calculateStep';
import type { StepClass } from './classify';

/*
 * What another network hands to a run may rest on draws of its own, and is then off by an unknown amount. The run is
 * calculated again with each such input off by its error: how far a figure moves is the error that it has from there.
 */

/** What is off: a number, or the probability of a state. */
interface Doubt {
  id: string;
  place: number;
}

/** Each run moves all inputs, some up and some down. */
const MOST_RUNS = 8;
/** Sampled figures move a little by themselves, so that their inputs move further. */
const FAR = 3;
/** Runs of as many particles would take too long: these have so many at least, or this share of them. */
const [FEWEST_PARTICLES, LEAST_SHARE] = [1000, 1 / 16];
/** What moves by less of its size has nothing to do with the input. */
const ROUNDING = 1e-10;

type Calculate = (plan: DbnStepPlan, options: StepOptions) => Promise<DbnResult>;

/** The answer with the errors that it has from its inputs. `calculate`: the answer of another plan, by the same random numbers. */
export async function withInputErrors(
  plan: DbnStepPlan,
  answer: DbnResult,
  options: StepOptions,
  calculate: Calculate,
  /** It takes no part of the first answer, as it rests on less. */
  isThinner = false,
): Promise<DbnResult> {
  const doubts = Object.entries(plan.inputErrors ?? {}).flatMap(([id, [first]]) =>
    // What one of two states gains the other loses.
    Array.from({ length: first.length === 2 ? 1 : first.length }, (_, place): Doubt => ({ id, place })),
  );
  if (!doubts.length) return answer;
  const isSampled = Object.values(answer.nodes ?? {}).some(({ exact }) => !exact);
  const { particles = FEWEST_PARTICLES, precision, seed } = options;
  const reached = answer.diagnostics?.precision;
  const taken = (typeof reached === 'object' && reached.particles) || particles;
  const few = Math.ceil(Math.max(Math.min(taken, FEWEST_PARTICLES), taken * LEAST_SHARE));
  const isRepeated = isSampled && !precision && few === particles && !isThinner;
  const own = isRepeated ? options : { particles: few, seed };
  const still = isSampled && !isRepeated ? await calculate(plan, own) : answer;
  // What fewer particles are off by must not count as an error of the inputs.
  const far = isSampled ? FAR * Math.sqrt(taken / few) : 1;
  const runs = Math.min(MOST_RUNS, 2 ** Math.ceil(Math.log2(doubts.length)));
  const directions = directionsOf(doubts.length, runs);
  const moved: DbnResult[] = [];
  for (let run = 0; run < runs; run++) {
    const off = doubts.reduce((all, doubt, i) => movedPlan(all, doubt, far * directions[i][run]), plan);
    // What can't be calculated a little beside the right value tells nothing of the error.
    const found = await unlessRefused(() => calculate(off, own));
    if (found) moved.push(found);
  }
  return withErrors(answer, (figure, size) => {
    const value = figure(still) ?? Number.NaN;
    const moves = moved.map((each) => ((figure(each) ?? value) - value) / far);
    const error = moves.length && Math.hypot(...moves) / Math.sqrt(moves.length);
    return error > ROUNDING * size ? error : 0;
  });
}

const DIRECTIONS = 1104;
/** Of the bits of numbers to 7. */
const IS_ODD = [false, true, true, false, true, false, false, true];

/**
 * By input, whether it is moved up or down in each run. As many inputs as there are runs go together in half of the runs, so
 * that the squares of their errors add up; further ones do so nearly, as they go by chance.
 */
function directionsOf(inputs: number, runs: number): number[][] {
  const random = randomStream({ seed: 0, purpose: DIRECTIONS });
  return Array.from({ length: inputs }, (_, input) =>
    Array.from({ length: runs }, (__, run) =>
      (input < runs ? IS_ODD[input & run] : random.uniform() < 0.5) ? -1 : 1,
    ),
  );
}

/** How the run is calculated: what follows from sampled inputs is exact only given them. */
export function givenInputs(kind: StepClass, { inputErrors, nodes }: DbnStepPlan): StepClass {
  const read = Object.keys(inputErrors ?? {});
  if (!read.length || kind.class === 'E') return kind;
  const sampled = [...new Set([...(kind.sampled ?? []), ...read])];
  const others = nodes.filter(({ id, role }) => (role ?? 'dynamic') === 'dynamic' && !sampled.includes(id));
  return {
    ...kind,
    class: kind.class.startsWith('A') ? "A'" : "B'",
    ...(kind.exact === 'exact' && { exact: 'exact given the parameters' }),
    sampled,
    exactGiven: kind.exactGiven ?? others.map(({ id }) => id),
  };
}

/** `by`: so many times its error. */
function movedPlan(plan: DbnStepPlan, { id, place }: Doubt, by: number): DbnStepPlan {
  const errors = plan.inputErrors![id];
  const errorAt = (step: number) => by * (errors[step]?.[place] ?? 0);
  const drawn = plan.particlePrior?.names.indexOf(id) ?? -1;
  const lawOf = <Law>(all: Record<string, Law> = {}) => (Object.hasOwn(all, id) ? all[id] : undefined);
  const [laws, first] = [lawOf(plan.inputLaws), lawOf(plan.initialLaws)];
  return {
    ...plan,
    nodes: plan.nodes.map((node) => (node.id === id ? movedNode(node, place, errorAt(0)) : node)),
    ...(laws && {
      inputLaws: {
        ...plan.inputLaws,
        [id]: laws.map((law, step) => movedLaw(law, place, errorAt(step))),
      },
    }),
    ...(first && {
      initialLaws: {
        ...plan.initialLaws,
        [id]: { ...first, params: [first.params[0] + errorAt(0), first.params[1]] },
      },
    }),
    ...(drawn >= 0 && {
      particlePrior: {
        ...plan.particlePrior!,
        draws: plan.particlePrior!.draws.map((row) => row.with(drawn, row[drawn] + errorAt(0))),
      },
    }),
  };
}

function movedNode(node: StepNode, state: number, by: number): StepNode {
  const { probabilities, expression } = node;
  if (probabilities) {
    const columns = probabilities[0].map((_, column) =>
      movedShares(
        probabilities.map((row) => row[column]),
        state,
        by,
      ),
    );
    return { ...node, probabilities: probabilities.map((_, row) => columns.map((shares) => shares[row])) };
  }
  return expression ? { ...node, expression: movedExpression(expression, by), law: undefined } : node;
}

/** The page writes what it takes of draws as a number, a normal law, or the edges and shares of ranges. */
function movedExpression(expression: string, by: number): string {
  const { token, args } = parseExpressionCall(expression) ?? {};
  if (!token || !args) return expression;
  const places = token === 'Histogram' ? (args.length + 1) / 2 : 1;
  return joinCall(
    token,
    args.map((arg, i) => (i < places ? `${arg} + (${by})` : arg)),
  );
}

function movedLaw(law: StepLaw, state: number, by: number): StepLaw {
  if ('probabilities' in law) return { probabilities: movedShares(law.probabilities, state, by) };
  if ('bins' in law) return { bins: movedBins(law.bins, by) };
  return { ...law, params: law.params.map((each, i) => (i ? each : each + by)) };
}

function movedBins({ edges, probs }: LawBins, by: number): LawBins {
  return { edges: edges.map((edge) => edge + by), probs };
}

/** One state more or less likely, towards the middle; the others keep their proportions. */
function movedShares(shares: readonly number[], state: number, by: number): number[] {
  const share = shares[state];
  const rest = 1 - share;
  // The errors of several states are not independent: together they are to say what they say of each.
  const way = (share > 0.5 ? -by : by) * (shares.length > 2 ? Math.sqrt(rest) : 1);
  const moved = Math.min(1, Math.max(0, share + way));
  return shares.map((each, i) => {
    if (i === state) return moved;
    return rest > 0 ? (each * (1 - moved)) / rest : (1 - moved) / (shares.length - 1);
  });
}

/** How far a figure moves, which is read of one answer and another; `size`: what it is to be measured by. */
type ErrorOf = (figure: (result: DbnResult) => number | null | undefined, size: number) => number;

function withErrors(answer: DbnResult, errorOf: ErrorOf): DbnResult {
  const { nodes = {}, parameters = {}, forecasts = {}, logEvidence = 0, route } = answer;
  const logEvidenceSe = errorOf((result) => result.logEvidence, Math.abs(logEvidence));
  const valueWithError =
    (kind: 'parameters' | 'forecasts') =>
    <T extends DbnParameter | DbnForecast>([id, own]: [string, T]): [string, T] => {
      const error = errorOf((result) => result[kind]?.[id]?.mean, sizeOf(own.mean, own.sd));
      if (!error) return [id, own];
      const particleSamplingError = Math.hypot(own.particleSamplingError ?? 0, error);
      const normal = own.exact && kind === 'forecasts' && route === 'kalman' && { normal: true };
      return [id, { ...own, exact: false, ...normal, particleSamplingError }];
    };
  return {
    ...answer,
    ...(logEvidenceSe && { logEvidenceSe }),
    nodes: Object.fromEntries(
      Object.entries(nodes).map(([id, series]) => [id, seriesWithErrors(id, series, route, errorOf)]),
    ),
    parameters: Object.fromEntries(Object.entries(parameters).map(valueWithError('parameters'))),
    forecasts: Object.fromEntries(Object.entries(forecasts).map(valueWithError('forecasts'))),
  };
}

function seriesWithErrors(
  id: string,
  series: DbnNodeSeries,
  route: string | undefined,
  errorOf: ErrorOf,
): DbnNodeSeries {
  const { probabilities, probabilitiesSe, mean = [], sd, meanSe, mcSe, exact } = series;
  const exactWhere = (errors: number[]) =>
    errors.map((error, step) => !error && (Array.isArray(exact) ? exact[step] : !!exact));
  if (probabilities) {
    const read = probabilities.map((shares, step) =>
      (shares ?? []).map((_, state) =>
        errorOf(({ nodes }) => entryOf(nodes, id)?.probabilities?.[step]?.[state], 1),
      ),
    );
    if (!read.flat().some(Boolean)) return series;
    return {
      ...series,
      exact: exactWhere(read.map((errors) => Math.max(...errors))),
      probabilitiesSe: read.map((errors, step) =>
        errors.map((error, state) => Math.hypot(error, probabilitiesSe?.[step]?.[state] ?? 0)),
      ),
    };
  }
  const read = mean.map((_, step) =>
    errorOf(({ nodes }) => entryOf(nodes, id)?.mean?.[step], sizeOf(mean[step], sd?.[step])),
  );
  if (!read.some(Boolean)) return series;
  const own = meanSe ?? mcSe;
  const errors = read.map((error, step) => Math.hypot(error, own?.[step] ?? 0));
  const isNormal = exact && route === 'kalman';
  return {
    ...series,
    exact: exactWhere(read),
    ...(isNormal && { normal: true }),
    ...(meanSe ? { meanSe: errors } : { mcSe: errors }),
  };
}

function sizeOf(mean: number | null = 0, sd: number | null = 0) {
  return Math.abs(mean ?? 0) + (sd ?? 0);
}
