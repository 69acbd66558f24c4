/*
 * Turns the engine's joint answer into the forms in which results are kept: a DbnResult for one
 * dynamic network, and node results with diagnostics for the common sources. Draws arrive by node,
 * then draw, then step; seriesOf turns them round so that each step can be summed up on its own.
 * Nodes with states become shares and nodes without become number figures, and numberFigures
 * serves the common sources' sampled values as well. Nothing is kept between calls.
 */
import type { Model, Node } from '../../../common/document/documentTypes';
import type { DbnPrecision, DbnSchemes } from '../../../common/document/dynamicRunTypes';
import { entryOf } from '../../../common/document/entryOf';
import type {
  CumulativeShares,
  DbnNodeSeries,
  DbnParameter,
  DbnResult,
  NetworkDiagnostics,
  NodeResult,
} from '../../../common/document/resultTypes';
import { cumulativeOfDraws, densityOfDraws } from '../../../common/results/cumulativeShares';
import { linearQuantile } from '../../../common/results/percentileReading';
import type { CaseCalcResult } from '../../../common/routes/calculationTypes';
import type { DbnStepPlan, StepNode } from '../../../common/routes/dynamicTypes';
import { networkById } from '../../model/document/modelLookUps';
import { numberResult } from '../../model/dynamic/numberResults';
import { stepCount } from '../../model/dynamic/writtenOutResult';
import { changingNodes, fixedNodes } from '../dynamicRun/dynamicRunOptions';

/** What the engine answers for dynamic networks calculated together with their common sources. */
export interface SharedAnswer {
  chains?: Record<string, ChainAnswer>;
  /** Source → node → figures. */
  hubs?: Record<string, Record<string, HubFigures>>;
  /** What the joint draws are worth after every network's findings. */
  ess?: number;
  /**
   * The number of joint draws, quoted in the warnings and reported as the particles of every
   * common source.
   */
  outer?: number;
  method?: string;
  warnings?: string[];
  diagnostics?: DbnPrecision;
  schemes?: DbnSchemes;
  /** Why they cannot be calculated together. */
  refused?: string;
}

interface ChainAnswer {
  /** Node → draws, each with its value at every step; a state by its place or its label. */
  paths?: Record<string, (number | string)[][]>;
  nodes?: Record<string, StandardErrors>;
  logEvidence?: number;
  /**
   * When set, the network's own ess and lineage are passed on, and its own ess can lead to a
   * warning.
   */
  oneWay?: boolean;
  ess?: number;
  lineage?: unknown;
  refused?: string;
}

/** By step; a common source has one. */
interface StandardErrors {
  /**
   * For each step, state label → standard error.
   */
  marginalSe?: Record<string, number>[];
  meanSe?: number[];
}

interface HubFigures extends StandardErrors {
  states?: string[];
  /**
   * Matched to states by place; a missing share counts as 0.
   */
  marginal?: number[];
  mean?: number;
  sd?: number;
  /** Sampled values. */
  rows?: number[];
  /** By per cent. */
  percentileSe?: Record<string, number>;
}

const BANDS = [0.05, 0.25, 0.5, 0.75, 0.95];
/** With fewer draws than these are worth, the user is warned. */
const FEW_DRAWS = 50;

