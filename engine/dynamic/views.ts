/*
 * Answers for an unrolled network, in which every step has its own copy of a node, by running the
 * dynamic network itself. Copy names are first mapped to a node and a step. The view's findings
 * are then written at those places into a new plan table, and that plan is calculated once. The
 * same map finally leads each node of the view to its series, parameter or given input. A finding
 * or node that cannot be placed turns the whole answer into a refusal.
 */
import type { CalculationMode, Network, Observation } from '../../common/document/documentTypes';
import { entryOf } from '../../common/document/entryOf';
import { findingCell } from '../../common/document/readFinding';
import type { CumulativeShares, DbnResult } from '../../common/document/resultTypes';
import type { DbnStepPlan } from '../../common/routes/dynamicTypes';
import { records } from '../document/foreignRecords';
import { Refusal } from '../work/refusal';
import { calculateStep, type StepOptions } from './calculateStep';
import { nodeWith } from './ordinaryNodes';
import type { Calculation } from './pointLikelihoods';
import { clock, completePlan, inputCells } from './stepModel';

/** Ordinary networks that write a dynamic network out over its steps, with the findings of a case. */
export interface StepView {
  networks: Pick<Network, 'id' | 'nodes'>[];
  /** Copies that were left out, by the copy that stands for them. */
  aliases?: Record<string, string>;
  observations?: Pick<Observation, 'node' | 'entries'>[];
}

type ViewNode =
  | { kind: 'discrete'; states: string[]; probabilities: number[]; errors?: number[]; sampled: boolean }
  | {
      kind: 'continuous';
      observed?: number;
      mean: number;
      sd: number;
      bands: number[];
      density?: [number[], number[]];
      cumulative?: CumulativeShares;
      particleSamplingError?: number;
      sampled: boolean;
    };

export interface ViewAnswer {
  accepted: boolean;
  reason?: string;
  nodes?: Record<string, ViewNode>;
  exact?: DbnResult['exact'];
  method?: string;
  route?: string;
}

/** Answers the copies of a view by a run of the dynamic network with the view's findings. */
export async function answerView(
  given: DbnStepPlan,
  view: StepView,
  { particles, seed }: StepOptions,
  mode: CalculationMode | undefined,
  calculation: Calculation,
): Promise<ViewAnswer> {
  const plan = completePlan(given);
  // The map is built before the table is replaced and still fits afterwards, because the total
  // number of steps stays the same: 10 rows with a horizon of 3 become 13 rows with a horizon of
  // 0.
  const places = placesOf(plan);
  const found = withFindings(plan, records(view.observations), places);
  if (typeof found === 'string') return { accepted: false, reason: found };
  let result: DbnResult;
  try {
    result = await calculateStep(found, { particles, seed }, mode, calculation);
  } catch (error) {
    if (error instanceof Refusal) return { accepted: false, reason: error.message };
    throw error;
  }
  const nodes: Record<string, ViewNode> = {};
  for (const { id } of records(view.networks).flatMap((network) => records(network.nodes))) {
    const own = baseOf(id, places);
    const answer = own && answerOf(found, result, own);
    // One id without an answer rejects the whole view, so an accepted answer has every node.
    if (!answer) return { accepted: false, reason: `“${id}” is no node of the dynamic network` };
    nodes[id] = answer;
  }
  const { exact, method, route } = result;
  return { accepted: true, nodes, exact, method, route };
}

interface Place {
  id: string;
  /** Absent for a node that is fixed for the run. */
  step?: number;
}

/** What each copy's name stands for. */
function placesOf({ nodes, table, horizon, forecastNodes = [] }: DbnStepPlan): Map<string, Place> {
  // Steps count from 0 through the rows and on into the horizon. With 10 rows and a horizon of 3,
  // a dynamic node `x` gets `x_0` to `x_12`, and a forecast node with step 2 stands for index 10 +
  // 2 - 1 = 11. Forecast names are entered last, so they win over an equal copy name.
  const steps = table.rows.length + horizon;
  return new Map([
    ...nodes.flatMap(({ id, role }): [string, Place][] =>
      role === 'dynamic' || role === 'input'
        ? Array.from({ length: steps }, (_, step) => [`${id}_${step}`, { id, step }])
        : [[id, { id }]],
    ),
    ...forecastNodes.map(({ id, of, step }): [string, Place] => [
      id,
      { id: of, step: table.rows.length + step - 1 },
    ]),
  ]);
}

