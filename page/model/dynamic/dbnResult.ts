import type { Model, Network, NetworkLink } from '../../../common/document/documentTypes';
import type { DbnPaths, DbnStepLaw } from '../../../common/document/dynamicRunTypes';
import { entryOf } from '../../../common/document/entryOf';
import type {
  DbnForecast,
  DbnNodeSeries,
  DbnParameter,
  DbnResult,
  DbnResultEntry,
} from '../../../common/document/resultTypes';
import { drawsOfRun, valueRead } from '../../../common/document/valuesReadTogether';
import { groupedBy } from '../../../common/lists/groupedBy';
import type { DbnStepPlan } from '../../../common/routes/dynamicTypes';
import { timeTableOf } from '../document/timeTable';

/** Helper nodes of the engine, which are nobody's business. */
const HELPER_NODE = /^__ds_/;

/** An engine's answer in the one form that the page reads; an answer in that form stays as it is. */
export function normaliseDbnResult(result: DbnResult): DbnResult {
  const entries = Object.entries(result.nodes ?? {}).filter(([id]) => !HELPER_NODE.test(id));
  const isForecast = ([, { forecastOf }]: [string, DbnNodeSeries]) => typeof forecastOf === 'string';
  const series = entries.filter((entry) => !isForecast(entry));
  const forecasts = entries.filter(isForecast).map(([id, each]) => [id, forecastOfSeries(each)] as const);
  const steps = dbnStepCount({
    ...result,
    nodes: Object.fromEntries(series.filter(([, { fixed }]) => !fixed)),
  });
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
  const named = (parameters as (DbnParameter & { name?: unknown })[]).flatMap(({ name, ...figures }) =>
    typeof name === 'string' ? [[name, { ...figures, bands: figures.bands ?? [] }] as const] : [],
  );
  return Object.fromEntries(named);
}

/** Its figures may come as one number or as a list of one step. */
function forecastOfSeries(series: DbnNodeSeries): DbnForecast {
  const first = (figures: unknown) => (Array.isArray(figures) ? figures[0] : figures);
  const bands: unknown = series.bands ?? [];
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
  return { ...rest, observed: marks.map((mark, i) => (mark === true ? (series.mean?.[i] ?? null) : null)) };
}

function withFilteredFigures(series: DbnNodeSeries): DbnNodeSeries {
  const filtered = series.filtered as unknown as Partial<DbnNodeSeries> | undefined;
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
  if (!series.fixed || typeof probabilities?.[0] !== 'number') return series;
  const length = Math.max(1, steps || series.filtered?.length || 1);
  const given: unknown = series.mostProbable;
  const likeliest = probabilities.indexOf(Math.max(...probabilities));
  const mostProbable = typeof given === 'string' ? given : (series.states?.[likeliest] ?? '');
  return {
    ...series,
    probabilities: Array.from({ length }, () => probabilities),
    mostProbable: Array<string>(length).fill(mostProbable),
  };
}

export function dbnStepCount({ steps, nodes = {} }: DbnResult): number {
  if (steps) return steps;
  const lengths = Object.values(nodes).map(({ mean, probabilities }) => (mean ?? probabilities ?? []).length);
  return lengths.find((length) => length > 0) ?? 0;
}

/** The steps of an answer that had data; the network may have got other steps since. */
export function dataStepCount(result: DbnResult, network: Pick<Network, 'dbn'>): number {
  const ahead = Math.max(0, Math.floor(network.dbn?.horizon ?? 0));
  return result.dataSteps ?? Math.max(0, dbnStepCount(result) - ahead);
}

/** The table's times, else its row numbers, then "+1", "+2" for the steps past the data. */
export function stepLabels(model: Model, network: Network, count: number, dataSteps?: number): string[] {
  const table = timeTableOf(model, network);
  const column = table?.columns.indexOf(network.dbn?.timeColumn ?? '') ?? -1;
  const rows = table?.rows ?? [];
  const known = dataSteps ?? rows.length;
  return Array.from({ length: count }, (_, i) =>
    i < known ? rows[i]?.[column]?.trim() || String(i + 1) : `+${i - known + 1}`,
  );
}