/** One dynamic network's part of the answer, in the form in which answers are stored. */
export function chainAnswerFromShared(
  step: DbnStepPlan,
  chain: ChainAnswer,
  answer: SharedAnswer,
): DbnResult {
  // Without paths every list below stays empty, and the result carries neither nodes nor draws.
  const paths = chain.paths ?? {};
  const ids = [...changingNodes(step)].filter((id) => entryOf(paths, id));
  const steps = stepCount(step);
  const nodes = step.nodes
    .filter(({ id }) => ids.includes(id))
    .map((node) => [node.id, seriesOf(step, node, chain, steps)] as const);
  // A fixed node with states is still listed among the nodes, repeated for each step, while one
  // without states becomes a parameter.
  const fixed = step.nodes.filter(({ id }) => fixedNodes(step).includes(id) && paths[id]);
  const warnings = warningsOf(chain, answer);
  const { method, schemes, diagnostics } = answer;
  const { logEvidence, oneWay, ess, lineage } = chain;
  // Optional fields are left out rather than set to undefined, and a logEvidence of 0 is kept. The
  // number of draws is read from the first changing node, so all nodes must have equally many. The
  // values also hold the draws of fixed nodes, though the list of nodes beside them names only the
  // changing ones.
  return {
    class: 'shared',
    route: 'shared',
    method,
    steps,
    nodes: Object.fromEntries([
      ...nodes,
      ...fixed.filter(({ states }) => states).map((node) => [node.id, fixedStates(step, node, chain, steps)]),
    ]),
    parameters: Object.fromEntries(
      fixed.filter(({ states }) => !states).map((node) => [node.id, parameterOf(step, node, chain)]),
    ),
    ...(logEvidence !== undefined && { logEvidence }),
    ...(oneWay && { oneWay, ...(ess !== undefined && { ess }), ...(lineage !== undefined && { lineage }) }),
    ...(ids.length && {
      paths: {
        nodes: ids,
        form: 'paths',
        steps,
        draws: paths[ids[0]].length,
        values: Object.fromEntries(
          step.nodes
            .filter(({ id }) => entryOf(paths, id))
            .map((node) => [node.id, withLabels(node, paths[node.id])]),
        ),
      },
    }),
    exact: 'sampled',
    ...(warnings.length && { warnings }),
    ...(diagnostics && { diagnostics: { precision: diagnostics } }),
    ...(schemes !== undefined && { schemes }),
  };
}

/** Whoever reads the draws knows the states by their labels. */
function withLabels({ states }: StepNode, draws: (number | string)[][]) {
  if (!states) return draws;
  // With the states No and Yes, the draw [0, 1] becomes [No, Yes]; values that are labels already
  // stay as they are.
  return draws.map((values) => values.map((value) => (typeof value === 'number' ? states[value] : value)));
}

/** A node with states that has one for the whole run. */
function fixedStates(step: DbnStepPlan, node: StepNode, chain: ChainAnswer, steps: number): DbnNodeSeries {
  // One step is enough, since the value holds for the whole run; the fields taken out here are put
  // back below, once per step.
  const { probabilities, mostProbable, ...rest } = seriesOf(step, node, chain, 1);
  // Every step gets the same array object, not a copy, so a change to one step's entry would show
  // in all of them.
  const everywhere = <T>([first]: T[]) => Array<T>(steps).fill(first);
  return {
    ...rest,
    fixed: true,
    probabilities: everywhere(probabilities!),
    mostProbable: everywhere(mostProbable!),
    ...(rest.probabilitiesSe && { probabilitiesSe: everywhere(rest.probabilitiesSe) }),
  };
}

function parameterOf(step: DbnStepPlan, node: StepNode, chain: ChainAnswer): DbnParameter {
  const { mean, sd, bands, density, cumulative, meanSe } = seriesOf(step, node, chain, 1);
  // Figures that are null for want of usable draws become undefined. A spread of exactly 0 means
  // that all draws agree, so the value is marked exact and gets no sampling error.
  return {
    mean: mean![0] ?? undefined,
    sd: sd![0] ?? undefined,
    bands: bands![0] ?? undefined,
    density: density![0] ?? undefined,
    cumulative: cumulative![0] ?? undefined,
    ...(sd![0] === 0 ? { exact: true } : { particleSamplingError: meanSe?.[0] ?? undefined }),
  };
}

