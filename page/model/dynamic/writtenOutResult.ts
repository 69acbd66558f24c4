/*
 * Puts the node results of a network written out over its steps back together into one result for
 * the whole run. The two are tied only by ids: a copy is called by its node's id and its step,
 * while nodes written once and forecasts keep their own. For that reason the clash check comes
 * before any result is looked up. Each node of the plan then goes by its role and states to a
 * series over the steps or to a single parameter, and forecasts are gathered separately.
 */
import type {
  DbnForecast,
  DbnNodeSeries,
  DbnParameter,
  DbnResult,
  NodeResult,
} from '../../../common/document/resultTypes';
import type { DbnStepPlan, StepNode } from '../../../common/routes/dynamicTypes';
import { resultPercentiles } from './dbnNodeResults';

/** The id of a node's copy at a step, from 0, in a network that is written out over its steps. */
function stepCopyId(id: string, step: number): string {
  return `${id}_${step}`;
}

/**
 * Rows of data come first, then the forecast steps. 10 rows with a horizon of 2.7 give 12 steps,
 * and a negative horizon adds none.
 */
export function stepCount({ table, horizon }: DbnStepPlan): number {
  return table.rows.length + Math.max(0, Math.floor(horizon));
}

/**
 * Why the network can't be written out over its steps: a node that is written once has the name that a copy
 * of another node gets, so that the two could not be told apart.
 */
export function writtenOutClash(plan: DbnStepPlan): string | null {
  const copies = new Map<string, { id: string; step: number }>();
  for (const { id, role } of plan.nodes) {
    if (role === 'static' || role === 'link') continue;
    // With three steps a node `a` takes the ids a_0, a_1 and a_2, so a static node called a_2
    // clashes with it, and one called a_3 does not.
    for (let step = 0; step < stepCount(plan); step++) copies.set(stepCopyId(id, step), { id, step });
  }
  const writtenOnce = plan.nodes.filter(({ role }) => role === 'static' || role === 'link');
  // Forecast nodes keep their own id too, so they can collide with a copy just as static nodes
  // can.
  const clash = [...writtenOnce, ...(plan.forecastNodes ?? [])].find(({ id }) => copies.has(id));
  if (!clash) return null;
  const { id, step } = copies.get(clash.id)!;
  return (
    `The node ${clash.id} has the name that ${id} gets at step ${step + 1} when the network is written out ` +
    `over its steps. Give ${clash.id} or ${id} another identifier.`
  );
}

type Origin = Pick<DbnResult, 'class' | 'route' | 'method' | 'reason'>;

/** The whole run's result, put together from the copies of a network written out over its steps. */
export function resultFromWrittenOut(
  plan: DbnStepPlan,
  { class: kind, route, method, reason }: Origin,
  results: readonly NodeResult[],
): DbnResult {
  // Results are found by id alone, so after a clash one node would silently get the figures of
  // another.
  const clash = writtenOutClash(plan);
  if (clash) throw new Error(clash);

  const resultOf = new Map(results.map((result) => [result.node, result]));
  const steps = stepCount(plan);
  const nodes: Record<string, DbnNodeSeries> = {};
  const parameters: Record<string, DbnParameter> = {};
  for (const node of plan.nodes) {
    const { id, role, states } = node;
    if (role === 'input' || role === 'link') continue;
    if (role === 'dynamic') {
      const copies = Array.from({ length: steps }, (_, step) => resultOf.get(stepCopyId(id, step)));
      // A step without a result stays in the list as a gap, so that the place in the series is
      // still the step. Only a node with no result at all is left out.
      if (copies.some(Boolean)) nodes[id] = seriesOfCopies(node, copies);
      continue;
    }
    const result = resultOf.get(id);
    if (result && states) {
      // The one result is repeated for every step, which gives fixed nodes series as long as those
      // of the others.
      nodes[id] = { ...seriesOfCopies(node, Array<NodeResult>(steps).fill(result)), fixed: true };
    } else if (result && hasMean(result)) {
      parameters[id] = { ...figuresOf(result), result: { ...result, node: id } };
    }
  }
  const forecasts = (plan.forecastNodes ?? []).flatMap(({ id, of, step }) => {
    const result = resultOf.get(id);
    if (!result || !hasMean(result)) return [];
    const forecast: DbnForecast = {
      forecastOf: of,
      forecastStep: step,
      ...figuresOf(result),
      result: { ...result, node: id },
    };
    return [[id, forecast] as const];
  });
  // Empty parameters and forecasts are left out altogether. The count of exact results covers
  // everything passed in, including results that found no place above.
  return {
    class: kind,
    route,
    method,
    ...(reason !== undefined && { reason }),
    steps,
    dataSteps: plan.table.rows.length,
    nodes,
    ...(Object.keys(parameters).length > 0 && { parameters }),
    ...(forecasts.length > 0 && { forecasts: Object.fromEntries(forecasts) }),
    writtenOut: { exact: results.filter(isExact).length, total: results.length },
  };
}

function seriesOfCopies({ id, states }: StepNode, copies: (NodeResult | undefined)[]): DbnNodeSeries {
  const exact = copies.map((copy) => !!copy && isExact(copy));
  const perStep = <T>(read: (copy: NodeResult) => T | null) =>
    copies.map((copy) => (copy ? read(copy) : null));
  if (states) {
    const probabilities = perStep((copy) => stateShares(copy, states));
    // On a tie the state listed first wins: shares of 0.2, 0.4 and 0.4 give the second state.
    const mostProbable = probabilities.map((shares) => shares && states[shares.indexOf(Math.max(...shares))]);
    return { states, probabilities, mostProbable, exact };
  }
  return {
    mean: perStep((copy) => copy.summaryStatistics?.mean ?? null),
    sd: perStep((copy) => (hasMean(copy) ? spreadOf(copy) : null)),
    bands: perStep(resultPercentiles),
    exact,
    values: perStep(({ resultValues }) => (resultValues.length ? resultValues : null)),
    results: perStep((copy) => ({ ...copy, node: id })),
  };
}

/** The probability of each state, by its label; they sum to 1 unless all are 0. */
function stateShares({ resultValues }: NodeResult, states: readonly string[]) {
  // A state that the result doesn't mention counts as 0. Values of 2 and 6 become 0.25 and 0.75; a
  // total of 0 is not divided by, as that would give NaN.
  const shareOf = new Map(resultValues.map(({ label, value }) => [label, value]));
  const values = states.map((state) => shareOf.get(state) ?? 0);
  const total = values.reduce((sum, value) => sum + value, 0);
  return total > 0 ? values.map((value) => value / total) : values;
}

/**
 * Call it only after `hasMean` has said yes: the mean is read here without a check.
 */
function figuresOf(result: NodeResult) {
  return {
    mean: result.summaryStatistics!.mean!,
    sd: spreadOf(result),
    bands: resultPercentiles(result) ?? [],
    ...(isExact(result) && { exact: true }),
  };
}

/**
 * A stated deviation goes before the variance. A variance of 9 gives 3; a negative or absent one
 * gives 0, so the root is never NaN for it.
 */
function spreadOf({ summaryStatistics }: NodeResult) {
  const { standardDeviation, variance } = summaryStatistics ?? {};
  return standardDeviation ?? Math.sqrt(Math.max(0, variance ?? 0));
}

function hasMean({ summaryStatistics }: NodeResult) {
  // This also turns down a mean that is absent, NaN or infinite.
  return Number.isFinite(summaryStatistics?.mean);
}

function isExact({ summaryStatistics }: NodeResult) {
  return summaryStatistics?.exact === true;
}