const ARITHMETIC_NUMBER = /^Arithmetic\(\s*(-?(?:\d+\.?\d*|\.\d+)(?:e[+-]?\d+)?)\s*\)$/i;

/** The answer with what only its plan tells: which steps had data, and its constants among the parameters. */
export function resultOfPlan(result: DbnResult, plan: DbnStepPlan): DbnResult {
  return { ...withFixedParameters(result, plan), dataSteps: plan.table.rows.length };
}

/** The result with the plan's constants among its parameters, so that they can be read like the others. */
function withFixedParameters(result: DbnResult, plan: DbnStepPlan): DbnResult {
  const constants = plan.nodes.flatMap(({ id, role, expression = '' }) => {
    const value = role === 'static' && ARITHMETIC_NUMBER.exec(expression)?.[1];
    if (!value || entryOf(result.parameters, id) || entryOf(result.nodes, id)) return [];
    const x = Number(value);
    const constant: DbnParameter = { mean: x, sd: 0, bands: [x, x, x, x, x], exact: true };
    return [[id, constant] as const];
  });
  if (!constants.length) return result;
  return { ...result, parameters: { ...result.parameters, ...Object.fromEntries(constants) } };
}

interface CalculationLabel {
  label: string;
  exact: boolean;
}

/** What a precision run adds to the text about exactness. */
const REACHED_PRECISION = /^(.*?);\s*((?:parameters|sampled figures) to .*)$/s;

const CONVERGED_GRID: Record<string, string> = {
  C: 'Exact · regime chain, parameters by a converged grid',
  "A'": 'Exact · Kalman, parameters by a converged grid',
};

const EXACT_CLASSES: Record<string, string> = {
  A: 'Exact · Kalman',
  "A'": 'Exact given the parameters',
  B: 'Exact · forward–backward',
  C: 'Exact given the sampled regimes',
};

const SAMPLED_ROUTES: Record<string, string> = {
  sequential: 'Sampled · step by step',
  unrolled: 'Written out',
};

/** Nodes that only follow from the exact ones are sampled: the engine gives the reason why it is not all exact. */
export function isPartlyExact({ class: kind = '', reason }: DbnResult): boolean {
  return !!reason && /^[AB]'?$/.test(kind);
}

/** How the engine came to the figures, in a few words. */
export function howCalculatedLabel(result: DbnResult): CalculationLabel | null {
  const { class: kind, route = '' } = result;
  const said = typeof result.exact === 'string' ? result.exact : '';
  if (!kind) return null;
  if (isPartlyExact(result)) {
    const { label } = howCalculatedLabel({ ...result, reason: undefined })!;
    return { label: label.replace(/^Exact/, 'Partly exact'), exact: false };
  }
  if (/^approximate/i.test(said)) {
    const how = kind.startsWith('B') ? 'with each step by itself' : 'by its mean and variance';
    return { label: `Approximate · an input ${how}`, exact: false };
  }

  const [, before, reached] = REACHED_PRECISION.exec(said) ?? [];
  if (reached) {
    const { label, exact } = howCalculatedLabel({ ...result, exact: before })!;
    return { label: `${label} · ${reached.replace(' (90%)', '')}`, exact };
  }
  if (said === 'exact' && CONVERGED_GRID[kind]) return { label: CONVERGED_GRID[kind], exact: true };
  if (kind === 'series') {
    if (!said) return { label: 'As the series', exact: false };
    return said === 'sampled'
      ? { label: 'As the series · sampled', exact: false }
      : { label: 'As the series · exact given the parameters', exact: true };
  }
  if (kind === 'A' && route === 'kalman mixture') return { label: 'Exact · Kalman mixture', exact: true };
  if (EXACT_CLASSES[kind]) return { label: EXACT_CLASSES[kind], exact: true };
  if (/^linearised/i.test(said)) {
    const bound = /error bounded by (\d*\.?\d+(?:e[+-]?\d+)?)/i.exec(said)?.[1];
    return { label: bound ? `Linearised · error ≤ ${bound} SD` : 'Linearised', exact: false };
  }
  if (said.startsWith('exact')) return { label: 'Exact given the parameters', exact: true };
  return { label: SAMPLED_ROUTES[route] ?? 'Sampled', exact: false };
}