/** Copies that only hand a value on to the next network are called after what they copy. */
function baseOf(id: string, places: Map<string, Place>) {
  // The full name goes first, so an id that itself ends in `_carry` is still found. Otherwise
  // `x_3_carry` leads to step 3 of `x`.
  return places.get(id) ?? places.get(id.replace(/_carry$/, ''));
}

/** The plan with a row for every step, which holds the view's findings alone; a sentence's end when one cannot stand there. */
function withFindings(
  plan: DbnStepPlan,
  observations: NonNullable<StepView['observations']>,
  places: Map<string, Place>,
): DbnStepPlan | string {
  const { nodes, table, horizon } = plan;
  const steps = table.rows.length + horizon;
  const read = nodes.filter(
    ({ role, perStepLink }) => role === 'dynamic' || (role === 'input' && !perStepLink),
  );
  const columns = read.map(({ id }) => id);
  // Dynamic nodes start as null at every step, so findings in the plan's own table have no say
  // unless the view repeats them. Each node needs an array of its own, as findings are written
  // into it below.
  const cells = read.map((node) =>
    node.role === 'input' ? inputCells(plan, node.id) : new Array(steps).fill(null),
  );
  for (const { node, entries } of observations) {
    const place = baseOf(node, places);
    const column = columns.indexOf(place?.id ?? '');
    if (place?.step === undefined || column < 0)
      return `it has a finding on “${node}”, which does not change over time`;
    // Inputs keep the cells they got from the plan; a finding on one is passed over, not refused.
    if (read[column].role === 'input') continue;
    if (findingCell(nodeWith(read[column], node, {}), { entries }) === undefined)
      return `the finding on “${node}” is not a single value`;
    cells[column][place.step] = entries[0].value;
  }
  const rows = Array.from({ length: steps }, (_, step) => cells.map((column) => column[step]));
  const times = table.times && { times: Array.from(clock(plan).t) };
  return {
    ...plan,
    table: { columns, rows, ...times },
    horizon: 0,
    futureInputs: undefined,
    forecastNodes: undefined,
  };
}

/**
 * Calculated series come first, then parameters, and last the inputs, whose value is read from the
 * table. A node that is fixed for the run has no step and reads index 0.
 */
function answerOf(plan: DbnStepPlan, result: DbnResult, { id, step = 0 }: Place): ViewNode | undefined {
  const sampled = result.exact !== 'exact';
  const series = entryOf(result.nodes, id);
  if (series?.states && series.probabilities) {
    const errors = series.probabilitiesSe?.[step]?.map((error) => error ?? 0);
    return {
      kind: 'discrete',
      states: series.states,
      probabilities: series.probabilities[step]!,
      ...(errors && { errors }),
      sampled,
    };
  }
  if (series?.mean) {
    const observed = series.observed?.[step];
    return {
      kind: 'continuous',
      ...(typeof observed === 'number' && { observed }),
      mean: series.mean[step]!,
      sd: series.sd![step]!,
      bands: series.bands![step]!,
      ...(series.density?.[step]?.[0].length && { density: series.density[step] }),
      ...(series.cumulative?.[step] && { cumulative: series.cumulative[step] }),
      particleSamplingError: series.meanSe?.[step] ?? series.mcSe?.[step],
      sampled,
    };
  }
  const parameter = entryOf(result.parameters, id);
  if (parameter) {
    const { mean = 0, sd = 0, bands = [], density, cumulative, exact, particleSamplingError } = parameter;
    const more = { ...(density && { density }), ...(cumulative && { cumulative }), particleSamplingError };
    // A parameter carries its own `exact`, so it can count as not sampled although the run as a
    // whole was.
    return { kind: 'continuous', mean, sd, bands, ...more, sampled: !exact };
  }
  const node = plan.nodes.find((each) => each.id === id);
  const value = node?.role === 'input' ? plan.table.rows[step]?.[plan.table.columns.indexOf(id)] : undefined;
  if (value === undefined || value === null) return undefined;
  // The given state takes all the probability: with the states low, mid and high, the value mid
  // gives 0, 1, 0. Both sides are compared as text, so a number matches its written form.
  if (node!.states)
    return {
      kind: 'discrete',
      states: node!.states,
      probabilities: node!.states.map((state) => Number(state === String(value))),
      sampled: false,
    };
  const number = Number(value);
  return {
    kind: 'continuous',
    observed: number,
    mean: number,
    sd: 0,
    bands: Array(5).fill(number),
    sampled: false,
  };
}