function seriesOf(
  step: DbnStepPlan,
  { id, states, nodeType }: StepNode,
  { paths, nodes }: ChainAnswer,
  steps: number,
): DbnNodeSeries {
  // Callers pass only nodes that have draws, which is why the lookup is not checked.
  const draws = paths![id];
  // Two draws over two steps, [[1, 2], [3, 4]], become [[1, 3], [2, 4]]: first all values of step
  // 1, then those of step 2.
  const perStep = Array.from({ length: steps }, (_, t) => draws.map((values) => values[t]));
  const { marginalSe, meanSe } = entryOf(nodes, id) ?? {};
  return states
    ? statesOverTime(states, perStep, marginalSe)
    : numbersOverTime(perStep, columnOf(step, id, steps), meanSe, nodeType === 'IntegerInterval');
}

function statesOverTime(
  states: string[],
  perStep: (number | string)[][],
  errors: Record<string, number>[] | undefined,
): DbnNodeSeries {
  const probabilities = perStep.map((values) => {
    const counts = states.map(() => 0);
    for (const value of values) {
      const place = typeof value === 'number' ? value : states.indexOf(value);
      // An unknown label has place -1 and is not counted. For the states No and Yes, the values 1,
      // Yes, 0 and an unknown label give the counts 1 and 2.
      if (place in counts) counts[place]++;
    }
    // The total covers counted values only, so those counts become 1/3 and 2/3. With nothing
    // counted the shares stay 0 instead of dividing by zero.
    const total = counts.reduce((sum, count) => sum + count, 0);
    return total ? counts.map((count) => count / total) : counts;
  });
  // On a tie the first state in order is the most probable, as it also is when all shares are 0. A
  // state without a standard error gets null, which keeps the errors in line with the states.
  return {
    states,
    probabilities,
    mostProbable: probabilities.map((shares) => states[shares.indexOf(Math.max(...shares))]),
    sampled: true,
    ...(errors && {
      probabilitiesSe: errors.map((ofStates) => states.map((state) => entryOf(ofStates, state) ?? null)),
    }),
  };
}

function numbersOverTime(
  perStep: (number | string)[][],
  observed: (number | string | null)[],
  meanSe: number[] | undefined,
  whole: boolean,
): DbnNodeSeries {
  // Labels and values that are not finite are dropped step by step, so steps may rest on different
  // numbers of draws.
  const figures = perStep.map((values) => numberFigures(values.filter(isFiniteNumber), whole));
  return {
    mean: figures.map(({ mean }) => mean),
    sd: figures.map(({ sd }) => sd),
    bands: figures.map(({ bands }) => bands),
    density: figures.map(({ density }) => density),
    cumulative: figures.map(({ cumulative }) => cumulative),
    ...(observed.some((value) => value !== null) && { observed }),
    ...(meanSe && { meanSe }),
    sampled: true,
  };
}

interface DrawnFigures {
  mean: number | null;
  sd: number | null;
  bands: number[];
  /**
   * The x values and the heights, as two lists of equal length.
   */
  density: [number[], number[]] | null;
  cumulative: CumulativeShares | null;
}

function numberFigures(values: number[], whole: boolean): DrawnFigures {
  // Sorts a copy, so the caller's list keeps its order.
  const sorted = [...values].sort((a, b) => a - b);
  const cumulative = cumulativeOfDraws({ values: sorted }, { whole });
  // Returns before the divisions by the number of values below.
  if (!cumulative) return { mean: null, sd: null, bands: [], density: null, cumulative: null };
  const mean = values.reduce((sum, value) => sum + value, 0) / values.length;
  // Divides by the number of draws, not by one less: the values 1 and 3 have the mean 2 and the
  // variance 1.
  const variance = values.reduce((sum, value) => sum + (value - mean) ** 2, 0) / values.length;
  const curve = densityOfDraws(sorted, cumulative);
  return {
    mean,
    sd: Math.sqrt(variance),
    bands: BANDS.map((q) => linearQuantile(sorted, q)),
    density: curve && [curve.map(([x]) => x), curve.map(([, height]) => height)],
    cumulative,
  };
}