/** What the model keeps of an answer that also wrote the network out. */
export function withoutSubgraph({ subgraph, observations, ...kept }: DbnResult): DbnResult {
  return kept;
}

/** A stored answer keeps at most so many numbers of its sampled paths. */
export const KEPT_PATH_NUMBERS = 50_000;

/** With fewer draws than these a reader had better have the network calculated again. */
const FEWEST_KEPT_DRAWS = 200;

/** The model for saving, without sampled paths that would blow up the file: what other networks read of them stays. */
export function dropLargeDbnPathLaws(model: Model): Model {
  const networks = model.networks.map((network) => {
    const { dbnResult, dbnCaseResults } = network;
    const read = (model.links ?? []).filter(
      ({ sourceNetwork, step }) => sourceNetwork === network.id && step !== 0,
    );
    const kept = dbnResult && withoutLargePaths(dbnResult, read);
    const cases = Object.entries(dbnCaseResults ?? {});
    const keptCases = cases.map(([id, entry]) => [id, withoutLargePaths(entry, read)] as const);
    const casesChanged = keptCases.some(([, entry], i) => entry !== cases[i][1]);
    if (kept === dbnResult && !casesChanged) return network;
    return {
      ...network,
      ...(kept && { dbnResult: kept }),
      ...(casesChanged && { dbnCaseResults: Object.fromEntries(keptCases) }),
    };
  });
  return networks.some((network, i) => network !== model.networks[i]) ? { ...model, networks } : model;
}

function withoutLargePaths(entry: DbnResultEntry, read: readonly NetworkLink[]): DbnResultEntry {
  const paths = entry.result?.paths;
  if (!paths || pathNumbers(paths) <= KEPT_PATH_NUMBERS) return entry;
  const { law, values, ...rest } = paths;
  const laws = values && lawsRead(entry.result, read);
  return { ...entry, result: { ...entry.result, ...laws, paths: { ...rest, lawDropped: true } } };
}

/** The first draws, which are a fair sample of all, at the steps that are read. */
function lawsRead(result: DbnResult, links: readonly NetworkLink[]): Pick<DbnResult, 'endLaws' | 'stepLaws'> {
  const read = new Map(
    links.flatMap((link) => {
      const { sourceNode: node, step } = link;
      const draws = drawsOfRun(result, node, step);
      return draws ? [[valueRead(link), { node, step, draws }] as const] : [];
    }),
  );
  const count = Math.floor(KEPT_PATH_NUMBERS / read.size);
  if (!read.size || count < FEWEST_KEPT_DRAWS) return {};
  const steps = groupedBy([...read.values()], ({ step }) => String(step));
  const laws = [...steps.values()].map((own): DbnStepLaw => {
    const columns = own.map(({ draws }) => draws().slice(0, count) as (number | string)[]);
    const nodes = own.map(({ node }) => node);
    const values = columns[0].map((_, draw) => columns.map((column) => column[draw]));
    return { step: own[0].step, nodes, form: 'particles', particles: { nodes, values, weights: [] } };
  });
  const atEnd = laws.find(({ step }) => step === undefined);
  return {
    ...(atEnd && { endLaws: atEnd }),
    stepLaws: laws.filter((law) => law !== atEnd),
  };
}

function pathNumbers({ law, values = {} }: DbnPaths) {
  const sum = (sizes: number[]) => sizes.reduce((total, size) => total + size, 0);
  const components = (law?.components ?? []).map(
    ({ cov = [], block = [], mean = [] }) => cov.length ** 2 + 16 * block.length + mean.length,
  );
  return sum(components) + sum(Object.values(values).map((rows) => rows.length * (rows[0]?.length ?? 0)));
}
