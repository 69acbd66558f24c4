/*
 * Brings an engine's answer about a dynamic network into one shape, then adds what only the step
 * plan knows. Normalising parts the node entries into forecasts and step series, settles one step
 * count, and passes each series through a chain of small rewrites that return new objects and
 * leave the input unchanged. Adding the plan's constants looks parameters up by name, so a list of
 * parameters has to be normalised before that.
 */
import type { DbnForecast, DbnNodeSeries, DbnParameter, DbnResult } from '../document/resultTypes';
import type { DbnStepPlan } from '../routes/dynamicTypes';

/** Helper nodes of the engine, which are nobody's business. */
const HELPER_NODE = /^__ds_/;

/** An engine's answer in the one form that the page reads; an answer in that form stays as it is. */
export function normaliseDbnResult(result: DbnResult): DbnResult {
  const entries = Object.entries(result.nodes ?? {}).filter(([id]) => !HELPER_NODE.test(id));
  const isForecast = ([, { forecastOf }]: [string, DbnNodeSeries]) => typeof forecastOf === 'string';
  const series = entries.filter((entry) => !isForecast(entry));
  const forecasts = entries.filter(isForecast).map(([id, each]) => [id, forecastOfSeries(each)] as const);
  // Fixed nodes are left out because their single flat list has one entry per state: three states
  // would be read as three steps.
  const steps = dbnStepCount({
    ...result,
    nodes: Object.fromEntries(series.filter(([, { fixed }]) => !fixed)),
  });
  // Forecasts found among the nodes are spread last, so they replace an entry of the same id
  // already in `forecasts`.
  return {
    ...result,
    ...(result.nodes && {
      nodes: Object.fromEntries(series.map(([id, each]) => [id, normalisedSeries(each, steps)])),
    }),
    ...(result.parameters && { parameters: parametersByName(result.parameters) }),
    ...(forecasts.length && { forecasts: { ...result.forecasts, ...Object.fromEntries(forecasts) } }),
  };
}

function parametersByName(parameters: unknown): Record<string, DbnParameter> {
  if (!Array.isArray(parameters)) return parameters as Record<string, DbnParameter>;
  // Entries without a text name are dropped, and of two with the same name the later one stays.
  const named = (parameters as (DbnParameter & { name?: unknown })[]).flatMap(({ name, ...figures }) =>
    typeof name === 'string' ? [[name, { ...figures, bands: figures.bands ?? [] }] as const] : [],
  );
  return Object.fromEntries(named);
}

/** Its figures may come as one number or as a list of one step. */
function forecastOfSeries(series: DbnNodeSeries): DbnForecast {
  const first = (figures: unknown) => (Array.isArray(figures) ? figures[0] : figures);
  const bands: unknown = series.bands ?? [];
  // Bands may be flat or wrapped in one step: [[1, 2, 3]] gives its inner list, while [1, 2, 3]
  // starts with a number and is kept whole.
  const exact = first(series.exact) === true;
  return {
    forecastOf: series.forecastOf!,
    forecastStep: series.forecastStep!,
    mean: first(series.mean),
    sd: first(series.sd),
    bands: (Array.isArray(first(bands)) ? first(bands) : bands) as number[],
    ...(exact && { exact }),
    ...(series.sampled && { sampled: true }),
    ...(series.unavailable && { unavailable: series.unavailable }),
  };
}

function normalisedSeries(given: DbnNodeSeries, steps: number): DbnNodeSeries {
  const series = withFixedStates(withFilteredFigures(withObservedValues(given)), steps);
  if (typeof series.exact !== 'boolean') return series;
  // Measured after the fixed states are repeated, otherwise a fixed node with 3 states over 10
  // steps would get 3 flags and not 10.
  const length = (series.mean ?? series.probabilities ?? []).length;
  return { ...series, exact: Array<boolean>(length).fill(series.exact) };
}