/** What the time table says of the node. */
function columnOf({ table }: DbnStepPlan, id: string, steps: number) {
  // A node without a column has null at every step, and so do steps beyond the last row. Empty
  // cells count as null too, but a 0 is kept as a finding.
  const place = table.columns.indexOf(id);
  return Array.from({ length: steps }, (_, t) => {
    const cell = place < 0 ? null : table.rows[t]?.[place];
    return cell === undefined || cell === '' ? null : cell;
  });
}

/**
 * A missing ess counts as infinite and gives no warning. The limit itself passes: 49 effective
 * draws warn, 50 do not. The joint warning goes to every network, the second only to one that
 * reads its sources One-way.
 */
function warningsOf({ oneWay, ess: own = Infinity }: ChainAnswer, answer: SharedAnswer): string[] {
  const { warnings = [], ess = Infinity, outer } = answer;
  return [
    ...warnings,
    ...(ess < FEW_DRAWS
      ? [
          `The ${outer} joint draws of the common sources carry ${ess.toFixed(1)} effective particles after every network's findings: its figures rest on few draws.`,
        ]
      : []),
    ...(oneWay && own < FEW_DRAWS
      ? [
          `Its own findings leave ${own.toFixed(1)} effective draws of the common sources' ${outer}: its figures rest on few draws.`,
        ]
      : []),
  ];
}

/** What a case is told of the common sources. */
export type HubFindings = Pick<CaseCalcResult, 'results' | 'diagnostics'>;

/** The common sources' figures as results of their nodes. */
export function hubFindingsFromShared(model: Model, { hubs = {}, outer, ess }: SharedAnswer): HubFindings {
  // Results follow the model's order of nodes; figures for a network or node that the model does
  // not have are left out.
  const results = Object.entries(hubs).flatMap(([network, figures]) => {
    const nodes = networkById(model, network)?.nodes ?? [];
    return nodes.flatMap((node) => {
      const own = entryOf(figures, node.id);
      const result = own && hubResult(node, own);
      return result ? [{ network, ...result }] : [];
    });
  });
  // All sources were drawn together, so they share this one object, including those that yield no
  // node result.
  const drawn: NetworkDiagnostics = { particles: outer, ess, accuracy: 'fixed' };
  return { results, diagnostics: Object.fromEntries(Object.keys(hubs).map((network) => [network, drawn])) };
}

function hubResult(
  { id, configuration: { type } }: Node,
  { states, marginal, mean, sd = 0, rows = [], marginalSe, meanSe, percentileSe }: HubFigures,
): NodeResult | null {
  // Only the bands, density and cumulative shares are used from the sampled values; the engine's
  // own mean and sd replace the drawn ones.
  const figures = numberFigures(rows.filter(isFiniteNumber), type === 'IntegerInterval');
  const errors = { particleSamplingError: meanSe?.[0], percentileSamplingErrors: percentileSe };
  const number = isFiniteNumber(mean) ? numberResult(id, { ...figures, mean, sd }, errors) : null;
  // A node with neither states nor a finite mean gives null, which the caller leaves out.
  if (!states || !marginal) return number;
  // A label without an error counts as 0 here, whereas the series of a dynamic network hold null.
  const stateSamplingErrors = marginalSe && states.map((label) => entryOf(marginalSe[0], label) ?? 0);
  // The order matters: the state shares overwrite the number's resultValues, which are kept under
  // numbers instead. The summary statistics are rebuilt so that the state errors join those of the
  // number and do not replace them.
  return {
    ...number,
    node: id,
    resultValues: states.map((label, i) => ({ label, value: marginal[i] ?? 0 })),
    // A node whose states are ranges is a number, too.
    ...(number && { numbers: number.resultValues }),
    ...((number || stateSamplingErrors) && {
      summaryStatistics: {
        ...number?.summaryStatistics,
        ...(stateSamplingErrors && { stateSamplingErrors }),
      },
    }),
  };
}

/**
 * Also turns away NaN, the infinities and numbers written as text.
 */
function isFiniteNumber(value: unknown): value is number {
  return typeof value === 'number' && Number.isFinite(value);
}