/** Marks of observed steps become the observed values, which are the means there. */
function withObservedValues(series: DbnNodeSeries): DbnNodeSeries {
  const observed: unknown = series.observed;
  const marks = Array.isArray(observed) ? observed : [observed];
  if (!marks.some((mark) => typeof mark === 'boolean')) return series;
  const { observed: _marks, ...rest } = series;
  if (!Array.isArray(observed) || !marks.includes(true)) return rest;
  // With means [2, 5, 7] and marks [false, true, false] this gives [null, 5, null]. Without a true
  // mark the field is removed above.
  return { ...rest, observed: marks.map((mark, i) => (mark === true ? (series.mean?.[i] ?? null) : null)) };
}

function withFilteredFigures(series: DbnNodeSeries): DbnNodeSeries {
  const filtered = series.filtered as unknown as Partial<DbnNodeSeries> | undefined;
  // Only an object with its own list of means is unpacked into the flat fields; `filtered` as a
  // list stays in place.
  if (!filtered || Array.isArray(filtered) || !Array.isArray(filtered.mean)) return series;
  const { filtered: _figures, ...rest } = series;
  return {
    ...rest,
    filteredMean: filtered.mean,
    ...(Array.isArray(filtered.sd) && { filteredSd: filtered.sd }),
    ...(Array.isArray(filtered.bands) && { filteredBands: filtered.bands }),
    ...(Array.isArray(filtered.density) && { filteredDensity: filtered.density }),
    ...(Array.isArray(filtered.cumulative) && { filteredCumulative: filtered.cumulative }),
  };
}

/** The one list of probabilities of a node that is fixed for the run, repeated for every step. */
function withFixedStates(series: DbnNodeSeries, steps: number): DbnNodeSeries {
  const probabilities = series.probabilities as unknown as number[] | undefined;
  // A first entry that is itself a list means one row per step already, so nothing is repeated
  // twice.
  if (!series.fixed || typeof probabilities?.[0] !== 'number') return series;
  const length = Math.max(1, steps || series.filtered?.length || 1);
  const given: unknown = series.mostProbable;
  // On a tie the first state wins: [0.4, 0.4, 0.2] gives index 0.
  const likeliest = probabilities.indexOf(Math.max(...probabilities));
  const mostProbable = typeof given === 'string' ? given : (series.states?.[likeliest] ?? '');
  return {
    ...series,
    probabilities: Array.from({ length }, () => probabilities),
    mostProbable: Array<string>(length).fill(mostProbable),
  };
}

export function dbnStepCount({ steps, nodes = {} }: DbnResult): number {
  // A count of 0 is treated like a missing one, and the first series that isn't empty decides.
  if (steps) return steps;
  const lengths = Object.values(nodes).map(({ mean, probabilities }) => (mean ?? probabilities ?? []).length);
  return lengths.find((length) => length > 0) ?? 0;
}

/**
 * Matches a lone number only: "Arithmetic(-2.5e3)" captures "-2.5e3", while "Arithmetic(a + 1)"
 * doesn't match.
 */
const ARITHMETIC_NUMBER = /^Arithmetic\(\s*(-?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)\s*\)$/i;

/** The answer with what only its plan tells: which steps had data, and its constants among the parameters. */
export function resultOfPlan(result: DbnResult, plan: DbnStepPlan): DbnResult {
  return { ...withFixedParameters(result, plan), dataSteps: plan.table.rows.length };
}

/** The result with the plan's constants among its parameters, so that they can be read like the others. */
function withFixedParameters(result: DbnResult, plan: DbnStepPlan): DbnResult {
  const constants = plan.nodes.flatMap(({ id, role, expression = '' }) => {
    const value = role === 'static' && ARITHMETIC_NUMBER.exec(expression)?.[1];
    // `value` is still text here, so a constant of "0" is truthy and kept. An id that the result
    // already has as a parameter or node keeps its own figures.
    if (!value || Object.hasOwn(result.parameters ?? {}, id) || Object.hasOwn(result.nodes ?? {}, id))
      return [];
    const x = Number(value);
    const constant: DbnParameter = { mean: x, sd: 0, bands: [x, x, x, x, x], exact: true };
    return [[id, constant] as const];
  });
  if (!constants.length) return result;
  return { ...result, parameters: { ...result.parameters, ...Object.fromEntries(constants) } };
}
